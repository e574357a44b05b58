// A chapter is a text and the blocks it is read as. This module tells whether two lists of blocks say the same, and
// writes changed blocks into the author's own text.
#pragma once

#include "folvane/ir.hpp"

#include <cstddef>
#include <functional>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace folvane::chapter {

// The first top-level block of `left` that `right` does not give back; nothing when both say the same. The length of
// `left` means that `right` says more.
std::optional<std::size_t> first_difference(std::vector<ir::Block> const& left, std::vector<ir::Block> const& right);
bool says_the_same(std::vector<ir::Block> const& left, std::vector<ir::Block> const& right);

// How the author wrote what has changed since, or gone. A paragraph that is pasted elsewhere or comes back by an undo gets its
// comments, its marks and its line ends again. Forms are those that this module compares blocks by.
class EarlierTexts {
public:
    struct Text {
        std::string authors, written; // and what the writer had made of it
    };
    void remember(std::string form, Text text);
    void add(EarlierTexts const& others); // where nothing is remembered yet
    Text const* find(std::string const& form) const; // null when there was none

private:
    std::map<std::string, Text> texts_;
    std::size_t bytes_ = 0;
};

// Takes the blocks as the editor sends them, empty paragraphs included. Every line that the blocks do not change stays
// as the author wrote it. It never refuses: whether the text holds the blocks is for the caller to check.
std::string rewrite(std::string_view old_text, std::vector<ir::Block> const& blocks, EarlierTexts* earlier = nullptr);

// What becomes of a chapter's text when it is to hold these blocks: the author's own lines wherever they still say the
// same. Refused when Markdown can't hold them. Whoever writes an existing chapter takes the text from here.
enum class Kind {
    Stays, // a part stays a part and a dedication a dedication, whatever it is called now
    FromTitle
};
struct Known { // of the open book
    EarlierTexts* earlier = nullptr;
    std::function<std::optional<ir::SectionKind>()> kind = {}; // that the chapter has now: its title alone may tell another
};
Result<std::string> chapter_text(std::string_view old_text, ir::Blocks const& blocks, Kind kind = Kind::Stays, Known const& known = {});

std::optional<ir::SectionKind> named_kind(ir::Heading const& heading); // when a class names one: {.part}

// Changes that class and nothing else. A title that tells the kind by itself needs none, unless a chapter may be called so; a
// part carries one always, since it gives its chapters their place.
void set_kind(ir::Heading& heading, ir::SectionKind const& kind);

// The text on both sides of a block: comments and lines as the author wrote them, each note with the words that refer to
// it. The block begins the second text, so it is not the first of the chapter.
std::pair<std::string, std::string> cut_before(std::string_view text, std::size_t block);

// One text behind the other. A note that nothing calls gets another label where the other text has its own too.
std::string joined(std::string_view first, std::string_view second);

// Blocks as lines to look at, for developers and tests: paragraph “The em(old) mare”.
std::string outline(std::vector<ir::Block> const& blocks);

}
