// The files that a finished book becomes. Exports, their names, downloads and the records of what is out of date all follow
// one table: a new format is a new row.
#pragma once

#include "base/result.hpp"
#include "folvane/design.hpp"
#include "folvane/project.hpp"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::formats {

enum class Format : std::uint8_t {
    Ebook,
    PrintFile,
    OnePage,
    Cover,
};

struct Edition {
    project::Project const& project;
    Design const& design;
    ir::Book const& book;
};
struct Written {
    std::optional<std::uint64_t> pages = {}; // only a printed book has them
    std::string note = {}; // what the author didn't ask for, in a sentence
};

struct FormatRow {
    Format format;
    std::string_view name; // in requests and records
    std::string_view ending; // of its files
    std::string_view content_type;
    design::Affects settings; // that it depends on, besides those for both
    Result<Written> (*write)(Edition const& edition, std::filesystem::path const& file); // null: no export makes it
};
std::span<FormatRow const> all();
FormatRow const& row_of(Format format);
FormatRow const* find_exported(std::string_view name); // null when no export makes it
std::vector<std::string> usual_exports(project::Project const& project); // the names under [build] formats; without any, an ebook and a print file
FormatRow const* type_of(std::filesystem::path const& file); // by its extension; null when no format has it

// What a file in the output folder is called. All stores get the same cover.
std::string built_file_name(std::string_view title, Format format, std::optional<std::string_view> store = {});

}
