#include "base/pictures/codecs.hpp"

#include <gif_lib.h>

#include <algorithm>
#include <cstring>
#include <memory>

namespace folvane {

namespace {

using GifFile = std::unique_ptr<GifFileType, int (*)(GifFileType*)>;

int close(GifFileType* gif) { return DGifCloseFile(gif, nullptr); }

int hand_out(GifFileType* gif, GifByteType* bytes, int length)
{
    auto& rest = *static_cast<std::string_view*>(gif->UserData);
    auto part = std::min(rest.size(), static_cast<std::size_t>(length));
    std::memcpy(bytes, rest.data(), part);
    rest.remove_prefix(part);
    return static_cast<int>(part);
}

std::unexpected<Error> fault(int code)
{
    auto const* reason = GifErrorString(code);
    return damaged_picture(reason ? reason : "it ends too early");
}

Result<GifFile> open(std::string_view& rest)
{
    int code = 0;
    GifFile gif(DGifOpen(&rest, hand_out, &code), close);
    if (!gif)
        return fault(code);
    return gif;
}

PixelSize size_of(GifFileType const& gif) { return { static_cast<std::uint32_t>(gif.SWidth), static_cast<std::uint32_t>(gif.SHeight) }; }

// Reads up to the first picture and gives its see-through colour, or NO_TRANSPARENT_COLOR.
Result<int> find_picture(GifFileType& gif)
{
    GraphicsControlBlock control = {};
    control.TransparentColor = NO_TRANSPARENT_COLOR;
    for (;;) {
        GifRecordType record;
        if (DGifGetRecordType(&gif, &record) == GIF_ERROR)
            return fault(gif.Error);
        if (record == TERMINATE_RECORD_TYPE)
            return damaged_picture("it holds no picture");
        if (record == IMAGE_DESC_RECORD_TYPE)
            return DGifGetImageDesc(&gif) == GIF_ERROR ? fault(gif.Error) : Result<int>(control.TransparentColor);
        if (record != EXTENSION_RECORD_TYPE)
            continue;
        int code = 0;
        GifByteType* extension = nullptr;
        for (auto read = DGifGetExtension(&gif, &code, &extension);; read = DGifGetExtensionNext(&gif, &extension)) {
            if (read == GIF_ERROR)
                return fault(gif.Error);
            if (!extension)
                break;
            if (code == GRAPHICS_EXT_FUNC_CODE)
                DGifExtensionToGCB(extension[0], extension + 1, &control);
        }
    }
}

// The rows in the order in which the file has them.
std::vector<int> row_order(GifImageDesc const& picture)
{
    struct Pass {
        int first, step;
    };
    constexpr Pass interlaced[] = { { 0, 8 }, { 4, 8 }, { 2, 4 }, { 1, 2 } };
    constexpr Pass plain[] = { { 0, 1 } };
    std::vector<int> rows;
    for (auto const& [first, step] : picture.Interlace ? std::vector(std::begin(interlaced), std::end(interlaced)) : std::vector(std::begin(plain), std::end(plain)))
        for (int row = first; row < picture.Height; row += step)
            rows.push_back(row);
    return rows;
}

}

Result<PictureInfo> gif_info(std::string_view bytes)
{
    auto gif = TRY(open(bytes));
    return PictureInfo { .size = size_of(*gif), .channels = 4 };
}

Result<Pixels> read_gif(std::string_view bytes)
{
    auto gif = TRY(open(bytes));
    auto see_through = TRY(find_picture(*gif));
    auto pixels = TRY(blank_pixels(size_of(*gif), 4, 8));

    auto const& picture = gif->Image;
    auto const* colours = picture.ColorMap ? picture.ColorMap : gif->SColorMap;
    if (!colours)
        return damaged_picture("it has no colours");
    std::vector<GifPixelType> line(static_cast<std::size_t>(picture.Width));
    for (auto row : row_order(picture)) {
        if (DGifGetLine(gif.get(), line.data(), picture.Width) == GIF_ERROR)
            return fault(gif->Error);
        // The picture may stand anywhere on its page, and reach beyond it.
        auto y = picture.Top + row;
        for (int x = picture.Left; y < gif->SHeight && x < std::min(picture.Left + picture.Width, gif->SWidth); ++x) {
            auto index = line[static_cast<std::size_t>(x - picture.Left)];
            if (index == see_through || index >= colours->ColorCount)
                continue;
            auto const& colour = colours->Colors[index];
            auto* target = pixels.samples.data() + (std::size_t { pixels.size.width } * static_cast<std::size_t>(y) + static_cast<std::size_t>(x)) * 4;
            target[0] = colour.Red, target[1] = colour.Green, target[2] = colour.Blue, target[3] = 255;
        }
    }
    return pixels;
}

}
