// What stands on one line, in the order of the text. Where the line's end cuts letters from their neighbours, they are
// shaped anew: a ligature falls apart, a hyphen comes behind.
#pragma once

#include "typst/text/break_places.hpp"
#include "typst/text/shaping.hpp"

#include <list>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::typst {

struct SetParagraph { // all that lines are made from
    Paragraph const& paragraph;
    ParagraphText const& text;
    ShapedText const& shaped;
    double width;
};

struct LinePart {
    ShapedRun const* run = nullptr; // null for an inset or a gap
    std::size_t placed = 0; // which of the text's placed pieces that is
    std::string_view text = {}; // the glyphs count its bytes
    std::vector<ShapedGlyph> const* glyphs = nullptr;
    std::size_t first = 0, last = 0; // the last is one too far
    std::uint32_t end = 0; // byte of the text
    std::uint32_t offset = 0; // of that text in the paragraph's
    std::uint8_t level = 0;

    std::string_view characters(Cluster const& cluster) const { return text.substr(cluster.begin, cluster.end - cluster.begin); }
    template <typename Visit> void for_each_cluster(Visit visit) const { typst::for_each_cluster(*glyphs, first, last, end, visit); }
};

class LineParts {
public:
    // `previous` ended the line before it; null for the first.
    LineParts(SetParagraph const& from, BreakPlace const* previous, BreakPlace const& end);
    LineParts(LineParts const&) = delete; // the parts point into it

    std::vector<LinePart> const& parts() const { return parts_; }
    std::vector<PlacedPiece> const& anchors() const { return anchors_; }

private:
    struct ShapedAnew {
        std::string text;
        std::vector<ShapedGlyph> glyphs;
    };

    void add_placed_before(std::uint32_t byte);
    void add_run(ShapedRun const& run);
    void add_glyphs(ShapedRun const& run, std::size_t first, std::size_t last, std::uint32_t end);
    void add_anew(ShapedRun const& run, std::uint32_t begin, std::uint32_t end);
    bool takes_what_is_left(LinePart const& part) const;
    std::uint8_t level_beside(std::size_t part) const;

    SetParagraph const& from_;
    BreakPlace const& end_;
    std::uint32_t begin_;
    std::vector<PlacedPiece>::const_iterator next_placed_;
    std::vector<LinePart> parts_;
    std::vector<PlacedPiece> anchors_;
    std::list<ShapedAnew> anew_;
};

}
