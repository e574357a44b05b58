// Images from the files and pixels that the builder knows by itself.
#include "base/internal_fault.hpp"
#include "pdf_builder/graphics/color.hpp"
#include "pdf_builder/graphics/image.hpp"

#include <algorithm>

namespace folvane::pdf_builder::graphics::image {

namespace {

using Samples = CustomImageSource::Samples;

// Keeps the encoded bytes and decodes them anew at each call of samples, so a large picture takes
// up no pixel memory in between. The other answers come from info_, which from_file reads
// beforehand.
class EncodedFile : public CustomImageSource {
public:
    EncodedFile(std::shared_ptr<std::string const> file, PictureInfo info, bool interpolate)
        : file_(std::move(file))
        , info_(std::move(info))
        , interpolate_(interpolate)
    {
    }

    PixelSize size() const override { return info_.size; }
    // One or two channels mean grey, more mean RGB.
    ColorKind color_kind() const override { return info_.channels <= 2 ? ColorKind::Luma : ColorKind::Rgb; }
    // An even count has alpha as its last channel: 2 is grey with alpha, 4 is RGB with alpha.
    bool may_have_alpha() const override { return info_.channels % 2 == 0; }
    int bits() const override { return info_.bits; }
    std::string color_profile() const override { return info_.colour_profile; }
    bool interpolate() const override { return interpolate_; }
    Hash128 hash() const override { return siphash_128_with_length(*file_); }

    Result<Samples> samples() const override
    {
        auto pixels = TRY(read_pixels(*file_));
        auto planes = planes_of(std::move(pixels), color_kind(), bits());
        // The decoded pixels bring a channel count of their own. If they have alpha where info_
        // has none, it is dropped, so that samples agrees with may_have_alpha.
        if (!may_have_alpha())
            planes.alpha.clear();
        return planes;
    }

private:
    std::shared_ptr<std::string const> file_;
    PictureInfo info_;
    bool interpolate_;
};

class ReadyPlanes : public CustomImageSource {
public:
    ReadyPlanes(Samples planes, PixelSize size, ColorKind kind)
        : planes_(std::move(planes))
        , size_(size)
        , kind_(kind)
    {
    }

    PixelSize size() const override { return size_; }
    ColorKind color_kind() const override { return kind_; }
    bool may_have_alpha() const override { return !planes_.alpha.empty(); }
    Result<Samples> samples() const override { return planes_; }

    // The size goes in front because the same bytes can be 2 by 3 or 3 by 2 pixels. The kind
    // needn't go in: for n pixels the planes add up to n bytes in grey, 2n in grey with alpha, 3n
    // in RGB and 4n in RGB with alpha, so the lengths differ.
    Hash128 hash() const override
    {
        auto key = std::to_string(size_.width) + " " + std::to_string(size_.height) + " ";
        for (auto const* plane : { &planes_.color, &planes_.alpha })
            key.append(reinterpret_cast<char const*>(plane->data()), plane->size());
        return siphash_128(key);
    }

private:
    Samples planes_;
    PixelSize size_;
    ColorKind kind_;
};

// Checks the content of the file against the format that the caller named, before anything else is
// read from it. read_pixels isn't called here, so a failure in the pixels comes up later, from
// samples.
Result<Image> from_file(std::shared_ptr<std::string const> file, bool interpolate, PictureFormat format, std::string const& name)
{
    if (picture_format(*file) != format)
        return fail("the file is no " + name + " image");
    auto info = picture_info(*file);
    if (!info)
        return fail(decoding_failure(info.error()));
    return Image::from_custom(std::make_shared<EncodedFile>(std::move(file), *std::move(info), interpolate));
}

}

// Splits interleaved samples into a colour plane and an alpha plane. The wanted depth must not be
// above the given one, because the copy takes the first bytes of each sample: 16 bits become 8 by
// leaving out the second byte.
Samples planes_of(Pixels pixels, ColorKind kind, int bits)
{
    auto const channels = static_cast<std::size_t>(pixels.channels), given = static_cast<std::size_t>(pixels.bits / 8);
    // The braces make the first factor a size_t, so the product isn't worked out in a narrower
    // type: 70000 by 70000 pixels would not fit 32 bits.
    auto const wanted = static_cast<std::size_t>(bits / 8), count = std::size_t { pixels.size.width } * pixels.size.height;
    if (pixels.samples.size() != count * channels * given)
        throw InternalFault("A picture has more or fewer samples than its size says.");

    bool const has_alpha = channels % 2 == 0;
    std::size_t const colors = kind == ColorKind::Luma ? 1 : 3;
    Samples planes;
    // Samples that already have the wanted layout are moved, not copied one by one.
    if (!has_alpha && channels == colors && given == wanted) {
        planes.color = std::move(pixels.samples);
        return planes;
    }
    planes.color.reserve(count * colors * wanted);
    planes.alpha.reserve(has_alpha ? count * wanted : 0);
    for (std::size_t pixel = 0; pixel < count; ++pixel) {
        // With 4 channels of 2 bytes, channel 1 of pixel 2 starts at byte (2 * 4 + 1) * 2 = 18.
        auto take = [&](std::vector<std::uint8_t>& plane, std::size_t channel) {
            for (std::size_t byte = 0; byte < wanted; ++byte) // of two bytes the first says most
                plane.push_back(pixels.samples[(pixel * channels + channel) * given + byte]);
        };
        // Grey asked for as RGB repeats its one channel: 90 becomes 90, 90, 90.
        for (std::size_t i = 0; i < colors; ++i)
            take(planes.color, channels <= 2 ? 0 : i);
        if (has_alpha)
            take(planes.alpha, channels - 1);
    }
    return planes;
}

// Recognises errors by their wording, so a message reworded where it is made would pass through
// here unchanged.
Error decoding_failure(Error error)
{
    if (error.message.starts_with("The picture is too large"))
        return { "image is too large" };
    if (std::ranges::count(error.causes, "it holds no picture") != 0)
        return { "GIF image seems to be empty" };
    return error;
}

Result<Image> Image::from_png(std::shared_ptr<std::string const> file, bool interpolate)
{
    return from_file(std::move(file), interpolate, PictureFormat::Png, "PNG");
}

Result<Image> Image::from_gif(std::shared_ptr<std::string const> file, bool interpolate)
{
    return from_file(std::move(file), interpolate, PictureFormat::Gif, "GIF");
}

Result<Image> Image::from_webp(std::shared_ptr<std::string const> file, bool interpolate)
{
    return from_file(std::move(file), interpolate, PictureFormat::WebP, "WebP");
}

// Channels and bits keep the defaults of Pixels. Samples that don't fit those and the size end in
// the InternalFault of planes_of.
Image Image::from_rgba8(std::vector<std::uint8_t> samples, PixelSize size)
{
    auto planes = planes_of({ .size = size, .samples = std::move(samples) }, ColorKind::Rgb, 8);
    return from_custom(std::make_shared<ReadyPlanes>(std::move(planes), size, ColorKind::Rgb));
}

// Lays the colours on white but keeps the alpha plane beside them. The grey is worked out from the
// colours on white, not from the original ones. Without an alpha plane each pixel counts as
// opaque, 255.
Image Image::cut_out(Pixels const& pixels, ColorKind kind)
{
    auto [colors, alpha] = planes_of(pixels, ColorKind::Rgb, 8);
    std::vector<std::uint8_t> flat;
    for (std::size_t pixel = 0; 3 * pixel < colors.size(); ++pixel) {
        auto part = [&](std::size_t i) { return color::on_white(colors[3 * pixel + i], alpha.empty() ? 255 : alpha[pixel]); };
        if (kind == ColorKind::Luma)
            flat.push_back(color::grey_of({ part(0), part(1), part(2) }));
        else
            flat.insert(flat.end(), { part(0), part(1), part(2) });
    }
    return from_custom(std::make_shared<ReadyPlanes>(Samples { std::move(flat), std::move(alpha) }, pixels.size, kind), AlphaUse::CutOut);
}

}
