// Word documents, read into blocks of the book model. This is the one place where they come in. Beside the text it gives
// what an editor marked in it, and tells what it guessed. A reading keeps nothing and may run on any thread.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"

#include <cstdint>
#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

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

inline constexpr Guesses no_guesses { false, false, false, false, false, false, false, false, false };

// Which guesses were taken, and on what evidence.
struct ImportReport {
    struct RepeatedLine {
        std::string text;
        std::uint64_t count = 0; // of the chapters that it stood above
        bool operator==(RepeatedLine const&) const = default;
    };

    std::vector<std::string> chapter_numbers = {}, numbers_alone = {}, titles_in_contents = {}, named_sections = {}; // what became headings
    std::vector<std::string> numbers_above_titles = {}; // lines that went into the titles below them
    std::vector<RepeatedLine> lines_above_chapters = {}; // what was taken out
    std::vector<std::string> details_left_out = {}, pages_in_front = {}; // lines of the first pages, and the first words of those that stay
    bool has_typed_contents = false; // the list was taken out
    std::optional<std::string> closing_line = {}; // "THE END", which is no chapter
    bool has_styled_headings = false, has_prominent_lines = false; // some are bold, or larger than the text
    std::optional<std::string> lone_title = {};
    std::uint64_t headings = 0, lines_alone = 0, typed_lists = 0;
    std::uint64_t indents_typed = 0; // paragraphs that lost white space at their ends
    std::uint64_t images = 0; // the pictures that stand in the blocks
    bool operator==(ImportReport const&) const = default;
};

// One tracked change, or a deletion and the insertion behind it.
struct ChangeSuggestion {
    std::string id = {}; // of the first change
    std::vector<std::string> change_ids = {};
    std::string author = {};
    std::string kind = {}; // "add", "cut" or "rewrite"
    std::string removed = {}, added = {};
    std::string chapter = {}; // the latest heading of level 1, by its style
    std::string before = {}, after = {}; // the paragraph without and with the suggestion
    bool adds_text = false;
    bool operator==(ChangeSuggestion const&) const = default;
};

// What the document doesn't give is empty.
struct ImportedComment {
    std::string id = {}, author = {}, date = {}; // the date as it is written
    std::string text = {};
    std::string chapter = {};
    std::string about = {}; // the words that it marks
    std::string para_id = {}; // what replies know it by
    std::string thread = {}; // the `para_id` of the comment that opens its thread; empty when it opens one itself
    std::string passage = {}; // the paragraph that it stands in
    bool operator==(ImportedComment const&) const = default;
};

// A paragraph as an editor left it, with both sides of its changes.
struct ReviewParagraph {
    struct Run {
        std::string text;
        std::string change = {}; // "ins", "del" or empty
        std::string author = {}, id = {}; // of the change
        bool operator==(Run const&) const = default;
    };

    std::string chapter = {};
    std::string kind = "para"; // "pending" in a list or quotation that goes on, "other" when `blocks` tells what it became
    std::vector<Run> runs = {};
    ir::Blocks blocks = {};
    bool heading = false; // of level 1
    bool operator==(ReviewParagraph const&) const = default;
};

struct ImportedDocument {
    ir::Blocks blocks = {}; // not yet cut into sections
    std::vector<ChangeSuggestion> suggestions = {};
    std::vector<ImportedComment> comments = {}; // in the order of their places in the text
    std::vector<ReviewParagraph> paragraphs = {}; // one for each paragraph with text
    ImportReport report = {};
    std::string language = {}; // that most of the text is in: "de"; empty when nothing says so
    std::optional<std::string> largest_line = {}; // of the first page, if one is larger than the others there
    std::optional<std::string> subtitle = {}; // the first line in Word's style of that name
    std::map<std::string, std::string> media = {}; // the pictures by the names that the blocks give them
};

// Tracked changes by their ids: true for one that was accepted. A change that isn't named counts as accepted. Only where
// decisions are given, be it none, does a paragraph whose mark no longer stands join the next one.
using DecidedChanges = std::optional<std::map<std::string, bool>>;

enum class Holds {
    WholeBook,
    OneChapter, // as one of several documents: then only heading styles, new pages and "Chapter 2" begin another
};

Result<ImportedDocument> read_file(std::filesystem::path const& path, DecidedChanges const& decided_changes = {}, Guesses const& guesses = {});
Result<ImportedDocument> read_docx(std::string_view bytes, DecidedChanges const& decided_changes = {}, Guesses const& guesses = {}, Holds holds = Holds::WholeBook);

// The same guesses for a text that has no styles at all. The lines of a song or a timeline are paragraphs in a group. No item is a title.
void guess_structure(ir::Blocks& blocks, Guesses const& guesses, std::span<std::size_t const> in_groups, std::span<std::size_t const> items, ImportReport& report);

// A section's title and subtitle are plain text. So their notes go to the end of the first paragraph below, and their pictures
// below the heading. A reading has done this for the split level 1.
void move_attachments_out_of_titles(ir::Blocks& blocks, std::uint8_t split_level);

std::optional<std::string> core_properties(std::string_view bytes); // the XML that names the document's title and author

struct NumberAlone {
    enum class Kind {
        Arabic,
        Roman
    };
    std::uint64_t value;
    Kind kind;
    bool operator==(NumberAlone const&) const = default;
};
std::optional<NumberAlone> read_number_alone(std::string_view text); // up to 12 digits or Roman letters, and nothing else

}
