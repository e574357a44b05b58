// The colours that drawings are made of, and the ICC profiles that say what their numbers mean. Each part of a colour
// is a byte: 0 is no light, or no ink.
#pragma once

#include "base/hash.hpp"

#include <cstdint>
#include <memory>
#include <string>
#include <string_view>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::graphics::color {

struct Rgb {
    std::uint8_t red = 0, green = 0, blue = 0;
    bool operator==(Rgb const&) const = default;
};
struct Luma {
    std::uint8_t grey = 0;
    bool operator==(Luma const&) const = default;
};
struct Cmyk {
    std::uint8_t cyan = 0, magenta = 0, yellow = 0, black = 0;
    bool operator==(Cmyk const&) const = default;
};
using DeviceColor = std::variant<Rgb, Luma, Cmyk>;

struct Colorant { // a named ink, all inks, or none
    enum class Kind : std::uint8_t {
        None,
        All,
        Named
    } kind
        = Kind::Named;
    std::string name = {};
    bool operator==(Colorant const&) const = default;
};

struct SpecialColor { // so much of one ink
    Colorant colorant = {};
    DeviceColor fallback = {}; // the full ink on devices that lack it
    std::uint8_t tint = 255;
    bool operator==(SpecialColor const&) const = default;
};

using Color = std::variant<DeviceColor, SpecialColor>;
std::vector<float> components(Color const& color); // 0 to 1 each

std::uint8_t on_white(int part, int alpha); // how a part of a see-through colour looks on the paper
std::uint8_t grey_of(Rgb color);
std::uint8_t printed_grey(std::uint8_t grey); // nearly black is solid black, which needs no screen of dots

enum class Use {
    Type, // and thin lines
    Surface
};
Color in_black_ink(Color const& color, Use use); // a neutral colour as so much black

// A profile for a fixed number of components. Equal hashes, equal profiles.
class IccProfile {
public:
    // 1 component for grey, 3 for RGB, 4 for CMYK. Null when the bytes are no profile for so many.
    static std::shared_ptr<IccProfile const> read(std::string_view bytes, int components);

    std::string const& compressed() const { return compressed_; }
    int components() const { return components_; }
    std::string_view space() const { return space_; } // "RGB ", "GRAY", "CMYK", or another
    int major_version() const { return major_version_; }
    int minor_version() const { return minor_version_; }
    Hash128 const& hash() const { return hash_; }

private:
    std::string compressed_;
    std::string_view space_;
    int components_ = 0, major_version_ = 0, minor_version_ = 0;
    Hash128 hash_;
};

}
