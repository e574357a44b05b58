// Where passes stand. That is never stored: it follows from a pass's line, its note and its document.
#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/gui/server/history.hpp"
#include "folvane/gui/server/review/opened_book.hpp"
#include "folvane/gui/server/review/tally.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

// Newest first, without the lock files that a word processor keeps beside an open one.
Json review_documents(Path const& book_folder)
{
    // If the folder can't be resolved or read, the list is simply empty and the view around it
    // still gets built.
    auto const folder = files::inside(book_folder, "review");
    auto const entries = folder ? files::read_dir(*folder).value_or(std::vector<Path> {}) : std::vector<Path> {};
    std::vector<std::pair<std::uint64_t, std::string>> found;
    for (auto const& file : entries) {
        // The name ends up in JSON, which must be UTF-8, so it is made valid before anything else
        // looks at it. The ending is compared in lower case: "Notes.DOCX" is listed,
        // "~$Notes.docx" is not.
        if (auto name = valid_utf8(file.filename().string()); lower_case(name).ends_with(".docx") && !name.starts_with('~'))
            found.emplace_back(pass::file_modified_ms(file) / 1000, std::move(name));
    }
    // The stamps were cut to whole seconds above, so 5200 ms and 5900 ms tie at 5. The stable sort
    // leaves such files in the order in which the folder was read.
    std::ranges::stable_sort(found, std::greater {}, [](auto const& entry) { return entry.first; });
    auto documents = Json::array();
    for (auto const& [modified, name] : found)
        documents.push_back({ { "modified", modified }, { "name", name } });
    return documents;
}

// The tests run from the latest stage back to the earliest, and the first that holds wins. The
// result points at string literals, so it stays valid after the call.
std::string_view open_pass_stage(Path const& book_folder, vcs::Repo const& repo, std::string_view name, pass::Pass const& record)
{
    auto const start = pass::version_that_went_out(repo, record);
    // A line whose starting version can't be found counts as moved. If the line has no tip, the
    // document decides.
    if (auto const tip = vcs::resolve_version(repo, pass::line_name(repo, name)); tip && (!start || *tip != *start))
        return "read-in";
    // Without a readable note the document is compared with an empty one.
    auto const noted = pass::read_note(repo, name).value_or(pass::NotedDocument {});
    auto const document = pass::review_document_path(book_folder, record.document);
    return document && pass::holds_news(*document, record, noted) ? "waiting" : "sent";
}

// The one error passed on is that of opening the project. A tally that fails becomes zeros, so
// zeros here don't prove that there are no suggestions.
Result<Json> open_view(BookContext const& context, vcs::Repo const& repo, std::string_view name, pass::Pass const& record)
{
    auto const project = TRY(open_project(context));
    auto const tally = tally_of(project, repo, name).value_or(Tally {});
    auto outstanding = Json::array();
    // The map yields the chapters sorted by name, and only those with something waiting.
    // Suggestions that have lost their place are not in these counts; they show up under "adrift".
    for (auto const& [chapter, open] : tally.waiting_in)
        outstanding.push_back({ { "chapter", chapter }, { "open", open } });
    auto const start = pass::version_that_went_out(repo, record), draft = pass::draft_of(repo, record);
    // The time of sending in the note goes before the one in the record, which is used only when
    // the note has none.
    auto const noted = pass::read_note(repo, name).value_or(pass::NotedDocument {});
    auto const tip = vcs::resolve_version(repo, pass::line_name(repo, name));
    return Json {
        { "adrift", tally.adrift.size() },
        { "answered", tally.answered },
        { "base", start ? Json(*start) : Json() },
        { "branch", pass::line_name(repo, name) },
        { "documents", review_documents(context.folder) },
        { "head", tip ? Json(*tip) : Json() },
        { "onto", draft ? Json(*draft) : Json() },
        { "outstanding", outstanding },
        { "sent_at", noted.sent_at.empty() ? record.sent_at : noted.sent_at },
        { "stage", open_pass_stage(context.folder, repo, name, record) },
    };
}

// Works from the stored record, since the pass has no line left whose tip could be looked up. The
// stage is therefore fixed.
Json closed_view(vcs::Repo const& repo, pass::Pass const& record)
{
    return {
        { "base", record.base },
        { "document", record.document },
        { "elsewhere", pass::is_open_elsewhere(repo, record) },
        { "head", record.head },
        { "landed", pass::landing_to_json(record.landed) },
        { "sent_at", record.sent_at },
        { "stage", "landed" },
    };
}

}

Json pass_stages(Path const& book_folder, vcs::Repo const& repo, std::optional<std::string> const& name)
{
    if (!name)
        return { { "name", "drafting" } };
    // A record that can't be loaded is replaced by an empty one, so the caller gets blank fields
    // and a stage where get_pass would return an error.
    auto const record = pass::load_pass(book_folder, *name).value_or(pass::Pass {});
    return {
        { "about", record.about },
        { "document", record.document },
        { "documents", review_documents(book_folder) },
        { "editor", record.editor },
        { "name", open_pass_stage(book_folder, repo, *name, record) },
        { "pass", *name },
        { "unanswered", unanswered_queries(record) },
    };
}

Result<Json> get_review(BookContext& context) { return Json { { "documents", review_documents(context.folder) } }; }

Result<Json> get_passes(BookContext& context)
{
    auto const records = TRY(pass::list_passes(context.folder));
    auto passes = Json::array();
    std::uint64_t unanswered = 0;
    for (auto const& record : records) {
        passes.push_back(pass::pass_to_json(record));
        unanswered += unanswered_queries(record);
    }
    return Json { { "passes", passes }, { "unanswered", unanswered } };
}

Result<Json> get_pass(BookContext& context, std::string_view name)
{
    // Blanks alone count as no name, and are refused before the name is used to load anything.
    if (trim(name).empty())
        return fail("say which pass");
    auto const record = TRY(pass::load_pass(context.folder, name));
    auto const repo = TRY(open_history(context));
    // Whether the line of work still exists decides between the two views; the record is not
    // asked.
    auto view = vcs::has_line_of_work(repo, pass::line_name(repo, name)) ? TRY(open_view(context, repo, name, record)) : closed_view(repo, record);
    // The book is optional here: if it can't be opened, "by_hand" is an empty list and the rest of
    // the view still goes out.
    auto const book = open_with_history(context);
    // update replaces keys that are already there. None of these occurs in either view, and a new
    // one must not either, or it would hide the view's own value.
    view.update({
        { "by_hand", book ? corrections_by_hand(*book, name) : Json::array() },
        { "editor", record.editor },
        { "left", record.left },
        { "name", name },
        { "queries", pass::query_list_to_json(record.queries) },
        { "read_in", record.read_in },
        { "taken", record.taken },
        { "unanswered", unanswered_queries(record) },
    });
    return view;
}

}
