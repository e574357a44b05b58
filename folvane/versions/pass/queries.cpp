// What the author says and decides while a pass is out. Each changes the record and nothing else.
#include "folvane/versions/pass.hpp"

#include "base/text.hpp"
#include "base/time.hpp"
#include "folvane/project/details.hpp"

#include <algorithm>

namespace folvane::pass {

namespace {

// A change that fails returns before the save, so the record on disk stays as it was even if the
// pass in memory is half altered.
Result<Pass> change_record(Path const& book_folder, std::string_view name, std::function<Result<void>(Pass&)> const& change)
{
    auto pass = TRY(load_pass(book_folder, name));
    TRY(change(pass));
    TRY(save_pass(book_folder, pass));
    return pass;
}

// The pointer goes into the pass's own list and holds only until that list grows or shrinks. The
// last argument is just the word used in the message of failure.
Result<Query*> find_query(Pass& pass, std::string_view name, std::string_view id, std::string const& called)
{
    auto const found = std::ranges::find(pass.queries, id, &Query::id);
    if (found == pass.queries.end())
        return fail("there is no " + called + " " + std::string(id) + " in the " + std::string(name) + " pass");
    return &*found;
}

Message own_turn(std::string_view author, std::string_view text)
{
    return { .who = std::string(trim(author)), .mine = true, .at = utc_time_text(now()), .text = std::string(trim(text)) };
}

Result<std::string> only_open_pass(vcs::Repo const& repo)
{
    auto const open = TRY(open_passes(repo));
    if (open.empty())
        return fail("a note goes back to an editor, and none has the book. Send a pass first, then anything you write here travels with it.");
    if (open.size() > 1)
        return fail("say which editor this is for — two passes are open.");
    return open.front();
}

}

Result<std::string> author_name(project::Project const& project) { return TRY(project::read_metadata(project)).author; }

Result<Pass> add_note(project::Project const& project, vcs::Repo const& repo, std::string name, Note const& note)
{
    if (name.empty())
        name = TRY(only_open_pass(repo));
    // The turn is made before the checks so that they work on the trimmed text: a note of blanks
    // alone is refused as empty.
    auto const turn = own_turn(TRY(author_name(project)), note.text);
    if (turn.text.empty())
        return fail("write something first");
    return change_record(project.root, name, [&](Pass& pass) -> Result<void> {
        // The id comes from the chapter, what the note is about and its trimmed text, not from the
        // time or the passage. So “Why here?” and “ Why here? ” on the same spot get one id, and
        // the second is refused.
        auto const id = id_of({ note.chapter, note.about, turn.text });
        if (std::ranges::find(pass.queries, id, &Query::id) != pass.queries.end())
            return fail("you have already said that about this passage");
        pass.queries.push_back({
            .id = id,
            .author = turn.who,
            .raised = turn.at,
            .chapter = note.chapter,
            .about = note.about,
            .passage = note.passage,
            .text = turn.text,
            .messages = { turn },
        });
        return {};
    });
}

Result<Pass> reply_to_query(Path const& book_folder, std::string_view name, std::string_view id, std::string_view text, std::string_view author)
{
    if (trim(text).empty())
        return fail("write something to send back");
    return change_record(book_folder, name, [&](Pass& pass) -> Result<void> {
        auto* query = TRY(find_query(pass, name, id, "conversation"));
        query->messages.push_back(own_turn(author, text));
        // An answer brings back a conversation that had been set aside.
        query->dismissed = false;
        return {};
    });
}

// The same call sets a question aside and brings it back, according to the flag; its messages stay
// as they are.
Result<Pass> set_query_aside(Path const& book_folder, std::string_view name, std::string_view id, bool aside)
{
    return change_record(book_folder, name, [&](Pass& pass) -> Result<void> {
        auto* query = TRY(find_query(pass, name, id, "question"));
        query->dismissed = aside;
        return {};
    });
}

Result<Pass> describe_pass(
    Path const& book_folder, std::string_view name, std::optional<std::string> const& editor, std::optional<std::string> const& about)
{
    return change_record(book_folder, name, [&](Pass& pass) -> Result<void> {
        // No value leaves a field alone, while an empty or blank one clears it. With no editor
        // given and “ ” for what the pass is about, the editor stays and the other becomes empty.
        if (editor)
            pass.editor = trim(*editor);
        if (about)
            pass.about = trim(*about);
        return {};
    });
}

}
