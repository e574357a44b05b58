// Faces and glyphs, as text is drawn with them.
#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <vector>

namespace folvane::pdf_builder::text {

struct Glyph {
    std::uint32_t id = 0; // index in the face
    std::uint32_t begin = 0, end = 0; // bytes of the run's text; all glyphs of one cluster carry the same range
    float x_advance = 0, x_offset = 0, y_advance = 0, y_offset = 0; // in font sizes, y upwards
    std::uint64_t location = 0; // where it stands in the source, 0 for nowhere
};

struct AxisValue { // of a variable face
    std::string tag; // "wght"
    float value = 0;
    bool operator==(AxisValue const&) const = default;
};

// One face. Copies share it, it never changes, and all threads may use it. Equal files, indexes and axis values are
// the same font in a PDF file; asking for that costs a look at every byte, so keep the font once you have it.
class Font {
public:
    static std::optional<Font> read(std::shared_ptr<std::string const> file, std::uint32_t face = 0, std::vector<AxisValue> axes = {}); // nothing: no face

    std::string const& name() const; // "EBGaramond-Italic"
    bool operator==(Font const& other) const;

    struct Face;
    Face const& face() const { return *face_; }

private:
    explicit Font(std::shared_ptr<Face const> face);
    std::shared_ptr<Face const> face_;
};

}
