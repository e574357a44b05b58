#include "base/svg.hpp"

#include "base/xml.hpp"

namespace folvane::svg {

namespace {

void write_node(Node const& node, std::string& out)
{
    if (node.name.empty()) {
        out += xml_escape(node.text);
        return;
    }
    out += "<" + node.name;
    for (auto const& [name, value] : node.attributes)
        out += " " + name + "=\"" + xml_escape(value) + "\"";
    if (node.children.empty()) {
        out += "/>";
        return;
    }
    out += ">";
    for (auto const& child : node.children)
        write_node(child, out);
    out += "</" + node.name + ">";
}

}

std::string write(Node const& root)
{
    auto named = root;
    named.set("xmlns", "http://www.w3.org/2000/svg");
    named.set("xmlns:xlink", "http://www.w3.org/1999/xlink");
    std::string out;
    write_node(named, out);
    return out;
}

}
