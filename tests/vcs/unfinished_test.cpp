/*
 * Stops git halfway through a merge, rebase, cherry-pick, revert or patch, writes on, and checks
 * that recording is refused with two commands that finish the work. Each case runs in a fresh
 * clone of one history, in which main and theirs changed the same line and the same picture. The
 * commands are cut out of the message and run as they stand; then the words, both pictures and the
 * branch are checked, and recording must work again.
 */
#include "base/text.hpp"
#include "tests/vcs/book_with_git.hpp"

namespace folvane::vcs {
namespace {

// Whoever types what the refusal says, and nothing else, keeps every word. Given up, git would take them back.
TEST_F(History, SaysHowToFinishWhatGitHasBegun)
{
    book.write("one.md", "One\n");
    book.write("two.md", "Two\n");
    // The zero byte makes git treat the map as binary, so it cannot merge two versions and one has
    // to be kept beside the other. The length is given because the text would otherwise end before
    // that byte.
    book.write("map.png", std::string("\0", 1));
    ASSERT_TRUE(record_version(init_repository(book.path).value(), "First"));
    // Each side has two commits and the first ones collide, so a rebase or a pick of both still
    // has work left after the conflict. theirs~1 is the colliding commit, theirs~2 the common
    // start.
    ASSERT_EQ(git("switch -qc theirs && sed -i 's/One/One, by them/' one.md && printf '\\0theirs' > map.png && git commit -qam Theirs && echo Theirs >> two.md && git commit -qam 'Theirs, too'"
                  " && git switch -q main && sed -i 's/One/One, by me/' one.md && printf '\\0mine' > map.png && git commit -qam Mine && echo Mine >> three.md && git add . && git commit -qam 'Mine, too'"),
        "");

    // The words are those that one.md must still hold in the end.
    struct Case {
        std::string begun, words;
    };
    Case const cases[] = {
        { "git merge theirs", "by me by them" },
        { "git rebase theirs", "by me by them" },
        { "git rebase --apply theirs", "by me by them" },
        { "git cherry-pick theirs~2..theirs", "by me by them" },
        { "git cherry-pick theirs~1", "by me by them" },
        { "git commit --allow-empty -qm Empty; sed -i 's/by me/by myself/' one.md; git commit -qam Later; git revert HEAD~3", "by myself" },
        { "git format-patch -q -o ../patches theirs~2..theirs; git am -3 ../patches/*", "by me by them" },
    };
    for (auto const& [begun, words] : cases) {
        TemporaryFolder const place;
        auto const copy = place.path / "book";
        run_in(place.path, "git clone -q '" + book.path.string() + "' book && cd book && git branch -q theirs origin/theirs; " + begun);
        auto const write = [&](std::string const& name, std::string const& text) { run_in(copy, "echo '" + text + "' >> " + name); };
        write("one.md", "Written since.");
        write("four.md", "A new chapter.");

        auto const repo = open_repository(copy).value();
        auto const refused = record_version(*repo, "In between");
        ASSERT_FALSE(refused) << begun;
        // Takes out the conflict marks, lines that begin with seven of the same kind of sign, and
        // keeps the words of both sides.
        run_in(copy, "sed -i '/^[<=>|]\\{7\\}/d' one.md");
        EXPECT_FALSE(record_version(*repo, "In between").error().message.contains("changed one.md")) << begun << ": there were marks in it";
        auto const parts = split(refused.error().message, "“git ");
        // Two commands in quotes cut the message into three parts, the first being the text before
        // them.
        ASSERT_EQ(parts.size(), 3u) << refused.error().message;
        for (auto const part : { parts[1], parts[2] })
            EXPECT_FALSE(run_in(copy, "git " + std::string(part.substr(0, part.find("”")))).contains("(failed)")) << begun << ": " << part;

        if (words == "by me by them") {
            // One map is in its place and the other in removed/, in either order. Without zero
            // bytes they join into one line, so the count is 1.
            EXPECT_EQ(run_in(copy, "cat map.png removed/map.png | tr -d '\\0' | grep -c -e minetheirs -e theirsmine"), "1\n") << begun << refused.error().message;
        }
        EXPECT_EQ(run_in(copy, "git status --short"), "") << begun;
        EXPECT_EQ(current_line(*repo), "main") << begun;
        auto const all = run_in(copy, "cat one.md four.md");
        auto const written = words + " Written since. A new chapter.";
        for (auto const word : words_of(written))
            EXPECT_TRUE(all.contains(word)) << begun << ": " << word << " in " << all;
        // An object that only the reflog leads to would be lost in time, so the map must be
        // reachable from a branch.
        auto const blob = run_in(copy, "printf '\\0mine' | git hash-object --stdin");
        EXPECT_TRUE(run_in(copy, "git rev-list --objects --branches").contains(blob.substr(0, 40))) << begun << ": no line leads to the author's map";
        write("four.md", "More.");
        EXPECT_TRUE(record_version(*repo, "Afterwards")) << begun;
    }
}

}
}
