#include "folvane/release/screen.hpp"

#include "base/colour_profile.hpp"
#include "base/drawing.hpp"
#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/picture_room.hpp"
#include "base/svg.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/flatten.hpp"
#include "folvane/release/screen/types.hpp"

#include <cmath>
#include <map>
#include <mutex>

namespace folvane::screen {

namespace {

struct Settings {
    bool makes_copies;
    std::uint32_t longest_side;
    int quality; // of a JPEG; at 100 none is tried
    flatten::Rgb page;
};

Settings settings_of(Design const& design)
{
    auto const number = [&](std::string_view key, double lowest, double highest) { return std::clamp(theme::number(design, key), lowest, highest); };
    return {
        .makes_copies = theme::flag(design, "epub.screen_pictures"),
        .longest_side = static_cast<std::uint32_t>(number("epub.picture_pixels", 200, 8000)),
        .quality = static_cast<int>(number("epub.picture_quality", 1, 100)),
        .page = theme::parse_hex_colour(theme::colour(design, "page")).value_or(flatten::Rgb { 255, 255, 255 }),
    };
}

// With a small margin. The picture has 8 bits, and alpha as its last channel.
Pixels cut_to_what_is_drawn(Pixels pixels)
{
    constexpr std::uint8_t faintest_ink = 9;
    auto const [width, height] = pixels.size;
    std::uint32_t left = width, top = height, right = 0, bottom = 0; // the last two lie behind the drawing
    auto const channels = static_cast<std::size_t>(pixels.channels);
    for (std::uint32_t y = 0; y < height; ++y) {
        for (std::uint32_t x = 0; x < width; ++x) {
            if (pixels.samples[(std::size_t { y } * width + x + 1) * channels - 1] >= faintest_ink)
                left = std::min(left, x), top = std::min(top, y), right = std::max(right, x + 1), bottom = y + 1;
        }
    }
    if (right == 0)
        return pixels;
    auto const margin = static_cast<std::uint32_t>(std::lround(0.03 * std::max(right - left, bottom - top)));
    left -= std::min(left, margin);
    top -= std::min(top, margin);
    return cropped(pixels, left, top, { std::min(width, right + margin) - left, std::min(height, bottom + margin) - top });
}

PixelSize fitted(PixelSize size, std::uint32_t longest_side)
{
    auto const factor = std::min(1.0, static_cast<double>(longest_side) / std::max(size.width, size.height));
    auto const scaled = [&](std::uint32_t side) { return static_cast<std::uint32_t>(std::max(1L, std::lround(side * factor))); };
    return { scaled(size.width), scaled(size.height) };
}

// Few readers know WebP, none has inks, and some don't mind how the camera was held.
bool is_beyond_ebooks(PictureInfo const& info)
{
    return info.format == PictureFormat::WebP || (info.format == PictureFormat::Jpeg && info.channels == 4) || info.orientation != 1;
}

// Nothing when the file is good as it is, or can't be read.
std::optional<Pixels> pixels_for_a_screen(std::string_view file, PictureInfo const& info, Settings const& settings)
{
    auto const needs_a_copy = is_beyond_ebooks(info) || (settings.makes_copies && fitted(info.size, settings.longest_side) != info.size);
    auto const has_alpha = settings.makes_copies && info.channels % 2 == 0 && info.format != PictureFormat::Jpeg;
    if (!needs_a_copy && !has_alpha)
        return {};
    PictureRoom const room(info);
    auto read = read_pixels(file);
    auto const is_see_through = read && flatten::has_transparency(*read);
    if (!read || (!needs_a_copy && !is_see_through))
        return {};

    bring_to_srgb(read->samples, { read->channels, read->bits }, info.colour_profile);
    auto pixels = to_8_bits(*std::move(read));
    if (is_see_through)
        pixels = cut_to_what_is_drawn(std::move(pixels));
    if (pixels.channels % 2 == 0)
        pixels = flatten::flatten_onto(std::move(pixels), settings.page);
    if (auto const size = fitted(pixels.size, settings.longest_side); settings.makes_copies && size != pixels.size)
        pixels = resampled(pixels, size);
    return upright(std::move(pixels), info.orientation);
}

// So a flat diagram loses nothing, and only washes and photographs are compressed with loss.
Result<std::string> lighter_file(Pixels const& pixels, int quality)
{
    auto png = TRY(write_png(pixels));
    if (quality == 100)
        return png;
    auto jpeg = TRY(write_jpeg(pixels, quality));
    return jpeg.size() < png.size() ? std::move(jpeg) : std::move(png);
}

Result<void> put_copy_in_its_place(Picture& picture, std::string_view bytes, PictureType type, Path const& output_folder)
{
    auto const hash = hex_16(fnv1a_64(picture.original.native())).substr(8); // two folders may each hold a "map.png"
    auto const copy = Path(".screen") / (picture.original.stem().string() + "-" + hash + "-on-a-screen." + std::string(type.extension));
    TRY(files::write_inside(output_folder, copy, bytes));
    picture.file = output_folder / copy;
    picture.type = type;
    return {};
}

Result<void> put_copy_in_its_place(Picture& picture, Pixels const& pixels, int quality, Path const& output_folder)
{
    auto const bytes = TRY(lighter_file(pixels, quality));
    TRY(put_copy_in_its_place(picture, bytes, type_of(picture_format(bytes).value()), output_folder));
    picture.size = pixels.size;
    return {};
}

Result<Pixels> drawn(std::string file, std::uint32_t longest_side, std::optional<flatten::Rgb> page)
{
    auto const drawing = TRY(drawing::read(std::make_shared<std::string const>(std::move(file))));
    auto const [width, height] = drawing::size(*drawing);
    auto const side = [&](double length) { return static_cast<std::uint32_t>(std::max(1.0, std::round(length / std::max(width, height) * longest_side))); };
    return drawing::to_pixels(*drawing, { side(width), side(height) }, page);
}

// A drawing is written anew without what its program put into it. One that isn't understood goes in as pixels.
Result<void> prepare_drawing(Picture& picture, std::string file, Settings const& settings, Path const& book_folder, Path const& output_folder)
{
    auto const root = picture.type.extension == svg_type.extension ? svg::read(book_pictures::self_contained(file, picture.file, book_folder)) : fail("");
    if (root)
        return put_copy_in_its_place(picture, svg::write(*root), svg_type, output_folder);
    return put_copy_in_its_place(picture, TRY(drawn(std::move(file), settings.longest_side, settings.page)), settings.quality, output_folder);
}

void prepare(Picture& picture, Settings settings, Path const& book_folder, Path const& output_folder)
{
    auto file = files::read(picture.file).value_or("");
    auto const info = picture_info(file);
    if (!info) {
        static_cast<void>(prepare_drawing(picture, std::move(file), settings, book_folder, output_folder));
        return;
    }
    picture.size = upright(info->size, info->orientation);

    settings.makes_copies &= picture.file == picture.original; // else its author has prepared it
    if (auto const pixels = pixels_for_a_screen(file, *info, settings))
        static_cast<void>(put_copy_in_its_place(picture, *pixels, settings.quality, output_folder));
}

}

std::vector<Picture> screen_pictures(std::span<std::string const> sources, Path const& book_folder, Design const& design, Path const& output_folder)
{
    auto pictures = find_pictures(sources, book_folder);
    auto const settings = settings_of(design);
    book_pictures::side_by_side(pictures.size(), [&](std::size_t i) { prepare(pictures[i], settings, book_folder, output_folder); });
    return pictures;
}

Result<std::string> drawn_pdf(Path const& pdf)
{
    struct Known {
        std::uint64_t stamp = 0;
        std::string png = {};
    };
    static std::mutex mutex; // of known
    static std::map<Path, Known> known;
    auto const stamp = files::stamp(pdf);
    {
        std::lock_guard const lock(mutex);
        if (auto const found = known.find(pdf); found != known.end() && found->second.stamp == stamp)
            return found->second.png;
    }
    constexpr std::uint32_t longest_side = 1600;
    auto png = TRY(write_png(TRY(drawn(TRY(files::read(pdf)), longest_side, std::nullopt)), Packing::Quick));
    std::lock_guard const lock(mutex);
    known[pdf] = { stamp, png };
    return png;
}

}
