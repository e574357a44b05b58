// Files that Git LFS keeps: a version holds a short text in the place of each, and the file lies in the repository by its
// fingerprint, or only on a server so far.
#pragma once

#include "base/result.hpp"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

struct git_oid;
struct git_repository;

namespace folvane::vcs {

bool stands_for_large_file(std::string_view bytes);
std::string text_for_large_file(git_repository* repository, git_oid const& recorded); // empty: a version has the file itself

// Where the file lies that the text stands for. None: it isn't on this machine, or this is no such text.
std::optional<std::filesystem::path> large_file_behind(git_repository* repository, std::string_view text);

enum class Objects;
// The text that stands for a file, as git's own filter writes it.
Result<std::string> text_for_large_file(git_repository* repository, std::filesystem::path const& file, Objects objects);

}
