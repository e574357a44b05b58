// Three documents that show what the export can do beyond a book. tools/export_sample writes them to files.
#pragma once

#include "base/files.hpp"
#include "pdf_export/convert.hpp"
#include "tests/pdf_export/by_hand.hpp"

namespace folvane::pdf_export::samples {

using namespace typst::structure;

struct Sample {
    typst::Document document;
    convert::PdfExportOptions options = {};
};

constexpr char const* emoji_font = "/usr/share/fonts/truetype/noto/NotoColorEmoji.ttf";
// The circle is partly see-through, which PDF/A-1 doesn't allow. archive() uses this drawing all
// the same, and its test expects a valid file.
constexpr char const* drawing_with_text = R"svg(<svg xmlns="http://www.w3.org/2000/svg" width="80" height="40">
<circle cx="20" cy="20" r="18" fill="#143cdc" opacity="0.8"/><text x="42" y="26" font-family="Jost" font-size="16">Lake</text></svg>)svg";

inline typst::Paint red_to_blue(decltype(typst::Gradient::kind) kind, typst::RelativeTo relative = {})
{
    return shared(typst::Gradient { .kind = kind, .stops = { { red, 0 }, { blue, 1 } }, .relative = relative });
}

// The outer tile is red on its left half and filled on its right with a second tiling, of blue
// stripes 4 high and 4 apart. The spacing leaves 4 blank points below each row of tiles, so the
// pattern repeats every 20 points down the page.
inline typst::Paint tile_within_tile(typst::RelativeTo relative)
{
    auto const stripes = shared(typst::Tiling { shared(typst::Frame { { 8, 8 }, { box({}, { 8, 4 }, blue) } }), { 8, 8 } });
    auto const tile = shared(typst::Frame { { 32, 16 }, { box({}, { 16, 16 }, red), box({ 16, 0 }, { 16, 16 }, stripes) } });
    return shared(typst::Tiling { .frame = tile, .size = { 32, 16 }, .spacing = { 0, 4 }, .relative = relative });
}

// A row for each paint, relative to its shape and to its row. In each: a fill, a stroke, text, and a turned shape.
constexpr int paint_rows = 8, paint_columns = 4, paint_cell = 80;
// The two ways to be relative, times four paints, make the 8 rows: 0 to 3 are relative to the
// shape itself and 4 to 7 to the row. The tests find a cell by this order, so a new paint changes
// the places they look at.
inline Sample paints()
{
    typst::Frame page { { paint_columns * paint_cell, paint_rows * paint_cell } };
    for (auto const relative : { typst::RelativeTo::Self, typst::RelativeTo::Parent })
        for (auto const& paint : { red_to_blue(typst::gradient::Linear { 20 }, relative), red_to_blue(typst::gradient::Radial {}, relative),
                 red_to_blue(typst::gradient::Conic { .angle = 30 }, relative), tile_within_tile(relative) }) {
            // Every drawing has to stay within its cell of 80. The stroked square starts at 96 and
            // is 48 wide. Its stroke of 16 adds 8 on each side, so it covers 88 to 152.
            typst::Frame const row { { page.size.width, paint_cell },
                {
                    box({ 8, 8 }, { 64, 64 }, paint),
                    { { 96, 16 }, typst::ShapeItem { .shape = typst::Rect { { 48, 48 } }, .stroke = typst::Stroke { paint, 16 } } },
                    { { 162, 72 }, jost().set("M", 90, paint) },
                    { { 280, 4 }, typst::Group { shared(typst::Frame { {}, { box({}, { 48, 48 }, paint) } }), { 0.7, -0.7, 0.7, 0.7 } } },
                } };
            // The number of rows so far gives the place of the next one: with two in the page it
            // starts at 160.
            auto const top = static_cast<double>(page.items.size() * paint_cell);
            // The row is a container of its own, so a paint relative to its parent is stretched
            // over the row and not over the page.
            page.items.push_back({ { 0, top }, typst::Group { .frame = shared(row), .is_container = true } });
        }
    return { { .pages = { { shared(page) } } } };
}

// Writes a document of several pages with the elements that tags can describe, in the order in
// which they stand on the page. The private methods each add one part at the current position, so
// their order in written() matters. The structure that the export should make of it is spelled out
// in the tests of tags, which have to follow any change here.
class TaggedSample : Manuscript {
public:
    Sample written()
    {
        running_head();
        heading(1, "The lake", "lake");
        contents();
        line(Paragraph {}, [&] { mixed_words(); });
        list();
        figure();
        line(Paragraph {}, [&] {
            words("A paragraph begins here ");
            new_line(2);
            // The footnote's text stands at the foot of the page, inside this paragraph. Its frame
            // names the mark in the earlier paragraph as its parent, so it is read there.
            // mixed_words() must therefore have set note_ before.
            frame_for({ note_ }, [&] { line(FootnoteEntry {}, "It is deep."); });
            // The page is turned in the middle of the paragraph, so a folio and a running head
            // come between its two halves. As artifacts they must not show up in its text.
            turn_page();
            words("and ends on the next page.");
        });
        heading(2, "Depths", "depths");
        table();
        folio();
        return { finish(), { .pdf_ua = true, .pdf_version = pdf_builder::configure::PdfVersion::Pdf17 } };
    }

private:
    void running_head() { line(Artifact { Artifact::Kind::Header }, "Running head"); }
    void folio() { new_line(), line(Artifact { Artifact::Kind::PageNumber }, "Folio"); }
    // The folio belongs to the page that ends, so it comes before the new page, and the running
    // head after it. The last page isn't turned, so written() adds its folio itself.
    void turn_page() { folio(), new_page(), running_head(); }

    void contents()
    {
        element(Outline {}, [&] {
            line(OutlineEntry { 1 }, [&] { link(typst::Location { 1, 3 }, "To the lake"); });
            line(OutlineEntry { 2 }, [&] { link("https://example.org/depths", "To the depths"); });
        });
    }

    void mixed_words()
    {
        words("The water");
        note_ = element(Footnote {}, [&] { element(Super {}, "1"); });
        words(" is ");
        element(Decoration { .paint = red, .thickness = TextLength { .em = 0.05 } }, "cold");
        words(", ");
        // These words are in German, and the export has to mark them with that language.
        words("sehr kalt", "de");
        words(", says ");
        link("https://example.org/guide", "the guide");
    }

    // Label and body are written side by side without an element around them. Joining the two into
    // one list item is left to the export.
    void item(std::string label, Body const& body)
    {
        element(ListItemLabel {}, label);
        element(ListItemBody {}, body);
    }

    void list()
    {
        line(List { List::Kind::Numbers }, [&] {
            item("1. ", [&] {
                words("Fish");
                new_line();
                // This list is written inside the body of the item "Fish". In the tags it is
                // expected after that item, as a child of the outer list.
                element(List {}, [&] { move_to(16), item("• ", [&] { words("Pike"); }); });
            });
        });
    }

    void figure()
    {
        line(Figure { "A round lake" }, [&] {
            element(Image {}, [&] { add(picture_of(drawing_with_text, { 80, 40 })); });
            new_line(3.5);
            element(FigureCaption {}, "Seen from above");
        });
    }

    // Columns are 70 points apart, so column 2 starts at 140. The line below a cell is red in the
    // first row and blue in the others.
    void cell(CellPlace place, std::string text, std::optional<CellKind> kind = {}, bool is_repeated = false)
    {
        move_to(70.0 * place.x);
        element(TableCell { place, is_repeated, kind, { .bottom = typst::Stroke { place.y == 0 ? red : blue, 0.5 } } }, text);
    }

    // The table goes over a page break and shows its head on both pages. The second is marked as
    // repeated, so that it is read once.
    void table_head(bool is_repeated)
    {
        cell({ 0, 0 }, "Place", {}, is_repeated);
        cell({ 1, 0, 2 }, "Metres", {}, is_repeated);
        new_line();
    }

    void table()
    {
        CellKind const row_header { CellKind::Role::Header, CellKind::Scope::Row };
        line(Table { .columns = 3, .rows = 4, .headers = { { { 0, 1 } } }, .summary = "How deep it is" }, [&] {
            table_head(false);
            cell({ 0, 1, 1, 2 }, "North", row_header), cell({ 1, 1 }, "11"), cell({ 2, 1 }, "12"), new_line();
            // There is no cell for column 0 here, because "North" spans this row and the one
            // before.
            cell({ 1, 2 }, "21"), cell({ 2, 2 }, "22"), new_line();
            turn_page();
            table_head(true);
            cell({ 0, 3 }, "South", row_header), cell({ 1, 3, 2 }, "31");
        });
    }

    // Where the footnote's mark is. mixed_words() sets it and written() uses it for the footnote's
    // text.
    typst::Location note_;
};

inline Sample tagged() { return TaggedSample().written(); }

// Brings together what is hard to archive: fonts with TrueType and CFF outlines, colour emoji, a
// link, a drawing with some transparency and a gradient. The validator in the tests has to accept
// the result as PDF/A-1b.
inline Sample archive()
{
    Manuscript page;
    page.words("TrueType outlines, ");
    page.words("CFF outlines ", {}, { pdf_builder::Typeface::carried("eb-garamond/EBGaramond-Regular.otf") });
    page.words("😀", {}, { pdf_builder::Typeface::of(files::read(emoji_font).value()) });
    page.new_line();
    page.link("https://example.org", "A link");
    page.new_line();
    page.add(picture_of(drawing_with_text, { 160, 80 }));
    page.new_line(6);
    // Takes the shape out of the placed item, since the manuscript gives it a place of its own.
    page.add(box({}, { 240, 40 }, red_to_blue(typst::gradient::Linear {})).kind);
    return { page.finish(), { .pdf_a = pdf_builder::configure::PdfALevel::A1b } };
}

}
