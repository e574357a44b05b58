// A change of several files of a book, done as a whole or not at all. A book is somebody's work: whatever fails halfway,
// no word may be missing afterwards, and none stand in two chapters.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"

#include <filesystem>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

struct BookContext;

// What a change does to files, step by step. A refusal names the file at fault.
class FileChanges {
public:
    using Path = std::filesystem::path;

    FileChanges() = default;
    FileChanges(FileChanges const&) = delete;
    ~FileChanges() { undo(); }

    Result<void> create(Path const& file, std::string_view text);
    Result<void> rewrite(Path const& file, std::string_view text);
    Result<void> move(Path const& from, Path const& to); // makes the folder when there is none

    void keep() { steps_.clear(); }
    std::vector<Path> undo(); // gives the files that could not be put back; together they hold all words

private:
    struct Step {
        Path file; // as it stands now
        std::function<bool()> undo;
    };
    std::vector<Step> steps_;
};

// Runs a change while no other one can touch the chapters. When it refuses, its steps are undone. What it does to the
// book file comes last: that is not a step.
Result<Json> change_files(BookContext& context, std::function<Result<Json>(FileChanges& changes)> const& change);

}
