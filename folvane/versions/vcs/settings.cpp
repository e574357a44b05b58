#include "folvane/versions/vcs/place.hpp"

#include "base/files.hpp"
#include "base/text.hpp"

namespace folvane::vcs {

namespace {

// A value ends with its line or at a comment. Quotes keep blanks and both signs of a comment; a backslash at the end of a
// line joins the next one.
std::string read_value(std::string_view text, std::size_t& at)
{
    std::string value;
    std::size_t end = 0; // behind the last character that counts
    for (bool is_quoted = false; at < text.size() && text[at] != '\n'; ++at) {
        auto character = text[at];
        if (character == '"') {
            is_quoted = !is_quoted;
            continue;
        }
        if (!is_quoted && (character == '#' || character == ';')) {
            at = std::min(text.find('\n', at), text.size());
            break;
        }
        if (character == '\\' && at + 1 < text.size()) {
            character = text[++at];
            if (character == '\n')
                continue;
            character = character == 'n' ? '\n' : character == 't' ? '\t'
                                                                   : character;
            value += character;
            end = value.size();
            continue;
        }
        value += character;
        if (is_quoted || (character != ' ' && character != '\t' && character != '\r'))
            end = value.size();
    }
    value.resize(end);
    return value;
}

}

Settings read_settings(std::string_view text)
{
    Settings settings;
    std::string section;
    for (std::size_t at = 0; at < text.size(); ++at) {
        at = std::min(text.find_first_not_of(" \t\r\n", at), text.size());
        if (at == text.size())
            break;
        if (text[at] == '[') {
            auto const end = std::min(text.find_first_of("]\n", at), text.size());
            section = ascii_lower_case(trim(text.substr(at + 1, end - at - 1)));
            at = end;
            continue;
        }
        auto const end = std::min(text.find_first_of("=\n#;", at), text.size());
        auto const key = ascii_lower_case(trim(text.substr(at, end - at)));
        at = end;
        std::string value = "true"; // as a key without a value means
        if (at < text.size() && text[at] == '=') {
            at = std::min(text.find_first_not_of(" \t", at + 1), text.size());
            value = read_value(text, at);
        } else {
            at = std::min(text.find('\n', at), text.size());
        }
        auto const names_something = section.contains('"') || section.contains('.');
        if (!key.empty() && !section.empty() && !names_something)
            settings[section + "." + key] = std::move(value);
    }
    return settings;
}

Result<Settings> own_settings(Path const& common_store)
{
    constexpr std::uint64_t most_bytes = 1'000'000;
    auto const file = common_store / "config";
    if (!files::exists(file))
        return Settings {};
    if (files::size(file).value_or(0) > most_bytes)
        return fail(file.string() + " is too large for the settings of a history.");
    return read_settings(TRY(in_context("reading " + file.string(), files::read(file))));
}

bool is_on(Settings const& settings, std::string_view name)
{
    auto const found = settings.find(name);
    if (found == settings.end())
        return false;
    auto const value = ascii_lower_case(found->second);
    return value == "true" || value == "yes" || value == "on" || value == "1";
}

}
