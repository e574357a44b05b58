#include "base/files.hpp"

#include "base/left_behind.hpp"
#include "base/number.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <deque>
#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

namespace folvane::files {

namespace {

std::unexpected<Error> system_fault(std::error_code code)
{
    return fail({ .message = code.message() + " (os error " + std::to_string(code.value()) + ")", .code = code });
}
std::unexpected<Error> system_fault() { return system_fault({ errno, std::system_category() }); }

// An open file of the system's, closed at the end of its block.
class Descriptor {
public:
    explicit Descriptor(int number)
        : number_(number)
    {
    }
    Descriptor(Descriptor const&) = delete;
    ~Descriptor() { close(); }

    explicit operator bool() const { return number_ >= 0; }
    int number() const { return number_; }
    bool close() { return number_ < 0 || ::close(std::exchange(number_, -1)) == 0; }

private:
    int number_;
};

std::optional<struct stat> metadata(Path const& path)
{
    struct stat found;
    if (::stat(path.c_str(), &found) != 0)
        return std::nullopt;
    return found;
}

Result<void> write_all(Descriptor const& file, std::string_view contents)
{
    while (!contents.empty()) {
        auto written = ::write(file.number(), contents.data(), contents.size());
        if (written < 0 && errno != EINTR)
            return system_fault();
        if (written > 0)
            contents.remove_prefix(static_cast<std::size_t>(written));
    }
    return {};
}

// A file can claim any size and hold next to nothing. No picture is as large as the first, no manuscript as the second.
constexpr off_t largest_file = 512'000'000, largest_text = 50'000'000;
constexpr std::size_t most_growth = 10'000'000; // while a file is read

std::unexpected<Error> too_large(Path const& path)
{
    return fail({ .message = path.filename().string() + " is too large to be read", .code = std::make_error_code(std::errc::file_too_large) });
}

std::unexpected<Error> not_a_file(Path const& path) { return fail(path.string() + " is not a file"); }

// A device: a new file in its place would be none. A pipe that nobody reads is refused, not waited for.
Result<void> write_in_place(Path const& path, std::string_view contents)
{
    Descriptor file(::open(path.c_str(), O_WRONLY | O_NONBLOCK | O_CLOEXEC));
    if (!file)
        return system_fault();
    return write_all(file, contents);
}

constexpr int most_links = 40; // as the system counts

// The way that the system would take, name by name. Unlike std::filesystem it follows a link that leads nowhere yet.
Result<Path> real_path(Path const& path)
{
    std::error_code fault;
    auto const whole = std::filesystem::absolute(path, fault);
    if (fault)
        return system_fault(fault);
    std::deque<Path> names(whole.begin(), whole.end());
    Path real;
    for (int links = 0; !names.empty();) {
        auto const name = std::move(names.front());
        names.pop_front();
        if (name.empty() || name == ".")
            continue;
        real = name == ".." ? real.parent_path() : real / name;
        auto const target = std::filesystem::read_symlink(real, fault);
        if (fault)
            continue;
        if (++links > most_links)
            return system_fault({ ELOOP, std::system_category() });
        real = real.parent_path();
        names.insert(names.begin(), target.begin(), target.end());
    }
    return real;
}

// A name is on the disk only when its folder is. Some file systems can't be asked for that; the file stands all the same.
void sync_folder_of(Path const& path)
{
    Descriptor const folder(::open((path.has_parent_path() ? path.parent_path() : ".").c_str(), O_RDONLY | O_DIRECTORY | O_CLOEXEC));
    if (folder)
        ::fsync(folder.number());
}

// Where a write through links ends, also when nothing is there yet.
Result<Path> link_target(Path path)
{
    for (int links = 0; links < most_links; ++links) {
        std::error_code fault;
        auto next = std::filesystem::read_symlink(path, fault);
        if (fault)
            return path;
        path = path.parent_path() / next;
    }
    return system_fault({ ELOOP, std::system_category() });
}

// A disk's clock may tick every 4 ms only. Whoever knows a file by its time has to see that it was written again.
void look_newer_than(timespec const& old_time, Descriptor const& file)
{
    constexpr std::int64_t second = 1'000'000'000, longest_tick = 10'000'000;
    struct stat found;
    if (::fstat(file.number(), &found) != 0)
        return;
    auto const behind = (old_time.tv_sec - found.st_mtim.tv_sec) * second + old_time.tv_nsec - found.st_mtim.tv_nsec;
    if (behind < 0 || behind > longest_tick)
        return;
    auto const next = old_time.tv_nsec + 1;
    timespec const times[] = { { .tv_sec = 0, .tv_nsec = UTIME_OMIT }, { .tv_sec = old_time.tv_sec + next / second, .tv_nsec = next % second } };
    ::futimens(file.number(), times);
}

Result<void> fill_new_file(Path const& path, std::string_view contents, std::optional<struct stat> const& old_file)
{
    Descriptor file(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, old_file ? 0600 : 0666));
    if (!file)
        return system_fault();
    TRY(write_all(file, contents));
    if (old_file) {
        // The owner may be somebody else's to give away; then the file becomes ours, as with most editors.
        [[maybe_unused]] auto kept_owner = ::fchown(file.number(), old_file->st_uid, old_file->st_gid);
        if (::fchmod(file.number(), old_file->st_mode & 07777) != 0)
            return system_fault();
        look_newer_than(old_file->st_mtim, file);
        // Otherwise a power cut after the renaming could leave neither the old words nor the new ones.
        if (::fsync(file.number()) != 0)
            return system_fault();
    }
    return file.close() ? Result<void> {} : system_fault();
}

// Stops at the limit whatever size the file claims: it may grow while it is read, and some of the system's own say 0 and never end.
Result<std::string> read_at_most(off_t limit, Path const& path)
{
    Descriptor file(::open(path.c_str(), O_RDONLY | O_NONBLOCK | O_NOCTTY | O_CLOEXEC));
    struct stat found;
    if (!file || ::fstat(file.number(), &found) != 0)
        return system_fault();
    if (!S_ISREG(found.st_mode) && !S_ISDIR(found.st_mode)) // about a folder the system has words of its own
        return not_a_file(path);
    if (found.st_size > limit)
        return too_large(path);
    std::string contents;
    auto const expected_size = static_cast<std::size_t>(found.st_size);
    auto const most = std::min(static_cast<std::size_t>(limit), expected_size + most_growth);
    for (std::size_t length = 0;;) {
        contents.resize(std::max(length + 4096, expected_size + 1));
        auto taken = ::read(file.number(), contents.data() + length, contents.size() - length);
        if (taken < 0 && errno == EINTR)
            continue;
        if (taken < 0)
            return system_fault();
        length += static_cast<std::size_t>(taken);
        if (length > most)
            return too_large(path);
        if (taken == 0) {
            contents.resize(length);
            return contents;
        }
    }
}

// Its words may be about to leave the file that they were in.
Result<void> fill_whole_file(Path const& path, std::string_view contents, std::optional<struct stat> const& like)
{
    Descriptor file(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, like ? 0600 : 0666));
    if (!file)
        return system_fault();
    auto written = write_all(file, contents);
    if (written && like && ::fchmod(file.number(), like->st_mode & 0777) != 0)
        written = system_fault();
    if (written && (::fsync(file.number()) != 0 || !file.close()))
        written = system_fault();
    if (!written)
        ::unlink(path.c_str());
    return written;
}

}

bool exists(Path const& path) { return metadata(path).has_value(); }

bool is_file(Path const& path)
{
    auto found = metadata(path);
    return found && S_ISREG(found->st_mode);
}

bool is_dir(Path const& path)
{
    auto found = metadata(path);
    return found && S_ISDIR(found->st_mode);
}

bool is_link(Path const& path)
{
    struct stat found;
    return ::lstat(path.c_str(), &found) == 0 && S_ISLNK(found.st_mode);
}

Result<Path> inside(Path const& folder, Path const& path)
{
    auto const real_folder = TRY(real_path(folder));
    auto real = TRY(real_path(real_folder / path));
    // The system would stop reading at a NUL, and go somewhere else than was looked at here.
    if (path.native().contains('\0') || std::ranges::mismatch(real_folder, real).in1 != real_folder.end())
        return fail(path.string() + " leads out of the book's folder");
    return real;
}

Result<void> write_inside(Path const& folder, Path const& path, std::string_view contents)
{
    auto const file = TRY(inside(folder, path));
    TRY(in_context("creating " + file.parent_path().string(), create_dir_all(file.parent_path())));
    return in_context("writing " + (folder / path).string(), write(file, contents));
}

Result<std::string> read(Path const& path) { return read_at_most(largest_file, path); }

Result<std::string> read_to_string(Path const& path)
{
    auto contents = TRY(read_at_most(largest_text, path));
    if (!is_utf8(contents))
        return fail({ .message = "stream did not contain valid UTF-8", .code = std::make_error_code(std::errc::illegal_byte_sequence) });
    return contents;
}

Result<void> write(Path const& path, std::string_view contents)
{
    auto old_file = metadata(path);
    if (old_file && !S_ISREG(old_file->st_mode))
        return write_in_place(path, contents);
    // Replacing a file needs no right to write to it, only one to its folder. A file made read-only shall stay.
    if (old_file && ::access(path.c_str(), W_OK) != 0)
        return system_fault();

    auto target = TRY(link_target(path));
    auto new_file = name_while_written(target);
    auto written = fill_new_file(new_file, contents, old_file);
    if (written && ::rename(new_file.c_str(), target.c_str()) != 0)
        written = system_fault();
    if (!written)
        ::unlink(new_file.c_str());
    else if (old_file)
        sync_folder_of(target);
    return written;
}

Result<void> create(Path const& path, std::string_view contents, Path const& model)
{
    auto const like = metadata(model);
    auto const new_file = name_while_written(path);
    auto created = fill_whole_file(new_file, contents, like);
    if (created && ::renameat2(AT_FDCWD, new_file.c_str(), AT_FDCWD, path.c_str(), RENAME_NOREPLACE) != 0) {
        auto const is_unknown = errno == EINVAL || errno == ENOSYS; // to some file systems
        created = is_unknown ? fill_whole_file(path, contents, like) : system_fault();
    }
    ::unlink(new_file.c_str());
    if (created)
        sync_folder_of(path);
    return created;
}

Result<void> create_dir_all(Path const& path)
{
    std::error_code fault;
    std::filesystem::create_directories(path, fault);
    if (fault)
        return system_fault(fault);
    return {};
}

Result<void> remove_file(Path const& path)
{
    if (::unlink(path.c_str()) != 0)
        return system_fault();
    return {};
}

Result<void> rename(Path const& from, Path const& to)
{
    if (::rename(from.c_str(), to.c_str()) != 0)
        return system_fault();
    sync_folder_of(to);
    if (from.parent_path() != to.parent_path())
        sync_folder_of(from);
    return {};
}

Result<std::chrono::sys_time<std::chrono::nanoseconds>> modified(Path const& path)
{
    auto found = metadata(path);
    if (!found)
        return system_fault();
    return std::chrono::sys_time<std::chrono::nanoseconds>(std::chrono::seconds(found->st_mtim.tv_sec) + std::chrono::nanoseconds(found->st_mtim.tv_nsec));
}

std::uint64_t stamp(Path const& path)
{
    auto time = modified(path);
    return time ? static_cast<std::uint64_t>(std::max<std::int64_t>(time->time_since_epoch().count(), 0)) : 0;
}

Result<std::uint64_t> size(Path const& path)
{
    auto found = metadata(path);
    if (!found)
        return system_fault();
    return static_cast<std::uint64_t>(found->st_size);
}

Result<Path> canonicalize(Path const& path)
{
    std::error_code fault;
    auto canonical = std::filesystem::canonical(path, fault);
    if (fault)
        return system_fault(fault);
    return canonical;
}

Result<std::vector<Path>> read_dir(Path const& folder)
{
    std::error_code fault;
    std::vector<Path> entries;
    for (std::filesystem::directory_iterator entry(folder, fault), end; !fault && entry != end; entry.increment(fault))
        entries.push_back(entry->path());
    if (fault)
        return system_fault(fault);
    std::ranges::sort(entries, {}, &Path::native);
    return entries;
}

}
