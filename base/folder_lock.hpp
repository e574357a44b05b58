// Keeps a folder's files to one writer at a time: other threads, windows and programs of ours wait. What is read, changed
// and written back under it loses nobody's change. It covers no folder below, and leaves nothing on the disk.
#pragma once

#include "base/result.hpp"

#include <filesystem>

namespace folvane {

class FolderLock {
public:
    // Waits while another holds it, but not for ever. Whoever holds a folder's lock must not ask for it again.
    static Result<FolderLock> take(std::filesystem::path const& folder);
    FolderLock(FolderLock&& other) noexcept;
    ~FolderLock();

private:
    explicit FolderLock(int folder);
    int folder_;
};

}
