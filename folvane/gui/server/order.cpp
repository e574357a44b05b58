/*
 * Changes the order of the manuscript's files and of the generated front pages, which the book
 * file holds as lists under "build" and "frontmatter". Each request is checked in full before
 * edit_order replaces the whole list. bring_to works out where a single file belongs among the
 * others, then passes the complete new order to write_order. The parts it goes by come from
 * parts_of_files, which its caller asks first.
 */
#include "folvane/gui/server/order.hpp"

#include "base/text.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/project/conflicted_copies.hpp"
#include "folvane/project/generated_pages.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/reuse.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <ranges>

namespace folvane::gui::server {

namespace {

Result<Json> edit_order(BookContext& context, std::string_view table, std::vector<std::string> const& names) // none: back to the usual order
{
    TomlArray order;
    for (auto const& name : names)
        order.push_back({ name });
    auto const value = names.empty() ? std::nullopt : std::optional(TomlValue { std::move(order) });
    auto const keys = TRY(edit_book_toml(context, table, { { "order", value } }));
    return Json { { "updated", keys } };
}

// The first mention counts: a, b, a gives a, b.
void add_once(std::vector<std::string>& names, std::string name)
{
    if (std::ranges::find(names, name) == names.end())
        names.push_back(std::move(name));
}

}

// A single name that is not a generated front page refuses the whole request, and nothing is
// written. Spaces around a name are dropped first.
Result<Json> set_front_order(BookContext& context, std::vector<std::string> const& front)
{
    std::vector<std::string> order;
    for (auto const& name : front) {
        std::string kind(trim(name));
        if (!project::generated_page_kind(ir::SectionKind(kind)) || !ir::is_front_matter_kind(ir::SectionKind(kind)))
            return fail("Folvane does not write a " + kind + " page");
        add_once(order, std::move(kind));
    }
    // Not const, since a filter view can only be walked when it is not.
    auto in_front = project::generated_pages() | std::views::filter([](auto const& page) { return ir::is_front_matter_kind(page.kind); });
    // An order that only repeats the usual one is not kept as a list. The lengths have to agree
    // too: if the usual pages are A, B, C, then A, B, C clears the list, while A, B is written as
    // it stands.
    if (std::ranges::equal(order, in_front, {}, {}, [](auto const& page) { return ir::SectionKind(page.kind).name(); }))
        order.clear();
    return edit_order(context, "frontmatter", order);
}

Result<Json> set_order(BookContext& context, std::vector<std::string> const& files, bool reset)
{
    // write_order takes no lock, so it is taken here for both ways.
    std::lock_guard const lock(context.editing);
    return reset ? edit_order(context, "build", {}) : write_order(context, files);
}

Result<Json> write_order(BookContext& context, std::vector<std::string> const& files)
{
    auto const known = TRY(manuscript_names(context));
    std::vector<std::string> order;
    for (auto const& file : files) {
        if (std::ranges::find(known, file) == known.end())
            return fail("not a manuscript file of this project: " + file);
        add_once(order, file);
    }
    // This must not reach edit_order, where an empty list means a reset to the usual order.
    if (order.empty())
        return fail("no files given");
    return edit_order(context, "build", chapter_files::with_awaited(TRY(open_project(context)), std::move(order)));
}

Result<std::vector<std::string>> manuscript_names(BookContext const& context) { return chapter_files::manuscript_names(TRY(open_project(context))); }

Result<std::vector<std::string>> manuscript_names_with(BookContext const& context, std::string const& new_file)
{
    auto names = TRY(manuscript_names(context));
    if (std::ranges::find(names, new_file) == names.end()) {
        auto const project = TRY(open_project(context));
        // Both ways out of this block fail. A conflicted copy is looked for first because a new
        // pattern, which the second message advises, is not what keeps it out.
        for (auto const& [copy, original] : project::conflicted_copies(project))
            if (below(project.root, copy) == new_file)
                return fail("The new chapter would not be in the book: by its name and its text it is a copy of " + below(project.root, original) + ".");
        return fail("The new chapter would not be in the book: its chapters are only those that match " + project::manuscript_patterns(project)
            + ". Add a pattern such as \"manuscript/*.md\" to them first. They stand in the book file, under [build].");
    }
    return names;
}

// Body and unknown kinds both count as writing. Without a default case, compilers can warn when a
// new matter is not handled here.
BookPart part_of(ir::SectionKind const& kind)
{
    switch (ir::row_of(kind).matter) {
    case ir::Matter::Front:
        return BookPart::FrontMatter;
    case ir::Matter::Back:
        return BookPart::BackMatter;
    case ir::Matter::Body:
    case ir::Matter::Unknown:
        break;
    }
    return BookPart::Writing;
}

Result<BookParts> parts_of_files(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const files = TRY(project::manuscript_files(project));
    BookParts parts;
    // The results stand in the order of the files, so one index serves both. A file that could not
    // be read, or has no section, counts as writing.
    auto const read = project::read_manuscript_files(project, files);
    for (std::size_t i = 0; i < files.size(); ++i) // the first section of a file stands for all
        parts.emplace(below(project.root, files[i]), read[i] && !read[i]->empty() ? part_of(read[i]->front().kind) : BookPart::Writing);
    return parts;
}

Result<void> bring_to(BookContext& context, BookParts const& parts, std::string const& file, BookPart from, BookPart to)
{
    // Asked before the teaser check, so a file that the book does not find fails even when it is a
    // teaser.
    auto const now = TRY(manuscript_names_with(context, file));
    if (reuse::is_teaser_file(file))
        return {};
    auto files = now;
    // The file is taken out first, so its old place cannot sway the search for the new one.
    std::erase(files, file);
    auto const part = [&](std::string const& other) {
        auto const found = parts.find(other);
        // A file that the map does not know counts as writing.
        return found == parts.end() ? BookPart::Writing : found->second;
    };
    // Neither search looks past this point. Without a teaser it is the end of the list.
    auto const end = std::ranges::find_if(files, reuse::is_teaser_opener);
    // Moving towards the front, the file goes before the first one of a later part; otherwise it
    // goes behind the last one of an earlier part. With a (front), c (writing), d (back), a new
    // file from End to Writing gives a, c, new, d, while one from FrontMatter to Writing gives a,
    // new, c, d. If no file fits, it lands just before the teaser in the first case and at the
    // very start in the second.
    auto const place = to < from ? std::find_if(files.begin(), end, [&](auto const& other) { return part(other) > to; })
                                 : std::find_if(std::reverse_iterator(end), files.rend(), [&](auto const& other) { return part(other) < to; }).base();
    files.insert(place, file);
    if (files != now)
        TRY(write_order(context, files));
    return {};
}

}
