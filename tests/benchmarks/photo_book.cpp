// What a book of photographs takes: time, memory, and the weight of what comes out. Memory counts the processes beside the
// program too, and "stays" is what all still hold when the job has ended. Each row is a program of its own.
//   benchmark_photo_book FOLDER [PHOTOGRAPHS [MEGAPIXELS]]     makes the memoir in the folder if it isn't there; 150 of 12 to 24
// Wanted with 150 of them: Print Cost 500 MB; the check 3 s and 500 MB; the print file 1 GB; the second ebook a few seconds.
#include "tests/photo_book.hpp"
#include "base/apart.hpp"
#include "base/drawing.hpp"
#include "base/faults.hpp"
#include "base/number.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/render/docx.hpp"

#include <atomic>
#include <chrono>
#include <cstdio>
#include <fstream>
#include <iostream>
#include <nlohmann/json.hpp>
#include <sys/wait.h>
#include <thread>
#include <unistd.h>

namespace {

using namespace folvane;
using Path = std::filesystem::path;
using Clock = std::chrono::steady_clock;

// ---- The jobs, as the window asks for them ----

using Window = std::shared_ptr<gui::server::BookContext>;

// Runs a fixed list of jobs on a book of photographs and prints the time, memory and size of the
// result for each. The main function makes the book if needed, then starts one child process per
// row and waits for it. In the child, one thread samples memory while the job runs in the
// background. The rows share the folder, so what a job leaves there is met by the later ones, and
// their order matters.
std::string ask(Window const& window, std::string const& path, std::string_view query = "", std::optional<Json> body = {})
{
    auto const reply = gui::server::answer_api_request(
        { .is_post = body.has_value(), .path = path, .query = gui::server::parse_query(query), .token = "", .context = window, .body = body.value_or(Json {}) });
    if (reply.status != 200)
        std::cerr << path << ": " << reply.body << '\n';
    return reply.body;
}

void mend_a_comma(Path const& book)
{
    // The chapter must be there already. It grows by a line with each call, so the next job meets
    // a text that has changed.
    auto const chapter = book / "manuscript/100.md";
    files::write(chapter, files::read(chapter).value() + "One more line.\n\n").value();
}

std::uint64_t print_cost(Window const& window)
{
    // The first request and the later ones are the same, and anything but true under "working"
    // ends the wait. The pause makes the measured time up to 100 ms longer than the work. There is
    // no file to weigh, hence the 0.
    while (parse_json(ask(window, "/api/cost")).value()["working"] == true)
        std::this_thread::sleep_for(std::chrono::milliseconds(100));
    return 0;
}

std::uint64_t book_check(Window const& window) { return ask(window, "/api/check"), 0; }

std::uint64_t built(Window const& window, std::string const& format)
{
    ask(window, "/api/build", "", Json { { "formats", { format } } });
    // A file that wasn't made counts as 0 bytes, so the table still goes on.
    return files::size(window->folder / "build" / ("the-house-by-the-river." + format)).value_or(0);
}

std::uint64_t print_file(Window const& window) { return built(window, "pdf"); }
std::uint64_t ebook(Window const& window) { return built(window, "epub"); }

std::uint64_t print_file_in_black(Window const& window)
{
    auto const book_file = window->folder / "book.toml";
    auto const as_it_was = files::read(book_file).value();
    // TOML allows a table to be defined only once, so this relies on a book file without that
    // section. The old text is put back afterwards, or the rows that follow would print in black
    // too.
    files::write(book_file, as_it_was + "\n[theme.page]\nink = \"black\"\n").value();
    auto const size = print_file(window);
    files::write(book_file, as_it_was).value();
    return size;
}

std::uint64_t ebook_after_a_comma(Window const& window)
{
    mend_a_comma(window->folder);
    return ebook(window);
}

std::uint64_t editors_copy(Window const& window)
{
    auto const project = project::open(window->folder).value();
    auto const copy = render::docx::write_pass_docx(project::read_manuscript(project).value(), "build/copy.docx", project.root, {}).value();
    return files::size(project.root / copy).value();
}

std::uint64_t printed_preview(Window const& window)
{
    mend_a_comma(window->folder);
    return ask(window, "/api/preview", "device=print&source=manuscript%2F100.md").size();
}

struct Row {
    std::string_view name;
    std::uint64_t (*work)(Window const& window); // gives the bytes of what it made
};
// The second row does the same work as the first, but in a new process: it can only gain from what
// the first left on disk.
constexpr Row rows[] = {
    { "the first check", book_check },
    { "the check after a new start", book_check },
    { "Print Cost", print_cost },
    { "the print file", print_file },
    { "the print file in black ink", print_file_in_black },
    { "the ebook", ebook },
    { "the ebook after one comma", ebook_after_a_comma },
    { "the editor's copy", editors_copy },
    { "the printed preview after a pause", printed_preview },
};

// ---- Memory ----

// What a process alone holds, without what it shares with the one that it was copied from.
std::uint64_t bytes_of_process(std::string const& process)
{
    // The file counts in pages. With 5000 resident, 2000 of them shared, and pages of 4096 bytes,
    // the result is 12,288,000. If the process has ended meanwhile, nothing is read and the zeros
    // give 0.
    std::uint64_t whole = 0, resident = 0, shared = 0;
    std::ifstream("/proc/" + process + "/statm") >> whole >> resident >> shared;
    return (resident - shared) * static_cast<std::uint64_t>(sysconf(_SC_PAGESIZE));
}

std::uint64_t bytes_of_family(std::string const& process)
{
    auto bytes = bytes_of_process(process);
    // Lists the children of the process's main thread, with spaces between; each is then asked for
    // its own children in turn.
    std::ifstream children("/proc/" + process + "/task/" + process + "/children");
    for (std::string child; children >> child;)
        bytes += bytes_of_family(child);
    return bytes;
}

void measure(Row const& row, Path const& folder)
{
    apart::start(drawing::list_usual_faces);
    auto const self = std::to_string(getpid());
    std::atomic<std::uint64_t> most = 0;
    // Looks every 20 ms, so a shorter peak can be missed. Only this thread writes the highest
    // value, so a plain load and store are enough. The thread is told to stop and joined when the
    // function ends.
    std::jthread const watch([&](std::stop_token const& stop) {
        for (; !stop.stop_requested(); std::this_thread::sleep_for(std::chrono::milliseconds(20)))
            most = std::max(most.load(), bytes_of_family(self));
    });

    auto const window = std::make_shared<gui::server::BookContext>();
    window->folder = files::canonicalize(folder).value();
    std::uint64_t weight = 0;
    double seconds = 0;
    // The job writes to local variables by reference, so the function must not read them or return
    // before the wait below is over.
    in_background(std::string(row.name), [&] { // as the program answers its page
        auto const start = Clock::now();
        weight = row.work(window);
        seconds = std::chrono::duration<double>(Clock::now() - start).count();
    });
    while (jobs_in_background() > 0)
        std::this_thread::sleep_for(std::chrono::milliseconds(10));
    // The window still exists here, so what its context keeps is part of the memory that stays.
    std::printf("%-36s %7.1f s %7.0f MB %7.0f MB %8.1f MB\n", std::string(row.name).c_str(), seconds, static_cast<double>(most) / 1e6,
        static_cast<double>(bytes_of_family(self)) / 1e6, static_cast<double>(weight) / 1e6);
    // The child leaves through _Exit, which doesn't write out what is still buffered; without this
    // the row would be lost.
    std::fflush(stdout);
}

void in_a_program_of_its_own(auto const& work)
{
    auto const process = fork();
    if (process == 0) {
        work();
        // Ends the child without running the exit handlers and static destructors that it copied
        // from its parent.
        std::_Exit(0);
    }
    waitpid(process, nullptr, 0);
}

}

int main(int count, char** arguments)
{
    if (count < 2) {
        std::cerr << "usage: benchmark_photo_book FOLDER [PHOTOGRAPHS [MEGAPIXELS]]\n";
        return 2;
    }
    Path const folder = arguments[1];
    photo_book::Size size;
    if (count > 2)
        size.photographs = static_cast<unsigned>(read_unsigned(arguments[2]).value_or(size.photographs));
    // One number sets both limits, so all photographs get the same size. A number that can't be
    // read leaves the most as it was and raises the least to it.
    if (count > 3)
        size.least_megapixels = size.most_megapixels = read_decimal(arguments[3]).value_or(size.most_megapixels);

    // A book that is already there is used as it is, whatever the other arguments say. Making it
    // in a child keeps that memory out of this process, from which the rows are copied.
    if (!std::filesystem::exists(folder / "book.toml"))
        in_a_program_of_its_own([&] { photo_book::write(folder, size); });
    std::printf("%-36s %9s %10s %10s %11s\n", "", "time", "most", "stays", "made");
    // Must come before the next fork: a heading still in the buffer would be copied into each
    // child and printed again with its row.
    std::fflush(stdout);
    for (auto const& row : rows)
        in_a_program_of_its_own([&] { measure(row, folder); });
}
