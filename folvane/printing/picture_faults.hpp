// Pictures that no finished file could show as the author sees them: files that were cut off or damaged, formats that books
// don't hold, PDFs that rely on fonts of the reader's machine. The check names them, and an export that needs them refuses
// with the same words, unless most of a picture is there.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/theme.hpp"

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace folvane::picture_faults {

using Path = std::filesystem::path;

enum class Edition {
    Screen, // the ebook and the one page
    Print,
};

struct Fault {
    std::string message; // “map.jpg” in “The Harbour” is damaged: it ends too early.
    std::string hint; // what helps
    std::optional<std::string> source = {}; // the manuscript file; none when the design names the picture
    bool is_refused = true; // else the book is made without what is missing
    bool operator==(Fault const&) const = default;
};

// In the order of the book, each picture once. A file is read again only when it has changed.
std::vector<Fault> find(ir::Book const& book, Design const& design, Path const& book_folder, Edition edition);
std::optional<Fault> fault_of(Path const& picture, Path const& book_folder); // of one that stands in no chapter, such as a cover's

Result<void> refuse_faults(ir::Book const& book, Design const& design, Path const& book_folder, Edition edition);

}
