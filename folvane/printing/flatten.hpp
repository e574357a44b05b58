// Presses and some screens take nothing that is see-through. Here a picture is laid onto the colour that will lie under
// it, and the translucent shapes of a drawing get the solid colours that they show on it.
#pragma once

#include "base/drawing.hpp"
#include "base/pictures.hpp"
#include "base/result.hpp"
#include "folvane/printing/rasterise.hpp"

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::flatten {

using Path = std::filesystem::path;
using drawing::Rgb;

bool has_transparency(Pixels const& pixels); // some pixel is not quite opaque
Pixels flatten_onto(Pixels pixels, Rgb colour); // 8 bits; grey when both are, else RGB

// Writes "NAME-on-the-page.png", or ".svg", into the folder. Gives nothing for a picture that is printed as it is: an
// opaque one, or one that can't be read.
Result<std::optional<Path>> flatten_picture(Path const& picture, Path const& folder, rasterise::Options const& print);

// The one thing that every print file needs: a page of a PDF that uses what our files can't say becomes pixels.
Result<std::optional<Path>> simplify_picture(Path const& picture, Path const& folder, rasterise::Options const& print);

// The text of a drawing with its translucent shapes in the colours that they show on the bare page. Nothing for one without
// any, and where a colour is in doubt.
std::optional<std::string> flatten_drawing(std::string_view drawing, Rgb page);

// The first attribute of this name that is written name="value".
std::optional<std::string_view> attribute_value(std::string_view text, std::string_view name);
std::optional<double> attribute_number(std::string_view text, std::string_view name);

}
