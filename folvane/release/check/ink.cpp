// Colour that a printer will charge for, and drawings that a press can't take as they are.
#include "folvane/printing/ink.hpp"

#include "base/unicode.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/press.hpp"
#include "folvane/printing/printer.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>

namespace folvane::check {

namespace {

std::string cost_text(press::Price const& price) { return fixed_decimals(price.cost, 2) + " " + price.currency; }

// Only the first character is changed. It may take several bytes, as "é" does, so next_character
// moves behind_first past all of them. Empty text skips that call and comes back empty.
std::string capitalised(std::string_view sentence)
{
    std::size_t behind_first = 0;
    if (!sentence.empty())
        next_character(sentence, behind_first);
    return upper_case(sentence.substr(0, behind_first)) + std::string(sentence.substr(behind_first));
}

// Begins with a space; empty when there is no price to compare with.
std::string cost_sentence(std::uint64_t pages, Design const& design)
{
    // Priced for the default production at the book's trim. The project's own production settings
    // are not at hand here.
    auto const production = press::default_production(theme::text(design, "page.trim"));
    auto const in_black = press::estimate(production, pages, false), in_colour = press::estimate(production, pages, true);
    // The black price is what the colour price is compared with, so without it there is nothing to
    // say and the hint closes up around the empty text.
    if (!in_black)
        return "";
    if (!in_colour)
        return filled(" At about {} pages, {}", pages, capitalised(in_colour.error().message));
    return filled(" At about {} pages that is {} a copy rather than {}.", pages, cost_text(*in_colour), cost_text(*in_black));
}

}

void check_ink(ir::Book const& book, Design const& design, Path const& folder, std::uint64_t pages, Findings& found)
{
    auto const prints_in_black = theme::text(design, "page.ink") == "black"; // then all but drawings get grey copies
    std::vector<std::string> coloured;
    for (auto const& [source, carries_colour] : ink::survey_pictures(book.sections, folder)) {
        // In a black book the other pictures are printed from grey copies, so their colour costs
        // nothing. Only drawings can stay on the list, which is why the warning below speaks of
        // SVG alone.
        if (!carries_colour || (prints_in_black && !book_pictures::is_drawing(source)))
            continue;
        // Compared by the shown path and kept in the order found, so the count is of files and the
        // message names the first three met. A linear search would be needed even for a set, as
        // the order matters.
        if (auto path = shown_path(folder, source); std::ranges::find(coloured, path) == coloured.end()) // chapters may spell one file two ways
            coloured.push_back(std::move(path));
    }
    if (coloured.empty())
        return;

    // A warning when the book is set to black, because the drawings defeat that setting. Otherwise
    // colour may well be wanted, and a note tells what it costs.
    if (prints_in_black)
        found.push_back({ Level::Warn, "ink", filled("{} drawing(s) still carry colour: {}.", coloured.size(), first_three(coloured)),
            "This book prints in black, but an SVG names its own colours and Folvane will not rewrite one. "
            "Edit the drawing, or the printer will charge the colour rate for the whole book." });
    else
        found.push_back({ Level::Note, "ink", filled("{} image(s) carry colour: {}.", coloured.size(), first_three(coloured)),
            filled("A printer charges the colour rate for the whole book, whichever picture asked for it.{} "
                   "Set page.ink = \"black\" to print grey copies and keep the ebook in colour.",
                cost_sentence(pages, design)) });
}

void check_drawings_as_pixels(Project const& project, ir::Book const& book, Findings& found)
{
    // Only the file rules of the printer's profile matter here. Any standard other than PDF/X-1a
    // ends the check before the chapters are walked.
    auto const rules = printer::load_printer_profile(project).file;
    if (rules.write != render::PdfxStandard::X1a)
        return;

    std::vector<std::string> sources, drawings;
    for (auto const& section : book.sections)
        ir::collect_picture_sources(section.blocks, sources);
    // Whether it is a drawing is judged by the source as the chapter writes it. The shown path
    // serves the message only.
    for (auto const& source : sources)
        if (book_pictures::is_drawing(source))
            drawings.push_back(shown_path(project.root, source));
    if (drawings.empty())
        return;
    found.push_back({ Level::Note, "ink", filled("{} drawing(s) will be printed as pixels: {}.", drawings.size(), first_three(drawings)),
        filled("{} takes no RGB, and a drawing has nothing else, so each one is drawn at {}dpi and separated into ink. "
               "Its text stops being text. PDF/X-3 keeps drawings as drawings and every press Folvane carries accepts one.",
            standard_name(rules.write), nearest_whole(rules.resolution)) });
}

}
