/*
 * Opens a book together with its history, guards its records, and works out which pass and which
 * document a request is about. A request that changes records takes the lock first and opens the
 * book afterwards, so that it doesn't act on records read too early. The other functions take the
 * opened book or a loaded record and only read. Where the list of open passes, the note or the
 * corrections can't be had, they go on with an empty one.
 */
#include "folvane/gui/server/review/opened_book.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/gui/server/history.hpp"
#include "folvane/project/details.hpp"

#include <algorithm>

namespace folvane::gui::server {

Result<OpenedBook> open_with_history(BookContext const& context)
{
    auto project = TRY(open_project(context));
    auto repo = TRY(open_history(context));
    return OpenedBook { std::move(project), std::move(repo) };
}

Result<RecordsLock> lock_records(BookContext& context)
{
    // The mutex comes before the folder, and is let go after it. It can't be taken twice by one
    // thread, so whoever holds this lock must not ask for it again.
    std::unique_lock history(context.history);
    auto const records = TRY(files::inside(context.folder, "passes"));
    // The lock is taken in this folder, which must exist even before the first pass.
    TRY(files::create_dir_all(records));
    auto folder = TRY(FolderLock::take(records));
    return RecordsLock { std::move(history), std::move(folder) };
}

std::string which_pass(vcs::Repo const& repo, std::string_view asked)
{
    if (!trim(asked).empty())
        return std::string(trim(asked));
    auto const open = pass::open_passes(repo).value_or(pass::Texts {});
    auto const stood_on = std::ranges::find(open, vcs::current_line(repo).value_or(""), [&](auto const& name) { return pass::line_name(repo, name); });
    if (stood_on != open.end())
        return *stood_on;
    // With no pass open, or with several and the book on none of their lines, this falls back to a
    // fixed name. No record need exist under it.
    return open.size() == 1 ? open.front() : "editorial";
}

Result<Path> place_of_copies(OpenedBook const& book, std::string const& name)
{
    auto const document = TRY(pass::load_pass(book.project.root, name)).document;
    if (auto const place = pass::review_document_path(book.project.root, document))
        return *place;
    return pass::document_path(book.project.root, name, TRY(project::read_metadata(book.project)).title);
}

Result<pass::Texts> unread_copies(OpenedBook const& book, std::string const& name)
{
    auto const noted = pass::read_note(book.repo, name).value_or(pass::NotedDocument {}); // none on another machine
    auto const place = TRY(place_of_copies(book, name));
    auto unread = noted.waiting;
    // A copy already noted as waiting is not added again, or it would be listed twice.
    if (!pass::holds_news(place, TRY(pass::load_pass(book.project.root, name)), noted) || std::ranges::find(unread, place.filename().string()) != unread.end())
        return unread;
    // Copies of two readers may have one name. What the other's pass has read is no news here.
    auto const records = TRY(pass::list_passes(book.project.root));
    // Compared with the records of all passes, so a copy that any of them has already read is left
    // out.
    if (std::ranges::find(records, pass::held_by(place), &pass::Pass::held) == records.end())
        unread.insert(unread.begin(), place.filename().string());
    return unread;
}

std::uint64_t unanswered_queries(pass::Pass const& record)
{
    return static_cast<std::uint64_t>(std::ranges::count_if(record.queries, &pass::Query::is_unanswered));
}

Json corrections_by_hand(OpenedBook const& book, std::string_view pass)
{
    auto list = Json::array();
    for (auto const& [chapter, follows, before, after] : pass::corrections_by_hand(book.project, book.repo, pass).value_or(std::vector<by_hand::Correction> {}))
        list.push_back({ { "after", after }, { "before", before }, { "chapter", chapter }, { "follows", follows } });
    return list;
}

}
