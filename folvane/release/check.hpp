// Looks over a book before it goes out, and says what stands between it and a good printed book or ebook. A check changes
// nothing, sets no page and never fails: what it can't read costs its own finding at most. It reads the folder of the
// project that it is given, and the same fault gives the same words wherever that folder lies.
#pragma once

#include "base/json.hpp"
#include "folvane/project.hpp"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::check {

enum class Level {
    Error, // the heaviest first
    Warn,
    Note
};

struct Finding {
    Level level;
    std::string where; // an area such as "cover", or the id of a section
    std::string message; // what was found, as a whole sentence
    std::string hint = {}; // what to do about it, or why it matters
    std::optional<std::string> source = {}; // the manuscript file
    std::optional<std::string> rule = {}; // what somebody else published, and it is measured against
    std::optional<std::string> fix = {}; // where it is mended, if its words would mislead: "design:page.trim"; "" for nowhere

    Json serialize() const; // all but the fix
    bool operator==(Finding const&) const = default;
};
using Findings = std::vector<Finding>;

using KnownPages = std::optional<std::uint64_t>; // of the printed book, if somebody has set it; else they are estimated from its words

// The project's findings, then the book's.
Findings check_all(project::Project const& project, ir::Book const& book, Design const& design, KnownPages pages = {});

// What the book file says beside the text: patterns, other titles, borrowed pages, delivery, the printer. In that order.
Findings check_project(project::Project const& project, ir::Book const& book, Design const& design, KnownPages pages = {});

// The book under its design. Sorted by level, then by `where`. Without a book file, it is the one that the folder opens by.
Findings check_book(ir::Book const& book, Design const& design, std::filesystem::path const& book_folder, std::filesystem::path const& book_file = {},
    KnownPages pages = {});

bool has_word_chapter(project::Project const& project);
std::optional<std::filesystem::path> import_from(project::Project const& project); // the document that the book was started from
bool reads_word_document(project::Project const& project); // as a chapter, or it has kept the one that it was started from

}
