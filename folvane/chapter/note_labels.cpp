/*
 * Decides under which label each note of a changed chapter stands, and what that does to the
 * definitions in the text. The constructor finds the definitions that stay, keeps labels where
 * only notes changed, and chooses labels for changes that are written anew. list_for then hands
 * the labels of one change to the writer and records the notes within its notes; edits comes last
 * and turns the result into new, changed and removed definitions. Notes and definitions are held
 * by pointer, so the chapter and the changes must stay in place meanwhile.
 */
#include "folvane/chapter/note_labels.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <iterator>

namespace folvane::chapter {

namespace {

using import::markdown::Lines;

// The end is not part of a range. New lines put in at 3 don't touch a definition from 3 to 8, but
// new lines at 5 fall inside it.
bool overlap(Lines left, Lines right) { return left.first < right.end && right.first < left.end; }

std::set<std::string> labels_in(import::markdown::SourcedChapter const& chapter)
{
    std::set<std::string> labels;
    for (auto const& note : chapter.notes)
        labels.insert(note.label);
    return labels;
}

std::vector<CommonNote const*> notes_in(CommonNote const& note) // directly in its words
{
    std::vector<CommonNote const*> notes;
    for (auto const& block : note.words)
        for (auto const& inner : block.notes)
            notes.push_back(&inner);
    return notes;
}

struct Reference { // "[^label]" in a line
    std::size_t line, start, length;
};
// Reads the bare lines, so a "[^label]" in code is found as well. relabel therefore checks the
// count before it changes one.
std::vector<Reference> references_in(std::vector<std::string> const& lines, Lines place, std::string const& label)
{
    std::vector<Reference> found;
    for (auto line = place.first; line < place.end; ++line) {
        auto const& text = lines[line];
        for (auto start = text.find("[^"); start != text.npos; start = text.find("[^", start + 1)) {
            auto end = text.find(']', start);
            if (end != text.npos && fold_case(text.substr(start + 2, end - start - 2)) == fold_case(label))
                found.push_back({ line, start, end + 1 - start });
        }
    }
    return found;
}

}

NoteLabels::NoteLabels(import::markdown::SourcedChapter const& chapter, std::vector<Change>& changes, std::vector<std::string>& lines)
    : list_(labels_in(chapter))
{
    for (auto const& note : chapter.notes)
        definitions_.push_back({ &note, common_form(note.blocks, Level::Inside), true, note.label });
    // These are the labels that blocks call themselves; one called only from within a note is not
    // among them.
    for (auto const& block : chapter.blocks)
        old_labels_.insert(block.notes.begin(), block.notes.end());
    // This runs twice: new_label needs to know what stays, and keep_labels can turn a change into
    // a written one, whose lines may take further definitions along.
    find_staying_definitions(changes);
    keep_labels(changes, lines);
    find_staying_definitions(changes);
    choose_labels(changes);
}

void NoteLabels::find_staying_definitions(std::vector<Change> const& changes)
{
    for (auto& definition : definitions_) {
        auto takes_its_lines = [&](Change const& change) { return change.kind != Change::Kind::NotesOnly && overlap(change.place, definition.note->source.lines); };
        definition.stays = std::ranges::none_of(changes, takes_its_lines);
    }
}

NoteLabels::Definition* NoteLabels::definition_of(std::string const& label)
{
    // The search starts at the end, since the last of several definitions under one label is the
    // one that counts.
    auto found = std::find_if(definitions_.rbegin(), definitions_.rend(), [&](Definition const& definition) { return definition.stays && definition.label == label; });
    return found == definitions_.rend() ? nullptr : &*found;
}

bool NoteLabels::said(std::string const& label, CommonNote const& note)
{
    // Asks by the label of the old text, even when the definition goes or has been given another
    // label by now.
    auto found = std::find_if(definitions_.rbegin(), definitions_.rend(), [&](Definition const& definition) { return definition.note->label == label; });
    return found != definitions_.rend() && says_the_same(found->words, note.words);
}

// Where the lines stay, the labels in them stay too, unless two notes under one label say different things.
void NoteLabels::keep_labels(std::vector<Change>& changes, std::vector<std::string>& lines)
{
    // Notes that say what they said before claim their label first. If one of two notes under "1"
    // has new words, that one has to move, whichever comes first in the text.
    for (auto says_the_same_as_before : { true, false }) {
        for (auto& change : changes) {
            auto const notes = change.now.notes();
            for (std::size_t at = 0; change.kind == Change::Kind::NotesOnly && at < notes.size(); ++at) {
                auto const& label = change.labels[at];
                if (said(label, *notes[at]) != says_the_same_as_before)
                    continue;
                auto [kept, is_new] = notes_.try_emplace(label, notes[at]);
                // When the reference can't be told from others, the whole change is written anew.
                // This also ends the loop over its notes.
                if (!is_new && !says_the_same(kept->second->words, notes[at]->words) && !relabel(change, at, lines))
                    change.kind = Change::Kind::Written;
            }
        }
    }
}

bool NoteLabels::relabel(Change& change, std::size_t index, std::vector<std::string>& lines)
{
    auto const old_label = change.labels[index];
    auto references = references_in(lines, change.place, old_label);
    // Labels a, b, a with index 2 give 1, so the second "[^a]" of the place is changed. Lines and
    // change.labels change together, which keeps this count right for the next call.
    auto before = std::count(change.labels.begin(), change.labels.begin() + static_cast<std::ptrdiff_t>(index), old_label);
    if (static_cast<std::size_t>(std::ranges::count(change.labels, old_label)) != references.size())
        return false;
    auto const& note = *change.now.notes()[index];
    // Holds the labels that have already replaced this one, so that notes with the same words
    // share a label.
    auto& known = new_labels_[old_label];
    auto same = std::ranges::find_if(known, [&](std::string const& label) { return says_the_same(notes_[label]->words, note.words); });
    if (same == known.end())
        same = known.insert(same, new_label(note));
    change.labels[index] = *same;
    notes_.emplace(*same, &note);
    auto [line, start, length] = references[static_cast<std::size_t>(before)];
    lines[line].replace(start, length, "[^" + change.labels[index] + "]");
    return true;
}

std::string NoteLabels::new_label(CommonNote const& note)
{
    auto label = list_.next_number();
    // Two joined chapters may define one label each. What the later definition had hidden comes to light under the new label.
    for (auto& definition : definitions_) {
        auto is_hidden = definition_of(definition.label) != &definition;
        // With "[^1]: A" above "[^1]: B" the label finds B. If a note that says A gets the new
        // label 3, the first definition becomes "[^3]: A" and none has to be added.
        if (is_hidden && definition.stays && says_the_same(definition.words, note.words)) {
            definition.label = label;
            break;
        }
    }
    return label;
}

void NoteLabels::choose_labels(std::vector<Change> const& changes)
{
    auto is_free = [&](std::string const& label, CommonNote const& note) { return !notes_.contains(label) || says_the_same(notes_[label]->words, note.words); };
    std::set<std::string> released;
    for (auto const& change : changes) {
        if (change.kind != Change::Kind::NotesOnly)
            released.insert(change.labels.begin(), change.labels.end());
    }
    // First the notes that have not changed, wherever their paragraphs went. Then new words under the labels that are left.
    auto take = [&](Change const& change, auto const& fits) {
        auto const notes = change.now.notes();
        // The key is the address of the change, by which list_for finds the labels again.
        auto& chosen = chosen_[&change];
        chosen.resize(notes.size());
        for (std::size_t at = 0; change.kind == Change::Kind::Written && at < notes.size(); ++at) {
            // An empty label means that none is chosen yet, so later rounds only fill the gaps.
            if (chosen[at].empty() && !(chosen[at] = fits(change, *notes[at])).empty())
                notes_.insert_or_assign(chosen[at], notes[at]);
        }
    };
    auto find = [](auto const& labels, auto const& fits) {
        auto found = std::ranges::find_if(labels, fits);
        return found == labels.end() ? std::string() : *found;
    };
    // Say a paragraph had 1 for A and 2 for B, and now has X and B. This round gives B its 2, and
    // the last round gives X the 1 that is left.
    for (auto const& change : changes) {
        take(change, [&](Change const& change, CommonNote const& note) {
            return find(change.labels, [&](std::string const& label) { return said(label, note) && is_free(label, note); });
        });
    }
    // A note whose paragraph moved finds its label among those of the change that took the old
    // lines.
    for (auto const& change : changes) {
        take(change, [&](Change const&, CommonNote const& note) {
            return find(released, [&](std::string const& label) { return said(label, note) && is_free(label, note); });
        });
    }
    for (auto const& change : changes) {
        take(change, [&](Change const& change, CommonNote const& note) {
            auto label = find(change.labels, [&](std::string const& label) { return !notes_.contains(label); });
            return label.empty() ? new_label(note) : label;
        });
    }
}

// Has to run before edits, which defines the notes within notes that are recorded here.
render::markdown::NoteList& NoteLabels::list_for(Change const& change)
{
    auto const notes = change.now.notes();
    auto const& chosen = chosen_[&change];
    for (std::size_t at = 0; at < notes.size(); ++at)
        give_labels(chosen[at], *notes[at]);
    return list_;
}

// The labels of the notes in its words follow its own.
void NoteLabels::give_labels(std::string const& label, CommonNote const& note)
{
    list_.give_labels({ label });
    auto const notes = notes_in(note);
    auto const* definition = definition_of(label);
    // Old inner labels are matched by position, which tells something only while the number of
    // notes is the same.
    auto const knows_them = definition && definition->note->notes.size() == notes.size();
    for (std::size_t at = 0; at < notes.size(); ++at) {
        auto const inner = label_for_inner(*notes[at], knows_them ? definition->note->notes[at] : "");
        inner_notes_.emplace_back(inner, notes[at]);
        inner_labels_.insert(inner);
        give_labels(inner, *notes[at]);
    }
}

std::string NoteLabels::label_for_inner(CommonNote const& note, std::string const& old_label)
{
    // A label may serve twice only for the same words, whether a block calls it or another note
    // does.
    auto const is_free = [&](std::string const& label) {
        auto const outer = notes_.find(label);
        auto const inner = std::ranges::find(inner_notes_, label, &std::pair<std::string, CommonNote const*>::first);
        return (outer == notes_.end() || says_the_same(outer->second->words, note.words)) && (inner == inner_notes_.end() || says_the_same(inner->second->words, note.words));
    };
    if (!old_label.empty() && is_free(old_label))
        return old_label;
    for (auto const& definition : definitions_)
        if (definition_of(definition.label) == &definition && says_the_same(definition.words, note.words) && is_free(definition.label))
            return definition.label;
    return list_.next_number();
}

std::vector<std::string> NoteLabels::with_inner(std::vector<std::string> const& labels)
{
    constexpr std::size_t enough = 10'000; // a chapter has no more, but notes may name each other
    std::vector<std::string> all;
    std::vector<std::string> waiting(labels.rbegin(), labels.rend());
    // If 1 calls 2 and 3, and 2 calls 4, the result is 1, 2, 4, 3: what a note calls comes before
    // its next neighbour. The labels wait in reverse, as they are taken from the back.
    while (!waiting.empty() && all.size() < enough) {
        all.push_back(std::move(waiting.back()));
        waiting.pop_back();
        if (auto const* definition = definition_of(all.back()))
            waiting.insert(waiting.end(), definition->note->notes.rbegin(), definition->note->notes.rend());
    }
    return all;
}

void NoteLabels::keep_inner_labels(std::string const& label)
{
    // This definition is left as it is, so what it calls has to stay too. A label that is already
    // there is not followed again, which ends the walk when notes name each other.
    auto const* definition = definition_of(label);
    for (auto const& inner : definition ? definition->note->notes : std::vector<std::string> {})
        if (inner_labels_.insert(inner).second)
            keep_inner_labels(inner);
}

std::vector<Edit> NoteLabels::edits(std::vector<std::string> const& lines, std::size_t end)
{
    std::vector<Edit> edits;
    std::vector<std::string> added;
    auto define = [&](std::string const& label, std::string const& text) {
        auto const written = render::markdown::write_definition({ label, text });
        auto definition = definition_of(label);
        if (!definition) {
            for (auto line : lines_of(written))
                added.emplace_back(line);
            return;
        }
        auto const& [_, blocks, source, inner_labels] = *definition->note;
        // What stands before the label, such as "> " in a quotation, is put before each new line
        // that isn't empty.
        auto const margin = lines[source.lines.first].substr(0, source.margin);
        auto const lines_for = [&](std::string const& written) {
            std::vector<std::string> found;
            for (auto line : lines_of(written))
                found.push_back(line.empty() ? "" : margin + std::string(line));
            return found;
        };
        Edit edit { source.lines, lines_for(written) };
        // The old words are written with a list of their own, which leaves the labels and notes of
        // list_ alone.
        render::markdown::NoteList old_notes;
        old_notes.give_labels(with_inner({ label }));
        old_notes.add({ without_line_ends(blocks) });
        auto const written_before = render::markdown::write_definition(old_notes.written().back());
        edit.written_before = lines_for(written_before);
        edits.push_back(std::move(edit));
    };
    std::set<std::string> done;
    auto settle = [&](std::string const& label, CommonNote const& note) {
        if (!done.insert(label).second)
            return;
        auto definition = definition_of(label);
        // With the same words the lines are not touched, and only the labels they call are marked
        // as needed.
        if (definition && says_the_same(definition->words, note.words))
            return keep_inner_labels(label);
        give_labels(label, note);
        list_.add(note.note);
        define(label, list_.written().back().text);
    };
    for (auto const& [label, note] : notes_)
        settle(label, *note);
    for (std::size_t at = 0; at < inner_notes_.size(); ++at) { // more may come
        // This is a copy, since settle can add to inner_notes_ and move its entries.
        auto const [label, note] = inner_notes_[at];
        settle(label, *note);
    }
    for (auto const& definition : definitions_) {
        auto const& [place, margin, parts] = definition.note->source;
        if (!definition.stays)
            continue;
        if (definition.label != definition.note->label) {
            // The words under a new label are the old ones, so only the first line changes.
            auto line = lines[place.first];
            line.replace(margin, line.find(']', margin) + 1 - margin, "[^" + definition.label + "]");
            // A definition goes only when a block called it before and it is now in neither notes_
            // nor inner_labels_. One that no block called is left to the author.
            edits.push_back({ { place.first, place.first + 1 }, { line } });
        } else if (old_labels_.contains(definition.label) && !notes_.contains(definition.label) && !inner_labels_.contains(definition.label))
            edits.push_back({ place, {} });
    }
    if (added.empty())
        return edits;

    while (end > 0 && is_blank_line(lines[end - 1]))
        --end;
    // New definitions follow directly on one that stays at the end of the text. Behind anything
    // else an empty line parts them from it.
    auto follows_definition = std::ranges::any_of(definitions_, [&](Definition const& definition) {
        return definition.stays && definition.note->source.lines.end == end && (notes_.contains(definition.label) || !old_labels_.contains(definition.label));
    });
    edits.push_back({ { end, end }, std::move(added), !follows_definition });
    return edits;
}

}
