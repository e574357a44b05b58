// A column measured as if no page ever ended. How much of it stands between two lines is then a subtraction, so that a
// thousand ways to end its pages can be weighed without setting any of them.
#pragma once

#include "typst/layout/foot.hpp"

#include <compare>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace folvane::typst {

struct Spot { // a line or a frame, in one setting of its paragraph
    std::uint32_t passage = 0, line = 0;
    int more_lines = 0;
    auto operator<=>(Spot const&) const = default;
};

class Galley {
public:
    struct Row { // a line or a frame
        double top = 0, bottom = 0;
        double reading_bottom = 0; // of the last words or picture up to here: an ornament doesn't make a page look full
        double padding = 0; // what its containers keep free below it
        double head = 0; // how far down it stands when a page begins with it
        double lead = 0; // free height that no longer stands above it when a page ends before it
        double lines_before = 0; // a picture counts for as many as it is high
        double notes_before = 0, notes = 0, least_notes = 0; // heights: of all earlier notes, of its own, of their first lines
        std::vector<NoteColumn*> called = {};
        double white_charge = 0; // for a line more of the white above it; 0: there is none that may grow
        bool reads = false; // an ornament doesn't
        bool loose = false; // a page may end before it
        bool divided = false, full = false;
        bool begins_unseen = false; // a paragraph without an indent, for whoever turns the page after a full line
        bool begins_anew = false; // a quotation, a scene, or what follows them
        bool after_white = false, after_break = false; // it follows empty lines; it follows these or a quotation, or is the mark between scenes
        bool in_opening = false; // of the chapter
        bool is_figure = false; // a picture, a title with its text, a line of verse: the white that it leaves on the page before needs no excuse
    };

    struct Passage { // a paragraph or a frame
        Child const* child = nullptr;
        std::uint32_t first_row = 0, rows = 0;
        Variants const* variants = nullptr; // null: it stays as it is
    };

    // The children and the notes must live as long as the galley.
    Galley(Column const& column, NoteColumns& notes, TextArea const& area);

    std::vector<Passage> const& passages() const { return passages_; }
    Spot spot_of(Strip const& ink) const;
    Row const& row(Spot spot) const; // the line that a variant adds has the row of the one before it …
    double beyond(Spot spot) const { return spot.line < passages_[spot.passage].rows ? 0 : line_; } // … and stands so much lower

    std::uint32_t lines(Spot spot) const { return passages_[spot.passage].rows + spot.more_lines; } // of its passage
    bool ends_passage(Spot spot) const { return spot.line + 1 == lines(spot); }
    Spot next(Spot spot) const { return ends_passage(spot) ? Spot { spot.passage + 1 } : Spot { spot.passage, spot.line + 1, spot.more_lines }; }
    bool is_end(Spot spot) const { return spot.passage == passages_.size(); }

    bool may_begin_page(Spot spot) const;
    bool ends_divided(Spot spot) const; // in the middle of a word

private:
    Variants const* variants_of(Passage const& passage, Column const& column, std::uint32_t container) const;

    double line_;
    std::vector<Row> rows_ = {};
    std::vector<Passage> passages_ = {};
};

}
