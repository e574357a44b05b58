// Sending a pass out, talking to its editor while it is away, and giving it up.
#include "base/text.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/review/opened_book.hpp"

namespace folvane::gui::server {

namespace {

// Takes the whole result, so the requests below can hand on what they got from the record without
// testing it first. A failure keeps its own error.
Result<Json> with_record(Result<pass::Pass> const& record)
{
    if (!record)
        return fail(record.error());
    return Json { { "pass", pass::pass_to_json(*record) } };
}

}

Result<Json> start_pass(BookContext& context, std::string_view asked_name, std::optional<std::string> const& editor, std::string_view about)
{
    // Trimmed once, and this form is used from here on, for the record as well as for the name of
    // the line.
    std::string const name(trim(asked_name));
    if (name.empty())
        return fail("Name the pass — \"copyedit\", \"structural\", an editor's name.");
    auto const records = TRY(lock_records(context));
    auto const book = TRY(open_with_history(context));
    // Whatever send_out writes goes through the one set of changes, so that a pass is sent out as
    // a whole or not at all.
    return as_a_whole(context.folder, [&](FileChanges& changes) -> Result<Json> {
        auto const sent = TRY(pass::send_out(book.project, book.repo, { name, editor, std::string(about) }, changes, context.editing));
        return Json {
            { "answers_sent", sent.answers_sent },
            { "branch", pass::line_name(book.repo, name) },
            { "document", sent.document.filename().string() },
            { "editor", editor.value_or("") },
            { "from", sent.version },
            { "path", sent.document.string() },
        };
    });
}

Result<Json> give_up_review(BookContext& context, Json const& body)
{
    auto const name = text_field(body, "pass");
    if (trim(name).empty())
        return fail("say which pass");
    auto const records = TRY(lock_records(context));
    auto const book = TRY(open_with_history(context));
    // Giving up also touches more than one place, and goes through one set of changes for the same
    // reason.
    return as_a_whole(context.folder, [&](FileChanges& changes) -> Result<Json> {
        TRY(pass::give_up(book.project.root, book.repo, name, changes));
        return Json { { "gave_up", name } };
    });
}

Result<Json> add_comment(BookContext& context, Json const& body)
{
    auto const records = TRY(lock_records(context));
    auto const book = TRY(open_with_history(context));
    pass::Note const note { text_field(body, "chapter"), text_field(body, "about"), text_field(body, "passage"), text_field(body, "text") };
    auto const record = TRY(pass::add_note(book.project, book.repo, text_field(body, "pass"), note));
    // The new note is taken to be the last query of the record, so this depends on add_note
    // putting it at the end.
    return Json { { "pass", record.name }, { "query", pass::query_to_json(record.queries.back()) } };
}

Result<Json> answer_question(BookContext& context, std::string_view name, std::string_view id, std::string_view answer)
{
    // Tested before the lock is taken, so that an incomplete request doesn't wait for another
    // window.
    if (trim(name).empty() || trim(id).empty())
        return fail("say which question is being answered");
    auto const records = TRY(lock_records(context));
    // The reply is signed with the author's name, which comes from the project. The history isn't
    // needed, so it isn't opened.
    auto const author = TRY(pass::author_name(TRY(open_project(context))));
    return with_record(pass::reply_to_query(context.folder, name, id, answer, author));
}

Result<Json> dismiss_question(BookContext& context, std::string_view name, std::string_view id, bool aside)
{
    if (trim(name).empty() || trim(id).empty())
        return fail("say which question");
    auto const records = TRY(lock_records(context));
    // The flag is handed on as it came, so one request serves both for putting a question aside
    // and for bringing it back.
    return with_record(pass::set_query_aside(context.folder, name, id, aside));
}

Result<Json> describe_pass(BookContext& context, Json const& body)
{
    auto const name = text_field(body, "pass");
    if (trim(name).empty())
        return fail("say which pass");
    auto const records = TRY(lock_records(context));
    // Only the pass has to be named. The editor and the description are optional, and either can
    // be sent without the other.
    return with_record(pass::describe_pass(context.folder, name, optional_text_field(body, "with"), optional_text_field(body, "about")));
}

}
