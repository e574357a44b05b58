#include "folvane/render/typst_gen/opening_words.hpp"

#include "base/number.hpp"
#include "base/unicode.hpp"
#include "folvane/lead_ins.hpp"
#include "folvane/opener.hpp"
#include "folvane/picture_rows.hpp"
#include "folvane/render/typst_gen/blocks.hpp"
#include "folvane/render/typst_gen/inlines.hpp"
#include "folvane/render/typst_gen/letter_case.hpp"
#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/render/typst_gen/source.hpp"
#include "folvane/typed_poems.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::render::typst_gen {

using lead_ins::LeadIn;
using lead_ins::Part;

namespace {

// What a design says about first paragraphs, looked up once for a section.
struct Openings {
    explicit Openings(Design const& design)
        : style(theme::text(design, "chapter.opener"))
        , lead_words(theme::count(design, "chapter.lead_words"))
        , indent(design_code(theme::text(design, "type.indent")))
        , indent_after_break(theme::flag(design, "scene_break.indent_after"))
    {
        if (theme::text(design, "scene_break.after") == "smallcaps")
            lead_words_after_break = std::max<std::uint64_t>(theme::count(design, "scene_break.after_words"), 1);
    }

    std::string_view style;
    std::uint64_t lead_words;
    std::string indent;
    bool indent_after_break;
    std::uint64_t lead_words_after_break = 0;
};

// What follows the first paragraph: text that can stand beside its capital, or something that can't.
enum class Below {
    Text,
    Apart,
};

// What a paragraph follows, as far as it matters to its first line.
enum class Before {
    Opening,
    SceneBreak,
    Name,
    Other,
};

}

// What stands first, then the lead words in their case, then the rest. Each of them may be missing.
static void emit_words(TypstContext const& context, std::string_view first, ir::Inlines const& lead, ir::Inlines const& rest,
    std::string_view lead_case, std::string& out)
{
    Pieces joined(out, " + ");
    joined.add(first);
    if (!lead.empty())
        joined.add(cased_text(context, "body", lead_case, filled("{}", code_of(context, lead))));
    if (!rest.empty())
        joined.add(code_of(context, rest));
}

static void emit_opening(TypstContext const& context, opener::Opening const& opening, std::string_view style, Below below, std::string& out)
{
    auto const lead_case = theme::text(context.design, "chapter.lead_case");
    auto words_after = [&](std::string first) {
        return [&, first](std::string& out) { emit_words(context, first, opening.lead, opening.rest, lead_case, out); };
    };
    auto const capital = typst_string(opening.capital);
    auto const stands_alone = opening.lead.empty() && opening.rest.empty();
    if (opening.capital.empty()) {
        fill(out, "#par(first-line-indent: 0pt)[#({})]", words_after(stands_alone ? "none" : ""));
    } else if (style == "drop" && context.drop_capitals) {
        constexpr std::uint64_t most_drop_lines = 100; // more than any page has; each one is laid out to measure the capital
        constexpr std::uint64_t longest_line = 100; // in letters
        auto const lines = std::min(theme::count(context.design, "chapter.drop_lines"), most_drop_lines);
        auto const words = words_after(filled("text({})", capital));
        auto const length = character_count(ir::plain_text(opening.lead)) + character_count(ir::plain_text(opening.rest));
        if (below == Below::Apart && !stands_alone && length < lines * longest_line)
            fill(out, "#vn-short-cap({}, lines => dropcap(height: lines, gap: 5pt, fill: accent, font: display-font)[#({})])[#({})]", lines, words, words);
        else
            fill(out, "#vn-cap[#dropcap(height: {}, gap: 5pt, fill: accent, font: display-font)[#({})]]", lines, words);
    } else if (style == "raised") {
        // A raised capital adds no height to its line. Alone it would leave none, and the chapter would run beside the grid.
        auto const lines = std::round(theme::number(context.design, "chapter.drop_lines") * 100) / 100;
        auto const strut = stands_alone ? " + text(\"\u00a0\")" : "";
        fill(out, "#par(first-line-indent: 0pt)[#({})]", words_after(filled("vn-raise({}, {}){}", shortest_decimal(lines), capital, strut)));
    } else {
        fill(out, "#par(first-line-indent: 0pt)[#({})]", words_after(filled("text({})", capital)));
    }
}

static void emit_indented(TypstContext const& context, ir::Para const& paragraph, std::string_view indent, std::string& out)
{
    fill(out, "#par(first-line-indent: (amount: {}, all: true))[#({})]", indent, code_of(context, paragraph.c));
}

static void emit_after_scene_break(TypstContext const& context, ir::Para const& paragraph, Openings const& design, std::string& out)
{
    auto const words = opener::lead_words(paragraph.c, design.lead_words_after_break);
    if (!words.lead.empty()) {
        fill(out, "#par(first-line-indent: 0pt)[#({})]",
            [&](std::string& out) { emit_words(context, "", words.lead, words.rest, "smallcaps", out); });
    } else if (design.indent_after_break) {
        emit_indented(context, paragraph, design.indent, out);
    } else {
        fill(out, "#par(first-line-indent: 0pt)[#({})]", code_of(context, paragraph.c));
    }
}

static Below stands_below(lead_ins::LeadIns const& leading, ir::Block const& block)
{
    auto const* paragraph = std::get_if<ir::Para>(&block.kind);
    return paragraph && leading.of(block) == LeadIn::None && picture_rows::rows_of(paragraph->c).empty() ? Below::Text : Below::Apart;
}

void section_blocks(TypstContext const& context, ir::Blocks const& typed, std::string& out)
{
    Openings const design(context.design);
    auto const with_poems = typed_poems::with_verse(typed);
    auto const& blocks = with_poems ? *with_poems : typed;
    auto opening = opener::opening(blocks, design.style, design.lead_words);

    lead_ins::LeadIns const leading(blocks);
    auto const parts = lead_ins::parts_of_play(blocks, leading);
    auto part = parts.begin();
    auto before = Before::Other;
    auto follows_prose = false;
    Pieces joined(out, "\n\n");
    for (auto const& block : blocks) {
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        auto const opens = paragraph && opening && paragraph->role == "first";
        auto const lead_in = opens ? LeadIn::None : leading.of(block);
        auto const emit = [&](std::string& out) {
            if (lead_in == LeadIn::Name)
                emit_speaker(context, *paragraph, follows_prose && before != Before::Name, out);
            else if (*part == Part::Verse)
                emit_speech(context, std::get<ir::Verse>(block.kind), out);
            else if (opens)
                emit_opening(context, *opening, design.style, &block == &blocks.back() ? Below::Text : stands_below(leading, *std::next(&block)), out);
            else if (*part == Part::Direction)
                emit_direction(context, *paragraph, out);
            else if (*part == Part::Prose)
                emit_prose_speech(context, *paragraph, before == Before::Name ? "0pt" : design.indent, out);
            else if (auto const* picture = std::get_if<ir::Image>(&block.kind))
                emit_image(context, *picture, lead_ins::has_typed_caption(blocks, block) ? Stays::WithNext : Stays::Anywhere, out);
            else if (paragraph && !picture_rows::rows_of(paragraph->c).empty())
                emit_block(context, block, out);
            else if (paragraph && before == Before::SceneBreak)
                emit_after_scene_break(context, *paragraph, design, out);
            else if (paragraph && (before == Before::Opening || before == Before::Name))
                emit_indented(context, *paragraph, design.indent, out);
            else
                emit_block(context, block, out);
        };
        auto const leads_on = lead_in == LeadIn::Sentence || (lead_in == LeadIn::None && !opens && lead_ins::is_typed_subheading(blocks, block));
        joined.add([&](std::string& out) { leads_on ? fill(out, "#[\n#set par(sticky: true)\n{}\n]", emit) : emit(out); });
        before = std::holds_alternative<ir::SceneBreak>(block.kind) ? Before::SceneBreak : lead_in == LeadIn::Name ? Before::Name
                                                                                                                   : Before::Other;
        follows_prose = paragraph;
        ++part;
        if (opens) {
            before = Before::Opening;
            opening.reset();
        }
    }
}

}
