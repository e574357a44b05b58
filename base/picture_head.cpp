/*
 * Answers questions about a picture's size from a memory kept for the life of the process. Each
 * question goes through `remembered`, which calls read_head or read_size only when the path is new
 * or the state of its file has changed. read_size asks for the head first and reads the file as a
 * drawing only when there is none.
 */
#include "base/picture_head.hpp"

#include "base/cache.hpp"
#include "base/drawing.hpp"
#include "base/files.hpp"

#include <fstream>
#include <map>
#include <mutex>

namespace folvane {

namespace {

using Path = std::filesystem::path;

// Cameras put previews and notes of their own in front; seldom more than this.
constexpr std::size_t usual_head = 256 * 1024;

std::string first_bytes(Path const& file)
{
    std::string bytes(usual_head, '\0');
    std::ifstream stream(file, std::ios::binary);
    stream.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    bytes.resize(static_cast<std::size_t>(stream.gcount()));
    return bytes;
}

std::optional<PictureHead> read_head(Path const& picture)
{
    if (!files::is_file(picture))
        return std::nullopt;
    auto const bytes = first_bytes(picture);
    auto const format = picture_format(bytes);
    if (!format)
        return std::nullopt;
    auto info = *format == PictureFormat::WebP ? fail("") : picture_info(bytes); // a WebP notes its turn behind the pixels
    // The part read may end before the size is told, so the whole file gets a second try. One that
    // can't be read counts as empty and gives none.
    if (!info)
        info = picture_info(files::read(picture).value_or(""));
    if (!info)
        return std::nullopt;
    return PictureHead { info->format, upright(info->size, info->orientation), info->dots_per_inch };
}

std::optional<Size> read_size(Path const& picture)
{
    constexpr double points_of_a_pixel = 0.75;
    // A pixel is 1/96 inch on screen and a point 1/72, so 400 pixels are 300 points. The picture's
    // own dots per inch play no part.
    if (auto const pixels = upright_size(picture))
        return Size { pixels->width * points_of_a_pixel, pixels->height * points_of_a_pixel };
    auto file = files::read(picture);
    auto const drawn = file ? drawing::read(std::make_shared<std::string const>(*std::move(file))) : fail("");
    return drawn ? std::optional(drawing::size(**drawn)) : std::nullopt;
}

template <typename Value> std::optional<Value> remembered(Path const& picture, std::optional<Value> (&read)(Path const&))
{
    struct Known {
        std::string state;
        std::optional<Value> value = {};
    };
    // There is one memory for each type of Value, not for each reader: two readers with the same
    // Value would get each other's answers.
    static std::mutex mutex; // of all_known
    static std::map<Path, Known> all_known;

    // Taken before the file is read: if it changes meanwhile, the older state is stored with the
    // answer, and the next call reads again.
    auto state = cache::state_of(picture);
    {
        std::lock_guard const lock(mutex);
        if (auto const known = all_known.find(picture); known != all_known.end() && known->second.state == state)
            return known->second.value;
    }
    // Read without the lock, so that a slow file holds up nobody else. Two threads may then read
    // the same one, and the later answer stays.
    auto const value = read(picture);
    std::lock_guard const lock(mutex);
    all_known[picture] = { std::move(state), value };
    return value;
}

}

std::optional<PictureHead> picture_head(Path const& picture) { return remembered(picture, read_head); }
std::optional<Size> size_on_screen(Path const& picture) { return remembered(picture, read_size); }

std::optional<PixelSize> upright_size(Path const& picture)
{
    auto const head = picture_head(picture);
    return head ? std::optional(head->size) : std::nullopt;
}

}
