/*
 * Compiles regular expressions with ICU and finds the first match in a text. ICU counts in UTF-16
 * units, so find_pattern converts the text on the way in and the positions back to bytes on the
 * way out.
 */
#include "typst/eval/pattern.hpp"

#include <unicode/regex.h>
#include <unicode/unistr.h>

#include <memory>

namespace folvane::typst {

class CompiledPattern {
public:
    std::unique_ptr<icu::RegexPattern const> icu;
};

Result<Pattern> compile_pattern(Text const& source)
{
    auto status = U_ZERO_ERROR;
    UParseError place;
    auto const text = icu::UnicodeString::fromUTF8({ source.view().data(), static_cast<std::int32_t>(source.view().size()) });
    auto compiled = std::make_shared<CompiledPattern>();
    compiled->icu.reset(icu::RegexPattern::compile(text, 0, place, status));
    if (U_FAILURE(status))
        return fail("“" + std::string(source) + "” is no pattern that Folvane can read.");
    return Pattern { source, std::move(compiled) };
}

std::optional<PatternMatch> find_pattern(Pattern const& pattern, std::string_view text)
{
    auto status = U_ZERO_ERROR;
    auto const characters = icu::UnicodeString::fromUTF8({ text.data(), static_cast<std::int32_t>(text.size()) });
    // The compiled pattern stays unchanged; the state of a search lives in the matcher, so each
    // call makes its own.
    std::unique_ptr<icu::RegexMatcher> const matcher(pattern.compiled->icu->matcher(characters, status));
    if (U_FAILURE(status) || !matcher->find())
        return std::nullopt;
    // In "éa" the "a" starts at unit 1 but at byte 2, since "é" takes two bytes in UTF-8.
    auto const bytes_before = [&](std::int32_t end) {
        std::string before;
        characters.tempSubStringBetween(0, end).toUTF8String(before);
        return before.size();
    };
    auto const begin = matcher->start(status), end = matcher->end(status);
    return PatternMatch { bytes_before(begin), bytes_before(end) };
}

}
