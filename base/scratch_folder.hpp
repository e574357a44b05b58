// A folder for the working files of one operation. It goes with its owner, however the operation ends.
#pragma once

#include "base/result.hpp"

#include <filesystem>
#include <string_view>

namespace folvane {

class ScratchFolder {
public:
    explicit ScratchFolder(std::filesystem::path path); // takes a folder over, also one that is still to be made
    ScratchFolder(ScratchFolder&& other) noexcept;
    ~ScratchFolder(); // links inside are removed, never followed; what cannot be removed stays

    std::filesystem::path const& path() const { return path_; }

private:
    std::filesystem::path path_;
};

// Makes "folvane-merge-theirs-x7Kq2b" in the system's temporary folder. All users share that one, so the name cannot
// be guessed, and only we may look inside. The path holds no links.
Result<ScratchFolder> scratch_folder(std::string_view purpose, std::string_view label);

}
