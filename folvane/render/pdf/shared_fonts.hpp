// The faces that every book can use: the carried families, the engine's defaults and what is installed on the system.
// They are found once for the whole program.
#pragma once

#include "typst/font.hpp"

#include <cstddef>
#include <filesystem>
#include <memory>
#include <mutex>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::render::pdf {

// A face that the program carries or the system has. It is loaded when a book first uses it.
class FaceSlot {
public:
    explicit FaceSlot(std::string_view carried)
        : carried_(carried)
    {
    }
    FaceSlot(std::filesystem::path file, std::uint32_t face)
        : file_(std::move(file))
        , face_(face)
    {
    }
    std::shared_ptr<typst::Font const> font() const;
    std::filesystem::path const& file() const { return file_; } // empty for a face that the program carries

private:
    std::string_view carried_;
    std::filesystem::path file_;
    std::uint32_t face_ = 0;
    mutable std::once_flag loading_;
    mutable std::shared_ptr<typst::Font const> font_; // written once, under loading_
};

struct SharedFonts {
    std::vector<std::unique_ptr<FaceSlot const>> faces;
    typst::FontBook book; // in the same order
};
SharedFonts const& shared_fonts();

// Every face of a font file or collection that can be used.
std::vector<std::shared_ptr<typst::Font const>> faces_of(std::shared_ptr<std::string const> const& file);

}
