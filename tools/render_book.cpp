// Takes a book folder to its source, its balanced pages and its PDF, and says how good the pages are. Or to its
// ebook and its page of HTML, for which no page is set.
//   render_book BOOK_FOLDER [--style NAME] [--pdf FILE] [--svg FOLDER] [--source FILE] [--timing]
//               [--epub FILE] [--html FILE] [--store NAME]
// With --print it builds the print edition instead, for the book's printer; --memory says how much the machine has.
//   render_book BOOK_FOLDER [--style NAME] --print FILE [--memory BYTES] [--timing]
#include "base/apart.hpp"
#include "base/drawing.hpp"
#include "base/files.hpp"
#include "base/number.hpp"
#include "base/time.hpp"
#include "folvane/large_pages.hpp"
#include "folvane/printing/print.hpp"
#include "folvane/project.hpp"
#include "folvane/project/details.hpp"
#include "folvane/render/epub.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/render/typst_gen.hpp"
#include "folvane/render/warm_up.hpp"
#include "typst/svg.hpp"

#include <algorithm>
#include <atomic>
#include <chrono>
#include <cstdlib>
#include <iostream>
#include <map>
#include <sys/resource.h>

using namespace folvane;
using namespace folvane::render;

namespace {

using Path = std::filesystem::path;

struct Orders {
    Path book;
    std::map<std::string, std::string, std::less<>> options; // "--svg": its folder
    bool timing = false;

    // Gives a copy of the value, or nothing when the option was not given. The map's std::less<>
    // lets it search by string_view without building a string.
    std::optional<std::string> option(std::string_view name) const
    {
        auto const found = options.find(name);
        return found == options.end() ? std::nullopt : std::optional(found->second);
    }
};

// Gives nothing for orders it cannot read, and main then prints the usage. An option given twice
// keeps its last value; a second word without dashes is refused, for there is one book.
std::optional<Orders> read_orders(std::vector<std::string> const& words)
{
    constexpr std::string_view with_value[] = { "--style", "--pdf", "--svg", "--source", "--epub", "--html", "--store", "--print", "--memory" };
    Orders orders;
    for (std::size_t i = 0; i < words.size(); ++i) {
        // An option that wants a value but stands last falls through to the final branch below, so
        // "BOOK --pdf" ends in the usage text.
        auto const takes_value = std::ranges::count(with_value, words[i]) > 0;
        if (words[i] == "--timing")
            orders.timing = true;
        else if (takes_value && i + 1 < words.size())
            orders.options[words[i]] = words[i + 1], ++i;
        else if (!words[i].starts_with("--") && orders.book.empty())
            orders.book = words[i];
        else
            return std::nullopt;
    }
    return orders.book.empty() ? std::nullopt : std::optional(orders);
}

// A line for each setting, so that what balancing has won can be read off.
void report(std::string_view name, pdf::Setting const& setting, Design const& design, std::chrono::steady_clock::time_point since)
{
    auto const& counts = setting.measures.counts;
    auto const& titles = setting.measures.titles;
    auto const minimum = theme::count(design, "type.last_page_lines");
    // Both calls pass the same start, so the second time includes the first setting: 2 s for the
    // first and 3 s for balancing read as 2.00 and 5.00.
    std::chrono::duration<double> const taken = std::chrono::steady_clock::now() - since;
    std::cout << name << ": " << counts.pages << " pages, " << counts.widows << " widows, " << counts.orphans << " orphans, " << counts.uneven << " uneven of "
              << setting.measures.spreads.compared << " spreads, " << pdf::still_short_chapters(setting.measures.openers, minimum).size() << " short last pages, "
              << titles.low_texts << " texts too low, " << titles.bare << " titles without text, " << titles.at_foot << " at a foot, score "
              << shortest_decimal(pdf::score(counts, pdf::balance_weights(design))) << ", " << fixed_decimals(taken.count(), 2) << " s\n";
}

Result<void> write_svg(typst::Document const& document, Path const& folder)
{
    TRY(in_context("creating " + folder.string(), files::create_dir_all(folder)));
    for (std::size_t i = 0; i < document.pages.size(); ++i) {
        // Counting from 1 with three digits turns index 0 into page-001.svg, so that the names
        // sort in page order up to page 999.
        TRY(files::write(folder / ("page-" + zero_padded(i + 1, 3) + ".svg"), typst::draw_svg(document.pages[i])));
    }
    return {};
}

Result<void> write_pdf(typst::Document const& document, std::string_view source, Path const& file)
{
    // The whole PDF is made in memory before the file is touched, so a failed export leaves an
    // older file as it was.
    auto const bytes = TRY(pdf::export_pages(document, source, {}));
    return in_context("writing " + file.string(), files::write(file, bytes));
}

// The book comes by value because the store links are resolved in it; the caller's own goes on
// unchanged to the print edition or the pages. Both formats share the resolved links, and a failed
// ebook ends the work before the HTML.
Result<void> write_ebooks(project::Project const& project, ir::Book book, Design const& design, Orders const& orders)
{
    epub::resolve_store_links(book, project::also_by(project), orders.option("--store"));
    if (auto const file = orders.option("--epub"))
        TRY(epub::write_epub(book, design, project.root, *file, now()));
    if (auto const file = orders.option("--html"))
        TRY(in_context("writing " + *file, files::write(*file, epub::write_book_html(book, design, project.root, { .output_folder = Path(*file).parent_path() }))));
    return {};
}

Result<void> build_for_print(project::Project const& project, ir::Book const& book, Design const& design, Orders const& orders)
{
    // A given --memory replaces the machine's own figure. Text that is no number leaves this empty
    // and fails below, before any page is set.
    auto const memory = orders.option("--memory") ? read_unsigned(*orders.option("--memory")) : print::physical_memory();
    if (!memory)
        return fail("--memory takes a number of bytes.");
    auto const profile = printer::load_printer_profile(project);
    auto const options = TRY(print::options_from_profile(profile, project.root));
    auto const outcome = TRY(print::render_print(book, printer::design_for_press(project, design), orders.option("--print"), project.root, *memory, options));
    std::cout << profile.name << ": " << outcome.pages << " pages, " << outcome.widows << " widows, " << outcome.orphans << " orphans, "
              << outcome.uneven << " uneven of " << outcome.spreads.compared << " spreads, " << outcome.still_short.size() << " short last pages, "
              << "inside margin " << fixed_decimals(outcome.margin_inner_used, 3) << (outcome.margin_widened ? "in (widened)\n" : "in\n");
    for (auto const& warning : outcome.font_warnings)
        std::cout << "  not embedded: " << warning << '\n';
    return {};
}

// Ebooks come first, as they need no pages. Then print, which returns at once and so leaves
// --source, --svg and --pdf undone. Then the source, the first setting, balancing and the files
// made from the balanced pages. The first error ends the work and goes to main.
Result<void> carry_out(Orders const& orders)
{
    auto const project = TRY(project::open(orders.book));
    // Named so that the result lives on while the book is loaded; a temporary would be destroyed
    // at the end of this statement.
    auto const warming_up = warm_up(project);
    auto book = TRY(project::load_book(project));
    auto design = TRY(project::load_design(project, orders.option("--style")));
    if (orders.option("--epub") || orders.option("--html"))
        TRY(write_ebooks(project, book, design, orders));
    if (orders.option("--print"))
        return build_for_print(project, book, design, orders);
    // Must stay behind the print branch: that edition keeps the bleed of its design, while the
    // source, SVG and PDF made below go without.
    theme::set_at_path(design, "page.bleed", { "0in" });

    std::atomic<int> compiles = 0;
    pdf::Typesetter const typesetter {
        .generate = pdf::generate_with_fixes,
        .compile = [&](pdf::SettingInputs const& inputs, std::string const& source, std::string_view label) {
            ++compiles;
            return pdf::compile_book(source, inputs.root_folder, inputs.book_folder, label);
        },
    };
    pdf::ChapterMeasureCache measured;
    // Holds plain pointers to the book, the design, the cache and the typesetter above, so these
    // must outlive every use of it.
    pdf::SettingInputs const inputs {
        .book = &book,
        .measure_cache = &measured,
        .design = &design,
        .book_folder = project.root,
        .root_folder = pdf::root_of_pictures(book, design, project.root),
        .typesetter = &typesetter,
    };
    if (auto const file = orders.option("--source"))
        TRY(in_context("writing " + *file, files::write(*file, pdf::generate_with_fixes(inputs, {}))));
    auto const has_written = orders.option("--source") || orders.option("--epub") || orders.option("--html");
    // With --epub alone the work is done here. With --epub and --timing it goes on, and so does a
    // call that names no output, which sets the pages just for the report.
    if (has_written && !orders.option("--svg") && !orders.option("--pdf") && !orders.timing)
        return {};

    // Held across the first setting and balancing: without it the caches would vanish whenever no
    // compile runs, and the next one would have to break its paragraphs anew.
    typst::SharedWork const shared_work;
    auto const start = std::chrono::steady_clock::now();
    auto setting = TRY(pdf::set_book(inputs, {}, "first"));
    report("first", setting, design, start);
    TRY(pdf::balance(setting, inputs, {}));
    report("balanced", setting, design, start);
    for (auto const& [id, lines] : pdf::still_short_chapters(setting.measures.openers, theme::count(design, "type.last_page_lines")))
        std::cout << "  " << id << " closes on " << lines << (lines == 1 ? " line\n" : " lines\n");
    if (orders.timing) {
        rusage usage {};
        getrusage(RUSAGE_SELF, &usage);
        // Linux gives ru_maxrss in kilobytes, so 2097152 prints as 2048 MB.
        std::cout << compiles << " compiles, most memory " << usage.ru_maxrss / 1024 << " MB\n";
    }

    if (auto const folder = orders.option("--svg"))
        TRY(write_svg(setting.document, *folder));
    if (auto const file = orders.option("--pdf"))
        TRY(write_pdf(setting.document, setting.source, *file));
    // quick_exit flushes no C++ stream, so without this the report could be lost when it goes to a
    // pipe or a file.
    std::cout.flush();
    std::quick_exit(0); // to give the memory of a long novel back piece by piece takes as long as to read it
}

}

int main(int count, char** arguments)
{
    folvane::apart::start(folvane::drawing::list_usual_faces);
    folvane::use_large_pages();
    auto const orders = read_orders({ arguments + 1, arguments + count });
    if (!orders) {
        std::cerr << "usage: render_book BOOK_FOLDER [--style NAME] [--pdf FILE] [--svg FOLDER] [--source FILE] [--timing]\n"
                     "                               [--epub FILE] [--html FILE] [--store NAME]\n"
                     "       render_book BOOK_FOLDER [--style NAME] --print FILE [--memory BYTES] [--timing]\n";
        return 2;
    }
    if (orders->timing)
        setenv("FOLVANE_TIMING", "1", 1);
    // Orders that set pages leave through quick_exit and do not come back here when they succeed;
    // ebooks, print or source alone return, and main ends with 0.
    if (auto const done = carry_out(*orders); !done) {
        std::cerr << full_text(done.error()) << '\n';
        return 1;
    }
}
