// An empty folder outside the project's own, for books that a test writes. It goes when the test ends.
#pragma once

#include "base/files.hpp"

#include <cstdlib>
#include <gtest/gtest.h>

namespace folvane {

class TemporaryFolder {
public:
    TemporaryFolder()
    {
        auto pattern = (std::filesystem::temp_directory_path() / "folvane-test-XXXXXX").string();
        path = std::filesystem::canonical(mkdtemp(pattern.data()));
    }
    TemporaryFolder(TemporaryFolder const&) = delete;
    ~TemporaryFolder() { std::filesystem::remove_all(path); }

    files::Path write(files::Path const& name, std::string_view contents) const
    {
        std::filesystem::create_directories((path / name).parent_path());
        auto written = files::write(path / name, contents);
        EXPECT_TRUE(written) << full_text(written.error());
        return path / name;
    }

    std::string read(files::Path const& name) const { return files::read(path / name).value_or("(no such file)"); }

    files::Path path;
};

}
