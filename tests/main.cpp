#include "base/apart.hpp"
#include "tests/git_home.hpp"

#include <clocale>
#include <cstdio>
#include <cstdlib>
#include <filesystem>
#include <gtest/gtest.h>
#include <iostream>
#ifdef __SANITIZE_ADDRESS__
#include <sanitizer/lsan_interface.h>
#endif

// The sanitizer build asks for these. Both libraries keep a few hundred bytes of their own.
extern "C" char const* __lsan_default_suppressions() { return "leak:libfontconfig\nleak:libxml2\n"; }

int main(int argument_count, char** arguments)
{
    setenv("FOLVANE_CACHE", "", 1); // each run finds out everything anew
    folvane::apart::start();
    // The window's toolkit takes over the author's locale. With this one every careless printf shows itself.
    std::setlocale(LC_NUMERIC, "de_DE.UTF-8");
    // Tests name their files from here. So their own sources name no folder of this machine, and ccache knows them in another one.
    std::filesystem::current_path(FOLVANE_SOURCE_FOLDER);
    testing::InitGoogleTest(&argument_count, arguments);
    auto status = RUN_ALL_TESTS();
#ifdef __SANITIZE_ADDRESS__
    status |= __lsan_do_recoverable_leak_check();
#endif
    // Typesets may still be under way, and must not meet statics that are gone. The program ends in the same way.
    std::error_code ignored;
    if (auto const& home = folvane::made_git_home)
        std::filesystem::remove_all(home->path, ignored);
    std::cout.flush();
    std::fflush(nullptr);
    std::_Exit(status);
}
