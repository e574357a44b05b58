// A book under a design, written as one source text in the Typst language. Everything that an author sees on paper
// starts from this text. It is written anew for every step of page balancing, so nothing here touches a page, and the
// same book, design and fixes give the same text.
//
// Below `generate` stand the functions that front matter, ebook, covers, print and the book check share with it.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/render/colours.hpp"
#include "folvane/render/layout_fixes.hpp"
#include "folvane/theme.hpp"

#include <filesystem>
#include <functional>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::render::typst_gen {

// Where sources with drop capitals import them from; whoever sets such a source serves the package there.
constexpr std::string_view drop_capital_package = "/_folvane/capstan/lib.typ";

enum class DropCapitals {
    Off,
    AsDesigned,
};

using TextsById = std::map<std::string, std::string>;
using Ids = std::set<std::string>;

// What the generator works from. It refers to the book and the design and must not outlive them.
struct TypstContext {
    TypstContext(ir::Book const& book, Design const& design, std::filesystem::path book_folder, std::filesystem::path root_folder,
        DropCapitals drop_capitals = DropCapitals::AsDesigned);

    ir::Book const& book;
    Design const& design;
    std::filesystem::path book_folder; // relative pictures are looked for here
    std::filesystem::path root_folder; // pictures outside of it can't be set

    // For whoever sets the book; the defaults give the whole book as designed.
    LayoutFixes fixes = {};
    Colours colours = Colours::Rgb;
    bool pictures_as_they_are = false; // in the cells of a table, whose columns are as wide as what they hold asks for, and in conversations
    Ids piece = {}; // ids of the sections to set; empty for all
    std::uint64_t first_page = 1; // of the body, when a piece is set
    std::uint64_t front_pages = 0; // pages before the body, which a later piece counts when the numbering runs through

    // Worked out from the book and the design.
    TextsById reference_texts; // what a link to an id shows when it has no words of its own
    TextsById reference_sections; // the section that holds an id
    Ids anchor_targets; // ids that links inside the book point at
    double grid_leading; // the distance of lines in text sizes; 0 when the book has no baseline grid
    bool left_to_right;
    bool drop_capitals;
    bool foot_notes; // the book has notes, and they stand at the foot of the page
};

std::string generate(TypstContext const& context);

// Front matter comes before all else. In a set of books, the foreword of a member stays with its book.
bool opens_the_book(ir::Book const& book, ir::Section const& section);

// Texts as source. No text of a book enters it in any other way than through `typst_string`.
std::string typst_string(std::string_view text);
std::string printed_colour(Design const& design, std::string_view name); // "accent", which is a grey in a book of black ink
std::string typst_colour(std::string_view colour, Colours colours = Colours::Rgb); // "#8a6a3d", "luma(40)"

// Settings speak of “left” as the side where lines begin, and change sides in a book that reads from right to left.
std::string_view side_in(std::string_view language, std::string_view side);

std::vector<std::string> font_families(Design const& design, std::string_view role, std::string_view entry); // "body", "typst"
std::string font_list(std::string_view language, Design const& design, std::string_view role); // as code, with faces for the language

// What a section is called where the book lists it.
struct SectionName {
    std::string label, title; // one of them may be empty
    bool operator==(SectionName const&) const = default;
};
SectionName number_and_title(std::string_view language, Design const& design, ir::Section const& section);
std::string contents_label(std::string_view language, Design const& design, ir::Section const& section);

// The number of a section as its opening shows it: under a title, or standing alone ("II", "Part II").
struct NumberLabel {
    std::string with_title, alone;
    bool operator==(NumberLabel const&) const = default;
};
NumberLabel section_number_label(std::string_view language, Design const& design, ir::Section const& section);

// References. Figures and tables are counted through the given sections, which stand in the order in which the reader
// meets them; a picture that isn't shown has no number. The titles of all other sections are known too.
using SectionList = std::vector<ir::Section const*>;
TextsById reference_texts(ir::Book const& book, Design const& design, SectionList const& shown, std::function<bool(std::string_view picture)> const& is_shown);
TextsById reference_sections(std::vector<ir::Section> const& sections);

// Ornaments that are drawn, so they need no font and look the same on paper and on a screen.
enum class DrawnOrnament {
    Swelled,
    Diamond,
    Dots,
    Wing,
    Fleuron,
};
std::optional<DrawnOrnament> drawn_ornament(std::string_view name); // "swelled"

}
