/*
 * Reads the style sheets of a drawing and works out what they say of one element. The text of the
 * style elements is gathered into one string and cut into selectors and blocks; a selector that
 * can be tested becomes a rule with a weight, filed under one key. styles_of looks up the keys
 * that its element can have, tests those rules against the path and lays their styles over the
 * attributes, the lightest first. Rules are added while the constructor runs and stay where they
 * are afterwards, on which the indices and pointers to them rely.
 */
#include "base/drawing/styles.hpp"

#include "base/base64.hpp"
#include "base/svg/css.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <memory>
#include <optional>
#include <utility>

namespace folvane::drawing {

namespace {

using svg::find_outside_brackets;

std::string without_comments(std::string_view css)
{
    std::string out;
    for (auto at = css.find("/*"); at != css.npos; at = css.find("/*")) {
        out += css.substr(0, at);
        auto const end = css.find("*/", at + 2);
        css.remove_prefix(end == css.npos ? css.size() : end + 2);
    }
    return out.append(css);
}

void collect_sheets(svg::Node const& node, std::string& css)
{
    for (auto const& child : node.children) {
        if (node.name == "style")
            css += child.text;
        else
            collect_sheets(child, css);
    }
}

std::string_view trim_quotes(std::string_view name)
{
    auto const begin = name.find_first_not_of("\"' "), end = name.find_last_not_of("\"' ");
    return begin == name.npos ? std::string_view {} : name.substr(begin, end + 1 - begin);
}

// The parts are views into css, which must outlive them. Empty parts between separators are kept,
// but none follows the last one: "a;;b;" gives "a", "" and "b".
std::vector<std::string_view> split_outside_brackets(std::string_view css, std::string_view separator)
{
    std::vector<std::string_view> parts;
    for (std::size_t at = 0; at < css.size();) {
        auto const end = find_outside_brackets(css, separator, at);
        parts.push_back(trim(css.substr(at, end - at)));
        at = end + 1;
    }
    return parts;
}

}

void add_declarations(std::string_view block, Styles& styles)
{
    for (auto const declaration : split_outside_brackets(block, ";")) {
        auto const colon = declaration.find(':');
        if (colon == declaration.npos || declaration.contains('{')) // rules within rules are few, and librsvg has none
            continue;
        // The first colon ends the name, and later ones belong to the value. "fill: red
        // !important" is kept as "red"; without the mark, find gives npos and the whole value is
        // taken.
        auto const value = declaration.substr(colon + 1);
        styles[std::string(trim(declaration.substr(0, colon)))] = trim(value.substr(0, value.find("!important")));
    }
}

std::vector<NamedFace> named_faces(svg::Node const& root)
{
    constexpr std::string_view rule = "@font-face", packed = ";base64,";
    std::string css;
    collect_sheets(root, css);
    std::vector<NamedFace> faces;
    for (auto at = css.find(rule); at != css.npos; at = css.find(rule, at + 1)) {
        // Without a brace, open would be npos. The last character is taken then, so that open + 1
        // is still a valid start and the block is empty.
        auto const open = std::min(css.find('{', at), css.size() - 1), close = find_outside_brackets(css, "}", open + 1);
        Styles face;
        add_declarations(std::string_view(css).substr(open + 1, close - open - 1), face);
        std::string_view const source = face["src"];
        // In "url(data:font/woff2;base64,AAAA)" the mark is at 19 and 8 long, so the data begin at
        // 27 and end before the bracket. Without the mark the sum is the size of the source, even
        // where the subtraction wraps round, and nothing is decoded.
        auto const data = std::min(source.find(packed), source.size() - packed.size()) + packed.size();
        auto const bytes = source.contains(packed) ? decode_base64(source.substr(data, source.find_first_of("\"')", data) - data)) : std::nullopt;
        if (bytes)
            faces.push_back({ std::string(trim_quotes(face["font-family"])), std::make_shared<std::string const>(*bytes) });
    }
    return faces;
}

StyleSheets::StyleSheets(svg::Node const& root)
{
    std::string css;
    collect_sheets(root, css);
    read(without_comments(css));
}

void StyleSheets::read(std::string_view css)
{
    for (std::size_t at = 0; at < css.size();) {
        // A semicolon before any brace ends a rule that has no block, such as @import; close is
        // then equal to open. A block that is never closed runs to the end of the sheet.
        auto const open = find_outside_brackets(css, "{;", at);
        auto const selectors = trim(css.substr(at, open - at));
        if (open == css.size())
            return;
        auto const close = css[open] == '{' ? find_outside_brackets(css, "}", open + 1) : open;
        if (!selectors.starts_with('@')) // those are for dark screens and the like
            add_rules(selectors, css.substr(open + 1, close > open ? close - open - 1 : 0));
        at = close + 1;
    }
}

void StyleSheets::add_rules(std::string_view selectors, std::string_view block)
{
    Styles styles;
    add_declarations(block, styles);
    for (auto const written : split_outside_brackets(selectors, ",")) {
        auto const plain = replace_all(replace_all(replace_all(written, ":where(", ""), ")", ""), ">", " > ");
        Rule rule { {}, 0, styles };
        auto is_known = true, inside_parent_only = false;
        for (auto const word : words_of(plain)) {
            if (word == ">") {
                inside_parent_only = true;
                continue;
            }
            auto const rest = std::min(word.find_first_of("#.:[+~*"), word.size());
            Compound compound { std::string(word.substr(0, rest)), {}, {}, std::exchange(inside_parent_only, false) };
            rule.weight += compound.element.empty() ? 0 : 1;
            for (auto at = rest; at < word.size();) {
                auto const end = std::min(word.find_first_of("#.:[+~*", at + 1), word.size());
                auto const name = std::string(word.substr(at + 1, end - at - 1));
                // What can't be tested here, such as ":hover", "[href]" or "+", makes the selector
                // unknown. It is dropped below, as it would otherwise match too much.
                if (word[at] == '.')
                    compound.classes.push_back(name);
                else if (word[at] == '#')
                    compound.id = name;
                else if (word[at] == ':' && name == "root")
                    compound.element = "svg";
                else
                    is_known = is_known && word[at] == '*';
                // "text.label#one" weighs 1 + 100 + 10'000 = 10'101, and ":root" weighs 100.
                rule.weight += word[at] == '#' ? 10'000 : word[at] == '*' ? 0
                                                                          : 100;
                at = end;
            }
            rule.selector.push_back(std::move(compound));
        }
        if (!is_known || rule.selector.empty())
            continue;
        auto const& last = rule.selector.back();
        // The key comes from the innermost word, its id before its class before its name: "g
        // text.label" lies under ".label".
        auto const key = !last.id.empty() ? "#" + last.id : !last.classes.empty() ? "." + last.classes.front()
                                                                                  : last.element;
        rules_for_[key].push_back(rules_.size());
        rules_.push_back(std::move(rule));
    }
}

bool StyleSheets::matches(Compound const& compound, svg::Node const& element)
{
    auto const classes = words_of(element.attribute("class"));
    return (compound.element.empty() || compound.element == element.name) && (compound.id.empty() || compound.id == element.attribute("id"))
        && std::ranges::all_of(compound.classes, [&](std::string const& name) { return std::ranges::count(classes, name) > 0; });
}

bool StyleSheets::matches(Rule const& rule, std::span<svg::Node const* const> path)
{
    // Goes from the element outwards; depth is how much of the path is still unused. For "g >
    // text", text must be the last of the path and g directly before it. For "g text", elements
    // between the two are passed over.
    auto depth = path.size();
    auto parent_only = true; // the last one is about the element itself
    for (auto compound = rule.selector.rbegin(); compound != rule.selector.rend(); ++compound) {
        auto const nearest = depth;
        while (depth > 0 && !matches(*compound, *path[depth - 1]))
            --depth;
        if (depth == 0 || (parent_only && depth != nearest))
            return false;
        --depth;
        parent_only = compound->inside_parent_only;
    }
    return true;
}

Styles StyleSheets::styles_of(std::span<svg::Node const* const> path) const
{
    auto const& element = *path.back();
    std::vector<Rule const*> matching;
    auto const add = [&](std::string const& key) {
        auto const candidates = rules_for_.find(key);
        for (auto const index : candidates == rules_for_.end() ? std::vector<std::size_t> {} : candidates->second)
            if (matches(rules_[index], path))
                matching.push_back(&rules_[index]);
    };
    // Here lie selectors whose last word asks for no name, class or id, such as "*".
    add("");
    add(element.name);
    add("#" + std::string(element.attribute("id")));
    for (auto const name : words_of(element.attribute("class")))
        add("." + std::string(name));
    // Of equal weight, the later one in the sheet counts.
    std::ranges::sort(matching, [](Rule const* left, Rule const* right) { return std::pair(left->weight, left) < std::pair(right->weight, right); });

    Styles styles(element.attributes.begin(), element.attributes.end());
    for (auto const* rule : matching)
        for (auto const& [name, value] : rule->styles)
            styles[name] = value;
    add_declarations(element.attribute("style"), styles);
    // It came in with the other attributes, and its parts are in the map by now. Left there, it
    // would pass for a property called style.
    styles.erase("style");
    return styles;
}

}
