/*
 * Cuts the Markdown of a chapter in two before a block, and joins two texts into one, with the
 * notes kept beside the text that calls them. A cut works out which labels each half needs, then
 * makes either half by taking lines out of the whole. Joining gives a new label to a definition
 * that its own text doesn't call when the other text mentions that label. Both work on the lines
 * of the source, so words that they don't touch stay as they were typed.
 */
#include "folvane/chapter.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/chapter/edits.hpp"
#include "folvane/import/markdown.hpp"

#include <algorithm>
#include <set>
#include <span>

namespace folvane::chapter {

namespace {

using import::markdown::Lines;
using import::markdown::SourcedBlock;
using import::markdown::SourcedNote;
using Labels = std::set<std::string>;

// Of the notes that the blocks refer to, also from within other notes.
Labels labels_in(std::span<SourcedBlock const> blocks, std::vector<SourcedNote> const& notes)
{
    Labels labels;
    std::vector<std::string> found;
    for (auto const& block : blocks)
        found.insert(found.end(), block.notes.begin(), block.notes.end());
    while (!found.empty()) {
        auto const label = std::move(found.back());
        found.pop_back();
        // A label met before is not followed again, which ends the search when notes name each
        // other.
        if (!labels.insert(label).second)
            continue;
        for (auto const& note : notes) {
            if (note.label == label)
                found.insert(found.end(), note.notes.begin(), note.notes.end());
        }
    }
    return labels;
}

// Gives one half: the lines of the other side go, definitions there that this half calls are
// copied to its end, and definitions here that only the other half calls go. One that neither
// calls stays where it is, and one that both call ends up in both.
std::string without(Lines other_side, TextLines const& text, std::vector<SourcedNote> const& notes, Labels const& labels_here, Labels const& labels_there)
{
    std::vector<Edit> edits { { other_side, {} } };
    Edit brought { { text.lines.size(), text.lines.size() }, {}, true };
    for (auto const& note : notes) {
        auto const place = note.source.lines;
        auto const is_there = other_side.first <= place.first && place.first < other_side.end;
        if (note.source.margin > 0) // within a quotation or a list, which stays in one piece
            continue;
        if (is_there && labels_here.contains(note.label))
            brought.lines.insert(brought.lines.end(), text.lines.begin() + std::ptrdiff_t(place.first), text.lines.begin() + std::ptrdiff_t(place.end));
        else if (!is_there && !labels_here.contains(note.label) && labels_there.contains(note.label))
            edits.push_back({ place, {} });
    }
    if (!brought.lines.empty())
        edits.push_back(std::move(brought));
    return text.with(std::move(edits)).text();
}

std::string with_uncalled_notes_apart(std::string_view own, std::string_view other)
{
    TextLines text(own);
    auto const [blocks, notes] = import::markdown::read_with_sources(text.text());
    auto const called = labels_in(blocks, notes);
    auto const stands_in = [](std::string_view text, std::string const& label) { return fold_case(text).contains(fold_case("[^" + label + "]")); };
    for (auto const& note : notes) {
        if (called.contains(note.label) || !stands_in(other, note.label))
            continue;
        auto label = note.label;
        // With "a" taken the first try is "a-2", and if either text has that as well, "a-3".
        for (int count = 2; stands_in(own, label) || stands_in(other, label); ++count)
            label = note.label + "-" + std::to_string(count);
        auto& line = text.lines[note.source.lines.first];
        line.replace(note.source.margin, line.find(']', note.source.margin) - note.source.margin, "[^" + label);
    }
    return text.text();
}

}

// There must be a block on either side of the cut: block is at least 1 and below the number of
// blocks.
std::pair<std::string, std::string> cut_before(std::string_view text, std::size_t block)
{
    TextLines const whole(text);
    auto const [blocks, notes] = import::markdown::read_with_sources(whole.text());

    // A comment right below a paragraph is about that one, any other about what follows.
    auto cut = blocks[block - 1].source.lines.end;
    while (cut < blocks[block].source.lines.first && !is_blank_line(whole.lines[cut]))
        ++cut;

    std::span const all(blocks);
    auto const labels_before = labels_in(all.first(block), notes), labels_behind = labels_in(all.subspan(block), notes);
    return {
        without({ cut, whole.lines.size() }, whole, notes, labels_before, labels_behind),
        without({ 0, cut }, whole, notes, labels_behind, labels_before),
    };
}

std::string joined(std::string_view first, std::string_view second)
{
    second.remove_prefix(import::markdown::length_of_metadata(second)); // in the middle it would be text
    auto const head = with_uncalled_notes_apart(first, second);
    // The second text is compared with the changed head, so that labels just made up there are
    // avoided too.
    return std::string(trim_end(head)) + "\n\n" + with_uncalled_notes_apart(second, head);
}

}
