/*
 * Builds a version 2 output profile in memory by sampling the press model on regular grids. One
 * table leads from inks to Lab, one from Lab back to inks, and one tells which Lab colours lie
 * beyond the press. Lab input first passes through curves that stretch lightness onto the grid,
 * and colour_at reads grid points on that stretched scale, so the two must change together. The
 * header is set before the tables are written, and the other intents are links to the same data.
 */
#include "tools/colour_profiles/cmyk.hpp"

#include "tools/colour_profiles/press_model.hpp"

#include <algorithm>
#include <cmath>
#include <vector>

namespace folvane {

namespace {

using Word = cmsUInt16Number;

// Expects a part from 0 to 1 and rounds it: 0.5 becomes 32768. A larger part would wrap in the
// cast.
Word word_of(double part) { return static_cast<Word>(std::lround(part * 65535)); }

// Lightness runs from the first point of the grid to the last; the middle point of the other two axes is neutral.
cmsCIELab colour_at(Word const* point) { return { point[0] * 100.0 / 65535, std::round(point[1] / 256.0) - 128, std::round(point[2] / 256.0) - 128 }; }

cmsInt32Number sample_colour(Word const* inks, Word* lab, void*)
{
    auto const colour = press_model::colour_of({ inks[0] / 65535.0, inks[1] / 65535.0, inks[2] / 65535.0, inks[3] / 65535.0 });
    // The encoding has to be that of version 2, like the profile: lightness 100 is written as
    // 0xFF00, not 0xFFFF.
    cmsFloat2LabEncodedV2(lab, &colour);
    return TRUE;
}

cmsInt32Number sample_inks(Word const* point, Word* inks, void*)
{
    std::ranges::transform(press_model::inks_for(colour_at(point)), inks, word_of);
    return TRUE;
}

cmsInt32Number sample_gamut(Word const* point, Word* is_outside, void*)
{
    constexpr double near_enough = 8;
    auto const wanted = colour_at(point);
    // The colour goes to inks and back, and what counts is how far it has moved. The lift of
    // shadows in inks_for is part of that: a neutral lightness of 50 is searched for as 55, and if
    // met exactly it is 5 off, still within 8.
    auto const printed = press_model::colour_of(press_model::inks_for(wanted));
    *is_outside = cmsDeltaE(&wanted, &printed) > near_enough ? 0xFFFF : 0;
    return TRUE;
}

// In version 2 white is 0xFF00, the last but one of 258 steps. It must meet the last point of the grid, or white paper
// gets a film of ink.
cmsStage* curves_onto_the_grid()
{
    std::vector<Word> lightness, unchanged;
    // Steps lie 255 apart, as 65535 / 257, so step 256 sits exactly at 0xFF00 and is raised to 1;
    // step 257 is capped there. The other two axes stay as they are, because their neutral 0x8000
    // already falls on the middle of the grid.
    for (int step = 0; step < 258; ++step) {
        lightness.push_back(word_of(std::min(step / 256.0, 1.0)));
        unchanged.push_back(word_of(step / 257.0));
    }
    auto const curve = [](std::vector<Word> const& points) { return cmsBuildTabulatedToneCurve16(nullptr, points.size(), points.data()); };
    cmsToneCurve* curves[] = { curve(lightness), curve(unchanged), curve(unchanged) };
    auto* stage = cmsStageAllocToneCurves(nullptr, 3, curves);
    cmsFreeToneCurveTriple(curves);
    return stage;
}

struct Table {
    cmsTagSignature tag;
    cmsUInt32Number inputs, outputs, points; // points: on each side of the grid
    cmsSAMPLER16 sample;
};

// The Lab grids have an odd number of points on each side, so that one lies on neutral. The way to
// the inks has 33 * 33 * 33 = 35937 points, each with a search of its own, and takes by far the
// most calls of inks_for.
constexpr Table tables[] = {
    { cmsSigAToB0Tag, 4, 3, 9, sample_colour },
    { cmsSigBToA0Tag, 3, 4, 33, sample_inks },
    { cmsSigGamutTag, 3, 1, 9, sample_gamut },
};

void write_table(cmsHPROFILE profile, Table const& table)
{
    auto* grid = cmsStageAllocCLut16bit(nullptr, table.points, table.inputs, table.outputs, nullptr);
    cmsStageSampleCLut16bit(grid, table.sample, nullptr, 0);
    auto* pipeline = cmsPipelineAlloc(nullptr, table.inputs, table.outputs);
    // Three inputs mean Lab here, four mean inks, which get curves that change nothing. The order
    // of curves, grid and curves is that of a version 2 table.
    cmsPipelineInsertStage(pipeline, cmsAT_END, table.inputs == 3 ? curves_onto_the_grid() : cmsStageAllocToneCurves(nullptr, table.inputs, nullptr));
    cmsPipelineInsertStage(pipeline, cmsAT_END, grid);
    cmsPipelineInsertStage(pipeline, cmsAT_END, cmsStageAllocToneCurves(nullptr, table.outputs, nullptr));
    cmsWriteTag(profile, table.tag, pipeline);
    // The tag has its own copy by now. Freeing the pipeline frees its stages too, so the grid must
    // not be freed separately.
    cmsPipelineFree(pipeline);
}

}

cmsHPROFILE cmyk_profile()
{
    auto* profile = cmsCreateProfilePlaceholder(nullptr);
    // This comes before any tag, as lcms chooses the form in which a tag is stored by the version
    // of the profile.
    cmsSetProfileVersion(profile, 2.1);
    cmsSetDeviceClass(profile, cmsSigOutputClass);
    cmsSetColorSpace(profile, cmsSigCmykData);
    cmsSetPCS(profile, cmsSigLabData);
    // The tables hold colours relative to the paper; this tag keeps the measured white for
    // absolute rendering.
    auto const paper = press_model::paper();
    cmsWriteTag(profile, cmsSigMediaWhitePointTag, &paper);
    for (auto const& table : tables)
        write_table(profile, table);
    for (auto const other_intent : { cmsSigAToB1Tag, cmsSigAToB2Tag })
        cmsLinkTag(profile, other_intent, cmsSigAToB0Tag);
    for (auto const other_intent : { cmsSigBToA1Tag, cmsSigBToA2Tag })
        cmsLinkTag(profile, other_intent, cmsSigBToA0Tag);
    return profile;
}

}
