#include "base/picture_head.hpp"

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
    if (!info)
        info = picture_info(files::read(picture).value_or(""));
    if (!info)
        return std::nullopt;
    return PictureHead { info->format, upright(info->size, info->orientation), info->dots_per_inch };
}

}

std::optional<PictureHead> picture_head(Path const& picture)
{
    struct Known {
        std::uint64_t stamp = 0;
        std::optional<PictureHead> head = {};
    };
    static std::mutex mutex; // of heads
    static std::map<Path, Known> heads;

    auto const stamp = files::stamp(picture);
    {
        std::lock_guard const lock(mutex);
        if (auto const known = heads.find(picture); known != heads.end() && known->second.stamp == stamp)
            return known->second.head;
    }
    auto const head = read_head(picture);
    std::lock_guard const lock(mutex);
    heads[picture] = { stamp, head };
    return head;
}

std::optional<PixelSize> upright_size(Path const& picture)
{
    auto const head = picture_head(picture);
    return head ? std::optional(head->size) : std::nullopt;
}

}
