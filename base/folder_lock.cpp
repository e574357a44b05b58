#include "base/folder_lock.hpp"

#include <cerrno>
#include <chrono>
#include <fcntl.h>
#include <sys/file.h>
#include <thread>
#include <unistd.h>
#include <utility>

namespace folvane {

FolderLock::FolderLock(int folder)
    : folder_(folder)
{
}

FolderLock::FolderLock(FolderLock&& other) noexcept
    : folder_(std::exchange(other.folder_, -1))
{
}

FolderLock::~FolderLock()
{
    if (folder_ >= 0)
        ::close(folder_); // and with it goes the lock, as it does when the program is killed
}

Result<FolderLock> FolderLock::take(std::filesystem::path const& folder)
{
    using namespace std::chrono_literals;
    FolderLock lock(::open(folder.c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (lock.folder_ < 0) // its files will say why
        return lock;
    // Somebody may have stopped the program that holds it.
    auto const end = std::chrono::steady_clock::now() + 30s;
    while (::flock(lock.folder_, LOCK_EX | LOCK_NB) != 0) {
        if (errno != EWOULDBLOCK && errno != EINTR)
            break; // some file systems know no locks, and there the book can be worked on all the same
        if (std::chrono::steady_clock::now() > end)
            return fail("Another program is writing to " + folder.string() + " and does not come to an end. Close it, and try again.");
        std::this_thread::sleep_for(2ms);
    }
    return lock;
}

}
