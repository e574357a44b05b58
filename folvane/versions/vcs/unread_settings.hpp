// Newer versions of git's library read a repository's settings while they open it, with all that these include. In a received
// book that can be themselves, over and over, or a pipe. The library passes over settings that the author may not read, so it
// is told that about each of them.
#pragma once

namespace folvane::vcs {

// On this thread, as long as it lives.
struct UnreadSettings {
    UnreadSettings();
    ~UnreadSettings();
    UnreadSettings(UnreadSettings const&) = delete;
};

}
