/*
 * Judges from spelling alone whether a line could be a person's name. The second test builds on
 * the first and is stricter.
 */
#include "folvane/import/written_names.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>

namespace folvane::import::written_names {

bool looks_like_name(std::string_view text)
{
    constexpr std::size_t most_characters = 70, most_words = 6;
    text = trim(text);
    // The test for an empty text must come first, as `back` needs a character.
    if (text.empty() || character_count(text) > most_characters || words_of(text).size() > most_words || std::string_view(",.:;").find(text.back()) != std::string_view::npos)
        return false;
    return std::ranges::any_of(characters_of(text), is_letter);
}

bool is_written_like_name(std::string_view text)
{
    constexpr std::string_view particles[] = { "von", "van", "de", "der", "den", "la", "le", "di", "da", "del", "y", "und", "and", "&" };
    constexpr std::string_view articles[] = { "a", "an", "the", "der", "die", "das", "ein", "eine", "le", "la", "les", "un", "une", "el", "los" };
    auto const words = words_of(text);
    auto const is_listed = [](auto const& list, std::string const& word) { return std::ranges::find(list, word) != std::end(list); };
    auto const fits = [&](std::string_view word) { return is_listed(particles, std::string(word)) || is_upper_case(characters_of(word).front()); };
    auto const has_digit = text.find_first_of("0123456789@") != text.npos;
    // "Ludwig van Beethoven" passes, "The Long Road" fails by its article, and "War and Peace"
    // passes too, so true is no proof. The article is compared in lower case, the particles as
    // typed: "Van" passes by its capital.
    return words.size() >= 2 && looks_like_name(text) && !has_digit && std::ranges::all_of(words, fits) && !is_listed(articles, lower_case(words.front()));
}

}
