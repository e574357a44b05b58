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
extern FolvaneCarriedRow const folvane_carried_data[], folvane_carried_data_end[];
// Programs that show no page are linked without it. Both ends are null then.
[[gnu::weak]] extern FolvaneCarriedRow const folvane_carried_page[], folvane_carried_page_end[];
}

namespace folvane {

namespace {

using Rows = std::span<FolvaneCarriedRow const>;

// The build writes the rows of each table sorted by name. All names of the page begin with "web/".
Rows rows_for(std::string_view name)
{
    return name.starts_with("web/") ? Rows(folvane_carried_page, folvane_carried_page_end) : Rows(folvane_carried_data, folvane_carried_data_end);
}

CarriedFile file_of(FolvaneCarriedRow const& row) { return { row.name, { row.bytes, row.size } }; }

std::string_view name_of(FolvaneCarriedRow const& row) { return row.name; }

}

std::optional<std::string_view> carried_file(std::string_view name)
{
    auto const rows = rows_for(name);
    auto const found = std::ranges::lower_bound(rows, name, {}, name_of);
    if (found == rows.end() || found->name != name)
        return std::nullopt;
    return file_of(*found).bytes;
}

std::vector<CarriedFile> carried_folder(std::string_view folder)
{
    std::vector<CarriedFile> files;
    auto const rows = rows_for(folder);
    for (auto row = std::ranges::lower_bound(rows, folder, {}, name_of); row != rows.end() && name_of(*row).starts_with(folder); ++row)
        files.push_back(file_of(*row));
    return files;
}

}
