/*
 * Reserves the room, asks for huge pages for the whole pages within it if it is large, and then
 * fills it with zeros; the request must come before the first touch.
 */
#include "base/blank_samples.hpp"

#include <memory>
#include <sys/mman.h>
#include <unistd.h>

namespace folvane {

std::vector<std::uint8_t> blank_samples(std::size_t count)
{
    constexpr std::size_t many = 4'000'000;
    std::vector<std::uint8_t> samples;
    samples.reserve(count);
    auto const page = static_cast<std::size_t>(::sysconf(_SC_PAGESIZE));
    void* start = samples.data();
    if (auto room = count; count >= many && std::align(page, page, start, room))
        ::madvise(start, room / page * page, MADV_HUGEPAGE); // a system that has none refuses
    samples.resize(count);
    return samples;
}

}
