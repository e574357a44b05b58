// The file reuse.toml, in which a book notes the pages that it borrows from other books, and what they were when they were
// taken; and the names by which the files of a teaser are known.
#pragma once

#include "base/result.hpp"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane {
class FileChanges;
}

namespace folvane::reuse_record {

using Path = std::filesystem::path;

struct BroughtPicture { // that came with a page
    std::string from; // its file in the lending book
    std::string into = {}; // its file in this one; empty when this book had that picture already
    std::string hash = {}; // of its bytes
    bool operator==(BroughtPicture const&) const = default;
};

struct Element { // one borrowed page
    std::string into; // its file in this book
    std::string from; // the lending book's folder, seen from this one's
    std::string take; // its file in that book
    std::string at = {}; // the version that the lending book stood at; empty when it keeps no history
    std::string hash = {}; // of the text as it was taken
    std::string taken = {}; // when
    std::string copy = {}; // the hash of the copy, where it had to differ from that text
    std::vector<BroughtPicture> pictures = {};
    bool operator==(Element const&) const = default;
};
using Record = std::vector<Element>;

// Empty when the book borrows nothing. A page that was taken out of this book is borrowed no more.
Result<Record> load_reuse(Path const& book_folder);
Result<void> save_reuse(Path const& book_folder, FileChanges& changes, Record const& record); // an empty one is removed

inline constexpr std::string_view teaser_folder = "manuscript/", teaser_stem_start = "zz-teaser-", teaser_opener_end = "-00-opening.md";
bool is_teaser_file(std::string_view file);
bool is_teaser_opener(std::string_view file);

// The one of these opening pages behind which a borrowed page stands, if it is a chapter of a teaser.
std::optional<std::string> opener_of(std::span<std::string const> openers, std::string_view page);

}
