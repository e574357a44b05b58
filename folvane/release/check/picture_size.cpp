/*
 * Tells the pixel size of a PNG or JPEG and remembers it with the file's stamp. An entry whose
 * stamp still matches answers at once; otherwise the file is read and the entry replaced. The lock
 * is not held while reading, so two threads may read the same picture.
 */
#include "base/files.hpp"
#include "folvane/release/check.hpp"

#include <map>
#include <mutex>

namespace folvane::check {

namespace {

struct KnownSize {
    std::uint64_t stamp = 0;
    std::optional<PixelSize> size;
};
std::mutex known_mutex; // of known_sizes
std::map<std::filesystem::path, KnownSize> known_sizes;

std::optional<PixelSize> read_size(std::filesystem::path const& picture)
{
    auto const file = files::read(picture);
    if (!file)
        return std::nullopt;
    auto const info = picture_info(*file);
    if (!info || (info->format != PictureFormat::Png && info->format != PictureFormat::Jpeg))
        return std::nullopt;
    return info->size;
}

}

std::optional<PixelSize> picture_size(std::filesystem::path const& picture)
{
    // Taken before the read, so a file that changes meanwhile is kept under its old stamp and read
    // again next time.
    auto const stamp = files::stamp(picture);
    {
        std::lock_guard const lock(known_mutex);
        auto const known = known_sizes.find(picture);
        if (known != known_sizes.end() && known->second.stamp == stamp)
            return known->second.size;
    }
    auto const size = read_size(picture);
    std::lock_guard const lock(known_mutex);
    // A failure is remembered as well, so an unreadable file isn't read again until its stamp
    // changes.
    known_sizes[picture] = { stamp, size };
    return size;
}

}
