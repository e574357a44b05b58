/*
 * Finds out what has changed in the folder of an open book and hands it to whoever waits for it.
 * The watcher looks again and again until it is stopped, compares stamps with those of the look
 * before, and records the differing files in a ChangeLog under a rising generation. A request
 * gives the last generation it knows, waits on the same log, and gets the later changes with the
 * generation to ask from next. Watcher and requests meet in the log alone, whose mutex guards its
 * list, generation and closed flag.
 */
#include "folvane/gui/server/changes.hpp"

#include "base/faults.hpp"
#include "base/files.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/project.hpp"
#include "folvane/project/manuscript.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

constexpr std::size_t most_changes = 200;
constexpr std::chrono::milliseconds between_looks { 400 }, between_quiet_looks { 1000 }; // a window may stay open for days
constexpr int looks_until_quiet = 100; // that found nothing

// Sorted first, as unique drops a repeat just when it stands next to its equal.
void sort_each_once(std::vector<std::string>& names)
{
    std::ranges::sort(names);
    auto const repeats = std::ranges::unique(names);
    names.erase(repeats.begin(), repeats.end());
}

}

void ChangeLog::record(std::vector<std::string> files)
{
    if (files.empty())
        return;
    {
        std::lock_guard const lock(mutex_);
        // One generation for the whole batch: after 4, two files recorded together both get 5. An
        // empty batch doesn't come this far, so it wakes nobody.
        ++generation_;
        for (auto& file : files)
            changes_.push_back({ generation_, std::move(file) });
        while (changes_.size() > most_changes)
            changes_.pop_front();
    }
    // Told after the lock is gone, so that those who wake don't run straight into it.
    news_.notify_all();
}

ChangeLog::News ChangeLog::wait(std::uint64_t since, std::chrono::seconds longest)
{
    std::unique_lock lock(mutex_);
    // One wait, without a condition: a page that is woken for nothing simply asks again.
    if (since >= generation_ && !closed_)
        news_.wait_for(lock, longest);

    News news { generation_ };
    for (auto const& change : changes_) {
        if (change.generation > since)
            news.changed.push_back(change.file);
    }
    sort_each_once(news.changed);
    // Tells the caller that changes were dropped before it asked. With since 3 and the oldest kept
    // change at 5, those of 4 are gone and this is true; with the oldest at 4 it is false.
    news.behind = since < generation_ && !changes_.empty() && changes_.front().generation > since + 1;
    return news;
}

void ChangeLog::close()
{
    {
        // Set under the lock, or a caller between its check and its wait would miss the call and
        // sleep for the full time.
        std::lock_guard const lock(mutex_);
        closed_ = true;
    }
    news_.notify_all();
}

Result<Snapshot> take_snapshot(std::filesystem::path const& book_file)
{
    auto const project = TRY(project::open(book_file.parent_path(), book_file));
    auto watched = TRY(project::manuscript_files(project));
    watched.push_back(project.book_file);
    // A book without a themes folder is no failure; it has no themes to watch.
    for (auto const& file : files::read_dir(project.root / "themes").value_or(std::vector<std::filesystem::path> {})) {
        if (file.extension() == ".toml")
            watched.push_back(file);
    }

    Snapshot snapshot;
    for (auto const& file : watched) {
        // A file with stamp 0 is left out, so changed_files sees it as gone.
        if (auto const stamp = files::stamp(file); stamp != 0)
            snapshot[file] = stamp;
    }
    return snapshot;
}

static std::string path_in_book(std::filesystem::path const& folder, std::filesystem::path const& file) { return file.lexically_relative(folder).generic_string(); }

// With a at 1 and b at 2 before, and a at 1, b at 3 and c at 4 after, this gives b and c. The
// second loop adds those that are gone. No file can come from both loops.
std::vector<std::string> changed_files(std::filesystem::path const& book_folder, Snapshot const& before, Snapshot const& after)
{
    std::vector<std::string> changed;
    for (auto const& [file, stamp] : after) {
        auto const known = before.find(file);
        if (known == before.end() || known->second != stamp)
            changed.push_back(path_in_book(book_folder, file));
    }
    for (auto const& [file, stamp] : before) {
        if (!after.contains(file))
            changed.push_back(path_in_book(book_folder, file));
    }
    std::ranges::sort(changed);
    return changed;
}

// A picture that the book has only begun or ceased to name is no news: the chapter that names it was.
static std::vector<std::string> replaced_pictures(std::filesystem::path const& book_folder, Snapshot& known, std::vector<std::filesystem::path> const& pictures)
{
    std::vector<std::string> replaced;
    Snapshot now;
    for (auto const& picture : pictures) {
        // Every picture's stamp is kept, but one seen for the first time is not reported.
        auto const stamp = now[picture] = files::stamp(picture);
        if (auto const before = known.find(picture); before != known.end() && before->second != stamp)
            replaced.push_back(path_in_book(book_folder, picture));
    }
    // Replaces the old stamps as a whole, so a picture that is no longer named is forgotten and
    // counts as new if it returns.
    known = std::move(now);
    return replaced;
}

// Listing a long manuscript takes time, and nearly always nothing has happened. New files show in the stamps of their folders;
// every few looks all is listed anyway, for those in folders that had none.
class FolderStamps {
public:
    void remember(Snapshot const& files)
    {
        looks_ = 0;
        folders_.clear();
        // Many files share a folder, whose stamp is read once.
        for (auto const& [file, stamp] : files)
            if (!folders_.contains(file.parent_path()))
                folders_[file.parent_path()] = files::stamp(file.parent_path());
    }
    bool are_still_right(Snapshot const& files)
    {
        constexpr int looks_between_lists = 5;
        auto const is_as_before = [](auto const& entry) { return files::stamp(entry.first) == entry.second; };
        // Four looks after a list may pass on stamps alone; the fifth gives false before any stamp
        // is read, and so asks for a new list.
        return ++looks_ < looks_between_lists && std::ranges::all_of(folders_, is_as_before) && std::ranges::all_of(files, is_as_before);
    }

private:
    Snapshot folders_;
    int looks_ = 0;
};

// A look that fails keeps what was seen before it, so nothing is missed while a broken book file is being mended.
void watch_book_folder(std::stop_token stop, std::filesystem::path const& book_file, std::shared_ptr<ChangeLog> const& log, PictureList const& pictures)
{
    auto const book_folder = book_file.parent_path();
    // None until the first look. A first list that succeeds is just remembered, for there is
    // nothing to compare it with.
    std::optional<Snapshot> before;
    FolderStamps folders;
    Snapshot known_pictures;
    std::mutex pause_mutex;
    std::condition_variable_any pause;
    int quiet_looks = 0;
    auto const record = [&](std::vector<std::string> changed) {
        if (!changed.empty())
            quiet_looks = 0;
        log->record(std::move(changed));
    };
    while (!stop.stop_requested()) {
        // A throwing look is logged and the next one follows; without this, one fault would end
        // the watching for as long as the window is open.
        try {
            if (!before || !folders.are_still_right(*before)) {
                if (auto now = take_snapshot(book_file)) {
                    if (before)
                        record(changed_files(book_folder, *before, *now));
                    before = *std::move(now);
                    folders.remember(*before);
                } else if (!before) {
                    before.emplace(); // nothing has arrived yet, so all that comes is news
                }
            }
            record(replaced_pictures(book_folder, known_pictures, pictures()));
        } catch (...) {
            log_fault("watching a book folder");
        }
        std::unique_lock lock(pause_mutex);
        // The condition is false throughout, so the pause lasts its full time unless stop ends it.
        // The first 100 quiet looks are 400 ms apart, 40 seconds in all; from the 101st on it is
        // 1000 ms, until a change sets the count back.
        pause.wait_for(lock, stop, ++quiet_looks > looks_until_quiet ? between_quiet_looks : between_looks, [] { return false; });
    }
}

Result<Json> get_changes(BookContext& context, std::uint64_t since, std::uint64_t wait_seconds)
{
    // Cut down while still a plain number, so a huge wish neither overflows the duration nor holds
    // the request for longer than longest_wait.
    auto const longest = std::min<std::uint64_t>(wait_seconds, longest_wait.count());
    auto const news = context.change_log->wait(since, std::chrono::seconds(longest));
    return Json { { "behind", news.behind }, { "changed", news.changed }, { "generation", news.generation } };
}

}
