/*
 * Finds colours and effects that the claimed standard refuses, by searching the text of objects
 * and the streams of pages and forms for telltale names and operators. How much is refused depends
 * on takes_inks_only: the checks of page colours and managed colour return at once when it is
 * false, and the one of pictures then refuses fewer spaces. Transparency is refused whatever the
 * standard.
 */
#include "base/number.hpp"
#include "folvane/render/conforms/checks.hpp"

#include <algorithm>
#include <span>

namespace folvane::render::conforms {

namespace {

constexpr std::string_view device_rgb = "/DeviceRGB";

bool asks_for_rgb(File const& file, std::optional<ObjectNumber> stream)
{
    // "1 0 0 rg" sets the colour of fills and "RG" that of strokes. The blank before and the
    // separator after keep longer words such as "rgb" from matching. A stream that is missing or
    // cannot be read counts as empty, and so asks for nothing.
    constexpr std::string_view ways[] = { " rg\n", " RG\n", " rg ", " RG ", " rg\r", " RG\r", device_rgb };
    auto const operators = stream ? stream_data(file.tail, *stream).value_or("") : "";
    return std::ranges::any_of(ways, [&](std::string_view way) { return operators.contains(way); });
}

std::optional<std::string_view> refused_space_of_picture(File const& file, std::string_view picture)
{
    constexpr std::string_view spaces[] = { device_rgb, "/CalRGB", "/ICCBased", "/Lab" }; // the last two are managed colour
    auto space = value_of(picture, "/ColorSpace");
    // A space is written as a name, as an array, or as a reference such as "8 0 R", which is
    // followed one step. A picture without the key ends up with an empty text and is not refused.
    if (!space.starts_with('/') && !space.starts_with('[')) {
        auto const number = first_reference(space);
        space = number ? object_text(file.tail, *number).value_or("") : "";
    }
    // The order of the list matters: inks-only files refuse all four, others the first two. The
    // search also reaches into arrays, so "[/Indexed /DeviceRGB 255 …]" is refused for its base.
    for (auto const name : std::span(spaces).first(file.takes_inks_only() ? 4 : 2)) {
        if (space.contains(name))
            return name;
    }
    return std::nullopt;
}

// A picture that was a PDF is a form here. Its colours stand in its stream, and in the objects that it brought along.
std::optional<std::string_view> refused_space(File const& file, ObjectNumber number, std::string_view text)
{
    if (key_is(text, "/Subtype", "/Image"))
        return refused_space_of_picture(file, text);
    // For anything but an image, only inks-only files are examined. The object's own text is
    // searched first, and the stream is read just for forms.
    if (file.takes_inks_only() && (text.contains(device_rgb) || (key_is(text, "/Subtype", "/Form") && asks_for_rgb(file, number))))
        return device_rgb;
    return std::nullopt;
}

std::optional<ObjectNumber> output_profile(File const& file)
{
    auto const catalog = object_dictionary(file.tail, file.tail.root).value_or("");
    auto const intent = first_reference(value_of(catalog, "/OutputIntents"));
    return intent ? key_reference(object_text(file.tail, *intent).value_or(""), "/DestOutputProfile") : std::nullopt;
}

}

Messages check_picture_colours(File const& file)
{
    Messages messages;
    for (auto const& [number, text] : file.objects) {
        if (auto const space = refused_space(file, number, text))
            messages.push_back("a picture is in " + std::string(*space) + ", which " + file.standard_name() + " does not allow");
    }
    return messages;
}

Messages check_page_colours(File const& file)
{
    if (!file.takes_inks_only())
        return {};
    Messages messages;
    for (std::size_t i = 0; i < file.tail.pages.size(); ++i) {
        auto const page = object_dictionary(file.tail, file.tail.pages[i]).value_or("");
        // The index counts from 0 and the message from 1, so the page at index 0 is reported as
        // page 1.
        if (asks_for_rgb(file, key_reference(page, "/Contents")))
            messages.push_back("page " + std::to_string(i + 1) + " asks for a colour in DeviceRGB, which PDF/X-1a does not allow");
    }
    return messages;
}

Messages check_managed_colour(File const& file)
{
    if (!file.takes_inks_only())
        return {};
    auto const profile = output_profile(file);
    auto const count = std::ranges::count_if(file.objects, [&](auto const& object) {
        auto const& [number, text] = object;
        // The output profile describes the press and colours nothing on a page, so it is left out
        // of the count. When there is none, the comparison holds for each number and nothing is
        // left out.
        return number != profile && (text.contains("/ICCBased") || text.contains("/CalRGB") || text.contains("/CalGray"));
    });
    if (count == 0)
        return {};
    return { std::to_string(count) + " object(s) are in managed colour, and PDF/X-1a takes device colour only: CMYK, grey, or a named ink" };
}

Messages check_transparency(File const& file)
{
    Messages messages;
    for (auto const& [number, text] : file.objects) {
        if (key_is(text, "/S", "/Transparency"))
            messages.push_back("a transparency group is in the file, and PDF/X:2003 forbids transparency");
        // A graphics state may say /None to switch a mask off, which is no transparency.
        if (auto const mask = value_of(text, "/SMask"); !mask.empty() && !mask.starts_with("/None"))
            messages.push_back("a soft mask is in the file, and PDF/X:2003 forbids transparency");
        for (auto const key : { "/CA", "/ca" }) {
            // /CA is the opacity of strokes and /ca that of fills. A missing value counts as 1,
            // fully opaque, so "/ca 0.5" is reported and "/ca 1" is not.
            if (auto const opacity = read_decimal(value_of(text, key)).value_or(1); opacity < 1)
                messages.push_back("something in the file is " + shortest_decimal(opacity) + " opaque, and a press has no way to print that");
        }
        // /Compatible is an older name for /Normal. A list of modes begins with a bracket and is
        // reported, even if /Normal is in it.
        if (auto const mode = value_of(text, "/BM"); !mode.empty() && !mode.starts_with("/Normal") && !mode.starts_with("/Compatible"))
            messages.push_back("a blend mode of " + mode + " is in the file, and a press prints ink on ink");
    }
    return messages;
}

}
