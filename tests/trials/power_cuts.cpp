// Stops the program before each step that it takes on the disk, as a power cut would, and opens the book again: no word may be
// missing then, none may stand in two chapters, no chapter of another line of work may be among them, and versions can be made.
//
//   trial_power_cuts [EVERY]
//
// It prints each cut after which something was wrong. For every request it starts itself anew. With a number it leaves out steps.
#include "base/files.hpp"
#include "base/json.hpp"
#include "base/text.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "tests/git_home.hpp"

#include <algorithm>
#include <atomic>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <iostream>
#include <nlohmann/json.hpp>
#include <sys/stat.h>
#include <sys/syscall.h>
#include <sys/wait.h>
#include <unistd.h>

namespace {

std::atomic<int> steps_left = 0; // 0: nothing is cut

void take_step()
{
    if (steps_left > 0 && --steps_left == 0)
        kill(getpid(), SIGKILL);
}

}

// In place of the system's own, for this program and its libraries.
extern "C" {
int rename(char const* from, char const* to) noexcept
{
    take_step();
    return static_cast<int>(syscall(SYS_rename, from, to));
}
int renameat2(int from_folder, char const* from, int to_folder, char const* to, unsigned flags) noexcept
{
    take_step();
    return static_cast<int>(syscall(SYS_renameat2, from_folder, from, to_folder, to, flags));
}
int unlink(char const* file) noexcept
{
    take_step();
    return static_cast<int>(syscall(SYS_unlink, file));
}
int mkdir(char const* folder, mode_t mode) noexcept
{
    take_step();
    return static_cast<int>(syscall(SYS_mkdir, folder, mode));
}
int fsync(int file)
{
    take_step();
    return static_cast<int>(syscall(SYS_fsync, file));
}
}

namespace folvane {
namespace {

using files::Path;

// ---- In the program that is cut ----

int answer(Path const& book, std::string const& address, std::string const& body, int cut)
{
    FileChanges::note_cut_ones_in(book.parent_path() / "changes");
    auto const context = gui::server::open_book_context(book);
    if (!context) {
        std::cout << full_text(context.error());
        std::_Exit(1);
    }
    steps_left = cut;
    auto const reply = gui::server::answer_api_request({ .is_post = true, .path = address, .query = {}, .token = gui::server::window_token(**context), .context = *context, .body = gui::server::read_body(body) });
    steps_left = 0;
    std::cout << reply.body << std::flush;
    std::_Exit(reply.status == 200 ? 0 : 1);
}

// ---- In the one that looks on ----

struct Request {
    std::string address, body;
};

struct Outcome {
    bool is_cut = false;
    std::string said;
};

Outcome ask(Path const& book, Request const& request, int cut = 0)
{
    auto const said = book.parent_path() / "said";
    auto const process = fork();
    if (process == 0) {
        auto const output = ::open(said.c_str(), O_WRONLY | O_CREAT | O_TRUNC, 0600);
        ::dup2(output, STDOUT_FILENO);
        auto const number = std::to_string(cut);
        ::execl("/proc/self/exe", "trial_power_cuts", book.c_str(), request.address.c_str(), request.body.c_str(), number.c_str(), nullptr);
        std::_Exit(1);
    }
    int status = 0;
    ::waitpid(process, &status, 0);
    return { WIFSIGNALED(status), files::read(said).value_or("") };
}

// Ways in which a book may stand: the words of its chapters, in their order.
using Standing = std::vector<std::string>;

std::string words_in(Path const& book)
{
    return run_in(book, "cat manuscript/*.md | grep -o 'word[0-9]*' | sort | tr '\\n' ' '");
}

int trial(std::string const& name, Path const& template_book, Request const& request, Standing const& may_stand, int every)
{
    int wrong = 0;
    for (int cut = 1;; cut += every) {
        TemporaryFolder const place;
        auto const book = place.path / "book";
        run_in(place.path, "cp -a '" + template_book.string() + "' book");
        auto const outcome = ask(book, request, cut);
        run_in(book, "find . -name '*.lock' -o -name '.*.tmp' | xargs -r touch -d '1 hour ago'"); // nobody waits here until they are old

        auto const saved = ask(book, { "/api/save", R"({"message": "After it"})" });
        auto const words = words_in(book);
        auto const git = run_in(book, "git fsck --strict --no-progress --no-dangling; git status --short | grep -v 'tmp$' || true");
        auto const is_right = std::ranges::find(may_stand, words) != may_stand.end() && git.empty() && !saved.said.contains("error");
        if (!is_right) {
            ++wrong;
            std::cout << name << ", cut before step " << cut << ": " << words << git << saved.said << std::endl;
        }
        if (!outcome.is_cut) {
            std::cout << name << ": fewer than " << cut << " steps" << (outcome.said.contains("error") ? " " + outcome.said : "") << std::endl;
            return wrong;
        }
    }
}

int all_trials(int every)
{
    static_cast<void>(git_home());
    TemporaryFolder const book;
    book.write("book.toml", "[book]\ntitle = \"Road\"\nauthor = \"A. Writer\"\n\n[build]\norder = [\"manuscript/1-one.md\", \"manuscript/2-two.md\"]\n");
    book.write(".gitignore", "build/\nreview/\n");
    book.write("manuscript/1-one.md", "# One\n\nword1\n\nword2\n\nword3\n");
    book.write("manuscript/2-two.md", "# Two\n\nword4\n");
    auto const git = [&](std::string const& command) { return run_in(book.path, command); };
    git("git init -q -b main && git add -A && git commit -qm First && git switch -qc other && echo word5 >> manuscript/1-one.md && git mv manuscript/2-two.md manuscript/3-three.md"
        " && echo word6 > manuscript/4-four.md && git add -A && git commit -qm Other && git switch -q main");

    std::string const here = "word1 word2 word3 word4 ", there = "word1 word2 word3 word4 word5 word6 ";
    auto wrong = trial("Going to another line", book.path, { "/api/switch", R"({"branch": "other"})" }, { here, there }, every);
    wrong += trial("Splitting a chapter", book.path, { "/api/chapter/split", R"({"path": "manuscript/1-one.md", "at": 2, "title": "Later"})" }, { here }, every);
    wrong += trial("Joining two chapters", book.path, { "/api/chapter/join", R"({"path": "manuscript/2-two.md"})" }, { here }, every);
    book.write("manuscript/2-two.md", "# Two\n\nword4\n\nword7\n");
    wrong += trial("Creating a version", book.path, { "/api/save", R"({"message": "More"})" }, { here + "word7 " }, every);
    return wrong;
}

}
}

int main(int count, char** arguments)
{
    if (count == 5)
        return folvane::answer(arguments[1], arguments[2], arguments[3], std::atoi(arguments[4]));
    return folvane::all_trials(count > 1 ? std::max(1, std::atoi(arguments[1])) : 1) == 0 ? 0 : 1;
}
