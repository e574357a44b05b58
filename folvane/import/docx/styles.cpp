#include "folvane/import/docx/styles.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/xml.hpp"

namespace folvane::import::docx {

namespace {

constexpr std::uint8_t deepest_heading = 6;
constexpr std::uint32_t word_usual_size = 20; // where the sheet says nothing
constexpr int most_steps = 32; // from a style to what it is based on; ends a circle

void read_property(Element const& property, StyleEntry& style)
{
    constexpr std::uint32_t largest_size = 10'000, most_levels = 8;
    auto const name = property.name;
    if (name == "w:name" && property.value())
        style.name = lower_case(*property.value());
    else if (name == "w:outlineLvl" && style.name)
        style.outline_level = number_up_to(255, property.value());
    else if (name == "w:basedOn")
        style.based_on = property.text("w:val");
    else if (name == "w:b")
        style.look.bold = on_off_value(property);
    else if (name == "w:i")
        style.look.italic = on_off_value(property);
    else if (name == "w:vanish")
        style.look.hidden = on_off_value(property);
    else if (name == "w:sz")
        style.look.size = number_up_to(largest_size, property.value());
    else if (name == "w:jc")
        style.is_centred = property.value() == "center";
    else if (name == "w:pageBreakBefore")
        style.opens_page = on_off_value(property);
    else if (name == "w:numId")
        style.numbering = property.text("w:val");
    else if (name == "w:ilvl")
        style.list_level = number_up_to(most_levels, property.value());
}

// Word translates the ids of its styles, but not their names.
std::optional<std::uint32_t> named_level(std::string_view id, std::string_view name)
{
    constexpr std::string_view name_start = "heading ", id_start = "Heading";
    if (auto const level = name.starts_with(name_start) ? number_up_to(255, trim(name.substr(name_start.size()))) : std::nullopt)
        return level;
    return id.starts_with(id_start) ? number_up_to(255, id.substr(id_start.size())) : std::nullopt;
}

struct HeadingLevel {
    std::uint32_t level;
    bool is_inherited;
};

// A style of the author's own may be based on a heading. On the plain style "Heading" a word processor bases its titles too.
std::optional<HeadingLevel> heading_level(ById<StyleEntry> const& styles, std::string_view id)
{
    auto const* style = find_by_id(styles, id);
    auto const is_plain_heading = style && (style->name == "heading" || (style->name && id == "Heading"));
    for (int step = 0; style && step < most_steps; ++step) {
        if (auto const level = style->name ? named_level(id, *style->name) : std::nullopt)
            return HeadingLevel { *level, step > 0 };
        if (style->name && style->outline_level)
            return HeadingLevel { *style->outline_level + 1, step > 0 };
        id = style->based_on ? std::string_view(*style->based_on) : "";
        style = find_by_id(styles, style->based_on);
    }
    return is_plain_heading ? std::optional(HeadingLevel { 1, false }) : std::nullopt;
}

std::optional<std::string> list_named(StyleEntry const& style)
{
    for (auto const list : { bullet_list, numbered_list })
        if (style.name && style.name->starts_with(list))
            return std::string(list);
    return std::nullopt;
}

ParagraphStyle whole_style(ById<StyleEntry> const& styles, std::string_view id)
{
    StyleEntry all;
    auto const take = [](auto& taken, auto const& offered) {
        if (!taken)
            taken = offered;
    };
    auto const* style = find_by_id(styles, id);
    auto const list = style ? list_named(*style) : std::nullopt;
    auto const is_title = style && style->name == "title", is_subtitle = style && style->name == "subtitle";
    for (int step = 0; style && step < most_steps; ++step, style = find_by_id(styles, style->based_on)) {
        all.look = all.look.over(style->look);
        take(all.is_centred, style->is_centred);
        take(all.opens_page, style->opens_page);
        take(all.numbering, style->numbering);
        take(all.list_level, style->list_level);
    }
    take(all.numbering, list);
    if (all.numbering == "0")
        all.numbering.reset();

    auto const [level, is_inherited] = heading_level(styles, id).value_or(HeadingLevel { 0, false });
    return {
        .heading_level = level >= 1 && level <= deepest_heading ? std::optional(static_cast<std::uint8_t>(level)) : std::nullopt,
        .look = all.look,
        .is_centred = all.is_centred.value_or(false),
        .opens_page = all.opens_page.value_or(false),
        .numbering = all.numbering,
        .list_level = all.list_level.value_or(0),
        .inherits_heading = is_inherited,
        .is_title = is_title,
        .is_subtitle = is_subtitle,
    };
}

}

Look Look::over(Look const& below) const
{
    return { bold ? bold : below.bold, italic ? italic : below.italic, hidden ? hidden : below.hidden, size ? size : below.size };
}

StyleSheet read_styles(std::string_view xml)
{
    StyleSheet sheet;
    StyleEntry* current = nullptr;
    bool in_old_properties = false, in_defaults = false;
    auto const are_old_properties = [](std::string_view name) { return name == "w:rPrChange" || name == "w:pPrChange"; };
    auto const start = [&](Element const& element) {
        in_old_properties = in_old_properties || are_old_properties(element.name);
        in_defaults = in_defaults || element.name == "w:rPrDefault";
        if (element.name == "w:style") {
            auto const id = element.text("w:styleId");
            current = element.attribute("w:styleId") ? &sheet.styles[id] : nullptr;
            if (current && element.attribute("w:type") == "paragraph" && (element.attribute("w:default") == "1" || element.attribute("w:default") == "true"))
                sheet.usual_paragraph = id;
        } else if (in_defaults && element.name == "w:sz")
            sheet.usual_size = number_up_to(10'000, element.value());
        else if (element.name == "w:lang" && element.value() && (in_defaults || (current && current == &sheet.styles[sheet.usual_paragraph])))
            sheet.language = *element.value();
        else if (current && !in_old_properties)
            read_property(element, *current);
    };
    auto const end = [&](std::string_view name) {
        in_old_properties = in_old_properties && !are_old_properties(name);
        in_defaults = in_defaults && name != "w:rPrDefault";
    };
    static_cast<void>(read_xml(xml, { start, end }));
    return sheet;
}

ParagraphStyles::ParagraphStyles(StyleSheet const& sheet)
    : usual_(whole_style(sheet.styles, sheet.usual_paragraph))
{
    for (auto const& [id, style] : sheet.styles)
        styles_.emplace(id, whole_style(sheet.styles, id));
    for (std::uint8_t level = 1; level <= deepest_heading; ++level) {
        auto& heading = styles_["Heading" + std::to_string(level)];
        heading.heading_level = heading.heading_level.value_or(level);
    }
    auto const size = sheet.usual_size.value_or(word_usual_size);
    usual_.look.size = usual_.look.size.value_or(size);
    for (auto& [id, style] : styles_)
        style.look.size = style.look.size.value_or(size);
}

ParagraphStyle const& ParagraphStyles::of(std::optional<std::string> const& id) const
{
    auto const* style = find_by_id(styles_, id);
    return style ? *style : usual_;
}

std::set<std::string> quote_styles(ById<StyleEntry> const& styles)
{
    std::set<std::string> ids { "Quote", "IntenseQuote", "BlockText", "BlockQuote", "Blockquote" };
    for (auto const& [id, style] : styles)
        if (style.name && (style.name->contains("quot") || style.name->contains("block text")))
            ids.insert(id);
    return ids;
}

ById<Look> run_styles(ById<StyleEntry> const& styles)
{
    ById<Look> found;
    for (auto const& [id, style] : styles) {
        auto const look = whole_style(styles, id).look;
        if (look.bold || look.italic || look.hidden)
            found.emplace(id, look);
    }
    return found;
}

}
