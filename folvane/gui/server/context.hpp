// The state of one book window. It holds little: the book folder is opened again for every request, and the book itself
// is read again when one of its files changed. Of the locks here a request takes `history` before `editing`, and the others
// for a moment under either or under `building`; never the other way round.
#pragma once

#include "folvane/chapter.hpp"
#include "folvane/gui/server/changes.hpp"
#include "folvane/gui/server/print_slots.hpp"
#include "folvane/gui/server/typesets.hpp"
#include "folvane/ir.hpp"
#include "folvane/project.hpp"

#include <atomic>
#include <cstdint>
#include <filesystem>
#include <map>
#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <thread>
#include <vector>

namespace folvane::gui::server {

struct BookInput { // a file that the loaded book was read from
    std::string path;
    std::uint64_t stamp = 0;
    auto operator<=>(BookInput const&) const = default;
};

struct LoadedBook {
    std::mutex mutex; // of all
    std::shared_ptr<ir::Book const> book;
    std::vector<BookInput> inputs; // sorted
    std::vector<std::filesystem::path> pictures; // of the book that was loaded last
    std::vector<std::filesystem::path> awaited; // where pictures were looked for that were not there
};

struct BookContext {
    std::filesystem::path folder; // canonical, also when the book was opened by its file
    std::filesystem::path book_file; // the one that it was opened with: a folder may hold several
    std::string window_token; // never shown, logged or written anywhere but into the window's page

    std::shared_ptr<ChangeLog> change_log = std::make_shared<ChangeLog>();
    std::shared_ptr<KeptTypesets> kept = std::make_shared<KeptTypesets>();
    std::shared_ptr<PendingTypesets> pending = std::make_shared<PendingTypesets>();
    std::shared_ptr<PrintResult> print_result = std::make_shared<PrintResult>();
    std::shared_ptr<CostSweep> cost_sweep = std::make_shared<CostSweep>();
    LoadedBook loaded;

    // Held while versions are recorded, the book moves to another line of work, or records of passes change.
    std::mutex history;
    // Held while chapter files change, from the first reading to the last write. Nobody talks to the history meanwhile: that of
    // a received book may be huge or slow, and the author's words wait for this lock.
    std::mutex editing;
    std::map<std::filesystem::path, chapter::EarlierTexts> earlier_texts; // of each chapter, under that lock
    // Held for a whole export or cover, from before the book is read: the one that waited makes the newer files.
    std::mutex building;

    std::jthread watcher; // last, so that it ends before what it uses
};

Result<project::Project> open_project(BookContext const& context); // as it is at this moment

// The book of the window, read again when one of its files changed. Its design is not kept: that is read each time.
Result<std::shared_ptr<ir::Book const>> current_book(BookContext& context, project::Project const& project);

}
