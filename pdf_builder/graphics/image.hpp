// Raster pictures in a PDF file. A JPEG goes in byte for byte; all other pictures arrive as samples, which are asked
// for and compressed beside the drawing. One picture is stored once, however often it is drawn.
#pragma once

#include "base/hash.hpp"
#include "base/pictures.hpp"
#include "base/result.hpp"
#include "pdf_builder/object.hpp"

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::graphics::image {

enum class ColorKind : std::uint8_t {
    Rgb,
    Luma,
    Cmyk
};

// A picture whose samples the caller supplies. The first questions are answered at once; `samples` is asked
// once for each file, on any thread.
class CustomImageSource {
public:
    struct Samples {
        std::vector<std::uint8_t> color; // row by row: width × height × components
        std::vector<std::uint8_t> alpha = {}; // width × height, or empty
    };

    virtual ~CustomImageSource() = default;
    virtual PixelSize size() const = 0;
    virtual ColorKind color_kind() const = 0; // Rgb or Luma
    virtual bool may_have_alpha() const = 0; // false promises that `alpha` is empty
    virtual int bits() const { return 8; } // of each sample; 16: two bytes, the higher one first
    virtual std::string color_profile() const { return {}; } // ICC bytes; empty for none
    virtual bool interpolate() const { return false; } // smooth when enlarged
    virtual Hash128 hash() const = 0; // of the picture: equal hashes, equal samples
    virtual Result<Samples> samples() const = 0;
};

// Colour and alpha apart, with as many bits as the pixels have, or with 8.
CustomImageSource::Samples planes_of(Pixels pixels, ColorKind kind, int bits);

enum class AlphaUse : std::uint8_t {
    Soft, // mixes with what lies below
    CutOut
}; // each pixel is there or not, which is no transparency to a press

class Image {
public:
    static Result<Image> from_jpeg(std::shared_ptr<std::string const> file, bool interpolate = false);
    static Result<Image> from_png(std::shared_ptr<std::string const> file, bool interpolate = false);
    static Result<Image> from_gif(std::shared_ptr<std::string const> file, bool interpolate = false); // its first picture
    static Result<Image> from_webp(std::shared_ptr<std::string const> file, bool interpolate = false);
    static Image from_rgba8(std::vector<std::uint8_t> samples, PixelSize size);
    static Image cut_out(Pixels const& pixels, ColorKind kind); // as it looks on white, in Rgb or Luma, without transparency
    static Image from_custom(std::shared_ptr<CustomImageSource const> source, AlphaUse alpha = AlphaUse::Soft);

    PixelSize size() const;
    Hash128 hash() const; // of the picture and the way it is drawn

    struct Data;
    Data const& data() const { return *data_; }

private:
    explicit Image(std::shared_ptr<Data const> data);
    std::shared_ptr<Data const> data_;
};

Error decoding_failure(Error error); // why a file gives no pixels, in the words of the builder

object::Ref register_image(serialize::SerializeContext& context, Image const& image);

}
