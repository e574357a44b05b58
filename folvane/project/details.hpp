// What the book file says of the book: its metadata, its cover, the author's other titles, the stores.
#pragma once

#include "folvane/project.hpp"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <vector>

namespace folvane::project {

Result<ir::Metadata> read_metadata(Project const& project);

struct CoverKind {
    std::string path, kind; // as written; "wraparound" or "jacket"
};
std::optional<CoverKind> cover_kind(TomlTable const& cover);
std::optional<Path> cover_front(Project const& project);

struct AlsoByEntry {
    std::string title;
    std::optional<std::string> subtitle = {};
    std::optional<std::string> series = {};
    std::optional<std::uint32_t> series_index = {};
    std::optional<std::string> url = {};
    std::map<std::string, std::string> links = {}; // by store
    bool this_one = false; // the entry is this book itself
};
std::vector<AlsoByEntry> also_by(Project const& project); // in print order

// A link of the printed list, before an export gives it the address of a shop. Behind it stands the slug of the title.
inline constexpr std::string_view LISTED_TITLE = "also-by:";

struct StoreEntry {
    std::string key, name;
    std::optional<std::string> review_url = {};
    std::optional<std::string> buy_url = {};
};
std::vector<StoreEntry> stores(Project const& project);
std::vector<StoreEntry> known_stores(Project const& project); // and those that only links to other titles name; by their keys

}
