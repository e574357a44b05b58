// Whether the lists of a document are numbered, and where they start. Only their outermost level counts.
#pragma once

#include "folvane/import/docx/package.hpp"

#include <cstdint>
#include <string_view>

namespace folvane::import::docx {

struct ListKind {
    bool ordered = false;
    std::int64_t start = 1;
};

ById<ListKind> read_numbering(std::string_view xml); // as far as it can be read

}
