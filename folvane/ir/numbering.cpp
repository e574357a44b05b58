#include "folvane/ir.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/locale_words.hpp"

#include <algorithm>

namespace folvane::ir {

namespace {

// The plain sum of the letters, a smaller one before a greater taken away: authors write "IIII" too.
std::optional<std::uint32_t> read_roman(std::string_view lower_cased)
{
    constexpr std::string_view letters = "ivxlc";
    constexpr std::uint32_t values[] = { 1, 5, 10, 50, 100 };
    std::uint32_t sum = 0, behind = 0; // the value of the letter behind this one
    for (auto at = lower_cased.size(); at > 0;) {
        auto letter = letters.find(lower_cased[--at]);
        if (letter == letters.npos)
            return std::nullopt;
        auto value = values[letter];
        sum += value < behind ? -value : value;
        behind = value;
    }
    return sum;
}

std::optional<std::uint32_t> read_digits(std::string_view word)
{
    if (word.starts_with('+'))
        word.remove_prefix(1);
    auto number = read_unsigned(word);
    return number && *number <= UINT32_MAX ? std::optional(static_cast<std::uint32_t>(*number)) : std::nullopt;
}

std::string_view without_end_marks(std::string_view word)
{
    while (!word.empty()) {
        auto at = word.size();
        if (std::u32string_view(U",.-:–—").find(previous_character(word, at)) == std::u32string_view::npos)
            break;
        word = word.substr(0, at);
    }
    return word;
}

std::optional<std::uint32_t> chapter_title_number(std::string_view title)
{
    auto title_words = words_of(title);
    auto word = title_words.empty() ? "" : without_end_marks(title_words.front());
    if (word.empty())
        return std::nullopt;
    if (auto number = read_digits(word))
        return *number == 0 ? std::nullopt : number;
    auto lower_cased = lower_case(word);
    if (auto number = read_roman(lower_cased))
        return number;
    // From 100 on the words stand apart, so one word alone is never such a number.
    for (std::uint32_t number = 1; number < 100; ++number)
        if (lower_case(number_in_words(number)) == lower_cased)
            return number;
    return std::nullopt;
}

bool matches_number_styles(std::string_view lower_cased, std::uint32_t number)
{
    return std::ranges::any_of(std::initializer_list<std::string_view> { "word", "roman", "numeral" },
        [&](std::string_view style) { return lower_case(format_number(number, style, "{n}")) == lower_cased; });
}

std::string_view leading_letters_and_digits(std::string_view text)
{
    for (std::size_t at = 0; at < text.size();) {
        auto before = at;
        if (!is_letter_or_digit(next_character(text, at)))
            return text.substr(0, before);
    }
    return text;
}

// "Part Two", or "Teil II" in a German book.
bool part_title_reads_as_number(std::string_view title, LocaleWords const& language)
{
    constexpr std::uint32_t highest = 60;
    auto lower_cased = lower_case(trim(title));
    for (auto kind : { language.part, language.book }) {
        auto word = lower_case(kind);
        if (!lower_cased.starts_with(word))
            continue;
        auto rest = leading_letters_and_digits(trim_start(std::string_view(lower_cased).substr(word.size())));
        for (std::uint32_t number = 1; !rest.empty() && number <= highest; ++number)
            if (matches_number_styles(rest, number))
                return true;
    }
    return false;
}

void give_numbers(std::vector<Section>& sections, NumberingRestarts restarts, LocaleWords const& language)
{
    std::uint32_t books = 0, parts = 0, chapters = 0;
    for (auto& section : sections) {
        if (section.kind == SectionKind::Book) {
            ++books;
            if (section.numbered)
                section.number = books;
            if (restarts.at_book)
                parts = chapters = 0;
        } else if (section.kind == SectionKind::Part) {
            if (section.numbered || (section.title && part_title_reads_as_number(*section.title, language)))
                section.number = ++parts;
            if (restarts.at_part)
                chapters = 0;
        } else if (section.kind == SectionKind::Chapter && section.numbered)
            section.number = ++chapters;
    }
}

// Whether the titles of a book's chapters count them: most read as a number, and nearly all of those follow each other.
bool titles_count(std::vector<Section*> const& chapters)
{
    std::vector<std::uint32_t> numbers;
    for (auto const* chapter : chapters)
        if (auto number = chapter->title ? chapter_title_number(*chapter->title) : std::nullopt)
            numbers.push_back(*number);
    if (chapters.size() < 3 || numbers.size() < 3 || numbers.size() * 3 < chapters.size() * 2)
        return false;
    std::size_t steps = 0;
    for (std::size_t i = 1; i < numbers.size(); ++i)
        steps += numbers[i] == numbers[i - 1] + 1;
    return steps + 1 >= 9 * numbers.size() / 10;
}

void leave_numbers_to_chapter_titles(std::span<Section> sections)
{
    std::vector<Section*> chapters;
    for (auto& section : sections)
        if (section.kind == SectionKind::Chapter)
            chapters.push_back(&section);
    if (titles_count(chapters))
        for (auto* chapter : chapters)
            chapter->numbered = false;
}

void leave_numbers_to_part_titles(std::vector<Section>& sections, LocaleWords const& language)
{
    for (auto& section : sections)
        if ((is_part_or_book(section.kind)) && section.show_title && section.title && part_title_reads_as_number(*section.title, language))
            section.numbered = false;
}

}

void number_sections(Book& book, NumberingRestarts restarts)
{
    auto const& language = locale_words(book.meta.language);
    give_numbers(book.sections, restarts, language);

    // Each member book of a set counts for itself.
    for (auto start = book.sections.begin(); start != book.sections.end();) {
        auto end = std::find_if(start + 1, book.sections.end(), [](Section const& section) { return section.kind == SectionKind::Book; });
        leave_numbers_to_chapter_titles({ start, end });
        start = end;
    }
    leave_numbers_to_part_titles(book.sections, language);
}

}
