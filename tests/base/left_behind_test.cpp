/*
 * Checks that clearing a folder tree removes old leftovers of writes, while it spares recent ones
 * and files whose names merely look similar.
 */
#include "base/left_behind.hpp"
#include "tests/git_home.hpp"

namespace folvane {
namespace {

TEST(LeftBehind, UnfinishedWritesGoAndNothingElse)
{
    TemporaryFolder const folder;
    auto const fresh = name_while_written(folder.path / "b/new.md");
    for (auto const& name : { name_while_written(folder.path / "a.md"), name_while_written(folder.path / "b/a.md"), folder.path / ".mine.tmp", folder.path / "a.12345678.tmp", fresh })
        folder.write(name, "");
    // Ages everything but the fresh file by an hour, so that file can survive by its age alone and
    // the two others by their names.
    run_in(folder.path, "find . -type f ! -name '" + fresh.filename().string() + "' | xargs touch -d '1 hour ago'");
    remove_unfinished_writes(folder.path);
    EXPECT_EQ(run_in(folder.path, "find . -type f | sort"), "./.mine.tmp\n./a.12345678.tmp\n./b/" + fresh.filename().string() + "\n");
}

}
}
