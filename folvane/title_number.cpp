#include "folvane/title_number.hpp"

#include "base/language.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/locale_words.hpp"

#include <algorithm>
#include <map>
#include <mutex>
#include <string>
#include <unicode/rbnf.h>
#include <unordered_map>

namespace folvane::title_number {

namespace {

struct CountingWords {
    std::string_view language, chapter, part, book;
};
constexpr CountingWords counting_words[] = {
    { "en", "chapter", "part", "book" },
    { "en", "scene", "act", "volume" },
    { "de", "kapitel", "teil", "buch" },
    { "de", "szene", "akt", "band" },
    { "fr", "scène", "acte", "tome" },
    { "fr", "chapitre", "partie", "livre" },
    { "es", "capítulo", "parte", "libro" },
    { "it", "capitolo", "parte", "libro" },
    { "pt", "capítulo", "parte", "livro" },
    { "nl", "hoofdstuk", "deel", "boek" },
    { "sv", "kapitel", "del", "bok" },
    { "da", "kapitel", "del", "bog" },
    { "nb", "kapittel", "del", "bok" },
    { "pl", "rozdział", "część", "księga" },
    { "cs", "kapitola", "část", "kniha" },
    { "id", "bab", "jilid", "buku" },
    { "ru", "глава", "часть", "книга" },
    { "ar", "الفصل", "الجزء", "كتاب" },
    { "he", "פרק", "חלק", "ספר" },
};

constexpr std::u32string_view end_marks = U".,:;)-–—";

std::string_view without_end_marks(std::string_view word)
{
    for (auto at = word.size(); at > 0; word = word.substr(0, at))
        if (!end_marks.contains(previous_character(word, at)))
            break;
    return word;
}

// ---- Numbers ----

using NumberWords = std::unordered_map<std::string, std::uint32_t>;

// Russian is written with or without the dots of "ё".
std::string key_of(std::string_view word) { return replace_all(letters_and_digits(word), "ё", "е"); }

// "One", "first", "eines", "erstes": whatever forms the language has.
NumberWords spell_out(std::string const& language)
{
    constexpr std::uint32_t highest = 100;
    NumberWords numbers;
    auto status = U_ZERO_ERROR;
    icu::RuleBasedNumberFormat const format(icu::URBNF_SPELLOUT, icu::Locale(language.c_str()), status);
    for (std::int32_t set = 0; U_SUCCESS(status) && set < format.getNumberOfRuleSetNames(); ++set) {
        for (std::uint32_t number = 1; number <= highest; ++number) {
            icu::UnicodeString spelt;
            icu::FieldPosition place;
            format.format(static_cast<std::int64_t>(number), format.getRuleSetName(set), spelt, place, status);
            std::string text;
            numbers.emplace(key_of(spelt.toUTF8String(text)), number);
        }
    }
    auto const numerals = locale_words(language).number_style; // the letters of Hebrew
    for (std::uint32_t number = 1; number <= highest; ++number)
        numbers.emplace(letters_and_digits(format_number(number, numerals, "{n}")), number);
    return numbers;
}

NumberWords const& number_words(std::string const& language)
{
    static std::mutex mutex; // guards the map; what it holds never changes
    static std::map<std::string, NumberWords> by_language;
    std::lock_guard const lock(mutex);
    auto found = by_language.find(language);
    if (found == by_language.end())
        found = by_language.emplace(language, spell_out(language)).first;
    return found->second;
}

// Letters that fall in value, but for the usual pairs: "XIV", and "IIII" as some write it. So "ill" and "civil" are words.
std::optional<std::uint32_t> read_roman(std::string_view lower_cased)
{
    constexpr std::pair<std::string_view, std::uint32_t> numerals[] = {
        { "c", 100 }, { "xc", 90 }, { "l", 50 }, { "xl", 40 }, { "x", 10 }, { "ix", 9 }, { "v", 5 }, { "iv", 4 }, { "i", 1 }
    };
    std::uint32_t sum = 0;
    auto rest = lower_cased;
    for (auto const& [letters, value] : numerals)
        for (; rest.starts_with(letters); rest.remove_prefix(letters.size()))
            sum += value;
    return rest.empty() && sum > 0 ? std::optional(sum) : std::nullopt;
}

std::optional<std::uint32_t> read_number(std::string const& key, std::string const& language)
{
    constexpr std::size_t most_digits = 4;
    if (auto const number = key.size() <= most_digits ? read_unsigned(key) : std::nullopt)
        return static_cast<std::uint32_t>(*number);
    if (auto const number = read_roman(key))
        return number;
    auto const& words = number_words(language);
    auto const found = words.find(key);
    return found == words.end() ? std::nullopt : std::optional(found->second);
}

struct Number {
    std::uint32_t value;
    std::size_t end; // of its words
};

// The longest number that begins at that word: "Twenty One" is not 20.
std::optional<Number> number_at(std::vector<std::string_view> const& words, std::size_t first, std::string const& language)
{
    constexpr std::size_t most_words = 4;
    std::optional<Number> found;
    std::string key;
    for (auto at = first; at < std::min(words.size(), first + most_words); ++at) {
        auto const word = without_end_marks(words[at]);
        if (word.empty() || !is_letter_or_digit(characters_of(word).front()))
            break;
        key += key_of(word);
        if (auto const value = read_number(key, language))
            found = { *value, at + 1 };
        if (word.size() < words[at].size())
            break;
    }
    return found;
}

// ---- Titles ----

// `words` are pieces of `title`, and `end` is the one behind the number.
TitleNumber numbered(Counts counts, std::uint32_t number, std::string_view title, std::vector<std::string_view> const& words, std::size_t end)
{
    auto const rest = end == words.size() ? std::string_view() : title.substr(static_cast<std::size_t>(words[end].data() - title.data()));
    auto const behind_marks = characters_of(rest);
    auto const first = std::min(behind_marks.find_first_not_of(std::u32string(end_marks) + U' '), behind_marks.size());
    auto const marks = text_of(std::u32string_view(behind_marks).substr(0, first)).size();
    auto const has_end_mark = without_end_marks(words[end - 1]).size() < words[end - 1].size();
    return { counts, number, trim(rest.substr(marks)), has_end_mark || marks > 0 };
}

std::optional<Counts> counts_of(std::string_view word, CountingWords const& language)
{
    if (word == language.chapter)
        return Counts::Chapters;
    if (word == language.part)
        return Counts::Parts;
    return word == language.book ? std::optional(Counts::Books) : std::nullopt;
}

// "Chapter One", "Chapter the First: A Letter"
std::optional<TitleNumber> read_behind_word(std::string_view title, std::vector<std::string_view> const& words, CountingWords const& language)
{
    auto const counts = counts_of(lower_case(words.front()), language);
    if (!counts || words.size() < 2)
        return std::nullopt;
    auto const first = equals_ignoring_ascii_case(words[1], "the") ? 2 : 1;
    auto const number = number_at(words, static_cast<std::size_t>(first), std::string(language.language));
    return number ? std::optional(numbered(*counts, number->value, title, words, number->end)) : std::nullopt;
}

// "Erstes Kapitel", "3. Kapitel: Der Brief". "First part of the way" is none.
std::optional<TitleNumber> read_before_word(std::string_view title, std::vector<std::string_view> const& words, CountingWords const& language)
{
    constexpr std::size_t most_words = 4;
    for (std::size_t at = 1; at < std::min(words.size(), most_words); ++at) {
        auto const counts = counts_of(lower_case(without_end_marks(words[at])), language);
        auto const number = counts ? number_at(words, 0, std::string(language.language)) : std::nullopt;
        if (!number || number->end != at)
            continue;
        auto const found = numbered(*counts, number->value, title, words, at + 1);
        return found.title.empty() || found.is_parted ? std::optional(found) : std::nullopt;
    }
    return std::nullopt;
}

}

std::optional<TitleNumber> read(std::string_view title, std::string_view language)
{
    title = trim(title);
    auto const words = words_of(title);
    if (words.empty())
        return std::nullopt;
    for (auto const& of_language : counting_words)
        if (auto const found = read_behind_word(title, words, of_language))
            return found;
    for (auto const& of_language : counting_words)
        if (auto const found = read_before_word(title, words, of_language))
            return found;
    auto const number = number_at(words, 0, primary_subtag(language));
    return number ? std::optional(numbered(Counts::Unsaid, number->value, title, words, number->end)) : std::nullopt;
}

}
