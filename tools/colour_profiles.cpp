// Writes the colour profiles that the program carries: sRGB and its grey, for old readers and for new ones, and the inks
// of the built-in printing condition. Their bytes lie in data/colour/ and change only when somebody runs this again.
#include "base/files.hpp"
#include "tools/colour_profiles/cmyk.hpp"

#include <array>
#include <iostream>
#include <lcms2.h>
#include <string>
#include <vector>

namespace {

using namespace folvane;

enum class Version {
    Two,
    Four
};

// Old profiles know no formula for the sRGB curve, so they hold points of it.
cmsToneCurve* srgb_curve(Version version)
{
    cmsFloat64Number const parameters[] = { 2.4, 1 / 1.055, 0.055 / 1.055, 1 / 12.92, 0.04045 };
    auto* formula = cmsBuildParametricToneCurve(nullptr, 4, parameters);
    if (version == Version::Four)
        return formula;
    std::vector<cmsUInt16Number> points;
    constexpr int count = 182;
    for (int i = 0; i < count; ++i)
        points.push_back(static_cast<cmsUInt16Number>(65535 * cmsEvalToneCurveFloat(formula, static_cast<float>(i) / (count - 1)) + 0.5));
    cmsFreeToneCurve(formula);
    return cmsBuildTabulatedToneCurve16(nullptr, count, points.data());
}

cmsHPROFILE screen_profile(bool is_grey, Version version)
{
    cmsCIExyY white = { 0.3127, 0.3290, 1 };
    cmsCIExyYTRIPLE primaries = { { 0.64, 0.33, 1 }, { 0.30, 0.60, 1 }, { 0.15, 0.06, 1 } };
    auto* curve = srgb_curve(version);
    std::array curves { curve, curve, curve };
    auto* profile = is_grey ? cmsCreateGrayProfile(cmsD50_xyY(), curve) : cmsCreateRGBProfile(&white, &primaries, curves.data());
    cmsFreeToneCurve(curve);
    cmsSetProfileVersion(profile, version == Version::Two ? 2.1 : 4.2);
    return profile;
}

// Closes the profile.
std::string file_of(cmsHPROFILE profile, char const* name)
{
    auto* description = cmsMLUalloc(nullptr, 1);
    cmsMLUsetASCII(description, "en", "US", name);
    cmsWriteTag(profile, cmsSigProfileDescriptionTag, description);
    cmsMLUsetASCII(description, "en", "US", "CC0");
    cmsWriteTag(profile, cmsSigCopyrightTag, description);
    cmsMLUfree(description);

    cmsUInt32Number size = 0;
    cmsSaveProfileToMem(profile, nullptr, &size);
    std::string bytes(size, '\0');
    cmsSaveProfileToMem(profile, bytes.data(), &size);
    cmsCloseProfile(profile);

    // The time of writing would make every run differ: the first of January 2000, from byte 24 on.
    constexpr char date[] = { 7, '\xD0', 0, 1, 0, 1, 0, 0, 0, 0, 0, 0 };
    return bytes.replace(24, sizeof date, date, sizeof date);
}

}

int main(int argument_count, char** arguments)
{
    if (argument_count != 2) {
        std::cerr << "Usage: colour_profiles FOLDER\n";
        return 1;
    }
    std::pair<std::string, std::string> const profiles[] = {
        { "srgb-v2.icc", file_of(screen_profile(false, Version::Two), "sRGB") },
        { "srgb-v4.icc", file_of(screen_profile(false, Version::Four), "sRGB") },
        { "grey-v2.icc", file_of(screen_profile(true, Version::Two), "sGry") },
        { "grey-v4.icc", file_of(screen_profile(true, Version::Four), "sGry") },
        { "cmyk.icc", file_of(cmyk_profile(), "Folvane, approximating CGATS TR 003") },
    };
    for (auto const& [name, bytes] : profiles) {
        auto written = files::write(files::Path(arguments[1]) / name, bytes);
        if (!written) {
            std::cerr << full_text(written.error()) << '\n';
            return 1;
        }
    }
}
