/*
 * Lays a book out for print and sums up the result. render_print has set_pages gather the inputs
 * and run the layout, then outcome_of turns measures, fixes and margins into a PrintOutcome. The
 * memory limit comes from the caller, or from the machine in render_print_default.
 */
#include "folvane/print.hpp"
#include "folvane/print/layout.hpp"
#include "folvane/print/pictures.hpp"

#include <unistd.h>

namespace folvane::print {

namespace pdf = render::pdf;
using render::typst_gen::Colours;

namespace {

Result<Layout> set_pages(ir::Book const& book, Theme const& design, Path const& book_folder, std::uint64_t memory, PrintOptions const& options)
{
    // These need names: an unnamed object would end with its own statement instead of lasting
    // through lay_out. inputs holds the addresses of book, measured and design, so they have to
    // live as long.
    typst::SharedWork const shared_work;
    pdf::CompileMemoScope const memo;
    pdf::ChapterMeasureCache measured;
    pdf::SettingInputs const inputs {
        .book = &book,
        .measure_cache = &measured,
        .theme = &design,
        .book_folder = book_folder,
        .root_folder = root_of_pictures(book, design, book_folder),
    };
    // PDF/X-1a does not allow RGB colours.
    return lay_out(inputs, memory, options.pdfx1a() ? Colours::Cmyk : Colours::Rgb);
}

PrintOutcome outcome_of(Layout const& layout, Theme const& design)
{
    auto const& measures = layout.setting.measures;
    auto const& fixes = layout.setting.fixes;
    auto const last_page_lines = pdf::whole_number_setting(design, "type.last_page_lines", 5);
    // Without the grid no lines are asked of a chapter's last page, yet the outcome still reports
    // the setting, 5 by default.
    auto const lines_wanted = theme::flag_or(design, "type.grid", true) ? last_page_lines : 0;
    // When both costs are 0, only widows_let_through is set, because the flag for orphans also
    // needs a widow cost other than 0.
    return {
        .margin_widened = layout.margin.used > layout.margin.set,
        .margin_inner_set = layout.margin.set,
        .margin_inner_used = layout.margin.used,
        .still_short = pdf::still_short_chapters(measures.openers, lines_wanted),
        .short_page_lines = fixes.chapter_lines,
        .last_page_lines = last_page_lines,
        .widows = measures.counts.widows,
        .orphans = measures.counts.orphans,
        .uneven = measures.counts.uneven,
        .pages_counted = measures.counts.pages,
        .notes_lift = fixes.notes_lift,
        .widows_let_through = fixes.widow_cost == 0u,
        .orphans_let_through = fixes.orphan_cost == 0u && fixes.widow_cost != 0u,
        .text_depths = measures.depths,
        .spreads = measures.spreads,
        .pages = layout.setting.document.pages.size(),
        .chapter_starts = pdf::query_marks(measures.marks, "vn-starts"),
    };
}

}

Result<PrintOutcome> render_print(ir::Book const& book, Theme const& design, std::optional<Path> const& output, Path const& book_folder,
    std::uint64_t memory, PrintOptions const& options)
{
    if (output)
        return fail("Folvane cannot write the print file yet.");
    auto const layout = TRY(set_pages(book, design, book_folder, memory, options));
    return outcome_of(layout, design);
}

Result<PrintOutcome> render_print_default(ir::Book const& book, Theme const& design, Path const& book_folder)
{
    return render_print(book, design, std::nullopt, book_folder, physical_memory(), {});
}

std::uint64_t physical_memory()
{
    // sysconf gives -1 for what it cannot tell, and the result is then the largest number, as if
    // memory had no limit. Both factors are widened before they are multiplied: 4194304 pages of
    // 4096 bytes are 17179869184 bytes, too many for 32 bits.
    auto const pages = sysconf(_SC_PHYS_PAGES), page_size = sysconf(_SC_PAGESIZE);
    return pages > 0 && page_size > 0 ? static_cast<std::uint64_t>(pages) * static_cast<std::uint64_t>(page_size) : UINT64_MAX;
}

std::mutex& print_lock()
{
    // One mutex for the whole process, made on the first call. render_print does not lock it
    // itself.
    static std::mutex lock;
    return lock;
}

}
