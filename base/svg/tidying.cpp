#include "base/svg/tidying.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <map>

namespace folvane::svg {

namespace {

using Ids = std::map<std::string, std::string, std::less<>>; // old and new

bool is_xml_name(std::string_view id)
{
    auto const may_stand_in_one = [](unsigned char byte) { return byte >= 0x80 || is_letter_or_digit(byte) || byte == '_' || byte == '-' || byte == '.'; };
    auto const first = id.empty() ? ' ' : id.front();
    return std::ranges::all_of(id, may_stand_in_one) && first != '-' && first != '.' && !(first >= '0' && first <= '9');
}

std::string xml_name(std::string_view id)
{
    std::string name = "id-";
    for (char const byte : id)
        name += is_xml_name(std::string { 'a', byte }) ? byte : '_';
    return name;
}

void collect_ids(Node const& node, Ids& ids)
{
    if (auto const id = node.attribute("id"); !id.empty() && !ids.contains(id)) {
        auto name = is_xml_name(id) ? std::string(id) : xml_name(id);
        while (std::ranges::any_of(ids, [&](auto const& known) { return known.second == name; }))
            name += '_';
        ids.emplace(id, std::move(name));
    }
    for (auto const& child : node.children)
        collect_ids(child, ids);
}

// "#old" and "url(#old)"
std::string with_new_ids(std::string_view value, Ids const& ids)
{
    std::string out;
    for (auto hash = value.find('#'); hash != value.npos; hash = value.find('#')) {
        out += value.substr(0, hash + 1);
        value.remove_prefix(hash + 1);
        auto const old = value.substr(0, value.find_first_of(")'\""));
        auto const known = ids.find(old);
        out += known == ids.end() ? old : known->second;
        value.remove_prefix(old.size());
    }
    return out.append(value);
}

// Up to the end of the rule that begins here: a semicolon, or the closing bracket of its block.
std::size_t end_of_rule(std::string_view css, std::size_t at)
{
    auto const semicolon = css.find(';', at), block = css.find('{', at);
    auto const end = semicolon < block ? semicolon : css.find('}', at);
    return end == css.npos ? css.size() : end + 1;
}

std::string without_outside_links(std::string css)
{
    for (std::string_view const rule : { "@import", "@font-face", "@charset" }) {
        for (auto at = css.find(rule); at != css.npos; at = css.find(rule, at))
            css.erase(at, end_of_rule(css, at) - at);
    }
    constexpr std::string_view link = "url(";
    for (auto at = css.find(link); at != css.npos; at = css.find(link, at + 1)) {
        auto const target = css.find_first_not_of(" '\"", at + link.size());
        auto const end = css.find(')', at);
        if (target != css.npos && end != css.npos && css[target] != '#' && !std::string_view(css).substr(target).starts_with("data:"))
            css.replace(at, end + 1 - at, "none");
    }
    return css;
}

void tidy(Node& node, Ids const& ids)
{
    for (auto& [name, value] : node.attributes) {
        if (name == "id")
            value = ids.at(value);
        else if (value.contains('#') && !value.starts_with("data:"))
            value = with_new_ids(value, ids);
        if (value.contains("url(") && !value.starts_with("data:"))
            value = without_outside_links(std::move(value));
    }
    for (auto& child : node.children) {
        if (node.name == "style" && child.name.empty())
            child.text = without_outside_links(std::move(child.text));
        tidy(child, ids);
    }
}

}

void tidy(Node& root)
{
    Ids ids;
    collect_ids(root, ids);
    tidy(root, ids);
}

}
