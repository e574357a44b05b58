/*
 * Takes in pictures as JPEG files or as sources of samples, and writes them as image objects, with
 * a mask where pixels are hidden. Making an Image settles size, colour kind, profile and hash
 * without decoding any pixels. register_image then reserves the object numbers, picks the colour
 * space and reports what the chosen standard forbids, all while the context is at hand. The slow
 * rest, asking for samples, compressing and writing, is a job that works on its own piece and
 * leaves any decoding failure there.
 */
#include "pdf_builder/graphics/image.hpp"

#include "base/colour_profile.hpp"
#include "base/internal_fault.hpp"
#include "base/match.hpp"
#include "base/picture_room.hpp"
#include "base/text.hpp"
#include "pdf_builder/graphics/color_space.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>
#include <csetjmp>
#include <cstdio>
#include <cstdlib>
// The order matters: jpeglib.h takes FILE from stdio.h.
#include <jpeglib.h>

namespace folvane::pdf_builder::graphics::image {

namespace {

using chunk_container::Piece;
using chunk_container::Slot;
using color_space::DeviceSpace;
using object::Array;
using object::Dictionary;
using object::Name;
using object::Ref;

struct JpegFile {
    std::shared_ptr<std::string const> file;
    bool inverted = false; // its inks count backwards
};
using CustomSource = std::shared_ptr<CustomImageSource const>;

// Filled by read_head() from the header alone. The profile outlives the decoder, so whoever calls
// read_head() must free it.
struct JpegHead {
    PixelSize size;
    J_COLOR_SPACE space;
    int bits;
    bool has_adobe_marker;
    JOCTET* profile = nullptr; // to be freed
    unsigned profile_size = 0;
};

struct JpegFailure {
    // Must stay the first member: error_exit gets a pointer to the manager and casts it to the
    // whole struct.
    jpeg_error_mgr manager;
    std::jmp_buf way_out;
    char message[JMSG_LENGTH_MAX];
};

// Nothing in here needs a destructor: libjpeg leaves by a jump when it fails.
bool read_head(std::string_view file, JpegHead& head, JpegFailure& failure)
{
    // Zeroed, so that it can be destroyed even if the jump comes before it is fully set up.
    jpeg_decompress_struct decoder = {};
    decoder.err = jpeg_std_error(&failure.manager);
    // By default libjpeg prints its messages to stderr.
    failure.manager.output_message = [](j_common_ptr) {};
    // libjpeg's own handler ends the process. This one must not return either, so it saves the
    // message and jumps.
    failure.manager.error_exit = [](j_common_ptr decoder) {
        auto* failure = reinterpret_cast<JpegFailure*>(decoder->err);
        decoder->err->format_message(decoder, failure->message);
        std::longjmp(failure->way_out, 1);
    };
    // Has to stand before the first libjpeg call that can fail, for the jump lands here.
    if (setjmp(failure.way_out) != 0) {
        jpeg_destroy_decompress(&decoder);
        return false;
    }
    jpeg_create_decompress(&decoder);
    jpeg_mem_src(&decoder, reinterpret_cast<unsigned char const*>(file.data()), file.size());
    // Markers are thrown away unless they are asked for before the header is read. The limit of
    // 0xFFFF keeps each one whole, and jpeg_read_icc_profile joins a profile that is spread over
    // several.
    jpeg_save_markers(&decoder, JPEG_APP0 + 2, 0xFFFF); // the colour profile
    jpeg_read_header(&decoder, TRUE);
    head = { { decoder.image_width, decoder.image_height }, decoder.jpeg_color_space, decoder.data_precision, decoder.saw_Adobe_marker != 0 };
    jpeg_read_icc_profile(&decoder, &head.profile, &head.profile_size);
    jpeg_destroy_decompress(&decoder);
    return true;
}

// YCbCr and YCCK are ways of storing RGB and CMYK, which a viewer undoes as it decodes. Any other
// space gives nothing, and from_jpeg() refuses the file.
std::optional<ColorKind> kind_of(J_COLOR_SPACE space)
{
    switch (space) {
    case JCS_RGB:
    case JCS_YCbCr:
        return ColorKind::Rgb;
    case JCS_GRAYSCALE:
        return ColorKind::Luma;
    case JCS_CMYK:
    case JCS_YCCK:
        return ColorKind::Cmyk;
    default:
        return std::nullopt;
    }
}

struct KindNames {
    int components;
    std::string_view profile_space;
    DeviceSpace device;
};
KindNames const& names_of(ColorKind kind)
{
    // In the order of ColorKind, whose value is the index. ICC signatures have four characters,
    // hence the space after RGB.
    static constexpr KindNames names[] = { { 3, "RGB ", DeviceSpace::Rgb }, { 1, "GRAY", DeviceSpace::Gray }, { 4, "CMYK", DeviceSpace::Cmyk } };
    return names[static_cast<std::size_t>(kind)];
}

}

struct Image::Data {
    PixelSize size;
    ColorKind kind = {};
    std::shared_ptr<color::IccProfile const> profile = {}, older_profile = {}; // the same in a form that every version knows
    int bits = 8;
    bool interpolate = false;
    bool may_have_alpha = false;
    AlphaUse alpha_use = {};
    // Tells pictures apart in register_image(), so whatever changes the written object has to go
    // into it.
    Hash128 hash = {};
    std::variant<JpegFile, CustomSource> source = {};
};

namespace {

// The same picture drawn smooth and not smooth, or soft and cut out, needs different dictionaries
// and so different hashes.
Hash128 with_way_of_drawing(Hash128 picture, bool interpolate, AlphaUse alpha)
{
    std::uint64_t const key[] = { picture.low, picture.high, interpolate, static_cast<std::uint64_t>(alpha) };
    return siphash_128({ reinterpret_cast<char const*>(key), sizeof key });
}

// Each version of PDF knows the profiles of its time.
bool is_known_to(configure::PdfVersion version, color::IccProfile const& profile)
{
    struct Known {
        int below_major, below_minor;
    };
    // One entry for each version, in the order of PdfVersion; both limits are exclusive. A 4.2
    // profile fails { 3, 3 } because of its major number, passes { 5, 16 }, fails { 5, 2 } because
    // 2 is not below 2, and passes { 5, 3 }.
    constexpr Known known[] = { { 3, 3 }, { 5, 16 }, { 5, 2 }, { 5, 3 }, { 5, 3 } };
    auto const& [major, minor] = known[static_cast<std::size_t>(version)];
    return profile.major_version() < major && profile.minor_version() < minor;
}

void set_profile(Image::Data& image, std::string_view bytes)
{
    // The kind must be set before this is called, as it says how many components the profile
    // should have. Both forms are kept because the version of the file is not known until
    // register_space() runs.
    auto const components = names_of(image.kind).components;
    image.profile = color::IccProfile::read(bytes, components);
    if (image.profile && !is_known_to(configure::PdfVersion::Pdf14, *image.profile))
        image.older_profile = color::IccProfile::read(as_version_2(bytes).value_or(""), components);
}

// Takes the picture's own profile if the settings allow one, it is for the right kind of colour
// and the version knows it; then tries the older form. A version 4 profile in a PDF 1.4 file is
// passed over for its older form. If neither fits, the colours are written in the space that
// register_device_color() gives.
color_space::ColorSpace register_space(serialize::SerializeContext& context, Image::Data const& image)
{
    auto const& names = names_of(image.kind);
    auto const& settings = context.settings();
    // A press that takes device colour alone refuses the whole file for one profile, however right it is.
    bool takes_profile = settings.avoid_device_color && !(image.kind == ColorKind::Luma && settings.greys_in_black_ink);
    for (auto const& profile : { image.profile, image.older_profile }) {
        if (takes_profile && profile && profile->space() == names.profile_space && is_known_to(settings.pdf_version, *profile))
            return color_space::register_icc_based(context, *profile);
    }
    return color_space::register_device_color(context, names.device);
}

// Gathered before the job starts, because the job does not touch the context.
struct WrittenImage { // what a job needs to write one
    Ref image, mask;
    object::Value space;
    std::shared_ptr<configure::SerializeSettings const> settings;
};

// The entries that a picture and its mask have in common. The data must be the very bytes that
// will be written, since its filters are named here.
Dictionary image_entries(Image::Data const& image, stream::StreamData const& data)
{
    Dictionary entries { { "Type", Name { "XObject" } }, { "Subtype", Name { "Image" } } };
    stream::add_filters(entries, data);
    entries.add("Width", image.size.width);
    entries.add("Height", image.size.height);
    return entries;
}

void write_jpeg(Piece& piece, Image::Data const& image, JpegFile const& jpeg, WrittenImage const& written)
{
    // The file is already compressed, so its bytes go in without being decoded.
    auto data = stream::encoded_bytes(*jpeg.file, stream::Filter::Dct, *written.settings);
    auto entries = image_entries(image, data);
    entries.add("ColorSpace", written.space);
    if (image.interpolate)
        entries.add("Interpolate", true);
    // Four pairs, one for each ink, as the flag is set for CMYK alone. Each pair is turned round,
    // so a sample of 255 means no ink instead of full ink.
    if (jpeg.inverted)
        entries.add("Decode", Array { 1, 0, 1, 0, 1, 0, 1, 0 });
    entries.add("BitsPerComponent", image.bits);
    piece.chunk.write_stream(written.image, entries, data.bytes);
}

void write_soft_mask(Piece& piece, Image::Data const& image, std::string_view alpha, WrittenImage const& written)
{
    auto data = stream::encoded_bytes(stream::deflate(alpha), stream::Filter::Flate, *written.settings);
    auto entries = image_entries(image, data);
    // A soft mask has to be in DeviceGray, whatever the colour space of its picture.
    entries.add("ColorSpace", Name { "DeviceGray" });
    if (image.interpolate)
        entries.add("Interpolate", true);
    entries.add("BitsPerComponent", image.bits);
    piece.chunk.write_stream(written.mask, entries, data.bytes);
}

// One bit for each pixel, each row in whole bytes: 0 where the picture shows.
std::string cut_out_bits(PixelSize size, std::string_view alpha)
{
    // Rows are padded to whole bytes: 10 pixels take (10 + 7) / 8 = 2. Pixel 9 is then bit 0x80 >>
    // 1 = 0x40 of the second byte. An alpha of 127 hides the pixel, 128 shows it.
    std::size_t row_bytes = (size.width + 7) / 8;
    std::string bits(row_bytes * size.height, '\0');
    for (std::size_t y = 0; y < size.height; ++y)
        for (std::size_t x = 0; x < size.width; ++x)
            if (static_cast<unsigned char>(alpha[y * size.width + x]) < 128)
                bits[y * row_bytes + x / 8] |= static_cast<char>(0x80 >> x % 8);
    return bits;
}

void write_cut_out(Piece& piece, Image::Data const& image, std::string_view alpha, WrittenImage const& written)
{
    auto data = stream::encoded_bytes(stream::deflate(cut_out_bits(image.size, alpha)), stream::Filter::Flate, *written.settings);
    auto entries = image_entries(image, data);
    // An image mask must not name a colour space, and has one bit for each pixel.
    entries.add("ImageMask", true);
    entries.add("BitsPerComponent", 1);
    piece.chunk.write_stream(written.mask, entries, data.bytes);
}

std::string_view bytes_of(std::vector<std::uint8_t> const& samples) { return { reinterpret_cast<char const*>(samples.data()), samples.size() }; }

// A GIF, and many a screenshot, has an alpha plane that is opaque all over.
bool hides_something(CustomImageSource::Samples const& samples)
{
    // Works for 16 bits too, since an opaque sample is then two bytes of 255. An empty plane hides
    // nothing.
    return std::ranges::any_of(samples.alpha, [](std::uint8_t alpha) { return alpha != 255; });
}

// Takes as long as to decode the picture, so only the standard that forbids transparency asks.
bool is_see_through(Image::Data const& image)
{
    auto const* source = std::get_if<CustomSource>(&image.source);
    // A JPEG has no samples to ask for and counts as opaque. So does a picture that cannot be
    // decoded; the job that writes it reports that failure.
    auto const samples = source ? (*source)->samples() : fail("");
    return samples && hides_something(*samples);
}

void write_samples(Piece& piece, Image::Data const& image, CustomImageSource::Samples const& samples, WrittenImage const& written)
{
    // The bytes of one component. At 100 × 50 pixels with 16 bits that is 10000, so Rgb needs
    // 30000 for colour. The width is widened first, so that the product is not cut to the smaller
    // type.
    auto plane = static_cast<std::size_t>(image.size.width) * image.size.height * static_cast<std::size_t>(image.bits / 8);
    auto components = static_cast<std::size_t>(names_of(image.kind).components);
    if (samples.color.size() != plane * components || (!samples.alpha.empty() && samples.alpha.size() != plane))
        throw InternalFault("A picture has more or fewer samples than its size says.");

    // Screenshots often carry an alpha plane that hides nothing. As a soft mask it would cost the author the print file.
    bool has_holes = hides_something(samples);
    bool is_cut_out = image.alpha_use == AlphaUse::CutOut;
    // Written only if something is hidden, and the same condition decides below whether the
    // picture names a mask, so it never points to one that was not written.
    if (has_holes)
        (is_cut_out ? write_cut_out : write_soft_mask)(piece, image, bytes_of(samples.alpha), written);

    auto data = stream::encoded_bytes(stream::deflate(bytes_of(samples.color)), stream::Filter::Flate, *written.settings);
    auto entries = image_entries(image, data);
    entries.add("ColorSpace", written.space);
    if (image.interpolate)
        entries.add("Interpolate", true);
    entries.add("BitsPerComponent", image.bits);
    if (has_holes)
        entries.add(is_cut_out ? "Mask" : "SMask", written.mask);
    piece.chunk.write_stream(written.image, entries, data.bytes);
}

}

Image::Image(std::shared_ptr<Data const> data)
    : data_(std::move(data))
{
}

// Reads the header alone and keeps the file as it is. Damage further in is not noticed here. The
// checks turn down unknown colour spaces, empty pictures and samples of other than 8 bits.
Result<Image> Image::from_jpeg(std::shared_ptr<std::string const> file, bool interpolate)
{
    JpegHead head;
    JpegFailure failure;
    if (!read_head(*file, head, failure))
        return fail(ascii_lower_case(failure.message));
    // Takes over the profile that libjpeg allocated, so that each return from here on frees it.
    std::unique_ptr<JOCTET, decltype(&std::free)> profile(head.profile, std::free);
    auto kind = kind_of(head.space);
    if (!kind)
        return fail("failed to read image colorspace");
    if (head.size.width == 0 || head.size.height == 0)
        return fail("failed to read image dimensions");
    if (head.bits != 8)
        return fail("image has an unsupported bit-depth");

    Data data { .size = head.size, .kind = *kind, .interpolate = interpolate };
    set_profile(data, { reinterpret_cast<char const*>(profile.get()), head.profile_size });
    // Must come before the file is moved into the source.
    data.hash = with_way_of_drawing(siphash_128_with_length(*file), interpolate, {});
    // Programs that set this marker write the inks the wrong way round. Without it the values are plain ink.
    data.source = JpegFile { std::move(file), *kind == ColorKind::Cmyk && head.has_adobe_marker };
    return Image(std::make_shared<Data>(std::move(data)));
}

Image Image::from_custom(std::shared_ptr<CustomImageSource const> source, AlphaUse alpha)
{
    // Asks the quick questions alone; samples() waits for the job. The source is moved away last,
    // since everything before still reads from it.
    auto kind = source->color_kind();
    Data data {
        .size = source->size(),
        .kind = kind,
        .bits = source->bits(),
        .interpolate = source->interpolate(),
        .may_have_alpha = source->may_have_alpha(),
        .alpha_use = alpha,
        .hash = with_way_of_drawing(source->hash(), source->interpolate(), alpha),
    };
    set_profile(data, source->color_profile());
    data.source = std::move(source);
    return Image(std::make_shared<Data>(std::move(data)));
}

PixelSize Image::size() const { return data_->size; }
Hash128 Image::hash() const { return data_->hash; }

Ref register_image(serialize::SerializeContext& context, Image const& image)
{
    // An equal hash finds the object already registered, so what follows is for the first use of a
    // picture in a file.
    return context.register_cached(serialize::ContentKey(serialize::ObjectKind::Image).add(image.hash()), [&](Ref ref) {
        auto const& data = image.data();
        WrittenImage written { ref, {}, object::Null {}, context.shared_settings() };
        if (data.may_have_alpha) {
            // Asked here because errors are reported to the context. A cut out has pixels that are
            // there or not, which is no transparency, so it is let through without decoding.
            if (data.alpha_use == AlphaUse::Soft && configure::is_pdf_a_1(context.settings().pdf_a) && is_see_through(data))
                context.register_validation_error({ configure::Problem::TransparencyUsed, context.location });
            // Reserved now because the job cannot ask the context for a number. Whether the mask
            // is needed shows only once the samples are there.
            written.mask = context.new_ref();
        }
        if (data.interpolate)
            context.register_validation_error({ configure::Problem::SmoothImage, context.location });
        written.space = color_space::value_of(register_space(context, data));

        auto& piece = context.chunks.add(Slot::Images);
        // Samples of 16 bits came with PDF 1.5. For an older file the failure is noted in the
        // piece and no job is started.
        if (data.bits == 16 && context.is_before(configure::PdfVersion::Pdf15)) {
            piece.failure = document::SixteenBitImage { image, context.location };
            return;
        }
        // The job may run after this function has returned. It therefore holds copies of the
        // image, the settings and the location, while the piece is held by reference and must stay
        // in place until the job is done.
        context.start([&piece, image, written = std::move(written), location = context.location] {
            auto write = Match {
                [&](JpegFile const& jpeg) { write_jpeg(piece, image.data(), jpeg, written); },
                [&](CustomSource const& source) {
                    auto const& [size, kind] = std::pair(image.data().size, image.data().kind);
                    // Made before the samples are asked for, and held until they are written.
                    // Alpha counts as one more component: Rgb with alpha makes 3 + 1 = 4.
                    PictureRoom const room(size, names_of(kind).components + image.data().may_have_alpha, image.data().bits);
                    if (auto samples = source->samples())
                        write_samples(piece, image.data(), *samples, written);
                    else
                        piece.failure = document::ImageFailure { full_text(decoding_failure(samples.error())), image, location };
                },
            };
            std::visit(write, image.data().source);
        });
    });
}

}
