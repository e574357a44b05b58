// Books from somebody who means harm, by the thousand: each is the same small book with a few bytes, links or sizes changed
// in its history, pictures, fonts, Word documents or records. It is opened, looked at, recorded and exported. Run by hand, in
// the sanitizer build:
//
//   trial_received_books [FIRST] [COUNT]
//
// It prints what went wrong with which number; that number alone repeats it. Number 0 is the book as it was: there all has to go well.
#include "base/apart.hpp"
#include "base/base64.hpp"
#include "base/drawing.hpp"
#include "base/files.hpp"
#include "base/json.hpp"
#include "base/random.hpp"
#include "base/scratch_folder.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/versions/vcs.hpp"
#include "tests/word_document.hpp"

#include <fstream>
#include <iostream>
#include <nlohmann/json.hpp>
#include <random>
#include <sys/stat.h>
#include <sys/wait.h>
#include <unistd.h>

namespace folvane {
namespace {

namespace fs = std::filesystem;
using gui::server::answer_api_request;
using gui::server::BookContext;

// Stands in files beside the book, not in it. If it turns up in an answer or in a version,
// something followed a path out of the book.
constexpr std::string_view secret = "The-key-to-the-house-lies-under-the-mat";
// Time for one book. run_all calls a book slow when it took longer and also used more than half of
// this on the processor; the limits for hanging are multiples of it.
constexpr double most_seconds = 20;
// Compared with the highest memory that a runner has held so far, not with what it holds at the
// moment.
constexpr std::uint64_t most_bytes = 1'500'000'000;

void put(fs::path const& file, std::string_view bytes)
{
    fs::create_directories(file.parent_path());
    std::ofstream(file, std::ios::binary) << bytes;
}

// Low, as each book has it drawn many times at the width of a screen.
std::string drawing_with_text()
{
    return R"(<svg xmlns="http://www.w3.org/2000/svg" width="90" height="9"><filter id="f"><feGaussianBlur stdDeviation="1"/></filter>)"
           R"x(<rect width="9" height="6" fill="#345" filter="url(#f)"/><text x="15" y="7" font-size="7" font-family="serif">A map</text></svg>)x";
}

// all joins the bodies of the replies, to be searched for the secret. refused keeps the start of
// those that report a failure; a changed book may well be refused something, so it counts just for
// book 0 and for the making of the model.
struct Answers {
    std::string all = {}, refused = {};
};

// Calls the server's own function in this process, with no connection between. A request with a
// body is a POST, one without is a GET. The token has to be the one that window_of puts into the
// window.
void ask(std::shared_ptr<BookContext> const& window, std::string const& path, std::string_view query, std::optional<Json> body, Answers& answers)
{
    auto const reply = answer_api_request({ .is_post = body.has_value(),
        .path = path,
        .query = gui::server::parse_query(query),
        .token = "token",
        .context = window,
        .body = body.value_or(Json()) });
    answers.all += reply.body;
    // A failure can also come with status 200 and be told in the body alone.
    if (reply.status != 200 || reply.body.contains("\"ok\":false") || reply.body.contains("\"why\":"))
        answers.refused += " " + path + ": " + reply.body.substr(0, 500);
}

// The book's folder has to exist already, as canonical throws otherwise.
std::shared_ptr<BookContext> window_of(fs::path const& book)
{
    auto window = std::make_shared<BookContext>();
    window->folder = fs::canonical(book);
    window->window_token = "token";
    return window;
}

// No carried face has this name: if it is on the pages, it came from the book.
std::string renamed(std::string font)
{
    // The letters "EB G" at two bytes each, as fonts store such names. The length is given because
    // the text would otherwise end at its first zero byte.
    constexpr std::string_view name("\0E\0B\0 \0G", 8);
    // at + 1 is the E, so "EB G" turns into "XB G", the name that book.toml asks for. One byte
    // takes the place of another, so the offsets within the font stay right.
    for (auto at = font.find(name); at != font.npos; at = font.find(name, at + 1))
        font[at + 1] = 'X';
    return font;
}

// The book as it was before anybody touched it.
void write_book(fs::path const& book)
{
    std::string chapter = "# The Storm\n\nIt was late.\n\n";
    // These paths, like those of the fonts below, are relative to the source folder, which main
    // makes the current one.
    for (auto const* name : { "opaque.png", "photo.jpg", "moving.gif", "photo.webp", "palette.png" }) {
        fs::create_directories(book / "figures");
        fs::copy_file(fs::path("tests/data/pictures") / name, book / "figures" / name);
        chapter += "![A picture](../figures/" + std::string(name) + ")\n\n";
    }
    put(book / "figures/map.svg", drawing_with_text());
    auto const drawing = drawing::read(std::make_shared<std::string const>(drawing_with_text())).value();
    put(book / "figures/plan.pdf", drawing::to_pdf(*drawing, drawing::size(*drawing)).value());
    put(book / "manuscript/01-storm.md", chapter + "![A map](../figures/map.svg)\n\n![A plan](../figures/plan.pdf)\n");
    put(book / "manuscript/02-copy.docx", word::document(word::heading("The Calm") + word::line("It was early.") + word::line("Nobody slept.")));
    put(book / "manuscript/03-end.md", "# The End\n\nAll went home.\n");
    put(book / "book.toml", R"([book]
title = "Road"
author = "Ann"

[theme.fonts.body]
typst = ["XB Garamond"]
embed = { regular = "fonts/EBGaramond-Regular.otf" }

[theme.fonts.display]
typst = ["Baskervville"]
embed = { regular = "fonts/Baskervville-Regular.ttf" }
)");
    for (auto const* font : { "eb-garamond/EBGaramond-Regular.otf", "eb-garamond/EBGaramond-Italic.otf", "baskervville/Baskervville-Regular.ttf" })
        put(book / "fonts" / fs::path(font).filename(), renamed(files::read(fs::path("data/fonts") / font).value()));

    auto const window = window_of(book);
    Answers answers;
    // The order counts: the review folder that is read next has to be there, and the loop brings
    // in just the first copy that it finds.
    ask(window, "/api/history/start", "", Json::object(), answers);
    ask(window, "/api/review/start", "", Json { { "pass", "copyedit" } }, answers);
    for (auto const& copy : fs::directory_iterator(book / "review")) {
        auto const data = encode_base64(files::read(copy.path()).value());
        ask(window, "/api/review/bring-in", "", Json { { "name", copy.path().filename().string() }, { "data", data }, { "pass", "copyedit" } }, answers);
        break;
    }
    // Packs the history so far. The version saved afterwards comes on top of the pack, so a trial
    // can hit packed objects as well as newer ones.
    if (std::system(("cd '" + book.string() + "' && git repack -adq").c_str()) != 0)
        answers.refused += " git repack";
    // Without a change in a chapter the next save would have nothing new to record.
    put(book / "manuscript/03-end.md", "# The End\n\nAll went home again.\n");
    ask(window, "/api/save", "", Json { { "message", "More" } }, answers);
    // Gives the model a build folder, which is one of the places that any_file picks from.
    ask(window, "/api/build", "", Json { { "formats", { "epub", "pdf" } } }, answers);
    if (!answers.refused.empty())
        std::cout << "The book can't be made:" << answers.refused << std::endl;
}

// ---- Harm ----

class Harm {
public:
    // The seed is the number of the book. Since the model is the same for the whole run, the seed
    // alone settles what is changed. Each draw moves the generator on, so adding, dropping or
    // reordering a draw gives the numbers other books than before.
    Harm(fs::path book, fs::path outside, unsigned seed)
        : book_(std::move(book))
        , outside_(std::move(outside))
        , random_(seed)
    {
    }

    // What was changed, in order. It is printed before the book is opened, so that it is known
    // even if the program dies on it.
    std::string done;

    void do_some()
    {
        // One to three changes. Each round picks its file from the book as the rounds before have
        // left it, so changes can build on one another. Changed bytes have two chances in six, the
        // other kinds one each.
        for (auto count = 1 + below(3); count > 0; --count) {
            auto const file = any_file();
            switch (below(6)) {
            case 0:
            case 1:
                change_bytes(file);
                break;
            case 2:
                change_size(file);
                break;
            case 3:
                make_link(below(2) ? file : file.parent_path());
                break;
            case 4:
                change_name_in(file);
                break;
            default:
                swap_with_other(file);
            }
        }
    }

private:
    // end must not be 0. Callers draw from fixed lists or check first that there is something to
    // draw from.
    std::size_t below(std::size_t end) { return random_() % end; } // the same everywhere, unlike a distribution's

    // Each kind of file as often as the others, however many there are of it. An earlier change may have made a link of a folder:
    // nobody follows it, or the trial would harm this machine.
    fs::path any_file()
    {
        // A place is drawn first and a file in it after that, so a folder with few files isn't
        // crowded out by a full one. .git stands here twice and so comes up twice as often as
        // another place.
        constexpr char const* places[] = { ".git", ".git", "figures", "fonts", "manuscript", "passes", "review", "build", "." };
        std::vector<fs::path> found;
        while (found.empty()) {
            // Adding an empty name, tidying up and taking the parent leaves the bare name of the
            // folder, also for ".". With a "/." at its end, is_symlink would look through a link
            // instead of at it.
            auto const place = (book_ / places[below(std::size(places))] / "").lexically_normal().parent_path();
            if (fs::is_symlink(place))
                continue;
            // A place may be missing by now. The error ends its loop, nothing is found there, and
            // another place is drawn.
            std::error_code gone;
            for (fs::recursive_directory_iterator entry(place, gone), end; !gone && entry != end; entry.increment(gone))
                if (entry->is_regular_file(gone) && !entry->is_symlink() && !entry->path().string().contains("/hooks/"))
                    found.push_back(entry->path());
        }
        // Folders are listed in no fixed order. Unsorted, the same number could pick another file
        // next time.
        std::ranges::sort(found);
        return found[below(found.size())];
    }

    void note(std::string_view what, fs::path const& file) { done += " " + std::string(what) + " " + file.lexically_relative(book_).string(); }

    void change_bytes(fs::path const& file)
    {
        note("bytes", file);
        auto bytes = files::read(file).value_or("");
        for (auto count = 1 + below(8); count > 0 && !bytes.empty(); --count) {
            // One time in two the spot comes from the first 200 bytes, where many formats keep
            // their header; in a big file a spot drawn from the whole would seldom fall there.
            auto const at = below(below(2) ? bytes.size() : std::min<std::size_t>(bytes.size(), 200));
            auto const byte = static_cast<char>(below(4) ? below(256) : 255);
            // 1, 2 or 4 bytes go out and, by a draw of its own, 1, 2 or 4 come in. If 4 go and 1
            // comes, all that follows moves up by three bytes, which upsets stored offsets and
            // lengths.
            bytes.replace(at, std::min(std::size_t { 1 } << below(3), bytes.size() - at), std::size_t { 1 } << below(3), byte);
        }
        // Git keeps its objects read-only. Without this the stream in put would fail to open and
        // quietly write nothing.
        fs::permissions(file, fs::perms::owner_all);
        put(file, bytes);
    }

    void change_size(fs::path const& file)
    {
        // From nothing at all to 800 GB. What is added reads as zeros and, where the file system
        // allows holes, takes up hardly any room.
        std::uint64_t const sizes[] = { 0, 1, fs::file_size(file) / 2, fs::file_size(file) + 100'000, 900'000'000, 3'000'000'000, 800'000'000'000 };
        note("size", file);
        std::error_code no_room;
        fs::permissions(file, fs::perms::owner_all);
        // If the disk refuses such a size, the file stays as it is and the trial goes on.
        fs::resize_file(file, sizes[below(std::size(sizes))], no_room);
    }

    void make_link(fs::path const& name)
    {
        fs::path const targets[] = { outside_, outside_ / "key.txt", outside_ / "picture.svg", "/", "/dev/zero", ".", "..", "nowhere", any_file() };
        // The parent of a file such as book.toml is the book itself. Replacing that would leave
        // nothing to open.
        if (name == book_)
            return;
        auto const target = targets[below(std::size(targets))];
        note("link to " + target.string(), name);
        fs::remove_all(name);
        // One time in ten a named pipe stands there instead: whoever opens it to read waits until
        // somebody writes.
        if (below(10) == 0)
            mkfifo(name.c_str(), 0600);
        else
            fs::create_symlink(target, name);
    }

    // In a record or a setting, some text in quotes, or a word of git's, becomes a path.
    void change_name_in(fs::path const& file)
    {
        auto text = files::read(file).value_or("");
        std::string const names[] = { "../outside/key.txt", (outside_ / "key.txt").string(), "book.toml", "/", "..", "../..", std::string(300, 'x'), "/dev/zero" };
        auto const name = names[below(std::size(names))];
        note("name " + name.substr(0, 40), file);
        std::vector<std::pair<std::size_t, std::size_t>> texts;
        // Quotes are paired in the order in which they come, with no regard for escapes. The
        // search ends at a quote without a partner or after 1,000 texts.
        for (auto from = text.find('"'); from != text.npos && texts.size() < 1'000;) {
            auto const to = text.find('"', from + 1);
            if (to == text.npos)
                break;
            texts.emplace_back(from + 1, to - from - 1);
            from = text.find('"', to + 1);
        }
        // A file without quoted text, such as git's HEAD, is replaced as a whole. A "gitdir:" line
        // is how a .git file sends git to another folder.
        if (texts.empty())
            text = below(2) ? "gitdir: " + name + "\n" : name;
        else
            text.replace(texts[below(texts.size())].first, 0, name);
        fs::permissions(file, fs::perms::owner_all);
        put(file, text);
    }

    // Contents change places while the names stay, so a picture may turn up under the name of a
    // chapter. If both are the same file, the second rename fails and the third puts it back.
    void swap_with_other(fs::path const& file)
    {
        auto const other = any_file();
        note("swap " + other.lexically_relative(book_).string(), file);
        std::error_code gone;
        fs::rename(file, file.string() + ".x", gone);
        fs::rename(other, file, gone);
        fs::rename(file.string() + ".x", other, gone);
    }

    fs::path book_, outside_;
    std::mt19937 random_;
};

// ---- One trial ----

std::string state_of(fs::path const& folder)
{
    // Holds paths, contents and stamps in one text, so that comparing it before and after shows a
    // file that was added, removed or altered.
    std::string all;
    for (auto const& entry : fs::recursive_directory_iterator(folder))
        all += entry.path().string() + "\n" + files::read(entry.path()).value_or("(folder)") + std::to_string(files::stamp(entry.path())) + "\n";
    return all;
}

// Lets git print all objects that it stores, also those that no branch reaches, and searches them
// unpacked; a search of the files in .git would miss compressed text. If .git is missing or a
// link, or git can't read it, the answer is no. The result is grep's, the last command in the
// line, where 0 means found.
bool any_version_holds_the_secret(fs::path const& book)
{
    auto const line = "cd '" + book.string() + "' && [ -d .git -a ! -L .git ] && GIT_DIR=.git timeout 10 git -c core.worktree= cat-file --batch --batch-all-objects 2>/dev/null </dev/null | grep -qa '"
        + std::string(secret) + "'";
    return std::system(line.c_str()) == 0;
}

// For book 0 alone: there every request has to succeed, and both fonts that the book brings have
// to be in the PDF.
void check_untouched(fs::path const& book, Answers const& answers)
{
    auto wrong = answers.refused;
    std::string printed;
    for (auto const& file : fs::directory_iterator(book / "build"))
        if (file.path().extension() == ".pdf")
            printed = files::read(file.path()).value();
    // renamed() changes the spelling with a space, so this one without a space is still the name
    // to look for.
    for (auto const* font : { "EBGaramond-Regular", "Baskervville-Regular" })
        if (!printed.contains(font))
            wrong += " " + std::string(font) + " is not on the pages";
    if (!wrong.empty())
        std::cout << "WRONG 0:" << wrong << std::endl;
}

// Makes a fresh copy of the model, harms it, sends it the usual requests and then looks for traces
// outside, in the answers and in the history. It reports by printed lines alone: run_all reads
// those that start with begin, WRONG and end, so their form has to stay in step with it.
void try_book(fs::path const& scratch, fs::path const& model, unsigned number)
{
    auto const book = scratch / "road", outside = scratch / "outside";
    fs::remove_all(scratch);
    fs::create_directories(scratch);
    // Links have to stay links; followed, they would be copied as what they point to.
    fs::copy(model, book, fs::copy_options::recursive | fs::copy_options::copy_symlinks);
    put(outside / "key.txt", secret);
    put(outside / "picture.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="9" height="9"><text>)" + std::string(secret) + "</text></svg>");

    Harm harm(book, outside, number);
    if (number != 0)
        harm.do_some();
    // Comes before the first request and is flushed by endl, so run_all knows the number even if
    // the book brings this process down.
    std::cout << "begin " << number << harm.done << std::endl;
    auto const before = state_of(outside); // harm may have gone through a link of its own

    auto const window = window_of(book);
    Answers answers;
    ask(window, "/api/state", "", {}, answers);
    ask(window, "/api/preview", "device=print&alone=1", {}, answers);
    ask(window, "/api/preview", "device=epub", {}, answers);
    ask(window, "/api/history", "", {}, answers);
    ask(window, "/api/review/catch-up", "", Json::object(), answers);
    ask(window, "/api/suggestions", "", {}, answers);
    ask(window, "/api/save", "", Json { { "message", "Mine" } }, answers);
    ask(window, "/api/version", "rev=HEAD", {}, answers);
    ask(window, "/api/build", "", Json { { "formats", { "epub", "pdf", "html" } } }, answers);
    gui::server::close_book_context(*window);
    if (number == 0)
        check_untouched(book, answers);

    if (state_of(outside) != before)
        std::cout << "WRONG " << number << ": something outside was written to" << std::endl;
    if (answers.all.contains(secret))
        std::cout << "WRONG " << number << ": an answer holds what was read outside" << std::endl;
    if (any_version_holds_the_secret(book))
        std::cout << "WRONG " << number << ": a version holds what was read outside" << std::endl;
    std::cout << "end " << number << std::endl;
}

// ---- All of them, in processes of their own ----

double seconds_used_by(pid_t process)
{
    // Fields 14 and 15 are the time spent in the program and in the system, counted in ticks: at
    // 100 ticks a second, 250 of them are 2.5 seconds. The 13 words before are skipped one by one,
    // which relies on a program name without spaces. Child processes aren't counted here.
    std::ifstream stat("/proc/" + std::to_string(process) + "/stat");
    std::string word;
    for (int field = 1; field < 14; ++field)
        stat >> word;
    double in_program = 0, in_system = 0;
    stat >> in_program >> in_system;
    return (in_program + in_system) / static_cast<double>(sysconf(_SC_CLK_TCK));
}

std::uint64_t peak_of(pid_t process)
{
    // The kernel gives this peak in units of 1024 bytes. stoull skips the blanks before the number
    // and stops at the unit behind it. A process that is gone has no such line and gives 0.
    std::ifstream status("/proc/" + std::to_string(process) + "/status");
    for (std::string line; std::getline(status, line);)
        if (line.starts_with("VmHWM:"))
            return std::stoull(line.substr(6)) * 1024;
    return 0;
}

// The receiver has to close output, the reading end of the pipe, and wait for the process.
struct Runner {
    pid_t process;
    int output;
};

Runner start_runner(fs::path const& scratch, fs::path const& model, unsigned first, unsigned end)
{
    int ends[2];
    if (pipe(ends) != 0)
        std::abort();
    auto const process = fork();
    if (process == 0) {
        dup2(ends[1], STDOUT_FILENO);
        close(ends[0]);
        close(ends[1]);
        // A group of its own lets run_all stop the runner together with programs that it has
        // started, such as git.
        setpgid(0, 0);
        apart::start(drawing::list_usual_faces);
        for (auto number = first; number < end; ++number)
            try_book(scratch / "trial", model, number);
        // Leaves without running destructors: the scratch folder belongs to the parent, which
        // still needs it.
        std::_Exit(0);
    }
    // As long as the parent held this end open too, its read would not notice that the runner is
    // gone.
    close(ends[1]);
    return { process, ends[0] };
}

int run_all(unsigned first, unsigned count)
{
    auto const scratch = scratch_folder("trial", std::to_string(first)).value();
    auto const model = scratch.path() / "model";
    // The model is written in a process of its own, so nothing that this leaves in memory is
    // passed on to the runners. It has to be finished before the first of them copies it.
    if (auto const writer = fork(); writer == 0) {
        write_book(model);
        std::_Exit(0);
    } else {
        waitpid(writer, nullptr, 0);
    }

    int wrong = 0;
    // next moves on with each "begin" line. If a runner dies on book 57, next is 58 by then, and a
    // new runner goes on from there.
    for (auto next = first; next < first + count;) {
        // Each starts anew after a while: memory that a library keeps would count for the wrong book.
        auto const end = std::min(next + 40, first + count);
        auto const [process, output] = start_runner(scratch.path(), model, next, end);
        auto since = std::chrono::steady_clock::now();
        // Processor time that the runner had used when the current book began; one runner takes up
        // to 40 books, so its total says little about a single one.
        double used_before = 0;
        std::string line, last;
        std::uint64_t worst = 0;
        auto const elapsed = [&] { return std::chrono::duration<double>(std::chrono::steady_clock::now() - since).count(); };
        // Adds the latest "begin" line, which holds the number and the changes that led to the
        // trouble.
        auto const complain = [&](std::string const& what) {
            ++wrong;
            std::cout << what << ": " << last << std::endl;
        };
        for (bool is_over = false; !is_over;) {
            // select alters both the set and the time, so they are made anew for each round. It
            // wakes after a second of silence, so that the limits are checked even if the runner
            // prints nothing.
            fd_set ready;
            FD_ZERO(&ready);
            FD_SET(output, &ready);
            timeval second { 1, 0 };
            char byte;
            if (select(output + 1, &ready, nullptr, nullptr, &second) == 0) {
                // On a busy machine it may only have waited for its turn.
                if (elapsed() < 6 * most_seconds || (elapsed() < 60 * most_seconds && seconds_used_by(process) - used_before < 6 * most_seconds))
                    continue;
                complain("HANGS");
                kill(-process, SIGKILL);
                is_over = true;
            } else if (read(output, &byte, 1) != 1) {
                is_over = true;
            } else if (byte != '\n') {
                line += byte;
            } else {
                if (line.starts_with("begin")) {
                    last = line;
                    std::cout << line << std::endl;
                    since = std::chrono::steady_clock::now();
                    used_before = seconds_used_by(process);
                    next = static_cast<unsigned>(std::stoul(line.substr(6))) + 1;
                } else if (line.starts_with("WRONG")) {
                    complain(line);
                } else if (line.starts_with("end")) {
                    // Both clocks have to agree: 25 seconds with 3 on the processor point to a
                    // busy machine, 25 with 15 to a slow book.
                    if (elapsed() > most_seconds && seconds_used_by(process) - used_before > most_seconds / 2)
                        complain("SLOW " + std::to_string(elapsed()) + " s, of the processor's " + std::to_string(seconds_used_by(process) - used_before));
                    // The peak of a process doesn't fall again. Without worst, one big book would
                    // be blamed on all those after it in the same runner; now just a new height is
                    // reported.
                    if (auto const peak = peak_of(process); peak > most_bytes && peak > worst) {
                        worst = peak;
                        complain("MEMORY " + std::to_string(peak));
                    }
                }
                line.clear();
            }
        }
        int status = 0;
        waitpid(process, &status, 0);
        close(output);
        // The runner ended before it named a book. The number is skipped, or the loop would start
        // the same one for ever.
        if (last.empty()) {
            complain("NOT BEGUN " + std::to_string(next++));
            continue;
        }
        // This is the raw status from waitpid: a signal shows as its number, perhaps with 128
        // added for a core dump, and an exit code as 256 times itself.
        if (status != 0)
            complain("DIED " + std::to_string(status));
    }
    std::cout << count << " books, " << wrong << " wrong" << std::endl;
    return wrong != 0;
}

}
}

int main(int argument_count, char** arguments)
{
    // Lets the program be started from anywhere, though the model is put together from relative
    // paths.
    std::filesystem::current_path(FOLVANE_SOURCE_FOLDER);
    // Without arguments, books 0 to 1,999 are tried. "57 1" tries book 57 alone. stoul throws on
    // an argument that doesn't begin with a number.
    auto const number = [&](int at, unsigned usual) { return argument_count > at ? static_cast<unsigned>(std::stoul(arguments[at])) : usual; };
    return folvane::run_all(number(1, 0), number(2, 2'000));
}
