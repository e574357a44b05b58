// Whether the lists of a document are numbered, and where they start: for that only their outermost level counts. And what
// Word writes before headings that it numbers: "Chapter 1".
#pragma once

#include "folvane/import/docx/package.hpp"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace folvane::import::docx {

struct ListLevel {
    std::string format = "decimal", text = {}; // "upperRoman"; "Part %1, Chapter %2"
    std::int64_t start = 1;
};

struct ListKind {
    bool ordered = false;
    std::int64_t start = 1;
    std::array<ListLevel, 9> levels = {};
};

ById<ListKind> read_numbering(std::string_view xml); // as far as it can be read

// Counts the headings of a document as Word does.
class HeadingNumbers {
public:
    // What stands before this heading; nothing when its numbering shows nothing.
    std::string next(std::string const& numbering, ListKind const& kind, std::size_t level);

private:
    ById<std::array<std::int64_t, 9>> counts_; // of each numbering; 0 before its first
};

}
