// Files and folders. Each operation does one thing on disk and fails with what the system reported;
// the caller says which step it was: in_context("reading " + path.string(), files::read(path)).
#pragma once

#include "base/result.hpp"

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::files {

using Path = std::filesystem::path;

bool exists(Path const& path);
bool is_file(Path const& path); // a plain one: no folder, pipe or device
bool is_dir(Path const& path);
bool is_link(Path const& path); // also one that leads nowhere

// The one door to a book's folder. A book may come from anybody, and any name in it may be a link: so all that writes,
// moves or makes a folder in a book goes through here, and so do the files that the program finds there by itself.
// Follows every link of the path, which may be relative to the folder and whose last names need not exist yet, and gives
// the real path, or refuses with "{path} leads out of the book's folder".
Result<Path> inside(Path const& folder, Path const& path);

// Through that door: makes the folders on the way, and writes. Its refusal says which step failed with which path.
Result<void> write_inside(Path const& folder, Path const& path, std::string_view contents);

// Only plain files are read: a pipe might never answer, a device never end.
Result<std::string> read(Path const& path);
Result<std::string> read_to_string(Path const& path); // refuses what is not UTF-8

// Writes a new file beside the old one and renames it at the end, so a failure leaves the old file whole.
// A link stays a link, and the permissions stay.
Result<void> write(Path const& path, std::string_view contents);

// Writes a file that isn't there yet, and never replaces one: then the code is std::errc::file_exists.
// It gets the permissions of the model, if one is named.
Result<void> create(Path const& path, std::string_view contents, Path const& model = {});

Result<void> create_dir_all(Path const& path);
Result<void> remove_file(Path const& path);
Result<void> rename(Path const& from, Path const& to);

Result<std::chrono::sys_time<std::chrono::nanoseconds>> modified(Path const& path);
std::uint64_t stamp(Path const& path); // nanoseconds since 1970 of the last change; 0 when there is none
Result<std::uint64_t> size(Path const& path);
Result<Path> canonicalize(Path const& path);
Result<std::vector<Path>> read_dir(Path const& folder); // sorted by the bytes of the names

}
