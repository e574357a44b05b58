// What the book check looks at. Which blocks a walk enters is part of what its findings mean: these go into quotations and
// lists, but not into tables, letters or notes as those of the book model do.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/theme.hpp"

#include <optional>
#include <set>
#include <span>
#include <string>
#include <vector>

namespace folvane::check {

std::vector<std::string> paragraph_texts(ir::Blocks const& blocks); // of paragraphs, headings and each line of verse

struct BlockPicture {
    std::string source, alt;
};
std::vector<BlockPicture> block_pictures(std::span<ir::Section const> sections); // figures and plates
std::set<std::string> plate_sources(std::span<ir::Section const> sections); // also those in asides

struct OpeningPicture {
    std::string path;
    std::string level; // "chapter", "part" or "book"
    std::optional<std::string> design_key = {}; // when the design names it …
    std::optional<std::string> source = {}; // … and else the file with the heading that does
};
// The pictures above openings, each once for a level. Sorted by path, then by level.
std::vector<OpeningPicture> opening_pictures(std::span<ir::Section const> sections, Design const& design);

}
