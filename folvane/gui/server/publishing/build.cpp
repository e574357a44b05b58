// The export: one reading of the book becomes a file in each format that was asked for.
#include "base/faults.hpp"
#include "base/files.hpp"
#include "base/time.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/publishing/built_files.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/release/build_records.hpp"
#include "folvane/render/epub.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

struct Edition {
    project::Project const& project;
    Theme const& design;
    ir::Book const& as_loaded; // what the record is of
    ir::Book const& book; // with its links pointing at the store
    std::optional<std::string> const& store;
};

using PageCount = std::optional<std::uint64_t>; // only a printed book has one

Result<PageCount> write_ebook(Edition const& edition, Path const& file)
{
    TRY(render::epub::write_epub(edition.book, edition.design, edition.project.root, file, now()));
    return std::nullopt;
}

Result<PageCount> write_print_file(Edition const& edition, Path const& file)
{
    auto const& folder = edition.project.root;
    auto const options = TRY(print::options_from_profile(printer::load_printer_profile(edition.project), folder));
    auto const outcome = TRY(print::render_print(edition.book, edition.design, file, folder, print::physical_memory(), options));
    return outcome.pages;
}

Result<PageCount> write_one_page(Edition const& edition, Path const& file)
{
    auto const page = render::epub::write_book_html(edition.book, edition.design, edition.project.root);
    TRY(in_context("writing " + file.string(), files::write(file, page)));
    return std::nullopt;
}

struct Writer {
    std::string_view format;
    Result<PageCount> (*write)(Edition const& edition, Path const& file);
};
constexpr Writer writers[] = { { "epub", write_ebook }, { "pdf", write_print_file }, { "html", write_one_page } };

Result<Json> make_file(Edition const& edition, std::string const& format)
{
    auto const* writer = std::ranges::find(writers, format, &Writer::format);
    if (writer == std::end(writers))
        return fail("Folvane makes epub, pdf and html, not " + format + ".");
    auto const name = project::built_file_name(edition.book.meta.title, format, edition.store);
    if (name == project::built_file_name(edition.book.meta.title, "cover"))
        return fail(name + " is the name of the book's cover. Give the store another name.");

    auto const folder = TRY(project::real_output_folder(edition.project));
    TRY(in_context("creating " + folder.string(), files::create_dir_all(folder)));
    auto const file = TRY(files::inside(folder, name));
    auto const pages = TRY(writer->write(edition, file));
    build_records::made_record(folder, name, build_records::made_fingerprint(format, edition.as_loaded, edition.design));

    Json made { { "format", format }, { "ok", true }, { "path", shown_path(edition.project.root, folder / name) } };
    if (pages)
        made["pages"] = *pages;
    return made;
}

// Whatever becomes of one format, the next is still made.
Json result_of(Edition const& edition, std::string const& format)
{
    auto const failed = [&](std::string const& why) { return Json { { "error", why }, { "format", format }, { "ok", false } }; };
    try {
        auto const made = make_file(edition, format);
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
    Edition const edition { project, design, *as_loaded, book, store };
    auto results = Json::array();
    for (auto const& format : formats)
        results.push_back(result_of(edition, format));

    // The export has met fonts and pictures as they are now. A page count from before must not contradict it.
    if (std::ranges::count(formats, "pdf") > 0)
        context.print_result->forget();
    return Json { { "results", std::move(results) } };
}

}
