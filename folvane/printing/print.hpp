// The print edition. A book is set and balanced with its bleed, its inside margin is widened until it suits the page
// count, and the pages become a file that its printer accepts. Without a file the same render measures the book: prices,
// spines and the publish view stand on its page count.
#pragma once

#include "base/result.hpp"
#include "folvane/ir.hpp"
#include "folvane/printing/printer.hpp"
#include "folvane/render/pdf/page_measures.hpp"
#include "folvane/render/pdfx.hpp"
#include "folvane/spreads.hpp"
#include "folvane/theme.hpp"
#include "pdf_export/convert.hpp"

#include <chrono>
#include <cstdint>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <string>
#include <utility>
#include <vector>

namespace folvane::print {

using Path = std::filesystem::path;

// How a file is finished. The defaults are those of a render that only measures: an ordinary PDF.
struct PrintOptions {
    render::pdfx::OutputIntent intent = render::pdfx::default_output_intent();
    double resolution = 300; // of drawings that become pixels
    double finest_photograph = 0; // see printer::FileRules
    render::PdfxStandard standard = render::PdfxStandard::None;

    bool pdfx1a() const { return standard == render::PdfxStandard::X1a; } // all is in inks, no colour is managed
    pdf_export::convert::Colours colours() const;
    std::string_view ink_profile() const; // what pictures are separated with: the condition's own, else the carried one
};

// Fails when the profile names an ICC file that can't be read or is no CMYK profile.
Result<PrintOptions> options_from_profile(printer::PrinterProfile const& profile, Path const& book_folder);

struct PrintOutcome {
    bool margin_widened = false;
    double margin_inner_set = 0, margin_inner_used = 0; // inches; both 0 when the design's is no length
    Path output = {}; // empty when none was named
    std::vector<std::pair<std::string, std::size_t>> still_short = {}; // chapters, with the lines on their last page
    std::map<std::string, std::uint64_t, std::less<>> short_page_lines = {}; // chapters, with the lines that were added
    std::uint64_t last_page_lines = 0; // that the design wants at least
    std::uint64_t widows = 0, orphans = 0, uneven = 0, pages_counted = 0;
    double notes_lift = 0; // points
    bool widows_let_through = false, orphans_let_through = false; // for the sake of level spreads
    render::pdf::TextDepths text_depths = {};
    spreads::SpreadReport spreads = {};
    std::vector<std::string> font_warnings = {}; // of the written file
    std::uint64_t pages = 0;
    std::vector<render::pdf::PageMark> chapter_starts = {}; // page and section id
};

// Blocks until it is done. A book that is too long for this many bytes of memory is set in pieces. When it fails, an
// earlier file is untouched. Without an output nothing is written, and no picture is prepared. The output is taken as it
// is: one that a book has named must have passed files::inside.
Result<PrintOutcome> render_print(ir::Book const& book, Design const& design, std::optional<Path> const& output, Path const& book_folder,
    std::uint64_t memory, PrintOptions const& options);
Result<PrintOutcome> render_print_default(ir::Book const& book, Design const& design, Path const& book_folder); // only measures

std::uint64_t physical_memory(); // bytes; the greatest number when the system doesn't say

// Held by those who measure in the background, the print check and the cost sweep, so that only one of them runs in all
// windows. Builds, previews and covers don't take it.
std::mutex& print_lock();

// Inches. The thicker a book, the more of its inside margin is lost in the glue.
double least_inside_margin(std::uint64_t pages);

// When the book's own files last changed: the date of a file whose book says no other. Building doesn't move it.
std::chrono::sys_seconds newest_modification(Path const& book_folder);

}
