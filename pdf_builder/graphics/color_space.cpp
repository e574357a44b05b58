/*
 * Finds the colour space for a colour and writes the objects it needs. register_color sends device
 * colours to register_device_color, which keeps the plain device space or goes on to an ICC-based
 * one, and special colours to register_separation, which asks for the space of the fallback in the
 * same way. Shared objects are registered under a key made from their content, and the callback
 * given with the key writes them. write_output_intent stands apart and serves PDF/A alone.
 */
#include "pdf_builder/graphics/color_space.hpp"

#include "base/carried.hpp"
#include "base/internal_fault.hpp"
#include "base/match.hpp"
#include "pdf_builder/graphics/function.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>

namespace folvane::pdf_builder::graphics::color_space {

namespace {

using chunk_container::Slot;
using configure::PdfVersion;
using function::unit_ranges;
using object::Array;
using object::Dictionary;
using object::Name;
using serialize::ObjectKind;

std::shared_ptr<color::IccProfile const> carried_profile(std::string const& name, int components)
{
    auto bytes = carried_file("colour/" + name + ".icc");
    auto profile = bytes ? color::IccProfile::read(*bytes, components) : nullptr;
    // A file with the wrong number of components ends here as well as one that isn't there. Either
    // is a fault of the program and not of the user's input.
    if (!profile)
        throw InternalFault("The colour profile “" + name + "” is missing from the program.");
    return profile;
}

// Programs that know PDF up to 1.6 read profiles of version 2.
color::IccProfile const& srgb_profile(PdfVersion version)
{
    // Both versions are read at the first call and kept until the program ends, so the reference
    // returned stays valid.
    static auto const version_2 = carried_profile("srgb-v2", 3), version_4 = carried_profile("srgb-v4", 3);
    return version < PdfVersion::Pdf17 ? *version_2 : *version_4;
}

color::IccProfile const& grey_profile(PdfVersion version)
{
    static auto const version_2 = carried_profile("grey-v2", 1), version_4 = carried_profile("grey-v4", 1);
    return version < PdfVersion::Pdf17 ? *version_2 : *version_4;
}

object::Ref register_icc_profile(serialize::SerializeContext& context, color::IccProfile const& profile)
{
    return context.register_cached(serialize::ContentKey(ObjectKind::IccProfile).add(profile.hash()), [&](object::Ref ref) {
        // IccProfile::read has already deflated the bytes, so Flate is named here as the filter
        // they carry.
        auto data = stream::encoded_bytes(profile.compressed(), stream::Filter::Flate, context.settings());
        auto components = static_cast<std::size_t>(profile.components());
        // N must equal the number of values each colour gives in this space, and Range holds one
        // pair of limits for each of them.
        Dictionary dictionary { { "N", components }, { "Range", unit_ranges(components) } };
        stream::add_filters(dictionary, data);
        context.chunks.add(Slot::ColorProfiles).chunk.write_stream(ref, dictionary, data.bytes);
    });
}

DeviceSpace space_of(color::DeviceColor const& color)
{
    auto space = Match {
        [](color::Rgb) { return DeviceSpace::Rgb; },
        [](color::Luma) { return DeviceSpace::Gray; },
        [](color::Cmyk) { return DeviceSpace::Cmyk; },
    };
    return std::visit(space, color);
}

Array numbers(std::vector<float> const& values) { return { values.begin(), values.end() }; }

// One name of an ink means one colour in the whole document.
void check_spot_color(serialize::SerializeContext& context, color::SpecialColor const& color)
{
    auto& seen = context.spot_colors;
    auto known = std::ranges::find(seen, color.colorant, &std::pair<color::Colorant, color::DeviceColor>::first);
    // The first fallback seen for an ink is the one that counts. Later ones are compared with it
    // and never replace it.
    if (known == seen.end())
        seen.emplace_back(color.colorant, color.fallback);
    else if (known->second != color.fallback)
        context.register_validation_error({ configure::Problem::SpotColorConflict, 0, color.colorant });
}

std::string name_of(color::Colorant const& colorant)
{
    switch (colorant.kind) {
    // PDF reserves the names None and All in a Separation: the first leaves no mark, the second
    // goes on every plate.
    case color::Colorant::Kind::None:
        return "None";
    case color::Colorant::Kind::All:
        return "All";
    case color::Colorant::Kind::Named:
        return colorant.name;
    }
    throw InternalFault("An ink is of no known kind.");
}

object::Ref register_separation(serialize::SerializeContext& context, color::SpecialColor const& color)
{
    // The fallback is part of the key, so the same ink with a second fallback is a new entry and
    // reaches check_spot_color below. The tint is left out because it doesn't change the space:
    // tints of 100 and 255 have the same key.
    serialize::ContentKey key(ObjectKind::Separation);
    key.add(color.colorant.kind).add(color.colorant.name).add(color.fallback);

    return context.register_cached(key, [&](object::Ref ref) {
        auto space = space_of(color.fallback);
        // The fallback's own space follows the same rules as any device colour, so it may be a
        // name or a reference; value_of writes either.
        auto alternate = register_device_color(context, space);
        auto full_ink = numbers(color::components(color.fallback));
        // RGB and grey count light, so bare paper is 1 in each part. CMYK counts ink, so there it
        // is 0.
        Array no_ink(full_ink.size(), space == DeviceSpace::Cmyk ? 0 : 1); // white paper
        check_spot_color(context, color);

        // A function of type 2 with exponent 1 is a straight line from C0 to C1. For a full ink of
        // pure red, half a tint gives (1, 0.5, 0.5). C0 and C1 need as many numbers as the
        // alternate space has components.
        Dictionary tint {
            { "FunctionType", 2 },
            { "Domain", unit_ranges(1) },
            { "Range", unit_ranges(full_ink.size()) },
            { "C0", no_ink },
            { "C1", full_ink },
            { "N", 1 },
        };
        context.chunks.shared(Slot::ColorSpaces).write(ref, Array { Name { "Separation" }, Name { name_of(color.colorant) }, value_of(alternate), tint });
    });
}

}

object::Value value_of(ColorSpace const& space)
{
    auto value = Match {
        [](DeviceSpace device) -> object::Value {
            // Indexed by the value of the enum, so the names must keep the order of DeviceSpace.
            constexpr char const* names[] = { "DeviceRGB", "DeviceGray", "DeviceCMYK" };
            return Name { names[static_cast<std::size_t>(device)] };
        },
        [](object::Ref ref) -> object::Value { return ref; },
    };
    return std::visit(value, space);
}

ColorSpace register_device_color(serialize::SerializeContext& context, DeviceSpace space)
{
    auto const& settings = context.settings();
    // Grey is the exception: where greys are to go in black ink, it stays DeviceGray even if
    // device colours are to be avoided.
    if (!settings.avoid_device_color || (space == DeviceSpace::Gray && settings.greys_in_black_ink))
        return space;
    switch (space) {
    case DeviceSpace::Rgb:
        return register_icc_based(context, srgb_profile(settings.pdf_version));
    case DeviceSpace::Gray:
        return register_icc_based(context, grey_profile(settings.pdf_version));
    case DeviceSpace::Cmyk:
        // No CMYK profile is carried here as for RGB and grey, so it has to come from the
        // settings. Without one the problem is recorded and the device space returned, which still
        // gives the caller a space to draw with.
        if (settings.cmyk_icc_profile)
            return register_icc_based(context, *settings.cmyk_icc_profile);
        context.register_validation_error({ configure::Problem::NoCmykProfile });
        return space;
    }
    throw InternalFault("A colour is of no known kind.");
}

ColorSpace register_color(serialize::SerializeContext& context, color::Color const& color)
{
    auto space = Match {
        [&](color::DeviceColor const& device) { return register_device_color(context, space_of(device)); },
        [&](color::SpecialColor const& special) -> ColorSpace { return register_separation(context, special); },
    };
    return std::visit(space, color);
}

object::Ref register_icc_based(serialize::SerializeContext& context, color::IccProfile const& profile)
{
    // The same hash also keys the profile's stream; the differing ObjectKind keeps the two entries
    // apart.
    return context.register_cached(serialize::ContentKey(ObjectKind::IccBased).add(profile.hash()), [&](object::Ref ref) {
        // The array needs the stream's reference, so the stream is registered first, before the
        // chunk for colour spaces is fetched.
        auto stream = register_icc_profile(context, profile);
        context.chunks.shared(Slot::ColorSpaces).write(ref, Array { Name { "ICCBased" }, stream });
    });
}

void write_output_intent(serialize::SerializeContext& context)
{
    if (!context.settings().pdf_a)
        return;
    // The catalog takes an array of intents, hence two objects: the intent itself and an array
    // that holds this one alone.
    auto const intents = context.new_ref(), intent = context.new_ref();
    // The version is chosen by the same rule as for sRGB colours, so the intent and those colours
    // name the same profile. Info below takes its version number from the profile itself.
    auto const& profile = srgb_profile(context.settings().pdf_version);
    Dictionary const entries {
        { "Type", Name { "OutputIntent" } },
        { "DestOutputProfile", register_icc_profile(context, profile) },
        { "S", Name { "GTS_PDFA1" } }, // for every level
        { "OutputConditionIdentifier", object::TextString { "Custom" } },
        { "OutputCondition", object::TextString { "sRGB" } },
        { "RegistryName", object::TextString { "" } },
        { "Info", object::TextString { "sRGB v" + std::to_string(profile.major_version()) + "." + std::to_string(profile.minor_version()) } },
    };
    auto& chunk = context.chunks.shared(Slot::OutputIntents);
    chunk.write(intent, entries);
    chunk.write(intents, Array { intent });
    context.chunks.set_root(Slot::OutputIntents, intents);
}

}
