#include "pdf_export/pictures.hpp"

#include "base/colour_profile.hpp"
#include "base/drawing.hpp"
#include "base/hash.hpp"
#include "base/pictures.hpp"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tbb/parallel_for.h>

namespace folvane::pdf_export {

namespace {

using pdf_builder::graphics::image::ColorKind;
using pdf_builder::graphics::image::CustomImageSource;
using pdf_builder::graphics::image::Image;
using pdf_builder::graphics::image::planes_of;
using pdf_builder::interchange::embed::SourcePdf;

// Whether the builder can write the profile beside the picture. All programs know profiles of version 2, and a picture of
// 16 bits goes in with 8.
bool can_keep_profile(PictureInfo const& info)
{
    constexpr std::size_t version_at = 8;
    auto const& profile = info.colour_profile;
    return info.bits == 8 && (profile.size() <= version_at || profile[version_at] < 4 || as_version_2(profile));
}

// A picture that is no JPEG: it is decoded when the builder asks, beside the drawing.
class RasterSamples : public CustomImageSource {
public:
    RasterSamples(std::shared_ptr<std::string const> file, PictureInfo info, bool interpolate)
        : file_(std::move(file))
        , info_(std::move(info))
        , keeps_profile_(can_keep_profile(info_))
        , interpolate_(interpolate)
        , hash_(siphash_128(*file_))
    {
    }

    PixelSize size() const override { return info_.size; }
    ColorKind color_kind() const override { return info_.channels <= 2 ? ColorKind::Luma : ColorKind::Rgb; }
    bool may_have_alpha() const override { return info_.channels % 2 == 0; }
    std::string color_profile() const override { return keeps_profile_ ? info_.colour_profile : ""; }
    bool interpolate() const override { return interpolate_; }
    Hash128 hash() const override { return hash_; }

    Result<Samples> samples() const override
    {
        auto pixels = TRY(read_pixels(*file_));
        if (!keeps_profile_)
            bring_to_srgb(pixels.samples, { pixels.channels, pixels.bits }, info_.colour_profile);
        return planes_of(std::move(pixels), color_kind(), 8);
    }

private:
    std::shared_ptr<std::string const> file_;
    PictureInfo info_;
    bool keeps_profile_, interpolate_;
    Hash128 hash_;
};

Result<Pictures::Raster> convert_raster(typst::Image const& picture, bool interpolate)
{
    auto const file = TRY(picture.file.read());
    auto info = TRY(picture_info(*file));
    auto const orientation = info.orientation;
    if (info.format == PictureFormat::Jpeg && (info.channels == 4 || can_keep_profile(info)))
        return Pictures::Raster { TRY(Image::from_jpeg(file, interpolate)), orientation };
    return Pictures::Raster { Image::from_custom(std::make_shared<RasterSamples const>(file, std::move(info), interpolate)), orientation };
}

Result<Pictures::Raster> rasterized(drawing::Drawing const& svg, Size size, bool without_transparency)
{
    constexpr double pixels_per_point = 600.0 / 72, longest_side = 4'096;
    auto const scale = std::min(pixels_per_point, longest_side / std::max(size.width, size.height));
    auto const pixels_of = [&](double length) { return static_cast<std::uint32_t>(std::max(std::round(length * scale), 1.0)); };
    auto pixels = TRY(drawing::to_pixels(svg, { pixels_of(size.width), pixels_of(size.height) }, std::nullopt));
    if (without_transparency)
        return Pictures::Raster { Image::cut_out(pixels, ColorKind::Rgb) };
    return Pictures::Raster { Image::from_rgba8(std::move(pixels.samples), pixels.size) };
}

// An SVG is drawn onto a page of the size it is laid out in, so that its hairlines are right. A PDF stays as it is.
Result<SourcePdf> convert_drawing(typst::Image const& picture, Size size)
{
    auto const file = TRY(picture.file.read());
    if (file->starts_with("%PDF"))
        return SourcePdf::read(file);
    return SourcePdf::read(std::make_shared<std::string const>(TRY(drawing::to_pdf(*picture.drawing, size))));
}

void find_drawings(typst::Frame const& frame, std::vector<typst::ImageItem const*>& found)
{
    for (auto const& item : frame.items) {
        if (auto const* group = std::get_if<typst::Group>(&item.kind))
            find_drawings(*group->frame, found);
        else if (auto const* picture = std::get_if<typst::ImageItem>(&item.kind); picture && picture->image->drawing)
            found.push_back(picture);
    }
}

}

Pictures::Pictures(pdf_builder::configure::SerializeSettings const& settings)
    : under_standard_(settings.pdf_a || settings.pdf_ua)
    , without_transparency_(pdf_builder::configure::is_pdf_a_1(settings.pdf_a))
{
}

bool Pictures::goes_in_as_page(typst::Image const& picture) const
{
    return picture.drawing && !(under_standard_ && drawing::is_svg(*picture.drawing));
}

void Pictures::prepare_drawings(std::span<typst::Page const> pages)
{
    std::vector<typst::ImageItem const*> found;
    for (auto const& page : pages)
        find_drawings(*page.frame, found);

    std::map<DrawingKey, typst::ImageItem const*> distinct;
    for (auto const* item : found) {
        if (goes_in_as_page(*item->image) && item->size.width > 0 && item->size.height > 0)
            distinct.try_emplace({ item->image->drawing.get(), item->size.width, item->size.height }, item);
    }
    std::vector<std::pair<DrawingKey, typst::ImageItem const*>> const wanted(distinct.begin(), distinct.end());
    std::vector<std::optional<Result<SourcePdf>>> converted(wanted.size());
    tbb::parallel_for(std::size_t { 0 }, wanted.size(), [&](std::size_t i) { converted[i] = convert_drawing(*wanted[i].second->image, wanted[i].second->size); });
    for (std::size_t i = 0; i < wanted.size(); ++i)
        drawings_.try_emplace(wanted[i].first, *std::move(converted[i]));
}

Result<Pictures::Raster> Pictures::raster(typst::ImageItem const& picture)
{
    auto const& image = *picture.image;
    auto const size = image.drawing ? picture.size : Size {};
    auto const interpolate = picture.scaling == typst::Scaling::Smooth;
    std::pair const key { DrawingKey { &image, size.width, size.height }, interpolate };
    auto known = rasters_.find(key);
    if (known == rasters_.end()) {
        auto made = image.drawing ? rasterized(*image.drawing, size, without_transparency_) : convert_raster(image, interpolate);
        known = rasters_.emplace(key, std::move(made)).first;
    }
    if (known->second)
        first_spans_.try_emplace(known->second->image.hash(), picture.span);
    return known->second;
}

Result<SourcePdf> Pictures::drawing(typst::Image const& picture, Size size)
{
    DrawingKey const key { picture.drawing.get(), size.width, size.height };
    auto known = drawings_.find(key);
    if (known == drawings_.end())
        known = drawings_.emplace(key, convert_drawing(picture, size)).first;
    return known->second;
}

typst::Span Pictures::first_span(Image const& image) const
{
    auto const first = first_spans_.find(image.hash());
    return first == first_spans_.end() ? typst::Span {} : first->second;
}

}
