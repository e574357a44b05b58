#include "folvane/render/typst_gen/inlines.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/render/note_marks.hpp"
#include "folvane/render/typst_gen/blocks.hpp"
#include "folvane/render/typst_gen/letter_case.hpp"
#include "folvane/render/typst_gen/notes.hpp"
#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

bool target_in_document(TypstContext const& context, std::string const& id)
{
    if (context.piece.empty())
        return true;
    auto const section = context.reference_sections.find(id);
    return section != context.reference_sections.end() && context.piece.contains(section->second);
}

static void emit_link(TypstContext const& context, ir::Link const& link, std::string& out)
{
    auto words_or = [&](std::string_view shown) {
        return [&, shown](std::string& out) { link.c.empty() ? append_string(out, shown) : emit_inlines(context, link.c, out); };
    };
    if (link.href.starts_with('#')) {
        auto const id = link.href.substr(1);
        auto const reference = context.reference_texts.find(id);
        if (reference != context.reference_texts.end()) {
            auto const words = words_or(reference->second);
            if (target_in_document(context, id))
                return fill(out, "link({})[#({})]", label_code(id), words);
            return fill(out, "[#({})]", words);
        }
    }
    if (!ir::link_allowed(link.href))
        return fill(out, "[#({})]", words_or(link.href));
    fill(out, "link({})[#({})]", typst_string(link.href), words_or(link.href));
}

constexpr std::string_view comma_between_marks = R"(super(","))";

static void emit_note(TypstContext const& context, ir::Note const& note, std::string& out)
{
    if (notes_at_end(context.design))
        return fill(out, "vn-endnote[{}]", markup_of(context, note.blocks));
    auto const is_paragraph = [](ir::Block const& block) { return std::holds_alternative<ir::Para>(block.kind); };
    if (context.grid_leading <= 0 || std::ranges::all_of(note.blocks, is_paragraph))
        return fill(out, "footnote[{}]", markup_of(context, note.blocks));
    // The lines at the foot of a page are closer than those of its grid, and so are the spaces between them.
    auto foot = context;
    foot.grid_leading = 0;
    fill(out, "footnote[{}]", markup_of(foot, note.blocks));
}

// Code has no styles inside it. Its notes follow behind, or they would be lost.
static void emit_mono(TypstContext const& context, ir::Mono const& mono, std::string& out)
{
    fill(out, "raw({})", typst_string(ir::plain_text(mono.c)));
    Notes notes;
    notes_in_inlines(mono.c, notes);
    for (auto const* note : notes) {
        out += note == notes.front() ? " + " : filled(" + {} + ", comma_between_marks);
        emit_note(context, *note, out);
    }
}

static void emit_inline(TypstContext const& context, ir::Inline const& run, std::string& out)
{
    auto styled = [&](std::string_view function, ir::Inlines const& inlines) { fill(out, "{}({})", function, code_of(context, inlines)); };
    auto emit = Match {
        [&](ir::Str const& text) { fill(out, "text({})", [&](std::string& out) { append_string(out, text.v); }); },
        [&](ir::Break const&) { out += "linebreak()"; },
        [&](ir::Emph const& emph) { styled("emph", emph.c); },
        [&](ir::Strong const& strong) { styled("strong", strong.c); },
        [&](ir::SmallCaps const& small_caps) { out += cased_text(context, "body", "smallcaps", filled("{}", code_of(context, small_caps.c))); },
        [&](ir::Underline const& underline) { styled("underline", underline.c); },
        [&](ir::Strike const& strike) { styled("strike", strike.c); },
        [&](ir::Sup const& sup) { styled("super", sup.c); },
        [&](ir::Sub const& sub) { styled("sub", sub.c); },
        [&](ir::Mono const& mono) { emit_mono(context, mono, out); },
        [&](ir::Link const& link) { emit_link(context, link, out); },
        [&](ir::InlineImage const& image) {
            if (auto const path = picture_path(context, image.src))
                fill(out, "box(image({}, height: 1em))", typst_string(*path));
        },
        [&](ir::Note const& note) { emit_note(context, note, out); },
    };
    std::visit(emit, run.kind);
}

void emit_inlines(TypstContext const& context, ir::Inlines const& inlines, std::string& out)
{
    auto const begin = out.size();
    Pieces joined(out, " + ");
    for (std::size_t at = 0; at < inlines.size(); ++at) {
        if (at > 0 && note_marks_meet(inlines[at - 1], inlines[at]))
            joined.add(comma_between_marks);
        joined.add([&](std::string& out) { emit_inline(context, inlines[at], out); });
    }
    if (out.size() == begin)
        out += R"(text(""))";
}

}
