// Word documents, read into blocks of the book model. This is the one place where they come in.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::import::docx {

// What the reader may guess about how a document was written. The names are those of the book file's [import] table.
struct Guesses {
    bool headings = true;
    bool named_sections = true;
    bool chapter_numbers = true;
    bool numbers_alone = true;
    bool titles_in_contents = true;
    bool lone_title = true;
    bool lines_above_chapters = true;
    bool typed_lists = true;
    bool lines_alone = true;

    std::optional<bool> get(std::string_view key) const; // none when no guess has that name
    bool operator==(Guesses const&) const = default;
};

struct GuessKey {
    std::string_view key;
    bool Guesses::*guess;
};
inline constexpr GuessKey guess_keys[] = {
    { "headings", &Guesses::headings },
    { "named_sections", &Guesses::named_sections },
    { "chapter_numbers", &Guesses::chapter_numbers },
    { "numbers_alone", &Guesses::numbers_alone },
    { "titles_in_contents", &Guesses::titles_in_contents },
    { "lone_title", &Guesses::lone_title },
    { "lines_above_chapters", &Guesses::lines_above_chapters },
    { "typed_lists", &Guesses::typed_lists },
    { "lines_alone", &Guesses::lines_alone },
};

struct ImportedDocument {
    ir::Blocks blocks = {};
    std::map<std::string, std::string> media = {}; // the pictures by the names that the blocks give them
};

// Tracked changes by their ids: true for one that was accepted. Without it every change counts as accepted.
using DecidedChanges = std::optional<std::map<std::string, bool>>;

Result<ImportedDocument> read_file(std::filesystem::path const& path, DecidedChanges const& decided_changes = {}, Guesses const& guesses = {});
Result<ImportedDocument> read_docx(std::string_view bytes, DecidedChanges const& decided_changes = {}, Guesses const& guesses = {});

}
