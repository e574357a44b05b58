// Which pictures of a book carry colour. It decides whether the book needs colour ink, and so what a copy costs.
// A colour is a grey when its red, green and blue differ by at most 8 of 255.
#pragma once

#include "base/pictures.hpp"
#include "folvane/ir.hpp"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace folvane::ink {

struct PictureInk {
    std::string source; // as the book writes it
    bool carries_colour = false; // false too when it can't be read
    bool operator==(PictureInk const&) const = default;
};

// Each picture once, in the order of the book, judged by the file that is printed for it. Of a drawing only the colours
// written with "#" are seen. A verdict is remembered until its file changes.
std::vector<PictureInk> survey_pictures(std::span<ir::Section const> sections, std::filesystem::path const& book_folder);

// Only pictures make a book a colour book; a coloured accent or page doesn't.
bool book_has_colour(ir::Book const& book, std::filesystem::path const& book_folder);

std::optional<Pixels> open_picture(std::filesystem::path const& picture); // upright, with 8 bits a sample
bool carries_colour(Pixels const& pixels); // of 8 bits. What alpha hides counts too

}
