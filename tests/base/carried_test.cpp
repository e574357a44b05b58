/*
 * Compares the files that the program carries within itself with those on the disk, in both
 * directions. Walking the folders shows that each file on the disk is carried with the same bytes,
 * and the count that is gathered on the way shows that no others are. Lookup by folder and by name
 * is tested apart.
 */
#include "base/carried.hpp"
#include "base/files.hpp"

#include <gtest/gtest.h>

namespace folvane {
namespace {

// The count comes back through a reference because ASSERT_TRUE can only leave a function that
// returns nothing.
void compare_folder(files::Path const& folder, std::string const& prefix, std::size_t& count)
{
    for (auto const& entry : std::filesystem::recursive_directory_iterator(folder)) {
        if (!entry.is_regular_file())
            continue;
        // Names are relative to the folder: cinzel's licence under data becomes
        // fonts/cinzel/LICENSE.txt, while a file of the web build gets web/ in front.
        auto name = prefix + entry.path().lexically_relative(folder).string();
        auto carried = carried_file(name);
        ASSERT_TRUE(carried) << name;
        EXPECT_TRUE(*carried == files::read(entry.path()).value()) << name << " differs from the disk";
        // This looks one byte past the content, where a zero must stand.
        EXPECT_EQ((*carried).data()[carried->size()], '\0') << name;
        ++count;
    }
}

TEST(Carried, HoldsEveryFileAsItIsOnTheDisk)
{
    std::size_t count = 0;
    compare_folder(FOLVANE_SOURCE "/data", "", count);
    compare_folder(FOLVANE_BUILD "/web", "web/", count);
    // Without a lower bound, two empty folders would match an empty program.
    EXPECT_GT(count, 60u);
    EXPECT_EQ(carried_folder("").size() + carried_folder("web/").size(), count) << "nothing else";
}

TEST(Carried, FindsFoldersAndMissesWhatIsNotThere)
{
    std::string names;
    // The folder's own name, fonts/cinzel/, takes the first 13 characters.
    for (auto const& file : carried_folder("fonts/cinzel/"))
        names += std::string(file.name.substr(13)) + " ";
    EXPECT_EQ(names, "Cinzel-Bold.ttf Cinzel-Regular.ttf LICENSE.txt ");
    EXPECT_TRUE(carried_folder("nothing/").empty());
    for (auto name : { "", "fonts", "fonts/cinzel/", "zzz" })
        EXPECT_FALSE(carried_file(name)) << name;
}

}
}
