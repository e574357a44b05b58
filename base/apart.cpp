/*
 * Runs work in forked processes and brings back what it gave. The process that start forks stays
 * behind as the maker and forks a worker for each socket handed to it. The run function takes a
 * worker from the shared workers, sends it the order and the pieces, waits for the answer and
 * gives the worker back. One that answered with a result or an ordinary error is used again. One
 * that died or went over a limit is dropped, and unless a second try with more memory helps, its
 * file is remembered in refused.
 */
#include "base/apart.hpp"

#include "base/apart/channel.hpp"
#include "base/apart/worker.hpp"
#include "base/hash.hpp"

#include <algorithm>
#include <condition_variable>
#include <csignal>
#include <fcntl.h>
#include <map>
#include <mutex>
#include <thread>
#include <unistd.h>

namespace folvane::apart {

namespace {

// Makes the workers. A program with threads can't be copied: another thread may hold a lock at that moment, and the copy
// would wait for it for ever. This one was copied before there were any.
[[noreturn]] void make_workers(Channel const& requests, void (*make_ready)())
{
    ::setsid(); // Ctrl+C in a terminal is for the program
    std::signal(SIGCHLD, SIG_IGN); // nobody asks how they ended
    if (int const nowhere = ::open("/dev/null", O_RDWR); nowhere >= 0) {
        ::dup2(nowhere, STDIN_FILENO);
        ::dup2(nowhere, STDOUT_FILENO);
    }
    // This comes before the first fork, so every worker starts with a copy of what it prepared. It
    // must leave no thread running, as fork copies the calling thread alone.
    if (make_ready)
        make_ready();
    for (;;) {
        Channel line(take_over(requests));
        if (line.socket() < 0)
            ::_exit(0);
        // The maker's own copy of line closes at the end of each round. The worker is then the
        // last to hold that end, and the program notices when it is gone.
        if (::fork() == 0) {
            ::close(requests.socket());
            serve(std::move(line));
        }
    }
}

enum class Memory {
    Usual,
    Much // for one at a time
};

struct Workers {
    explicit Workers(Channel requests_to)
        : requests(std::move(requests_to))
    {
    }

    Channel requests;
    std::mutex mutex; // of everything below
    std::condition_variable one_is_free;
    std::vector<Channel> idle = {};
    unsigned busy = 0;
    bool one_has_much_memory = false;
    std::map<Hash128, std::error_code> refused = {}; // files that ended a worker: none is tried twice
};
Workers* workers = nullptr; // made once, before there are threads; never taken down, as work may be under way at the end

// An idle one may be gone: a system that is short of memory ends whom it likes.
std::optional<Channel> new_worker()
{
    // The program's copy of theirs closes on return, after the maker has been sent one of its own.
    // Were it kept, reading from ours would go on waiting for a worker that has died.
    auto line = make_channel();
    return line && hand_over(workers->requests, line->theirs.socket()) ? std::optional(std::move(line->ours)) : std::nullopt;
}

// Counts the caller as busy before looking for a worker. So even an empty result must be followed
// by give_back, or the place is lost and later callers wait for it.
std::optional<Channel> take_worker(Memory memory)
{
    // The system may answer 0 when it doesn't know. At least 2 lets ordinary work go on beside one
    // that needs much memory.
    auto const most = std::max(std::thread::hardware_concurrency(), 2u);
    std::unique_lock lock(workers->mutex);
    workers->one_is_free.wait(lock, [&] { return workers->busy < most && !(memory == Memory::Much && workers->one_has_much_memory); });
    ++workers->busy;
    workers->one_has_much_memory |= memory == Memory::Much;
    if (!workers->idle.empty()) {
        auto line = std::move(workers->idle.back());
        workers->idle.pop_back();
        return line;
    }
    return new_worker();
}

void give_back(std::optional<Channel> worker, Memory memory)
{
    std::scoped_lock const lock(workers->mutex);
    --workers->busy;
    if (memory == Memory::Much)
        workers->one_has_much_memory = false;
    if (worker)
        workers->idle.push_back(*std::move(worker));
    // Those who wait have different conditions. A single wake-up could go to one that needs much
    // memory and must wait on, while another could have begun.
    workers->one_is_free.notify_all();
}

bool send_order(Channel const& line, Order const& order, std::vector<std::string_view> const& given)
{
    return line.send(bytes_of(order)) && std::ranges::all_of(given, [&](std::string_view piece) { return line.send(piece); });
}

std::optional<Error> receive_error(Channel const& line)
{
    auto const code = line.receive(), message = line.receive(), count = line.receive();
    if (!code || !message || !count)
        return std::nullopt;
    Error error { .message = *message };
    if (auto const value = value_of<int>(*code))
        error.code = std::error_code(value, std::generic_category());
    for (auto left = value_of<std::size_t>(*count); left > 0; --left) {
        auto cause = line.receive();
        if (!cause)
            return std::nullopt;
        error.causes.push_back(*std::move(cause));
    }
    return error;
}

struct Answer {
    std::optional<Result<Found>> found = {}; // none: the worker is gone
    std::optional<Ending> reason = {}; // none: it died
};

// Nobody waits for a trap, but a map of a whole town may take its time.
double seconds_for(std::vector<std::string_view> const& given)
{
    constexpr double least = 10, for_a_megabyte = 5;
    std::size_t bytes = 0;
    for (auto const piece : given)
        bytes += piece.size();
    return least + for_a_megabyte * static_cast<double>(bytes) / 1e6;
}

Answer receive_answer(Channel const& line, double most_seconds)
{
    constexpr int least_wait = 120'000, for_a_second = 12'000; // a worker stops itself long before, unless somebody has stopped it
    // The wait is twelve times the processor time allowed: 60 seconds give 720,000 ms, and 10
    // seconds give the least, 120,000. The cap of 1e9 keeps the cast within an int.
    auto const message = line.waits_for(std::max(least_wait, static_cast<int>(std::min(most_seconds * for_a_second, 1e9)))) ? line.receive() : std::nullopt;
    if (!message)
        return {};
    auto const ending = value_of<Ending>(*message);
    switch (ending) {
    case Ending::TookTooLong:
    case Ending::TookTooMuchMemory:
        return { .reason = ending };
    // The work ended in an orderly way, so found holds the error and the worker stays in use.
    case Ending::Failed:
        if (auto error = receive_error(line))
            return { .found = fail(*std::move(error)) };
        return {};
    case Ending::Found:
        break;
    }
    auto text = line.receive();
    auto samples = text ? line.receive_samples() : std::nullopt;
    if (!samples)
        return {};
    return { .found = Found { *std::move(text), *std::move(samples) } };
}

// Nothing: there is no worker.
std::optional<Answer> ask_worker(Work work, std::vector<std::string_view> const& given, Memory memory, MemoryLimits const& limits)
{
    auto const most_bytes = memory == Memory::Much ? limits.much : limits.usual;
    auto const most_seconds = seconds_for(given);
    auto worker = take_worker(memory);
    // Sending is tried again with a new worker, because an idle one may have ended unnoticed. Once
    // the order has gone out whole, a missing answer counts against the file and the loop ends.
    for (int tries = 0; worker && tries < 2; ++tries) {
        if (send_order(*worker, { work, given.size(), most_bytes, most_seconds }, given)) {
            auto answer = receive_answer(*worker, most_seconds);
            give_back(answer.found ? std::move(worker) : std::nullopt, memory);
            return answer;
        }
        worker = new_worker();
    }
    give_back(std::nullopt, memory);
    return std::nullopt;
}

// Only the first piece is hashed, so a refusal also holds when the same file comes with other
// pieces or for other work.
Hash128 fingerprint_of(std::vector<std::string_view> const& given) { return siphash_128(given.empty() ? std::string_view {} : given.front()); }

std::optional<std::error_code> refused_before(std::vector<std::string_view> const& given)
{
    std::unique_lock lock(workers->mutex);
    if (workers->refused.empty())
        return std::nullopt;
    // Hashing a large file takes time, so others may have the lock meanwhile. Nothing erases
    // entries, so the map can't have become empty.
    lock.unlock();
    auto const fingerprint = fingerprint_of(given);
    lock.lock();
    auto const known = workers->refused.find(fingerprint);
    return known == workers->refused.end() ? std::nullopt : std::optional(known->second);
}

std::unexpected<Error> refuse(std::string_view reason, std::error_code code)
{
    return fail({ .message = "The file is damaged.", .causes = { std::string(reason) }, .code = code });
}

std::unexpected<Error> refuse_from_now_on(std::vector<std::string_view> const& given, std::optional<Ending> reason)
{
    auto const fingerprint = fingerprint_of(given);
    auto const code = reason == Ending::TookTooLong ? std::make_error_code(std::errc::timed_out) : std::error_code {};
    {
        std::scoped_lock const lock(workers->mutex);
        workers->refused.emplace(fingerprint, code);
    }
    return refuse(reason == Ending::TookTooLong   ? "it takes too long to read"
            : reason == Ending::TookTooMuchMemory ? "it takes too much memory to read"
                                                  : "it ends the program that reads it",
        code);
}

}

void start(void (*make_ready)())
{
    auto line = make_channel();
    if (!line)
        return;
    auto const process = ::fork();
    if (process == 0) {
        // The child inherits both ends. It lets go of the program's end here, or take_over would
        // go on waiting after the program is gone.
        line->ours = Channel(-1);
        make_workers(line->theirs, make_ready);
    }
    if (process > 0)
        workers = new Workers(std::move(line->ours));
}

Result<Found> run(Work work, std::vector<std::string_view> const& given, std::uint64_t needed_memory, MemoryLimits const& limits)
{
    if (!workers || is_worker())
        return work(Given(given.begin(), given.end()));
    if (auto const code = refused_before(given))
        return refuse("it could not be read before", *code);

    // With the default limits, work said to need 400,000,000 bytes may use 1,200,000,000 from the
    // start. Other work begins with 350,000,000 and is begun anew below if it goes over that. When
    // the larger limit is not enough either, the file is refused.
    auto const memory = needed_memory > limits.usual ? Memory::Much : Memory::Usual;
    auto answer = ask_worker(work, given, memory, limits);
    if (answer && answer->reason == Ending::TookTooMuchMemory && memory == Memory::Usual)
        answer = ask_worker(work, given, Memory::Much, limits);
    if (!answer)
        return fail("Folvane can't start the process that reads pictures.");
    if (!answer->found)
        return refuse_from_now_on(given, answer->reason);
    return *std::move(answer->found);
}

}
