/*
 * Finds attributes in a tag by searching its text, without parsing it; attribute_number reads what
 * attribute_value finds as a number.
 */
#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/printing/flatten.hpp"

namespace folvane::flatten {

// "opacity" is not to be found in "fill-opacity".
static bool begins_a_name(std::string_view text, std::size_t at)
{
    if (at == 0)
        return true;
    auto const before = previous_character(text, at);
    // A colon may stand before the name, so href is also found in xlink:href.
    return before != '-' && !is_letter_or_digit(before);
}

std::optional<std::string_view> attribute_value(std::string_view text, std::string_view name)
{
    auto const opening = std::string(name) + "=\"";
    for (auto at = text.find(opening); at != text.npos; at = text.find(opening, at + opening.size() - 1)) {
        if (!begins_a_name(text, at))
            continue;
        auto const rest = text.substr(at + opening.size());
        auto const end = rest.find('"');
        // The result is a view into text, and set_attribute and remove_attribute count on that to
        // work out its place.
        return end == rest.npos ? std::nullopt : std::optional(rest.substr(0, end));
    }
    return std::nullopt;
}

std::optional<double> attribute_number(std::string_view text, std::string_view name)
{
    return read_decimal(trim(attribute_value(text, name).value_or("")));
}

}
