/*
 * Makes the files of a book and reports on each format separately. The edition is prepared once,
 * with its links resolved for the store and its design fitted to the press, and the formats then
 * share it. Each format is looked up in the table, named, written and recorded. The book as it was
 * loaded is kept beside the edition, since paper files and records are made from it.
 */
#include "folvane/release/exports.hpp"

#include "base/faults.hpp"
#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/printing/printer.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/output_folder.hpp"
#include "folvane/release/build_records.hpp"
#include "folvane/render/epub.hpp"

#include <algorithm>

namespace folvane::exports {

namespace {

// Holds references, so the book, the design and the store must outlive it. In make they are locals
// and parameters that last until the outcomes are returned.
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
    // This has to be a copy, since pop_back destroys the element. It also needs at least one row
    // that can be written.
    auto const last = names.back();
    names.pop_back();
    return join(names, ", ") + " and " + last;
}

// Where no link leads anywhere. A PDF that is for no press is read on screens.
bool is_on_paper(formats::FormatRow const& row, project::Project const& project)
{
    return row.settings == design::Affects::Print && printer::load_printer_profile(project).file.write != render::PdfxStandard::None;
}

Result<Made> make_file(Export const& wanted, std::string const& format)
{
    auto const& [edition, as_loaded, store] = wanted;
    auto const* row = formats::find_exported(format);
    if (!row)
        return fail("Folvane makes " + exported_names() + ", not " + format + ".");
    auto const& title = edition.book.meta.title;
    auto const name = formats::built_file_name(title, row->format, store);
    // The cover's name has no store in it, so a store whose slug is "cover" would give the PDF the
    // same ending, "-cover.pdf", and the one file would replace the other.
    if (name == formats::built_file_name(title, formats::Format::Cover))
        return fail(name + " is the name of the book's cover. Give the store another name.");

    auto const folder = TRY(project::real_output_folder(edition.project));
    TRY(in_context("creating " + folder.string(), files::create_dir_all(folder)));
    auto const file = TRY(project::output_file(edition.project, name));
    // A file for paper gets the book without the store's links.
    auto const written = TRY(row->write({ edition.project, edition.design, is_on_paper(*row, edition.project) ? as_loaded : edition.book }, file));
    // Reached only once the file is written, so a failed export leaves no new record. The
    // fingerprint is taken from the book as loaded, so links resolved for a store don't change it.
    build_records::made_record(folder, file.filename().string(), build_records::made_fingerprint(row->format, as_loaded, edition.design),
        build_records::made_from(row->format, as_loaded, edition.design));
    return Made { file, written };
}

Result<Made> make_or_say_why(Export const& wanted, std::string const& format)
{
    // An exception ends here as a failed result, so the loop in make goes on to the next format.
    try {
        return make_file(wanted, format);
    } catch (...) {
        log_fault("exporting the book");
        return fail("Folvane hit a bug making this file. The details are in the log.");
    }
}

}

Result<void> check_store(project::Project const& project, std::string const& store)
{
    if (std::ranges::count(project::known_stores(project), store, &project::StoreEntry::key) > 0)
        return {};
    return fail("This book knows no store called " + store + ".");
}

std::vector<Outcome> make(project::Project const& project, ir::Book const& book, Design const& design, std::span<std::string const> formats,
    std::optional<std::string> const& store)
{
    // A copy, because resolving the links changes the book, and the caller's must stay as it was
    // loaded.
    auto edition = book;
    render::epub::resolve_store_links(edition, project::also_by(project), store);
    auto const design_for_press = printer::design_for_press(project, design);
    Export const wanted { { project, design_for_press, edition }, book, store };
    std::vector<Outcome> outcomes;
    // Outcomes keep the order of the request, and a format named twice is made twice.
    for (auto const& format : formats)
        outcomes.push_back({ format, make_or_say_why(wanted, format) });
    return outcomes;
}

}
