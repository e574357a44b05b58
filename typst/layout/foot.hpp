// The notes at the foot of one page: what an earlier page has left of them, and what the lines of this page call. A line
// takes room for its notes up to the first line of the last one, which may go on overleaf. Where they are long it takes room
// for the first line of the first: what then finds no room stands overleaf.
#pragma once

#include "typst/layout/flow.hpp"
#include "typst/layout/setter.hpp"

#include <cstddef>
#include <map>
#include <vector>

namespace folvane::typst {

struct NoteColumn {
    Column column;
    Progress progress;
};

// The columns of all notes that were met, each made once.
class NoteColumns {
public:
    explicit NoteColumns(double width)
        : width_(width)
    {
    }
    NoteColumn& of(Note const& note);
    std::vector<NoteColumn*> called_by(Strip const& strip);

private:
    double width_;
    std::map<Note const*, NoteColumn> columns_ = {}; // found by address, never gone through in order
};

struct NotePart { // what one page holds of a note
    NoteColumn* note = nullptr;
    std::size_t begin = 0, end = 0;
    double height = 0;
    bool operator==(NotePart const&) const = default;
    bool whole() const { return end == note->column.strips.size(); }
};

class Foot {
public:
    explicit Foot(TextArea const& area)
        : text_size_(area.text_size)
        , below_(area.below_notes())
        , most_promised_(area.size.height / 3)
    {
    }
    double height() const;
    double around_notes() const { return text_size_ + below_; } // the part of it that stays empty above and below them
    bool full() const; // a note goes on overleaf, and no line may follow
    bool empty() const { return parts_.empty(); }

    // How much more it takes for a line that calls these notes.
    double least(std::vector<NoteColumn*> const& notes) const;
    // The parts still to come begin where an earlier page has ended.
    void take(std::vector<NotePart> const& notes, double room);
    void take_new(std::vector<NoteColumn*> const& notes, double room);
    std::vector<NotePart> left_over() const;

    // From its upper edge downwards.
    void set(double top, double width, bool right_to_left, Frame& frame) const;

private:
    double before_first() const { return parts_.empty() ? around_notes() : 0; }
    double before_each() const { return 0.5 * text_size_; }

    double text_size_, below_;
    double most_promised_; // room for the notes of one line
    std::vector<NotePart> parts_ = {};
    std::vector<NotePart> waiting_ = {}; // notes of which this page holds nothing
};

}
