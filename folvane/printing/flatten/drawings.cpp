// The drawing is changed as text, tag by tag, so all else in it stays as its maker wrote it. Wherever the colour of a
// translucent shape is in doubt the whole drawing is left alone, and becomes pixels as far as it must.
#include "base/colour_names.hpp"
#include "base/text.hpp"
#include "folvane/printing/flatten.hpp"
#include "folvane/theme.hpp"

#include <algorithm>
#include <cmath>
#include <set>
#include <vector>

namespace folvane::flatten {

namespace {

// Looked for as plain text anywhere in the drawing; one hit makes flatten_drawing give up. The
// last one finds the property in styles, also as the end of a longer name.
constexpr std::string_view beyond_colours[] = { "mask=", "filter=", "stop-opacity", "<image", "opacity:" };
constexpr std::string_view opacities[] = { "opacity", "fill-opacity", "stroke-opacity" };
constexpr std::string_view holders[] = { "g", "svg", "a", "switch", "symbol", "defs", "marker", "pattern", "use" }; // of other shapes
// No colour reads like this, so mix refuses a translucent shape that has it.
constexpr std::string_view unknown = "?"; // as the value of a paint

struct Paints {
    // What SVG paints with when nothing is set. Other values are views into the drawing, which
    // must outlive them.
    std::string_view fill = "black", stroke = "none";
    bool operator==(Paints const&) const = default;
};

struct Element {
    Paints paints = {};
    bool translucent = false; // it, or one around it
};

std::string_view name_of(std::string_view tag) { return tag.substr(1, tag.find_first_of(" \t\r\n/>", 1) - 1); }

// The end of the tag, comment or raw text that begins here.
std::size_t end_of_markup(std::string_view drawing, std::size_t begin)
{
    auto const rest = drawing.substr(begin);
    std::string_view closing = ">";
    if (rest.starts_with("<!--"))
        closing = "-->";
    else if (rest.starts_with("<![CDATA["))
        closing = "]]>";
    // A greater-than sign inside a comment or CDATA doesn't end it. Markup that is never closed
    // runs to the end of the drawing.
    auto const end = drawing.find(closing, begin);
    return end == drawing.npos ? drawing.size() : end + closing.size();
}

// Whether the name stands before this sign, with or without white space between: "fill :" in a style, "fill=" in a tag.
bool sets(std::string_view text, std::string_view name, char sign)
{
    for (auto at = text.find(name); at != text.npos; at = text.find(name, at + name.size())) {
        if (trim_start(text.substr(at + name.size())).starts_with(sign))
            return true;
    }
    return false;
}

std::string style_sheets_of(std::string_view drawing)
{
    std::string sheets;
    for (auto at = drawing.find("<style"); at != drawing.npos; at = drawing.find("<style", at + 1))
        sheets += drawing.substr(at, drawing.find("</style", at) - at);
    return sheets;
}

std::set<std::string_view> ids_used_elsewhere(std::string_view drawing)
{
    std::set<std::string_view> ids;
    for (auto at = drawing.find("<use"); at != drawing.npos; at = drawing.find("<use", at + 1)) {
        auto const target = attribute_value(drawing.substr(at, end_of_markup(drawing, at) - at), "href");
        if (target && target->starts_with('#'))
            ids.insert(target->substr(1));
    }
    return ids;
}

std::string mixed(Rgb colour, Rgb page, double alpha)
{
    constexpr std::string_view digits = "0123456789abcdef";
    std::string text = "#";
    for (std::size_t channel = 0; channel < 3; ++channel) {
        // Black at half opacity on white gives 127.5, rounded to 128, thus #808080. mix keeps
        // alpha between 0 and 1, without which the index into digits could run out of range.
        auto const byte = static_cast<std::size_t>(std::lround((1 - alpha) * page[channel] + alpha * colour[channel]));
        text += { digits[byte / 16], digits[byte % 16] };
    }
    return text;
}

void set_attribute(std::string& tag, std::string const& name, std::string_view value)
{
    // The offset is worked out from the view before the text changes. A new attribute goes before
    // the closing sign, so the tag has to end with one.
    if (auto const old = attribute_value(tag, name))
        tag.replace(static_cast<std::size_t>(old->data() - tag.data()), old->size(), value);
    else
        tag.insert(tag.size() - (tag.ends_with("/>") ? 2 : 1), " " + name + "=\"" + std::string(value) + "\"");
}

void remove_attribute(std::string& tag, std::string_view name)
{
    auto const value = attribute_value(tag, name);
    if (!value)
        return;
    auto const value_at = static_cast<std::size_t>(value->data() - tag.data());
    // Goes back to the white space before the name and takes it along, up to the closing quote, so
    // no gap is left between the neighbours.
    auto const begin = tag.find_last_of(" \t\r\n", value_at - 1);
    if (begin != tag.npos)
        tag.erase(begin, value_at + value->size() + 1 - begin);
}

// Follows the nesting of the drawing on a stack, so that a tag knows the paints it inherits. One
// object serves one drawing, and solid must get its tags in order, closing ones included.
class Flattener {
public:
    Flattener(std::string_view drawing, Rgb page)
        : page_(page)
        , style_sheets_(style_sheets_of(drawing))
        , used_ids_(ids_used_elsewhere(drawing))
    {
    }

    // Takes the tags in their order. Gives nothing for one that can't be made solid.
    std::optional<std::string> solid(std::string_view tag)
    {
        // The outermost entry stays even after a surplus closing tag, so open_.back() is there to
        // read.
        if (tag.starts_with("</") && open_.size() > 1)
            open_.pop_back();
        if (tag.starts_with("</") || tag.starts_with("<!") || tag.starts_with("<?"))
            return std::string(tag);

        // A copy, as push_back below may move the elements.
        auto const around = open_.back();
        auto const paints = paints_of(tag, around.paints);
        auto const opacity = [&](std::string_view name) { return attribute_number(tag, name).value_or(1); };
        // The two multiply: opacity 0.5 with fill-opacity 0.5 leaves 0.25 for the fill.
        auto const fill_alpha = opacity("opacity") * opacity("fill-opacity"), stroke_alpha = opacity("opacity") * opacity("stroke-opacity");
        auto const translucent = fill_alpha < 1 || stroke_alpha < 1;
        if (!tag.ends_with("/>"))
            open_.push_back({ paints, translucent || around.translucent });

        auto const has_opacity = std::ranges::any_of(opacities, [&](auto name) { return attribute_number(tag, name).has_value(); });
        if (around.translucent && (has_opacity || sets(tag, "fill", '=') || sets(tag, "stroke", '=') || paints != around.paints))
            return std::nullopt; // a span of a translucent text, in colours of its own
        // The opacity of a holder works on what it contains, which a colour on its own tag can't
        // express.
        if (translucent && std::ranges::count(holders, name_of(tag)))
            return std::nullopt;

        std::string rewritten(tag);
        if (!has_opacity)
            return rewritten;
        if (!mix(rewritten, "fill", paints.fill, fill_alpha) || !mix(rewritten, "stroke", paints.stroke, stroke_alpha))
            return std::nullopt;
        // These have to go once the colours are mixed, or the shape would be faded twice.
        for (auto const name : opacities)
            remove_attribute(rewritten, name);
        return rewritten;
    }

private:
    Paints paints_of(std::string_view tag, Paints inherited) const
    {
        if (used_ids_.contains(attribute_value(tag, "id").value_or(unknown)))
            inherited = { unknown, unknown }; // it takes them from each place where it is used
        return { paint_of(tag, "fill", inherited.fill), paint_of(tag, "stroke", inherited.stroke) };
    }

    std::string_view paint_of(std::string_view tag, std::string_view name, std::string_view inherited) const
    {
        // CSS outranks attributes. Selectors aren't matched, so a single fill rule in a style
        // sheet puts the fill of every tag in doubt.
        if (sets(tag, name, ':') || sets(style_sheets_, name, ':'))
            return unknown;
        auto const value = attribute_value(tag, name);
        // The attribute can be there in a form that attribute_value doesn't read, in single quotes
        // for instance; then it must not pass for inherited.
        if (!value)
            return sets(tag, name, '=') ? unknown : inherited;
        return trim(*value) == "inherit" ? inherited : trim(*value);
    }

    bool mix(std::string& tag, std::string const& name, std::string_view paint, double alpha) const
    {
        // Comes before the colour is read, so an unknown paint doesn't matter where it is opaque.
        if (alpha >= 1 || paint == "none")
            return true;
        auto const colour = paint.starts_with('#') ? theme::parse_hex_colour(paint) : named_colour(paint);
        if (colour)
            set_attribute(tag, name, mixed(*colour, page_, alpha > 0 ? alpha : 0));
        return colour.has_value();
    }

    Rgb page_;
    std::string style_sheets_;
    // Views into the drawing given to the constructor, which must outlive this object.
    std::set<std::string_view> used_ids_;
    std::vector<Element> open_ = { Element {} }; // the outermost first
};

}

std::optional<std::string> flatten_drawing(std::string_view drawing, Rgb page)
{
    if (!drawing.contains("opacity") || std::ranges::any_of(beyond_colours, [&](auto word) { return drawing.contains(word); }))
        return std::nullopt;

    Flattener flattener(drawing, page);
    std::string solid;
    std::size_t done = 0;
    // Searching on from done passes over tags inside a comment. Text between tags is copied as it
    // is.
    for (auto begin = drawing.find('<'); begin != drawing.npos; begin = drawing.find('<', done)) {
        auto const end = end_of_markup(drawing, begin);
        auto const tag = flattener.solid(drawing.substr(begin, end - begin));
        if (!tag)
            return std::nullopt;
        solid.append(drawing.substr(done, begin - done)).append(*tag);
        done = end;
    }
    solid += drawing.substr(done);
    // Nothing changes when the word opacity stood only in text or comments, and the caller then
    // gets no new drawing.
    return solid == drawing ? std::nullopt : std::optional(std::move(solid));
}

}
