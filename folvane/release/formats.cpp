/*
 * Holds the table of formats with the functions that write them, and the lookups by value, name
 * and extension that rest on it. An export finds its row by name and calls the row's writer with
 * an edition and a path. The writers share one signature and pass failures up, and only the print
 * file reports pages and a note. File names are also built here, so that a title, a store and a
 * format give the same name wherever it is asked for.
 */
#include "folvane/release/formats.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "folvane/printing/picture_faults.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/render/epub.hpp"

#include <algorithm>

namespace folvane::formats {

namespace {

using Path = std::filesystem::path;

Result<Written> write_ebook(Edition const& edition, Path const& file)
{
    TRY(render::epub::write_epub(edition.book, edition.design, edition.project.root, file, now()));
    return Written {};
}

// For example "The inside margin is 0.750in instead of 0.500in, as the binding of 400 pages needs
// it."
std::string widened_margin(print::PrintOutcome const& outcome)
{
    constexpr int decimals = 3;
    return filled("The inside margin is {}in instead of {}in, as the binding of {} pages needs it.", fixed_decimals(outcome.margin_inner_used, decimals),
        fixed_decimals(outcome.margin_inner_set, decimals), outcome.pages);
}

Result<Written> write_print_file(Edition const& edition, Path const& file)
{
    auto const& folder = edition.project.root;
    auto const options = TRY(print::options_from_profile(printer::load_printer_profile(edition.project), folder));
    auto const outcome = TRY(print::render_print(edition.book, edition.design, file, folder, print::physical_memory(), options));
    return Written { outcome.pages, outcome.margin_widened ? widened_margin(outcome) : "" };
}

Result<Written> write_one_page(Edition const& edition, Path const& file)
{
    // Faulty pictures stop the export before a page is rendered or written.
    TRY(picture_faults::refuse_faults(edition.book, edition.design, edition.project.root, picture_faults::Edition::Screen));
    auto const page = render::epub::write_book_html(edition.book, edition.design, edition.project.root, { .output_folder = file.parent_path() });
    TRY(in_context("writing " + file.string(), files::write(file, page)));
    return Written {};
}

using design::Affects;

// The rows stand in the order of the enum, because row_of uses the value of a format as its index.
constexpr FormatRow rows[] = {
    { Format::Ebook, "epub", ".epub", "application/epub+zip", Affects::Ebook, write_ebook },
    { Format::PrintFile, "pdf", ".pdf", "application/pdf", Affects::Print, write_print_file },
    { Format::OnePage, "html", ".html", "text/html; charset=utf-8", Affects::Ebook, write_one_page },
    { Format::Cover, "cover", "-cover.pdf", "application/pdf", Affects::Print, nullptr },
};
// The count is taken from Cover, which therefore has to stay the last value of the enum. A row
// that is left out or out of order stops the build.
static_assert(std::ranges::is_sorted(rows, {}, &FormatRow::format) && std::size(rows) == static_cast<std::size_t>(Format::Cover) + 1);

}

std::span<FormatRow const> all() { return rows; }
FormatRow const& row_of(Format format) { return rows[static_cast<std::size_t>(format)]; }

FormatRow const* find_exported(std::string_view name)
{
    auto const* row = std::ranges::find(rows, name, &FormatRow::name);
    // The cover is in the table but has no writer, so asking for it gives null, just like an
    // unknown name.
    return row == std::end(rows) || !row->write ? nullptr : row;
}

std::vector<std::string> usual_exports(project::Project const& project)
{
    auto const* build = toml_member<TomlTable>(project.config, "build");
    auto const* wanted = build ? toml_member<TomlArray>(*build, "formats") : nullptr;
    std::vector<std::string> names;
    // Names are trimmed, put in lower case and kept once in their first order: " PDF ", "" and
    // "pdf" come to a single "pdf". They aren't compared with the table here, so an unknown one is
    // refused only when it is looked up for an export.
    for (auto const& name : wanted ? string_list(*wanted) : std::vector<std::string> {})
        if (auto const word = ascii_lower_case(trim(name)); !word.empty() && std::ranges::count(names, word) == 0)
            names.push_back(word);
    return names.empty() ? std::vector<std::string> { "epub", "pdf" } : names;
}

FormatRow const* type_of(Path const& file)
{
    // An extension begins at the last dot, so "my-book-cover.pdf" has ".pdf" and finds the row of
    // the print file. That of the cover, with its "-cover.pdf", is never found this way, though
    // the content type is the same.
    auto const* row = std::ranges::find(rows, file.extension().string(), &FormatRow::ending);
    return row == std::end(rows) ? nullptr : row;
}

std::string built_file_name(std::string_view title, Format format, std::optional<std::string_view> store)
{
    // With the slugs "my-book" and "shop" an ebook is "my-book-shop.epub", and without a store
    // "my-book.epub". The cover is "my-book-cover.pdf" in both cases.
    auto const is_for_store = store && format != Format::Cover;
    return project::slug_for_disk(title, "book") + (is_for_store ? "-" + project::slug_for_disk(*store, "store") : "") + std::string(row_of(format).ending);
}

}
