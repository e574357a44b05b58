// The shape of the book, as its manuscript was split into sections.
#include "base/unicode.hpp"
#include "folvane/project/unreadable.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/walks.hpp"
#include "folvane/release/check/words.hpp"

#include <algorithm>

namespace folvane::check {

namespace {

using Sections = std::span<ir::Section const>;

bool is_chapter(ir::Section const& section) { return section.kind == ir::SectionKind::Chapter; }

void find_empty_sections(Sections sections, Findings& found)
{
    for (auto const& section : sections) {
        // Parts and books may consist of a title alone, and what isn't body matter may be empty
        // too, so neither is reported.
        if (!section.blocks.empty() || !ir::is_body_matter(section.kind) || ir::is_part_or_book(section.kind))
            continue;
        found.push_back({
            .level = Level::Warn,
            .where = section.id,
            .message = filled("Section {} is empty.", quoted(section.title.value_or(section.id))),
            .source = section.source,
            .fix = "", // a chapter may be called "Cover"
        });
    }
}

// Two books of a box set may well share a title: each counts for itself, and the highest count stands.
void find_shared_titles(Sections sections, Findings& found)
{
    // The first map counts within the current book, the second keeps the best count of any.
    // "Prologue" once in each of two books gives 1 and 1, and no finding; twice in the second
    // gives 2.
    std::map<std::string, std::size_t> in_this_book, highest;
    for (auto const& section : sections) {
        // Cleared before the title of this section is counted, so a book's own title belongs to
        // the count it begins.
        if (section.kind == ir::SectionKind::Book)
            in_this_book.clear();
        if (!section.title || !section.in_toc)
            continue;
        // Titles that differ only in case or in the space around them count as the same. The
        // message shows them in this lowered form.
        auto const title = lower_case(trim(*section.title));
        highest[title] = std::max(highest[title], ++in_this_book[title]);
    }
    for (auto const& [title, count] : highest)
        if (count > 1)
            found.push_back({ Level::Note, "structure", filled("{} sections share the title {}.", count, quoted(title)),
                "Readers navigating by the table of contents will see duplicates." });
}

bool is_short(ir::Section const& chapter)
{
    std::uint64_t words = 0;
    // The sum grows from block to block and the walk ends as soon as it reaches 50: with 30, 15
    // and 5 words the chapter is not short. A chapter without blocks never gets there and is
    // short.
    return std::ranges::none_of(chapter.blocks, [&](ir::Block const& block) { return (words += ir::count_words(block)) >= 50; });
}

void find_short_chapters(Sections sections, Findings& found)
{
    std::vector<std::string> titles;
    // All short chapters share one finding, which can point to one file only: that of the first.
    std::optional<std::string> first_source;
    for (auto const& section : sections) {
        if (!is_chapter(section) || !is_short(section))
            continue;
        if (titles.empty())
            first_source = section.source;
        titles.push_back(quoted(section.title.value_or("")));
    }
    if (!titles.empty())
        found.push_back({ Level::Note, "structure", filled("{} chapter(s) under 50 words: {}.", titles.size(), first_three(titles)),
            "Often a heading that was meant to be body text.", first_source });
}

void find_unreadable_files(Sections sections, Findings& found)
{
    // The paragraphs of such a section are themselves the message, joined into one line.
    for (auto const& section : sections)
        if (project::is_unreadable(section))
            found.push_back({ Level::Error, section.id, join(paragraph_texts(section.blocks), " "), "No book can be made until it is mended.", section.source, {}, "" });
}

// The reader takes it for text, or all behind it would be lost. Its hyphens have become a dash, as everywhere.
void find_open_comments(Sections sections, Findings& found)
{
    for (auto const& section : sections)
        for (auto const& written : paragraph_texts(section.blocks)) {
            // Puts back the two hyphens, so that one search finds both forms.
            auto const text = replace_all(written, "<!—", "<!--");
            // Only the first mark in a paragraph is told, with no more than six words from there
            // on, the mark among them. The count is held to the number of words there are, or a
            // short paragraph would be read past its end.
            if (auto const start = text.find("<!--"); start != text.npos) {
                auto const words = words_of(std::string_view(text).substr(start));
                std::vector<std::string> const first(words.begin(), words.begin() + static_cast<std::ptrdiff_t>(std::min<std::size_t>(words.size(), 6)));
                found.push_back({ Level::Warn, "structure", filled("A comment is never closed, so its words are in the book: {}.", quoted(join(first, " "))),
                    "Put --> at its end, or take <!-- away.", section.source });
            }
        }
}

}

void check_structure(ir::Book const& book, Findings& found)
{
    // Must come first and return: none_of is true for an empty list, so a book without sections
    // would also be told that it has no chapters and no table of contents.
    if (book.sections.empty())
        return found.push_back({ Level::Error, "structure", "The book has no sections.", "Check the manuscript glob in the book's file." });

    // Not the end of the check: a book without chapters can still have unreadable files, empty
    // sections or open comments.
    if (std::ranges::none_of(book.sections, is_chapter))
        found.push_back({ Level::Warn, "structure", "No chapters were detected.",
            "Chapters split on level-1 headings; set build.split_level if your manuscript uses a different level." });
    find_unreadable_files(book.sections, found);
    find_empty_sections(book.sections, found);
    find_open_comments(book.sections, found);
    find_shared_titles(book.sections, found);
    // One section in the table of contents is enough to pass.
    if (std::ranges::none_of(book.sections, &ir::Section::in_toc))
        found.push_back({ Level::Error, "structure", "No section appears in the table of contents.",
            "Stores reject books with an empty navigation document." });
    find_short_chapters(book.sections, found);
}

}
