// What the walk finds in the XML of a body, before anything is made of it: paragraphs and tables.
#pragma once

#include "folvane/import/docx/changes.hpp"
#include "folvane/import/docx/paragraph.hpp"

#include <set>
#include <variant>

namespace folvane::import::docx {

struct MarkedParagraph {
    WordParagraph standing = {}; // what its changes let stand
    std::vector<TextPiece> pieces = {}; // all its text, whether it stands or not
    std::vector<ChangeMark> changes_of_mark = {}; // of the mark at its end
    std::set<std::string> comments = {}; // the ids of those that are anchored in it
    bool is_drop_capital = false;
};

struct Item;
using Items = std::vector<Item>;

struct WordTable {
    struct Row {
        std::vector<Items> cells = {};
        std::vector<ChangeMark> changes = {}; // that add or cut the whole row
        bool is_head = false; // shown again on each page
    };
    std::vector<Row> rows = {};
};

struct Item {
    std::variant<MarkedParagraph, WordTable> kind;
};

}
