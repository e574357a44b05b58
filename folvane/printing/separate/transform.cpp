/*
 * Turns 8-bit RGB pixels, read as sRGB, into CMYK bytes for the printing condition that an ICC
 * profile describes. check_profile and cmyk_transform each build an engine, open the profile from
 * memory through it and, for pixels, make one transform and run it once. Profiles and transforms
 * live in the engine's context, so the engine is declared first and goes last.
 */
#include "base/blank_samples.hpp"
#include "base/carried.hpp"
#include "base/owned.hpp"
#include "folvane/printing/separate.hpp"

#include <lcms2.h>
#include <memory>

namespace folvane::separate {

namespace {

using Profile = Owned<void, cmsCloseProfile>;
using Transform = Owned<void, cmsDeleteTransform>;

// Little CMS tells its reasons only to the log of a context. So each call has a context of its own.
class ColourEngine {
public:
    ColourEngine()
        : context_(cmsCreateContext(nullptr, this))
    {
        cmsSetLogErrorHandlerTHR(context_.get(), [](cmsContext context, cmsUInt32Number, char const* text) {
            static_cast<ColourEngine*>(cmsGetContextUserData(context))->reason_ = text;
        });
    }
    // The context keeps this engine's address for its log, so the engine must stay where it was
    // built. With the copy deleted there is no implicit move either.
    ColourEngine(ColourEngine const&) = delete;

    Result<Profile> open_condition(std::string_view bytes)
    {
        Profile profile(cmsOpenProfileFromMemTHR(context_.get(), bytes.data(), static_cast<cmsUInt32Number>(bytes.size())));
        if (!profile)
            return fail("the printing condition is not a profile we can read: " + reason_);
        if (cmsGetColorSpace(profile.get()) != cmsSigCmykData)
            return fail("the printing condition is not a CMYK profile");
        return profile;
    }

    Result<Transform> from_screen_to(Profile const& condition)
    {
        // This profile is closed on return. A Little CMS transform no longer needs its profiles
        // once it is made.
        Profile const screen(cmsCreate_sRGBProfileTHR(context_.get()));
        Transform transform(cmsCreateTransformTHR(context_.get(), screen.get(), TYPE_RGB_8, condition.get(), TYPE_CMYK_8, INTENT_PERCEPTUAL, 0));
        if (!transform)
            return fail("no way to separate into this condition: " + reason_);
        return transform;
    }

private:
    // Stands when Little CMS fails without a word; otherwise its latest message replaces it.
    // Declared before the context, so it outlives it.
    std::string reason_ = "it is damaged";
    std::unique_ptr<std::remove_pointer_t<cmsContext>, Release<cmsDeleteContext>> context_;
};

}

std::string_view carried_profile() { return carried_file("colour/cmyk.icc").value(); }

// Goes no further than opening, so a profile that passes may still be refused when cmyk_transform
// builds its transform.
Result<void> check_profile(std::string_view profile)
{
    ColourEngine engine;
    TRY(engine.open_condition(profile));
    return {};
}

Result<std::vector<std::uint8_t>> cmyk_transform(std::span<std::uint8_t const> rgb, std::string_view profile)
{
    ColourEngine engine;
    auto const condition = TRY(engine.open_condition(profile));
    auto const transform = TRY(engine.from_screen_to(condition));
    auto const count = rgb.size() / 3;
    // Little CMS counts pixels in 32 bits, so a larger count must be refused before the cast below
    // cuts it.
    if (count > UINT32_MAX)
        return fail("separating the picture failed: it has too many pixels");
    auto inks = blank_samples(count * 4);
    cmsDoTransform(transform.get(), rgb.data(), inks.data(), static_cast<cmsUInt32Number>(count));
    return inks;
}

}
