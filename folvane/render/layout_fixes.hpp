// What typesetting found to correct in a laid-out book. It never edits a source: it notes the correction here and has
// the whole book written and set again. The generator reads this record, so it lies below both.
#pragma once

#include <cstdint>
#include <map>
#include <optional>
#include <string>

namespace folvane::render {

struct LayoutFixes {
    std::optional<std::uint64_t> widow_cost = {}, orphan_cost = {}; // percentages in place of the design's
    std::map<std::string, std::uint64_t, std::less<>> chapter_lines = {}; // section id: empty lines after its opening
    std::map<std::uint64_t, double> fills = {}; // paragraph, counted from 1: points before it, in place of the usual space
    double notes_lift = 0; // points by which the foot of the text area is raised on every page
    std::map<std::string, std::string, std::less<>> contents_pages = {}; // section id: page number that the contents show
    bool operator==(LayoutFixes const&) const = default;
};

}
