// A trim that no press stocks, type too small to read, and an inside margin that the binding would swallow.
#include "folvane/release/check/page.hpp"

#include "folvane/printing/press.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"

#include <algorithm>

namespace folvane::check {

namespace {

// Width by height. The test in check_trim and the list shown with its warning both read this
// table, so a size added here appears in both.
constexpr Inches stocked_trims[] = {
    { 5, 8 }, { 5.06, 7.81 }, { 5.25, 8 }, { 5.5, 8.5 }, { 6, 9 }, { 6.14, 9.21 }, { 6.69, 9.61 }, { 7, 10 }, //
    { 7.44, 9.69 }, { 7.5, 9.25 }, { 8, 10 }, { 8.25, 6 }, { 8.25, 8.25 }, { 8.5, 8.5 }, { 8.5, 11 }
};

std::string stocked_trims_text()
{
    std::vector<std::string> sizes;
    for (auto const [width, height] : stocked_trims)
        sizes.push_back(filled("{}×{}in", shortest_decimal(width), shortest_decimal(height)));
    return join(sizes, ", ");
}

// By the book's print service. As long as it names none, that is Amazon for a paperback.
bool is_stocked(Design const& design, Path const& book_folder, Path const& book_file)
{
    // A project that can't be opened is judged by the default production for this trim. Where no
    // press or no product for the binding is found, the answer is no, and check_trim warns.
    auto const trim = theme::text(design, "page.trim");
    auto const project = project::open(book_folder, book_file);
    auto const production = project ? press::production_settings(*project, design) : press::default_production(trim);
    auto const service = press::press_of(production);
    auto const* product = service ? press::find_product((*service)->products, production.binding) : nullptr;
    return product && press::find_trim(*product, trim);
}

}

std::optional<Inches> trim_inches(std::string_view written)
{
    auto const trim = read_trim(written);
    // Text that read_trim can't read gives nothing rather than a size of zero, so callers can tell
    // the two apart.
    return trim ? std::optional(trim->inches()) : std::nullopt;
}

std::uint64_t estimated_pages(ir::Book const& book)
{
    constexpr std::uint64_t words_on_a_page = 280;
    std::uint64_t words = 0;
    for (auto const& section : book.sections)
        words += ir::count_words(section.blocks);
    // Half a page is added before the division, so the result is rounded to the nearest page: 419
    // words give 1 page, 420 give 2. Fewer than 140 words give 0, which callers must be ready for.
    return (words + words_on_a_page / 2) / words_on_a_page;
}

void check_trim(Design const& design, Path const& book_folder, Path const& book_file, Findings& found)
{
    // Has to come first, as the lines below measure the trim and an unreadable one has no size to
    // compare. The author gets this one error and no second warning about an unusual size.
    if (auto const written = theme::unreadable_trim(design))
        return found.push_back({ Level::Error, "print", filled("Unreadable trim size {}.", quoted(*written)), "Use e.g. '5.5x8.5in'." });
    auto const size = theme::trim(design).inches();
    // The table is asked first because is_stocked opens the project. It is needed only for sizes
    // that the table lacks but the chosen press may offer.
    if (std::ranges::any_of(stocked_trims, [&](Inches stocked) { return is_same_trim(size, stocked); })
        || is_stocked(design, book_folder, book_file))
        return;
    found.push_back({
        .level = Level::Warn,
        .where = "print",
        .message = filled("Trim {}×{}in is non-standard.", fixed_decimals(size.width, 2), fixed_decimals(size.height, 2)),
        .hint = "Print-on-demand services stock a fixed list; a custom size may not be printable.",
        .rule = "Print-on-demand trim sizes: " + stocked_trims_text(),
    });
}

void check_type_size(Design const& design, Findings& found)
{
    constexpr double smallest_points = 9;
    // Compared in points whatever unit the design uses, while the message repeats the size as it
    // was written. Exactly 9pt passes.
    if (theme::length(design, "type.size").points() >= smallest_points)
        return;
    found.push_back({
        .level = Level::Warn,
        .where = "print",
        .message = filled("The text is set in {}.", theme::text(design, "type.size")),
        .hint = "Below 9pt a printed book is tiring to read. Trade paperbacks are set between 10 and 11.5pt.",
        .fix = "design:type.size",
    });
}

void check_inside_margin(std::uint64_t pages, Design const& design, Findings& found)
{
    auto const margin = theme::length(design, "page.margin_inner").inches();
    // The least margin is asked for by page count, so the same design may pass for a short book
    // and be noted for a long one. The page count is the caller's.
    auto const needed = print::least_inside_margin(pages);
    if (margin >= needed)
        return;
    // Only a note, since the print build widens the margin by itself. The three decimals keep
    // small differences between the two figures visible.
    found.push_back({
        .level = Level::Note,
        .where = "print",
        .message = filled("Inside margin is {}in; at roughly {} pages the binding needs {}in.", fixed_decimals(margin, 3), pages,
            fixed_decimals(needed, 3)),
        .hint = "The print build widens it to the printer's minimum and says so. "
                "Set page.margin_inner deliberately if you want the design to own that decision.",
        .fix = "design:page.margin_inner",
    });
}

}
