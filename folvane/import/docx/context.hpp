// What a walk over a body knows beforehand, and what it writes down beside the blocks. A body is the document's text, a note
// or a comment.
#pragma once

#include "folvane/import/docx.hpp"
#include "folvane/import/docx/anchors.hpp"
#include "folvane/import/docx/numbering.hpp"
#include "folvane/import/docx/paragraph.hpp"
#include "folvane/import/docx/styles.hpp"

namespace folvane::import::docx {

enum class Structure {
    Whole,
    Flat, // in cells, notes and comments nothing is a heading, a scene break or a page break
};

struct WalkContext {
    Structure structure = Structure::Flat;
    std::set<std::string> quote_styles = {};
    ParagraphStyles paragraph_styles = {};
    ById<Look> run_styles = {};
    std::string language = {}; // of text without a mark
    ById<ListKind> list_kinds = {};
    Relationships relationships = {};
    ById<ir::Blocks> footnotes = {}, endnotes = {};
    DecidedChanges decided_changes = {};
};

struct Line { // a paragraph that may turn out to be a title
    std::size_t position; // among the blocks
    Standing standing;
};

inline constexpr char size_follows = '\n'; // in a picture's name, until pictures have their widths

struct WalkRecords {
    std::vector<ChangeSuggestion> suggestions = {};
    std::vector<ReviewParagraph> paragraphs = {};
    ImportReport report = {};
    CommentAnchors comment_anchors = {};
    std::vector<Line> lines = {};
    std::set<std::string> large_pictures = {}; // as high as several lines
    ById<std::uint32_t> picture_widths = {}; // in percent of the text's width, where it is less than most of it
    ById<std::size_t> languages = {}; // how much text is marked as being in each
    std::string last_paragraph_id = {}; // a comment is known to its replies by it
};

}
