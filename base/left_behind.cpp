/*
 * Tells whether a short-lived file is still needed, from the time of its last change and from what
 * /proc says about running processes. A file from before the machine's start is given up at once,
 * one changed within the last minute is kept, and only for those between are the processes
 * searched. Names for unfinished texts are made and recognised here by one pattern, and the
 * clean-up removes only files that fit it and are left behind.
 */
#include "base/left_behind.hpp"

#include "base/random.hpp"

#include <algorithm>
#include <chrono>
#include <ctime>
#include <fstream>
#include <optional>
#include <string>
#include <sys/stat.h>

namespace folvane {

namespace {

using Path = std::filesystem::path;
using Time = std::chrono::sys_time<std::chrono::nanoseconds>;

Time now_by(clockid_t clock)
{
    timespec now = {};
    ::clock_gettime(clock, &now);
    return Time(std::chrono::seconds(now.tv_sec) + std::chrono::nanoseconds(now.tv_nsec));
}

std::optional<Time> last_change(Path const& file)
{
    struct stat found;
    if (::stat(file.c_str(), &found) != 0)
        return std::nullopt;
    return Time(std::chrono::seconds(found.st_mtim.tv_sec) + std::chrono::nanoseconds(found.st_mtim.tv_nsec));
}

// At 10:00, two hours after the start, this gives 8:00. CLOCK_BOOTTIME also counts sleep; a clock
// that stood still meanwhile would put the start too late and make files from before the sleep
// look abandoned.
Time start_of_machine() { return Time(now_by(CLOCK_REALTIME) - now_by(CLOCK_BOOTTIME)); }

// Compares part by part: "/a/b" holds itself and "/a/b/c", but not "/a/bc".
bool is_within(Path const& path, Path const& folder) { return std::ranges::mismatch(folder, path).in1 == folder.end(); }

// git closes its lock while the author writes a few words for a version.
bool is_git_at_work(Path const& process, Path const& folder)
{
    std::error_code fault;
    auto const place = std::filesystem::read_symlink(process / "cwd", fault);
    // Where another user's git works can't be read, so it counts as at work in this folder.
    auto const is_another_users = fault == std::errc::permission_denied;
    std::string name;
    std::getline(std::ifstream(process / "comm"), name);
    return name.starts_with("git") && (is_another_users || (!fault && is_within(place, folder)));
}

bool has_open(Path const& process, Path const& file)
{
    std::error_code fault;
    std::filesystem::directory_iterator entry(process / "fd", fault);
    for (std::filesystem::directory_iterator const end; !fault && entry != end; entry.increment(fault)) {
        std::error_code closed;
        // A descriptor may be closed during the walk; reading it then gives an empty path, which
        // matches no file, and the walk goes on.
        if (std::filesystem::read_symlink(entry->path(), closed) == file)
            return true;
    }
    return false;
}

bool is_needed(Path const& file, Path const& folder)
{
    std::error_code fault;
    std::filesystem::directory_iterator entry("/proc", fault);
    for (std::filesystem::directory_iterator const end; !fault && entry != end; entry.increment(fault)) {
        auto const name = entry->path().filename().string();
        // Processes are the entries of /proc whose names are all digits.
        auto const is_process = std::ranges::all_of(name, [](char digit) { return digit >= '0' && digit <= '9'; });
        if (is_process && (is_git_at_work(entry->path(), folder) || has_open(entry->path(), file)))
            return true;
    }
    return false;
}

constexpr std::string_view unfinished = ".tmp";
constexpr std::size_t random_signs = 8;

bool is_name_while_written(std::string_view name)
{
    // The last dot, the random signs and the ending make 13. In ".a.12345678.tmp", 15 long, that
    // dot is at 2; a shorter name would have nothing between its two dots.
    auto const end = 1 + random_signs + unfinished.size();
    return name.starts_with('.') && name.ends_with(unfinished) && name.size() > end + 1 && name[name.size() - end] == '.';
}

}

bool is_left_behind(Path const& file, Path const& folder)
{
    constexpr std::chrono::minutes a_moment { 1 }; // a file may be closed just before it is renamed
    auto const changed = last_change(file);
    // A file that is gone or can't be asked is not reported as left behind.
    if (!changed)
        return false;
    return *changed < start_of_machine() || (now_by(CLOCK_REALTIME) - *changed > a_moment && !is_needed(file, folder));
}

// Stays in the file's own folder, so that a rename needn't cross file systems. The parts must fit
// is_name_while_written, or the clean-up would pass the file by.
Path name_while_written(Path const& file)
{
    // A name has at most 255 bytes; of a long one the start is enough.
    return file.parent_path() / ("." + file.filename().string().substr(0, 200) + "." + random_text(random_signs) + std::string(unfinished));
}

void remove_unfinished_writes(Path const& folder)
{
    // `fault` ends the walk. A failed removal goes into `is_gone`, so a file that somebody else
    // removed first doesn't stop it.
    std::error_code fault, is_gone;
    std::filesystem::recursive_directory_iterator entry(folder, std::filesystem::directory_options::skip_permission_denied, fault);
    for (std::filesystem::recursive_directory_iterator const end; !fault && entry != end; entry.increment(fault)) {
        if (entry->path().filename() == ".git")
            entry.disable_recursion_pending();
        else if (is_name_while_written(entry->path().filename().string()) && is_left_behind(entry->path(), folder))
            std::filesystem::remove(entry->path(), is_gone);
    }
}

}
