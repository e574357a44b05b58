/*
 * Checks which answers about a file outlive the program that found them. A child process asks
 * first and ends, then the test asks the same question with a different answer at hand: whichever
 * text comes back tells whether the question was really asked again. Both share nothing but the
 * cache folder, which the fixture names in the environment.
 */
#include "base/cache.hpp"
#include "tests/temporary_folder.hpp"

#include <sys/wait.h>
#include <unistd.h>

namespace folvane {

namespace {

// The folder exists before the body of the constructor runs, although it is declared last, so its
// path can be used there.
struct Cache : testing::Test {
    Cache() { setenv("FOLVANE_CACHE", (folder.path / "cache").c_str(), 1); }
    ~Cache() override { setenv("FOLVANE_CACHE", "", 1); }

    std::string ask(std::string const& answer, bool is_certain = true) const
    {
        // File and question are the same in every call, so only the state of the file and of the
        // cache decides whether the function runs.
        return cache::about(folder.path / "photo.jpg", "a question", [&] { return cache::Answer { answer, is_certain }; });
    }

    // A program that started earlier, and has ended.
    void in_an_earlier_program(auto const& work) const
    {
        // The child works on a copy of the memory, so what it remembers there is lost when it
        // ends, and only files remain.
        auto const program = fork();
        if (program == 0) {
            work();
            // A plain exit or return would run clean-up that belongs to the parent. Waiting below
            // makes sure that the files are written before anyone looks.
            _exit(0);
        }
        waitpid(program, nullptr, 0);
    }

    TemporaryFolder folder;
};

}

TEST_F(Cache, KeepsWhatAnEarlierProgramFoundOut)
{
    std::string const long_answer(5'000, 'x');
    // The empty answer must be told apart from having none.
    for (auto const& answer : { std::string("colour"), std::string(), long_answer }) {
        folder.write("photo.jpg", "a photograph " + answer); // of another size, as many kernels stamp files only every 4 ms
        in_an_earlier_program([&] { ask(answer); });
        EXPECT_EQ(ask("asked again"), answer);
    }
    // Only the time changes here, not the content.
    std::filesystem::last_write_time(folder.path / "photo.jpg", std::filesystem::file_time_type::clock::now() - std::chrono::hours(1));
    EXPECT_EQ(ask("asked again"), std::string(5'000, 'x')) << "the same photograph, from another machine";
    folder.write("photo.jpg", "another photograph");
    EXPECT_EQ(ask("found anew"), "found anew");
}

TEST_F(Cache, AsksAgainWhereTheAnswerIsInDoubt)
{
    folder.write("photo.jpg", "a photograph");
    // An answer marked as uncertain must not be kept for the next program.
    in_an_earlier_program([&] { ask("no memory", false); });
    EXPECT_EQ(ask("colour"), "colour");

    folder.write("photo.jpg", "a photograph of another size");
    in_an_earlier_program([&] { ask("grey"); });
    auto const answers = files::read_dir(folder.path / "cache").value();
    // An entry that breaks off must count as none, not as a shorter answer.
    for (auto const& answer : answers)
        files::write(answer, files::read(answer).value().substr(0, 18)).value();
    EXPECT_EQ(ask("whole"), "whole") << "the disk was cut off";
}

}
