/*
 * Flattens content into the parts that only record something, and gives up at the first part that
 * could be seen.
 */
#include "typst/introspection/record.hpp"

namespace folvane::typst {

namespace {

bool collect(Content const& content, std::vector<Content>& parts)
{
    if (auto const* sequence = content->as<element::Sequence>()) {
        for (auto const& child : sequence->children)
            if (!collect(child, parts))
                return false;
        return true;
    }
    if (content->as<element::Space>() || content->as<element::ParagraphBreak>())
        return true;
    auto const* counter = content->as<element::CounterUpdate>();
    // A new page number travels to a page as a rider and changes it, so it isn't invisible like
    // other counter steps.
    auto const counts_pages = counter && counter->counter.kind == Counter::Kind::Page;
    if (!content->as<element::Metadata>() && !content->as<element::StateUpdate>() && (!counter || counts_pages))
        return false;
    parts.push_back(content);
    return true;
}

}

std::optional<std::vector<Content>> invisible_parts(Content const& content)
{
    std::vector<Content> parts;
    // On failure parts may be half filled and is dropped. Content of nothing but spaces gives an
    // empty list, not nullopt.
    if (!collect(content, parts))
        return std::nullopt;
    return parts;
}

}
