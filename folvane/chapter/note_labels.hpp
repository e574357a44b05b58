// Keeps the author's notes under their labels while a chapter changes. A note that says the same keeps its label and its
// definition; new words take the place of the old ones; a definition goes with its last reference.
#pragma once

#include "folvane/chapter/changes.hpp"
#include "folvane/chapter/edits.hpp"
#include "folvane/render/markdown.hpp"

#include <map>
#include <set>
#include <string>
#include <vector>

namespace folvane::chapter {

class NoteLabels {
public:
    // Notes that had one label may differ now. Then one of them gets a new label in `lines`, or its block is written anew.
    NoteLabels(import::markdown::SourcedChapter const& chapter, std::vector<Change>& changes, std::vector<std::string>& lines);

    void guard_every_mark(bool guards) { list_.guards_every_mark = guards; }

    // Each label with those in the words of its note behind it, as a list of notes takes them.
    std::vector<std::string> with_inner(std::vector<std::string> const& labels);

    // A list that knows the labels for the notes of a change.
    render::markdown::NoteList& list_for(Change const& change);

    // To the definitions, once all blocks are written. New ones come behind all that stands before the line `end`.
    std::vector<Edit> edits(std::vector<std::string> const& lines, std::size_t end);

private:
    struct Definition {
        import::markdown::SourcedNote const* note;
        CommonBlocks words;
        bool stays = true; // no change takes its lines
        std::string label;
    };

    void find_staying_definitions(std::vector<Change> const& changes);
    void keep_labels(std::vector<Change>& changes, std::vector<std::string>& lines);
    bool relabel(Change& change, std::size_t index, std::vector<std::string>& lines);
    void choose_labels(std::vector<Change> const& changes);
    std::string new_label(CommonNote const& note);
    void give_labels(std::string const& label, CommonNote const& note);

    void keep_inner_labels(std::string const& label);
    std::string label_for_inner(CommonNote const& note, std::string const& old_label);

    Definition* definition_of(std::string const& label); // the one that counts
    bool said(std::string const& label, CommonNote const& note); // in the old text

    std::vector<Definition> definitions_;
    std::set<std::string> old_labels_; // that blocks referred to
    std::map<std::string, CommonNote const*> notes_; // what each label stands for now
    std::map<std::string, std::vector<std::string>> new_labels_; // by the old ones
    std::vector<std::pair<std::string, CommonNote const*>> inner_notes_; // in the words of notes that are written anew
    std::set<std::string> inner_labels_; // in the words of all notes
    std::map<Change const*, std::vector<std::string>> chosen_;
    render::markdown::NoteList list_;
};

}
