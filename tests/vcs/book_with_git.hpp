// A book's folder, and git itself as a witness of what its history holds.
#pragma once

#include "folvane/versions/vcs.hpp"
#include "tests/git_home.hpp"

#include <gtest/gtest.h>

namespace folvane::vcs {

// Books lie outside the project, whose own history they would find.
class History : public testing::Test {
protected:
    std::string git(std::string const& arguments) const { return run_in(book.path, "git " + arguments); }
    std::string names() const
    {
        std::string all;
        auto const files = book_files(book.path).value();
        for (auto const& file : files)
            all += file.string() + " ";
        return all;
    }

    TemporaryFolder const& home = git_home();
    TemporaryFolder book;
};

}
