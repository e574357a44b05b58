// An editor's proposals, beside the book as its author has it today. They are never stored: each time they are worked out anew
// and looked for in the author's own chapters, by their words and wherever these now stand. Only the answers are kept.
// Nothing here knows passes or records.
#pragma once

#include "base/result.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/versions/proposals.hpp"
#include "folvane/versions/written_book.hpp"

#include <algorithm>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace folvane::suggest {

// What makes one place of the author's files say one side of a suggestion.
struct Edit {
    std::shared_ptr<written_book::File const> file = {};
    std::size_t at = 0; // among its blocks
    std::vector<std::shared_ptr<ir::Block const>> puts = {}; // there
    std::vector<std::size_t> removes = {}; // by their places; the author may have written something between them
};
using Edits = std::vector<Edit>; // none where the book says so already; two for a paragraph that moves

struct Suggestion {
    enum class Kind {
        Text,
        Move, // `before` and `after` are the same, or a word was changed on the way
        Split, // a chapter begins here; `after` is its title
        NewChapter, // the same, and its text is new too. It comes when the pass lands
    };
    std::string id = {}, pass = {}, editor = {};
    Kind kind = Kind::Text;
    std::string chapter = {}; // the title that it went out with, or its id
    std::string source = {}; // the file where it is today, by its path below the book folder
    std::string before = {}, after = {}; // a line for each paragraph, with what was changed there since; empty for what was added, or cut
    std::string follows = {}; // the last paragraph before it that the editor left alone
    std::string moves_behind = {}; // the paragraph that the moved one comes to follow
    std::string mine = {}; // what the book has in its place, or what a moved paragraph goes on saying
    std::string mine_by = {}; // whose version that is, if the author has taken it from another editor
    std::optional<bool> taken = {}; // none while it is open
    std::optional<Edits> forward = {}, backward = {}; // none where the author has rewritten the place

    bool is_anchored() const { return forward.has_value(); }
    // The book has it already: the author has written it too, or has taken it from another editor. Nobody is asked.
    bool is_done() const { return !taken && forward && forward->empty() && kind != Kind::NewChapter; }
    // In a chapter that is kept as a Word document, which is never written: the author makes the change there.
    bool is_in_word() const
    {
        return forward && std::ranges::any_of(*forward, [](Edit const& edit) { return !edit.file->text; });
    }
    bool is_waiting() const { return !taken && is_anchored() && !is_done() && !is_in_word(); }
};

// What a copy of another pass says in other words. The author may have taken it since.
struct OtherChange {
    std::string editor;
    proposals::Part was, now;
};
using OtherChanges = std::vector<OtherChange>;

// In the order of the book that went out. The changes of others are read only where something in the author's book asks for them.
std::vector<Suggestion> suggestions_of(proposals::Steps const& steps, written_book::WrittenBook const& sent, written_book::Shared const& mine,
    std::function<OtherChanges()> read_others);

ir::Blocks blocks_with(written_book::File const& file, std::span<Edit const> edits); // all of them are about that file
bool are_current(Edits const& edits, std::filesystem::path const& book_folder); // the files say what they said then
Result<void> apply(Edits const& edits, FileChanges& changes); // all other lines of the files stay

}
