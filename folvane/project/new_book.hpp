// New books, from nothing or from a document that the author has.
#pragma once

#include "folvane/import/front_pages.hpp"
#include "folvane/project/word_documents.hpp"

#include <cstddef>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane {
class FileChanges;
}

namespace folvane::project {

using import::front_pages::BookDetails;

// A document that a new book starts from.
struct ImportedSource {
    std::vector<ir::Section> sections = {};
    std::map<std::string, std::string> pictures = {}; // bytes by name
    BookDetails details = {}; // with what its first pages say
    import::docx::ImportReport report = {};
    std::vector<std::string> missing_pictures = {}; // as the document names them
    bool is_encoding_sure = true; // otherwise some letters may be wrong
};

// What is known beside the document's name and bytes.
struct SourceSettings {
    ImportSettings guesses = {};
    BookDetails book = {}; // that starts from it
    std::optional<Path> folder = {}; // of the document, with the pictures that it names
};
Result<ImportedSource> import_source(std::string_view name, std::string_view bytes, SourceSettings const& settings = {});

struct StartingDocument {
    std::string name, bytes;
    ImportedSource content;
};
enum class KeepDocument {
    No,
    Yes
};

// Lays out the folder of a new book, with the chapters of the document if there is one, and starts its history.
// Gives the number of chapters that the document had.
Result<std::size_t> start_book(Path const& folder, std::string_view title, std::string_view author,
    std::optional<StartingDocument> document = {}, KeepDocument keep = KeepDocument::No);

// The first of these that a book has holds its pictures; if it has none, the first is made.
inline constexpr std::string_view picture_folder_names[] = { "figures", "images", "art", "media" };

// The steps of it.
Result<void> create_book(Path const& folder, std::string_view title, std::string_view author);
Result<void> store_imported_pictures(Path const& book_folder, std::vector<ir::Section>& sections, std::map<std::string, std::string> const& pictures);
void point_at_stored_pictures(Path const& book_folder, std::vector<ir::Section>& sections, std::map<std::string, std::string> const& pictures); // writes nothing
Result<std::size_t> write_imported_chapters(Path const& book_folder, std::vector<ir::Section> const& sections, FileChanges& changes); // replaces the manuscript
std::map<std::string, std::string> imported_chapter_files(std::vector<ir::Section> const& sections); // texts by file name
// Into the book file. What the author has changed since `before` was written there stays.
Result<void> write_details(Path const& book_folder, BookDetails const& before, BookDetails const& details);
Result<void> keep_imported_source(Path const& book_folder, std::string_view name, std::string_view bytes);

}
