#include "folvane/import/text_language.hpp"

#include "base/language.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>

namespace folvane::import {

namespace {

// As many for each language, so that their counts can be compared.
constexpr struct {
    std::string_view language, words;
} common_words[] = {
    { "en", " the and of to was he she that had with you it " },
    { "de", " der und die nicht das ist ein sie er mit ich zu " },
    { "fr", " le et les des une dans qui pas elle il est je " },
    { "es", " el que los las una con por su no y en se " },
    { "it", " il che di non una della per è con si un sono " },
    { "pt", " o que não uma do da os ele ela com em um " },
    { "nl", " het een van niet dat zijn hij en was zij de ik " },
    { "sv", " och att det som på inte jag han var hon är en " },
    { "da", " og det ikke af på jeg han var hun til er en " },
    { "nb", " og det ikke av på jeg han var hun til er en " },
    { "pl", " się nie na że jest był do to i w z jak " },
    { "cs", " se že na je byl který jsem to a v ale jako " },
    { "ru", " и не на что он в с как она но я был " },
};

// Neighbours share their commonest words, so that one that isn't listed above reads like one that is.
constexpr std::string_view families[] = {
    " sv da nb nn no is fo ",
    " de nl af lb fy nds ",
    " fr es it pt gl ca oc ast an ro ",
    " pl cs sk sl hr sr bs ",
    " ru uk be bg mk sr ",
};

bool are_neighbours(std::string_view first, std::string_view second)
{
    auto const holds = [](std::string_view family, std::string_view language) { return family.contains(" " + std::string(language) + " "); };
    return std::ranges::any_of(families, [&](std::string_view family) { return holds(family, first) && holds(family, second); });
}

std::vector<std::string> first_words(ir::Blocks const& blocks)
{
    constexpr std::size_t enough = 5000;
    std::vector<std::string> words;
    ir::visit_blocks(blocks, [&](ir::Block const& block) {
        auto const* paragraph = words.size() < enough ? std::get_if<ir::Para>(&block.kind) : nullptr;
        auto const text = paragraph ? lower_case(ir::plain_text(paragraph->c)) : "";
        for (auto const word : words_of(text))
            words.emplace_back(word);
    });
    return words;
}

std::string by_letters(std::vector<std::string> const& words, std::string_view said)
{
    std::size_t hebrew = 0, arabic = 0;
    for (auto const& word : words) {
        std::size_t at = 0;
        auto const first = next_character(word, at);
        hebrew += first >= 0x590 && first <= 0x5FF;
        arabic += first >= 0x600 && first <= 0x6FF;
    }
    if (2 * hebrew > words.size())
        return "he";
    return 2 * arabic > words.size() ? is_right_to_left(said) && said != "he" ? std::string(said) : "ar" : "";
}

}

std::string text_language(ir::Blocks const& blocks, std::string_view said)
{
    auto const words = first_words(blocks);
    if (auto language = by_letters(words, said); !language.empty())
        return language;

    auto const count = [&](std::string_view common) {
        return std::ranges::count_if(words, [&](std::string const& word) { return common.contains(" " + word + " "); });
    };
    std::string_view likeliest;
    std::ptrdiff_t most = 0, of_said = 0;
    for (auto const& [language, common] : common_words) {
        auto const found = count(common);
        if (found > most) {
            most = found;
            likeliest = language;
        }
        if (language == said)
            of_said = found;
    }
    // Every tenth word, and more than twice as many as the other language has: a letter or a poem may quote one.
    auto const is_clear = 10 * most > std::ssize(words) && most > 2 * of_said;
    auto const can_be_told = std::ranges::any_of(common_words, [&](auto const& row) { return row.language == said; });
    return std::string(is_clear && (can_be_told || !are_neighbours(likeliest, said)) ? likeliest : said);
}

}
