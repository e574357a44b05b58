#include "base/svg/tidying.hpp"

#include "base/svg/css.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <map>
#include <set>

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

class NewIds {
public:
    void collect(Node const& node)
    {
        if (auto const id = node.attribute("id"); !id.empty() && !ids_.contains(id))
            ids_.emplace(id, is_xml_name(id) ? free_name(std::string(id)) : free_name(xml_name(id)));
        for (auto const& child : node.children)
            collect(child);
    }
    Ids const& all() const { return ids_; }

private:
    std::string free_name(std::string const& wanted)
    {
        auto name = wanted;
        while (!taken_.insert(name).second)
            name = wanted + "-" + std::to_string(++again_[wanted]);
        return name;
    }

    Ids ids_;
    std::set<std::string> taken_;
    std::map<std::string, std::size_t> again_; // how often a name was wanted that was taken
};

// "url(#old)", or "#old" where the whole value is a link. A colour may look like a name.
std::string with_new_ids(std::string_view value, bool is_link, Ids const& ids)
{
    std::string out;
    for (auto hash = value.find('#'); hash != value.npos; hash = value.find('#')) {
        out += value.substr(0, hash + 1);
        value.remove_prefix(hash + 1);
        auto const before = trim_end(std::string_view(out).substr(0, out.size() - 1));
        if (!is_link && !before.ends_with("url(") && !before.ends_with("url('") && !before.ends_with("url(\""))
            continue;
        auto const old = value.substr(0, value.find_first_of(")'\""));
        auto const known = ids.find(old);
        out += known == ids.end() ? old : known->second;
        value.remove_prefix(old.size());
    }
    return out.append(value);
}

// Up to the end of the rule that the text begins with: a semicolon, or the closing bracket of its block.
std::size_t length_of_rule(std::string_view css)
{
    auto const sign = find_outside_brackets(css, ";{");
    auto const end = sign < css.size() && css[sign] == '{' ? find_outside_brackets(css, "}", sign + 1) : sign;
    return std::min(end + 1, css.size());
}

std::string without_outside_rules(std::string_view css)
{
    constexpr std::string_view rules[] = { "@import", "@font-face", "@charset" };
    std::string out;
    for (auto at = css.find('@'); at != css.npos; at = css.find('@')) {
        out += css.substr(0, at);
        css.remove_prefix(at);
        auto const is_listed = std::ranges::any_of(rules, [&](auto rule) { return css.starts_with(rule); });
        auto const rule = css.substr(0, is_listed ? length_of_rule(css) : 1);
        if (!is_listed || rule.contains("data:")) // a typeface may lie in the drawing
            out += rule;
        css.remove_prefix(rule.size());
    }
    return out.append(css);
}

std::string without_outside_links(std::string_view css)
{
    constexpr std::string_view link = "url(";
    std::string out;
    for (auto at = css.find(link); at != css.npos; at = css.find(link)) {
        auto const end = css.find(')', at);
        if (end == css.npos)
            break;
        auto const target = css.substr(at, end - at).find_first_not_of(" '\"", link.size());
        auto const lies_inside = target == css.npos || css[at + target] == '#' || css.substr(at + target).starts_with("data:");
        out += css.substr(0, at);
        out += lies_inside ? css.substr(at, end + 1 - at) : "none";
        css.remove_prefix(end + 1);
    }
    return out.append(css);
}

// What says where a shape lies and how large it is. Programs leave it on shapes that they have changed into others, or
// write none for what isn't drawn, or say of a line in which typeface it is. Some readers refuse all of this.
constexpr std::string_view measures[] = { "cx", "cy", "d", "height", "points", "r", "rx", "ry", "viewBox", "width", "x", "x1", "x2", "y", "y1", "y2" };
struct Shape {
    std::string_view element;
    std::vector<std::string_view> needed, possible = {};
    bool may_hold_words = false;
};

// What is said of words, and of pages within the drawing.
constexpr std::string_view about_words[] = { "alignment-baseline", "baseline-shift", "clip", "direction", "dominant-baseline", "enable-background", "letter-spacing", "overflow", "text-anchor",
    "text-decoration", "unicode-bidi", "word-spacing", "writing-mode" };

Shape const* shape_of(std::string_view element)
{
    static std::vector<Shape> const shapes = {
        { "circle", { "r" }, { "cx", "cy" } },
        { "clipPath", {}, {}, true },
        { "defs", {}, {}, true },
        { "ellipse", { "rx", "ry" }, { "cx", "cy" } },
        { "foreignObject", { "width", "height" }, { "x", "y" }, true },
        { "g", {}, {}, true },
        { "line", {}, { "x1", "x2", "y1", "y2" } },
        { "path", { "d" } },
        { "polygon", { "points" } },
        { "polyline", { "points" } },
        { "rect", { "width", "height" }, { "rx", "ry", "x", "y" } },
        { "stop", { "offset" } },
    };
    auto const found = std::ranges::find(shapes, element, &Shape::element);
    return found == shapes.end() ? nullptr : &*found;
}

void tidy_measures(Node& node)
{
    auto const* shape = shape_of(node.name);
    if (!shape)
        return;
    auto const& [element, needed, possible, may_hold_words] = *shape;
    std::erase_if(node.attributes, [&](auto const& attribute) {
        std::string_view const name = attribute.first;
        if (!may_hold_words && (name.starts_with("font") || std::ranges::count(about_words, name)))
            return true;
        return std::ranges::count(measures, name) && !std::ranges::count(needed, name) && !std::ranges::count(possible, name);
    });
    for (auto const name : needed)
        if (node.attribute(name).empty())
            node.set(name, name == "d" || name == "points" ? "" : "0");
}

bool leads_nowhere(std::string_view link, Ids const& ids)
{
    return link.starts_with('#') && !link.contains('%') && !ids.contains(link.substr(1));
}

// Shows something again that the drawing hasn't got. Of two links the newer kind counts.
bool shows_nothing(Node const& node, Ids const& ids)
{
    auto const link = node.attribute("href");
    return node.name == "use" && leads_nowhere(link.empty() ? node.attribute("xlink:href") : link, ids);
}

// Two shapes may bear one id, and links lead to the first. The others do without.
void tidy(Node& node, Ids const& ids, std::set<std::string>& met)
{
    tidy_measures(node);
    std::erase_if(node.children, [&](Node const& child) { return shows_nothing(child, ids); });
    if (node.name == "use")
        std::erase_if(node.attributes, [&](auto const& attribute) { return attribute.first == "xlink:href" && leads_nowhere(attribute.second, ids); });
    if (node.name == "style") // names and looks of its own would be of no use to it
        std::erase_if(node.attributes, [](auto const& attribute) { return attribute.first != "type"; });
    std::erase_if(node.attributes, [&](auto const& attribute) { return attribute.first == "id" && (attribute.second.empty() || !met.insert(attribute.second).second); });
    for (auto& [name, value] : node.attributes) {
        if (name == "id")
            value = ids.at(value);
        else if (value.contains('#') && !value.starts_with("data:"))
            value = with_new_ids(value, name.ends_with("href"), ids);
        if (value.contains("url(") && !value.starts_with("data:"))
            value = without_outside_links(value);
    }
    for (auto& child : node.children) {
        if (node.name == "style" && child.name.empty())
            child.text = without_outside_links(without_outside_rules(child.text));
        tidy(child, ids, met);
    }
}

void tidy(Node& root, Ids const& ids)
{
    std::set<std::string> met;
    tidy(root, ids, met);
}

void number(Node const& node, Ids& ids)
{
    if (auto const id = node.attribute("id"); !id.empty())
        ids.try_emplace(std::string(id), "a" + std::to_string(ids.size() + 1));
    for (auto const& child : node.children)
        number(child, ids);
}

}

void tidy(Node& root)
{
    NewIds ids;
    ids.collect(root);
    tidy(root, ids.all());
}

void number_ids(Node& root)
{
    Ids ids;
    number(root, ids);
    tidy(root, ids);
}

}
