/*
 * Turns HTML elements inside a drawing into div nodes whose look is spelled out as CSS.
 * words_of_html gives nothing for elements in not_shown, keeps br, and builds the style of the
 * others from the looks table and then from their attributes. The element's own name is lost on
 * the way, so the style alone carries its look.
 */
#include "base/svg/html.hpp"

#include <algorithm>

namespace folvane::svg {

namespace {

struct Look {
    std::string_view element, style;
};
constexpr Look looks[] = { { "b", "font-weight:bold" }, { "blockquote", "" }, { "div", "" }, { "em", "font-style:italic" }, { "flowPara", "" }, { "h1", "" }, { "h2", "" }, { "h3", "" },
    { "h4", "" }, { "i", "font-style:italic" }, { "li", "display:list-item" }, { "ol", "" }, { "p", "" }, { "pre", "white-space:pre" }, { "section", "" }, { "strong", "font-weight:bold" },
    { "sub", "vertical-align:sub;font-size:smaller" }, { "sup", "vertical-align:super;font-size:smaller" }, { "table", "display:table" }, { "tbody", "display:table-row-group" },
    { "td", "display:table-cell" }, { "th", "display:table-cell" }, { "tr", "display:table-row" }, { "u", "text-decoration:underline" }, { "ul", "" } };
constexpr std::string_view not_shown[] = { "head", "iframe", "img", "input", "object", "script", "style", "svg", "title", "video" };
constexpr std::string_view within_lines[] = { "b", "em", "i", "strong", "sub", "sup", "u" };

}

bool is_set_by_browsers_alone(Node const& node) { return node.name == "foreignObject" || node.name == "flowRoot"; }

std::optional<Node> words_of_html(std::string_view element, char const** attributes)
{
    if (std::ranges::count(not_shown, element))
        return std::nullopt;
    if (element == "br")
        return Node { "br" };
    auto const look = std::ranges::find(looks, element, &Look::element);
    // An element not in the table, such as span, runs within the line like those in within_lines,
    // as a div would otherwise start a new one.
    auto style = look == std::end(looks) || std::ranges::count(within_lines, element) ? std::string("display:inline;") : std::string();
    if (look != std::end(looks) && !look->style.empty())
        style += std::string(look->style) + ";";
    Node node { "div" };
    // Names and values take turns, and a null pointer ends the list. A b with the color red ends
    // as "display:inline;font-weight:bold;color:red;".
    for (; *attributes; attributes += 2) {
        std::string_view const name = attributes[0];
        // Comes after the table's style, as the later of two CSS declarations wins.
        if (name == "style")
            style += attributes[1];
        else if (name == "color")
            style += "color:" + std::string(attributes[1]) + ";";
        else if (name == "class")
            node.set("class", attributes[1]);
    }
    if (!style.empty())
        node.set("style", std::move(style));
    return node;
}

}
