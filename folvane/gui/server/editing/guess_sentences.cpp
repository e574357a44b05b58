/*
 * Tells the author in plain sentences what was guessed while a document was imported. For a book
 * made from several documents, merge_import_report adds each report to that of the book, and
 * import_guesses_report then puts the sum into words, each sentence paired with the key of the
 * guess behind it. doubt_about_chapters works apart from the reports: it looks at the sections
 * that came out and warns when one chapter is so long that titles may have been missed.
 */
#include "folvane/gui/server/editing/guess_sentences.hpp"

#include "base/text.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

using import::docx::ImportReport;

// The items are moved, so the strings left in more must not be read afterwards.
template <typename List> void append(List& list, List& more) { std::ranges::move(more, std::back_inserter(list)); }

// The unit is given in the singular: 1 gives "1 list", 3 gives "3 lists".
std::string counted(std::uint64_t count, std::string const& unit) { return std::to_string(count) + " " + unit + (count == 1 ? "" : "s"); }
std::string cited(std::string const& text) { return "“" + text + "”"; }

// texts must not be empty, since the first is taken without a check. Three are joined as “A”, “B”
// and “C”.
std::string all_cited(std::vector<std::string> const& texts)
{
    auto all = cited(texts.front());
    for (std::size_t i = 1; i < texts.size(); ++i)
        all += (i + 1 == texts.size() ? " and " : ", ") + cited(texts[i]);
    return all;
}

// The guesses that find titles and are switched off, in the words of the window.
std::vector<std::string> titles_not_guessed(import::docx::Guesses const& guesses)
{
    using import::docx::Guesses;
    std::vector<std::string> names;
    // guess is a pointer to a member, so one loop can test every switch. The two left out here
    // find no titles, and suggesting them would not help an author who misses chapters. A key such
    // as "lines_alone" becomes "lines alone".
    for (auto const& [key, guess] : import::docx::guess_keys)
        if (!(guesses.*guess) && guess != &Guesses::typed_lists && guess != &Guesses::lines_above_chapters)
            names.push_back(replace_all(std::string(key), "_", " "));
    return names;
}

}

// The second report is taken by value because its strings are moved out of it. A field of the
// report that none of the lists below names would be lost for every document merged in.
void merge_import_report(ImportReport& of_book, ImportReport of_document)
{
    using Report = ImportReport;
    for (auto const count : { &Report::headings, &Report::lines_alone, &Report::typed_lists, &Report::indents_typed, &Report::images })
        of_book.*count += of_document.*count;
    for (auto const texts : { &Report::chapter_numbers, &Report::numbers_alone, &Report::titles_in_contents, &Report::named_sections,
             &Report::numbers_above_titles, &Report::details_left_out, &Report::pages_in_front })
        append(of_book.*texts, of_document.*texts);
    // The same line repeated in several documents is told once: 3 times in one and 4 in the next
    // makes 7. The texts must be equal to the letter.
    for (auto& line : of_document.lines_above_chapters) {
        auto const same = std::ranges::find(of_book.lines_above_chapters, line.text, &Report::RepeatedLine::text);
        if (same == of_book.lines_above_chapters.end())
            of_book.lines_above_chapters.push_back(std::move(line));
        else
            same->count += line.count;
    }
    // There is room for one of each, so the first document that has such a line keeps the place.
    for (auto const line : { &Report::lone_title, &Report::closing_line })
        if (!(of_book.*line))
            of_book.*line = std::move(of_document.*line);
    for (auto const flag : { &Report::has_typed_contents, &Report::has_styled_headings, &Report::has_prominent_lines })
        of_book.*flag = of_book.*flag || of_document.*flag;
}

std::vector<GuessSentence> import_guesses_report(ImportReport const& report)
{
    // A count of zero or an empty list gives no sentence, so an import without guesses returns an
    // empty list. Several sentences may share one key.
    std::vector<GuessSentence> sentences;
    auto const say = [&](std::string_view guess, std::string said) { sentences.push_back({ guess, std::move(said) }); };
    auto const size = [](auto const& texts) { return std::to_string(texts.size()); };

    // The reason depends on what was found: styled headings that turned out not to be those of
    // chapters, or none at all.
    if (report.headings > 0)
        say("headings",
            counted(report.headings, "chapter heading") + " made from bold or larger lines, because "
                + (report.has_styled_headings ? "the headings with a style are not those of the chapters" : "nothing was styled as a heading"));
    if (report.lines_alone > 0)
        say("lines_alone",
            counted(report.lines_alone, "chapter heading")
                + " made from short lines standing alone, because "
                + (report.has_prominent_lines ? "what is bold or larger in the document parts no chapters" : "the document carries no styles, no bold and nothing set larger"));
    // Filed under "headings", because it explains why a line that looks like a heading did not
    // become one.
    if (report.closing_line)
        say("headings", cited(*report.closing_line) + " read as the last line of the book, not as a chapter");
    if (!report.named_sections.empty())
        say("named_sections", all_cited(report.named_sections) + " found by name among ordinary paragraphs");
    // A single line gets its own wording, as "lines like" would promise more of them.
    if (auto const& lines = report.chapter_numbers; lines.size() == 1)
        say("chapter_numbers", cited(lines.front()) + " made a chapter heading");
    else if (!lines.empty())
        say("chapter_numbers", size(lines) + " lines like " + cited(lines.front()) + " made chapter headings");
    if (auto const& lines = report.numbers_above_titles; !lines.empty())
        say("chapter_numbers", counted(lines.size(), "number") + " on lines of their own, from " + cited(lines.front()) + ", joined to the titles below");
    if (auto const& lines = report.numbers_alone; !lines.empty())
        say("numbers_alone", size(lines) + " lines that are a numeral and nothing else, from " + cited(lines.front()) + ", made chapter headings");
    if (report.has_typed_contents)
        say("titles_in_contents", "The document’s own contents list left out, because the book makes one");
    if (auto const& titles = report.titles_in_contents; !titles.empty())
        say("titles_in_contents",
            size(titles) + " chapter titles taken from the book’s own contents list, from " + cited(titles.front())
                + ", where the same words stand alone in the book");
    if (report.lone_title)
        say("lone_title",
            cited(*report.lone_title) + ", the one heading over all the others, read as the book’s title rather than a chapter holding the book");
    if (auto const& lines = report.details_left_out; !lines.empty())
        say("lone_title", all_cited(lines) + " left out of the text, because the book’s title and copyright pages say it or only an agent needs it");
    if (auto const& pages = report.pages_in_front; !pages.empty())
        say("lone_title", all_cited(pages) + " put before the first chapter, on " + (pages.size() == 1 ? "a page of its own" : "pages of their own"));
    // Each repeated line has a sentence to itself, with the number of chapters it stood above.
    for (auto const& [text, count] : report.lines_above_chapters)
        say("lines_above_chapters", cited(text) + ", typed above " + counted(count, "chapter") + ", taken out");
    if (report.typed_lists > 0)
        say("typed_lists", counted(report.typed_lists, "list") + " rebuilt from bullets or numbers typed by hand");
    return sentences;
}

std::optional<std::string> doubt_about_chapters(std::vector<ir::Section> const& sections, std::string const& document, import::docx::Guesses const& guesses)
{
    // A doubt needs both: at least 15,000 words in the longest chapter, and at least five times
    // the usual length where there are others to compare with.
    constexpr std::uint64_t most_words = 15'000, times_the_usual = 5;
    struct Chapter {
        std::uint64_t words;
        std::string title;
    };
    // Sections of other kinds are passed over, so a short dedication does not pull down the usual
    // length. Untitled ones count, since a missed title may be what left them so.
    std::vector<Chapter> chapters;
    for (auto const& section : sections)
        if (section.kind == ir::SectionKind::Chapter || section.kind == ir::SectionKind::Untitled)
            chapters.push_back({ ir::count_words(section.blocks), section.title.value_or("") });
    // Sorting by length puts the longest last and the usual length in the middle.
    std::ranges::sort(chapters, {}, &Chapter::words);
    if (chapters.empty() || chapters.back().words < most_words)
        return std::nullopt;
    auto const& longest = chapters.back();
    // The lower middle is used, so that of two chapters the longest is measured against the other
    // and not against itself. For 2,000, 3,000, 4,000 and 16,000 words the index is 1; five times
    // 3,000 is 15,000, so the doubt is raised.
    if (chapters.size() > 1 && longest.words < times_the_usual * chapters[(chapters.size() - 1) / 2].words)
        return std::nullopt;

    // With guesses switched off, the text does not claim that no line looks like a title, since
    // not everything was tried. It names those guesses as the next thing to try.
    auto const refused = titles_not_guessed(guesses);
    std::string doubt;
    if (chapters.size() > 1)
        doubt = (longest.title.empty() ? "A chapter without a title" : cited(longest.title)) + " is far longer than the other chapters, so a title in it may look like none.";
    else
        doubt = "Only one chapter was found in " + document + (refused.empty() ? ": no lines in it are styled, look or count like the titles of several." : ".");
    if (!refused.empty())
        doubt += " “Guess it again” beside " + all_cited(refused) + " may find more.";
    return doubt + " If there are more, give each title the style Heading 1 in " + document + ", or put “#” before it in a text, and start the book again.";
}

}
