#include "folvane/render/epub/style_sheet.hpp"

#include "base/carried.hpp"
#include "base/fill.hpp"
#include "base/language.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/render/epub/addresses.hpp"
#include "folvane/render/typst_gen.hpp"

#include <cmath>

namespace folvane::render::epub {

namespace {

// The settings that the sheet takes as they are written. Its marks bear their names.
constexpr std::pair<std::string_view, std::string_view> settings_and_fallbacks[] = {
    { "colors.text", "#141414" },
    { "colors.muted", "#5a5a5a" },
    { "colors.accent", "#8a6a3d" },
    { "colors.rule", "#c9c2b6" },
    { "colors.link", "#3a5f7d" },
    { "type.indent", "1.4em" },
    { "type.paragraph_spacing", "0em" },
    { "chapter.title_align", "center" },
    { "chapter.number_size", "1em" },
    { "chapter.title_size", "1.8em" },
    { "chapter.title_tracking", "0.02em" },
    { "part.title_size", "2.4em" },
    { "book.title_size", "2.4em" },
    { "scene_break.size", "0.9em" },
    { "scene_break.space", "1.6em" },
    { "quote.indent", "2em" },
    { "quote.size", "0.94em" },
    { "quote.attribution_align", "right" },
    { "figure.caption_size", "0.85em" },
    { "figure.caption_align", "center" },
};

std::string css_number(double value) { return shortest_decimal(std::round(value * 100) / 100); }

std::string css_string(std::string_view text)
{
    std::string out = "\"";
    for (char byte : text) {
        if (byte == '"' || byte == '\\')
            out += '\\';
        out += static_cast<unsigned char>(byte) < ' ' ? ' ' : byte;
    }
    return out + '"';
}

std::string font_faces(std::span<EbookFont const> fonts)
{
    std::string out;
    for (auto const& font : fonts)
        for (auto const& face : font.faces)
            fill(out, "\n@font-face {\n  font-family: {};\n  font-weight: {};\n  font-style: {};\n  src: url(\"fonts/{}\");\n}\n",
                css_string(font.family), face.weight, face.style, percent_encoded(face.file));
    return out;
}

std::string font_stack(Theme const& theme, std::span<EbookFont const> fonts, std::string_view role)
{
    auto families = typst_gen::font_families(theme, role, "stack");
    for (auto const& font : fonts)
        if (std::ranges::count(font.roles, role) > 0)
            families.insert(families.begin(), css_string(font.family));
    return join(families, ", ");
}

std::string case_declaration(Theme const& theme, std::string_view key)
{
    auto const letter_case = theme::string_or(theme, key, "");
    if (letter_case == "smallcaps")
        return "font-variant: small-caps;";
    return letter_case == "uppercase" ? "text-transform: uppercase;" : "";
}

std::string title_weight(Theme const& theme)
{
    auto const weight = theme::string_or(theme, "chapter.title_weight", "");
    if (weight == "bold")
        return "700";
    return weight == "medium" ? "600" : "normal";
}

std::optional<double> ems(std::string_view length)
{
    auto const text = trim(length);
    return text.ends_with("em") ? read_decimal(trim(text.substr(0, text.size() - 2))) : std::nullopt;
}

// The design means the text's em; a margin counts in the ornament's own.
std::string break_margin(Theme const& theme)
{
    auto const written = theme::string_or(theme, "scene_break.space", "1.6em");
    auto const space = ems(written), size = ems(theme::string_or(theme, "scene_break.size", "0.9em"));
    return space && size > 0 ? css_number(*space / *size) + "em" : std::string(written);
}

std::vector<Mark> marks_of(Theme const& theme, std::span<EbookFont const> fonts)
{
    constexpr double capital_height = 0.7;
    auto const leading = theme::number_or(theme, "type.leading", 1.44);
    std::vector<Mark> marks {
        { "{name}", replace_all(design_name(theme), "*/", "* /") },
        { "{font_faces}", font_faces(fonts) },
        { "{body_stack}", font_stack(theme, fonts, "body") },
        { "{display_stack}", font_stack(theme, fonts, "display") },
        { "{mono_stack}", font_stack(theme, fonts, "mono") },
        { "{leading}", shortest_decimal(leading) },
        { "{justification}", theme::flag_or(theme, "epub.justify", true) ? "justify" : "left" },
        { "{hyphenation}", theme::flag_or(theme, "epub.hyphenate", true) ? "auto" : "manual" },
        { "{number_case}", case_declaration(theme, "chapter.number_case") },
        { "{title_case}", case_declaration(theme, "chapter.title_case") },
        { "{part_case}", case_declaration(theme, "part.title_case") },
        { "{title_weight}", title_weight(theme) },
        { "{drop_size}", css_number(theme::number_or(theme, "chapter.drop_lines", 3) * leading * 0.8) },
        { "{raised_size}", css_number(((theme::number_or(theme, "chapter.drop_lines", 2) - 1) * leading + capital_height) / capital_height) },
        { "{break_margin}", break_margin(theme) },
        { "{quote_italic}", theme::flag_or(theme, "quote.italic", false) ? "font-style: italic;" : "" },
    };
    for (auto const& [key, fallback] : settings_and_fallbacks)
        marks.push_back({ "{" + std::string(key) + "}", std::string(theme::string_or(theme, key, fallback)) });
    return marks;
}

}

std::string theme_css(Theme const& theme, std::span<EbookFont const> fonts, std::string_view language)
{
    auto sheet = replace_all(replace_marks(carried_file("ebook/style.css").value(), marks_of(theme, fonts)), "<", "\\3c ");
    if (is_right_to_left(language))
        sheet += carried_file("ebook/right_to_left.css").value();
    return sheet;
}

std::string_view design_name(Theme const& theme) { return theme::string_or(theme, "name", "Untitled theme"); }

}
