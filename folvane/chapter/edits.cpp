/*
 * Turns a text into lines and back, and applies edits to them while keeping the empty lines
 * between blocks in order. The edits are sorted by place, and the untouched lines between them are
 * copied into a fresh list; the edit applied last decides which empty lines are dropped or added
 * next to it. Places count in the old lines, so one edit doesn't shift another.
 */
#include "folvane/chapter/edits.hpp"

#include "base/text.hpp"

#include <algorithm>

namespace folvane::chapter {

// An empty line belongs to a quotation only when both of its neighbours do.
static std::string parting_line(std::string const& above, std::string const& below, std::string const& blank)
{
    return above.starts_with(blank) && below.starts_with(blank) ? blank : "";
}

TextLines::TextLines(std::string_view text)
{
    constexpr std::string_view mark = "\xEF\xBB\xBF";
    if (text.starts_with(mark)) {
        byte_order_mark_ = mark;
        text.remove_prefix(mark.size());
    }
    // Pairs go first, as otherwise a carriage return with its line feed would give two line ends.
    auto const plain = text.contains('\r') ? replace_all(replace_all(text, "\r\n", "\n"), "\r", "\n") : std::string(text);
    for (auto line : lines_of(plain))
        lines.emplace_back(line);
}

std::string TextLines::text() const { return byte_order_mark_ + join(lines, "\n") + (lines.empty() ? "" : "\n"); }

TextLines TextLines::with(std::vector<Edit> edits) const
{
    std::ranges::stable_sort(edits, {}, [](Edit const& edit) { return edit.place.first; });
    auto changed = *this;
    auto& out = changed.lines;
    out.clear();
    auto is_open = [&] { return !out.empty() && !is_blank_line(out.back()); };
    std::size_t next = 0;
    Edit const* last = nullptr;
    // Taking B out of "A", "", "B", "", "C" leaves "A", "", "C": the output already ends in an
    // empty line, so the one behind B is skipped.
    auto copy_up_to = [&](std::size_t end) {
        // A block that has gone takes the empty lines behind it along. The one that is left is no line of a quotation that ends there.
        for (; last && last->lines.empty() && !is_open() && next < end && is_blank_line(lines[next]); ++next) {
            if (!out.empty() && out.back().size() > lines[next].size())
                out.back() = lines[next];
        }
        if (last && last->is_apart && is_open() && next < end && !is_blank_line(lines[next]))
            out.push_back(parting_line(out.back(), lines[next], last->blank));
        // The last edit is forgotten only once a line is copied behind it, so another edit at the
        // same spot still sees it.
        if (next < end)
            last = nullptr;
        for (; next < end; ++next)
            out.push_back(lines[next]);
    };
    for (auto const& edit : edits) {
        copy_up_to(edit.place.first);
        if (!edit.lines.empty() && is_open() && (edit.is_apart || (last && last->is_apart)))
            out.push_back(parting_line(out.back(), edit.lines.front(), edit.blank));
        std::ranges::copy(edit.lines, std::back_inserter(out));
        // Where places overlap, lines already taken out are not copied again.
        next = std::max(next, edit.place.end);
        last = &edit;
    }
    copy_up_to(lines.size());
    if (last && last->lines.empty()) {
        while (!out.empty() && is_blank_line(out.back()))
            out.pop_back();
    }
    return changed;
}

bool is_blank_line(std::string_view line) { return line.find_first_not_of("> \t") == line.npos; }

}
