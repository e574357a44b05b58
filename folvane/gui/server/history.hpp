// Requests about the versions of the book and its lines of work.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "folvane/gui/server/answers.hpp"
#include "folvane/versions/vcs.hpp"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

struct BookContext;
using Path = std::filesystem::path;

// The book's repository, or the refusal that says how history is turned on.
Result<vcs::Repo> open_history(BookContext const& context);

// For these three the caller holds `history`.
Result<std::optional<vcs::VersionEntry>> record_now(BookContext& context, vcs::Repo const& repo, std::string_view name);
// Moves the book to a line of work, and forgets what the window knew of the old one. Gives the files that only git can bring
// from there.
Result<std::vector<Path>> move_to_line(BookContext& context, vcs::Repo const& repo, std::string_view line);
Result<std::vector<Path>> record_and_move(BookContext& context, vcs::Repo const& repo, std::string_view name, std::string_view line);

Result<Json> start_history(BookContext& context);
Result<Json> allow_history(BookContext const& context, std::string_view folder);
Result<Json> save_version(BookContext& context, std::string_view message);
Result<Json> start_line(BookContext& context, std::string_view name, std::optional<std::string> const& from, bool record);
Result<Json> switch_line(BookContext& context, std::string_view branch);

Result<Json> get_history(BookContext& context, std::uint64_t limit);
Result<Json> get_version(BookContext& context, std::string_view revision);
Result<Json> get_chapter_history(BookContext& context, std::string_view source);
Result<Json> get_diff(BookContext& context, std::optional<std::string> const& from, std::optional<std::string> const& to, std::optional<std::string> const& source);

}
