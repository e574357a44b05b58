// Compares what two texts say, paragraph by paragraph, and two books, chapter by chapter. How a paragraph is set plays no
// part, nor where in its chapter it stands. Nothing here reads a file.
#pragma once

#include "base/json.hpp"
#include "folvane/ir.hpp"

#include <cstdint>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace folvane::diff {

// ---- Paragraphs ----

// Adds one text for each paragraph, heading, line of verse or message that has words, in reading order. Other things
// stand for themselves: "[scene break]", "[image map.png The bay]".
void paragraph_texts(ir::Blocks const& blocks, std::vector<std::string>& texts);

struct Passage { // both texts: the paragraph was reworded
    std::optional<std::string> mine = {}; // of the first, or earlier, side
    std::optional<std::string> theirs = {};
    bool operator==(Passage const&) const = default;
};

// The reworded paragraphs, which share two fifths of their words; then the removed ones, then the added ones.
std::vector<Passage> paragraph_changes(ir::Blocks const& first, ir::Blocks const& second);

// ---- Sections ----

// A title here is the section's id where it has none.
struct Added {
    std::string title;
    ir::SectionKind kind;
    std::uint64_t words = 0;
};
struct Removed {
    std::string title;
    ir::SectionKind kind;
    std::uint64_t words = 0;
};
struct Moved {
    std::string title;
    std::uint64_t from = 0, to = 0; // counted from 0
};
struct Retitled {
    std::string before, after;
};
struct Edited {
    std::string title;
    std::vector<Passage> passages = {};
    std::uint64_t words_before = 0, words_after = 0;
    // Only paragraphs that share half their words count as reworded: the passages may pair more.
    std::uint64_t paragraphs_added = 0, paragraphs_removed = 0, paragraphs_reworded = 0;
};
struct SectionChange {
    std::variant<Added, Removed, Moved, Retitled, Edited> kind;
};

Edited section_edit(ir::Blocks const& before_blocks, ir::Section const& after);

struct SectionPair {
    std::size_t before = 0, after = 0; // places in the two lists
    bool operator==(SectionPair const&) const = default;
};

std::vector<SectionPair> moved_among(std::vector<SectionPair> pairs); // all but the longest run that kept its order

// Adds pairs among the sections that are in none yet: those that share at least half their paragraphs. Each earlier
// section in turn takes its best match, and of equal ones the first.
void pair_by_content(std::span<ir::Section const> before, std::span<ir::Section const> after, std::vector<SectionPair>& pairs);

// ---- Books ----

struct FieldChange {
    std::string field, before, after;
};
void note_field_change(std::vector<FieldChange>& changes, std::string_view field, std::string before, std::string after); // if they differ

struct Delta {
    std::vector<FieldChange> metadata = {};
    std::vector<SectionChange> sections = {}; // removed, added, retitled and edited, moved
    std::uint64_t words_before = 0, words_after = 0;

    bool empty() const { return metadata.empty() && sections.empty(); }
};

// Sections are paired by id, and the rest by content.
Delta delta(ir::Book const& before, ir::Book const& after);

// ---- For the page ----

struct ChapterCounts { // of one side, when a pass lands
    std::uint64_t words = 0, paragraphs_added = 0, paragraphs_removed = 0, paragraphs_reworded = 0;
    bool deleted = false;
};

Json delta_to_json(Delta const& delta);
void passages_to_json(Json& object, std::vector<Passage> const& passages); // sets its member "passages"
void counts_to_json(Json& object, std::string const& member, ChapterCounts const& counts);

}
