// A home of its own for git, so that no test depends on the settings of whoever runs it, and git itself as a witness.
#pragma once

#include "tests/temporary_folder.hpp"

#include <optional>

namespace folvane {

inline std::optional<TemporaryFolder> made_git_home; // tests/main.cpp takes it away: it ends the program without destructors

// The library looks for it only once, so it serves the whole program. Each call puts Ann Ott's settings back.
inline TemporaryFolder const& git_home()
{
    auto const& home = made_git_home ? *made_git_home : made_git_home.emplace();
    setenv("HOME", home.path.c_str(), 1);
    setenv("XDG_CONFIG_HOME", home.path.c_str(), 1);
    home.write(".gitconfig", "[user]\nname = Ann Ott\nemail = ann@example.org\n");
    return home;
}

// What a line of the shell prints in a folder, and "(failed)" behind it if it did.
inline std::string run_in(files::Path const& folder, std::string const& command)
{
    TemporaryFolder const output;
    auto const line = "cd '" + folder.string() + "' && (" + command + ") >'" + (output.path / "text").string() + "' 2>&1";
    auto const code = std::system(line.c_str());
    return output.read("text") + (code == 0 ? "" : "(failed)");
}

}
