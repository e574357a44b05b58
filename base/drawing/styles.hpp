// What the style sheets of a drawing say of each of its elements. librsvg applies them itself; this is for what it doesn't
// know, such as colours that have a name of the drawing's own.
#pragma once

#include "base/drawing/faces.hpp"
#include "base/svg.hpp"

#include <cstddef>
#include <map>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::drawing {

using Styles = std::map<std::string, std::string, std::less<>>; // "fill": "red"

class StyleSheets {
public:
    explicit StyleSheets(svg::Node const& root);

    // Of the last element of the path, which begins with the outermost. Attributes count least, its own style most.
    Styles styles_of(std::span<svg::Node const* const> path) const;

private:
    struct Compound { // "text.label#one"
        std::string element, id;
        std::vector<std::string> classes;
        bool inside_parent_only = false; // it follows a ">"
    };
    struct Rule {
        std::vector<Compound> selector; // the outermost first
        std::size_t weight;
        Styles styles;
    };

    void read(std::string_view css);
    void add_rules(std::string_view selectors, std::string_view block);
    static bool matches(Compound const& compound, svg::Node const& element);
    static bool matches(Rule const& rule, std::span<svg::Node const* const> path);

    std::vector<Rule> rules_;
    std::map<std::string, std::vector<std::size_t>, std::less<>> rules_for_; // by what the element itself must have: "#id", ".class", its name, or nothing
};

std::vector<NamedFace> named_faces(svg::Node const& root); // that lie in the style sheets

void add_declarations(std::string_view block, Styles& styles); // "fill: red; stroke: none"

}
