/*
 * Keeps the level of a heading among its tag's attributes and reads it back from there.
 */
#include "pdf_builder/interchange/tagging.hpp"

#include "base/internal_fault.hpp"

namespace folvane::pdf_builder::interchange::tagging {

Tag Tag::heading(std::uint16_t level, std::optional<std::string> const& title)
{
    Tag tag { TagKind::Hn };
    tag.attributes.insert(attribute::heading_level, level);
    tag.attributes.set(attribute::title, title);
    return tag;
}

std::uint32_t heading_level(Tag const& heading)
{
    auto const* level = heading.attributes.get(attribute::heading_level);
    // A heading tag built without Tag::heading may lack it.
    if (!level)
        throw InternalFault("A heading in the tag tree has no level.");
    return *level;
}

}
