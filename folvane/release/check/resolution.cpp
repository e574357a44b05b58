// Pictures with too few pixels for the size at which the design prints them.
#include "base/picture_head.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/page.hpp"
#include "folvane/release/check/walks.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>

namespace folvane::check {

namespace {

// The limit for every kind of picture, and the figure from which the wanted pixels are reckoned.
// Exactly 300 passes.
constexpr double wanted_dpi = 300;
// A figure is judged as if it were printed this wide, whatever its real width: with 5 inches of
// text that is 4 inches, so it needs 1200 pixels across.
constexpr double figure_share = 0.8; // of the width of the text

// The page less its margins, in inches. A page 6 inches wide with margins of 0.75 and 0.5 leaves
// 4.75. Neither side falls below 1 inch, because the picture sizes are divided by these numbers
// and wide margins could otherwise make them zero or negative.
Inches text_block(Design const& design)
{
    auto const margin = [&](std::string_view key) { return theme::length(design, key).inches(); };
    auto const page = theme::trim(design).inches();
    return {
        .width = std::max(1.0, page.width - margin("page.margin_inner") - margin("page.margin_outer")),
        .height = std::max(1.0, page.height - margin("page.margin_top") - margin("page.margin_bottom")),
    };
}

// Of the picture above an opening.
double device_width(Design const& design, std::string const& level, Inches block)
{
    // A percentage is a share of the text's width: "40%" of 5 inches gives 2. A number that can't
    // be read counts as 0, and low_pictures leaves out a device without width.
    auto const width = theme::text(design, level + ".image_width");
    if (width.ends_with('%'))
        return read_decimal(width.substr(0, width.size() - 1)).value_or(0) * block.width / 100;
    // Other lengths go by way of points, 72 to the inch, with the type size handed along: 144
    // points are 2 inches.
    return theme::length(design, level + ".image_width").points(theme::length(design, "type.size").points()) / 72;
}

// What what_is_wanted needs to know of the pictures that failed. The flags and the widest device
// are set only by pictures below the limit, so no advice is given for a kind that is in order.
struct LowPictures {
    std::vector<std::string> lines = {};
    bool has_figure = false, has_plate = false;
    double widest_device = 0;
};

LowPictures low_pictures(ir::Book const& book, Design const& design, Path const& folder, Inches block)
{
    auto const plates = plate_sources(book.sections);
    auto const openings = opening_pictures(book.sections, design);
    LowPictures low;
    auto const measure = [&](std::string const& path) {
        // A picture whose size can't be told is passed over here without a finding.
        auto const size = upright_size(book_pictures::printed_file(folder, path));
        if (!size)
            return;
        // Does more than answer: it also writes the line for the report. 900 pixels over 4 inches
        // are 225 dpi, so that picture gets a line.
        auto const is_low = [&](double dpi, std::string_view kind) {
            if (dpi < wanted_dpi)
                low.lines.push_back(
                    filled("{} ({}x{}px, about {} dpi{})", shown_path(folder, path), size->width, size->height, fixed_decimals(dpi, 0), kind));
            return dpi < wanted_dpi;
        };
        // A plate comes before an opening, and what is neither counts as a figure. A plate takes
        // the larger of its two densities, that of a picture fitted inside the block: 1500x1800 on
        // 5 by 8 inches gives 300 and 225, and passes. The "|=" works out its right side even if
        // the flag is set already, so no line is lost.
        auto const opening = std::ranges::find(openings, path, &OpeningPicture::path);
        if (plates.contains(path))
            low.has_plate |= is_low(std::max(size->width / block.width, size->height / block.height), " as a plate");
        else if (opening == openings.end())
            low.has_figure |= is_low(size->width / (figure_share * block.width), "");
        else if (auto const width = device_width(design, opening->level, block); width > 0 && is_low(size->width / width, " as a chapter device"))
            low.widest_device = std::max(low.widest_device, width);
    };
    // Both loops use the same measure, which tells the kind by the path. Their order decides which
    // lines come first, and so which ones the message can show.
    for (auto const& picture : block_pictures(book.sections))
        measure(picture.source);
    for (auto const& opening : openings)
        measure(opening.path);
    return low;
}

std::string what_is_wanted(LowPictures const& low, Inches block)
{
    std::vector<std::string> wishes;
    if (low.has_figure)
        wishes.push_back(filled("a figure wants around {} pixels across", nearest_whole(figure_share * block.width * wanted_dpi)));
    if (low.has_plate)
        wishes.push_back(filled("a plate — printed over the whole page — around {} by {}", nearest_whole(block.width * wanted_dpi),
            nearest_whole(block.height * wanted_dpi)));
    // Stays 0 unless a device failed. The widest one needs the most pixels, so its figure will do
    // for the narrower ones too: 1.5 inches ask for 450.
    if (low.widest_device > 0)
        wishes.push_back(filled("a device above a chapter opening is printed {}in wide, so around {} pixels",
            fixed_decimals(low.widest_device, 2), next_whole(low.widest_device * wanted_dpi)));
    return join(wishes, "; ");
}

}

void check_resolution(ir::Book const& book, Design const& design, Path const& folder, Findings& found)
{
    auto const block = text_block(design);
    auto const low = low_pictures(book, design, folder, block);
    // Behind this line at least one wish is set, since each line in the list comes with a flag or
    // a device width above 0. The hint therefore has something to say.
    if (low.lines.empty())
        return;
    found.push_back({ Level::Note, "figures", filled("{} image(s) may be too small for print: {}.", low.lines.size(), first_three(low.lines)),
        filled("Print wants about 300 dpi. On this page {}. They will look right in the ebook regardless.", what_is_wanted(low, block)) });
}

}
