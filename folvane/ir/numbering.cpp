/*
 * Gives books, parts and chapters their running numbers, then clears `numbered` where the titles
 * already do the counting. number_sections numbers the whole list first and judges the titles
 * afterwards, one member book at a time, because a bare number in a title is compared with the
 * number the section has just been given. The second step leaves `number` itself as it is. The
 * month names found for each language are the one state kept between calls, and a mutex guards
 * them.
 */
#include "folvane/ir.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <map>
#include <memory>
#include <mutex>
#include <span>
#include <unicode/dtfmtsym.h>
#include <unicode/dtptngen.h>

namespace folvane::ir {

namespace {

// The plain sum of the letters, a smaller one before a greater taken away: authors write "IIII" too.
std::optional<std::uint32_t> read_roman(std::string_view lower_cased)
{
    // A word with any other letter, "d" and "m" included, is no number here. Read from the back,
    // "liv" gives 5, then 5 - 1 = 4, then 4 + 50 = 54.
    constexpr std::string_view letters = "ivxlc";
    constexpr std::uint32_t values[] = { 1, 5, 10, 50, 100 };
    std::uint32_t sum = 0, behind = 0; // the value of the letter behind this one
    for (auto at = lower_cased.size(); at > 0;) {
        auto letter = letters.find(lower_cased[--at]);
        if (letter == letters.npos)
            return std::nullopt;
        auto value = values[letter];
        // Negating an unsigned value wraps around and the addition wraps back, so this comes out
        // as a plain subtraction.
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
    // The range is checked before the cast, which would cut a larger number down to an unrelated
    // one.
    return number && *number <= UINT32_MAX ? std::optional(static_cast<std::uint32_t>(*number)) : std::nullopt;
}

std::string_view without_end_marks(std::string_view word)
{
    // previous_character moves `at` back over a whole character, so a dash of several bytes goes
    // in one piece. "1.–" becomes "1", and a word made of marks alone becomes empty.
    while (!word.empty()) {
        auto at = word.size();
        if (std::u32string_view(U",.-:–—").find(previous_character(word, at)) == std::u32string_view::npos)
            break;
        word = word.substr(0, at);
    }
    return word;
}

// The list stays empty unless the language's pattern for day and month starts with the day and a
// dot, as the German one does. With an empty list is_day never finds a match, and a failure in ICU
// ends the same way.
std::vector<std::string> months_behind_a_number(std::string const& language)
{
    auto status = U_ZERO_ERROR;
    icu::Locale const locale(language.c_str());
    std::unique_ptr<icu::DateTimePatternGenerator> const patterns(icu::DateTimePatternGenerator::createInstance(locale, status));
    icu::DateFormatSymbols const symbols(locale, status);
    std::vector<std::string> months;
    // The status has to be asked first: after a failure `patterns` may be null.
    if (U_FAILURE(status) || !patterns->getBestPattern("MMMMd", status).startsWith("d."))
        return months;
    std::int32_t count = 0;
    auto const* names = symbols.getMonths(count);
    for (auto const& month : std::span(names, static_cast<std::size_t>(count)))
        month.toUTF8String(months.emplace_back());
    return months;
}

// "3. Mai" where days are written so. In English "5. May" is the fifth chapter.
bool is_day(std::string_view title, std::string_view language)
{
    static std::mutex mutex; // guards the map
    static std::map<std::string, std::vector<std::string>, std::less<>> by_language;
    auto const title_words = words_of(title);
    if (title_words.size() < 2 || !title_words.front().ends_with('.'))
        return false;
    // Held until the return, since `found` points into the map. Empty lists are stored too, so ICU
    // isn't asked again for a language without such days.
    std::lock_guard const lock(mutex);
    auto found = by_language.find(language);
    if (found == by_language.end())
        found = by_language.emplace(language, months_behind_a_number(std::string(language))).first;
    return std::ranges::find(found->second, title_words[1]) != found->second.end();
}

// Only the first word of the title is read: as digits, then as Roman letters, then as a number
// word. A day is turned away before that, or "3. Mai" would count as 3.
std::optional<std::uint32_t> chapter_title_number(std::string_view title, std::string_view language)
{
    auto title_words = words_of(title);
    auto word = title_words.empty() ? "" : without_end_marks(title_words.front());
    if (word.empty() || is_day(title, language))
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

// A chapter titled as a part isn't counted by its title, nor a part titled as a chapter. A bare
// number, Counts::Unsaid, never passes here.
bool counts_its_kind(Section const& section, title_number::Counts counts)
{
    using title_number::Counts;
    return is_part_or_book(section.kind) ? counts == Counts::Parts || counts == Counts::Books : counts == Counts::Chapters;
}

// "Chapter One", "Erster Teil: Der Brief", "III"; but not "One Fine Day", and "1984" is no count.
std::optional<std::uint32_t> number_in_title(Section const& section, std::string_view language)
{
    constexpr std::uint32_t most = 200;
    auto const number = section.title ? title_number::read(*section.title, language) : std::nullopt;
    // The limit and the test for days hold for bare numbers only; a title that names its kind may
    // go above 200. The title can be dereferenced because `number` is empty without one.
    auto const stands_alone = number && number->counts == title_number::Counts::Unsaid && number->number <= most && (number->title.empty() || number->is_parted) && !is_day(*section.title, language);
    return number && (stands_alone || counts_its_kind(section, number->counts)) ? std::optional(number->number) : std::nullopt;
}

// Without a word such as "Chapter", it must be the section's own number.
bool title_says_number(Section const& section, std::string_view language, bool bare_ones_count = true)
{
    auto const number = number_in_title(section, language);
    // Once number_in_title has found a number, the title is there and a second reading succeeds,
    // so neither is checked again.
    return number && ((bare_ones_count && number == section.number) || title_number::read(*section.title, language)->counts != title_number::Counts::Unsaid);
}

void give_numbers(std::vector<Section>& sections, NumberingRestarts restarts, std::string_view language)
{
    std::uint32_t books = 0, parts = 0, chapters = 0;
    for (auto& section : sections) {
        if (section.kind == SectionKind::Book) {
            if (section.numbered) // that of a teaser is no book of the set
                section.number = ++books;
            if (restarts.at_book)
                parts = chapters = 0;
        } else if (section.kind == SectionKind::Part) {
            // A part with `numbered` off still takes its place in the count when its title says a
            // number. Otherwise the part after "Part One" would become 1 again.
            if (section.numbered || title_says_number(section, language))
                section.number = ++parts;
            if (restarts.at_part)
                chapters = 0;
        } else if (section.kind == SectionKind::Chapter && section.numbered)
            section.number = ++chapters;
    }
}

// Whether the titles of a book's chapters count them: most read as a number, and nearly all of those follow each other.
bool titles_count(std::vector<Section*> const& chapters, std::string_view language)
{
    std::vector<std::uint32_t> numbers;
    for (auto const* chapter : chapters)
        if (auto number = chapter->title ? chapter_title_number(*chapter->title, language) : std::nullopt)
            numbers.push_back(*number);
    // Of 9 chapters at least 6 must read as numbers: 6 * 3 = 18 reaches 9 * 2 = 18, while 5 * 3 =
    // 15 doesn't.
    if (chapters.size() < 3 || numbers.size() < 3 || numbers.size() * 3 < chapters.size() * 2)
        return false;
    std::size_t steps = 0;
    for (std::size_t i = 1; i < numbers.size(); ++i)
        if (numbers[i] == numbers[i - 1] + 1)
            ++steps;
    // The division rounds down. 10 numbers need 8 of their 9 steps, as 8 + 1 reaches 90 / 10 = 9.
    return steps + 1 >= 9 * numbers.size() / 10;
}

// "Liv", "Ben", "Liv" read as numbers, too, but these don't count on.
bool count_on(std::vector<std::uint32_t> const& numbers)
{
    std::size_t steps = 0;
    for (std::size_t i = 1; i < numbers.size(); ++i)
        steps += numbers[i] == numbers[i - 1] + 1 ? 1 : 0;
    // About half the steps are enough: 5 numbers need 2 of 4. An empty list or a single number
    // passes.
    return 2 * steps + 1 >= numbers.size();
}

// "Liv" and "Vi" are letters of numerals, and written as names are.
bool may_be_name(std::string_view title)
{
    // The title must have a word that isn't made of end marks alone, since front() is taken
    // unchecked. "III" ends in a capital and "iv" starts with a small letter, so neither may be a
    // name.
    auto const word = characters_of(without_end_marks(words_of(title).front()));
    return is_upper_case(word.front()) && is_lower_case(word.back()) && read_roman(lower_case(text_of(word)));
}

void leave_numbers_to_titles(std::span<Section> sections, std::string_view language)
{
    std::vector<Section*> chapters;
    std::vector<std::uint32_t> numbers;
    std::size_t sure = 0;
    for (auto& section : sections)
        if (section.kind == SectionKind::Chapter) {
            chapters.push_back(&section);
            if (auto const number = number_in_title(section, language)) {
                numbers.push_back(*number);
                sure += may_be_name(*section.title) ? 0 : 1;
            }
        }
    // Two titles "Liv" read as 54 and 54 have no sure number and no step, so `are_numbers` is
    // false. Bare numbers in titles are then ignored in the last loop below.
    auto const most_read_so = 2 * numbers.size() > chapters.size(), are_numbers = 2 * sure > numbers.size() || count_on(numbers);
    if ((most_read_so && are_numbers) || titles_count(chapters, language))
        for (auto* chapter : chapters)
            chapter->numbered = false;
    // This takes in parts and books as well, and single chapters whose title says a number
    // although the others don't.
    for (auto& section : sections)
        if (section.show_title && title_says_number(section, language, are_numbers || !most_read_so))
            section.numbered = false;
}

}

void number_sections(Book& book, NumberingRestarts restarts)
{
    std::string_view const language = book.meta.language;
    give_numbers(book.sections, restarts, language);

    // Each member book of a set counts for itself.
    for (auto start = book.sections.begin(); start != book.sections.end();) {
        // Searching from `start + 1` keeps a Book section at the head of its own run. Whatever
        // stands before the first one forms a run too.
        auto end = std::find_if(start + 1, book.sections.end(), [](Section const& section) { return section.kind == SectionKind::Book; });
        leave_numbers_to_titles({ start, end }, language);
        start = end;
    }
}

}
