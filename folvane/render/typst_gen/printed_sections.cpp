#include "folvane/render/typst_gen/printed_sections.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

SectionList printed_sections(TypstContext const& context, Extent extent)
{
    auto const whole_book = extent == Extent::Book || context.piece.empty();
    SectionList printed;
    for (auto const& section : context.book.sections) {
        if (section.in_print && (whole_book || context.piece.contains(section.id)))
            printed.push_back(&section);
    }
    std::ranges::stable_partition(printed, [](auto const* section) { return ir::is_front_matter_kind(section->kind); });
    return printed;
}

bool is_part(ir::Section const& section) { return section.kind == "part" || section.kind == "book"; }

bool prints_its_blocks(ir::Section const& section)
{
    constexpr std::string_view generated[] = { "toc", "halftitle", "titlepage", "copyright" };
    return std::ranges::find(generated, section.kind) == std::end(generated);
}

}
