// A small book in a folder of its own, and pictures for it.
#pragma once

#include "base/pictures.hpp"
#include "folvane/printing/print.hpp"
#include "tests/temporary_folder.hpp"

#include <gmock/gmock.h>

namespace folvane {

using Samples = std::vector<std::uint8_t>;

// Every pixel is this one; it has as many channels as it has samples.
inline Pixels filled_with(Samples const& pixel, PixelSize size = { 4, 4 })
{
    Pixels pixels { size, static_cast<int>(pixel.size()) };
    // Width is widened before the multiplication, so the count of pixels is worked out in
    // std::size_t.
    for (std::size_t i = 0; i < std::size_t { size.width } * size.height; ++i)
        pixels.samples.insert(pixels.samples.end(), pixel.begin(), pixel.end());
    return pixels;
}

inline std::string png_of(Samples const& pixel, PixelSize size = { 4, 4 }) { return write_png(filled_with(pixel, size)).value(); }

inline std::string svg_of(std::string const& shapes, int width = 72)
{
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" width=\"" + std::to_string(width) + "\" height=\"72\">" + shapes + "</svg>";
}

// Success gives "(none)", so a test can compare one string whether or not it expects an error.
template <typename T> std::string refusal(Result<T> const& result) { return result ? "(none)" : full_text(result.error()); }

// Books, designs and projects are read from disk afresh on each call, so a change made by set or
// write shows in the next one. Both are const because they touch the folder and not the object.
class SmallPrint {
public:
    explicit SmallPrint(std::string_view manuscript, std::string const& settings = "")
    {
        set(settings);
        write("manuscript/01.md", manuscript);
    }

    files::Path write(files::Path const& name, std::string_view contents) const { return around.write("book" / name, contents); }
    // The title holds characters that PDF strings and TOML treat specially. Settings follow the
    // [book] table, so keys placed before any header of their own belong to it.
    void set(std::string const& settings) const { write("book.toml", "[book]\ntitle = 'Up >> \"Down\" (é)'\nauthor = \"A. Writer\"\n" + settings); }

    project::Project project() const { return project::open(folder).value(); }
    ir::Book book() const { return project::load_book(project()).value(); }
    Design design() const { return project::load_design(project()).value(); }
    Result<print::PrintOutcome> measure() const { return print::render_print_default(book(), design(), folder); }

    // Must stay ahead of folder, which is initialised from its path.
    TemporaryFolder around;
    files::Path folder = around.path / "book";
};

}
