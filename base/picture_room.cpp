#include "base/picture_room.hpp"

#include <condition_variable>
#include <mutex>

namespace folvane {

namespace {

constexpr std::uint64_t most_bytes = 600'000'000;

std::mutex mutex; // of `taken`
std::condition_variable some_is_free;
std::uint64_t taken = 0;

// A thread that waits for oneTBB takes up other work, perhaps with another picture. It would wait for itself.
thread_local int held_here = 0;

}

// Work holds the pixels and what it makes of them.
PictureRoom::PictureRoom(PixelSize size, int channels, int bits)
    : bytes_(std::uint64_t { size.width } * size.height * static_cast<std::uint64_t>(channels * bits / 8) * 2)
{
    std::unique_lock lock(mutex);
    if (held_here++ == 0)
        some_is_free.wait(lock, [&] { return taken == 0 || taken + bytes_ <= most_bytes; });
    taken += bytes_;
}

PictureRoom::PictureRoom(PictureInfo const& info)
    : PictureRoom(info.size, info.channels, info.bits)
{
}

PictureRoom::PictureRoom(std::string_view file)
    : PictureRoom(picture_info(file).value_or(PictureInfo {}))
{
}

PictureRoom::~PictureRoom()
{
    {
        std::scoped_lock const lock(mutex);
        taken -= bytes_;
        --held_here;
    }
    some_is_free.notify_all();
}

}
