#include "folvane/versions/vcs/unread_settings.hpp"

#include <cerrno>
#include <fcntl.h>
#include <unistd.h>

namespace folvane::vcs {

static thread_local constinit bool are_unread = false;

UnreadSettings::UnreadSettings() { are_unread = true; }
UnreadSettings::~UnreadSettings() { are_unread = false; }

}

// All libraries of the program call this one in place of the C library's.
extern "C" int access(char const* path, int mode) noexcept
{
    if (folvane::vcs::are_unread && mode == R_OK) {
        errno = EACCES;
        return -1;
    }
    return ::faccessat(AT_FDCWD, path, mode, 0);
}
