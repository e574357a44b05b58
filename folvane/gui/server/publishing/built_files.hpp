// What lies in a book's output folder, and whether it still is the book. The folder is looked into each time, and no built
// file is read for it.
#pragma once

#include "folvane/project.hpp"
#include "folvane/release/formats.hpp"

#include <set>

namespace folvane::gui::server {

struct ExportedFile {
    std::filesystem::path file;
    std::string download; // its path, counted from the output folder
    formats::Format format;
    std::uint64_t bytes;
    bool stale;
};

struct Exports {
    std::vector<ExportedFile> files; // sorted by path

    bool stale() const; // covers don't count: no export makes them again
    ExportedFile const* find(std::string_view download) const; // null when there is none
};

Exports list_exports(project::Project const& project, ir::Book const& book, Theme const& design);

std::set<std::string> known_stores(project::Project const& project); // those that an edition can be made for

}
