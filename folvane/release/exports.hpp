// The export: one reading of the book becomes a file in each format that was asked for, and a record of what it was made
// from. No window is needed for it.
#pragma once

#include "base/result.hpp"
#include "folvane/release/formats.hpp"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace folvane::exports {

struct Made {
    std::filesystem::path file;
    formats::Written written = {};
};
struct Outcome {
    std::string format; // as it was asked for
    Result<Made> made;
};

// Fails with a sentence for a store that this book has neither among its stores nor in a link.
Result<void> check_store(project::Project const& project, std::string const& store);

// Whatever becomes of one format, the next is still made. With a store, the links to the author's other titles lead there.
std::vector<Outcome> make(project::Project const& project, ir::Book const& book, Design const& design, std::span<std::string const> formats,
    std::optional<std::string> const& store = {});

}
