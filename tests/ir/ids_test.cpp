/*
 * Checks how sections get ids that are unique in the whole book while links still reach what they
 * meant. Sections are built with one link in several places, go through make_section_ids_unique in
 * groups that stand for files, and are written out as a line of text that a table of cases can
 * hold. Titles turned into slugs are checked apart from that.
 */
#include "base/text.hpp"
#include "folvane/ir.hpp"

#include <gtest/gtest.h>

namespace folvane::ir {
namespace {

// A section with links inside a caption, a note and a table cell, where they hide best.
Section section(std::string id, std::string link = "", std::string picture = "")
{
    // The picture has to stay the first block, as outline looks for the label there. An empty link
    // is still a Link, which outline leaves out.
    auto made = new_chapter_section(std::move(id));
    Inlines linked = { { Link { link, {} } } };
    made.blocks = {
        { Image { .src = "", .label = picture.empty() ? std::nullopt : std::optional(picture), .caption = linked } },
        { Para { .c = { { Note { { { Table { .header = { { { Para { .c = linked } } } } } } } } } } } },
    };
    return made;
}

// "id -> where its links lead (its picture)", in order.
std::string outline(std::vector<std::vector<Section>> groups)
{
    // The groups are taken by value because the ids are changed in place through these spans,
    // while the cases are const.
    std::vector<std::span<Section>> spans(groups.begin(), groups.end());
    make_section_ids_unique(spans);
    std::vector<std::string> lines;
    for (auto const& group : groups)
        for (auto const& section : group) {
            auto line = section.id;
            std::string link;
            visit_inlines(section.blocks, [&](Inline const& run) {
                if (auto const* found = std::get_if<Link>(&run.kind)) {
                    // The link in the caption and the one in the note's table have to change
                    // together; one left behind fails here.
                    EXPECT_TRUE(link.empty() || link == found->href);
                    link = found->href;
                }
            });
            if (!link.empty())
                line += " -> " + link;
            if (auto const& label = std::get<Image>(section.blocks[0].kind).label)
                line += " (" + *label + ")";
            lines.push_back(line);
        }
    return join(lines, ", ");
}

TEST(Ids, AreUniqueAndLinksFollow)
{
    struct Case {
        std::string_view why;
        std::vector<std::vector<Section>> groups;
        std::string_view outline;
    };
    // In the first case the third group already has notes-2, so the second "notes" becomes notes-3
    // and its own link goes along. A link looks in its own group first, then takes the first match
    // of all. A section without an id is named after its place in the whole book, counted from 1:
    // behind x comes section-2. Groups that both label a picture "map" get different labels, while
    // sections of one group share theirs.
    Case const cases[] = {
        { "what an author wrote stays, later too", { { section("notes") }, { section("notes", "#notes") }, { section("notes-2") } }, "notes, notes-3 -> #notes-3, notes-2" },
        { "counting goes on", { { section("a"), section("a"), section("a"), section("a-2-2"), section("a-2") } }, "a, a-3, a-4, a-2-2, a-2" },
        { "in one file the first is meant", { { section("a", "#a"), section("a", "#a") } }, "a -> #a, a-2 -> #a" },
        { "without one in its own file, the first of all", { { section("a") }, { section("a") }, { section("b", "#a") } }, "a, a-2, b -> #a" },
        { "no id takes the place", { { section("x") }, { section("", "#"), section("section-3"), section("") } }, "x, section-2 -> #, section-3, section-4" },
        { "a place that is taken", { { section(""), section("section-1") } }, "section-1-2, section-1" },
        { "other links stay", { { section("a") }, { section("a", "a") } }, "a, a-2 -> a" },
        { "pictures of two groups", { { section("a", "#map", "map") }, { section("b", "#map", "map"), section("c", "#map", "map") }, { section("d", "#map") } },
            "a -> #map (map), b -> #map-2 (map-2), c -> #map-2 (map-2), d -> #map" },
        { "a picture gives way to another group's section", { { section("a", "#map", "map") }, { section("map", "#map") } }, "a -> #map-2 (map-2), map -> #map" },
    };
    for (auto const& [why, groups, expected] : cases)
        EXPECT_EQ(outline(groups), expected) << why;
}

TEST(Ids, ComeFromTitles)
{
    struct Case {
        std::string_view text, slug;
    };
    // Whatever is neither letter nor digit becomes one hyphen between words and nothing at the
    // ends. Letters beyond ASCII stay and are lowered too. If nothing is left, the second argument
    // comes back as it is, capitals and space included.
    constexpr Case cases[] = {
        { "Chapter One: The Beginning!", "chapter-one-the-beginning" },
        { "  Good__Night--Again ", "good-night-again" },
        { "Ça va", "ça-va" },
        { "Straße", "straße" },
        { "Ünïcödé 2024", "ünïcödé-2024" },
        { "***", "No Slug" },
        { "", "No Slug" },
        { "1. Intro", "1-intro" },
        { "Ten\u00A0— twelve", "ten-twelve" },
    };
    for (auto const& [text, slug] : cases)
        EXPECT_EQ(slugify(text, "No Slug"), slug) << text;
}

}
}
