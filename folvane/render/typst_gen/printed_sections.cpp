#include "folvane/render/typst_gen/printed_sections.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

bool opens_the_book(ir::Book const& book, ir::Section const& section)
{
    auto const member = std::ranges::find(book.sections, ir::SectionKind::Book, &ir::Section::kind);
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

bool prints_its_blocks(ir::Section const& section)
{
    using Kind = ir::SectionKind;
    if (section.kind == Kind::Copyright)
        return section.source.has_value();
    return section.kind != Kind::Contents && section.kind != Kind::HalfTitle && section.kind != Kind::TitlePage;
}

}
