/*
 * Works out how large each picture can be printed and scales down the JPEGs that are too fine for
 * that size. rooms_for_pictures starts from the text block, narrows it by the share of the width
 * that a picture takes, and keeps one room for each file. as_fine_as_printed compares the pixels
 * with such a room and stores a smaller copy where they exceed the limit. Returning nullopt means
 * that no copy was made.
 */
#include "folvane/printing/print/photographs.hpp"

#include "base/files.hpp"
#include "base/picture_head.hpp"
#include "base/picture_room.hpp"
#include "base/pictures.hpp"
#include "base/scaled_inks.hpp"
#include "folvane/picture_rows.hpp"

#include <algorithm>

namespace folvane::print {

namespace {

Size text_block(Design const& design)
{
    auto const inches = [&](std::string_view key) { return theme::length(design, key).inches(); };
    auto const page = theme::trim(design).inches();
    return {
        std::max(1.0, page.width - inches("page.margin_inner") - inches("page.margin_outer")),
        std::max(1.0, page.height - inches("page.margin_top") - inches("page.margin_bottom")),
    };
}

double share_of_width(ir::Image const& image)
{
    // A picture with a width of 60 gets 0.6 of the block, one without a width 0.8, and a full page
    // 1.
    constexpr std::uint32_t usual = 80;
    return image.width.value_or(image.full_page ? 100 : usual) / 100.0; // percent
}

// Of pictures that stand side by side, the part of the width that each takes.
std::map<ir::InlineImage const*, double> shares_in_rows(ir::Book const& book, std::filesystem::path const& book_folder)
{
    // The keys are addresses inside the book, so the map serves only as long as the book is
    // neither changed nor copied.
    std::map<ir::InlineImage const*, double> all;
    auto const add = [&](ir::Block const& block) {
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        for (auto const& row : paragraph ? picture_rows::rows_of(paragraph->c) : std::vector<picture_rows::Row> {}) {
            std::vector<std::optional<Size>> sizes;
            for (auto const* picture : row)
                sizes.push_back(size_on_screen(book_pictures::printed_file(book_folder, picture->src)));
            // The shares depend on the proportions of the whole row, so the sizes are gathered
            // first, in the row's order. Shares and pictures are then matched by position.
            auto const shares = picture_rows::shares_of_width(sizes);
            for (std::size_t at = 0; at < row.size(); ++at)
                all[row[at]] = shares[at];
        }
    };
    for (auto const& section : book.sections)
        ir::visit_blocks(section.blocks, add);
    return all;
}

}

std::map<std::filesystem::path, Size> rooms_for_pictures(ir::Book const& book, Design const& design, std::filesystem::path const& book_folder)
{
    auto const block = text_block(design);
    auto const in_rows = shares_in_rows(book, book_folder);
    std::map<std::filesystem::path, Size> rooms;
    auto const add = [&](std::string_view source, double share) {
        auto& room = rooms[book_pictures::printed_file(book_folder, source)];
        // A file used in several places keeps its widest room. In a block 4.5 inches wide, shares
        // of 0.5 and 0.8 give 2.25 and 3.6, and 3.6 stays, whichever comes first. Shares above 1
        // are cut to the block.
        room = { std::max(room.width, std::min(share, 1.0) * block.width), block.height };
    };
    for (auto const& section : book.sections) {
        add(section.image.value_or(""), 1);
        ir::visit_blocks(section.blocks, [&](ir::Block const& part) {
            if (auto const* image = std::get_if<ir::Image>(&part.kind))
                add(image->src, share_of_width(*image));
            else if (auto const* plate = std::get_if<ir::Plate>(&part.kind))
                add(plate->src, 1);
        });
        ir::visit_inlines(section.blocks, [&](ir::Inline const& part) {
            // A picture within a line that belongs to no row may take the full width.
            if (auto const* image = std::get_if<ir::InlineImage>(&part.kind))
                add(image->src, in_rows.contains(image) ? in_rows.at(image) : 1);
        });
    }
    for (auto const key : book_pictures::design_keys)
        add(theme::text(design, key), 1);
    return rooms;
}

Result<book_pictures::Copy> as_fine_as_printed(std::filesystem::path const& picture, std::filesystem::path const& folder, Size room, double finest)
{
    constexpr double share_kept = 0.75;
    constexpr int quality = 92;
    // The head alone decides whether there is work to do, so a picture that needs no copy isn't
    // read in full. A limit of zero or less turns scaling off.
    auto const head = picture_head(picture);
    if (!head || head->format != PictureFormat::Jpeg || finest <= 0)
        return std::nullopt;
    auto const [width, height] = head->size;
    // The picture has to fit both ways, so the tighter side sets its printed size. 6000 by 4000
    // pixels in a room of 4 by 7 inches come to 1500 and 571 dots, and 1500 counts.
    auto const dots = std::max(width / room.width, height / room.height);
    if (dots <= finest)
        return std::nullopt;

    auto const file = TRY(in_context("reading " + picture.string(), files::read(picture)));
    auto const info = TRY(in_context("reading " + picture.string(), picture_info(file)));
    // Needs a name: a temporary would be gone before the scaling starts, while this one lasts
    // until the copy is stored.
    PictureRoom const memory(info);
    // The copy lands at three quarters of the limit. With 1500 dots and a limit of 300, a longest
    // side of 6000 becomes 6000 * 0.75 * 300 / 1500 = 900 pixels, which is 225 to the inch over 4
    // inches.
    auto const longest_side = static_cast<std::uint32_t>(std::max(width, height) * share_kept * finest / dots);
    constexpr int inks = 4;
    auto const scaled = [&]() -> Result<std::string> {
        // Four channels are scaled as inks and stay inks; other pictures are read as small pixels
        // and written as a new JPEG.
        if (info.channels == inks)
            return scaled_in_inks(file, longest_side, quality);
        return write_jpeg(TRY(read_small_pixels(file, longest_side)), quality);
    };
    return book_pictures::store_copy(picture, folder, "-as-printed.jpg", TRY(in_context("scaling " + picture.string(), scaled())));
}

}
