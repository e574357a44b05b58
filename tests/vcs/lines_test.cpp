/*
 * Moves a book between lines of work, which are git's branches, and looks at what git holds
 * afterwards. Each test starts from one version on main, made in the constructor, then brings
 * about a state by git commands or lock files and calls go() or record_version. What is checked is
 * that nothing recorded or written gets lost, and that a refusal gives its reason.
 */
#include "base/text.hpp"
#include "tests/vcs/book_with_git.hpp"

namespace folvane::vcs {
namespace {

class Lines : public History {
protected:
    Lines()
    {
        book.write("book.toml", "");
        write("one");
        EXPECT_TRUE(record_version(init_repository(book.path).value(), "First"));
    }
    void write(std::string const& words) const { book.write("a.md", words); }
    std::string go(std::string_view line) { return go(book.path, line); }
    // Gives an empty text if the move succeeded, otherwise the message of the refusal, so one
    // comparison covers both.
    std::string go(files::Path const& folder, std::string_view line)
    {
        auto const moved = switch_line_of_work(*open_repository(folder).value(), line, folder, editing);
        return moved ? "" : moved.error().message;
    }

    std::mutex editing;
};

TEST_F(Lines, KnowWhatWasRecordedWithGitOnNone)
{
    EXPECT_EQ(git("checkout -q --detach"), "");
    EXPECT_EQ(go("main"), "");
    EXPECT_EQ(git("branch --format='%(refname:short)'"), "main\n") << "main holds that version";

    // This commit is on no branch, so leaving it would let git forget it in time. The move
    // therefore has to make a branch for it, named from- and its short id.
    EXPECT_EQ(git("checkout -q --detach && echo two > a.md && git commit -qam 'By hand'"), "");
    auto const by_hand = git("rev-parse HEAD");
    EXPECT_EQ(go("main"), "");
    EXPECT_EQ(git("for-each-ref --format='%(refname:short)' --contains " + by_hand), "from-" + short_id(by_hand) + "\n");
    EXPECT_EQ(book.read("a.md"), "one");
}

TEST_F(Lines, BelongToOneFolderEach)
{
    TemporaryFolder const answers, place;
    remember_answers_in(answers.path / "histories.txt");
    auto const other = place.path / "other";
    ASSERT_EQ(git("worktree add -q -b second '" + other.string() + "'"), "");
    // A worktree's history lies in the book's .git, outside its own folder.
    ASSERT_TRUE(allow_history_elsewhere(other, book.path / ".git"));
    EXPECT_TRUE(go(other, "main").starts_with("main is the line of work in " + book.path.string()));
    EXPECT_TRUE(go("second").starts_with("second is the line of work in " + other.string()));

    // Where both stand on one by now, neither takes back what the other has written.
    EXPECT_EQ(run_in(other, "git checkout -q --ignore-other-worktrees main"), "");
    write("written here");
    ASSERT_TRUE(record_version(*open_repository(book.path).value(), "Here").value());
    place.write("other/b.md", "written there");
    ASSERT_TRUE(record_version(*open_repository(other).value(), "There").value());
    // Looks through all branches together, so the second text may lie on main or on a line of its
    // own. Each must turn up exactly once.
    EXPECT_EQ(run_in(book.path, "for line in $(git branch --format='%(refname:short)'); do git grep -h written $line; done | sort"), "written here\nwritten there\n");

    // Only the folder goes; git's own note of the worktree stays behind in .git and must not count
    // as somebody standing there.
    std::filesystem::remove_all(other);
    EXPECT_EQ(go("second"), "") << "nobody stands there any more";
}

TEST_F(Lines, AreNotLockedForEver)
{
    for (std::string const name : { "index", "HEAD", "refs/heads/main", "packed-refs" }) {
        auto const lock = ".git/" + name + ".lock";
        book.write(lock, "");
        ASSERT_EQ(run_in(book.path, "touch -d '1 hour ago' " + lock), "");
        // The text differs in each round, so there is something to record each time.
        write(name);
        auto const version = record_version(*open_repository(book.path).value(), name);
        EXPECT_TRUE(version) << full_text(version.error());
        EXPECT_EQ(book.read(lock), "(no such file)");
    }
    // Older than the moment in which a program may have closed its lock, but made since this machine was started.
    auto const process = run_in(book.path, "sleep 100 9>.git/index.lock >/dev/null 2>&1 & echo $!");
    // The process opens the lock in its own time. Touched too early, the file would get a fresh
    // date again when it is opened.
    ASSERT_EQ(run_in(book.path, "until [ -e .git/index.lock ]; do sleep 0.01; done; touch -d '61 seconds ago' .git/index.lock"), "");
    write("more");
    EXPECT_FALSE(record_version(*open_repository(book.path).value(), "More")) << "somebody has it open";
    run_in(book.path, "kill " + process);
}

}
}
