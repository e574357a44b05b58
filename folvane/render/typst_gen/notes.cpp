#include "folvane/render/typst_gen/notes.hpp"

#include "base/match.hpp"
#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/render/typst_gen/printed_sections.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

bool notes_at_end(Design const& design) { return theme::text(design, "page.notes") == "end"; }

bool has_notes(std::vector<ir::Section> const& sections)
{
    auto found = false;
    for (auto const& section : sections)
        ir::visit_inlines(section.blocks, [&](ir::Inline const& run) { found |= std::holds_alternative<ir::Note>(run.kind); });
    return found;
}

void notes_in_inlines(ir::Inlines const& inlines, Notes& notes)
{
    auto collect = Match {
        [](ir::Str const&) {},
        [](ir::Break const&) {},
        [](ir::InlineImage const&) {},
        [&](ir::Note const& note) { notes.push_back(&note); },
        [&](auto const& styled) { notes_in_inlines(styled.c, notes); },
    };
    for (auto const& run : inlines)
        std::visit(collect, run.kind);
}

// Goes wherever the emitter prints a run of inlines, in the same order. A missed place would leave its notes out at the
// back of a book set in pieces, and give all later ones a wrong number.
static void notes_in_blocks(TypstContext const& context, ir::Blocks const& blocks, Notes& notes)
{
    auto in_run = [&](ir::Inlines const& run) { notes_in_inlines(run, notes); };
    auto in_optional = [&](std::optional<ir::Inlines> const& run) {
        if (run)
            in_run(*run);
    };
    auto in_blocks = [&](ir::Blocks const& inner) { notes_in_blocks(context, inner, notes); };
    auto in_picture = [&](auto const& picture) {
        if (picture_path(context, picture.src))
            in_optional(picture.caption);
    };
    auto collect = Match {
        [&](ir::Para const& paragraph) { in_run(paragraph.c); },
        [&](ir::Heading const& heading) { in_run(heading.c); },
        [](ir::SceneBreak const&) {},
        [&](ir::BlockQuote const& quotation) {
            in_blocks(quotation.blocks);
            in_optional(quotation.attribution);
        },
        [&](ir::Verse const& verse) { std::ranges::for_each(verse.lines, in_run); },
        [&](ir::List const& list) { std::ranges::for_each(list.items, in_blocks); },
        [&](ir::Image const& image) { in_picture(image); },
        [&](ir::Plate const& plate) { in_picture(plate); },
        [](ir::Code const&) {},
        [&](ir::Table const& table) {
            std::ranges::for_each(table.header, in_blocks);
            for (auto const& row : table.rows)
                std::ranges::for_each(row, in_blocks);
            in_optional(table.caption);
        },
        [&](ir::Messages const& messages) { std::ranges::for_each(messages.items, in_run, &ir::Message::c); },
        [&](ir::Written const& written) { in_blocks(written.blocks); },
        [&](ir::Aligned const& aligned) { in_blocks(aligned.blocks); },
        [&](ir::Aside const& aside) {
            in_optional(aside.title);
            in_blocks(aside.blocks);
        },
        [](ir::PageBreak const&) {},
    };
    for (auto const& block : blocks)
        std::visit(collect, block.kind);
}

Notes notes_in_text(TypstContext const& context, SectionList const& sections)
{
    Notes notes;
    for (auto const* section : sections) {
        if (prints_its_blocks(*section))
            notes_in_blocks(context, section->blocks, notes);
    }
    return notes;
}

Notes with_inner_notes(TypstContext const& context, Notes notes)
{
    for (std::size_t next = 0; next < notes.size(); ++next)
        notes_in_blocks(context, notes[next]->blocks, notes);
    return notes;
}

}
