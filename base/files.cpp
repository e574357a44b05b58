#include "base/files.hpp"

#include "base/number.hpp"
#include "base/random.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <cerrno>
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

// A device or a pipe: a new file in its place would be none.
Result<void> write_in_place(Path const& path, std::string_view contents)
{
    Descriptor file(::open(path.c_str(), O_WRONLY | O_CLOEXEC));
    if (!file)
        return system_fault();
    return write_all(file, contents);
}

// Where a write through links ends, also when nothing is there yet.
Result<Path> link_target(Path path)
{
    constexpr int most_links = 40; // as the system counts
    for (int links = 0; links < most_links; ++links) {
        std::error_code fault;
        auto next = std::filesystem::read_symlink(path, fault);
        if (fault)
            return path;
        path = path.parent_path() / next;
    }
    return system_fault({ ELOOP, std::system_category() });
}

// The name tells nobody's manuscript pattern, and two windows that write at once don't meet.
Path name_beside(Path const& path)
{
    // A name has at most 255 bytes; of a long one the start is enough.
    return path.parent_path() / ("." + path.filename().string().substr(0, 200) + "." + random_text(8) + ".tmp");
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
        // Otherwise a power cut after the renaming could leave neither the old words nor the new ones.
        if (::fsync(file.number()) != 0)
            return system_fault();
    }
    return file.close() ? Result<void> {} : system_fault();
}

}

bool exists(Path const& path) { return metadata(path).has_value(); }

bool is_file(Path const& path)
{
    auto found = metadata(path);
    return found && !S_ISDIR(found->st_mode);
}

bool is_dir(Path const& path)
{
    auto found = metadata(path);
    return found && S_ISDIR(found->st_mode);
}

Result<std::string> read(Path const& path)
{
    Descriptor file(::open(path.c_str(), O_RDONLY | O_CLOEXEC));
    if (!file)
        return system_fault();
    struct stat found;
    std::string contents;
    // The size is only a hint: it is 0 for a pipe, and the file may grow while it is read.
    auto expected_size = ::fstat(file.number(), &found) == 0 ? static_cast<std::size_t>(found.st_size) : 0;
    for (std::size_t length = 0;;) {
        contents.resize(std::max(length + 4096, expected_size + 1));
        auto taken = ::read(file.number(), contents.data() + length, contents.size() - length);
        if (taken < 0 && errno == EINTR)
            continue;
        if (taken < 0)
            return system_fault();
        length += static_cast<std::size_t>(taken);
        if (taken == 0) {
            contents.resize(length);
            return contents;
        }
    }
}

Result<std::string> read_to_string(Path const& path)
{
    auto contents = TRY(read(path));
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
    auto new_file = name_beside(target);
    auto written = fill_new_file(new_file, contents, old_file);
    if (written)
        written = files::rename(new_file, target);
    if (!written)
        ::unlink(new_file.c_str());
    return written;
}

Result<void> create(Path const& path, std::string_view contents)
{
    Descriptor file(::open(path.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, 0666));
    if (!file)
        return system_fault();
    auto written = write_all(file, contents);
    // Its words may be about to leave the file that they were in.
    if (written && (::fsync(file.number()) != 0 || !file.close()))
        written = system_fault();
    if (!written)
        ::unlink(path.c_str());
    return written;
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
