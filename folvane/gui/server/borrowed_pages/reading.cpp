// What the book borrows, what has changed since, and what another book could lend. None of these writes a file.
#include "base/files.hpp"
#include "folvane/gui/server/borrowed_pages.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/or_null.hpp"
#include "folvane/gui/server/order.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/reuse.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <set>
#include <tbb/parallel_for.h>

namespace folvane::gui::server {

namespace {

// ---- Borrowed pages ----

struct ShownPages {
    // In the order of the elements they were made from.
    std::vector<Json> pages;
    // Also what a list without pages gives.
    reuse::Standing standing = reuse::Standing::InStep; // of them all
};

// The passages are compared just when one side has changed. If that comparison fails, both counts
// are 0 while the standing still tells of the change, so 0 and 0 alone don't mean that the page is
// in step.
Json page_to_json(Path const& folder, reuse::Element const& element, reuse::Sides const& sides)
{
    auto const has_changed = sides.copy.has_changed || sides.source.has_changed;
    auto const drift = has_changed ? reuse::page_drift(folder, element, sides).value_or(reuse::Drift {}) : reuse::Drift {};
    auto const title = sides.copy.text ? reuse::page_title(*sides.copy.text) : std::nullopt;
    return { { "page", element.into }, { "title", or_null(title) }, { "from", element.from }, { "take", element.take },
        { "at", element.at }, { "taken", element.taken }, { "standing", name_of(sides.standing()) }, { "says", says(sides.standing()) },
        { "theirs", drift.in_source.size() }, { "mine", drift.here.size() } };
}

// This is asked after every save, so the pages are looked at side by side.
ShownPages show_pages(Path const& folder, std::vector<reuse::Element> const& elements)
{
    // Both lists have their full length before the tasks start. Each task writes to its own index
    // and none makes a list grow, so no lock is needed.
    ShownPages shown { .pages = std::vector<Json>(elements.size()) };
    std::vector<reuse::Standing> standings(elements.size());
    tbb::parallel_for(std::size_t { 0 }, elements.size(), [&](std::size_t i) {
        auto const sides = reuse::read_sides(folder, elements[i]);
        standings[i] = sides.standing();
        shown.pages[i] = page_to_json(folder, elements[i], sides);
    });
    // Done after the tasks have ended, since they would otherwise all write to the one standing.
    for (auto const standing : standings)
        shown.standing = more_wanting(shown.standing, standing);
    return shown;
}

Json teaser_to_json(Path const& folder, reuse::Teaser const& teaser)
{
    auto const [chapters, standing] = show_pages(folder, teaser.chapters);
    // The lender is read off the first chapter; without the check for an empty list, front would
    // have nothing to refer to.
    return { { "opener", teaser.opener }, { "title", teaser.title }, { "from", chapters.empty() ? "" : teaser.chapters.front().from },
        { "standing", name_of(standing) }, { "says", says(standing) }, { "chapters", chapters } };
}

Json drift_passages_to_json(std::vector<diff::Passage> const& passages)
{
    // Starts as an array, so that no passages give [] and not null. A side that a passage lacks
    // becomes null.
    auto changes = Json::array();
    for (auto const& [was, now] : passages)
        changes.push_back({ { "was", or_null(was) }, { "now", or_null(now) } });
    return changes;
}

// ---- What another book lends ----

std::optional<std::string> title_of(project::Project const& lender, Path const& file)
{
    // The first section that has a title names the file, even if untitled ones come before it. The
    // file name serves when none has one.
    for (auto const& section : reuse::sections_as_they_stand(lender, file))
        if (section.title)
            return section.title;
    return import::sections::title_from_file_name(file);
}

Json lendable_file(project::Project const& lender, Path const& file, std::set<std::string> const& borrowed)
{
    // The path below the lender's root is what the record keeps as take, so the two can be
    // compared as text.
    auto const name = below(lender.root, file);
    return { { "file", name }, { "title", or_null(title_of(lender, file)) }, { "already", borrowed.contains(name) } };
}

}

Result<Json> get_reuse(BookContext& context)
{
    auto record = TRY(reuse::load_reuse(context.folder));
    auto teasers = Json::array();
    for (auto const& teaser : reuse::find_teasers(context.folder, record)) {
        teasers.push_back(teaser_to_json(context.folder, teaser));
        // Chapters shown under their teaser are taken out of the record, or they would be listed
        // twice. With a, b and c borrowed and a teaser of b and c, pages holds a alone.
        std::erase_if(record, [&](reuse::Element const& element) { return std::ranges::count(teaser.chapters, element) > 0; });
    }
    return Json { { "pages", show_pages(context.folder, record).pages }, { "teasers", teasers } };
}

Result<Json> get_drift(BookContext& context, std::string_view page)
{
    auto const record = TRY(reuse::load_reuse(context.folder));
    auto const element = TRY(reuse::find_page(record, page));
    // Here a failed comparison is passed on, unlike in the list of pages, where it counts as no
    // passages.
    auto const drift = TRY(reuse::page_drift(context.folder, element, reuse::read_sides(context.folder, element)));
    return Json { { "page", page }, { "theirs", drift_passages_to_json(drift.in_source) }, { "mine", drift_passages_to_json(drift.here) } };
}

Result<Json> get_lendable(BookContext& context, std::string_view book)
{
    // The path is taken from this book's folder and made canonical, because the lenders in the
    // record are compared with it below.
    auto const folder = TRY(in_context("there is no book at " + std::string(book), files::canonicalize(context.folder / book)));
    TRY(reuse::check_is_book(folder));
    auto const lender = TRY(project::open(folder));
    auto const record = TRY(reuse::load_reuse(context.folder));
    auto const manuscript = TRY(project::manuscript_files(lender));

    std::set<std::string> borrowed;
    for (auto const& element : record)
        if (reuse::lending_folder(context.folder / element.from) == folder)
            borrowed.insert(element.take);
    std::vector<Json> files(manuscript.size());
    // The tasks share the lender and the set but just read them; each fills its own place, which
    // keeps the files in manuscript order.
    tbb::parallel_for(std::size_t { 0 }, files.size(), [&](std::size_t i) { files[i] = lendable_file(lender, manuscript[i], borrowed); });
    auto const meta = project::read_metadata(lender);
    return Json { { "book", folder.string() }, { "title", meta ? meta->title : "" }, { "files", files } };
}

}
