/*
 * Checks how a manuscript in Markdown is cut into sections and how a section gets its kind, id,
 * title and other marks. Most tests send text through markdown::read and classify, and several
 * compare the result as the text of outline, one line for a section. Two go past that path and ask
 * canonical_kind or title_from_file_name directly. The tests share no state, but the one over the
 * stories needs the sample manuscript below FOLVANE_SOURCE.
 */
#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/render/markdown.hpp"

#include <gtest/gtest.h>

namespace folvane::import::sections {

namespace {

// "chapter one “One” +2": kind, id, title and the number of blocks, then what is unusual.
std::string outline(std::string_view markdown, std::uint8_t split_level = 1, std::optional<std::string> const& file_title = {})
{
    // A plain numbered chapter gives a short line, since marks appear just where a section departs
    // from that. The word untitled can stand there twice: as the kind in front and, further on,
    // because show_title is false, as in “untitled opening +1 untitled first”.
    std::string lines;
    for (auto const& section : classify(markdown::read(markdown), split_level, "01.md", file_title)) {
        lines += std::string(section.kind.name()) + " " + section.id + (section.title ? " “" + *section.title + "”" : "") + " +" + std::to_string(section.blocks.size());
        lines += section.subtitle ? " subtitle “" + *section.subtitle + "”" : "";
        lines += section.author ? " by “" + *section.author + "”" : "";
        // An image that is set but empty still prints, as image “”. So a heading that refuses a
        // picture can be told from one that says nothing about it.
        lines += section.image ? " image “" + *section.image + "”" : "";
        lines += section.numbered ? "" : " unnumbered";
        lines += section.in_toc ? "" : " unlisted";
        lines += section.show_title ? "" : " untitled";
        // The test for emptiness must come before front(). A section that begins with a heading or
        // a list cannot end in “first”, whatever paragraphs follow.
        auto const* para = section.blocks.empty() ? nullptr : std::get_if<ir::Para>(&section.blocks.front().kind);
        lines += para && para->role == "first" ? " first\n" : "\n";
    }
    return lines;
}

}

TEST(Sections, AreCutAtHeadings)
{
    // The number of blocks tells what became of a smaller heading. Further down in “One” it is
    // counted: text, heading and text make +3. Right below the title it moves into the subtitle
    // and leaves +1. “2.1 The Storm” stays a block, so “Sail 2” has +2 and no “first”, while “8.15
    // p.m.” is a subtitle in spite of its digits.
    struct {
        std::string_view why, markdown, outline;
        // Cases that leave out the last two members are cut at headings of level one and have no
        // title from a file. With 2, “## Two” opens a section too, and “### Three” right below
        // becomes its subtitle.
        std::uint8_t split_level = 1;
        std::optional<std::string> file_title = {};
    } const cases[] = {
        { "deeper headings stay in their section", "# One\n\nText.\n\n## The Storm\n\nText.\n\n# Two\n", "chapter one “One” +3 first\nchapter two “Two” +0\n" },
        { "a heading right below is the subtitle", "# One\n\n## The Storm\n\nText.\n", "chapter one “One” +1 subtitle “The Storm” first\n" },
        { "a numbered one begins the text", "# Sail 2\n\n## 2.1 The Storm\n\nText.\n\n# 8\n\n## 8.15 p.m.\n\nText.\n", "chapter sail-2 “Sail 2” +2\nchapter 8 “8” +1 subtitle “8.15 p.m.” first\n" },
        { "two levels open sections", "# One\n\n## Two\n\n### Three\n\nText.\n", "chapter one “One” +0\nchapter two “Two” +1 subtitle “Three” first\n", 2 },
        { "a class names the kind", "# Contents {.part}\n\nText.\n", "part contents “Contents” +1\n" },
        { "the attribute counts more, as written", "# Notes {.part kind=Chapter}\n\nText.\n", "Chapter notes “Notes” +1 unnumbered\n" },
        { "numbered wins", "# One {.unnumbered .numbered .notoc}\n\nText.\n", "chapter one “One” +1 unlisted first\n" },
        { "no picture although the design has one", "# One {image=none}\n\nText.\n", "chapter one “One” +1 image “” first\n" },
        { "text before the first heading", "Text.\n", "untitled opening +1 untitled first\n" },
        { "named by its file", "Text.\n", "prologue prologue “Prologue” +1 first\n", 1, "Prologue" },
        { "two of one name", "# Notes\n\nText.\n\n# Notes\n\nText.\n", "notes notes “Notes” +1 unnumbered\nnotes notes-2 “Notes” +1 unnumbered\n" },
        { "a heading without words and text", "#\n", "" },
        { "all words in the smaller heading", "#\n\n## The Storm\n", "chapter section +0 subtitle “The Storm”\n" },
    };
    for (auto const& [why, markdown, expected, split_level, file_title] : cases)
        EXPECT_EQ(outline(markdown, split_level, file_title), expected) << why;
}

TEST(Sections, OfTheStoriesAreChapters)
{
    auto const paths = files::read_dir(FOLVANE_SOURCE "/tests/data/books/sherlock/manuscript");
    std::string firsts;
    for (auto const& path : *paths) {
        auto const sections = outline(*files::read(path), 1, title_from_file_name(path));
        // One line means one section, so no heading within a story may cut it.
        EXPECT_TRUE(sections.starts_with("chapter ") && lines_of(sections).size() == 1) << sections;
        firsts += sections.ends_with(" first\n") ? "1" : "0";
    }
    // There is one digit for a file, in the order of read_dir. The string therefore also fixes
    // that there are twelve files and that the story with the heading comes first; an empty
    // directory would fail.
    EXPECT_EQ(firsts, "011111111111") << "the first story begins with a heading, “I”";
}

TEST(Sections, HangTheNotesOfATitleOnTheFirstWords)
{
    // The expected text is what the writer prints, so more than the note can differ: a break typed
    // as a backslash comes back as two blanks. The poem of four lines takes the note behind its
    // first line, the address of two lines behind its last. Above a lone picture, a new paragraph
    // holds just the note.
    struct {
        std::string_view why, below_title, with_note;
    } const cases[] = {
        { "a paragraph", "One.\n\nTwo.", "One.[^1]\n\nTwo." },
        { "the first line of a poem", "| One\n| two", "| One[^1]  \n| two" },
        { "above the poet's name too", "| One\n| two\n\n— A poet", "| One[^1]  \n| two\n\n— A poet" },
        { "a poem that is typed as a paragraph", "One\\\ntwo\\\nthree\\\nfour", "One[^1]  \ntwo  \nthree  \nfour" },
        { "but an address is prose", "12 Harbour Road\\\nPorthaven\n\nDear keeper, your light is seen.", "12 Harbour Road  \nPorthaven[^1]\n\nDear keeper, your light is seen." },
        { "words in a quotation, where there are no others", "> One.", "> One.[^1]" },
        { "or nothing", "![](map.png)", "[^1]\n\n![](map.png)" },
    };
    for (auto const& [why, below_title, with_note] : cases) {
        // The title carries the note, but the check below reads the blocks alone, so the mark must
        // have moved there. If no section came out, at(0) throws and the test fails.
        auto const sections = classify(markdown::read("# A title[^1]\n\n" + std::string(below_title) + "\n\n[^1]: A note.\n"), 1, "01.md", {});
        EXPECT_EQ(render::markdown::blocks_to_markdown(sections.at(0).blocks), std::string(with_note) + "\n\n[^1]: A note.\n") << why;
    }
}

TEST(Sections, TakeTheAuthorFromTheLineBelow)
{
    // Just one line is taken: “By Anna” stays as the single block and is then the first paragraph.
    EXPECT_EQ(outline("# One\n\n## Two\n\nBy the Editors\n\nBy Anna\n"), "chapter one “One” +1 subtitle “Two” by “the Editors” first\n");
    // None of these gives an author: a whole sentence, “By” with nothing behind it, capitals
    // throughout, or seven words behind “By”. The line has to stay as text.
    for (auto const* sentence : { "By the time we arrived, it was dark.", "By", "BY ANNA", "By one two three four five six seven" })
        EXPECT_EQ(outline("# One\n\n" + std::string(sentence) + "\n"), "chapter one “One” +1 first\n") << sentence;
}

// Here the words decide alone, without place or length. Case and blanks at the ends do not count,
// even for “ÉPILOGUE”. “Part” needs a number that is understood: “Part IV” and “Part one: the sea”
// pass, “Part Thirteen” and “Party” are chapters. “Praise for” may be followed by a name, but
// “Notes from the sea” is no longer notes.
TEST(Sections, AreKnownByTheirHeadings)
{
    struct {
        // No heading and a heading without words are different things: the first gives untitled,
        // the second a chapter.
        std::optional<std::string_view> heading;
        std::string_view kind;
    } const cases[] = {
        { "  Table of Contents ", "toc" },
        { "IMPRINT", "copyright" },
        { "Praise for The Sea", "blurbs" },
        { "Part IV", "part" },
        { "Part one: the sea", "part" },
        { "part 3.", "part" },
        { "Part Thirteen", "chapter" },
        { "Party", "chapter" },
        { "Notes from the sea", "chapter" },
        { "Acknowledgement", "acknowledgments" },
        { "Introduction from the Author", "introduction" },
        { "Danksagung", "acknowledgments" },
        { "ÉPILOGUE", "epilogue" },
        { "À propos de l’auteur", "about-author" },
        { "על המחברת", "about-author" },
        { "عن الكاتبة", "about-author" },
        { "KATA PENGANTAR", "foreword" },
        { "Authors note", "afterword" },
        { "Danksagungen eines Narren", "chapter" },
        { "", "chapter" },
        { std::nullopt, "untitled" },
    };
    for (auto const& [heading, kind] : cases)
        EXPECT_EQ(canonical_kind(heading).name(), kind) << heading.value_or("(none)");
}

// The kind says all that such a title does. A chapter may bear some of these names, and then its place and its length tell.
TEST(Sections, ArePagesOrChaptersByNamePlaceAndLength)
{
    // A sign before a title sets how much text follows: “_” none, “-” the one word “Words.”, no
    // sign a sentence of 13 words. So “-Dedication” is a short page and “_Salt” a chapter without
    // text.
    struct {
        // One name can give two kinds in one book. In “The Ferry | Introduction | Notes | Snow |
        // Notes” the first Notes stand between chapters and are a chapter, the last ones stand
        // behind them and are notes.
        std::string_view why, titles, kinds;
    } const cases[] = {
        { "a page of another name stands behind them", "The Ferry | Snow | Epilogue | Acknowledgments | Picture Credits", "chapter chapter epilogue acknowledgments chapter" },
        { "or in front", "Dear Reader | Dedication | Copyright | Foreword | The Ferry", "chapter dedication copyright foreword chapter" },
        { "and is shorter than a chapter", "-Dear Reader | Introduction | The Ferry | Snow | Notes | -Picture Credits", "chapter introduction chapter chapter notes chapter" },
        { "within the story", "The Ferry | Introduction | Notes | Snow | Notes", "chapter chapter chapter chapter notes" },
        { "a page's name between two of them", "The Ferry | Copyright Basics | Salt | A Note on Names | Rain | Dedication | Noon | Newsletter | Snow",
            "chapter chapter chapter chapter chapter chapter chapter chapter chapter" },
        { "before chapters that are only planned", "The Ferry | Content Warning | _Salt | _Snow", "chapter chapter chapter chapter" },
        { "behind a poem that is only planned", "_The Ferry | Dedication | Salt | Snow", "chapter chapter chapter chapter" },
        { "and a second introduction", "Introduction | _The Ferry | Introduction | Snow", "introduction chapter chapter chapter" },
        { "behind the book's title", "_The Storm | -Dedication | Salt | Snow", "chapter dedication chapter chapter" },
        { "a foreword in the second part", "Part One | The Ferry | Part Two | Foreword | Snow", "part chapter part chapter chapter" },
        { "chapters of a novel", "Characters | The Ferry | An Excerpt from Maria's Diary | Snow | Keep in Touch | Answers", "chapter chapter chapter chapter chapter chapter" },
        { "short pages around them", "-Characters | The Ferry | Snow | -Answers | -Keep in Touch | An Excerpt from The Sea", "cast chapter chapter appendix newsletter excerpt" },
        { "without chapters", "Characters | Answers", "cast appendix" },
    };
    for (auto const& [why, titles, expected] : cases) {
        std::string markdown, kinds;
        // The sign is read from the title as listed but cut off before the heading is written, so
        // that classify sees the bare name. A title of signs alone would make substr throw.
        for (auto const title : split(titles, " | "))
            markdown += "# " + std::string(title.substr(title.find_first_not_of("-_"))) + (title.starts_with('_') ? "\n\n" : title.starts_with('-') ? "\n\nWords.\n\n"
                                                                                                                                                    : "\n\nIt was late, and not one window of the town showed a light.\n\n");
        for (auto const& section : classify(markdown::read(markdown), 1, {}, {}))
            kinds += (kinds.empty() ? "" : " ") + std::string(section.kind.name());
        EXPECT_EQ(kinds, expected) << why;
    }
}

TEST(Sections, AreChaptersIfTheySayMoreThanSuchAPage)
{
    std::string text;
    for (int i = 0; i < 70; ++i)
        text += "It was late. ";
    EXPECT_EQ(outline("# Contracts\n\n" + text + "\n\n# Dedication\n\n" + text + "\n\n# Taxes\n\n" + text + "\n\n# Copyright\n\n" + text + "\n\n# Snow\n\n" + text),
        "chapter contracts “Contracts” +1 first\nchapter dedication “Dedication” +1 first\nchapter taxes “Taxes” +1 first\nchapter copyright “Copyright” +1 first\nchapter snow “Snow” +1 first\n");
}

TEST(Sections, TakeTitlesFromFileNames)
{
    // A number in front goes, with a separator or without: “02prologue” gives “Prologue”. It stays
    // where it is part of a word, as in “10th Floor”, and a date stays whole with its hyphens.
    // “07-1920s” loses just the 07.
    struct {
        std::string_view file, title;
    } const cases[] = { { "a/03-the_long_road.md", "The long road" }, { "1. Introduction.md", "Introduction" }, { "chapter-one.markdown", "Chapter one" }, { "01.md", "" }, { "été.md", "Été" }, { "10th Floor.md", "10th Floor" }, { "07-1920s.md", "1920s" }, { "2024-05-01.md", "2024-05-01" }, { "2024-05-01_at_sea.md", "2024-05-01 at sea" }, { "02prologue.md", "Prologue" }, { "02In the Woods.md", "In the Woods" }, { "3My Name.md", "My Name" } };
    // No title and an empty one count alike here, which is all that “01.md” is asked for.
    for (auto const& [file, title] : cases)
        EXPECT_EQ(title_from_file_name(file).value_or(""), title) << file;
}

TEST(Sections, FindTheTextInOverlongContents)
{
    std::string entries, words;
    for (int i = 0; i < 30; ++i)
        words += "word ";
    for (int i = 0; i < 80; ++i)
        entries += words + "\n\n";
    // 80 paragraphs of 30 words make 2400 words. The two short entries remain as the contents, and
    // the long paragraphs move to a chapter whose id is derived from theirs.
    EXPECT_EQ(outline("# Contents\n\nOne 1\n\nTwo 7\n\n" + entries), "toc contents “Contents” +2 unnumbered\nchapter contents-text +80\n");

    std::string list;
    for (int i = 0; i < 700; ++i)
        list += "- one two three\n";
    // 700 items of three words make 2100 words but a single block. The list is not divided: the
    // contents keep +0 and the chapter gets +1.
    EXPECT_EQ(outline("# Contents\n\n" + list), "toc contents “Contents” +0 unnumbered\nchapter contents-text +1\n");
}

}
