// From the sheet to the file that a printer takes.
#include "base/files.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/cover/pdf_sheet.hpp"
#include "folvane/printing/cover/records.hpp"
#include "folvane/printing/cover/sheet.hpp"
#include "folvane/printing/cover/source.hpp"
#include "folvane/printing/flatten.hpp"
#include "folvane/printing/picture_faults.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/printing/separate.hpp"
#include "folvane/render/pdf.hpp"

#include <algorithm>
#include <cmath>
#include <hb.h>
#include <utility>

namespace folvane::cover {

namespace {

namespace pdf = render::pdf;
namespace pdfx = render::pdfx;

// Runs before anything is written, so a refusal here leaves the folder as it was. Missing and
// refused pictures come first, as wrap_quarrel has to judge their size. A book of 23 pages is
// turned away, one of 24 passes.
Result<void> check_sheet(CoverSheet const& sheet)
{
    for (auto const& picture : cover_pictures(sheet)) {
        if (!files::exists(picture))
            return fail("no cover art at " + picture.string());
        if (auto const fault = picture_faults::fault_of(picture, picture.parent_path()); fault && fault->is_refused)
            return fail(fault->message + " " + fault->hint);
    }
    if (sheet.pages < bindable_pages)
        return fail("a book of " + std::to_string(sheet.pages) + " pages is too thin to bind");
    if (auto quarrel = wrap_quarrel(sheet))
        return fail(*std::move(quarrel));
    return {};
}

// ---- Pictures ----

// Each picture has a folder of its own: front and back may bear one name.
Result<void> use_copies(CoverArt& art, Path const& folder, book_pictures::MakeCopy const& make_copy)
{
    // What can't be measured fills the sheet. Its copy in pixels does so too.
    if (auto* whole = std::get_if<WholeSheet>(&art); whole && !size_of_art(whole->picture))
        whole->fit = CoverFit::Stretch;
    std::error_code ignored; // writing will say what is wrong
    std::filesystem::remove_all(folder, ignored); // what lies there is of the last cover, or a link
    // Raised before use, so the first picture gets folder "1" and the second "2".
    auto number = 0;
    auto const replace = [&](Path& picture) -> Result<void> {
        // The path in the art is overwritten with that of the copy. Where no copy was needed, the
        // picture keeps its path, so a later round works on whatever the last one left.
        picture = TRY(make_copy(picture, folder / std::to_string(++number))).value_or(picture);
        return {};
    };
    auto* panels = std::get_if<Panels>(&art);
    TRY(replace(panels ? panels->front : std::get<WholeSheet>(art).picture));
    auto& second = panels ? panels->back : std::get<WholeSheet>(art).front;
    return second ? replace(*second) : Result<void> {};
}

// Pictures that need nothing from around them: drawings with what they link to, and of a page with crop marks the sheet alone.
Result<CoverSheet> with_whole_pictures(CoverSheet sheet, Path const& folder, Path const& book_folder, std::string_view language)
{
    auto const* art = std::get_if<WholeSheet>(&sheet.art);
    // Only the picture of the whole sheet is searched for crop marks, not a front laid over it.
    // The path is held by value because use_copies changes the art while `whole` still compares
    // against it.
    auto const page = art && book_pictures::is_pdf(art->picture) ? art->picture : Path();
    auto const whole = [&](Path const& picture, Path const& into) -> Result<book_pictures::Copy> {
        if (picture != page)
            return book_pictures::self_contained_copy(picture, into, book_folder, language);
        auto const reading = "reading " + picture.string();
        auto const pdf = TRY(in_context(reading, files::read(picture)));
        auto const found = TRY(in_context(reading, find_sheet(sheet, pdf)));
        if (found.is_whole_page)
            return std::nullopt;
        // What is stored is the PDF cut down to the found part, so from here on the page is the
        // sheet and nothing else.
        return book_pictures::store_copy(picture, into, ".pdf", TRY(in_context(reading, crop_pdf(pdf, found.part))));
    };
    TRY(use_copies(sheet.art, folder / ".whole", whole));
    return sheet;
}

Result<CoverSheet> with_prepared_pictures(CoverSheet sheet, Path const& folder, print::PrintOptions const& options)
{
    auto const size = sheet_size(sheet);
    auto const is_whole = std::holds_alternative<WholeSheet>(sheet.art);
    // A panel has bleed on its outer side but not at the spine, so its width takes it once: 6
    // inches with 0.125 of bleed make 6.125. The height has it at head and foot already.
    rasterise::Options const print { options.resolution, background_of(sheet), { is_whole ? size.width : size.panel + sheet.bleed, size.height }, rasterise::Fit::Covering };
    auto const simple = [&](Path const& picture, Path const& into) { return flatten::simplify_picture(picture, into, print); };
    auto const becomes_pixels = [&](Path const& picture) { return options.pdfx1a() && book_pictures::is_made_of_lines(picture); }; // on the background
    auto const flat = [&](Path const& picture, Path const& into) {
        // A drawing or PDF that will become pixels is passed over in this round and left to the
        // one for inks.
        return becomes_pixels(picture) ? Result<book_pictures::Copy>() : flatten::flatten_picture(picture, into, print);
    };
    auto const in_inks = [&](Path const& picture, Path const& into) { return separate::separate_picture(picture, into, options.ink_profile(), print); };
    // Without a standard the pictures are only simplified, otherwise flattened.
    TRY(use_copies(sheet.art, folder / ".flat", options.standard == render::PdfxStandard::None ? book_pictures::MakeCopy(simple) : flat));
    if (options.pdfx1a())
        TRY(use_copies(sheet.art, folder / ".inks", in_inks));
    return sheet;
}

// Climbs from the book's folder until it holds the folders of the pictures too, which may lie
// outside the book. Links are resolved first; a path that can't be resolved is taken as written.
Path root_of(CoverSheet const& sheet, Path const& book_folder)
{
    auto root = book_folder;
    for (auto const& picture : cover_pictures(sheet))
        root = pdf::common_root(root, files::canonicalize(picture).value_or(picture).parent_path());
    return root;
}

// ---- The page ----

struct SpineType { // in points
    double length = 0;
    double reach = 0; // of its ink, from the middle of the line to the farther side
};

// Goes down through nested groups and adds up what it finds, so `type` has to start at zero for
// each setting.
void add_type(typst::Frame const& line, SpineType& type) // the spine's is the only one
{
    for (auto const& item : line.items) {
        if (auto const* group = std::get_if<typst::Group>(&item.kind))
            add_type(*group->frame, type);
        auto const* text = std::get_if<typst::TextItem>(&item.kind);
        if (!text)
            continue;
        auto const middle = item.at.y - line.size.height / 2; // above the baseline
        for (auto const& glyph : text->glyphs) {
            type.length += glyph.x_advance * text->size;
            hb_glyph_extents_t ink;
            // A glyph without ink, such as a space, lengthens the line but has no reach.
            if (!hb_font_get_glyph_extents(text->font->shaper.get(), glyph.id, &ink) || ink.height == 0)
                continue;
            auto const height_of = [&](hb_position_t units) { return text->size * (units / text->font->units_per_em + glyph.y_offset); };
            // HarfBuzz measures upwards from the baseline and gives a negative height, so the sum
            // is the lower edge. Ink from the baseline to 7 points above it, with the middle at 3,
            // reaches 4 points up and 3 down, and 4 counts.
            type.reach = std::max({ type.reach, height_of(ink.y_bearing) - middle, middle - height_of(ink.y_bearing + ink.height) });
        }
    }
}

double usual_spine_points(double spine)
{
    // A spine of 0.375 inch leaves 0.25 after the margins, or 18 points, and 0.62 of that rounds
    // to 11.2. At 0.25 inch the 5.58 is raised to 6; at 0.5 inch the 16.74 is held to 14.
    constexpr double margins = 0.125, share = 0.62, smallest = 6, largest = 14;
    return std::round(std::clamp((spine - margins) * points_per_inch * share, smallest, largest) * 10) / 10;
}

struct SetCover {
    std::string source;
    typst::Document document;
};

// A line that would leave the safe part of the spine is set again, just so much smaller. On a thin spine its ink is centred
// first, which spares the type most of that.
Result<SetCover> set_cover(CoverSheet const& sheet, ir::Metadata const& book, Design const& design, Path const& book_folder, print::PrintOptions const& print)
{
    using render::Colours;
    auto const size = sheet_size(sheet);
    // The line runs along the spine, so its length is held against the height less the safe strip
    // at both ends. Its reach counts from the middle, hence half the room across.
    SpineType const room { (size.trimmed_height - 2 * sheet.profile.geometry.safe) * points_per_inch, room_on_spine(sheet) * points_per_inch / 2 };
    SourceOptions options { root_of(sheet, book_folder), print.pdfx1a() ? Colours::Cmyk : Colours::Rgb, usual_spine_points(size.spine) };
    // Each round sets the whole cover and measures the result. The loop ends because centring is
    // switched on once at most, and every other round makes the type smaller or gives up.
    while (true) {
        auto source = cover_source(sheet, book, design, options);
        auto document = TRY(in_context("typesetting the cover", pdf::compile_book(source, options.root, book_folder, "cover")));
        SpineType type;
        add_type(*document.pages.front().frame, type);
        auto const is_too_long = type.length > room.length, is_too_high = type.reach > room.reach;
        if (!has_spine_type(sheet) || (!is_too_long && !is_too_high))
            return SetCover { std::move(source), std::move(document) };
        // The first time the ink is too high, it is centred and set again at the same size. The
        // exchange returns true from then on, so the next time the type shrinks.
        if (is_too_high && !std::exchange(options.centres_ink, true))
            continue;
        // Both go by proportion: 12 points that run to 400 where 350 are free come down to 10.5.
        auto const as_long = options.spine_points * room.length / type.length, as_high = options.spine_points * room.reach / type.reach;
        if (is_too_long && as_long < smallest_spine_points)
            return fail("The title and the author are too long for this spine. Set spine_text = false under [cover].");
        // Rounded down to a tenth, so that rounding can't push the line out again. Taking off at
        // least 0.1 keeps the loop moving when the proportion gives the same size once more.
        options.spine_points = std::min(std::floor(std::min(as_long, as_high) * 10) / 10, options.spine_points - 0.1);
    }
}

Result<std::string> finish(std::string pdf, CoverSheet const& sheet, std::string const& title, print::PrintOptions const& options)
{
    if (options.standard == render::PdfxStandard::None)
        return pdf;
    auto const size = sheet_size(sheet);
    auto const width = size.width * points_per_inch, height = size.height * points_per_inch, bleed = sheet.bleed * points_per_inch;
    // The page is the sheet with its bleed, so the cut lies inside it by the bleed on all sides:
    // 0.125 inch is 9 points. A single sheet has no left and right pages, and both boxes are the
    // same.
    pdfx::Box const trim { bleed, bleed, width - bleed, height - bleed };
    pdfx::PdfxOptions const finishing {
        .bleed = true,
        .bleed_box = { 0, 0, width, height },
        .intent = options.intent,
        .title = title,
        .trim_recto = trim,
        .trim_verso = trim,
        .standard = options.standard,
    };
    return pdfx::convert_to_pdfx(pdf, finishing);
}

}

// Checks, prepares the pictures, sets and exports the page, finishes it for the press, and only
// then writes the file. Any step that fails returns before that, which leaves an earlier cover in
// place. The copies of pictures are made in the cover's own folder.
Result<CoverMadeFor> cover_wraparound(CoverSheet const& sheet, ir::Metadata const& book, Design const& design, Path const& file, Path const& book_folder)
{
    TRY(check_sheet(sheet));
    auto const options = TRY(print::options_from_profile(sheet.profile, book_folder));
    // Kept apart from `prepared`, because the ebook's front is cut from these pictures, before
    // they are flattened or turned into printing inks.
    auto const whole = TRY(with_whole_pictures(sheet, file.parent_path(), book_folder, book.language));
    auto prepared = TRY(with_prepared_pictures(whole, file.parent_path(), options));
    // Happens only for PDF/X-1a. A background that isn't a readable hex colour stays as written.
    if (auto const background = options.pdfx1a() ? theme::parse_hex_colour(sheet.background) : std::nullopt)
        prepared.background = TRY(separate::in_inks(*background, options.ink_profile())); // those of the photographs beside it
    auto const [source, document] = TRY(set_cover(prepared, book, design, book_folder, options));

    pdf_export::convert::PdfExportOptions const as_dated {
        .date = print::newest_modification(book_folder),
        .colours = options.colours(),
        .type_alone_in_black_ink = !options.pdfx1a(), // which lets no screen colour stay; there only a PDF picture has greys in one
    };
    auto exported = TRY(in_context("typesetting the cover", pdf::export_pages(document, source, as_dated)));
    auto const finished = TRY(in_context("making " + file.string() + " a file a press will take", finish(std::move(exported), sheet, book.title, options)));
    TRY(files::write_inside(file.parent_path(), file.filename(), finished));

    // Comes after the cover is written and returns nothing, so a front that can't be cut doesn't
    // cost the book its cover.
    cut_ebook_front(whole, file, book_folder);
    return record_made_for(sheet, file);
}

}
