#include "folvane/import/docx/styles.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/xml.hpp"

namespace folvane::import::docx {

namespace {

constexpr std::uint8_t deepest_heading = 6;

void read_property(Element const& property, StyleEntry& style)
{
    if (property.name == "w:name" && property.value())
        style.name = lower_case(*property.value());
    else if (property.name == "w:outlineLvl" && style.name)
        style.outline_level = number_up_to(255, property.value());
    else if (property.name == "w:basedOn")
        style.based_on = property.text("w:val");
    else if (property.name == "w:b")
        style.emphasis.bold = on_off_value(property);
    else if (property.name == "w:i")
        style.emphasis.italic = on_off_value(property);
}

// Word translates the ids of its styles, but not their names.
std::optional<std::uint32_t> heading_level(std::string_view id, std::string_view name, std::optional<std::uint32_t> outline_level)
{
    constexpr std::string_view name_start = "heading ", id_start = "Heading";
    if (auto const level = name.starts_with(name_start) ? number_up_to(255, trim(name.substr(name_start.size()))) : std::nullopt)
        return level;
    if (auto const level = id.starts_with(id_start) ? number_up_to(255, id.substr(id_start.size())) : std::nullopt)
        return level;
    if (outline_level)
        return *outline_level + 1;
    return name == "heading" || id == "Heading" ? std::optional(1u) : std::nullopt;
}

}

ById<StyleEntry> read_styles(std::string_view xml)
{
    ById<StyleEntry> styles;
    StyleEntry* current = nullptr;
    bool in_old_properties = false;
    auto const are_old_properties = [](std::string_view name) { return name == "w:rPrChange" || name == "w:pPrChange"; };
    auto const start = [&](Element const& element) {
        in_old_properties = in_old_properties || are_old_properties(element.name);
        if (element.name == "w:style")
            current = element.attribute("w:styleId") ? &styles[element.text("w:styleId")] : nullptr;
        else if (current && !in_old_properties)
            read_property(element, *current);
    };
    auto const end = [&](std::string_view name) { in_old_properties = in_old_properties && !are_old_properties(name); };
    static_cast<void>(read_xml(xml, { start, end }));
    return styles;
}

ById<std::uint8_t> heading_levels(ById<StyleEntry> const& styles)
{
    ById<std::uint8_t> levels;
    for (auto const& [id, style] : styles) {
        auto const level = style.name ? heading_level(id, *style.name, style.outline_level).value_or(0) : 0;
        if (level >= 1 && level <= deepest_heading)
            levels[id] = static_cast<std::uint8_t>(level);
    }
    for (std::uint8_t level = 1; level <= deepest_heading; ++level)
        levels.emplace("Heading" + std::to_string(level), level);
    return levels;
}

std::set<std::string> quote_styles(ById<StyleEntry> const& styles)
{
    std::set<std::string> ids { "Quote", "IntenseQuote", "BlockText", "BlockQuote", "Blockquote" };
    for (auto const& [id, style] : styles)
        if (style.name && (style.name->contains("quot") || style.name->contains("block text")))
            ids.insert(id);
    return ids;
}

ById<Emphasis> emphasis_styles(ById<StyleEntry> const& styles)
{
    constexpr int most_steps = 32; // ends a circle
    ById<Emphasis> found;
    for (auto const& [id, style] : styles) {
        Emphasis emphasis;
        auto const* base = &style;
        for (int step = 0; base && step < most_steps; ++step, base = find_by_id(styles, base->based_on))
            emphasis = emphasis.over(base->emphasis);
        if (emphasis.bold || emphasis.italic)
            found.emplace(id, emphasis);
    }
    return found;
}

}
