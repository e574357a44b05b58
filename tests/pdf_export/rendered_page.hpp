// A page of a PDF as other programs draw it, at one pixel to the point.
#pragma once

#include "base/files.hpp"
#include "tests/pdf_builder/written_file.hpp"

#include <array>
#include <charconv>
#include <string>

namespace folvane::pdf_export {

// The constructor runs the chosen program once and keeps the whole picture in memory. After that,
// rgb() and at() merely look up bytes.
class RenderedPage {
public:
    enum class Program {
        Poppler,
        Ghostscript
    };

    static constexpr Program both[] = { Program::Poppler, Program::Ghostscript };

    RenderedPage(std::string const& pdf, Program program)
    {
        // The folder is gone when the constructor ends, so the picture has to be read into pixels_
        // before that.
        TemporaryFolder const folder;
        auto const picture = (folder.path / "page").string();
        // pdftoppm adds ".ppm" to the name itself, while Ghostscript takes the name as it is
        // given. Both end up with page.ppm.
        pdf_builder::output_of(program == Program::Poppler
                ? "pdftoppm -r 72 -singlefile FILE " + picture
                : "gs -q -dBATCH -dNOPAUSE -r72 -sDEVICE=ppmraw -sOutputFile=" + picture + ".ppm FILE",
            pdf, folder);
        pixels_ = folder.read("page.ppm");
        read_head();
    }

    std::array<int, 3> rgb(int x, int y) const
    {
        // Rows follow each other without gaps, three bytes to a pixel. In a page 200 wide, x = 3
        // and y = 2 give (400 + 3) * 3 = 1209 bytes after the head. The cast keeps bytes above 127
        // from turning negative.
        auto const part = [&](std::size_t i) { return static_cast<unsigned char>(pixels_.at(head_ + static_cast<std::size_t>(y * width_ + x) * 3 + i)); };
        return { part(0), part(1), part(2) };
    }

    // "red", "blue", "white" … when it is nearly that.
    std::string_view at(int x, int y) const
    {
        constexpr struct {
            std::string_view name;
            std::array<int, 3> rgb;
        } colours[] = { { "white", { 255, 255, 255 } }, { "black", { 0, 0, 0 } }, { "red", { 220, 20, 30 } }, { "green", { 20, 160, 40 } }, { "blue", { 20, 60, 220 } } };
        auto const pixel = head_ + static_cast<std::size_t>(y * width_ + x) * 3;
        if (pixel + 3 > pixels_.size())
            return "outside";
        for (auto const& [name, rgb] : colours) {
            auto difference = 0;
            for (std::size_t i = 0; i < 3; ++i)
                difference += std::abs(static_cast<unsigned char>(pixels_[pixel + i]) - rgb[i]);
            // Any two of the named colours differ by at least 220 in sum, so no pixel is within 90
            // of both and their order doesn't matter.
            if (difference < 90)
                return name;
        }
        return "another colour";
    }

private:
    void read_head() // "P6 200 100 255", with any white space between
    {
        std::array<int, 3> numbers {};
        // Steps over "P6", whose 6 would otherwise be taken for the width.
        head_ = 2;
        for (auto& number : numbers) {
            head_ = pixels_.find_first_of("0123456789", head_);
            if (head_ == pixels_.npos)
                return;
            head_ = static_cast<std::size_t>(std::from_chars(pixels_.data() + head_, pixels_.data() + pixels_.size(), number).ptr - pixels_.data());
        }
        // Just one white-space byte stands between the last number and the pixels. Skipping more
        // could swallow pixels that look like white space.
        ++head_;
        width_ = numbers[0];
    }

    std::string pixels_;
    std::size_t head_ = 0;
    int width_ = 0;
};

}
