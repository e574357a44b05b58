/*
 * Keeps the attributes of a tag in a vector sorted by the order of their keys, which are told
 * apart by address, and makes colours out of fractions.
 */
#include "pdf_builder/interchange/tagging/attributes.hpp"

#include "base/internal_fault.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::pdf_builder::interchange::tagging {

void AttributeList::insert(Attribute attribute)
{
    // Must come before the search, as erasing would invalidate the place found; a second value for
    // a key thus replaces the first.
    remove(*attribute.key);
    auto later = std::ranges::find_if(attributes_, [&](Attribute const& other) { return other.key->order > attribute.key->order; });
    attributes_.insert(later, std::move(attribute));
}

void AttributeList::remove(AttributeKey const& key)
{
    std::erase_if(attributes_, [&](Attribute const& attribute) { return attribute.key == &key; });
}

AttributeValue const* AttributeList::find(AttributeKey const& key) const
{
    auto found = std::ranges::find(attributes_, &key, &Attribute::key);
    return found == attributes_.end() ? nullptr : &found->value;
}

Rgb attribute_rgb(float red, float green, float blue)
{
    auto byte_of = [](float part) {
        // Put this way round, the test also stops NaN.
        if (!(part >= 0 && part <= 1))
            throw InternalFault("A part of a colour lies outside 0 to 1.");
        // Rounds to the nearest: 0.5 gives 127.5 and so 128.
        return static_cast<std::uint8_t>(std::lround(part * 255));
    };
    return { byte_of(red), byte_of(green), byte_of(blue) };
}

}
