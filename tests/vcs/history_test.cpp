/*
 * Puts the versions API through real repositories in temporary folders, then has the git command
 * line say what they hold. The usual path starts a history with init_repository, writes files into
 * the book and records them with record_version; the result is compared with git's output or with
 * the files that write_version_files puts into a second folder. Many tests first bring the
 * repository into an unusual state with git, shell commands or a Python script, and then expect a
 * given refusal or unharmed versions. Outputs are compared to the last line break, and an empty
 * output often shows that a preparing command had nothing to complain of.
 */
#include "folvane/versions/vcs.hpp"

#include "base/text.hpp"
#include "folvane/versions/pass.hpp"
#include "tests/vcs/book_with_git.hpp"

#include <atomic>
#include <fstream>
#include <optional>
#include <thread>

namespace folvane::vcs {
namespace {

TEST_F(History, RecordsTheFolderAsItIs)
{
    // The result has two layers: an error, or a value that may hold no repository. A folder
    // without a history is the second case, so value() has to succeed here and come back empty.
    EXPECT_FALSE(open_repository(book.path).value()) << "no history yet";
    auto repo = init_repository(book.path);
    ASSERT_TRUE(repo) << full_text(repo.error());
    EXPECT_EQ(repo->folder, book.path);
    // Nothing to record in an empty folder is an error, unlike an unchanged folder further down,
    // where the call succeeds and its value holds no version.
    EXPECT_EQ(full_text(record_version(*repo, "Empty").error()), "there is nothing here to record");

    // With this setting, and with the eol attribute below, git would convert line ends on the way
    // in. The mixed line ends of a/one.md show that a recording keeps the bytes instead.
    home.write(".gitconfig", "[user]\nname = Ann Ott\nemail = ann@example.org\n[core]\nautocrlf = true\n");
    // The names test the order within a git tree, where a folder sorts as if its name ended in a
    // slash: a-b.md, then a.md, then a/. Sorting the bare names would put the folder a first, and
    // fsck --strict below would object.
    std::pair<std::string, std::string> const files[] = {
        { ".gitattributes", "* text eol=crlf\n" },
        { ".gitignore", "build/\nreview/\n" },
        { "a-b.md", "between a and a/\n" },
        { "a/one.md", "One\r\nTwo\n" },
        { "a.md", "\xFF\0" },
        { "secret.md", "" },
    };
    for (auto const& [name, text] : files)
        book.write(name, text);

    // The name is spread over several lines on purpose. The version's message is the trimmed first
    // line, "First draft", while the reflog gets the whole first paragraph on one line, "First
    // draft of many"; the text after the empty line is in neither.
    auto first = record_version(*repo, " First draft \nof many\n\nand more");
    ASSERT_TRUE(first) << full_text(first.error());
    EXPECT_EQ((*first)->message, "First draft");
    EXPECT_FALSE((*first)->parent);
    EXPECT_EQ((*first)->id.size(), 40u);
    EXPECT_FALSE(record_version(*repo, "Again").value()) << "nothing changed";

    // git show prints the stored bytes, so a converted line end or a file left out through
    // .gitignore would show here.
    for (auto const& [name, text] : files)
        EXPECT_EQ(git("show HEAD:" + name), text);
    EXPECT_EQ(git("log --format='%an %ae %cn'"), "Ann Ott ann@example.org Ann Ott\n");
    EXPECT_EQ(git("reflog HEAD --format=%gs"), "commit (initial): First draft of many\n");

    book.write("a/one.md", "Three");
    auto second = record_version(*repo, "Second").value();
    EXPECT_EQ(second->parent, (*first)->id);
    EXPECT_EQ(git("symbolic-ref HEAD"), "refs/heads/main\n");
    // An empty status means that the index was brought along with the new commit. Were only the
    // commit written, git would report a/one.md as changed.
    EXPECT_EQ(git("-c core.autocrlf=false status --short -- a .gitignore"), "");
    EXPECT_EQ(git("fsck --strict --no-progress"), "");
    EXPECT_EQ(full_text(record_version(*repo, " \n").error()), "a version needs a name, or there is no finding it again");
}

// Somebody else's settings name the author, so a version would write their words wherever the links lead.
TEST_F(History, WritesNothingThroughTheLinksOfAReceivedOne)
{
    book.write("a.md", "one");
    ASSERT_TRUE(record_version(init_repository(book.path).value(), "First"));
    EXPECT_EQ(git("config user.name '$(command)'"), "");
    for (std::string const name : { "logs/HEAD", "logs", "index", "HEAD", "refs", "refs/heads/main", "objects", "objects/info" }) {
        TemporaryFolder const outside;
        auto const link = book.path / ".git" / name, target = outside.path / "target";
        // The real content moves behind the link, so the repository would still work for a program
        // that follows it. A refusal therefore comes from the link and not from something missing.
        std::filesystem::rename(link, target);
        std::filesystem::create_symlink(target, link);
        // Checksums with their paths reveal changed content as well as files added or taken away,
        // whether the target is one file or a whole folder.
        auto const before = run_in(outside.path, "find . -type f | xargs md5sum");

        book.write("a.md", name);
        auto const found = open_repository(book.path);
        // If opening lets the link through, a version is recorded all the same, so that the
        // checksums can show whether anything was written behind it.
        if (found && *found)
            record_version(**found, "Second").value();
        EXPECT_EQ(run_in(outside.path, "find . -type f | xargs md5sum"), before) << name;
        EXPECT_TRUE(!found && found.error().message.contains("\"" + name + "\" there is neither a plain file nor a folder")) << name;
        // remove takes away the link itself and not its target. The content then goes back into
        // its place, since the next round needs a whole repository.
        std::filesystem::remove(link);
        std::filesystem::rename(target, link);
    }
    book.write(".git/ORIG_HEAD", "");
    // Growing the file this way sets its length without writing the bytes, so on common Linux file
    // systems it takes almost no room.
    std::filesystem::resize_file(book.path / ".git/ORIG_HEAD", 900'000'000'000);
    EXPECT_TRUE(open_repository(book.path).error().message.contains("\"ORIG_HEAD\" there is too large"));
    std::filesystem::remove(book.path / ".git/ORIG_HEAD");
    std::filesystem::create_symlink("/usr/bin/true", book.path / ".git/hooks/pre-commit");
    EXPECT_TRUE(open_repository(book.path).value()) << "the author's own hooks may be links";
}

TEST_F(History, KnowsWhatBelongsToABook)
{
    // The names come in near pairs. build/a is left out at the top, but Build/a and target/a stay;
    // review is left out at the top, but manuscript/review/a stays; node_modules and .git are left
    // out further down too.
    for (auto name : { "book.toml", ".folvane/x", "reuse.toml", "Build/a", "manuscript/review/a", "build/a", "target/a", "a/node_modules/a", ".git/a", "a/.git", ".DS_Store", "old.md~", ".a.md.x7Kq2b9Z.tmp", "z.md" })
        book.write(name, "");
    // Each of these could trap a walk through the folder: following round never ends, gone has no
    // target, opening a pipe waits for a writer, and endless claims 900 GB. The two links are
    // listed as entries of their own, while the link called review falls under the same rule as a
    // folder of that name.
    EXPECT_EQ(run_in(book.path, "ln -s . round; ln -s nowhere gone; ln -s . review; mkfifo pipe; truncate -s 900G endless"), "");
    EXPECT_EQ(names(), ".folvane/x Build/a book.toml gone manuscript/review/a reuse.toml round target/a z.md ");
}

TEST_F(History, LeavesOutWhatTheAuthorKeepsOutOfVersions)
{
    // research/ has no slash in front and so matches at any depth, while /plan.md matches only at
    // the top. !open.key brings back what *.key took, and so must come after it. ** also stands
    // for no folder at all, which drops notes/old-1.md; ? is one character, which keeps
    // notes/old-10.md. The unclosed bracket matches none of these files and leaves the other
    // patterns working.
    book.write(".gitignore", "build/\nreview/\n# not for others\nresearch/\n*.key\n!open.key\n/plan.md\nnotes/**/old-?.md\n[\n");
    for (auto name : { "a.md", "manuscript/research/a.md", "my.key", "open.key", "plan.md", "manuscript/plan.md", "notes/old-1.md", "notes/x/y/old-2.md", "notes/old-10.md" })
        book.write(name, "");
    EXPECT_EQ(names(), ".gitignore a.md manuscript/plan.md notes/old-10.md open.key ");
}

// Other tools leave a repository in states that the program itself never makes.
TEST_F(History, LosesNoVersionToWhatOtherToolsLeaveBehind)
{
    auto const repo = init_repository(book.path).value();
    auto const record = [&](std::string const& words, std::string_view name) {
        book.write("a.md", words);
        return record_version(repo, name);
    };
    auto const first = record("one", "First").value()->id;
    ASSERT_TRUE(record("two", "Second"));

    // Checking out an id leaves HEAD on a commit and on no branch. A version recorded there would
    // be on no line once HEAD moved away, so recording starts one named after the commit it stood
    // on.
    EXPECT_EQ(git("checkout -q " + first), "");
    auto const third = record("three", "From the first one").value()->id;
    EXPECT_EQ(current_line(repo), "from-" + short_id(first)) << "a version always stands on a line";
    EXPECT_EQ(git("rev-parse from-" + short_id(first)), third + "\n");

    // index.lock is the file by which git itself claims the index. While it exists the recording
    // has to give up without moving HEAD, and the same words can be recorded once it is gone.
    book.write(".git/index.lock", "");
    EXPECT_TRUE(full_text(record("four", "Locked").error()).contains("Another program is changing this book's history"));
    EXPECT_EQ(git("rev-parse HEAD"), third + "\n");
    std::filesystem::remove(book.path / ".git/index.lock");
    ASSERT_TRUE(record("four", "Fourth"));
    EXPECT_EQ(git("status --short"), "") << "git commit would bring the older words back";

    // Both sides changed the only line of a.md, from "one" to "four" here and to "two" on main, so
    // the merge stops at a conflict. That is the state wanted, which is why its output is not
    // checked.
    git("merge -q main 2>&1");
    EXPECT_TRUE(full_text(record("five", "In between").error()).contains("git has begun a merge in this book and not finished it"));
    std::mutex editing;
    EXPECT_TRUE(full_text(switch_line_of_work(repo, "main", book.path, editing).error()).contains("git has begun a merge"));

    TemporaryFolder clone;
    run_in(clone.path, "git clone -q --depth 1 file://" + book.path.string() + " book");
    EXPECT_EQ(versions(*open_repository(clone.path / "book").value(), 10).value().size(), 1u);
}

TEST_F(History, RecordsLinksAndNothingBehindThem)
{
    TemporaryFolder const outside;
    book.write("drafts/one.md", "words");
    outside.write("key", "secret");
    // The links cover a folder outside, a file reached through that folder, a file inside, a
    // folder inside by its absolute path, and the parent folder, which would lead a walk round in
    // a circle.
    auto const line = "ln -s '" + outside.path.string() + "' far; ln -s far/key key; ln -s drafts/one.md one.md; ln -s \"$PWD/drafts\" manuscript; ln -s .. drafts/up";
    ASSERT_EQ(run_in(book.path, line), "");
    auto const repo = init_repository(book.path).value();
    ASSERT_TRUE(record_version(repo, "First"));
    EXPECT_EQ(git("ls-tree --name-only -r HEAD"), "drafts/one.md\ndrafts/up\nfar\nkey\nmanuscript\none.md\n");
    // The status adds nothing, so the output is only what was stored for key: the text of the
    // link, "far/key", and not the "secret" behind it.
    EXPECT_EQ(git("status --short; git show HEAD:key"), "far/key");
    // A path through the linked folder is turned into the one under which the history holds the
    // file; manuscript itself is stored as a link and has no files below it.
    EXPECT_EQ(place_in_versions(repo, book.path / "manuscript/one.md"), "drafts/one.md");

    TemporaryFolder const copy;
    ASSERT_TRUE(write_version_files(repo, "HEAD", copy.path));
    // No links are written out. Those that lead to something within the version become plain
    // copies, one.md and manuscript/one.md; far, key and drafts/up leave no file. "words" has no
    // line break, so the first path follows directly on it.
    EXPECT_EQ(run_in(copy.path, "find . -type l; cat one.md; find . -type f | sort"), "words./drafts/one.md\n./manuscript/one.md\n./one.md\n");
}

// git's library wrote beyond its memory for the first, and never came back from the others.
TEST_F(History, ReadsNoObjectThatIsNotAsItSays)
{
    book.write("a.md", "one");
    ASSERT_TRUE(record_version(init_repository(book.path).value(), "First"));
    // rev-parse prints 40 digits and a line break. The slash after the first two makes the path of
    // a loose object, and cutting at 41 characters drops the line break.
    auto const blob = ".git/objects/" + git("rev-parse HEAD:a.md").insert(2, "/").substr(0, 41);
    auto const whole = book.read(blob);
    // The object is a Python expression, and its backslashes pass through C++, the shell and
    // Python in turn: four in the source become two, then one, which Python reads with the 0 as a
    // null byte.
    auto const repack = [&](std::string const& object) {
        return run_in(book.path, "python3 -c \"import zlib,sys; sys.stdout.buffer.write(zlib.compress(" + object + "))\"");
    };
    // git keeps loose objects read-only, so this one has to be made writable before it can be
    // overwritten.
    std::filesystem::permissions(book.path / blob, std::filesystem::perms::owner_all);
    // In turn: a header that promises 1 byte before 60, one that promises 99 before 3, a sound
    // stream with a byte after it, a stream without its last four bytes, and something that is not
    // compressed data at all.
    for (auto const& object : { repack("b'blob 1\\\\0' + 60 * b'x'"), repack("b'blob 99\\\\0one'"), whole + "x", whole.substr(0, whole.size() - 4), std::string("x") }) {
        book.write(blob, object);
        TemporaryFolder const copy;
        auto const written = write_version_files(*open_repository(book.path).value(), "HEAD", copy.path);
        EXPECT_FALSE(written) << object;
    }
    // With the right bytes back the version can be read again, so the refusals came from the
    // object alone. gc moves it into a pack, which takes the other way of reading.
    book.write(blob, whole);
    ASSERT_EQ(git("gc -q"), "");
    TemporaryFolder const copy;
    EXPECT_TRUE(write_version_files(*open_repository(book.path).value(), "HEAD", copy.path));
    EXPECT_EQ(copy.read("a.md"), "one");
}

TEST_F(History, ReadsWhatGitHasPacked)
{
    auto const repo = init_repository(book.path).value();
    std::vector<std::string> texts { "" };
    for (int line = 0; line < 2'000; ++line)
        texts[0] += "Line " + std::to_string(line * line) + " of a long chapter.\n";
    // Each text is the one before with a few words put in, so git can pack them as small
    // differences from each other. The furthest place, 11 * 997 = 10967, is well within the
    // chapter's more than 50000 characters.
    for (int number = 0; number < 12; ++number) {
        texts.push_back(std::string(texts.back()).insert(static_cast<std::size_t>(number) * 997, "A word more. "));
        book.write("manuscript/a.md", texts.back());
        ASSERT_TRUE(record_version(repo, std::to_string(number)));
    }
    // The two commands make packs that refer to a base object in different ways: by its distance
    // within the pack, and, with the offset setting off, by its id. Reading has to manage both.
    for (auto const* packed : { "gc -q --aggressive", "-c repack.usedeltabaseoffset=false repack -adfq" }) {
        ASSERT_EQ(git(packed), "");
        auto const found = open_repository(book.path).value();
        auto const all = versions(*found, 100).value();
        ASSERT_EQ(all.size(), 12U);
        for (std::size_t age = 0; age < all.size(); ++age) {
            TemporaryFolder const copy;
            ASSERT_TRUE(write_version_files(*found, short_id(all[age].id), copy.path)) << packed;
            // Versions come newest first and texts oldest first: age 0 is texts[12] and age 11 is
            // texts[1]. texts[0] is only the starting point and was never recorded.
            EXPECT_TRUE(copy.read("manuscript/a.md") == texts[texts.size() - 1 - age]) << packed << ", " << age;
        }
    }
}

// The first object leans on one that stands for almost two gigabytes in a few bytes, the next on itself by a detour.
TEST_F(History, ReadsNoPackWithoutMeasure)
{
    book.write("a.md", "one");
    ASSERT_TRUE(record_version(init_repository(book.path).value(), "First"));
    auto const id = git("rev-parse HEAD:a.md").substr(0, 40);
    // Without its loose object the chapter can be found only in the pack written below. The commit
    // and the tree stay as they are, so reading gets as far as the chapter.
    std::filesystem::remove(book.path / ".git/objects" / id.substr(0, 2) / id.substr(2));
    // Writes a pack and its index by hand, leaving checksums as zeros. In "grows", the wanted
    // object takes 3 bytes from a base that copies a piece of 16777215 bytes a hundred times over.
    // Those 3 bytes are "one", the chapter's true content, so only the size on the way speaks
    // against it. In the other way, two small objects each name the other as their base.
    book.write("pack.py", R"(import struct, sys, zlib
wanted, other = bytes.fromhex(sys.argv[1]), b'\xff' * 20
def number(value, first=0, bits=7):
    first |= value & (1 << bits) - 1
    value >>= bits
    return bytes([first | 128]) + number(value) if value else bytes([first])
def packed(kind, data, base=b''):
    return number(len(data), kind << 4, 4) + base + zlib.compress(data)
piece = 0xffffff
copied = lambda size: b'\xf0' + struct.pack('<I', size)[:3]
if sys.argv[2] == 'grows':
    large = packed(7, number(piece) + number(piece * 100) + copied(piece) * 100, b'\xfe' * 20)
    objects = {wanted: packed(7, number(piece * 100) + number(3) + copied(3), other), other: large, b'\xfe' * 20: packed(3, b'one' + bytes(piece - 3))}
else:
    objects = {wanted: packed(7, number(3) + number(3) + copied(3), other), other: packed(7, number(3) + number(3) + copied(3), wanted)}
pack, places, names = b'PACK' + struct.pack('>II', 2, len(objects)), b'', sorted(objects)
for name in names:
    places += struct.pack('>I', len(pack))
    pack += objects[name]
counts = b''.join(struct.pack('>I', sum(name[0] <= first for name in names)) for first in range(256))
open('.git/objects/pack/pack-1.pack', 'wb').write(pack + bytes(20))
open('.git/objects/pack/pack-1.idx', 'wb').write(b'\377tOc\0\0\0\2' + counts + b''.join(names) + bytes(4 * len(names)) + places + bytes(40))
)");
    for (std::string const way : { "grows", "leans on itself" }) {
        ASSERT_EQ(run_in(book.path, "python3 pack.py " + id + " '" + way + "'"), "");
        TemporaryFolder const copy;
        EXPECT_FALSE(write_version_files(*open_repository(book.path).value(), "HEAD", copy.path)) << way;
    }
}

// Another project's history is written to only when the author said so, and only for the folder they were asked about.
TEST_F(History, AsksBeforeItUsesAnotherFolder)
{
    TemporaryFolder const other, answers;
    remember_answers_in(answers.path / "folvane/histories.txt");
    other.write("a.md", "theirs");
    ASSERT_TRUE(record_version(init_repository(other.path).value(), "Theirs"));
    auto const store = other.path / ".git";
    auto const others_log = "git log --format=%s --all";

    // Five ways for a history to lie elsewhere: a .git file that names another store, a link to
    // one, a shared store in commondir, borrowed objects in alternates, and a store inside the
    // folder that holds one link leading out.
    std::string const ways[] = {
        "echo 'gitdir: " + store.string() + "' > .git",
        "ln -s " + store.string() + " .git",
        "git init -q; echo " + store.string() + " > .git/commondir",
        "git init -q; echo " + (store / "objects").string() + " > .git/objects/info/alternates",
        "cp -r " + store.string() + " hidden; ln -s " + answers.path.string() + " hidden/logs2; echo 'gitdir: hidden' > .git",
    };
    for (auto const& way : ways) {
        TemporaryFolder const received;
        received.write("a.md", "received");
        ASSERT_EQ(run_in(received.path, way), "");
        EXPECT_TRUE(open_repository(received.path).error().message.contains("outside of it")) << way;
        EXPECT_TRUE(history_elsewhere(received.path)) << way;
    }
    EXPECT_EQ(run_in(other.path, others_log), "Theirs\n");

    // A worktree is an honest case of the same thing: git makes the folder with a .git file that
    // leads to the other project.
    std::filesystem::remove(book.path);
    ASSERT_EQ(run_in(other.path, "git worktree add -q '" + book.path.string() + "'"), "");
    EXPECT_FALSE(open_repository(book.path));
    EXPECT_EQ(history_elsewhere(book.path), store);
    // The answer has to name the very store that history_elsewhere reported. The project's folder
    // around it is not accepted, and after the right answer there is nothing left to ask.
    EXPECT_FALSE(allow_history_elsewhere(book.path, other.path));
    ASSERT_TRUE(allow_history_elsewhere(book.path, store));
    EXPECT_FALSE(history_elsewhere(book.path));
    book.write("a.md", "mine");
    auto const repo = open_repository(book.path).value();
    ASSERT_TRUE(repo && record_version(*repo, "Mine"));
    // The worktree has a branch of its own, so the new version follows "Theirs" here while the
    // other project's own branch stays where it was.
    EXPECT_EQ(git("status --short; git log --format=%s"), "Mine\nTheirs\n");
    EXPECT_EQ(run_in(other.path, "git status --short; git log --format=%s"), "Theirs\n");
}

// What git would do with a book's own settings is for its makers to choose: only a name for the versions is taken.
TEST_F(History, TakesLittleFromTheSettingsOfABook)
{
    // The conditional include applies to repositories below the book's folder. It comes last and
    // so replaces the email above it, while the name will come from the book's own settings.
    home.write(".gitconfig", "[user]\nname = Ann Ott\nemail = ann@example.org\n[includeIf \"gitdir:" + book.path.string() + "/\"]\npath = own\n");
    home.write("own", "[user]\nemail = ann@work.example\n");
    book.write("a.md", "one");
    auto const repo = init_repository(book.path).value();
    ASSERT_EQ(run_in(book.path, "mkfifo pipe"), "");
    auto const settings = book.read(".git/config");
    std::string loop;
    // The settings include themselves and a pipe twenty times over. Following them would multiply
    // without end, or wait at the pipe for a writer.
    for (int i = 0; i < 20; ++i)
        loop += "[include]\n\tpath = config\n\tpath = ../pipe\n";
    book.write(".git/config", settings + loop + "[filter \"x\"]\n\tclean = touch filtered\n[USER] # who\n Name = \"Ann \\\"#1\\\" Ott\" ; me\n");
    ASSERT_TRUE(record_version(*open_repository(book.path).value(), "First"));
    // The plain settings go back before git is asked, as git does follow includes and would fail
    // on the loop. The author shown comes from the recorded commit, so this does not change the
    // answer.
    book.write(".git/config", settings);
    EXPECT_EQ(git("log --format='author %an <%ae>'"), "author Ann \"#1\" Ott <ann@work.example>\n");
}

TEST_F(History, ReadsNoVersionWithoutMeasure)
{
    auto const repo = init_repository(book.path).value();
    book.write("a.md", "one");
    ASSERT_TRUE(record_version(repo, "First"));
    // The tree now holds an entry that only names a commit of another history, whose content is
    // not in this one. Newer versions of git clone a submodule from a local path only when the
    // protocol is allowed.
    ASSERT_EQ(git("-c protocol.file.allow=always submodule -q add ./ inner && git commit -qm Inner"), "");
    TemporaryFolder const copy;
    EXPECT_TRUE(write_version_files(repo, "HEAD", copy.path)) << "without the other history";
    EXPECT_EQ(copy.read("a.md") + copy.read("inner"), "one(no such file)");

    // Ten times the same tree, ten times over.
    ASSERT_EQ(git("tag deep $(t=$(git rev-parse HEAD^{tree}); for i in 1 2 3 4 5 6 7 8 9 10; do"
                  " t=$(for n in 0 1 2 3 4 5 6 7 8 9; do printf \"040000 tree $t\\t$n\\n\"; done | git mktree); done; git commit-tree -m Deep $t)"),
        "");
    // Ten levels with ten entries each stand for 10000000000 copies of the book's tree, yet only
    // ten new trees are stored. Only counting the files as they unfold shows the size, so the
    // refusal cannot come from the objects' own sizes.
    EXPECT_EQ(write_version_files(repo, "deep", copy.path).error().message, "this version holds more files than a book can have");
}

TEST_F(History, BelongsToTheFolderAroundToo)
{
    book.write("inner/a.md", "");
    ASSERT_TRUE(init_repository(book.path));
    auto repo = open_repository(book.path / "inner").value();
    ASSERT_TRUE(repo);
    // The repository's folder is the one that holds .git, not the one that was asked about.
    EXPECT_EQ(repo->folder, book.path);

    record_after_import(book.path / "inner", "Read a.md");
    // Nothing was recorded from the inner folder, so git log has no commit to show and fails. The
    // same call on the folder that owns the history does record.
    EXPECT_NE(git("log -1").find("(failed)"), std::string::npos) << "the outer history is somebody else's";
    record_after_import(book.path, "Read a.md");
    EXPECT_EQ(git("log --format=%s"), "Read a.md\n");

    EXPECT_EQ(full_text(init_repository(book.path).error()), "starting a history in " + book.path.string() + ": there is a .git in this folder already");
}

TEST_F(History, SaysWhatIsWrong)
{
    book.write("a.md", "");
    // These settings name a first branch but no user: starting a history takes the branch from
    // them, and recording fails for want of an author.
    home.write(".gitconfig", "[init]\ndefaultBranch = draft\n");
    auto repo = init_repository(book.path).value();
    EXPECT_EQ(git("symbolic-ref HEAD"), "refs/heads/draft\n");
    EXPECT_EQ(full_text(record_version(repo, "First").error()), "recording onto HEAD: git does not know who you are. Set user.name and user.email.");

    EXPECT_EQ(full_text(build_tree(repo, book.path, { "gone.md" }, Objects::Forget).error()), "reading gone.md: No such file or directory (os error 2)");

    // The bare repository lies inside a book with a history. Opening it has to say what it is and
    // not fall back on the history around it.
    EXPECT_EQ(git("init --bare -q bare.git"), "");
    EXPECT_EQ(full_text(open_repository(book.path / "bare.git").error()), "this is a bare repository, which has no files to edit");
}

TEST_F(History, LandsAPassOnItsLine)
{
    auto repo = init_repository(book.path).value();
    book.write("a.md", "one");
    auto first = record_version(repo, "First").value();
    book.write("a.md", "two");
    auto second = record_version(repo, "Second").value();

    auto line = pass::line_name("Copy edit");
    EXPECT_EQ(line, "review/copy-edit");
    // A title with nothing usable in a branch name still gets a line, called "pass".
    EXPECT_EQ(pass::line_name("?!"), "review/pass");
    // The first id given becomes the version's parent and the second is what was merged in. Either
    // may be short, as git prints both in full below.
    auto landed = record_version_onto(repo, line, "Land it", { second->id, short_id(first->id) });
    ASSERT_TRUE(landed) << full_text(landed.error());
    EXPECT_EQ(landed->parent, second->id);
    EXPECT_EQ(git("log -1 --format=%P"), second->id + " " + first->id + "\n");
    EXPECT_EQ(git("symbolic-ref HEAD"), "refs/heads/review/copy-edit\n");
    EXPECT_EQ(git("reflog HEAD --format='%gn: %gs' -2"), "Ann Ott: checkout: moving to review/copy-edit\nAnn Ott: commit: Second\n");
    EXPECT_EQ(git("reflog refs/heads/review/copy-edit --format=%gs"), "commit (merge): Land it\n");

    // The line now ends at the landed version, but this call still builds on the second one.
    // Moving the line there would drop what landed, so it is refused.
    auto late = record_version_onto(repo, line, "Too late", { second->id });
    EXPECT_EQ(full_text(late.error()), "recording onto refs/heads/review/copy-edit: another version was recorded meanwhile");

    // Where another tool left HEAD on a commit, HEAD itself moves on.
    EXPECT_EQ(git("checkout -q --detach"), "");
    book.write("a.md", "three");
    EXPECT_EQ(record_version(repo, "Alone").value()->parent, landed->id);
    EXPECT_EQ(git("log -1 --format=%s review/copy-edit"), "Land it\n");
}

TEST_F(History, TreesAreCountedWithoutStoringThem)
{
    auto repo = init_repository(book.path).value();
    book.write("a/b.md", "one");
    // Forget works out the tree's id without storing an object, as the count of zero shows.
    // write_book_tree then stores the same tree and has to arrive at the same id.
    auto id = build_tree(repo, book.path, { "a/b.md" }, Objects::Forget);
    EXPECT_EQ(git("count-objects"), "0 objects, 0 kilobytes\n");
    EXPECT_EQ(write_book_tree(repo).value(), id.value());
    EXPECT_NE(git("count-objects"), "0 objects, 0 kilobytes\n");
}

TEST_F(History, WritesAVersionIntoAFolderThatIsNoBook)
{
    auto const repo = init_repository(book.path).value();
    book.write("a/notes 10:30.md", "one");
    auto const first = record_version(repo, "First").value()->id;
    TemporaryFolder other;
    // Writing a version replaces what the folder held, hidden files included: the list afterwards
    // has only the version's own file.
    other.write(".hidden/old", "");
    ASSERT_TRUE(write_version_files(repo, short_id(first), other.path));
    EXPECT_EQ(run_in(other.path, "find . -type f"), "./a/notes 10:30.md\n");

    auto const refusal = [&](std::string_view version, PartOfVersion const& part = {}) { return write_version_files(repo, version, other.path, part).error().message; };
    // An empty .git file is enough to make the folder count as a book. The first three refusals
    // still give their own reasons, so the version and the part are looked at before the folder.
    other.write(".git", "");
    EXPECT_EQ(refusal("nonsense"), "no such version: nonsense");
    EXPECT_EQ(refusal("HEAD^{tree}"), "HEAD^{tree} does not name a version of the book");
    EXPECT_EQ(refusal("main", { .book = "b" }), "b was not in the book at main");
    EXPECT_EQ(refusal("main"), other.path.string() + " is a book of its own; writing a version over it would replace it");
    EXPECT_EQ(other.read("a/notes 10:30.md"), "one");
}

// A recording, or the document with photographs that the book was started from.
TEST_F(History, OnlyAChapterIsTooLargeToBeRead)
{
    auto const repo = init_repository(book.path).value();
    book.write("a.md", "one");
    TemporaryFolder const copy;
    auto const refusal_with = [&](std::string const& name) {
        // One byte over a hundred million, set as a length without writing the content.
        std::filesystem::resize_file(book.write(name, ""), 100'000'001);
        EXPECT_TRUE(record_version(repo, name));
        // The filter wants every file, so one that is missing from the copy was left out for its
        // size.
        auto const written = write_version_files(repo, "main", copy.path, { .is_wanted = [](std::filesystem::path const&) { return true; } });
        return written ? "" : written.error().message;
    };
    EXPECT_EQ(refusal_with("interview.wav") + refusal_with("imported/The Lanes.docx"), "");
    EXPECT_EQ(run_in(copy.path, "find . -type f"), "./a.md\n");
    // The same kind of document that was passed over in imported/ stops the writing at the top of
    // the book, and the capital letters of its ending make no difference.
    EXPECT_EQ(refusal_with("The Lanes.DOCX"), "The Lanes.DOCX is too large to be read.");
}

TEST_F(History, KeepsLinesOfWorkByTheirWholeNames)
{
    auto const repo = init_repository(book.path).value();
    EXPECT_EQ(current_line(repo), "main");
    EXPECT_EQ(create_line_of_work(repo, "early").error().message, "a book with no history yet cannot be branched; record it first");
    book.write("a.md", "one");
    auto const first = record_version(repo, "First").value()->id;
    for (auto const* line : { "review/copy", "Zed" })
        ASSERT_TRUE(create_line_of_work(repo, line));
    EXPECT_FALSE(create_line_of_work(repo, "Zed"));
    EXPECT_EQ(join(lines_of_work(repo).value(), " "), "Zed main review/copy");
    EXPECT_EQ(resolve_version(repo, "review/copy").value(), first);

    // The view is five characters long with a null in the middle. Code that stopped at the null
    // would take it for "Zed" and remove the wrong line, so the real "Zed" must still be there
    // afterwards.
    std::string_view const cut_short("Zed\0x", 5);
    EXPECT_FALSE(has_line_of_work(repo, cut_short) || resolve_version(repo, cut_short) || remove_line_of_work(repo, cut_short));
    EXPECT_TRUE(remove_line_of_work(repo, "Zed"));
    EXPECT_FALSE(has_line_of_work(repo, "Zed") || remove_line_of_work(repo, "Zed"));
}

TEST_F(History, TellsWhetherAnEditorTouchedADocument)
{
    book.write("review/copy.docx", "");
    // The time is 1000001.9 milliseconds. It counts as later than 1000000 but not as later than
    // 1000001, so the fraction is cut off and not rounded up. A recorded time of 0 gives false,
    // however new the document is.
    EXPECT_EQ(run_in(book.path, "touch -d @1000.0019 review/copy.docx"), "");
    EXPECT_TRUE(pass::document_modified(book.path, "copy.docx", 1'000'000));
    EXPECT_FALSE(pass::document_modified(book.path, "copy.docx", 1'000'001));
    EXPECT_FALSE(pass::document_modified(book.path, "copy.docx", 0));
    EXPECT_FALSE(pass::document_modified(book.path, "", 1));
    EXPECT_FALSE(pass::document_modified(book.path, "other.docx", 1));
}

TEST_F(History, LosesNoVersionOfTwoAtOnce)
{
    ASSERT_TRUE(init_repository(book.path));
    std::atomic<int> recorded = 0;
    auto record = [&](std::string const& name) {
        for (int i = 0; i < 50; ++i) {
            book.write(name, std::to_string(i));
            auto repo = open_repository(book.path).value();
            // An attempt may fail while the other thread is recording, or find its words already
            // taken into the other's version. Only versions really made are counted.
            if (auto version = record_version(*repo, name); version && *version)
                ++recorded;
        }
    };
    std::thread other(record, "left.md");
    record("right.md");
    other.join();
    EXPECT_GE(recorded, 50);
    // The count has to match exactly: a version reported as recorded but overwritten by the other
    // thread would be missing from HEAD's history. Dangling objects are allowed below, since an
    // attempt that lost may leave some.
    EXPECT_EQ(git("rev-list --count HEAD"), std::to_string(recorded) + "\n");
    EXPECT_EQ(git("fsck --strict --no-progress --no-dangling"), "");
}

TEST_F(History, ReadsAnIndexThatANewerGitSplit)
{
    auto repo = init_repository(book.path).value();
    book.write("a.md", "one");
    ASSERT_TRUE(record_version(repo, "First"));
    // A split index keeps most entries in a second file and only refers to it. The next recording
    // has to cope with that form and leave an index that git finds in order.
    EXPECT_EQ(git("update-index --split-index"), "");
    book.write("a.md", "two");
    ASSERT_TRUE(record_version(*open_repository(book.path).value(), "Second").value());
    EXPECT_EQ(git("status --short"), "");
}

}
}
