#include "folvane/printing/print/photographs.hpp"

#include "base/files.hpp"
#include "base/picture_head.hpp"
#include "base/picture_room.hpp"
#include "base/pictures.hpp"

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
    constexpr std::uint32_t usual = 80;
    return image.width.value_or(image.full_page ? 100 : usual) / 100.0; // percent
}

}

std::map<std::filesystem::path, Size> rooms_for_pictures(ir::Book const& book, Design const& design, std::filesystem::path const& book_folder)
{
    auto const block = text_block(design);
    std::map<std::filesystem::path, Size> rooms;
    auto const add = [&](std::string_view source, double share) {
        auto& room = rooms[book_pictures::printed_file(book_folder, source)];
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
            if (auto const* image = std::get_if<ir::InlineImage>(&part.kind))
                add(image->src, 1);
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
    auto const head = picture_head(picture);
    if (!head || head->format != PictureFormat::Jpeg || finest <= 0)
        return std::nullopt;
    auto const [width, height] = head->size;
    auto const dots = std::max(width / room.width, height / room.height);
    if (dots <= finest)
        return std::nullopt;

    auto const file = TRY(in_context("reading " + picture.string(), files::read(picture)));
    auto const info = TRY(in_context("reading " + picture.string(), picture_info(file)));
    constexpr int inks = 4;
    if (info.channels == inks)
        return std::nullopt;
    PictureRoom const memory(info);
    auto const longest_side = static_cast<std::uint32_t>(std::max(width, height) * share_kept * finest / dots);
    auto const pixels = TRY(in_context("scaling " + picture.string(), read_small_pixels(file, longest_side)));
    return book_pictures::store_copy(picture, folder, "-as-printed.jpg", TRY(write_jpeg(pixels, quality)));
}

}
