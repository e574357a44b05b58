/*
 * Rewrites ICC profiles and applies them to pixels, both through Little CMS. One path copies the
 * texts, points and curves of a profile into an empty one of version 2 and returns its bytes with
 * a fixed date. The other builds a transform from a picture's profile to sRGB, or to a grey of
 * gamma 2.2, tries it on a few made-up pixels, and converts the real ones in place only if those
 * change.
 */
#include "base/colour_profile.hpp"

#include "base/owned.hpp"

#include <array>
#include <bit>
#include <cstdlib>
#include <lcms2.h>
#include <span>
#include <vector>

namespace folvane {

namespace {

using Profile = Owned<void, cmsCloseProfile>;
using Transform = Owned<void, cmsDeleteTransform>;
using Curve = Owned<cmsToneCurve, cmsFreeToneCurve>;

Profile open(std::string_view bytes) { return Profile(cmsOpenProfileFromMem(bytes.data(), static_cast<cmsUInt32Number>(bytes.size()))); }

// T must be the type in which Little CMS hands out these tags, because the cast checks nothing. A
// tag that the source lacks reads as null and is passed over, so grey and RGB curves can share one
// list.
template <typename T> void copy(Profile const& from, Profile const& to, std::span<cmsTagSignature const> tags)
{
    for (auto const tag : tags) {
        if (auto const* value = static_cast<T const*>(cmsReadTag(from.get(), tag)))
            cmsWriteTag(to.get(), tag, value);
    }
}

std::optional<std::string> written(Profile const& profile)
{
    cmsUInt32Number size = 0;
    if (!cmsSaveProfileToMem(profile.get(), nullptr, &size))
        return std::nullopt;
    std::string bytes(size, '\0');
    if (!cmsSaveProfileToMem(profile.get(), bytes.data(), &size))
        return std::nullopt;
    constexpr std::size_t date = 24, date_length = 12, id = 84, id_length = 16; // else the clock's, and what follows from it
    bytes.replace(date, date_length, std::string("\x07\xD0\0\1\0\1\0\0\0\0\0\0", date_length));
    bytes.replace(id, id_length, std::string(id_length, '\0'));
    return bytes;
}

struct Layout {
    cmsUInt32Number pixels; // as Little CMS calls them
    bool has_colour;
};

Layout layout_of(SampleLayout const& pixels)
{
    // An even number of channels means that alpha comes last: 2 is grey with alpha, 4 is RGB with
    // alpha. CHANNELS_SH counts the colours without it.
    auto const has_colour = pixels.channels >= 3;
    auto const bytes = static_cast<cmsUInt32Number>(pixels.bits / 8);
    auto const extra = static_cast<cmsUInt32Number>(pixels.channels % 2 == 0);
    // Samples of 16 bits have their high byte first, so a little-endian machine has to swap them.
    auto const is_swapped = pixels.bits == 16 && std::endian::native == std::endian::little;
    return { COLORSPACE_SH(has_colour ? PT_RGB : PT_GRAY) | EXTRA_SH(extra) | CHANNELS_SH(has_colour ? 3u : 1u) | BYTES_SH(bytes) | ENDIAN16_SH(is_swapped ? 1u : 0u), has_colour };
}

// Most pictures carry the profile of the screen itself. To bring their pixels to it would take long and round them anew.
bool changes_nothing(Transform const& transform, int channels, int bits)
{
    constexpr std::array<std::uint8_t, 6> levels { 0, 40, 96, 150, 205, 255 };
    std::vector<std::uint8_t> probe;
    // The 36 pixels pair each level of the first channel with each of the second; further channels
    // derive theirs from the same index. Pixel 8 gets 96, 40 and 0. At 16 bits the byte is
    // doubled, so 40 becomes 0x2828 in either byte order.
    for (std::size_t i = 0; i < levels.size() * levels.size(); ++i) {
        for (int channel = 0; channel < channels; ++channel)
            probe.insert(probe.end(), static_cast<std::size_t>(bits / 8), levels[(channel == 0 ? i : channel == 1 ? i / levels.size()
                                                                                                                  : i * 5 + 2)
                                                                              % levels.size()]);
    }
    auto after = probe;
    cmsDoTransform(transform.get(), probe.data(), after.data(), static_cast<cmsUInt32Number>(levels.size() * levels.size()));
    // Only the first byte of each sample is compared, at 16 bits the high one. A difference of 1
    // counts as rounding.
    for (std::size_t i = 0; i < probe.size(); i += static_cast<std::size_t>(bits / 8)) {
        if (std::abs(probe[i] - after[i]) > 1)
            return false;
    }
    return true;
}

}

std::optional<std::string> as_version_2(std::string_view bytes)
{
    auto const old = open(bytes);
    if (!old)
        return std::nullopt;
    auto const space = cmsGetColorSpace(old.get());
    // RGB needs its matrix and curves, grey its curve; other colour spaces give nothing. A profile
    // with a table is refused even if it has curves too, since the copy would lose the table.
    auto const is_of_curves = space == cmsSigRgbData ? cmsIsMatrixShaper(old.get()) : space == cmsSigGrayData && cmsIsTag(old.get(), cmsSigGrayTRCTag);
    if (!is_of_curves || cmsIsTag(old.get(), cmsSigAToB0Tag))
        return std::nullopt;

    Profile const profile(cmsCreateProfilePlaceholder(nullptr));
    // The version comes before the tags, because Little CMS chooses the encoding of texts and
    // curves by it.
    cmsSetProfileVersion(profile.get(), 2.1);
    cmsSetDeviceClass(profile.get(), cmsGetDeviceClass(old.get()));
    cmsSetColorSpace(profile.get(), space);
    cmsSetPCS(profile.get(), cmsGetPCS(old.get()));
    constexpr cmsTagSignature texts[] = { cmsSigProfileDescriptionTag, cmsSigCopyrightTag };
    constexpr cmsTagSignature points[] = { cmsSigMediaWhitePointTag, cmsSigRedColorantTag, cmsSigGreenColorantTag, cmsSigBlueColorantTag };
    constexpr cmsTagSignature curves[] = { cmsSigRedTRCTag, cmsSigGreenTRCTag, cmsSigBlueTRCTag, cmsSigGrayTRCTag };
    copy<cmsMLU>(old, profile, texts);
    copy<cmsCIEXYZ>(old, profile, points);
    copy<cmsToneCurve>(old, profile, curves);
    return written(profile);
}

void bring_to_srgb(std::span<std::uint8_t> samples, SampleLayout pixels, std::string_view profile)
{
    auto const [layout, has_colour] = layout_of(pixels);
    auto const own = profile.empty() ? nullptr : open(profile);
    if (!own || cmsGetColorSpace(own.get()) != (has_colour ? cmsSigRgbData : cmsSigGrayData))
        return;
    Curve const gamma(cmsBuildGamma(nullptr, 2.2));
    Profile const screen(has_colour ? cmsCreate_sRGBProfile() : cmsCreateGrayProfile(cmsD50_xyY(), gamma.get()));
    Transform const transform(cmsCreateTransform(own.get(), layout, screen.get(), layout, INTENT_PERCEPTUAL, cmsFLAGS_COPY_ALPHA));
    if (!transform || changes_nothing(transform, pixels.channels, pixels.bits))
        return;
    // Whole pixels, not bytes: RGB with alpha at 16 bits takes 4 * 16 / 8 = 8 bytes each.
    auto const count = samples.size() / static_cast<std::size_t>(pixels.channels * pixels.bits / 8);
    cmsDoTransform(transform.get(), samples.data(), samples.data(), static_cast<cmsUInt32Number>(count));
}

}
