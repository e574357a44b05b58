// What a change of several files is about to do, step by step, kept outside of the book. When the program is killed or the power
// goes, the note stays, and tells how the files were.
#pragma once

#include "base/folder_lock.hpp"
#include "base/result.hpp"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace folvane {

class ChangesNote {
public:
    using Path = std::filesystem::path;
    using Bytes = std::optional<std::string_view>; // none: no such file

    static std::optional<ChangesNote> begin(Path const& book_folder); // none where no place for notes was named
    ChangesNote(ChangesNote&&) = default;
    ~ChangesNote(); // the change is whole, or was taken back

    Result<void> will_write(Path const& file, Bytes before, Bytes after);
    Result<void> will_change(Path const& file, Bytes before); // by other means, at once
    Result<void> will_move(Path const& from, Path const& to);

private:
    ChangesNote(Path folder, FolderLock lock);
    Result<void> add(std::string const& step);

    Path folder_;
    FolderLock lock_; // goes with the program
    int last_step_ = 0;
};

}
