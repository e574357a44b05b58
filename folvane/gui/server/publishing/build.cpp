// The export: one reading of the book becomes a file in each format that was asked for.
#include "base/faults.hpp"
#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/built_files.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/release/build_records.hpp"
#include "folvane/release/formats.hpp"
#include "folvane/render/epub.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

struct Export {
    formats::Edition edition; // its book has its links pointing at the store
    ir::Book const& as_loaded; // what the record is of
    std::optional<std::string> const& store;
};

std::string exported_names() // "epub, pdf and html"
{
    std::vector<std::string> names;
    for (auto const& row : formats::all())
        if (row.write)
            names.emplace_back(row.name);
    auto const last = names.back();
    names.pop_back();
    return join(names, ", ") + " and " + last;
}

Result<Json> make_file(Export const& wanted, std::string const& name_of_format)
{
    auto const& [edition, as_loaded, store] = wanted;
    auto const* row = formats::find_exported(name_of_format);
    if (!row)
        return fail("Folvane makes " + exported_names() + ", not " + name_of_format + ".");
    auto const& title = edition.book.meta.title;
    auto const name = formats::built_file_name(title, row->format, store);
    if (name == formats::built_file_name(title, formats::Format::Cover))
        return fail(name + " is the name of the book's cover. Give the store another name.");

    auto const folder = TRY(project::real_output_folder(edition.project));
    TRY(in_context("creating " + folder.string(), files::create_dir_all(folder)));
    auto const file = TRY(files::inside(folder, name));
    auto const pages = TRY(row->write(edition, file));
    build_records::made_record(folder, name, build_records::made_fingerprint(row->format, as_loaded, edition.design));

    Json made { { "format", row->name }, { "ok", true }, { "path", shown_path(edition.project.root, folder / name) } };
    if (pages)
        made["pages"] = *pages;
    return made;
}

// Whatever becomes of one format, the next is still made.
Json result_of(Export const& wanted, std::string const& format)
{
    auto const failed = [&](std::string const& why) { return Json { { "error", why }, { "format", format }, { "ok", false } }; };
    try {
        auto const made = make_file(wanted, format);
        return made ? *made : failed(full_text(made.error()));
    } catch (...) {
        log_fault("exporting the book");
        return failed("Folvane hit a bug making this file. The details are in the log.");
    }
}

}

Result<Json> build_book(BookContext& context, std::vector<std::string> const& formats, std::optional<std::string> const& store)
{
    std::lock_guard const one_at_a_time(context.building);
    auto const project = TRY(open_project(context));
    auto const design = TRY(project::load_theme(project));
    auto const as_loaded = TRY(current_book(context, project));
    if (store && !known_stores(project).contains(*store))
        return fail("This book knows no store called " + *store + ".");

    auto book = *as_loaded;
    render::epub::resolve_store_links(book, project::also_by(project), store);
    Export const wanted { { project, design, book }, *as_loaded, store };
    auto results = Json::array();
    for (auto const& format : formats)
        results.push_back(result_of(wanted, format));

    // The export has met fonts and pictures as they are now. A page count from before must not contradict it.
    if (std::ranges::count(formats, "pdf") > 0)
        context.print_result->forget();
    return Json { { "results", std::move(results) } };
}

}
