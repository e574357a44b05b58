#include "typst/layout/foot.hpp"

#include <algorithm>

namespace folvane::typst {

namespace {

// As many strips as the room holds, and one line at least when it is forced. No single line is left behind,
// and no word divided, if it can be helped.
NotePart fitting(NoteColumn& note, std::size_t begin, double room, bool force)
{
    auto const& strips = note.column.strips;
    auto part = NotePart { &note, begin, begin, 0 };
    auto untorn = part;
    for (auto i = begin; i < strips.size(); ++i) {
        auto const is_last = i + 1 == strips.size();
        if (!is_last && !strips[i + 1].ink())
            continue;
        auto const height = stacked_height(note.column, begin, i + 1, note.progress);
        if (height > room + 0.1 && !(force && part.end == begin))
            break;
        part.end = i + 1;
        part.height = height;
        auto const is_divided = strips[i].text_line && strips[i].text_line->divided;
        if (is_last || (strips[i + 1].tie == Tie::Loose && !is_divided))
            untorn = part;
    }
    return untorn.end > begin ? untorn : part;
}

double first_height(NotePart const& part)
{
    return fitting(*part.note, part.begin, 0, true).height;
}

}

NoteColumn& NoteColumns::of(Note const& note)
{
    auto const [found, is_new] = columns_.try_emplace(&note);
    if (is_new) {
        found->second.column = make_column(note.children, width_);
        found->second.progress.broken.resize(found->second.column.containers.size());
    }
    return found->second;
}

std::vector<NoteColumn*> NoteColumns::called_by(Strip const& strip)
{
    std::vector<NoteColumn*> called;
    if (strip.calls_notes)
        for_each_rider(strip, [&](Rider const& rider, Point) {
            if (auto const* call = std::get_if<NoteCall>(&rider))
                called.push_back(&of(*call->note));
        });
    return called;
}

double Foot::height() const
{
    if (parts_.empty())
        return 0;
    auto height = around_notes();
    for (auto const& part : parts_)
        height += before_each() + part.height;
    return height;
}

bool Foot::full() const
{
    return !std::ranges::all_of(parts_, &NotePart::whole) || !waiting_.empty();
}

double Foot::least(std::vector<NoteColumn*> const& notes) const
{
    if (notes.empty())
        return 0;
    auto up_to_last = 0.0;
    for (auto* note : notes)
        up_to_last += before_each() + (note == notes.back() ? first_height({ .note = note }) : stacked_height(note->column, 0, note->column.strips.size(), note->progress));
    return before_first() + (up_to_last <= most_promised_ ? up_to_last : before_each() + first_height({ .note = notes.front() }));
}

// The first of them has been promised its first line. One that goes on overleaf lets no other stand behind it: there only the
// number says which note a line belongs to.
void Foot::take(std::vector<NotePart> const& notes, double room)
{
    for (auto const& note : notes) {
        if (full()) {
            waiting_.push_back(note);
            continue;
        }
        auto const part = fitting(*note.note, note.begin, room - height() - before_first() - before_each(), &note == &notes.front());
        (part.end > part.begin ? parts_ : waiting_).push_back(part);
    }
}

void Foot::take_new(std::vector<NoteColumn*> const& notes, double room)
{
    std::vector<NotePart> parts;
    for (auto* note : notes)
        parts.push_back({ .note = note });
    take(parts, room);
}

std::vector<NotePart> Foot::left_over() const
{
    std::vector<NotePart> left;
    for (auto const& part : parts_)
        if (!part.whole())
            left.push_back({ part.note, part.end, part.end, 0 });
    left.insert(left.end(), waiting_.begin(), waiting_.end());
    return left;
}

void Foot::set(double top, double width, bool right_to_left, Frame& frame) const
{
    if (parts_.empty())
        return;
    top += text_size_;
    auto const length = 0.3 * width;
    frame.items.push_back({ { right_to_left ? width - length : 0, top }, ShapeItem { .shape = Line { { length, 0 } }, .stroke = Stroke { .thickness = 0.5 } } });
    for (auto const& part : parts_) {
        top += before_each();
        set_strips(part.note->column, { part.begin, part.end, top, part.height }, part.note->progress, frame);
        top += part.height;
    }
}

}
