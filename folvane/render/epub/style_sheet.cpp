/*
 * Turns a design into CSS. theme_css gathers pairs of a mark and its value, puts them into a
 * carried sheet, and appends further sheets for an ebook and for a language that runs from the
 * right. marks_of supplies the values for both outputs; for an ebook, those of ebook_colours stand
 * before them and win, since the first value of a name counts. Font families are taken apart and
 * written anew on the way, and colours are judged by their brightness.
 */
#include "folvane/render/epub/style_sheet.hpp"

#include "base/carried.hpp"
#include "base/fill.hpp"
#include "base/hash.hpp"
#include "base/language.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/render/typst_gen.hpp"

#include <cmath>

namespace folvane::render::epub {

namespace {

// The settings that the sheet takes as they are written. Its marks bear their names.
constexpr std::string_view settings_as_written[] = {
    "colors.text",
    "colors.accent",
    "colors.rule",
    "colors.link",
    "epub.max_width",
    "type.indent",
    "type.paragraph_spacing",
    "chapter.image_width",
    "part.image_width",
    "book.image_width",
    "chapter.number_size",
    "chapter.title_size",
    "chapter.title_tracking",
    "part.title_size",
    "book.title_size",
    "scene_break.size",
    "scene_break.space",
    "quote.indent",
    "quote.size",
    "figure.caption_size",
};
constexpr std::string_view sides[] = { "chapter.title_align", "quote.attribution_align", "figure.caption_align" };

// Rounds to two decimals: 5.2857 becomes 5.29.
std::string css_number(double value) { return shortest_decimal(std::round(value * 100) / 100); }

std::string css_string(std::string_view text)
{
    std::string out = "\"";
    for (char byte : text) {
        if (byte == '"' || byte == '\\')
            out += '\\';
        // A line break would end a CSS string too early, so control characters become blanks.
        // Without the cast, the bytes of a letter such as "é" could count as negative and be lost
        // along with them.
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
                css_string(font.family), face.weight, face.style, face.file);
    return out;
}

// A lone quotation mark is both the first and the last character, and the check of the size keeps
// it from passing for a pair.
bool is_quoted(std::string_view name) { return name.size() > 1 && (name.front() == '\'' || name.front() == '"') && name.back() == name.front(); }

// Words that need no quotation marks, such as "sans-serif" and "Gill Sans".
bool is_plain_name(std::string_view name)
{
    // Setting the bit 0x20 turns a capital into its small letter, so one alphabet serves for both.
    auto const is_letter = [](char byte) { return std::string_view("abcdefghijklmnopqrstuvwxyz").contains(static_cast<char>(byte | 0x20)); };
    char before = ' ';
    for (char byte : name) {
        // A digit or an underscore may stand within a word but not begin one. As before starts out
        // as a blank, this holds for the first word, too: "Sans2" is plain, while "Sans 2" needs
        // quotation marks.
        if (!is_letter(byte) && byte != '-' && byte != ' ' && (before == ' ' || !std::string_view("0123456789_").contains(byte)))
            return false;
        before = byte;
    }
    return !name.empty();
}

// A design may come from anybody. Written anew, each of its families is a name and nothing else, whatever CSS stood there.
void append_families(std::vector<std::string>& families, std::string_view stack)
{
    char quote = 0;
    // The loop takes one step beyond the last character, because no comma follows the last family
    // and it would be lost otherwise.
    for (std::size_t begin = 0, at = 0; at <= stack.size(); ++at) {
        // A comma within quotation marks belongs to the name. If a mark is never closed, all that
        // follows it stays in the same name, which css_string then quotes.
        if (at < stack.size() && (quote || stack[at] != ',')) {
            if (quote ? stack[at] == quote : stack[at] == '\'' || stack[at] == '"')
                quote = quote ? 0 : stack[at];
            continue;
        }
        auto const name = trim(stack.substr(begin, at - begin));
        begin = at + 1;
        // The old quotation marks come off before css_string adds its own: 'Gill Sans', serif
        // becomes "Gill Sans" and serif. The blank pieces between two commas are passed over.
        if (is_quoted(name))
            families.push_back(css_string(name.substr(1, name.size() - 2)));
        else if (!name.empty())
            families.push_back(is_plain_name(name) ? std::string(name) : css_string(name));
    }
}

std::string font_stack(Design const& design, std::span<EbookFont const> fonts, std::string_view role)
{
    std::vector<std::string> families;
    // Each font with this role goes to the very front, so these fonts precede the families of the
    // design, and the last of them leads.
    for (auto const& font : fonts)
        if (std::ranges::count(font.roles, role) > 0)
            families.insert(families.begin(), css_string(font.family));
    for (auto const& stack : typst_gen::font_families(design, role, "stack"))
        append_families(families, stack);
    return join(families, ", ");
}

std::string case_declaration(Design const& design, std::string_view key)
{
    // Small caps and capitals need different properties, so the mark stands for a whole
    // declaration. Other values leave it empty.
    auto const letter_case = theme::text(design, key);
    if (letter_case == "smallcaps")
        return "font-variant: small-caps;";
    return letter_case == "uppercase" ? "text-transform: uppercase;" : "";
}

std::string title_weight(Design const& design)
{
    auto const weight = theme::text(design, "chapter.title_weight");
    if (weight == "bold")
        return "700";
    return weight == "medium" ? "600" : "normal";
}

// The design means the text's em; a margin counts in the ornament's own.
std::string break_margin(Design const& design)
{
    auto const space = theme::length(design, "scene_break.space"), size = theme::length(design, "scene_break.size");
    // A space of 1.5em around an ornament of 1.2em becomes a margin of 1.25em. If either is a
    // length on paper there is no such ratio, and a size of zero can't divide, so the space stays
    // as it is written.
    auto const are_in_ems = !space.is_on_paper() && !size.is_on_paper() && size.number > 0;
    return are_in_ems ? css_number(space.number / size.number) + "em" : std::string(theme::text(design, "scene_break.space"));
}

using Rgb = std::array<std::uint8_t, 3>;

// What can't be read as a hex colour becomes black. In the ebook it then counts as nearly black
// and follows the colour of the page's text.
Rgb colour_of(Design const& design, std::string_view name) { return theme::parse_hex_colour(theme::colour(design, name)).value_or(Rgb {}); } // inks are for paper

// Less bright than #767676, which can be read on a white page and on a black one.
bool is_dark(Rgb const& colour)
{
    // The power of 2.2 approximates the light that a screen makes of a channel, and the weights
    // below add up to 1, so white gives 1. #757575 comes to about 0.180 and is dark; #767676 comes
    // to about 0.184 and isn't.
    auto const light = [&](std::size_t channel) { return std::pow(colour[channel] / 255.0, 2.2); };
    return 0.2126 * light(0) + 0.7152 * light(1) + 0.0722 * light(2) < 0.182;
}

// A reading system gives the text a colour that suits the page. What is black or grey in the design follows it.
std::vector<Mark> ebook_colours(Design const& design)
{
    auto const is_nearly_black = [&](std::string_view name) { return std::ranges::max(colour_of(design, name)) <= 0x33; };
    auto const on_any_page = [&](std::string_view name) { return is_nearly_black(name) ? "currentColor" : colour_on_any_page(design, name); };
    // Channels that lie at most 16 apart count as grey. #5a5a60, with a spread of 6, turns into a
    // fainter form of the text's colour, while #5a3a20, with 58, stays a colour.
    auto const [darkest, brightest] = std::ranges::minmax(colour_of(design, "muted"));
    auto const is_grey = brightest - darkest <= 0x10;
    auto const states_text = is_dark(colour_of(design, "text")) && !is_nearly_black("text"); // a light one was meant for a dark page
    return {
        { "{text_colour}", states_text ? "color: " + theme::colour(design, "text") + ";" : "" },
        { "{colors.text}", "inherit" },
        { "{muted}", is_grey ? "opacity: 0.8;" : "color: " + on_any_page("muted") + ";" },
        { "{colors.accent}", on_any_page("accent") },
        { "{colors.rule}", on_any_page("rule") },
        { "{colors.link}", on_any_page("link") },
    };
}

std::vector<Mark> marks_of(Design const& design, std::span<EbookFont const> fonts, std::string_view language)
{
    // A capital's height as a share of its size. Over 3 lines with a leading of 1.5, the raised
    // letter has to span two steps between lines and one capital: (2 * 1.5 + 0.7) / 0.7 makes
    // 5.29. The dropped letter gets 3 * 1.5 * 0.8, which is 3.6.
    constexpr double capital_height = 0.7;
    auto const leading = theme::number(design, "type.leading");
    auto const insists = !theme::flag(design, "epub.respect_reader_fonts");
    std::vector<Mark> marks {
        { "{name}", replace_all(design_name(design), "*/", "* /") },
        { "{font_faces}", font_faces(fonts) },
        { "{body_stack}", font_stack(design, fonts, "body") },
        { "{display_stack}", font_stack(design, fonts, "display") },
        { "{mono_stack}", font_stack(design, fonts, "mono") },
        { "{insist}", insists ? " !important" : "" },
        { "{own_faces}", insists ? "p, li, th, td, figcaption { font-family: inherit !important; } /* where readers put theirs */\n" : "" },
        { "{leading}", shortest_decimal(leading) },
        { "{justification}", theme::flag(design, "epub.justify") ? "justify" : "left" },
        { "{hyphenation}", theme::flag(design, "epub.hyphenate") ? "auto" : "manual" },
        { "{number_case}", case_declaration(design, "chapter.number_case") },
        { "{title_case}", case_declaration(design, "chapter.title_case") },
        { "{part_case}", case_declaration(design, "part.title_case") },
        { "{title_weight}", title_weight(design) },
        { "{drop_size}", css_number(theme::number(design, "chapter.drop_lines") * leading * 0.8) },
        { "{raised_size}", css_number(((theme::number(design, "chapter.drop_lines") - 1) * leading + capital_height) / capital_height) },
        { "{break_margin}", break_margin(design) },
        { "{text_colour}", "color: " + theme::colour(design, "text") + ";" },
        { "{muted}", "color: " + theme::colour(design, "muted") + ";" },
        { "{quote_italic}", theme::flag(design, "quote.italic") ? "font-style: italic;" : "" },
    };
    for (auto const key : settings_as_written)
        marks.push_back({ "{" + std::string(key) + "}", std::string(theme::text(design, key)) });
    // The value of these depends on the language as well, so they can't join the list above, whose
    // values are copied unchanged.
    for (auto const key : sides)
        marks.push_back({ "{" + std::string(key) + "}", std::string(typst_gen::side_in(language, theme::text(design, key))) });
    return marks;
}

}

std::string theme_css(Design const& design, std::span<EbookFont const> fonts, std::string_view language, Output output)
{
    auto marks = output == Output::Ebook ? ebook_colours(design) : std::vector<Mark> {}; // the first of a name counts
    std::ranges::move(marks_of(design, fonts, language), std::back_inserter(marks));
    // This comes after the marks are filled, so that it reaches the design's values, too. The
    // blank ends the CSS escape: without it, "<a" would become "\3ca", which is another character.
    auto sheet = replace_all(replace_marks(carried_file("ebook/style.css").value(), marks), "<", "\\3c ");
    // What is appended stands later in the sheet, so its rules win over earlier ones of the same
    // specificity.
    if (output == Output::Ebook)
        sheet += carried_file("ebook/reading_systems.css").value();
    if (is_right_to_left(language))
        sheet += carried_file("ebook/right_to_left.css").value();
    return sheet;
}

std::string colour_on_any_page(Design const& design, std::string_view name)
{
    auto colour = colour_of(design, name);
    // A channel at 255 stays there, as one more would wrap it round to 0. Black takes 118 passes
    // and ends as #767676. White isn't dark, so the loop ends for every colour.
    while (is_dark(colour))
        for (auto& channel : colour)
            channel += channel < 255;
    // The channels are packed as 0xRRGGBB, so the last six hex digits are the colour.
    return "#" + hex_16((colour[0] * 256u + colour[1]) * 256u + colour[2]).substr(10);
}

std::string_view design_name(Design const& design) { return theme::text(design, "name"); }

}
