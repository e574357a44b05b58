// Values and content as short text: for messages, for str() of what is no text, and for tests.
#include "base/match.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "typst/model/content.hpp"
#include "typst/model/elements.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::typst {

namespace {

// Sums of inches and points carry noise in their last digits, which nobody wants to read.
std::string number(double value)
{
    // Six places are kept, so 0.1 + 0.2 comes out as 0.3.
    auto const rounded = std::round(value * 1e6) / 1e6;
    // A tiny negative such as -0.0000001 rounds to -0, which equals 0 and so is printed without a
    // sign.
    return shortest_decimal(rounded == 0 ? 0 : rounded);
}

std::string printed_length(Length length)
{
    // The zero length ends here too and reads "0pt". Below, 12 points and 1 em give "12pt + 1em",
    // and 1 em alone gives "1em".
    if (length.em == 0)
        return number(length.points) + "pt";
    return length.points == 0 ? number(length.em) + "em" : number(length.points) + "pt + " + number(length.em) + "em";
}

std::string printed_color(Color const& color)
{
    // Both lists are indexed by the value of ColorSpace, so they must follow its order; the second
    // says how many parts each space prints.
    constexpr std::string_view names[] = { "luma", "rgb", "cmyk" };
    constexpr std::size_t parts[] = { 1, 3, 4 };
    // Only an opaque rgb colour has the short form. One with alpha goes on to the percentages,
    // where the alpha comes last.
    if (color.space == ColorSpace::Rgb && color.alpha == 1) {
        std::string text = "rgb(\"#";
        // Each part becomes two hex digits: 0.5 * 255 rounds to 128, which is 8 and 0, so "80".
        // Parts must lie from 0 to 1 for the digits to be found.
        for (std::size_t i = 0; i < 3; ++i)
            for (auto const part = std::lround(color.parts[i] * 255); auto digit : { part / 16, part % 16 })
                text += "0123456789abcdef"[digit];
        return text + "\")";
    }
    auto const space = static_cast<std::size_t>(color.space);
    std::string text(names[space]);
    for (std::size_t i = 0; i < parts[space]; ++i)
        text += (i == 0 ? "(" : ", ") + number(color.parts[i] * 100) + "%";
    return text + (color.alpha < 1 ? ", " + number(color.alpha * 100) + "%)" : ")");
}

std::string printed_stroke(StrokeSetting const& stroke)
{
    if (stroke.color && stroke.thickness)
        return printed_length(*stroke.thickness) + " + " + printed_color(*stroke.color);
    // A stroke with neither part reads "1pt".
    return stroke.color ? printed_color(*stroke.color) : printed_length(stroke.thickness.value_or(Length { 1 }));
}

std::string printed_alignment(Alignment alignment)
{
    // Indexed by the values of the enums, so the words must keep their order.
    constexpr std::string_view across[] = { "start", "left", "center", "right", "end" }, down[] = { "top", "horizon", "bottom" };
    std::string text(alignment.horizontal ? across[static_cast<std::size_t>(*alignment.horizontal)] : "");
    if (alignment.vertical)
        text += (text.empty() ? "" : " + ") + std::string(down[static_cast<std::size_t>(*alignment.vertical)]);
    return text;
}

std::string printed_items(std::vector<Value> const& items)
{
    std::string text = "(";
    for (auto const& item : items)
        text += (text.size() == 1 ? "" : ", ") + printed(item);
    // The comma in "(1,)" tells an array of one item from a value in parentheses.
    return text + (items.size() == 1 ? ",)" : ")");
}

std::string printed_entries(Dictionary const& dictionary)
{
    std::string text = "(";
    for (auto const& entry : dictionary.entries())
        text += (text.size() == 1 ? "" : ", ") + std::string(entry.key) + ": " + printed(entry.value);
    // "(:)" tells an empty dictionary from an empty array, which is "()".
    return text + (dictionary.size() == 0 ? ":)" : ")");
}

// Fields that stand without their name, as the source gives them.
bool unnamed(std::string_view field)
{
    // The name alone decides: "value" is left bare for state.update too, although its row there is
    // a named one. The field of a new placed parameter prints with its name until it is listed
    // here.
    constexpr std::string_view names[] = { "body", "child", "text", "value", "func", "dest", "amount", "alignment", "source", "angle" };
    return std::ranges::find(names, field) != std::end(names);
}

// What a field holds when the source doesn't speak of it.
bool usual(Value const& value)
{
    // A false, an empty dictionary or empty content counts as not spoken of, even if the source
    // did give it. None and auto don't count, and are printed.
    auto const* truth = value.as<bool>();
    auto const* dictionary = value.as<Dictionary>();
    auto const* content = value.as<Content>();
    return (truth && !*truth) || (dictionary && dictionary->size() == 0) || (content && (*content)->empty());
}

std::string call(std::string_view name, Dictionary const& fields, std::string last = {})
{
    std::string text;
    for (auto const& entry : fields.entries()) {
        // The label is left to printed(Content), which writes it after the whole. The skip comes
        // before the comma is added, or a field left out would leave a comma behind.
        if (entry.key.view() == "label" || usual(entry.value))
            continue;
        auto const* children = entry.key.view() == "children" ? entry.value.as<Array>() : nullptr;
        text += text.empty() ? "" : ", ";
        if (children)
            text += printed_items(children->items());
        else
            text += (unnamed(entry.key) ? "" : std::string(entry.key) + ": ") + printed(entry.value);
    }
    if (!last.empty())
        text += (text.empty() ? "" : ", ") + last;
    return std::string(name) + "(" + text + ")";
}

std::string printed_change(Change const& change, std::string const& child)
{
    // Text settings read as a call round the child, all others as a rule in front of it, such as
    // `set par(justify: true) in [space]`. The child arrives already printed. std::visit needs a
    // branch for each kind, so a new kind won't compile until it has one here.
    auto const kind = Match {
        [&](TextSettings const&) { return call("text", fields(change), child); },
        [&](ShowRule const& rule) { return "show " + printed(Value(rule.selector)) + " in [" + child + "]"; },
        [&](ParagraphSettings const&) { return call("set par", fields(change)) + " in [" + child + "]"; },
        [&](BlockSettings const&) { return call("set block", fields(change)) + " in [" + child + "]"; },
        [&](AlignSettings const&) { return call("set align", fields(change)) + " in [" + child + "]"; },
        [&](PageSettings const&) { return call("set page", fields(change)) + " in [" + child + "]"; },
        [&](DocumentSettings const&) { return call("set document", fields(change)) + " in [" + child + "]"; },
    };
    return std::visit(kind, change.kind);
}

std::string printed_sequence(element::Sequence const& sequence)
{
    std::string text;
    for (auto const& child : sequence.children)
        text += (text.empty() ? "" : " + ") + printed(child);
    // Without a word for it, an empty sequence would leave a gap in the text around it.
    return text.empty() ? "nothing" : text;
}

}

std::string printed(Content const& content)
{
    std::string text;
    // Kinds with a wording of their own go first; the rest print as calls under the name in their
    // table. Children come back through this function, so nesting is followed all the way down and
    // each child keeps its own label.
    if (auto const* sequence = content->as<element::Sequence>())
        text = printed_sequence(*sequence);
    else if (auto const* styled = content->as<element::Styled>())
        text = printed_change(*styled->change, printed(styled->child));
    else if (content->as<element::Space>())
        text = "space";
    else if (content->as<element::ParagraphBreak>())
        text = "parbreak";
    else
        text = call(table_of(*content).name, fields(content));
    return content->label.name.empty() ? text : text + " <" + std::string(content->label.name) + ">";
}

std::string printed(Value const& value)
{
    // bool, std::int64_t and double convert into each other, so each needs a branch of its own to
    // be printed as itself. A sign stays with its number: 26% - 1em reads "26% + -1em".
    auto const kind = Match {
        [](None) { return std::string("none"); },
        [](Auto) { return std::string("auto"); },
        [](bool value) { return std::string(value ? "true" : "false"); },
        [](std::int64_t value) { return std::to_string(value); },
        [](double value) { return number(value); },
        [](Length value) { return printed_length(value); },
        [](Ratio value) { return number(value.value * 100) + "%"; },
        [](Relative const& value) { return number(value.ratio * 100) + "% + " + printed_length(value.length); },
        [](Fraction value) { return number(value.value) + "fr"; },
        [](Angle value) { return number(value.degrees) + "deg"; },
        [](Color const& value) { return printed_color(value); },
        [](StrokeSetting const& value) { return printed_stroke(value); },
        [](Alignment value) { return printed_alignment(value); },
        [](Direction value) {
            // The order must be that of Direction, whose value is the index.
            constexpr std::string_view names[] = { "ltr", "rtl", "ttb", "btt" };
            return std::string(names[static_cast<std::size_t>(value)]);
        },
        [](Text const& value) { return quoted(value); },
        [](Content const& value) { return printed(value); },
        [](Array const& value) { return printed_items(value.items()); },
        [](Dictionary const& value) { return printed_entries(value); },
        [](Function const& value) { return value.code->name().empty() ? std::string("(..) => ..") : std::string(value.code->name()); },
        [](Arguments const& value) {
            std::string text;
            for (auto const& item : value.items)
                text += (text.empty() ? "" : ", ") + (item.name.empty() ? "" : std::string(item.name) + ": ") + printed(item.value);
            return "arguments(" + text + ")";
        },
        [](Label const& value) { return "<" + std::string(value.name) + ">"; },
        [](Selector const& value) {
            std::string text;
            for (auto const& alternative : value.alternatives) {
                // An alternative is an element's kind or a label; std::get throws if it is
                // neither. Two of them read like "figure or <intro>".
                auto const* kind = std::get_if<Selector::Kind>(&alternative);
                text += (text.empty() ? "" : " or ") + (kind ? std::string(kind->element->name) : printed(Value(std::get<Label>(alternative))));
            }
            return text;
        },
        [](Location value) { return "location " + std::to_string(value.number); },
        [](Counter const& value) { return "counter(" + std::string(value.name) + ")"; },
        [](State const& value) { return "state(" + quoted(value.key) + ")"; },
        [](Pattern const& value) { return "regex(" + quoted(value.source) + ")"; },
        [](Type value) { return std::string(value.name); },
        [](Module const& value) { return std::string(value.name); },
    };
    return value.visit(kind);
}

std::string described(Value const& value)
{
    // What authors call the kinds of values; the others go by the language's name.
    constexpr std::pair<std::string_view, std::string_view> names[] = { { "int", "the number " }, { "float", "the number " }, { "length", "the length " },
        { "ratio", "the share " }, { "relative", "the length " }, { "fraction", "the share " }, { "angle", "the angle " }, { "color", "the colour " },
        { "alignment", "the alignment " }, { "label", "the label " }, { "none", "" }, { "auto", "" }, { "bool", "" }, { "function", "the function " } };
    // Counts bytes, not characters, and the words put round the value come on top of it.
    constexpr std::size_t longest = 60;
    auto const shortened = [](std::string_view text) {
        if (text.size() <= longest)
            return std::string(text);
        auto end = longest;
        // Bytes of the form 10xxxxxx continue a UTF-8 character. If a two-byte character fills
        // bytes 59 and 60, the cut moves back from 60 to 59, so that character is dropped whole.
        while (end > 0 && (text[end] & 0xc0) == 0x80)
            --end;
        return std::string(text.substr(0, end)) + "…";
    };
    // Text is taken first and as it is, since printed would add quotes of its own.
    if (auto const* text = value.as<Text>())
        return "the text “" + shortened(*text) + "”";
    // An empty name is still a match: true stays "true", while a length reads "the length 12pt".
    for (auto const& [type, name] : names)
        if (type == value.type().name)
            return std::string(name) + shortened(printed(value));
    // Without this, content would be printed whole and then cut at the limit.
    if (value.is<Content>())
        return "content";
    return "the " + std::string(value.type().name) + " " + shortened(printed(value));
}

}
