#include "folvane/title_number.hpp"

#include "base/language.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/locale_words.hpp"

#include <algorithm>
#include <map>
#include <mutex>
#include <ranges>
#include <string>
#include <unicode/rbnf.h>
#include <unordered_map>
#include <utility>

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

// In texts of their own language only: "dio" is a part in Croatian and God in Italian. They stand here as alike() gives them.
constexpr CountingWords words_at_home[] = {
    { "sv", "kapitlet", "delen", "boken" },
    { "ro", "capitolul", "partea", "cartea" },
    { "ro", "capitol", "parte", "carte" },
    { "hu", "fejezet", "rész", "könyv" },
    { "tr", "bölüm", "kisim", "kitap" },
    { "el", "κεφαλαιο", "μερος", "βιβλιο" },
    { "uk", "розділ", "частина", "книга" },
    { "uk", "глава", "частина", "книга" },
    { "hr", "poglavlje", "dio", "knjiga" },
    { "hr", "glava", "dio", "knjiga" },
    { "sk", "kapitola", "časť", "kniha" },
    { "sk", "hlava", "diel", "kniha" },
    { "sl", "poglavje", "del", "knjiga" },
    { "sr", "поглавље", "део", "књига" },
    { "sr", "глава", "део", "књига" },
    { "sr", "poglavlje", "deo", "knjiga" },
    { "sr", "glava", "deo", "knjiga" },
    { "bg", "глава", "част", "книга" },
    { "fi", "luku", "osa", "kirja" },
    { "ca", "capítol", "part", "llibre" },
};

// "Egy könyv" and "Bir kitap" are "A Book", and none is the first.
constexpr std::string_view articles = " egy bir yksi un una en ena eno jeden jedna jedno jedan један једна једно один одна една ενα ";

constexpr std::u32string_view end_marks = U".,:;)-–—";

// One way to write each word: Russian often lacks the dots of "ё", Greek in capitals its accents, Romanian all marks, and "I" is two
// letters to a Turk. Some signs count as letters.
std::string alike(std::string_view lower_cased)
{
    constexpr std::u32string_view written = U"ёάέήίόύώăâîșşțţı", plain = U"еαεηιουωaaisstti", signs = U"\u0307ʼʹ\u0374";
    std::string text;
    for (std::size_t at = 0; at < lower_cased.size();) {
        auto const character = next_character(lower_cased, at);
        auto const other = written.find(character);
        if (!signs.contains(character))
            append_character(text, other == written.npos ? character : plain[other]);
    }
    return text;
}

std::string_view without_end_marks(std::string_view word)
{
    for (auto at = word.size(); at > 0; word = word.substr(0, at))
        if (!end_marks.contains(previous_character(word, at)))
            break;
    return word;
}

// ---- Numbers ----

using NumberWords = std::unordered_map<std::string, std::uint32_t>;

std::string key_of(std::string_view word) { return alike(letters_and_digits(word)); }

// How books spell what ICU spells otherwise. Each is tried wherever it fits, since the wrong ones make no word.
constexpr struct {
    std::string_view language, spelt, usual;
} other_spellings[] = {
    { "bg", "шейсет", "шестдесет" },
    { "bg", "четирес", "четирийс" },
    { "bg", "йсет", "десет" },
    { "ca", "primer", "unè" },
    { "ca", "segon", "dosè" },
    { "ca", "tercer", "tresè" },
    { "ca", "quart", "quatrè" },
    { "cs", "jeden", "jedn" },
    { "el", "όγδο", "όγδοο" },
    { "el", "εννεν", "ενεν" },
    { "hr", "trećo", "treće" },
    { "hr", " i ", " " },
    { "hr", "eset ", "eset i " },
    { "ro", "patruspre", "paispre" },
    { "ro", "şasespre", "şaispre" },
    { "ro", "şasezeci", "şaizeci" },
    { "ro", "opt", "optu" },
    { "ro", "patru", "patr" },
    { "ro", "cinci", "cince" },
    { "ro", "unu", "întâi" },
    { "ro", "unu", "întâia" },
    { "ro", "una", "prima" },
    { "uk", "i", "і" }, // Roman numerals, as its keyboard has them
    { "uk", "x", "х" },
};

// What ICU doesn't spell: 1 to 20, then 30 to 90. Each may have any of the endings. Some say "one and twenty", with that "and".
constexpr struct {
    std::string_view language, conjunction, beginnings, endings;
} more_numbers[] = {
    { "pl", "", "pierwsz drug trzec czwart piąt szóst siódm ósm dziewiąt dziesiąt jedenast dwunast trzynast czternast piętnast szesnast siedemnast osiemnast dziewiętnast dwudziest trzydziest czterdziest pięćdziesiąt sześćdziesiąt siedemdziesiąt osiemdziesiąt dziewięćdziesiąt", "y i a ia" },
    { "cs", "a", "prvn druh třet čtvrt pát šest sedm osm devát desát jedenáct dvanáct třináct čtrnáct patnáct šestnáct sedmnáct osmnáct devatenáct dvacát třicát čtyřicát padesát šedesát sedmdesát osmdesát devadesát", "í ý á" },
    { "sk", "", "prv druh tret štvrt piat šiest siedm ôsm deviat desiat jedenást dvanást trinást štrnást pätnást šestnást sedemnást osemnást devätnást dvadsiat tridsiat štyridsiat päťdesiat šesťdesiat sedemdesiat osemdesiat deväťdesiat", "ý y í á a ia" },
    { "sl", "in", "prv drug tretj četrt pet šest sedm osm devet deset enajst dvanajst trinajst štirinajst petnajst šestnajst sedemnajst osemnajst devetnajst dvajset trideset štirideset petdeset šestdeset sedemdeset osemdeset devetdeset", " i a o e" },
    { "sr", "", "прв друг трећ четврт пет шест седм осм девет десет једанаест дванаест тринаест четрнаест петнаест шеснаест седамнаест осамнаест деветнаест двадесет тридесет четрдесет педесет шездесет седамдесет осамдесет деведесет", "и а о е" },
    { "uk", "", "перш друг трет четверт п’ят шост сьом восьм дев’ят десят одинадцят дванадцят тринадцят чотирнадцят п’ятнадцят шістнадцят сімнадцят вісімнадцят дев’ятнадцят двадцят тридцят сороков п’ятдесят шістдесят сімдесят вісімдесят дев’яност", "ий ій а я" },
    { "el", "", "α β γ δ ε στ ζ η θ ι ια ιβ ιγ ιδ ιε ιστ ιζ ιη ιθ κ λ μ ν ξ", "" },
};

void add_more_numbers(std::string_view language, NumberWords& numbers)
{
    constexpr std::size_t twenty = 19;
    auto const row = std::ranges::find(more_numbers, language, [](auto const& numbers_of) { return numbers_of.language; });
    if (row == std::end(more_numbers))
        return;
    auto const beginnings = split(row->beginnings, " ");
    for (std::size_t i = 0; i < beginnings.size(); ++i)
        for (auto const ending : split(row->endings, " "))
            numbers.emplace(key_of(std::string(beginnings[i]) + std::string(ending)), i <= twenty ? i + 1 : 10 * (i - twenty + 2));

    std::vector<NumberWords::value_type> const known(numbers.begin(), numbers.end());
    for (auto const& [ten, tens] : known)
        for (auto const& [one, ones] : known)
            if (tens >= 20 && tens < 100 && tens % 10 == 0 && ones < 10) {
                numbers.emplace(ten + one, tens + ones);
                numbers.emplace(one + std::string(row->conjunction) + ten, tens + ones);
            }
}

std::vector<std::string> spellings_of(std::string const& number, std::string_view language)
{
    std::vector<std::string> texts { number };
    for (auto const& [of_language, spelt, usual] : other_spellings)
        for (auto i = of_language == language ? texts.size() : 0; i-- > 0;)
            if (texts[i].contains(spelt))
                texts.push_back(replace_all(texts[i], spelt, usual));
    for (auto i = language == "ro" ? texts.size() : 0; i-- > 0;) // "Capitolul al doilea", "Partea a II-a", "Partea a doua"
        texts.insert(texts.end(), { "al " + texts[i] + "lea", "a " + texts[i] + "a", "a " + texts[i] });
    return texts;
}

// "One", "first", "eines", "erstes": whatever forms the language has. Among chapters that count, one that can't be read would be lost.
NumberWords spell_out(std::string const& language)
{
    constexpr std::uint32_t highest = 100;
    NumberWords numbers;
    auto const add = [&](std::string const& text, std::uint32_t number) {
        for (auto const& spelling : spellings_of(text, language))
            numbers.emplace(key_of(spelling), number);
    };
    auto status = U_ZERO_ERROR;
    icu::RuleBasedNumberFormat const format(icu::URBNF_SPELLOUT, icu::Locale(language.c_str()), status);
    for (std::int32_t set = 0; U_SUCCESS(status) && set < format.getNumberOfRuleSetNames(); ++set) {
        for (std::uint32_t number = 1; number <= highest; ++number) {
            icu::UnicodeString spelt;
            icu::FieldPosition place;
            format.format(static_cast<std::int64_t>(number), format.getRuleSetName(set), spelt, place, status);
            std::string text;
            add(spelt.toUTF8String(text), number);
        }
    }
    add_more_numbers(language, numbers);
    auto const numerals = locale_words(language).number_style; // the letters of Hebrew
    for (std::uint32_t number = 1; number <= highest; ++number) {
        numbers.emplace(letters_and_digits(format_number(number, numerals, "{n}")), number);
        add(lower_case(format_number(number, "roman", "{n}")), number);
        add(std::to_string(number), number);
    }
    if (language == "sr")
        numbers.merge(spell_out("hr")); // in Latin letters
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

thread_local std::string language_of_text; // as InTextOf says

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

using Names = std::vector<std::string>;

// The first words, as the tables have theirs. "Chapter: One" is no number.
Names names_in(std::vector<std::string_view> const& words)
{
    constexpr std::size_t most_words = 4;
    Names names;
    for (auto const word : words | std::views::take(most_words))
        names.push_back(alike(lower_case(names.empty() ? word : without_end_marks(word))));
    return names;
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
std::optional<TitleNumber> read_behind_word(std::string_view title, std::vector<std::string_view> const& words, Names const& names, CountingWords const& language)
{
    auto const counts = counts_of(names.front(), language);
    if (!counts || words.size() < 2)
        return std::nullopt;
    auto const first = equals_ignoring_ascii_case(words[1], "the") ? 2 : 1;
    auto const number = number_at(words, static_cast<std::size_t>(first), std::string(language.language));
    return number ? std::optional(numbered(*counts, number->value, title, words, number->end)) : std::nullopt;
}

// "Erstes Kapitel", "3. Kapitel: Der Brief". "First part of the way" is none.
std::optional<TitleNumber> read_before_word(std::string_view title, std::vector<std::string_view> const& words, Names const& names, CountingWords const& language)
{
    for (std::size_t at = 1; at < names.size(); ++at) {
        auto const counts = counts_of(names[at], language);
        auto const number = counts ? number_at(words, 0, std::string(language.language)) : std::nullopt;
        if (!number || number->end != at)
            continue;
        auto const found = numbered(*counts, number->value, title, words, at + 1);
        return found.title.empty() || found.is_parted ? std::optional(found) : std::nullopt;
    }
    return std::nullopt;
}

}

InTextOf::InTextOf(std::string_view language)
    : outer_(std::exchange(language_of_text, primary_subtag(language)))
{
}

InTextOf::~InTextOf() { language_of_text = std::move(outer_); }

std::optional<TitleNumber> read(std::string_view title, std::string_view language)
{
    title = trim(title);
    auto const words = words_of(title);
    if (words.empty())
        return std::nullopt;
    auto const names = names_in(words);
    auto const subtag = primary_subtag(language);
    auto const has_article = articles.contains(" " + names.front() + " ");
    auto const is_at_home = [&](CountingWords const& row) { return !has_article && (row.language == subtag || row.language == language_of_text); };
    // "I" is "and" in "KNJIGA I MORE", and "με" not only 45 but "with".
    auto const is_sure = [&](TitleNumber const& found) { return found.title.empty() || found.is_parted || read_unsigned(letters_and_digits(words[1])); };
    for (auto const& read_with : { read_behind_word, read_before_word }) {
        for (auto const& row : words_at_home | std::views::filter(is_at_home))
            if (auto const found = read_with(title, words, names, row); found && is_sure(*found))
                return found;
        for (auto const& row : counting_words)
            if (auto const found = read_with(title, words, names, row))
                return found;
    }
    auto const number = number_at(words, 0, subtag);
    return number ? std::optional(numbered(Counts::Unsaid, number->value, title, words, number->end)) : std::nullopt;
}

}
