// Manuscripts whose first pages are put together at random. The book that starts from one has every word of it: in its chapters,
// or on the pages that the program writes. Only an address may go, and only from the title page. The suite plays a few; more are
// played by hand, from the seed that FOLVANE_FIRST_TRIAL names:
//     FOLVANE_TRIALS=500 build/release/tests/test_project --gtest_filter='FirstPages.*'
#include "base/text.hpp"
#include "folvane/project.hpp"
#include "folvane/project/new_book.hpp"
#include "tests/git_home.hpp"
#include "tests/word_document.hpp"

#include <random>
#include <set>

namespace folvane::project {
namespace {

using Lines = std::vector<std::string>;

// These are handed to the import and to the new book, and the title also helps words() to
// recognise a title page.
constexpr std::string_view title = "The Storm", author = "Anna Lee";

// No two lines share a name or a number, so that each is known by its words.
Lines const title_lines = { "The Storm", "THE / STORM", "by Anna Lee", "Anna Lee", "Written by Anna Lee", "by / Anna Lee", "A Novel", "Book One of the Harbour Trilogy", "1914-1918" };
// Lines that may be dropped when they stand on a title page. Anywhere else their words must turn
// up in the book.
Lines const address_lines = { "12 High Street", "Whitby YO21 3PU", "01947 555 0100", "anna@lee.example", "85,000 words" };
Lines const rights_lines = { "Copyright © 2024 Anna Lee", "© 2019, 2023 by Anna Lee and Bo Ek", "All rights reserved.", "ISBN 978-3-16-148410-0", "ISBN 978-0-306-40615-7 (ebook)",
    "Illustrations copyright © 2022 Ida Holm", "Cover design by Jo Smith", "Edited by Ruth Carver", "Maps by Tom Reed", "Northgate Press", "3 Dock Road, Hull", "press@northgate.example",
    "For permission requests, write to the publisher.", "This is a work of fiction.", "First published in 2021", "Printed in Portugal", "020 7946 0018" };
Lines const other_lines = { "For my brother", "Tom Carter", "1990-2020", "To Maud, who waited", "“The sea is everything.”", "by Jules Marsh", "— Kate Lowry", "Nothing is lost", "Translated by Sam Pike",
    "11.03.1944", "Second draft", "With thanks to Rita Moss", "A map of Kent", "By Lantern Light", "Also by Frank Doyle", "Salt Road", "Low Water" };

// One random manuscript that can be written out as Markdown, plain text or a Word document. The
// pages are drawn once, in the constructor, so the three forms and the list of expected words
// describe the same content.
class Manuscript {
public:
    // The seed settles everything that follows. Adding, removing or reordering a draw gives other
    // manuscripts for the same seeds, so a seed noted from an earlier failure would no longer
    // replay it.
    explicit Manuscript(unsigned seed)
        : random_(seed)
    {
        auto const is_on_one_page = chance(4);
        for (auto count = 1 + below(5); count > 0; --count) {
            pages_.emplace_back();
            // One page in four is a title page, one in four a rights page, and the other half hold
            // mixed lines. The first two kinds get some mixed lines too, one time in five.
            auto const kind = below(4);
            if (kind == 0)
                take(title_lines, 4);
            if (kind == 0 && chance(2))
                take(address_lines, 4);
            if (kind == 1)
                take(rights_lines, 6);
            if (kind > 1 || chance(5))
                take(other_lines, 4);
            // In one manuscript out of four, the lines of each later page are moved to the first,
            // so title, rights and dedication run together without a break. The page is moved out
            // before pop_back() destroys it.
            if (is_on_one_page && pages_.size() > 1) {
                auto const last = std::move(pages_.back());
                pages_.pop_back();
                pages_.front().insert(pages_.front().end(), last.begin(), last.end());
            }
        }
    }

    std::vector<Lines> const& pages() const { return pages_; }

    // That the book must have. In a text all stands on one page.
    std::set<std::string> words(bool has_pages) const
    {
        std::set<std::string> words;
        for (auto const& page : pages_) {
            // In Markdown and Word just the page with the title counts, either as "The Storm" or
            // as "THE", the first half of "THE / STORM". Plain text has no page breaks, so there
            // an address may go wherever it stands.
            auto const may_be_title_page = !has_pages || std::ranges::any_of(page, [](auto const& line) { return line == title || line == "THE"; });
            for (auto const& line : page)
                if (!may_be_title_page || (!line.contains(".example") && !line.starts_with('0') && std::ranges::find(address_lines, line) == address_lines.end()))
                    for (auto const word : words_of(line))
                        words.insert(letters_and_digits(word));
        }
        // The empty string comes from marks without a letter or digit, such as the dash before
        // "Kate Lowry". The other two belong to a credit like "Written by Anna Lee", of which the
        // book need only keep the name.
        for (auto const* word : { "", "by", "written" })
            words.erase(word);
        return words;
    }

    std::string markdown() const
    {
        std::string text;
        for (auto const& page : pages_)
            text += join(page, "\n\n") + "\n\n<!-- page break -->\n\n";
        return text + chapters("# ", "\n\n");
    }
    std::string plain_text() const
    {
        std::string text;
        for (auto const& page : pages_)
            text += join(page, "\n") + "\n\n\n";
        return text + chapters("", "\n");
    }
    std::string word_document() const
    {
        std::string body;
        for (auto const& page : pages_) {
            for (auto const& line : page)
                body += word::line(line);
            body += word::paragraph("<w:r><w:br w:type='page'/></w:r>");
        }
        auto const text = chapters("# ", "\n");
        // The chapters are made as Markdown first and then turned into Word paragraphs: "# Chapter
        // One" loses its mark and becomes a heading. The empty piece after the last line end is
        // skipped.
        for (auto const paragraph : split(text, "\n"))
            if (!paragraph.empty())
                body += paragraph.starts_with("# ") ? word::heading(std::string(paragraph.substr(2))) : word::line(std::string(paragraph));
        return word::document(body);
    }

private:
    // A plain remainder rather than a standard distribution, whose results may differ between
    // libraries. The generator itself is fixed by the standard, so a seed gives the same
    // manuscript everywhere.
    unsigned below(std::size_t end) { return static_cast<unsigned>(random_() % end); }
    bool chance(unsigned one_in) { return below(one_in) == 0; }

    void take(Lines const& lines, unsigned most)
    {
        for (auto count = 1 + below(most); count > 0; --count) {
            auto const& line = lines[below(lines.size())];
            // A line is used once in the whole manuscript, not once per page. Repeated draws are
            // skipped without a substitute, so a page can end up shorter than drawn, or even
            // empty.
            if (!used_.insert(line).second)
                continue;
            // A slash stands for a line end: "by / Anna Lee" becomes two lines.
            for (auto const part : split(line, " / "))
                pages_.back().emplace_back(part);
        }
    }

    static std::string chapters(std::string const& mark, std::string const& end)
    {
        // These words are not among those that words() asks for; the chapters are there so that
        // the pages before them have something to precede.
        std::string const text = "It was late when the travellers came down from the hills, and not one of the windows of the little town showed a light to them, nor did anybody open the door.";
        return mark + "Chapter One" + end + text + end + text + end + mark + "Chapter Two" + end + text + end + text + end;
    }

    std::mt19937 random_;
    std::vector<Lines> pages_;
    std::set<std::string> used_;
};

std::set<std::string> words_of_book(Project const& project)
{
    // Collects the words a reader of the printed book could find: the metadata, the section titles
    // that are shown, and the text of the blocks. A title that is stored but not shown does not
    // count as kept.
    auto const book = load_book(project).value();
    std::string text = book.meta.title + " " + book.meta.author + " " + book.meta.subtitle.value_or("");
    for (auto const& section : book.sections) {
        if (!section.in_print)
            continue;
        if (section.show_title)
            text += " " + section.title.value_or("") + " " + section.subtitle.value_or("") + " " + section.author.value_or("");
        ir::visit_blocks(section.blocks, [&](ir::Block const& block) {
            auto const* para = std::get_if<ir::Para>(&block.kind);
            auto const* heading = std::get_if<ir::Heading>(&block.kind);
            auto const* quote = std::get_if<ir::BlockQuote>(&block.kind);
            // The leading space keeps the last word of one block from running into the first of
            // the next. For a quote only the attribution is added here, and other kinds of block
            // add nothing.
            text += " " + ir::plain_text(para ? para->c : heading ? heading->c
                            : quote && quote->attribution         ? *quote->attribution
                                                                  : ir::Inlines {});
        });
    }
    std::set<std::string> words;
    for (auto const word : words_of(text))
        words.insert(letters_and_digits(word));
    return words;
}

unsigned setting(char const* name, unsigned usual)
{
    auto const* value = std::getenv(name);
    // atoi gives 0 for a value that does not start with a number.
    return value ? static_cast<unsigned>(std::atoi(value)) : usual;
}

TEST(FirstPages, LoseNoWord)
{
    git_home();
    TemporaryFolder const folder;
    auto const first = setting("FOLVANE_FIRST_TRIAL", 0);
    for (auto seed = first; seed < first + setting("FOLVANE_TRIALS", 10); ++seed) {
        Manuscript const manuscript(seed);
        std::pair<std::string, std::string> const documents[] = {
            { "storm.md", manuscript.markdown() }, { "storm.txt", manuscript.plain_text() }, { "storm.docx", manuscript.word_document() }
        };
        for (auto const& [name, bytes] : documents) {
            // The seed and the file name together, such as "7storm.md", give each trial its own
            // folder.
            auto const place = folder.path / (std::to_string(seed) + name);
            auto source = import_source(name, bytes, { .book = { .title = std::string(title), .author = std::string(author) } }).value();
            start_book(place, title, author, StartingDocument { name, bytes, std::move(source) }).value();
            auto const found = words_of_book(open(place).value());
            Lines lost;
            // Needs both ranges sorted, which std::set provides. It looks one way only: words that
            // the program added to the book are no failure.
            std::ranges::set_difference(manuscript.words(name != "storm.txt"), found, std::back_inserter(lost));
            std::string pages;
            for (auto const& page : manuscript.pages())
                pages += join(page, " / ") + "\n";
            // The message gives the seed and the pages. To replay a failure at seed 42 alone, set
            // FOLVANE_FIRST_TRIAL=42 and FOLVANE_TRIALS=1.
            EXPECT_EQ(join(lost, " "), "") << seed << ", " << name << ":\n"
                                           << pages;
            std::filesystem::remove_all(place);
        }
    }
}

}
}
