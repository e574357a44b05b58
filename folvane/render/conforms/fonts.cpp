/*
 * Finds the fonts that a press could not draw from the file alone. Two sorts of object are
 * examined: font descriptors, which must lead to a readable program, and simple fonts without a
 * descriptor, which merely name a face. The descriptors of Type 3 fonts are gathered beforehand
 * and passed over. Each faulty object gives one message, the name of the face followed by the
 * words of its Fault.
 */
#include "folvane/render/conforms/checks.hpp"

#include <algorithm>
#include <set>

namespace folvane::render::conforms {

namespace {

using Fault = std::optional<std::string>; // the words that follow the name of the face

constexpr auto not_embedded = " is not embedded, and a press has no copy of it";

Fault fault_of_true_type(PdfTail const& tail, ObjectNumber program, std::string_view dictionary)
{
    // /Length1 is the size of the program once unpacked, so it is compared with the stream's data:
    // 5000 stated and 4980 found is a fault. Data that cannot be read gives none here.
    auto const stated = key_number(dictionary, "/Length1");
    if (!stated)
        return " is a TrueType program with no /Length1, which a press reads as a font that is not embedded at all";
    auto const data = stream_data(tail, program);
    if (data && data->size() != *stated)
        return " says its program is " + std::to_string(*stated) + " bytes and it is " + std::to_string(data->size());
    return std::nullopt;
}

Fault fault_of(PdfTail const& tail, std::string_view descriptor)
{
    // The keys stand for TrueType, for CFF and its kin, and for Type 1. The first that is present
    // decides, and the others are then not looked at.
    for (std::string_view const key : { "/FontFile2", "/FontFile3", "/FontFile" }) {
        auto const program = key_reference(descriptor, key);
        if (!program)
            continue;
        auto const dictionary = object_dictionary(tail, *program);
        if (!dictionary)
            return "'s font program cannot be read";
        if (key == "/FontFile2")
            return fault_of_true_type(tail, *program, *dictionary);
        if (key == "/FontFile3" && !dictionary->contains("/Subtype"))
            return " is a CFF program that does not say which kind it is";
        return std::nullopt;
    }
    return not_embedded;
}

// Helvetica and a few others once were in every printer, so a file could do with their names.
bool is_font_of_its_own(std::string_view text)
{
    // A composite font, /Type0, is not among these, since its descriptor hangs on its descendant
    // and not on itself.
    constexpr std::string_view kinds[] = { "/Type1", "/MMType1", "/TrueType" };
    return key_is(text, "/Type", "/Font") && std::ranges::any_of(kinds, [&](auto kind) { return key_is(text, "/Subtype", kind); });
}

// The letters of a Type 3 font are drawn by the file itself, and have no program.
std::set<ObjectNumber> descriptors_of_drawn_fonts(File const& file)
{
    std::set<ObjectNumber> numbers;
    for (auto const& [number, text] : file.objects) {
        auto const descriptor = key_is(text, "/Subtype", "/Type3") ? key_reference(text, "/FontDescriptor") : std::nullopt;
        if (descriptor)
            numbers.insert(*descriptor);
    }
    return numbers;
}

}

Messages check_fonts(File const& file)
{
    // A descriptor may come before its font in the file, so this needs a pass of its own before
    // the messages are made.
    auto const drawn_in_the_file = descriptors_of_drawn_fonts(file);
    Messages messages;
    for (auto const& [number, text] : file.objects) {
        if (drawn_in_the_file.contains(number))
            continue;
        auto const is_only_named = is_font_of_its_own(text) && !find_key(text, "/FontDescriptor");
        auto fault = key_is(text, "/Type", "/FontDescriptor") ? fault_of(file.tail, text) : std::nullopt;
        if (is_only_named)
            fault = not_embedded;
        if (!fault)
            continue;
        // A font gives its name under /BaseFont and a descriptor under /FontName. "/Garamond"
        // loses its slash, and an object without a name is called by its number, as in "object
        // 12".
        auto name = value_of(text, is_only_named ? "/BaseFont" : "/FontName");
        name.erase(0, name.find_first_not_of('/'));
        messages.push_back((name.empty() ? "object " + std::to_string(number) : name) + *fault);
    }
    return messages;
}

}
