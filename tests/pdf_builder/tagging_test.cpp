/*
 * Builds one-page tagged files in memory and compares the bytes written, or the error that comes
 * back, with what is expected. One helper marks a piece of content, hands its identifier to a
 * callback and sets the returned nodes as the tag tree, so a case has to give just a version and a
 * tree. Trouble with ids comes back as an error value, whereas a tree that omits the marked
 * content or holds it twice throws.
 */
#include "base/internal_fault.hpp"
#include "base/text.hpp"
#include "tests/pdf_builder/written_file.hpp"

namespace folvane::pdf_builder::interchange::tagging {

namespace {

// One page with one piece of marked content, which `tree_for` may put into its tree.
auto written(configure::PdfVersion version, auto tree_for)
{
    // Without compression, dictionaries and content operators stand in the file as text that
    // `contains` can find.
    document::Document document({ .pdf_version = version, .compress_streams = false, .tagging = true });
    auto page = document.start_page_with(page::PageSettings::of_size({ 600, 800 }));
    auto const content = page.surface().start_tagged({ OtherContent {} });
    page.surface().end_tagged();
    page.finish();
    document.set_tag_tree({ tree_for(content) });
    return std::move(document).finish();
}

using enum configure::PdfVersion;
using Nodes = std::vector<Node>;

TEST(Tagging, WritesAttributesByOwnerAndVersion)
{
    auto tag = Tag::heading(7, "Deep");
    // A reference, so the attributes land in `tag`, which the lambda below copies into the tree
    // for each version.
    auto& list = tag.attributes;
    list.insert(attribute::column_widths, std::vector { 1.5F, 2.0F });
    list.insert(attribute::glyph_orientation_vertical, GlyphOrientationVertical::Left);
    list.insert(attribute::padding, { 1, 2, 1, 2 });
    list.insert(attribute::t_border_style, { LineStyle::Dashed, LineStyle::Dashed, LineStyle::Dashed, LineStyle::Dashed });
    list.insert(attribute::line_height, NamedLineHeight::Auto);
    // Measured from the top of the page, while PDF counts from the bottom: with a height of 800,
    // the edges 20 and 70 come out as 780 and 730.
    list.insert(attribute::bbox, { 0, { 10, 20, 110, 70 } });
    list.insert(attribute::color, attribute_rgb(1, 0, 0));
    list.insert(attribute::list_numbering, ListNumbering::Disc);
    list.insert(attribute::expansion, "old");
    // The later insert replaces the earlier one, hence `/E(new)` below. Likewise, setting `width`
    // to nothing removes it, and the expected dictionary has no place for it.
    list.insert(attribute::expansion, "new");
    list.insert(attribute::width, 5);
    list.set(attribute::width, std::nullopt);
    auto const file = [&](configure::PdfVersion version) { return written(version, [&](Identifier content) { return Nodes { TagGroup { tag, { content } } }; }).value(); };

    auto const newest = file(Pdf20), oldest = file(Pdf14);
    EXPECT_TRUE(newest.contains("/E(new)/T(Deep)/A[<</O/List/ListNumbering/Disc>> <</O/Layout/BBox[10 730 110 780]/Padding[1 2 1 2]/Color[1 0 0]"
                                "/TBorderStyle/Dashed/LineHeight/Auto/GlyphOrientationVertical -90/ColumnWidths[1.5 2]>>]/K[0]/Pg "))
        << newest;
    EXPECT_TRUE(newest.contains("/S/H7/NS ") && newest.contains("/P <</MCID 0>> BDC"));
    // The older version goes without the expansion, padding, colour, border style, glyph
    // orientation and column widths. The text runs from the reference before `/T` to the closing
    // bracket, so an extra entry would break the match.
    EXPECT_TRUE(oldest.contains(" R/T(Deep)/A[<</O/List/ListNumbering/Disc>> <</O/Layout/BBox[10 730 110 780]/LineHeight/Auto>>]")) << oldest;
    // The role map leads H7 and Em back to types that old readers know.
    EXPECT_TRUE(oldest.contains("/Em/Span/H7/P>>"));
}

TEST(Tagging, RefusesATreeThatDoesNotAddUp)
{
    Tag named { .kind = TagKind::TH, .location = 5 }, naming { .kind = TagKind::TD, .location = 6 };
    named.attributes.insert(attribute::id, { "head" });
    naming.attributes.insert(attribute::headers, { { "head" }, { "other" } });
    auto const twice = written(Pdf17, [&](Identifier content) { return Nodes { content, TagGroup { named }, TagGroup { named } }; });
    EXPECT_EQ(std::get<document::DuplicateTagId>(twice.error()).location, 5U);
    // `naming` comes before `named`, so a header may refer to an id further on in the tree: "head"
    // is found, and "other" is what gets reported.
    auto const unknown = written(Pdf17, [&](Identifier content) { return Nodes { content, TagGroup { naming }, TagGroup { named } }; });
    EXPECT_EQ(std::get<document::UnknownTagId>(unknown.error()).id.bytes, "other");

    EXPECT_THROW(written(Pdf17, [](Identifier) { return Nodes(); }), InternalFault);
    // Round brackets matter: they make two copies of `content`, which puts the same piece into the
    // tree twice.
    EXPECT_THROW(written(Pdf17, [](Identifier content) { return Nodes(2, content); }), InternalFault);
}

}

}
