// Pages that a book borrows from other books. A borrowed page is a copy in this book's own manuscript; `reuse.toml` says
// where it came from and what it looked like then. From that this module tells how copy and source have moved apart.
// Nothing is kept between two calls.
//
// A book may come from anybody, and its record with it. So every path in a record is tested before it is used, and a
// record that fails stands as one whose source is missing.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/project.hpp"
#include "folvane/reuse_record.hpp"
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

using reuse_record::BroughtPicture;
using reuse_record::Element;
using reuse_record::is_teaser_file;
using reuse_record::is_teaser_opener;
using reuse_record::load_reuse;
using reuse_record::Record;
using reuse_record::save_reuse;

Result<Element> find_page(Record const& record, std::string_view into);
std::string fingerprint(std::string_view bytes);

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

// Of another book's file. Reading that book's whole manuscript would store the pictures of its Word chapters there.
std::vector<ir::Section> sections_as_they_stand(project::Project const& project, Path const& file);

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
std::string opening_page(std::string_view title, std::string_view language);

// ---- Borrowing ----
// Each of these leaves its steps in `changes`, so that a refusal can be undone.

Result<Path> lending_folder(Path const& named); // without links
Result<void> check_is_book(Path const& folder);

using Borrowed = std::vector<Element>;

// The latest version of the lending book, or "". Its history may be slow, so it is asked before anybody has to wait.
std::string current_version(Path const& named_lender);
std::string current_version_behind(Path const& book_folder, std::string const& into); // of the book that a page came from

// With a stem the files become the chapters of that teaser; without one they keep their paths.
Result<Borrowed> borrow_pages(Path const& book_folder, FileChanges& changes, Path const& named_lender, std::string const& version,
    std::span<std::string const> names, std::optional<std::string_view> stem = {});

enum class Edits {
    Keep,
    WriteOver
};
Result<Borrowed> update_page( // empty: it was in step
    Path const& book_folder, FileChanges& changes, std::string const& into, Edits edits, std::string const& version);
Result<void> detach_page(Path const& book_folder, FileChanges& changes, std::string const& into); // its file stays

}
