// What a drawing names outside itself: other files, and places on the web.
#include "base/svg.hpp"

#include "base/base64.hpp"
#include "base/percent.hpp"
#include "base/pictures.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace folvane::svg {

namespace {

constexpr std::string_view link_names[] = { "xlink:href", "href" };

bool lies_inside(std::string_view link) { return link.starts_with('#') || link.starts_with("data:"); }

std::string name_of_file(std::string_view link)
{
    constexpr std::string_view scheme = "file://";
    return percent_decoded(link.starts_with(scheme) ? link.substr(scheme.size()) : link);
}

std::optional<std::string> as_data(std::string const& name, LinkedFile const& linked_file)
{
    auto const file = linked_file(name);
    if (!file)
        return std::nullopt;
    // In the order of PictureFormat.
    constexpr std::string_view types[] = { "image/png", "image/jpeg", "image/gif", "image/webp" };
    auto const format = picture_format(*file);
    return format ? std::optional("data:" + std::string(types[static_cast<std::size_t>(*format)]) + ";base64," + encode_base64(*file)) : std::nullopt;
}

// One small picture may be shown ten thousand times, and lies in the drawing as often.
constexpr std::size_t most_carried = 100'000'000;

void carry(Node& node, LinkedFile const& linked_file, std::size_t& room)
{
    std::erase_if(node.children, [&](Node& child) {
        carry(child, linked_file, room);
        if (child.name != "image" && child.name != "feImage")
            return false;
        for (auto const name : link_names) {
            auto const link = trim(child.attribute(name));
            if (link.empty() || lies_inside(link))
                continue;
            auto data = room > 0 ? as_data(name_of_file(link), linked_file) : std::nullopt;
            if (!data)
                return true;
            room -= std::min(room, data->size());
            child.set(name, *std::move(data));
        }
        return false;
    });
}

}

std::string_view Node::attribute(std::string_view attribute_name) const
{
    auto const found = std::ranges::find(attributes, attribute_name, &std::pair<std::string, std::string>::first);
    return found == attributes.end() ? std::string_view {} : found->second;
}

void Node::set(std::string_view attribute_name, std::string value)
{
    auto const found = std::ranges::find(attributes, attribute_name, &std::pair<std::string, std::string>::first);
    if (found == attributes.end())
        attributes.emplace_back(attribute_name, std::move(value));
    else
        found->second = std::move(value);
}

Result<void> carry_linked_pictures(Node& root, LinkedFile const& linked_file)
{
    auto room = most_carried;
    carry(root, linked_file, room);
    return room > 0 ? Result<void> {} : fail("the pictures in it take more than 100 MB together");
}

bool links_to_pictures(std::string_view drawing)
{
    for (auto at = drawing.find("mage"); at != drawing.npos; at = drawing.find("mage")) {
        auto const end = std::min(drawing.find('>', at), drawing.size());
        auto const tag = drawing.substr(at, end - at);
        auto const link = tag.find("href=");
        if (link != tag.npos && !lies_inside(trim(tag.substr(std::min(tag.size(), link + 6)))))
            return true;
        drawing.remove_prefix(end);
    }
    return false;
}

}
