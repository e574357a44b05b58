/*
 * Follows nested runs down their outer edge to a leaf, and tells whether two neighbours touch with
 * a note on both sides.
 */
#include "folvane/render/note_marks.hpp"

namespace folvane::render {

enum class End {
    First,
    Last
};

static bool has_note_at(End end, ir::Inline const& run)
{
    auto const look = [&]<typename Kind>(Kind const& kind) {
        // An empty container counts as no note; nothing beside it is looked at.
        if constexpr (requires { kind.c; })
            return !kind.c.empty() && has_note_at(end, end == End::First ? kind.c.front() : kind.c.back());
        else
            return std::is_same_v<Kind, ir::Note>;
    };
    return std::visit(look, run.kind);
}

bool note_marks_meet(ir::Inline const& first, ir::Inline const& second) { return has_note_at(End::Last, first) && has_note_at(End::First, second); }

}
