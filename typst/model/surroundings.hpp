// What code inside the text may ask about the place where it stands, the pages, and the rest of the document. Layout
// answers, and remembers what was asked: answers that pages can change are asked for again in the next round.
#pragma once

#include "typst/document.hpp"
#include "typst/model/content.hpp"
#include "typst/model/styles.hpp"

#include <cstdint>
#include <optional>
#include <string>
#include <vector>

namespace folvane::typst {

struct PagePosition { // pages count from 1, points from the page's top left corner
    std::int64_t page = 1;
    Point at = {};
};

class Surroundings {
public:
    virtual ~Surroundings() = default;

    virtual Styles styles() const = 0; // text.size, par.leading, and what em means here
    // As large as it would be with these styles, on one line unless there is a width. It leaves no marks and no steps.
    // Mistakes inside it are layout's to report, and so is code that measures itself for ever.
    virtual Size measure(Content const& content, std::optional<double> width) = 0;

    virtual Location here() = 0;
    virtual PagePosition position(Location location) = 0;
    virtual std::optional<std::string> page_numbering(Location location) = 0; // none: pages without numbers

    virtual std::vector<Content> query(Selector const& selector) = 0; // in document order, each with its location
    virtual Value state(State const& state) = 0; // the last value set before this place
    virtual Value final_state(State const& state) = 0;
    virtual std::vector<std::int64_t> counter(Counter const& counter) = 0; // here
    virtual std::vector<std::int64_t> counter_at(Counter const& counter, Location location) = 0;
};

}
