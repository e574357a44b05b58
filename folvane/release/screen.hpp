// Pictures for screens. One that was made for a press is several times the file that a reader needs, and black ink on
// nothing vanishes in a reader that is set to night. Here it is decided which file stands for a picture of the book,
// and a copy is made where that helps. Nothing fails: what can't be prepared goes in as it is.
#pragma once

#include "base/geometry.hpp"
#include "base/pictures.hpp"
#include "base/result.hpp"
#include "folvane/theme.hpp"

#include <span>

namespace folvane::screen {

using Path = std::filesystem::path;

struct PictureType {
    std::string_view extension, media_type;
};

struct Picture {
    std::vector<std::string> sources; // all the ways in which the book names it
    Path original;
    Path file; // what is shown: the original, its variant "map.epub.png", or its copy
    PictureType type; // of that file, by its first bytes
    std::optional<PixelSize> size = {}; // as it is seen; only `screen_pictures` measures it
    std::optional<Size> stated_size = {}; // in points, by a drawing that became pixels
};

// Each picture once, in the order of the sources. What is missing, lies on the web or is no picture is left out.
std::vector<Picture> find_pictures(std::span<std::string const> sources, Path const& book_folder);

// The copy of one picture for the window and for Word. Nothing when the file is good as it is, and for a drawing.
std::optional<std::string> small_copy(Path const& picture, std::uint32_t longest_side = 1600);

// A drawing as the ebook will have it, for pages that show the author's own files. Nothing when that is the file itself.
std::optional<std::string> drawn_for_readers(Path const& svg, Path const& book_folder, std::string_view language = {});

// An SVG or the first page of a PDF, for programs that show neither. Nothing when it can't be drawn.
std::optional<std::string> drawn_as_png(Path const& picture, Path const& book_folder);

// Ebooks are also read on a dark page, and a Kindle shows no words of a drawing. So a drawing lies on the page colour there,
// and one with words becomes pixels.
enum class Medium {
    WebPage,
    Ebook
};

// The same, with copies as the design asks for them: cut to what is drawn, on the page colour, no larger than a screen,
// as PNG or JPEG, whichever is lighter. What an ebook can't hold has a copy whatever the design says. They lie in ".screen"
// below the output folder.
std::vector<Picture> screen_pictures(std::span<std::string const> sources, Path const& book_folder, Design const& design, Path const& output_folder, std::string_view language = {}, Medium medium = Medium::WebPage);

}
