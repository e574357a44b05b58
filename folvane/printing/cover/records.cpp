/*
 * Cuts the ebook's front out of a whole cover sheet and writes down the figures that a cover was
 * made for. The cut reads or draws the picture, finds the front panel by the same layout that lays
 * the picture on the sheet, and stores that part as a PNG. A failure there is only reported, while
 * a record that can't be written fails the call. The key for built files needs no finished sheet,
 * only the book, its design and its print spec.
 */
#include "folvane/printing/cover/records.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/number.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/cover/sheet.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/release/build_records.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>
#include <cmath>
#include <iostream>

namespace folvane::cover {

namespace {

constexpr auto front_name = "cover-front.png";

// Turns inches on the sheet into pixels of the picture. If 3600 columns are laid 12 inches wide,
// there are 300 to the inch, and a front that begins 6.5 inches from the picture's left edge
// begins at column 1950. Rows go by the height of the whole sheet.
Result<Pixels> front_of(Pixels const& picture, CoverSheet const& sheet, CoverFit fit)
{
    auto const size = sheet_size(sheet);
    auto const laid = laid_on(size, as_size(picture.size), fit);
    auto const outside = fail("the front panel falls outside the picture");
    // Keeps the divisions below from a width or height of zero.
    if (!(laid.width > 0 && size.height > 0))
        return outside;

    auto const [columns, rows] = picture.size;
    // Clamping comes before the cast, so a panel that reaches past the picture is cut at its edge.
    // As x and y never exceed the picture, the subtractions below can't wrap round.
    auto const up_to = [](std::uint32_t most, double pixels) { return static_cast<std::uint32_t>(std::clamp<double>(std::round(pixels), 0, most)); };
    // Places on the sheet count from where the back begins, but columns count from the left.
    auto const front = from_left(sheet, { size.front_x, size.panel });
    auto const x = up_to(columns, columns / laid.width * (front.x - laid.x)), y = up_to(rows, sheet.bleed * rows / size.height);
    PixelSize const part { up_to(columns - x, columns / laid.width * front.width), up_to(rows - y, size.trimmed_height * rows / size.height) };
    if (part.width == 0 || part.height == 0)
        return outside;
    return cropped(picture, x, y, part);
}

// A drawing is as it lies on the sheet.
Result<Pixels> pixels_of(WholeSheet const& whole, CoverSheet const& sheet)
{
    auto file = TRY(files::read(whole.picture));
    if (!book_pictures::is_made_of_lines(whole.picture))
        return read_upright_pixels(file);
    auto const drawing = TRY(drawing::read(std::make_shared<std::string const>(std::move(file))));
    auto const size = sheet_size(sheet);
    auto const dots = [](double inches) { return static_cast<std::uint32_t>(std::round(inches * dots_per_inch)); };
    // The width is that of the drawing as laid, which may differ from the sheet's. front_of lays
    // the pixels by the same fit and so finds the front in the same place.
    auto const width = laid_on(size, drawing::size(*drawing), whole.fit).width;
    return drawing::to_pixels(*drawing, { dots(width), dots(size.height) }, background_of(sheet));
}

Result<void> write_front(CoverSheet const& sheet, WholeSheet const& whole, Path const& folder)
{
    auto picture = TRY(in_context("reading " + whole.picture.string(), pixels_of(whole, sheet)));
    auto const front = TRY(front_of(to_8_bits(std::move(picture)), sheet, whole.fit));
    auto const png = TRY(in_context("writing the front cover", write_png(front, Packing::Quick)));
    TRY(files::write_inside(folder, front_name, png));
    build_records::made_record(folder, front_name, "");
    return {};
}

}

void cut_ebook_front(CoverSheet const& sheet, Path const& cover_file, Path const& book_folder)
{
    // A front that may not be replaced is left alone, and nothing is read or drawn for it.
    if (!project::may_replace(book_folder, cover_file.parent_path() / front_name))
        return;
    auto const* whole = std::get_if<WholeSheet>(&sheet.art);
    // Two panels have no sheet to cut from and count as a success.
    if (auto const cut = whole ? write_front(sheet, *whole, cover_file.parent_path()) : Result<void> {}; !cut)
        std::cerr << "could not cut the ebook's front from the wraparound: " + full_text(cut.error()) + "\n";
}

Result<CoverMadeFor> record_made_for(CoverSheet const& sheet, Path const& cover_file)
{
    auto const size = sheet_size(sheet);
    CoverMadeFor made {
        .pages = sheet.pages,
        .trim = shortest_decimal(sheet.trim_width) + "x" + shortest_decimal(sheet.trim_height) + "in",
        .paper = sheet.paper,
        .spine = std::round(size.block * 1000) / 1000,
        .bleed = sheet.bleed,
        .sheet = fixed_decimals(size.width, 3) + "x" + fixed_decimals(size.height, 3) + "in",
    };
    auto const text = filled("pages = {}\ntrim = {}\npaper = {}\nspine = {}\nbleed = {}\nsheet = {}\n", made.pages, toml_text({ made.trim }),
        toml_text({ made.paper }), toml_text({ made.spine }), toml_text({ made.bleed }), toml_text({ made.sheet }));
    // The record takes the cover's name with another ending: "cover.pdf" gets "cover.toml".
    TRY(files::write_inside(cover_file.parent_path(), cover_file.filename().replace_extension("toml"), text));
    return made;
}

std::string made_key(project::Project const& project, ir::Book const& book, Design const& design)
{
    auto const printed = print_spec_of(project, book, design);
    auto const made = build_records::made_fingerprint(formats::Format::Cover, book, printer::design_for_press(project, design));
    // Black is the ink that goes unsaid: on a paper called "cream" the key ends in "-cream", and
    // any other ink adds its name after that.
    return made + "-" + printed.paper + (printed.ink == "black" ? "" : "-" + printed.ink);
}

}
