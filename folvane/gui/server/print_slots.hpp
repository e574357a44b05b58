// What the print check and the comparison of printing costs keep for a window. Both set the whole book, so they run on
// threads of their own, and a request answers at once from what they have left here.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/theme.hpp"

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <memory>
#include <mutex>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

namespace folvane::gui::server {

struct PrintCheck {
    std::uint64_t fingerprint = 0;
    Result<std::uint64_t> pages;
    std::chrono::steady_clock::time_point ended;
};

struct PrintResult {
    std::mutex mutex; // of both; never held while waiting for the print lock
    std::optional<PrintCheck> result; // the last check that ended
    std::optional<std::uint64_t> running; // the fingerprint of the newest that hasn't

    void forget() // the next request measures again
    {
        std::lock_guard const lock(mutex);
        result.reset();
    }
};

struct PrintJob {
    std::shared_ptr<ir::Book const> book;
    std::filesystem::path folder;
    Design design;
    std::uint64_t fingerprint = 0; // project::fingerprint of the two
};

// The page count of the print edition, or nothing while it is still being set: the first request starts that. The message
// of a failure is its full text. It stands for ten seconds, since a repaired picture or font changes no fingerprint.
Result<std::optional<std::uint64_t>> print_page_count(std::shared_ptr<PrintResult> const& slots, PrintJob job);

// The same, if somebody has asked for it before; nothing is started.
std::optional<std::uint64_t> known_page_count(PrintResult& slots, std::uint64_t fingerprint);

struct CostOption {
    std::string trim, type_size;
    std::uint64_t pages = 0;
    std::optional<double> cost = {}; // of one copy …
    std::optional<std::string> refused = {}; // … or why there is none
    bool current = false; // the book is set this way
};

struct CostProgress {
    bool working = false;
    std::size_t total = 0;
    std::vector<CostOption> options = {}; // as they come, and sorted at the end
    std::optional<std::string> doing = {}; // "6x9in, 10.5pt"
    std::optional<double> saving = {};
    std::optional<std::string> error = {};
};

struct CostSweep {
    std::mutex mutex; // of all; taken inside the print lock, never around it
    std::optional<std::uint64_t> key; // of what was asked
    CostProgress progress;
    std::stop_source stop; // of the one sweep that may write here
    bool closed = false; // the window is gone

    void close() // the sweep ends with its row, and no other begins
    {
        std::lock_guard const lock(mutex);
        closed = true;
        stop.request_stop();
    }
};

}
