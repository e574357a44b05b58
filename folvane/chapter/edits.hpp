// The lines of a text, and changes to some of them.
#pragma once

#include "folvane/import/markdown.hpp"

#include <string>
#include <string_view>
#include <vector>

namespace folvane::chapter {

struct Edit {
    import::markdown::Lines place; // the lines that go; none for new ones in between
    std::vector<std::string> lines; // what comes in their place
    bool is_apart = false; // empty lines part it from its neighbours
    std::string blank = {}; // such an empty line, within a quotation ">"
    std::vector<std::string> written_before = {}; // what the writer makes of the blocks of the lines that go
    std::string remembered = {}; // these lines, when the blocks come from an earlier text
};

class TextLines {
public:
    explicit TextLines(std::string_view text);

    std::vector<std::string> lines;

    TextLines with(std::vector<Edit> edits) const;
    std::string text() const; // lines end in line feeds
    bool operator==(TextLines const&) const = default;

private:
    std::string byte_order_mark_;
};

bool is_blank_line(std::string_view line); // also within a quotation

}
