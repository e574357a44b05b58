// A file that nobody gets to read before the test lets go of it, as on a disk that is far away.
#pragma once

#include <csignal>
#include <fcntl.h>
#include <filesystem>
#include <unistd.h>

namespace folvane {

class HeldFile {
public:
    explicit HeldFile(std::filesystem::path const& path)
        : file_(::open(path.c_str(), O_RDONLY | O_CLOEXEC))
    {
        std::signal(SIGIO, SIG_IGN); // it would tell of the first reader
        is_held = ::fcntl(file_, F_SETLEASE, F_WRLCK) == 0;
    }
    HeldFile(HeldFile const&) = delete;
    ~HeldFile() { ::close(file_); }

    bool is_awaited() const { return ::fcntl(file_, F_GETLEASE) != F_WRLCK; } // somebody wants to read it
    void let_go() const { ::fcntl(file_, F_SETLEASE, F_UNLCK); }

    bool is_held = false; // not every file system can

private:
    int file_;
};

}
