// Borrowing, and the end of it. What is reported as borrowed is in the book, and stands where a reader expects it.
#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/gui/server/borrowed_pages.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/order.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/project/details.hpp"
#include "folvane/reuse.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

using Names = std::vector<std::string>;

bool holds(Names const& names, std::string const& name) { return std::ranges::find(names, name) != names.end(); }

// A set of books is refused first, with advice on what to do instead. After that just the failure
// of the lookup counts; the names it gives are dropped.
Result<void> check_is_in_book(BookContext const& context, std::string const& file)
{
    auto const project = TRY(open_project(context));
    if (project::is_box_set(project))
        return fail("This is a set of books, which has no pages of its own. Borrow into one of its books.");
    TRY(manuscript_names_with(context, file));
    return {};
}

// ---- Pages ----

Names chapters_of(Path const& lender)
{
    // A lender that can't be opened or listed gives no names, and borrow then places no page.
    auto const project = project::open(lender);
    return project ? chapter_files::manuscript_names(*project).value_or(Names {}) : Names {};
}

// A page stays where it has landed, unless it is front matter behind a chapter, or would pass for part of a teaser.
Result<void> place_page(BookContext& context, FileChanges& changes, BookParts const& parts, std::string const& page)
{
    auto earlier = TRY(manuscript_names(context));
    // Cuts off the page and all that follows it: of one, page, two just one is left. What stands
    // behind the page has no say in whether it must move.
    earlier.erase(std::ranges::find(earlier, page), earlier.end());
    auto const is_front_matter = [&](std::string const& file) { return parts.contains(file) && parts.at(file) == BookPart::FrontMatter; };
    // A file without a known part counts as no front matter. A page that stands first is not too
    // late, as there is nothing before it.
    auto const is_too_late = is_front_matter(page) && !std::ranges::all_of(earlier, is_front_matter);
    if (!is_too_late && std::ranges::none_of(earlier, reuse::is_teaser_opener))
        return {};
    TRY(changes.remember(TRY(open_project(context)).book_file)); // the next page may still fail
    // Being too late goes before the teaser: front matter behind a teaser opener is brought to the
    // front matter, not to the end.
    return bring_to(context, parts, page, BookPart::End, is_too_late ? BookPart::FrontMatter : BookPart::End);
}

Result<void> place_pages(BookContext& context, FileChanges& changes, Names const& pages)
{
    if (pages.empty())
        return {};
    // All pages are checked before the first one is moved, so a page that isn't in the book stops
    // the request before the order changes.
    for (auto const& page : pages)
        TRY(check_is_in_book(context, page));
    auto const parts = TRY(parts_of_files(context));
    for (auto const& page : pages)
        TRY(place_page(context, changes, parts, page));
    return {};
}

// ---- Teasers ----

Result<std::string> teaser_title(Path const& lender, std::string called)
{
    // The lender must be a readable book even when the caller gives a title, for the chapters come
    // from it.
    auto const folder = TRY(reuse::lending_folder(lender));
    auto const project = TRY(in_context(folder.string() + " is not a book Folvane can read", project::open(folder)));
    // Trimmed just to see whether it is blank; the title itself is given back as it was written.
    if (!trim(called).empty())
        return called;
    auto const meta = project::read_metadata(project);
    if (!meta || trim(meta->title).empty())
        return fail("that book has no title, so there is nothing to call the teaser");
    return meta->title;
}

Result<void> put_last(BookContext& context, Names const& files)
{
    for (auto const& file : files)
        TRY(check_is_in_book(context, file));
    auto const now = TRY(manuscript_names(context));
    auto order = now;
    // With the order a, t, b, c and the files t, c this leaves a, b and then gives a, b, t, c. The
    // files end up in the order of the list, not in the one they had.
    std::erase_if(order, [&](std::string const& name) { return holds(files, name); });
    order.insert(order.end(), files.begin(), files.end());
    // Files that already stand last in this order cause no write.
    if (order != now)
        TRY(write_order(context, order));
    return {};
}

}

Result<Json> borrow(BookContext& context, Json const& body)
{
    auto const names = string_list_field(body, "files");
    if (names.empty())
        return fail("say which pages to borrow");
    auto const lender = context.folder / text_field(body, "book");
    auto const version = reuse::current_version(lender);

    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        // Taken before anything is borrowed, because afterwards a new page could not be told from
        // one that was here already, and whose place is the author's choice.
        auto const before = manuscript_names(context).value_or(Names {});
        auto const borrowed = TRY(reuse::borrow_pages(context.folder, changes, lender, version, names));

        auto const chapters = chapters_of(lender);
        Names new_pages;
        for (auto const& name : names)
            if (auto page = Path(name).lexically_normal().generic_string(); holds(chapters, page) && !holds(before, page))
                new_pages.push_back(std::move(page));
        TRY(place_pages(context, changes, new_pages));
        return Json { { "borrowed", borrowed.size() } };
    });
}

Result<Json> make_teaser(BookContext& context, Json const& body)
{
    auto const names = string_list_field(body, "chapters");
    if (names.empty())
        return fail("say which chapters of that book to show");
    auto const lender = context.folder / text_field(body, "book");
    auto const title = TRY(teaser_title(lender, text_field(body, "called")));
    auto const stem = reuse::teaser_stem(title);
    auto const opener = reuse::teaser_opener(stem);

    auto const meta = project::read_metadata(TRY(open_project(context)));
    auto const version = reuse::current_version(lender);
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        // Asked before any chapter is borrowed, so a second teaser of the same name is refused
        // with nothing to undo.
        if (files::exists(context.folder / opener))
            return fail("this book already has a teaser for " + title);
        auto const borrowed = TRY(reuse::borrow_pages(context.folder, changes, lender, version, names, stem));
        // A book whose metadata can't be read gives an empty language here; the teaser is made all
        // the same.
        TRY(changes.create(opener, reuse::opening_page(title, meta ? meta->language : "")));

        // The opener leads the list and the chapters follow under the names they have in this
        // book, so put_last sets them behind it as one block.
        Names files { opener };
        std::ranges::transform(borrowed, std::back_inserter(files), &reuse::Element::into);
        TRY(put_last(context, files));
        return Json { { "title", title }, { "chapters", borrowed.size() } };
    });
}

Result<Json> update_borrowed(BookContext& context, Json const& body)
{
    auto const page = text_field(body, "page");
    // Without the flag the author's own edits are to be kept; writing over them has to be asked
    // for.
    auto const edits = flag_field(body, "over_my_edits", false) ? reuse::Edits::WriteOver : reuse::Edits::Keep;
    auto const version = reuse::current_version_behind(context.folder, page);
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        TRY(reuse::update_page(context.folder, changes, page, edits, version));
        return Json { { "page", page } };
    });
}

Result<Json> detach_borrowed(BookContext& context, Json const& body)
{
    auto const page = text_field(body, "page");
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        // Works through the same changes as borrowing does, so a failure is handed to change_files
        // and no reply is made.
        TRY(reuse::detach_page(context.folder, changes, page));
        return Json { { "page", page } };
    });
}

}
