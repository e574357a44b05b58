// One object for all equal text styles. A pointer that this table gave out stays good as long as the table lives, so
// paragraphs of several compiles compare their styles by their pointers.
#pragma once

#include "typst/model/text_style.hpp"

#include <cstddef>
#include <shared_mutex>
#include <unordered_set>

namespace folvane::typst {

class TextStyles {
public:
    TextStyle const* shared(TextStyle const& style); // from any thread

private:
    struct Hash {
        std::size_t operator()(TextStyle const& style) const;
    };
    std::shared_mutex lock_; // guards the set, never the styles in it: those don't change
    std::unordered_set<TextStyle, Hash> styles_;
};

}
