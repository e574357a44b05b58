// What lies in a book's output folder, and whether it still is the book. The folder is looked into each time, and no built
// file is read for it.
#pragma once

#include "folvane/project.hpp"
#include "folvane/release/formats.hpp"

#include <set>
#include <string>
#include <vector>

namespace folvane::gui::server {

struct ExportedFile {
    std::filesystem::path file;
    std::string download; // its path, counted from the output folder
    formats::Format format;
    std::uint64_t bytes;
    bool stale;
    std::vector<std::string> changed = {}; // since then: "the text", "the design"; empty when nobody knows
};

struct Exports {
    std::vector<ExportedFile> files = {}; // sorted by path
    std::vector<std::string> missing = {}; // what an export writes, and no file is of: "epub"

    bool stale() const; // covers don't count: no export makes them again
    bool has(formats::Format format) const;
    std::vector<std::string> changed() const; // what makes them stale
    ExportedFile const* find(std::string_view download) const; // null when there is none
};

Exports list_exports(project::Project const& project, ir::Book const& book, Design const& design);

}
