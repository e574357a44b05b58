/*
 * Takes a book from its sources to a finished print file, or only to the figures about its pages
 * if no output is given. With an output, the pictures are first copied and prepared in a scratch
 * folder, then the pages are laid out, exported, finished and written. Both ways share set_pages
 * and outcome_of. A step that fails ends the render with its error, and nothing is written to the
 * output until the finished bytes are at hand.
 */
#include "base/files.hpp"
#include "base/scratch_folder.hpp"
#include "folvane/printing/picture_faults.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/printing/print/finish.hpp"
#include "folvane/printing/print/layout.hpp"
#include "folvane/printing/print/pictures.hpp"
#include "folvane/render/page_marks.hpp"

#include <atomic>
#include <unistd.h>

namespace folvane::print {

namespace pdf = render::pdf;
using render::Colours;

namespace {

Result<Layout> set_pages(ir::Book const& book, Design const& design, Path const& book_folder, std::uint64_t memory, PrintOptions const& options)
{
    typst::SharedWork const shared_work;
    pdf::CompileMemoScope const memo;
    // The inputs hold only a pointer to this cache, so it must live until lay_out returns. It
    // serves all the settings made in there.
    pdf::ChapterMeasureCache measured;
    pdf::SettingInputs const inputs {
        .book = &book,
        .measure_cache = &measured,
        .design = &design,
        .book_folder = book_folder,
        .root_folder = pdf::root_of_pictures(book, design, book_folder),
    };
    // The inputs keep their default colours, in which the book is balanced. The wanted ones travel
    // beside them, and lay_out sets the book again only if the two differ.
    return lay_out(inputs, memory, options.pdfx1a() ? Colours::Cmyk : Colours::Rgb);
}

PrintOutcome outcome_of(Layout const& layout, Design const& design)
{
    auto const& measures = layout.setting.measures;
    auto const& fixes = layout.setting.fixes;
    auto const last_page_lines = theme::count(design, "type.last_page_lines");
    // Without a grid zero lines are asked for, though last_page_lines still reports what the
    // design says.
    auto const lines_wanted = theme::flag(design, "type.grid") ? last_page_lines : 0;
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
        .chapter_starts = pdf::query_marks(measures.marks, render::page_marks::starts),
    };
}

// Beside the output, under a name that no other render has. Whatever lay there is of a run that crashed, or a link.
ScratchFolder scratch_folder_beside(Path const& output)
{
    static std::atomic<std::uint32_t> renders = 0;
    // The process number tells programs apart and the counter the renders within one. The third
    // render of process 812 to book.pdf gets ".folvane-812-2-book". newest_modification passes
    // over names with this prefix, so a scratch folder among the sources doesn't change the date
    // of the file.
    auto const name = ".folvane-" + std::to_string(getpid()) + "-" + std::to_string(renders++) + "-" + output.stem().string();
    auto const folder = output.parent_path() / name;
    std::error_code ignored; // writing into it will say what is wrong
    // Has to come before the folder is put to use. Where the name is a link, remove_all removes
    // the link and not what it points to.
    std::filesystem::remove_all(folder, ignored);
    (void)files::create_dir_all(output.parent_path());
    return ScratchFolder(folder);
}

Result<void> write_file(pdf::Setting const& setting, Edition const& edition, Path const& output, Path const& book_folder, PrintOptions const& options)
{
    auto const& about = edition.book.meta;
    auto exported = TRY(pdf::export_pages(setting.document, setting.source, { .date = date_of_file(about, book_folder), .colours = options.colours() }));
    // Conversion works on the whole file in memory. If it fails, an earlier file at the output is
    // still untouched.
    auto const finished = TRY(finish_pdfx(std::move(exported), edition.design, about, options));
    return pdf::with_writing_context(files::write(output, finished), output);
}

}

Result<PrintOutcome> render_print(ir::Book const& book, Design const& design, std::optional<Path> const& output, Path const& book_folder,
    std::uint64_t memory, PrintOptions const& options)
{
    // Pictures are neither checked nor prepared on this way, and the outcome keeps its default
    // output and font warnings.
    if (!output) {
        auto const layout = TRY(set_pages(book, design, book_folder, memory, options));
        return outcome_of(layout, design);
    }

    // The value is dropped: the call is here to refuse an unusable page size before the long work
    // begins.
    TRY(printer::page_trim(design));
    TRY(picture_faults::refuse_faults(book, design, book_folder, picture_faults::Edition::Print));
    // The prepared edition points at pictures in this folder, so it has to last until the pages
    // are set and written.
    auto const scratch = scratch_folder_beside(*output);
    auto const edition = TRY(with_prepared_pictures({ book, design }, book_folder, scratch.path(), options));
    auto const layout = TRY(set_pages(edition.book, edition.design, book_folder, memory, options));
    TRY(write_file(layout.setting, edition, *output, book_folder, options));
    auto outcome = outcome_of(layout, design);
    outcome.output = *output;
    // Looks into the written file, so it can't move above write_file.
    outcome.font_warnings = pdf::missing_font_files(*output);
    return outcome;
}

Result<PrintOutcome> render_print_default(ir::Book const& book, Design const& design, Path const& book_folder)
{
    return render_print(book, design, std::nullopt, book_folder, physical_memory(), {});
}

std::uint64_t physical_memory()
{
    auto const pages = sysconf(_SC_PHYS_PAGES), page_size = sysconf(_SC_PAGESIZE);
    // sysconf gives -1 for what it doesn't know. The largest number then stands for no limit, and
    // plan_pieces leaves the book whole. 4,194,304 pages of 4096 bytes make 17,179,869,184 bytes,
    // enough for 715,827 words in a piece.
    return pages > 0 && page_size > 0 ? static_cast<std::uint64_t>(pages) * static_cast<std::uint64_t>(page_size) : UINT64_MAX;
}

std::mutex& print_lock()
{
    // One lock for the whole process, made at the first call. The render functions here don't take
    // it, so a caller who needs renders to run one at a time must hold it.
    static std::mutex lock;
    return lock;
}

}
