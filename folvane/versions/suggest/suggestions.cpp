/*
 * Turns the steps of a proposal into suggestions for the author, and edits into new text for the
 * chapter files. For suggestions_of, one Places serves all steps and supplies words and splices by
 * the step's index in the whole list. Edits point at blocks by their index in the file as it was
 * read, so they hold only while the disk has that same text, which are_current checks. apply then
 * gathers them by file and hands each new text to FileChanges.
 */
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/project/unreadable.hpp"
#include "folvane/versions/suggest/places.hpp"

#include <algorithm>
#include <map>
#include <ranges>

namespace folvane::suggest {

namespace {

using proposals::Step;

// Or the title of its chapter. Its neighbours may wait for an answer of their own.
std::string text_before(proposals::Steps const& steps, std::size_t at)
{
    // The test sees the index before it is lowered, the body after: from 3 it looks at 2, 1 and 0,
    // and from 0 at nothing.
    for (auto const chapter = steps[at].chapter; at-- > 0 && steps[at].chapter == chapter;)
        for (auto const& part : steps[at].expected() | std::views::reverse)
            if (!part.text.empty())
                return part.text;
    return "";
}

void add_line(std::string const& line, std::string& lines)
{
    if (!line.empty())
        lines += "\n" + line;
}

Suggestion suggestion_of(proposals::Steps const& steps, std::size_t at, written_book::WrittenBook const& sent, Places const& places)
{
    auto const& step = steps[at];
    Suggestion suggestion { .id = step.id, .chapter = sent.name_of(step.chapter), .source = places.source(at), .follows = step.follows, .taken = step.taken };
    suggestion.before = places.words(at, Places::Side::Was);
    suggestion.after = places.words(at, Places::Side::Now);
    // Steps that moved along add their words here. The last of them that has something now decides
    // what the move stands behind.
    for (auto const one : places.moved_with(at)) {
        add_line(places.words(one, Places::Side::Was), suggestion.before);
        add_line(places.words(one, Places::Side::Now), suggestion.after);
        if (steps[one].now.empty())
            continue;
        suggestion.kind = Suggestion::Kind::Move;
        suggestion.moves_behind = text_before(steps, one);
    }
    // This comes after the loop because a new chapter or a split overrides the move found there.
    if (step.kind == Step::Kind::NewChapter) {
        suggestion.kind = Suggestion::Kind::NewChapter;
        suggestion.after = proposals::text_of(step.now);
    } else if (step.was.empty() && step.now.size() == 1 && step.now[0].kind == proposals::Part::Kind::Title) {
        suggestion.kind = Suggestion::Kind::Split;
    } else if (step.moved_to) {
        suggestion.kind = Suggestion::Kind::Move;
        suggestion.moves_behind = text_before(steps, *step.moved_to);
    }
    if (suggestion.source.empty())
        suggestion.source = sent.book.sections[step.chapter].source.value_or("");
    suggestion.forward = places.forward(at);
    suggestion.backward = places.backward(at);
    if (!suggestion.forward) {
        suggestion.mine = places.own_words(at);
        suggestion.mine_by = places.whose_words(at);
    } else if (auto own = places.words_that_stay(at); !own.empty()) {
        // Relies on words_that_stay being empty for a step without moved_to, which is read
        // unchecked below.
        suggestion.mine = std::move(own);
        suggestion.after = proposals::text_of(steps[*step.moved_to].now);
    }
    return suggestion;
}

}

std::vector<Suggestion> suggestions_of(
    proposals::Steps const& steps, written_book::WrittenBook const& sent, written_book::Shared const& mine, std::function<OtherChanges()> read_others)
{
    Places const places(steps, sent, mine, std::move(read_others));
    std::vector<Suggestion> suggestions;
    for (std::size_t at = 0; at < steps.size(); ++at) {
        // Skipped steps still count in the index, by which Places and text_before find their
        // neighbours.
        if (!steps[at].id.empty() && !steps[at].is_told_by_another())
            suggestions.push_back(suggestion_of(steps, at, sent, places));
    }
    return suggestions;
}

bool are_current(Edits const& edits, std::filesystem::path const& book_folder)
{
    return std::ranges::all_of(edits, [&](Edit const& edit) {
        // A file without text passes here; apply refuses it.
        return !edit.file->text || project::read_chapter_text(book_folder / edit.file->name) == *edit.file->text;
    });
}

// With blocks A, B, C, an edit at 1 that removes 1 and puts X, and one at 3 that puts Y, give A,
// X, C, Y. Places never shift, as all count the old blocks.
ir::Blocks blocks_with(written_book::File const& file, std::span<Edit const> edits)
{
    std::vector<bool> is_removed(file.blocks.size());
    // Edits at the same place keep the order in which they were given.
    std::multimap<std::size_t, Edit const*> by_place;
    for (auto const& edit : edits) {
        by_place.emplace(edit.at, &edit);
        for (auto const place : edit.removes)
            is_removed[place] = true;
    }
    ir::Blocks blocks;
    // Goes one past the last block, so that an edit can add to the end.
    for (std::size_t at = 0; at <= file.blocks.size(); ++at) {
        auto const [first, end] = by_place.equal_range(at);
        for (auto edit = first; edit != end; ++edit)
            std::ranges::transform(edit->second->puts, std::back_inserter(blocks), [](auto const& block) { return *block; });
        if (at < file.blocks.size() && !is_removed[at])
            blocks.push_back(file.blocks[at]);
    }
    return blocks;
}

Result<void> apply(Edits const& edits, FileChanges& changes)
{
    // All edits of a file must go into one rewriting, since each starts from the old text.
    std::map<std::string, Edits> by_file;
    for (auto const& edit : edits)
        by_file[edit.file->name].push_back(edit);
    for (auto const& [name, own] : by_file) {
        auto const& file = *own.front().file;
        if (!file.text)
            return fail("only text manuscripts can be edited here");
        auto const text = TRY(chapter::chapter_text(*file.text, blocks_with(file, own)));
        TRY(changes.rewrite(name, text, *file.text));
    }
    return {};
}

}
