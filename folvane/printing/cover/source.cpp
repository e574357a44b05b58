/*
 * Writes the cover as Typst markup: page and text settings first, then pictures, the white barcode
 * area and the spine type. The order matters, since what is placed later lies on top. cover_source
 * makes a SourceWriter for a single call of write, which gathers the text in out_ and gives it
 * away. Positions come from sheet_size, in inches from the top left corner, and from_left turns
 * those of the panels and the barcode around for right-to-left books.
 */
#include "folvane/printing/cover/source.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/printing/cover/sheet.hpp"
#include "folvane/render/typst_gen.hpp"

namespace folvane::cover {

namespace {

using render::typst_gen::typst_colour;
using render::typst_gen::typst_string;

std::string inches(double length) { return fixed_decimals(length, 4) + "in"; }

class SourceWriter {
public:
    SourceWriter(CoverSheet const& sheet, SourceOptions const& options)
        : sheet_(sheet)
        , size_(sheet_size(sheet))
        , options_(options)
    {
    }

    std::string write(ir::Metadata const& book, Design const& design)
    {
        auto const author = ir::author_line(book);
        fill(out_, "#set document(title: {}, author: {})\n", typst_string(book.title), typst_string(author));
        fill(out_, "#set page(width: {}, height: {}, margin: 0pt, fill: {})\n", inches(size_.width), inches(size_.height), colour(sheet_.background));
        fill(out_, "#set text(font: {}, lang: {}, fill: {})\n", render::typst_gen::font_list(book.language, design, "display"), typst_string(book.language),
            colour(sheet_.ink));
        std::visit([&](auto const& art) { place_art(art); }, sheet_.art);
        if (sheet_.reserve_barcode && sheet_.profile.barcode && sheet_.profile.barcode->reserve)
            clear_barcode_area(*sheet_.profile.barcode->reserve);
        // Where type was wanted but has no room, the same test makes bare_spine explain its
        // absence.
        if (has_spine_type(sheet_))
            set_spine(collapse_whitespace(book.title) + "   ·   " + collapse_whitespace(author));
        return std::move(out_);
    }

private:
    std::string colour(std::string_view text) const { return typst_colour(text, options_.colours); }

    void place(double x, double y, std::string const& what) { fill(out_, "#place(top + left, dx: {}, dy: {}, {})\n", inches(x), inches(y), what); }

    void place_picture(Path const& picture, Stretch where, std::string_view fit)
    {
        // Typst reads a path with a leading slash from its root folder. lexically_relative only
        // compares text, so the root has to be written in canonical form too.
        auto const path = "/" + files::canonicalize(picture).value_or(picture).lexically_relative(options_.root).generic_string();
        place(where.x, 0, filled("image({}, width: {}, height: {}, fit: \"{}\")", typst_string(path), inches(where.width), inches(size_.height), fit));
    }

    void place_front(Path const& picture) { place_picture(picture, from_left(sheet_, { size_.front_x, size_.panel + sheet_.bleed }), "cover"); }

    void place_art(Panels const& panels)
    {
        // The back's stretch takes in the flap and the bleed beside it.
        if (panels.back)
            place_picture(*panels.back, from_left(sheet_, { 0, size_.back_end }), "cover");
        place_front(panels.front);
    }

    void place_art(WholeSheet const& whole)
    {
        auto const own_size = size_of_art(whole.picture);
        // No from_left here: a picture of the whole sheet is laid down as it was drawn, for
        // right-to-left books too.
        if (own_size && whole.fit != CoverFit::Stretch)
            place_picture(whole.picture, laid_on(size_, *own_size, whole.fit), "cover");
        else
            place_picture(whole.picture, { 0, size_.width }, "stretch");
        if (whole.front)
            place_front(*whole.front);
    }

    void clear_barcode_area(printer::Extent area)
    {
        auto const safe = sheet_.profile.geometry.safe;
        // The area sits at the foot of the back panel, on the spine side. With back_end 6.125,
        // safe 0.25 and a width of 2 it begins at 3.875, before any mirroring.
        place(from_left(sheet_, { size_.back_end - safe - area.width, area.width }).x, sheet_.bleed + size_.trimmed_height - safe - area.height,
            filled("rect(width: {}, height: {}, fill: {})", inches(area.width), inches(area.height), colour("#ffffff")));
    }

    // The lines of the spine stand upright when the book lies on its back.
    void set_spine(std::string const& words)
    {
        auto const edges = options_.centres_ink ? "top-edge: \"bounds\", bottom-edge: \"bounds\", " : "";
        // The spine needs no from_left, as it lies in the middle of the sheet either way.
        place(size_.spine_x, sheet_.bleed,
            filled("box(width: {}, height: {})[\n#set align(center + horizon)\n#rotate({}deg, reflow: false)[#text(size: {}pt, {}{})]\n]", inches(size_.spine),
                inches(size_.trimmed_height), sheet_.right_to_left ? -90 : 90, fixed_decimals(options_.spine_points, 1), edges, typst_string(words)));
    }

    // A reference, like options_ below, so both must outlive the writer.
    CoverSheet const& sheet_;
    SheetSize size_;
    SourceOptions const& options_;
    std::string out_;
};

}

std::string cover_source(CoverSheet const& sheet, ir::Metadata const& book, Design const& design, SourceOptions const& options)
{
    return SourceWriter(sheet, options).write(book, design);
}

}
