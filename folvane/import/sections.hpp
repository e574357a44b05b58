// Cuts the blocks of one manuscript file into sections at their headings. Kind, title, flags, subtitle and author of a
// section are read from what the manuscript says at that place.
#pragma once

#include "folvane/ir.hpp"

#include <cstddef>
#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::sections {

// What stands around a file in its book, in reading order.
struct Neighbour {
    ir::SectionKind kind;
    std::uint64_t words;

    bool operator==(Neighbour const&) const = default;
};
struct Neighbours {
    std::vector<Neighbour> before = {}, behind = {};
};
Neighbour as_neighbour(ir::Section const& section);

// Headings down to `split_level` open a section. What stands before the first of them becomes a section named `file_title`.
// A title that may as well be a chapter's names a page of the front or back matter only where such a page can stand.
std::vector<ir::Section> classify(ir::Blocks blocks, std::uint8_t split_level, std::optional<std::string> const& source, std::optional<std::string> const& file_title,
    Neighbours const& neighbours = {});

ir::Blocks pictures_in(ir::Block const& line); // which no title can hold: they stand below it

ir::Heading heading_of(ir::Section const& section); // that opens such a section: it says all that its title does not

// The kind that a heading names by its words: "Table of Contents". Any other opens a chapter; none is untitled.
ir::SectionKind canonical_kind(std::optional<std::string_view> heading);
bool is_part_heading(std::string_view heading); // trimmed and in lower case

std::optional<std::string> title_from_file_name(std::filesystem::path const& path); // "03-the_long_road.md": "The long road"

void mark_first_paragraph(ir::Section& section); // for the chapter opener
std::optional<std::size_t> paragraph_words(ir::Block const& block); // none when it is no paragraph

// Pictures that lie beside the manuscript file get their full paths.
void resolve_picture_sources(std::vector<ir::Section>& sections, std::filesystem::path const& folder);

}
