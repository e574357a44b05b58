// What the columns of one stretch of the document share while it is composed, on one thread: where they note what they
// meet, whom they ask, and how deep they are in it.
#pragma once

#include "typst/introspection/answers.hpp"
#include "typst/layout/children.hpp"
#include "typst/layout/workshop.hpp"

#include <limits>
#include <string_view>
#include <vector>

namespace folvane::typst {

constexpr auto endless = std::numeric_limits<double>::infinity();

struct Region { // the container: what ratios count, and where lines end
    double width = endless, height = endless;
};

struct Stage {
    Workshop& workshop;
    Answers const& answers;
    Record& record;
    Region text_area = {}; // of the page, for its notes …
    Styles page_styles = {}; // … as are these
    int trials = 0; // measurements under way, one in another: they leave no traces
    int containers = 0; // under way, one in another
    int tables = 0; // the same
    int list_depth = 0;
    std::vector<NoteCall>* notes_in_note = nullptr; // while a note is composed: those that it calls

    bool gave_up = false; // something goes on for ever: what is left of the text is passed over

    // Whether so many things lie one in another that this must be a mistake. It is then reported.
    bool too_deep(int depth, int deepest, Span span, std::string_view message);
    Location next_element() { return { workshop.source, ++record.last_element }; }
};

}
