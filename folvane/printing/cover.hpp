// The cover of a printed book is one sheet: back, spine and front side by side, for a jacket with a flap at each end. Its
// width follows from the page count and the paper. This module reads what the book file says about it, works out where
// everything lies, and makes the file for the printer. Lengths are inches.
#pragma once

#include "base/json.hpp"
#include "base/pictures.hpp"
#include "folvane/printing/press.hpp"
#include "folvane/printing/printer.hpp"

namespace folvane::cover {

using Path = std::filesystem::path;

constexpr std::uint64_t bindable_pages = 24; // fewer make no block to glue

enum class CoverFit {
    Spine, // in its own proportions, as high as the sheet, its middle on the spine
    Stretch,
    Exact,
};
struct Panels {
    Path front;
    std::optional<Path> back;
};
struct WholeSheet {
    Path picture;
    std::optional<Path> front; // laid over it
    CoverFit fit;
};
using CoverArt = std::variant<Panels, WholeSheet>;

struct Jacket {
    double flap = 0; // how far each one folds in
    double hinge = 0; // the strip on either side of the spine
};
struct Case { // the boards that a jacket goes round
    double square = 0; // how far they stand proud of the pages
    double board = 0; // the thickness of one
};

struct CoverSheet {
    std::optional<Jacket> jacket = {};
    std::optional<Case> book_case = {}; // only with a jacket
    printer::PrinterProfile profile = {};
    std::string background = {}, ink = {};
    CoverArt art = {};
    std::string paper = {}; // its name
    double caliper = 0; // of one page
    double trim_width = 0, trim_height = 0, bleed = 0;
    std::uint64_t pages = 0; // as counted
    bool reserve_barcode = false, spine_text = false;
    bool right_to_left = false; // the front lies on the left then, and all else the other way round too
};

bool is_declared(TomlTable const& cover); // it names a picture
Result<void> check_binding(TomlTable const& cover, press::Production const& production); // fails for one that no sheet of ours wraps
Result<void> check_lengths(TomlTable const& cover); // fails for the first that can't be read

// The paper and ink that the book is priced on. Where no paper was chosen, a picture in colour may rule out the usual one.
press::PrintSpec print_spec_of(project::Project const& project, ir::Book const& book, Design const& design);

Result<CoverSheet> read_cover_sheet(project::Project const& project, ir::Book const& book, Design const& design, std::uint64_t pages);

// Where everything lies, from the upper corner where the back begins: the left one, unless the book reads from right to left.
// Source, fit and cut all go by this.
struct SheetSize {
    double width, height; // with the bleed
    double block; // the thickness of the pages, with the printer's allowance
    double spine; // with the boards too
    double panel, trimmed_height;
    double back_end, spine_x, front_x;
};
SheetSize sheet_size(CoverSheet const& sheet);
bool has_spine_type(CoverSheet const& sheet);
std::optional<std::string> bare_spine(CoverSheet const& sheet); // a sentence when its type would be too small to read

std::vector<Path> cover_pictures(CoverSheet const& sheet);
Json pictures_json(std::span<Path const> pictures, Path const& book_folder);

// How to draw the picture of a whole sheet anew; none when it fits.
std::optional<std::string> wrap_quarrel(CoverSheet const& sheet, std::optional<PixelSize> size, CoverFit fit);
std::optional<std::string> wrap_quarrel(CoverSheet const& sheet); // of its own

struct CoverMadeFor {
    std::uint64_t pages;
    std::string trim, paper;
    double spine, bleed;
    std::string sheet;
};

// Writes the cover, and beside it what it was made for and, of a whole sheet, the front for the ebook. After a refusal the
// earlier cover is as it was.
Result<CoverMadeFor> cover_wraparound(CoverSheet const& sheet, ir::Metadata const& book, Design const& design, Path const& file, Path const& book_folder);

// For the record of built files: it changes with the book, its design and its paper.
std::string made_key(project::Project const& project, ir::Book const& book, Design const& design);

}
