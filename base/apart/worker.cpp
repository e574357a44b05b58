/*
 * Does one order after another for the program, while a second thread watches time and memory. The
 * worker reads an order, sets its limits, puts its number into under_way and does the work.
 * Whichever thread first sets under_way back to 0 is the one to write the answer, so two answers
 * can't mix on the line. When the watch is first, it sends the reason and ends the process.
 */
#include "base/apart/worker.hpp"

#include <atomic>
#include <chrono>
#include <ctime>
#include <fstream>
#include <sys/resource.h>
#include <thread>
#include <unistd.h>

namespace folvane::apart {

namespace {

std::atomic<unsigned> under_way = 0; // the number of the work that this process does, or 0
std::atomic<std::uint64_t> most_bytes = 0; // for this work
std::atomic<double> most_seconds = 0;
bool serves = false;

double seconds_used()
{
    timespec used;
    ::clock_gettime(CLOCK_PROCESS_CPUTIME_ID, &used);
    return static_cast<double>(used.tv_sec) + static_cast<double>(used.tv_nsec) / 1e9;
}

std::uint64_t bytes_used()
{
    std::uint64_t whole = 0, resident = 0;
    std::ifstream("/proc/self/statm") >> whole >> resident;
    return resident * static_cast<std::uint64_t>(::sysconf(_SC_PAGESIZE));
}

// The system's own limits would count what a sanitizer only reserves, and know no single piece of work.
void keep_watch(Channel const& line)
{
    auto const memory_before = bytes_used();
    for (;;) {
        under_way.wait(0);
        auto const work = under_way.load();
        auto const start = seconds_used();
        // The number differs from one piece of work to the next. If 1 ends and 2 begins during a
        // sleep, the watch leaves this loop and takes a new starting time.
        while (work != 0 && under_way == work) {
            std::this_thread::sleep_for(std::chrono::milliseconds(10));
            auto const ending = seconds_used() - start > most_seconds ? Ending::TookTooLong
                : bytes_used() > memory_before + most_bytes           ? Ending::TookTooMuchMemory
                                                                      : Ending::Found;
            if (ending == Ending::Found)
                continue;
            auto watched = work;
            if (!under_way.compare_exchange_strong(watched, 0))
                break; // its answer is on its way
            line.send(bytes_of(ending));
            ::_exit(1);
        }
    }
}

bool send_error(Channel const& line, Error const& error)
{
    auto const is_our_code = error.code.category() == std::generic_category();
    auto is_sent = line.send(bytes_of(is_our_code ? error.code.value() : 0)) && line.send(error.message) && line.send(bytes_of(error.causes.size()));
    for (auto const& cause : error.causes)
        is_sent = is_sent && line.send(cause);
    return is_sent;
}

bool answer(Channel const& line, unsigned number)
{
    auto const head = line.receive();
    if (!head)
        return false;
    auto const order = value_of<Order>(*head);
    Given given;
    while (given.size() < order.pieces) {
        auto piece = line.receive();
        if (!piece)
            return false;
        given.push_back(*std::move(piece));
    }

    // The limits must be in place before under_way is set, as the watch compares with them once it
    // sees the number.
    most_bytes = order.most_bytes;
    most_seconds = order.most_seconds;
    under_way = number;
    under_way.notify_one();
    // The pointer holds here because a forked process has the program's code at the same
    // addresses. A function from a library loaded after start would be missing.
    auto found = order.work(given);
    if (under_way.exchange(0) == 0) // the watch has answered, and ends this process
        for (;;)
            ::pause();
    if (!found)
        return line.send(bytes_of(Ending::Failed)) && send_error(line, found.error());
    return line.send(bytes_of(Ending::Found)) && line.send(found->text)
        && line.send({ reinterpret_cast<char const*>(found->samples.data()), found->samples.size() });
}

}

bool is_worker() { return serves; }

void serve(Channel line)
{
    serves = true;
    rlimit const none { 0, 0 };
    ::setrlimit(RLIMIT_CORE, &none); // a picture leaves no gigabyte behind
    // The thread keeps a reference to line. That is valid because this function doesn't return:
    // the process ends while line still exists.
    std::thread([&line] { keep_watch(line); }).detach();
    for (unsigned number = 1; answer(line, number); ++number) { }
    ::_exit(0);
}

}
