// What one printer wants of a file: its standard and printing condition, the bleed of a cover, the room on its spine.
// Profiles are TOML texts. The program carries four, and a book may name a file of its own. Lengths are inches.
#pragma once

#include "base/length.hpp"
#include "base/result.hpp"
#include "folvane/project.hpp"
#include "folvane/render/pdfx.hpp"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::printer {

struct Extent {
    double width = 0, height = 0;
    bool operator==(Extent const&) const = default;
};

struct FileRules {
    std::string format = "pdf";
    std::string colour = "any"; // or "cmyk"
    std::optional<std::string> standard = {}; // what the printer asks for, in its own words
    render::PdfxStandard write = render::PdfxStandard::X3; // what we write for it
    double resolution = 300; // pixels to the inch
    double finest_photograph = 600; // likewise; what is finer on the page is scaled down, and 0 leaves all as they are
    std::optional<std::int64_t> most_bytes = {}, prefer_bytes = {};
};

struct NarrowSpine {
    double safe = 0; // takes the place of `spine_safe` …
    double spine = 0; // … on a spine narrower than this
};

struct Geometry {
    double bleed = 0;
    double safe = 0.25; // how far inside a cut edge all must stand that is to survive
    double spine_safe = 0.0625; // on either side of the spine's text
    double spine_allowance = 0; // added to the thickness of the pages
    std::optional<NarrowSpine> spine_safe_under = {};
};

struct PageRules { // of the pages inside
    std::string bleed_edges = "outside"; // or "all"; a design that leaves it to the printer has these
};

struct SpineRules {
    std::uint64_t text_minimum_pages = 79;
};

struct Barcode {
    bool placed_by_the_printer = false;
    std::optional<Extent> reserve = {}; // to be left clear for it
};

struct NamedIntent {
    std::string identifier, registry, condition;
    std::optional<std::string> profile = {}; // the path of an ICC file, from the book folder
};

struct PrinterProfile {
    std::string id; // of a built-in profile, or the path that it was read by
    std::string name;
    std::string binding = "paperback";
    std::string source = {}, read_on = {}; // where and when its numbers were read
    bool certain = true; // they are the printer's own, and no general formula
    FileRules file = {};
    Geometry geometry = {};
    PageRules page = {};
    SpineRules spine = {};
    std::optional<Barcode> barcode = {};
    NamedIntent intent = {};
    std::vector<std::string> notes = {};
};

std::vector<std::string> profile_names(); // the built-in ones, "generic" first
Result<PrinterProfile> parse_printer_profile(std::string_view name_or_path);
Result<PrinterProfile> load_profile_from(std::filesystem::path const& book_folder, std::string_view name);

// The one that [cover] names, else that of the book's print service, else "generic".
std::string profile_name_for_book(project::Project const& project); // for its cover
PrinterProfile load_printer_profile(project::Project const& project); // for its pages; "generic" when the book's own doesn't load

// With the printer's answer to all that the design leaves to the printer.
Design design_for_press(project::Project const& project, Design design);

// A sentence when the printer asks for inks and the file is not written in them.
std::optional<std::string> colour_warning(PrinterProfile const& profile);

// The size to which the design's pages are cut. Nothing is printed in another one because the author's doesn't read.
Result<TrimSize> page_trim(Design const& design);

}
