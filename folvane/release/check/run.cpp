/*
 * Runs the checks on a book one after another and gathers what they find in one list, each finding
 * of which can be written as JSON. check_all joins two passes: check_project, for the project and
 * its settings, and check_book, for the book, its design and its files. The checks called there
 * add to the list they are handed. Only the findings of check_book are sorted; those of
 * check_project stay ahead of them in the order of the calls.
 */
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/page.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::check {

Json Finding::serialize() const
{
    // Indexed by the number of the level, so the names must follow the order of the enumerators,
    // and a new level needs a name here.
    constexpr char const* level_names[] = { "error", "warn", "note" };
    Json written { { "level", level_names[static_cast<int>(level)] }, { "where", where }, { "message", message }, { "hint", hint } };
    // Without a value the key is left out, not written as null. The same goes for the rule.
    if (source)
        written["source"] = *source;
    if (rule)
        written["rule"] = *rule;
    return written;
}

Findings check_all(Project const& project, ir::Book const& book, Design const& design, KnownPages pages)
{
    auto found = check_project(project, book, design, pages);
    std::ranges::move(check_book(book, design, project.root, project.book_file, pages), std::back_inserter(found));
    return found;
}

Findings check_project(Project const& project, ir::Book const& book, Design const& design, KnownPages pages)
{
    Findings found;
    check_manuscript_patterns(project, found);
    check_sample_chapter(project, found);
    check_typed_pages(project, book, found);
    check_import_settings(project, found);
    check_unread_settings(project, found);
    check_other_titles(project, found);
    check_teasers(project, found);
    check_borrowed_pages(project, found);
    check_shared_pages(project, found);
    check_delivery(project, book.meta, found);
    // The estimate stands in only if the caller doesn't know the number of pages.
    check_print_cover(project, book, design, pages.value_or(estimated_pages(book)), found);
    check_drawings_as_pixels(project, book, found);
    return found;
}

Findings check_book(ir::Book const& book, Design const& design, Path const& book_folder, Path const& book_file, KnownPages known_pages)
{
    Findings found;
    auto const pages = known_pages.value_or(estimated_pages(book));
    // With no file given, the one in the folder is looked for, and failing that "book.toml" is
    // assumed. The checks below thus have a path to work with even if there is no such file.
    auto const file_in_use = book_file.empty() ? project::find_book_file(book_folder).value_or(book_folder / "book.toml") : book_file;
    check_metadata(book.meta, file_in_use, found);
    check_language(book, found);
    check_cover_picture(book.meta, book_folder, found);
    check_blurbs(book, found);
    check_structure(book, found);
    check_order(book, found);
    check_typography(book, found);
    check_letters(book, book_folder, found);
    check_pictures(book, design, book_folder, found);
    check_notes(book, found);
    check_references(book, design, found);
    check_resolution(book, design, book_folder, found);
    check_trim(design, book_folder, file_in_use, found);
    check_type_size(design, found);
    check_inside_margin(pages, design, found);
    check_ink(book, design, book_folder, pages, found);
    check_design_files(book_folder, file_in_use, found);
    check_book_files(book_folder, file_in_use, found);
    check_figure_style(design, found);
    check_contributors(book.meta, found);
    // Sorted by level, then by place. The sort is stable, so findings alike in both keep the order
    // of the calls above, and moving a call can change the report.
    std::ranges::stable_sort(found, {}, [](Finding const& finding) { return std::tie(finding.level, finding.where); });
    return found;
}

}
