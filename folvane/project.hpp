// A project is the folder of one book: a book file that says what the book is, a manuscript, pictures and designs. This
// module opens such a folder, reads it into the book model, and starts new ones. Nothing is kept between two calls:
// each one sees the folder as it is at that moment.
#pragma once

#include "base/result.hpp"
#include "base/toml.hpp"
#include "folvane/import/docx.hpp"
#include "folvane/ir.hpp"
#include "folvane/theme.hpp"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace folvane {
class FileChanges;
}

namespace folvane::project {

using Path = std::filesystem::path;

// A picture beside its chapter is found and named by its full path, unless the book is only read to be compared.
enum class PictureSources { Found,
    AsWritten };

struct Project {
    Path root; // the book folder, without links
    TomlTable config; // the whole book file
    Path book_file = {}; // in the root; it may be a link
    PictureSources picture_sources = PictureSources::Found;
};

Result<Project> open(Path const& path); // a book folder or a book file
Result<Project> open(Path const& folder, Path const& book_file); // by that file of the folder, as long as it is there
std::optional<Path> find_book_file(Path const& folder); // a .folvane file, else book.toml

// ---- The whole book ----

// Metadata, generated pages and chapters, numbered. A box set holds its member books one after the other.
Result<ir::Book> load_book(Project const& project);

std::string theme_name(Project const& project);
Result<Theme> load_theme(Project const& project, std::optional<std::string_view> name = {}); // the book's own unless one is named

// Changes whenever something would look different. Typesets, previews and checks are found by it.
std::uint64_t fingerprint(ir::Book const& book, std::string_view theme_name, Theme const& theme);

// The files of all pictures that the book or its design names, there or not, with those prepared for print beside them.
std::vector<Path> picture_files(Path const& book_folder, ir::Book const& book, Theme const& theme);

struct BoxSetEntry {
    Path path; // of the member's folder or book file
    std::optional<std::string> title = {};
};
std::vector<BoxSetEntry> box_set_books(Project const& project);
bool is_box_set(Project const& project);
bool chapter_number_restart_at_part(Project const& project);
void absolute_picture_source(Path const& folder, std::string& source); // files become full paths, addresses stay

// ---- The manuscript ----

Result<std::vector<Path>> manuscript_files(Project const& project); // in reading order
std::string manuscript_patterns(Project const& project); // what finds them, as a message shows it: ["manuscript/*.md"]
bool has_build_order(Project const& project); // the author put the files in an order

// What a pattern such as "manuscript/**/*.md" finds below a folder, sorted. A refusal says where the pattern is at fault.
Result<std::vector<Path>> expand_manuscript_pattern(Path const& folder, std::string_view pattern);

Result<std::vector<ir::Section>> read_manuscript(Project const& project);
Result<std::vector<ir::Section>> read_manuscript_file(Project const& project, Path const& file); // its ids may be those of other files too

using ImportSettings = import::docx::Guesses;
Result<ir::Blocks> import_manuscript_file(Path const& file, ImportSettings const& settings, Path const& book_folder);

bool is_word_document(Path const& file); // by its name
Result<import::docx::ImportedDocument> read_word_document(Path const& file, ImportSettings const& settings); // a refusal names the file
// Writes what isn't there yet below .folvane/media, and points the blocks at it.
Result<void> store_chapter_pictures(Path const& book_folder, Path const& file, import::docx::ImportedDocument& document);
std::string picture_file_name(std::string_view name); // for a picture of a Word document

ImportSettings import_settings(Project const& project);
bool set_import_setting(ImportSettings& settings, std::string_view key, bool on); // false when there is no such setting
Result<void> write_import_settings(Project const& project, ImportSettings const& settings);

// Names for new files and folders.
std::string slug_for_disk(std::string_view title, std::string_view fallback); // cut where a title is too long for a file name
std::vector<std::uint32_t> file_number_prefix(std::vector<Path> const& files); // of "03-storm.md" it is 3; files without one give none
std::string default_title(std::string_view section_kind);
std::string chapter_file_name(Path const& folder, std::string_view prefix, std::string_view title, std::string_view fallback); // not taken yet

// ---- What the book file says ----

Result<ir::Metadata> read_metadata(Project const& project);

Path output_folder(Project const& project);

// What a file in that folder is called. The format is "epub", "pdf", "html" or "cover"; all stores get the same cover.
std::string built_file_name(std::string_view title, std::string_view format, std::optional<std::string_view> store = {});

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

struct StoreEntry {
    std::string key, name;
    std::optional<std::string> review_url = {};
    std::optional<std::string> buy_url = {};
};
std::vector<StoreEntry> stores(Project const& project);

// ---- Generated pages ----

void front_matter(Project const& project, ir::Book& book); // puts them before the book's own sections

struct Placement {
    bool in_print = true, in_ebook = true;
    bool operator==(Placement const&) const = default;
};
Placement page_placement(TomlValue const* value); // null when the book file says nothing

// These take the [frontmatter] table, or null when there is none.
std::string_view disclaimer_kind(TomlTable const* frontmatter); // "none", "fiction", "nonfiction" or "custom"
std::string disclaimer_text(std::string_view language, TomlTable const* frontmatter);

std::vector<std::string> split_paragraphs(std::string_view text);
ir::Block noindent_paragraph(std::string_view text);

// How the page editor shows a generated page.
struct PageField {
    std::string_view key, label, control; // "text", "lines" or "choice"
    std::string_view help = {};
    std::span<std::pair<std::string_view, std::string_view> const> choices = {}; // stored value and label
    bool in_frontmatter = false; // else the key stands in [book]
};
struct GeneratedPage {
    std::string_view kind, label, description;
    std::span<PageField const> fields;
    std::string_view frontmatter_key; // says which editions have the page; empty for the dedication
};
GeneratedPage const* generated_page_kind(std::string_view kind); // null for every other page

// ---- New books ----

// A document that a new book starts from.
struct ImportedSource {
    std::vector<ir::Section> sections = {};
    std::map<std::string, std::string> pictures = {}; // bytes by name
};
Result<ImportedSource> import_source(std::string_view name, std::string_view bytes, ImportSettings const& settings = {});

struct StartingDocument {
    std::string name, bytes;
    ImportedSource content;
};
enum class KeepDocument { No,
    Yes };

// Lays out the folder of a new book, with the chapters of the document if there is one, and starts its history.
// Gives the number of chapters that the document had.
Result<std::size_t> start_book(Path const& folder, std::string_view title, std::string_view author,
    std::optional<StartingDocument> document = {}, KeepDocument keep = KeepDocument::No);

// The steps of it.
Result<void> create_book(Path const& folder, std::string_view title, std::string_view author);
std::string book_file_name(std::string_view title);
Result<void> store_imported_pictures(Path const& book_folder, std::vector<ir::Section>& sections, std::map<std::string, std::string> const& pictures);
void point_at_stored_pictures(Path const& book_folder, std::vector<ir::Section>& sections, std::map<std::string, std::string> const& pictures); // writes nothing
Result<std::size_t> write_imported_chapters(Path const& book_folder, std::vector<ir::Section> const& sections, FileChanges& changes); // replaces the manuscript
std::map<std::string, std::string> imported_chapter_files(std::vector<ir::Section> const& sections); // texts by file name
Result<void> keep_imported_source(Path const& book_folder, std::string_view name, std::string_view bytes);

}
