/*
 * Checks that a scratch folder is open to its owner alone and is removed at the end of its scope,
 * while a linked folder outside keeps its content.
 */
#include "base/scratch_folder.hpp"

#include "tests/temporary_folder.hpp"

namespace folvane {

TEST(ScratchFolder, IsPrivateAndGoesWithItsLastOwnerWithoutFollowingLinks)
{
    TemporaryFolder outside;
    outside.write("kept.md", "words");
    files::Path path;
    {
        auto scratch = scratch_folder("merge", "mine").value();
        path = scratch.path();
        // The same two names give a different folder while the first still exists.
        EXPECT_NE(path, scratch_folder("merge", "mine")->path());
        EXPECT_EQ(std::filesystem::status(path).permissions(), std::filesystem::perms::owner_all);
        std::filesystem::create_directory(path / "below");
        std::filesystem::create_directory_symlink(outside.path, path / "below/link");
    }
    EXPECT_FALSE(files::exists(path));
    EXPECT_EQ(outside.read("kept.md"), "words");
}

}
