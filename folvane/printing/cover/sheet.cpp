/*
 * Works out the measures of a cover sheet in inches and judges whether type and art fit it.
 * sheet_size is the root: the tests for spine type, the mirroring for right-to-left books and the
 * checks of a wraparound picture start from its result. The two wrap_quarrel functions answer with
 * a sentence for the user, or with nothing when the art fits or can't be measured.
 */
#include "folvane/printing/cover/sheet.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/match.hpp"
#include "base/number.hpp"
#include "base/picture_head.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/cover/pdf_sheet.hpp"
#include "folvane/shown_path.hpp"
#include "folvane/theme.hpp"

#include <cmath>
#include <nlohmann/json.hpp>

namespace folvane::cover {

// The sheet is added up from left to right: bleed, flap, back panel, hinge, spine, hinge, front
// panel, flap, bleed. Both halves are alike, so the middle of the spine is the middle of the
// sheet.
SheetSize sheet_size(CoverSheet const& sheet)
{
    auto const [flap, hinge] = sheet.jacket.value_or(Jacket {});
    auto const [square, board] = sheet.book_case.value_or(Case {});
    // A leaf has two sides, so 201 pages take the paper of 202.
    auto const even_pages = static_cast<double>(sheet.pages + sheet.pages % 2);

    SheetSize size {};
    size.block = even_pages * sheet.caliper + sheet.profile.geometry.spine_allowance;
    size.spine = size.block + 2 * board;
    size.panel = sheet.trim_width + square;
    size.trimmed_height = sheet.trim_height + 2 * square;
    size.back_end = sheet.bleed + flap + size.panel;
    size.spine_x = size.back_end + hinge;
    size.front_x = size.spine_x + size.spine + hinge;
    size.width = size.front_x + size.panel + flap + sheet.bleed;
    size.height = size.trimmed_height + 2 * sheet.bleed;
    return size;
}

static double clear_beside_spine_type(CoverSheet const& sheet)
{
    auto const& [bleed, safe, spine_safe, allowance, narrow] = sheet.profile.geometry;
    return narrow && sheet_size(sheet).spine < narrow->spine ? narrow->safe : spine_safe;
}

double room_on_spine(CoverSheet const& sheet) { return sheet_size(sheet).spine - 2 * clear_beside_spine_type(sheet); }

static bool should_have_spine_type(CoverSheet const& sheet) { return sheet.spine_text && sheet.pages >= sheet.profile.spine.text_minimum_pages; }

// Room of 0.125in is 9 points and passes; a spine thinner than its two clear strips has negative
// room and fails.
bool has_spine_type(CoverSheet const& sheet) { return should_have_spine_type(sheet) && room_on_spine(sheet) * points_per_inch >= smallest_spine_points; }

std::optional<std::string> bare_spine(CoverSheet const& sheet)
{
    // Silent when no type was asked for or the book has too few pages, since nothing is then
    // missing.
    if (!should_have_spine_type(sheet) || has_spine_type(sheet))
        return std::nullopt;
    return filled("No type on the spine: it is about {}in wide, and the printer wants {}in clear on either side of the type, which would be too small to read.",
        fixed_decimals(sheet_size(sheet).spine, 2), shortest_decimal(clear_beside_spine_type(sheet)));
}

std::vector<Path> cover_pictures(CoverSheet const& sheet)
{
    auto const one_or_two = [](Path const& first, std::optional<Path> const& second) { return second ? std::vector { first, *second } : std::vector { first }; };
    auto const pictures = Match {
        [&](Panels const& panels) { return one_or_two(panels.front, panels.back); },
        [&](WholeSheet const& whole) { return one_or_two(whole.picture, whole.front); },
    };
    return std::visit(pictures, sheet.art);
}

Json pictures_json(std::span<Path const> pictures, Path const& book_folder)
{
    auto list = Json::array();
    for (auto const& picture : pictures)
        list.push_back({ { "path", shown_path(book_folder, picture) }, { "there", files::exists(picture) } });
    return list;
}

Stretch from_left(CoverSheet const& sheet, Stretch from_back)
{
    // On a sheet 12 wide, a stretch at 1 that is 3 wide moves to 12 - 1 - 3 = 8.
    return sheet.right_to_left ? Stretch { sheet_size(sheet).width - from_back.x - from_back.width, from_back.width } : from_back;
}

drawing::Rgb background_of(CoverSheet const& sheet) { return theme::parse_hex_colour(sheet.background).value_or(drawing::Rgb { 255, 255, 255 }); }

std::optional<Size> size_of_art(Path const& picture) { return book_pictures::is_drawing(picture) ? std::nullopt : size_on_screen(picture); }

Stretch laid_on(SheetSize const& sheet, Size picture, CoverFit fit)
{
    if (fit != CoverFit::Spine)
        return { 0, sheet.width };
    // Scaled to the sheet's height and centred on the spine, so x can be negative: on a sheet 10
    // high, a picture of 3000 by 2000 becomes 15 wide, and with the spine's middle at 7 it begins
    // at -0.5. The checks below come here only after has_right_proportions has dealt with a height
    // of zero.
    auto const width = sheet.height * picture.width / picture.height;
    return { sheet.spine_x + sheet.spine / 2 - width / 2, width };
}

// In inches; about 0.6 of a pixel at 300 dpi.
static constexpr double exact_within = 0.002;

static bool has_right_proportions(CoverSheet const& sheet, Size picture, CoverFit fit)
{
    if (picture.height == 0 || fit == CoverFit::Stretch)
        return true;
    auto const size = sheet_size(sheet);
    auto const [left, width] = laid_on(size, picture, CoverFit::Spine);
    auto const right = size.width - (left + width);
    // left and right are the gaps beside the picture, negative where it hangs over. Exact looks at
    // the width alone; otherwise the larger value decides, so -0.5 and -0.1 pass with a bleed of
    // 0.125.
    return fit == CoverFit::Exact ? std::abs(size.width - width) / 2 <= exact_within : std::abs(std::max(left, right)) <= std::max(sheet.bleed, exact_within);
}

static std::string asked_for(CoverSheet const& sheet, double width)
{
    auto const size = sheet_size(sheet);
    auto const pixels = [&](double length) { return fixed_decimals(std::round(length * dots_per_inch), 0); };
    return filled("the wraparound is {}in wide where the wrap is {}in. Draw it {}in by {}in — {} by {} pixels at 300 dpi — and it will fit this book exactly.",
        fixed_decimals(width, 2), fixed_decimals(size.width, 2), fixed_decimals(size.width, 3), fixed_decimals(size.height, 3), pixels(size.width), pixels(size.height));
}

std::optional<std::string> wrap_quarrel(CoverSheet const& sheet, std::optional<PixelSize> picture, CoverFit fit)
{
    if (!picture || has_right_proportions(sheet, as_size(*picture), fit))
        return std::nullopt;
    // Pixels have no inches, so the width named is the one that the picture gets at the sheet's
    // height.
    return asked_for(sheet, laid_on(sheet_size(sheet), as_size(*picture), CoverFit::Spine).width);
}

// A page that is larger all around shows crop marks too, unless it is the sheet on another scale.
static std::optional<std::string> quarrel_with_pdf(CoverSheet const& sheet, Path const& picture, CoverFit fit)
{
    auto const file = files::read(picture);
    auto const found = file ? find_sheet(sheet, *file) : fail("");
    if (!found || fit == CoverFit::Stretch)
        return std::nullopt;
    auto const size = sheet_size(sheet);
    if (std::abs(found->size.width - size.width) <= size_rounding && std::abs(found->size.height - size.height) <= size_rounding)
        return std::nullopt;
    // Higher than the sheet by more than two bleeds, a page passes only with the sheet's exact
    // proportions, whatever fit was chosen.
    auto const is_larger = found->size.height > size.height + 2 * std::max(sheet.bleed, exact_within);
    if (has_right_proportions(sheet, found->size, is_larger ? CoverFit::Exact : fit))
        return std::nullopt;
    auto const is_as_wide = std::abs(found->size.width - size.width) <= exact_within;
    // A page of the right width is wrong in its height. Its own width would read the same as the
    // wrap's, so the scaled one is named.
    return asked_for(sheet, is_as_wide ? laid_on(size, found->size, CoverFit::Spine).width : found->size.width);
}

std::optional<std::string> wrap_quarrel(CoverSheet const& sheet)
{
    auto const* whole = std::get_if<WholeSheet>(&sheet.art);
    if (whole && book_pictures::is_pdf(whole->picture))
        return quarrel_with_pdf(sheet, whole->picture, whole->fit);
    return whole ? wrap_quarrel(sheet, upright_size(whole->picture), whole->fit) : std::nullopt;
}

}
