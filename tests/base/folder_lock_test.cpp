/*
 * Checks that a folder lock keeps threads and processes from overwriting each other's changes: the
 * child process, a second thread and the main thread each add 1 a hundred times, so a lost step
 * would leave less than 300.
 */
#include "base/folder_lock.hpp"

#include "tests/temporary_folder.hpp"

#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace folvane {
namespace {

TEST(FolderLock, LosesNoChangeOfThreadsAndPrograms)
{
    TemporaryFolder const folder;
    folder.write("count", "0");
    auto const count = [&] {
        for (int i = 0; i < 100; ++i) {
            auto const lock = FolderLock::take(folder.path).value();
            auto const next = std::stoi(files::read(folder.path / "count").value()) + 1;
            files::write(folder.path / "count", std::to_string(next)).value();
        }
    };
    auto const other_program = fork();
    if (other_program == 0) {
        count();
        // Ends the child here, without the clean-up of the test program, which belongs to the
        // parent.
        _exit(0);
    }
    std::jthread other_thread(count);
    count();
    other_thread.join();
    int status = -1;
    waitpid(other_program, &status, 0);
    EXPECT_EQ(status, 0);
    EXPECT_EQ(folder.read("count"), "300");
    EXPECT_TRUE(FolderLock::take(folder.path / "none")) << "its files say what is wrong";
}

}
}
