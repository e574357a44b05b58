#include "base/carried.hpp"

#include <algorithm>
#include <cstdint>
#include <span>

extern "C" {
struct FolvaneCarriedRow {
    char const* name;
    char const* bytes;
    std::uint64_t size;
};
extern FolvaneCarriedRow const folvane_carried_files[];
extern std::uint64_t const folvane_carried_count;
}

namespace folvane {

namespace {

// The build writes the rows sorted by name.
std::span<FolvaneCarriedRow const> rows() { return { folvane_carried_files, folvane_carried_count }; }

CarriedFile file_of(FolvaneCarriedRow const& row) { return { row.name, { row.bytes, row.size } }; }

std::string_view name_of(FolvaneCarriedRow const& row) { return row.name; }

}

std::optional<std::string_view> carried_file(std::string_view name)
{
    auto found = std::ranges::lower_bound(rows(), name, {}, name_of);
    if (found == rows().end() || found->name != name)
        return std::nullopt;
    return file_of(*found).bytes;
}

std::vector<CarriedFile> carried_folder(std::string_view folder)
{
    std::vector<CarriedFile> files;
    for (auto row = std::ranges::lower_bound(rows(), folder, {}, name_of); row != rows().end() && name_of(*row).starts_with(folder); ++row)
        files.push_back(file_of(*row));
    return files;
}

}
