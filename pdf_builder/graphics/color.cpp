/*
 * Turns colours into the numbers a PDF takes, reduces neutral ones to a grey, and reads the header
 * of ICC profiles. in_black_ink settles greys itself and asks black_ink::grey_for about RGB, which
 * in turn relies on grey_of and printed_grey here. A profile is checked before it is compressed,
 * and can't be changed once handed out.
 */
#include "pdf_builder/graphics/color.hpp"

#include "base/match.hpp"
#include "pdf_builder/graphics/black_ink.hpp"
#include "pdf_builder/stream.hpp"

#include <algorithm>
#include <cmath>
#include <optional>

namespace folvane::pdf_builder::graphics::color {

namespace {

struct Signature {
    std::string_view text;
    int components;
};
constexpr Signature signatures[] = {
    { "XYZ ", 3 },
    { "Lab ", 3 },
    { "Luv ", 3 },
    { "YCbr", 3 },
    { "Yxy ", 3 },
    { "LMS ", 3 },
    { "RGB ", 3 },
    { "GRAY", 1 },
    { "HSV ", 3 },
    { "HLS ", 3 },
    { "CMYK", 4 },
    { "CMY ", 3 },
    { "1CLR", 1 },
    { "3CLR", 3 },
    { "4CLR", 4 },
};

std::vector<float> fractions(std::initializer_list<std::uint8_t> bytes)
{
    std::vector<float> parts;
    for (auto byte : bytes)
        parts.push_back(static_cast<float>(byte) / 255);
    return parts;
}

}

// A special colour yields one number, its tint. The fallback belongs to the colour space and not
// to the colour's operands.
std::vector<float> components(Color const& color)
{
    auto parts = Match {
        [](Rgb rgb) { return fractions({ rgb.red, rgb.green, rgb.blue }); },
        [](Luma luma) { return fractions({ luma.grey }); },
        [](Cmyk cmyk) { return fractions({ cmyk.cyan, cmyk.magenta, cmyk.yellow, cmyk.black }); },
    };
    auto all = Match {
        [&](DeviceColor const& device) { return std::visit(parts, device); },
        [](SpecialColor const& special) { return fractions({ special.tint }); },
    };
    return std::visit(all, color);
}

// Mixes the part with white by alpha; the 127 rounds to the nearest. Part 10 at alpha 100 comes to
// 158.92 and gives 159.
std::uint8_t on_white(int part, int alpha) { return static_cast<std::uint8_t>((part * alpha + 255 * (255 - alpha) + 127) / 255); }
// The weights add up to 1, so a neutral colour keeps its value.
std::uint8_t grey_of(Rgb color) { return static_cast<std::uint8_t>(std::lround(0.2126 * color.red + 0.7152 * color.green + 0.0722 * color.blue)); }

std::uint8_t printed_grey(std::uint8_t grey)
{
    // Of 255, 15 % light is 38.25: 37 becomes 0, while 38 stays.
    constexpr std::uint8_t darkest_screened = 38; // 85 % black
    return grey < darkest_screened ? 0 : grey;
}

Color in_black_ink(Color const& color, Use use)
{
    auto const* device = std::get_if<DeviceColor>(&color);
    // CMYK and special colours fall through both tests and come back unchanged.
    if (auto const* luma = device ? std::get_if<Luma>(device) : nullptr)
        return use == Use::Surface ? color : DeviceColor(Luma { printed_grey(luma->grey) });
    auto const* rgb = device ? std::get_if<Rgb>(device) : nullptr;
    auto const grey = rgb ? black_ink::grey_for(*rgb, use) : std::nullopt;
    return grey ? DeviceColor(Luma { *grey }) : color;
}

std::shared_ptr<IccProfile const> IccProfile::read(std::string_view bytes, int components)
{
    constexpr std::size_t version_at = 8, signature_at = 16;
    // Covers every fixed position read below, the two version bytes included.
    if (bytes.size() < signature_at + 4)
        return nullptr;
    auto signature = std::ranges::find(signatures, bytes.substr(signature_at, 4), &Signature::text);
    if (signature == std::end(signatures) || signature->components != components)
        return nullptr;

    auto profile = std::make_shared<IccProfile>();
    profile->compressed_ = stream::deflate(bytes);
    // Points into the table of signatures, which lasts as long as the program; the caller's bytes
    // may not.
    profile->space_ = signature->text;
    profile->components_ = components;
    profile->major_version_ = static_cast<unsigned char>(bytes[version_at]);
    // The minor version is the upper half of its byte: 0x43 gives 4.
    profile->minor_version_ = static_cast<unsigned char>(bytes[version_at + 1]) >> 4;
    // Taken over the bytes before compression, as it names the profile's content.
    profile->hash_ = siphash_128_with_length(bytes);
    return profile;
}

}
