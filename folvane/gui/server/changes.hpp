// What changes on disk while a book is open. A watcher looks at the book's files every 400 ms and notes those that
// came, changed or went; the page waits for it with a request that sleeps meanwhile.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"

#include <chrono>
#include <condition_variable>
#include <cstdint>
#include <deque>
#include <filesystem>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <stop_token>
#include <string>
#include <vector>

namespace folvane::gui::server {

struct BookContext;

struct Change {
    std::uint64_t generation = 0; // all changes of one look share it
    std::string file; // its path from the book's folder, as the book's state has it
};

class ChangeLog {
public:
    struct News {
        std::uint64_t generation = 0;
        std::vector<std::string> changed = {}; // sorted, each once
        bool behind = false; // older changes are forgotten already
    };

    void record(std::vector<std::string> files);
    News wait(std::uint64_t since, std::chrono::seconds longest); // waits once when there is nothing newer
    void close(); // the window is gone: nobody waits any more

private:
    std::mutex mutex_; // of everything below
    std::condition_variable news_;
    std::deque<Change> changes_; // the last 200
    std::uint64_t generation_ = 0;
    bool closed_ = false;
};

using Snapshot = std::map<std::filesystem::path, std::uint64_t>; // the stamp of each watched file
Result<Snapshot> take_snapshot(std::filesystem::path const& book_file);
std::vector<std::string> changed_files(std::filesystem::path const& book_folder, Snapshot const& before, Snapshot const& after); // sorted

// Which pictures the book shows is known only to whoever has read it.
using PictureList = std::function<std::vector<std::filesystem::path>()>;
void watch_book_folder(std::stop_token stop, std::filesystem::path const& book_file, std::shared_ptr<ChangeLog> const& log, PictureList const& pictures);

constexpr std::chrono::seconds longest_wait { 20 };
Result<Json> get_changes(BookContext& context, std::uint64_t since, std::uint64_t wait_seconds);

}
