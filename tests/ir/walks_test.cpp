/*
 * Walks over nested blocks to collect, replace and visit the sources of pictures, to map labels to
 * sections and to count words. places_of_pictures builds blocks that each hold one picture at a
 * different place, and the first test sends each block through the picture walks in turn, where
 * each walk sees what the one before left. The last test stands apart: it sorts section kinds into
 * front, body and back matter.
 */
#include "base/text.hpp"
#include "folvane/ir.hpp"

#include <gtest/gtest.h>

namespace folvane::ir {
namespace {

Inlines text(std::string words) { return { { Str { std::move(words) } } }; }
Block para(Inlines c) { return { Para { .c = std::move(c) } }; }
// One paragraph as a whole list of blocks, which is what a list item, a table cell or a note
// holds.
Blocks paras(std::string words) { return { para(text(std::move(words))) }; }

// A block for each place that can hold a picture inside a line, with one there.
std::vector<std::pair<std::string, Block>> places_of_pictures()
{
    auto picture = Inlines { { InlineImage { "in.png", "" } } };
    auto block = para(picture);
    // Several places have an empty neighbour before the picture, such as the first item of the
    // list or the first row of the table, so a walk that stops at an empty one fails.
    std::vector<std::pair<std::string, Block>> places = {
        { "paragraph", block },
        { "heading", { Heading { .c = picture } } },
        { "quotation", { BlockQuote { { block } } } },
        { "attribution", { BlockQuote { {}, picture } } },
        { "verse", { Verse { { {}, picture } } } },
        { "list", { List { .items = { {}, { block } } } } },
        { "caption of a picture", { Image { .src = "in.png" } } },
        { "caption of a plate", { Plate { .src = "in.png" } } },
        { "head of a table", { Table { .header = { {}, { block } } } } },
        { "row of a table", { Table { .rows = { {}, { {}, { block } } } } } },
        { "caption of a table", { Table { .caption = picture } } },
        { "conversation", { Messages { { { "", picture } } } } },
        { "letter", { Written { { block } } } },
        { "aligned passage", { Aligned { "center", { block } } } },
        { "aside", { Aside { .blocks = { block } } } },
        { "title of an aside", { Aside { .title = picture } } },
        { "emphasis", para({ { Emph { picture } } }) },
        { "strong text", para({ { Strong { picture } } }) },
        { "small capitals", para({ { SmallCaps { picture } } }) },
        { "underlined text", para({ { Underline { picture } } }) },
        { "struck text", para({ { Strike { picture } } }) },
        { "superscript", para({ { Sup { picture } } }) },
        { "subscript", para({ { Sub { picture } } }) },
        { "typewriter text", para({ { Mono { picture } } }) },
        { "link", para({ { Link { "", picture } } }) },
        { "note", para({ { Note { { { Image { .src = "in.png" } } } } } }) },
    };
    return places;
}

TEST(Walks, FindThePictureInEveryPlace)
{
    for (auto [place, block] : places_of_pictures()) {
        Blocks blocks = { block };
        std::vector<std::string> sources;
        collect_picture_sources(blocks, sources);
        EXPECT_EQ(sources, std::vector<std::string> { "in.png" }) << place;

        // The new name is itself a key here. A source must be replaced once and not looked up
        // again, or "grey.png" would go on to "twice.png".
        rewrite_picture_sources(blocks, { { "in.png", "grey.png" }, { "grey.png", "twice.png" } });
        std::string visited;
        // exchange hands out the old source and writes the new one through the reference. A second
        // visit to the same picture would make this "grey.pngnew.png".
        visit_pictures(blocks, [&](std::string& source) { visited += std::exchange(source, "new.png"); });
        EXPECT_EQ(visited, "grey.png") << place;
        sources.clear();
        // Shows that the visitor's change reached the blocks themselves and not copies.
        collect_picture_sources(blocks, sources);
        EXPECT_EQ(sources, std::vector<std::string> { "new.png" }) << place;
    }
}

TEST(Walks, GoInReadingOrder)
{
    // The digits are the order expected: a picture before its caption, a quotation before its
    // source, the content of a link before what follows it.
    Blocks const blocks = {
        { Image { .src = "1", .caption = Inlines { { InlineImage { "2", "" } } } } },
        { BlockQuote { { { Plate { .src = "3" } } }, Inlines { { InlineImage { "4", "" } } } } },
        para({ { Link { "", { { InlineImage { "5", "" } } } } }, { InlineImage { "6", "" } } }),
    };
    std::vector<std::string> sources;
    collect_picture_sources(blocks, sources);
    EXPECT_EQ(join(sources, ""), "123456");
}

TEST(Walks, FindTheSectionOfALabel)
{
    auto caption = text("A map");
    // A label counts without a caption ("plain"), and also inside a letter or a header cell. A
    // caption without a label adds nothing. A table is known by its id.
    Blocks const first = {
        { Image { .src = "", .label = "plain" } },
        { Image { .src = "", .caption = caption } },
        { Written { { { Image { .src = "", .label = "map", .caption = caption } } } } },
        { Table { .header = { { { Image { .src = "", .label = "cell", .caption = caption } } } }, .caption = caption, .id = "list" } },
        { Plate { .src = "", .caption = caption, .label = "plate" } },
    };
    Blocks const second = { { Image { .src = "", .label = "map", .caption = caption } }, { Table { .id = "bare" } } };

    std::map<std::string, std::string> sections;
    map_labels_to_section(first, "one", sections);
    // Goes into the same map, so the later section wins: "map" belonged to "one" and now belongs
    // to "two".
    map_labels_to_section(second, "two", sections);
    EXPECT_EQ(sections, (std::map<std::string, std::string> { { "bare", "two" }, { "cell", "one" }, { "list", "one" }, { "map", "two" }, { "plain", "one" }, { "plate", "one" } }));
}

TEST(Walks, CountTheWordsOfTheRunningText)
{
    struct Case {
        std::string why;
        Block block;
        std::uint64_t words;
    };
    auto const three = text("one two\u00A0three");
    // The sums show which fields count. The table has 1 word in its header, 1 + 1 in its row and 3
    // in its caption, so 6; the aside has 3 + 1. The source of a quotation adds nothing.
    Case const cases[] = {
        { "a dash between spaces is a word", para(text("A — B")), 3 },
        { "an apostrophe parts none", para(text("don't")), 1 },
        { "nothing", para({}), 0 },
        { "a line break parts words", para({ { Str { "one" } }, { Break {} }, { Emph { text("two") } } }), 2 },
        { "a note is no part of its line", para({ { Str { "one" } }, { Note { paras("two") } } }), 1 },
        { "verse", { Verse { { three, three } } }, 6 },
        { "a list", { List { .items = { paras("one"), paras("two three") } } }, 3 },
        { "a table", { Table { .header = { paras("one") }, .rows = { { paras("two"), paras("three") } }, .caption = three } }, 6 },
        { "a quotation without its source", { BlockQuote { paras("one two"), three } }, 2 },
        { "a letter", { Written { paras("one") } }, 1 },
        { "centred lines", { Aligned { "center", paras("one") } }, 1 },
        { "messages", { Messages { { { "Ann", three } } } }, 3 },
        { "an aside", { Aside { .title = three, .blocks = paras("one") } }, 4 },
        { "code", { Code { "one" } }, 0 },
    };
    for (auto const& [why, block, words] : cases)
        EXPECT_EQ(count_words(block), words) << why;
}

TEST(SectionKinds, EachBelongsToOneClass)
{
    ASSERT_EQ(section_kinds().size(), 30u);
    std::string classes;
    // A string made of a bool and a letter has that letter once or not at all. A kind in two
    // classes would add two letters and a kind in none would leave a gap, so the string would no
    // longer match.
    for (auto const& [kind, name, matter, opener, called, title, ebook_type] : section_kinds())
        classes += std::string(is_front_matter_kind(kind), 'f') + std::string(is_body_matter(kind), 'b') + std::string(is_back_matter(kind), 'e');
    EXPECT_EQ(classes, "ffffffffffffbbbbbbeeeeeeeeeeee");
    // Near misses of known names, such as another case or a blank at the end. They are kept as
    // written and belong to no class, so nothing is trimmed or folded.
    for (auto name : { "", "Chapter", "chapter ", "also_by" }) {
        SectionKind const own_word(name);
        EXPECT_EQ(own_word.name(), name);
        EXPECT_FALSE(is_front_matter_kind(own_word) || is_body_matter(own_word) || is_back_matter(own_word)) << name;
    }
}

}
}
