// Pages that a book borrows from other books. A borrowed page is a copy in this book's own manuscript; `reuse.toml` says
// where it came from and what it looked like then. From that this module tells how copy and source have moved apart.
// Nothing is kept between two calls.
//
// A book may come from anybody, and its record with it. So every path in a record is tested before it is used, and a
// record that fails stands as one whose source is missing.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/versions/diff.hpp"

#include <cstddef>
#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane {
class FileChanges;
}

namespace folvane::reuse {

using Path = std::filesystem::path;

// ---- The record ----

struct Element { // one borrowed page
    std::string into; // its file in this book
    std::string from; // the lending book's folder, seen from this one's
    std::string take; // its file in that book
    std::string at = {}; // the version that the lending book stood at; empty when it keeps no history
    std::string hash = {}; // of the text as it was taken
    std::string taken = {}; // when
    bool operator==(Element const&) const = default;
};
using Record = std::vector<Element>;

Result<Record> load_reuse(Path const& book_folder); // empty when the book borrows nothing
Result<void> save_reuse(Path const& book_folder, FileChanges& changes, Record const& record); // an empty one is removed
Result<Element> find_page(Record const& record, std::string_view into);
std::string fingerprint(std::string_view text);

// ---- How a page stands ----

enum class Standing {
    InStep,
    Behind,
    ChangedHere,
    Diverged,
    SourceMissing,
};
std::string_view name_of(Standing standing); // "changed-here"
std::string_view says(Standing standing); // "changed here"
Standing more_wanting(Standing one, Standing other); // a teaser stands as its most wanting chapter does

struct Side {
    std::optional<std::string> text = {}; // none where there is no text to read
    bool has_changed = false; // since the page was taken; a file that is gone has not
};
struct Sides {
    Side copy = {}, source = {};
    Standing standing() const;
};
Sides read_sides(Path const& book_folder, Element const& element);
Standing page_standing(Path const& book_folder, Element const& element);

struct BorrowedPage {
    Element element;
    Standing standing;
};
Result<std::vector<BorrowedPage>> borrowed_standing(Path const& book_folder); // in the order of the record

// What has changed since a page was taken. On both sides a passage's `mine` is the text as taken, its `theirs` that of today.
struct Drift {
    std::vector<diff::Passage> in_source = {}, here = {};
};
Result<Drift> page_drift(Path const& book_folder, Element const& element, Sides const& sides);

ir::Section page_section(std::string_view text, std::string_view page); // all blocks of the page, its headings too
std::optional<std::string> page_title(std::string_view text); // its first heading

// ---- Teasers ----

// The opening chapters of another book at the end of this one, behind a page that names that book.
struct Teaser {
    std::string opener; // that page, which is this book's own
    std::string title;
    std::vector<Element> chapters = {};
};
Result<std::vector<Teaser>> find_teasers(Path const& book_folder); // sorted by `opener`
std::vector<Teaser> find_teasers(Path const& book_folder, Record const& record);

std::string teaser_stem(std::string_view title); // the names of all its files begin so
std::string teaser_opener(std::string_view stem);
std::string teaser_chapter(std::string_view stem, std::size_t number, Path const& taken_file);
std::string opening_page(std::string_view title);
bool is_teaser_file(std::string_view file);
bool is_teaser_opener(std::string_view file);

// ---- Borrowing ----
// Each of these leaves its steps in `changes`, so that a refusal can be undone.

Result<Path> lending_folder(Path const& named); // without links
Result<void> check_is_book(Path const& folder);

struct Borrowed {
    std::vector<Element> pages = {};
    std::vector<std::string> other_pictures = {}; // sources for which this book has a different picture, and shows that
};

// With a stem the files become the chapters of that teaser; without one they keep their paths.
Result<Borrowed> borrow_pages(Path const& book_folder, FileChanges& changes, Path const& named_lender, std::span<std::string const> names,
    std::optional<std::string_view> stem = {});

enum class Edits {
    Keep,
    WriteOver
};
Result<Borrowed> update_page(Path const& book_folder, FileChanges& changes, std::string const& into, Edits edits); // no pages: it was in step
Result<void> detach_page(Path const& book_folder, FileChanges& changes, std::string const& into); // its file stays

}
