/*
 * Runs the file helpers against a real folder on disk and compares contents, error codes and
 * messages with what is expected of them. The fixture makes a temporary folder before a test body
 * and removes it with its contents afterwards, so tests leave each other no files. Failures are
 * told apart by a portable error code or by their text. Much of this is about what a write must
 * not do: harm the old content, replace a link or a device, or reach outside a given folder.
 */
#include "base/files.hpp"

#include <gtest/gtest.h>

#include <csignal>
#include <fstream>
#include <sys/resource.h>
#include <sys/stat.h>

namespace folvane {
namespace {

class Files : public testing::Test {
protected:
    Files() { std::filesystem::create_directory(folder); }
    ~Files() override { std::filesystem::remove_all(folder); }

    std::string names() const
    {
        std::string all;
        auto const paths = files::read_dir(folder).value();
        for (auto const& path : paths)
            all += path.filename().string() + " ";
        return all;
    }

    // The process number keeps test programs that run side by side apart; tests within one process
    // use the same path in turn.
    files::Path const folder = std::filesystem::temp_directory_path() / ("folvane-files-" + std::to_string(getpid()));
};

// Maps the system's own code to the portable condition before the cast. The result must hold an
// error, since error() is read without a check.
std::errc code_of(auto const& result) { return static_cast<std::errc>(result.error().code.default_error_condition().value()); }

TEST_F(Files, WritesAndReads)
{
    auto file = folder / "a.txt";
    ASSERT_TRUE(files::write(file, "\uFEFFa longer text"));
    // The second text is shorter, so bytes left over from the first would show. Its size is 8:
    // three bytes for the byte order mark and five for the word.
    ASSERT_TRUE(files::write(file, "\uFEFFshort"));
    EXPECT_EQ(files::read_to_string(file), "\uFEFFshort");
    EXPECT_EQ(files::size(file), 8u);
    ASSERT_TRUE(files::write(file, "\xFF"));
    EXPECT_EQ(files::read(file), "\xFF");
    EXPECT_EQ(files::read_to_string(file).error().message, "stream did not contain valid UTF-8");

    std::string large(3'000'000, 'x');
    ASSERT_TRUE(files::write(folder / "large", large));
    EXPECT_TRUE(files::read(folder / "large") == large);
    EXPECT_FALSE(files::read("/proc/self/status")->empty()) << "a file whose size the system doesn't know";
}

TEST_F(Files, AFileThatIsWrittenAgainIsNewer)
{
    auto const file = folder / "a.md";
    for (std::uint64_t before = 0, round = 0; round < 20; ++round) {
        EXPECT_TRUE(files::write(file, "It was late."));
        // The exchange hands back the stamp of the round before and stores the present one. The
        // first round thus compares with 0, and later ones demand a strict rise although the words
        // stay the same.
        EXPECT_GT(files::stamp(file), std::exchange(before, files::stamp(file)));
    }
}

TEST_F(Files, SaysWhatTheSystemSaid)
{
    auto missing = in_context("reading a.txt", files::read(folder / "a.txt"));
    EXPECT_EQ(full_text(missing.error()), "reading a.txt: No such file or directory (os error 2)");
    EXPECT_EQ(code_of(missing), std::errc::no_such_file_or_directory);
    EXPECT_EQ(code_of(files::read(folder)), std::errc::is_a_directory);
    EXPECT_EQ(code_of(files::write(folder, "")), std::errc::is_a_directory);
    EXPECT_EQ(code_of(files::write(folder / "none/a", "")), std::errc::no_such_file_or_directory);
    EXPECT_EQ(code_of(files::remove_file(folder / "a")), std::errc::no_such_file_or_directory);
    EXPECT_EQ(code_of(files::size(folder / "a")), std::errc::no_such_file_or_directory);
    EXPECT_EQ(code_of(files::modified(folder / "a")), std::errc::no_such_file_or_directory);
    EXPECT_EQ(code_of(files::canonicalize(folder / "a")), std::errc::no_such_file_or_directory);
    EXPECT_EQ(code_of(files::read_dir(folder / "a")), std::errc::no_such_file_or_directory);
    ASSERT_TRUE(files::write(folder / "b", ""));
    EXPECT_EQ(code_of(files::read_dir(folder / "b")), std::errc::not_a_directory);
    EXPECT_EQ(code_of(files::create_dir_all(folder / "b/c")), std::errc::not_a_directory);
    EXPECT_EQ(files::stamp(folder / "a"), 0u);
}

TEST_F(Files, AFailedWriteLeavesTheOldFileAlone)
{
    auto file = folder / "book.md";
    ASSERT_TRUE(files::write(file, "old words"));

    rlimit old_limit;
    getrlimit(RLIMIT_FSIZE, &old_limit);
    // Going over the limit raises SIGXFSZ, which ends the program by default; ignored, it lets the
    // write fail with an error instead.
    auto old_handler = std::signal(SIGXFSZ, SIG_IGN);
    // Just the soft limit drops, as a lowered hard limit could not be raised again without
    // privileges. The 10000 bytes then hit the limit at 5000, part of the way through.
    rlimit limit = { 5000, old_limit.rlim_max };
    setrlimit(RLIMIT_FSIZE, &limit);
    auto written = files::write(file, std::string(10000, 'x'));
    // Limit and handler belong to the whole process, so they go back before an assertion can leave
    // the test.
    setrlimit(RLIMIT_FSIZE, &old_limit);
    std::signal(SIGXFSZ, old_handler);

    ASSERT_FALSE(written);
    EXPECT_EQ(code_of(written), std::errc::file_too_large);
    EXPECT_EQ(files::read(file), "old words");
    EXPECT_EQ(names(), "book.md ");
}

TEST_F(Files, ANewFileReplacesNone)
{
    ASSERT_TRUE(files::create(folder / "a", "mine"));
    EXPECT_EQ(code_of(files::create(folder / "a", "other")), std::errc::file_exists);
    EXPECT_EQ(files::read(folder / "a"), "mine");
}

TEST_F(Files, AWriteKeepsLinksAndPermissions)
{
    auto file = folder / "real", link = folder / "link";
    ASSERT_TRUE(files::write(file, "old"));
    ASSERT_EQ(chmod(file.c_str(), 0600), 0);
    std::filesystem::create_symlink("real", link);
    ASSERT_TRUE(files::write(link, "new"));
    EXPECT_EQ(std::filesystem::read_symlink(link), "real");
    EXPECT_EQ(files::read(file), "new");
    EXPECT_EQ(std::filesystem::status(file).permissions(), std::filesystem::perms(0600));

    std::filesystem::create_symlink("later", folder / "ahead");
    ASSERT_TRUE(files::write(folder / "ahead", "made"));
    EXPECT_EQ(files::read(folder / "later"), "made");
    std::filesystem::create_symlink("round", folder / "round");
    EXPECT_EQ(code_of(files::write(folder / "round", "")), std::errc::too_many_symbolic_link_levels);

    ASSERT_TRUE(files::write("/dev/null", "nothing"));
    EXPECT_TRUE(std::filesystem::is_character_file("/dev/null"));
}

TEST_F(Files, OnlyPlainFilesAreRead)
{
    // Opening a pipe that has no writer ordinarily blocks, so the read has to turn it down without
    // waiting for one.
    ASSERT_EQ(mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_EQ(files::read(folder / "pipe").error().message, (folder / "pipe").string() + " is not a file");
    EXPECT_EQ(files::read("/dev/zero").error().message, "/dev/zero is not a file");
    EXPECT_EQ(files::read("/proc/self/pagemap").error().message, "pagemap is too large to be read") << "it says that it has no bytes";
    EXPECT_FALSE(files::write(folder / "pipe", "nobody listens"));
}

TEST_F(Files, NoWayLeadsOutOfABook)
{
    // The temporary folder may itself lie behind a link. Expected paths are built from the
    // resolved one, because inside() gives resolved paths.
    auto const book = std::filesystem::canonical(folder) / "book";
    ASSERT_TRUE(files::create_dir_all(book / "art/maps") && files::create_dir_all(folder / "book-2"));
    for (auto [link, target] : { std::pair { "out", "../book-2" }, { "ahead", "../not-yet" }, { "maps", "art/maps" }, { "later", "art/new" }, { "root", "/" }, { "round", "round" } })
        std::filesystem::create_symlink(target, book / link);

    // Links are followed before ".." is applied: "maps/../a.png" goes to art/maps, then up to art,
    // and ends as art/a.png, not a.png. "later" may point to something absent because art/new is
    // still below the book, while "ahead" is refused. The length 9 keeps the zero byte within the
    // last path.
    struct {
        files::Path path;
        std::string_view real; // below the book; none when it is refused
    } const cases[] = {
        { "new/deep/a.md", "new/deep/a.md" },
        { book / "./art/", "art" },
        { "maps/../a.png", "art/a.png" },
        { "later/a.png", "art/new/a.png" },
        { "out/../book/a.md", "a.md" },
        { "../book-2/a.md", "" },
        { "out/a.md", "" },
        { "ahead", "" },
        { "new/../out/a.md", "" },
        { "root/etc", "" },
        { "/etc", "" },
        { std::string("out\0/../a", 9), "" },
    };
    for (auto const& [path, real] : cases) {
        auto const found = files::inside(book, path);
        EXPECT_EQ(found ? found->string() : found.error().message, real.empty() ? path.string() + " leads out of the book's folder" : (book / real).string());
    }
    EXPECT_EQ(code_of(files::inside(book, "round/a")), std::errc::too_many_symbolic_link_levels);

    // The refusal has to come before folders are made, or "new" would appear in book-2.
    EXPECT_FALSE(files::write_inside(book, "out/new/a.md", "words"));
    EXPECT_FALSE(files::exists(folder / "book-2/new"));
    EXPECT_TRUE(files::write_inside(book, "later/deep/a.md", "words"));
    EXPECT_EQ(files::read(book / "art/new/deep/a.md"), "words");
}

TEST_F(Files, TellsWhatIsThere)
{
    ASSERT_TRUE(files::create_dir_all(folder / "b/c"));
    ASSERT_TRUE(files::create_dir_all(folder / "b/c"));
    for (auto name : { "é", "a", "Z", ".hidden" })
        ASSERT_TRUE(files::write(folder / name, ""));
    std::filesystem::create_symlink("nowhere", folder / "broken");
    // The order is that of the bytes: "." is 0x2E, "Z" 0x5A, "a" 0x61, and "é" starts with 0xC3,
    // so it comes last.
    EXPECT_EQ(names(), ".hidden Z a b broken é ");
    EXPECT_TRUE(files::is_dir(folder / "b") && files::exists(folder / "b") && !files::is_file(folder / "b"));
    EXPECT_TRUE(files::is_file(folder / "a") && !files::is_file("/dev/null") && !files::is_dir(folder / "a"));
    EXPECT_FALSE(files::exists(folder / "broken") || files::is_file(folder / "broken"));
    EXPECT_EQ(files::canonicalize(folder / "b/../b/./c"), std::filesystem::canonical(folder) / "b/c");

    auto before = files::stamp(folder / "a");
    EXPECT_EQ(files::stamp(folder / "a"), before);
    std::filesystem::last_write_time(folder / "a", std::filesystem::last_write_time(folder / "a") + std::chrono::microseconds(1));
    // One microsecond moves the stamp by 1000, so it counts nanoseconds.
    EXPECT_EQ(files::stamp(folder / "a"), before + 1000);

    ASSERT_TRUE(files::rename(folder / "a", folder / "Z"));
    ASSERT_TRUE(files::remove_file(folder / "Z"));
    EXPECT_EQ(names(), ".hidden b broken é ");
}

}
}
