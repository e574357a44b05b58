// Pictures in the flow of the text, and plates, which take a page of their own.
#pragma once

#include "folvane/picture_rows.hpp"
#include "folvane/render/typst_gen.hpp"

namespace folvane::render::typst_gen {

// Where the engine finds a picture, counted from the root folder: "/figs/map.png". Nothing for pictures that can't be
// set: missing ones, those outside the root folder, and those of the web.
std::optional<std::string> picture_path(TypstContext const& context, std::string_view source);

enum class Stays {
    Anywhere,
    WithNext, // on the page of what follows
};
void emit_image(TypstContext const& context, ir::Image const& image, Stays stays, std::string& out);

void emit_picture_row(TypstContext const& context, picture_rows::Row const& row, std::string& out);

void emit_plate(TypstContext const& context, ir::Plate const& plate, std::string& out);
void emit_plate_page(TypstContext const& context, ir::Plate const& plate, std::string& out); // without the page breaks

}
