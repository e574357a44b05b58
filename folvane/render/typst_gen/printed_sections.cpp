#include "folvane/render/typst_gen/printed_sections.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

bool opens_the_book(ir::Book const& book, ir::Section const& section)
{
    auto const member = std::ranges::find(book.sections, "book", &ir::Section::kind);
    return ir::is_front_matter_kind(section.kind) && std::ranges::any_of(book.sections.begin(), member, [&](ir::Section const& before) { return &before == &section; });
}

SectionList printed_sections(TypstContext const& context, Extent extent)
{
    auto const whole_book = extent == Extent::Book || context.piece.empty();
    SectionList printed;
    for (auto const& section : context.book.sections) {
        if (section.in_print && (whole_book || context.piece.contains(section.id)))
            printed.push_back(&section);
    }
    std::ranges::stable_partition(printed, [&](auto const* section) { return opens_the_book(context.book, *section); });
    return printed;
}

bool is_part(ir::Section const& section) { return section.kind == "part" || section.kind == "book"; }

bool prints_its_blocks(ir::Section const& section)
{
    constexpr std::string_view generated[] = { "toc", "halftitle", "titlepage", "copyright" };
    return (section.kind == "copyright" && section.source) || std::ranges::find(generated, section.kind) == std::end(generated);
}

}
