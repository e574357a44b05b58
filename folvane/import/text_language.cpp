#include "folvane/import/text_language.hpp"

#include "base/language.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <cstdio> // compact_lang_det.h needs it

#include <cld2/public/compact_lang_det.h>

namespace folvane::import {

namespace {

// The library takes one for the other, or knows only one of them.
constexpr std::string_view neighbours[] = { " da nb nn ", " bs hr sr ", " hr eo ", " es gl ast an ", " de lb ", " nl nds ", " ca oc ", " is fo ", " it rm co ", " fa ps ", " st tn nso ", " ne sa ", " rw rn " };

// The library and old documents have tags of their own for these languages.
std::string usual_tag(std::string_view tag)
{
    auto const language = primary_subtag(tag);
    if (language == "iw")
        return "he";
    if (language == "jw")
        return "jv";
    return language == "no" ? "nb" : language;
}

bool are_alike(std::string const& first, std::string const& second)
{
    auto const holds = [](std::string_view row, std::string const& language) { return row.contains(" " + language + " "); };
    return first == second || std::ranges::any_of(neighbours, [&](std::string_view row) { return holds(row, first) && holds(row, second); });
}

struct Shares {
    std::string main = {}; // the language of most of the text; nothing in doubt
    int of_main = 0, of_said = 0; // in percent, each with its neighbours
};

Shares shares_of_languages(std::string_view text, std::string_view said)
{
    // The library knows no Hebrew and Arabic words with their vowels.
    auto characters = characters_of(text);
    std::erase_if(characters, [](char32_t character) { return (character >= 0x591 && character <= 0x5C7) || (character >= 0x64B && character <= 0x670); });
    auto const letters = text_of(characters);

    CLD2::Language languages[3];
    int percent[3], size = 0;
    auto is_sure = false;
    // What it returns is another language as soon as a fifth of an English text is in that.
    CLD2::DetectLanguageSummary(letters.data(), static_cast<int>(letters.size()), true, languages, percent, &size, &is_sure);
    Shares shares { .main = usual_tag(CLD2::LanguageCode(languages[0])) };
    // The check of a book refuses tags of three letters; "xx" stands for letters that are known, but no language.
    if (!is_sure || shares.main.size() != 2 || shares.main == "xx")
        return {};

    for (std::size_t i = 0; i < std::size(languages); ++i) {
        auto const language = usual_tag(CLD2::LanguageCode(languages[i]));
        shares.of_main += are_alike(language, shares.main) ? percent[i] : 0;
        shares.of_said += are_alike(language, usual_tag(said)) ? percent[i] : 0;
    }
    return shares;
}

bool is_mostly_between(std::string_view text, char32_t first, char32_t last)
{
    auto const characters = characters_of(text);
    return 2 * std::ranges::count_if(characters, [&](char32_t character) { return character >= first && character <= last; }) > std::ssize(characters);
}

// Adds the beginning of the text, which is enough to know it by.
void add_beginning(ir::Blocks const& blocks, std::size_t size, std::string& text)
{
    size += text.size();
    ir::visit_inlines(blocks, [&](ir::Inline const& run) {
        if (auto const* words = std::get_if<ir::Str>(&run.kind); words && text.size() < size)
            text += words->v + " ";
    });
}

}

std::string text_language(ir::Blocks const& blocks, std::string_view said)
{
    std::string text;
    add_beginning(blocks, 30'000, text);
    auto const shares = shares_of_languages(text, said);
    // More than twice as much as in the other language: a letter or a poem may quote one.
    auto const language = shares.of_main > 2 * shares.of_said ? shares.main : std::string(said);
    // A title is too little for the library, and it doesn't know each language. But the letters say on which side the spine is.
    if (!is_right_to_left(language) && is_mostly_between(text, 0x590, 0x5FF))
        return "he";
    return !is_right_to_left(language) && is_mostly_between(text, 0x600, 0x6FF) ? "ar" : language;
}

std::string other_language(ir::Book const& book)
{
    std::string text;
    for (auto const& section : book.sections)
        if (ir::is_body_matter(section.kind))
            add_beginning(section.blocks, 200'000 / book.sections.size(), text);
    auto const shares = shares_of_languages(text, book.meta.language);
    auto const is_plain = text.size() > 2000 && shares.of_main >= 90 && shares.of_said < shares.of_main;
    return is_plain ? shares.main : "";
}

}
