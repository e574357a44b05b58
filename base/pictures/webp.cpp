/*
 * Reads WebP files through libwebp: webp_info gives size, channels, profile and orientation
 * without decoding pixels, read_webp gives the samples. Both take size and channels from
 * features_of, so the two agree. Of an animation only the first frame is read, through a decoder
 * of its own.
 */
#include "base/pictures/codecs.hpp"

#include <webp/decode.h>
#include <webp/demux.h>

#include <algorithm>
#include <memory>

namespace folvane {

namespace {

WebPData data_of(std::string_view file) { return { reinterpret_cast<std::uint8_t const*>(file.data()), file.size() }; }

Result<WebPBitstreamFeatures> features_of(std::string_view file)
{
    WebPBitstreamFeatures features;
    auto data = data_of(file);
    if (WebPGetFeatures(data.bytes, data.size, &features) != VP8_STATUS_OK)
        return damaged_picture("its head can't be read");
    return features;
}

PixelSize size_of(WebPBitstreamFeatures const& features) { return { static_cast<std::uint32_t>(features.width), static_cast<std::uint32_t>(features.height) }; }
// Animations count as four channels even without alpha, because their decoder gives RGBA and
// read_first_of_animation copies it unchanged.
int channels_of(WebPBitstreamFeatures const& features) { return features.has_alpha || features.has_animation ? 4 : 3; }

std::string chunk_of(WebPDemuxer const* demuxer, char const* name)
{
    WebPChunkIterator chunk;
    std::string bytes;
    // Chunks are numbered from 1. The bytes are copied, so that they outlive the demuxer; without
    // such a chunk the text stays empty.
    if (WebPDemuxGetChunk(demuxer, name, 1, &chunk))
        bytes.assign(reinterpret_cast<char const*>(chunk.chunk.bytes), chunk.chunk.size);
    WebPDemuxReleaseChunkIterator(&chunk);
    return bytes;
}

bool read_first_of_animation(std::string_view file, Pixels& pixels)
{
    auto data = data_of(file);
    // The decoder reads from the file's bytes as it goes and keeps the picture in a buffer of its
    // own, so the copy must be made before it is destroyed.
    std::unique_ptr<WebPAnimDecoder, decltype(&WebPAnimDecoderDelete)> decoder(WebPAnimDecoderNew(&data, nullptr), WebPAnimDecoderDelete);
    std::uint8_t* picture = nullptr;
    int time = 0;
    if (!decoder || !WebPAnimDecoderGetNext(decoder.get(), &picture, &time))
        return false;
    std::copy_n(picture, pixels.samples.size(), pixels.samples.begin());
    return true;
}

}

Result<PictureInfo> webp_info(std::string_view file)
{
    auto features = TRY(features_of(file));
    PictureInfo info = { .size = size_of(features), .channels = channels_of(features) };
    auto data = data_of(file);
    std::unique_ptr<WebPDemuxer, decltype(&WebPDemuxDelete)> demuxer(WebPDemux(&data), WebPDemuxDelete);
    // A file that the demuxer can't take apart still gives its size and channels; only profile and
    // orientation stay at their defaults.
    if (demuxer) {
        info.colour_profile = chunk_of(demuxer.get(), "ICCP");
        info.orientation = exif_orientation(chunk_of(demuxer.get(), "EXIF"));
    }
    return info;
}

Result<Pixels> read_webp(std::string_view file)
{
    auto features = TRY(features_of(file));
    auto pixels = TRY(blank_pixels(size_of(features), channels_of(features), 8));
    auto data = data_of(file);
    auto& samples = pixels.samples;
    // Rows have no padding: 100 pixels of 4 channels give 400 bytes.
    auto row_length = static_cast<int>(samples.size() / pixels.size.height);
    auto decoded = features.has_animation ? read_first_of_animation(file, pixels)
        : pixels.channels == 4            ? WebPDecodeRGBAInto(data.bytes, data.size, samples.data(), samples.size(), row_length) != nullptr
                                          : WebPDecodeRGBInto(data.bytes, data.size, samples.data(), samples.size(), row_length) != nullptr;
    if (!decoded)
        return damaged_picture("its pixels can't be read");
    return pixels;
}

}
