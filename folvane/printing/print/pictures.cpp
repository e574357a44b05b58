/*
 * Runs the pictures of an edition through a chain of steps, each of which may replace a picture by
 * a copy. After a step the book and the design point at its copies, so the next step starts from
 * those. Steps that flatten onto a background treat pictures in asides apart, since the ground
 * there has another colour than the page. with_prepared_pictures owns the edition it changes and
 * picks the steps by the options and the design.
 */
#include "folvane/printing/print/pictures.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/flatten.hpp"
#include "folvane/printing/print/photographs.hpp"
#include "folvane/printing/separate.hpp"
#include "folvane/render/typst_gen.hpp"

#include <algorithm>
#include <set>

namespace folvane::print {

namespace {

constexpr drawing::Rgb aside_ground { 245, 245, 245 }; // of the box that an aside is set in

// Runs one step over the printed sources of book and design. Both must be pointed at the copies,
// or the next step would begin again from the old files. A source without an entry among the
// copies keeps its path.
Result<void> prepare(Edition& edition, Path const& book_folder, Path const& folder, book_pictures::MakeCopy const& make_copy)
{
    auto const copies = TRY(book_pictures::make_copies(book_pictures::printed_sources(edition.book, edition.design), book_folder, folder, make_copy));
    book_pictures::point_at_copies(edition.book, copies);
    for (auto const key : book_pictures::design_keys) {
        if (auto const copy = copies.find(std::string(theme::text(edition.design, key))); copy != copies.end())
            theme::set_at_path(edition.design, key, { copy->second });
    }
    return {};
}

// The sources that stand on the ground of an aside. Its notes don't: they are set on the page.
std::set<std::string*> pictures_in_asides(ir::Book& book)
{
    // Holds the addresses of the strings in the book, not their text, because the same picture may
    // also stand outside an aside. They stay good while the texts are changed but no blocks are
    // added or removed.
    std::set<std::string*> found;
    auto const add = [&](std::string& source) { found.insert(&source); };
    auto const leave_out_note = [&](ir::Inline& piece) {
        if (auto* note = std::get_if<ir::Note>(&piece.kind))
            ir::visit_pictures(note->blocks, [&](std::string& source) { found.erase(&source); });
    };
    auto const search_aside = [&](ir::Block& block) {
        auto* aside = std::get_if<ir::Aside>(&block.kind);
        if (!aside)
            return;
        if (aside->title)
            ir::visit_pictures_in_inlines(*aside->title, add);
        ir::visit_pictures(aside->blocks, add);
        // Has to follow the line above, which also collects the pictures inside notes; this takes
        // them out again.
        ir::visit_inlines(aside->blocks, leave_out_note);
    };
    for (auto& section : book.sections) {
        if (section.in_print)
            ir::visit_blocks(section.blocks, search_aside);
    }
    return found;
}

using MakeCopyOn = std::function<Result<book_pictures::Copy>(Path const& picture, Path const& folder, drawing::Rgb ground)>;

// For a step that lays pictures onto what is under them. Those in asides go first; their copies then need nothing more.
Result<void> prepare_on_ground(Edition& edition, Path const& book_folder, Path const& folder, drawing::Rgb page, MakeCopyOn const& make_copy)
{
    auto const on = [&](drawing::Rgb ground) { return [&make_copy, ground](Path const& picture, Path const& into) { return make_copy(picture, into, ground); }; };
    auto const in_asides = pictures_in_asides(edition.book);
    auto sources = book_pictures::printed_sources(edition.book, edition.design);
    // Keeps the sources that occur in at least one aside. Comparing the text is enough here, since
    // places are told apart further down.
    std::erase_if(sources, [&](std::string const& source) { return std::ranges::none_of(in_asides, [&](auto* place) { return *place == source; }); });
    // A picture used both in an aside and on the page gets two copies, one for each ground. The
    // folder of their own keeps the first from being overwritten by the second.
    auto const copies = TRY(book_pictures::make_copies(sources, book_folder, folder / "asides", on(aside_ground)));
    // Changes only the places found in asides. The same source elsewhere keeps its old path, and
    // the last call gives it a copy on the page's colour.
    for (auto* source : in_asides) {
        if (copies.contains(*source))
            *source = copies.at(*source);
    }
    return prepare(edition, book_folder, folder, on(page));
}

// With its bleed, in inches: no picture is printed larger.
Size whole_page(Design const& design)
{
    auto const trim = theme::trim(design).inches();
    auto const bleed = theme::length(design, "page.bleed").inches();
    // A trim of 6 by 9 inches with a bleed of 0.125 gives 6.25 by 9.25.
    return { trim.width + 2 * bleed, trim.height + 2 * bleed };
}

// A tinted page gets the very inks that its colour has in the flattened pictures. Else each would stand in a faint box.
Result<void> tint_page_as_pictures(Design& design, drawing::Rgb page, std::string_view profile)
{
    if (page == drawing::Rgb { 255, 255, 255 })
        return {};
    // Equal parts make a grey, which is written as such: 250, 250, 250 becomes luma(250). Other
    // colours go through the ink profile that the pictures are separated with.
    auto const is_neutral = page[0] == page[1] && page[1] == page[2];
    theme::set_at_path(design, "colors.page", { is_neutral ? "luma(" + std::to_string(page[0]) + ")" : TRY(separate::in_inks(page, profile)) });
    return {};
}

}

Result<Edition> with_prepared_pictures(Edition edition, Path const& book_folder, Path const& folder, PrintOptions const& options)
{
    // Read once, before any step, because tinting later overwrites the colour in the design with a
    // form that need not be hex. A colour that can't be parsed counts as white.
    auto const page = theme::parse_hex_colour(render::typst_gen::printed_colour(edition.design, "page")).value_or(drawing::Rgb { 255, 255, 255 });
    auto const room = whole_page(edition.design);
    auto const print_on = [&](drawing::Rgb ground) { return rasterise::Options { options.resolution, ground, room }; };
    auto const whole = [&](Path const& picture, Path const& into) { return book_pictures::self_contained_copy(picture, into, book_folder, edition.book.meta.language); };
    auto const simple = [&](Path const& picture, Path const& into) { return flatten::simplify_picture(picture, into, print_on(page)); };
    auto const becomes_pixels = [&](Path const& picture) { return options.pdfx1a() && book_pictures::is_made_of_lines(picture); }; // on its ground
    auto const flat = [&](Path const& picture, Path const& into, drawing::Rgb ground) {
        // For X-1a a picture made of lines is passed over here and reaches the step for inks as it
        // was, which gets the same ground. An empty result means no copy.
        return becomes_pixels(picture) ? Result<book_pictures::Copy>() : flatten::flatten_picture(picture, into, print_on(ground));
    };
    auto const in_inks = [&](Path const& picture, Path const& into, drawing::Rgb ground) {
        return separate::separate_picture(picture, into, options.ink_profile(), print_on(ground));
    };

    // Has to come before the first step, since the rooms are looked up by the path of the file. A
    // picture that the first step replaces has a new path, isn't found, and so isn't scaled.
    auto const rooms = rooms_for_pictures(edition.book, edition.design, book_folder);
    auto const fine = [&](Path const& picture, Path const& into) {
        auto const known = rooms.find(picture);
        return known == rooms.end() ? Result<book_pictures::Copy>() : as_fine_as_printed(picture, into, known->second, options.finest_photograph);
    };

    TRY(prepare(edition, book_folder, folder / ".whole", whole));
    // Scaling comes before grey, flat and inks, so those steps work on the smaller copies.
    TRY(prepare(edition, book_folder, folder / ".fine", fine));
    if (theme::text(edition.design, "page.ink") == "black")
        TRY(prepare(edition, book_folder, folder / ".grey", separate::grey_picture));
    if (options.standard == render::PdfxStandard::None)
        TRY(prepare(edition, book_folder, folder / ".simple", simple));
    else
        TRY(prepare_on_ground(edition, book_folder, folder / ".flat", page, flat));
    if (options.pdfx1a()) {
        // Separation takes the flattened copies as its input and so comes last. The tint of the
        // page follows with the same profile.
        TRY(prepare_on_ground(edition, book_folder, folder / ".inks", page, in_inks));
        TRY(tint_page_as_pictures(edition.design, page, options.ink_profile()));
    }
    return edition;
}

}
