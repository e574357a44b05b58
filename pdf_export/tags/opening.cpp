/*
 * Decides which group one element of the document opens and which tag that group starts with.
 * group_for visits the element's kind and lets small builders make the group: plain ones without a
 * tag, artifacts, and tagged ones that become structure elements. An empty result means that the
 * element opens no group. Where the answer depends on the surroundings, as for code lines and grid
 * cells, the kind of the innermost group decides.
 */
#include "pdf_export/tags/opening.hpp"

#include "base/match.hpp"

#include <algorithm>

namespace folvane::pdf_export::tags {

namespace {

namespace attribute = tagging::attribute;
using enum GroupKind;
using tagging::ArtifactType;
using tagging::ListNumbering;
using Opened = std::optional<Group>;

// Without a tag the group makes no element of its own: when the tree is resolved, its nodes go
// into the element around it, unless a later step tags it, as finish_figure may do for a figure.
Opened plain(GroupKind kind) { return Group { kind }; }
Opened tagged(GroupKind kind, TagKind tag) { return Group { .kind = kind, .tag = tagging::Tag { tag } }; }
Opened prebuilt(TagKind tag) { return tagged(PrebuiltTag, tag); }
Opened artifact(ArtifactType type) { return Group { .kind = Artifact, .artifact_type = type }; }

Opened artifact(structure::Artifact::Kind kind)
{
    using enum ArtifactType;
    // Indexed by the value of structure::Artifact::Kind, so the order must follow that enum. A
    // kind added there needs its entry here at the same position, or the lookup gives a wrong type
    // or runs past the end.
    constexpr ArtifactType types[] = { Header, Footer, Watermark, PageNumber, LineNumber, Redaction, Bates, PageArtifact, Pagination, Layout,
        Background, OtherArtifact };
    return artifact(types[static_cast<std::size_t>(kind)]);
}

Opened list(ListNumbering numbering)
{
    auto group = tagged(ListGroup, TagKind::L);
    group->tag->attributes.insert(attribute::list_numbering, numbering);
    return group;
}

Opened placed(GroupKind kind, TagKind tag, std::optional<std::string> const& alt, bool is_block)
{
    auto group = tagged(kind, tag);
    // Once a tag has alt text, the resolver makes no elements for the groups below it, links
    // excepted, and drops the styles of their text.
    group->tag->attributes.set(attribute::alt_text, alt);
    if (is_block)
        group->tag->attributes.insert(attribute::placement, tagging::Placement::Block);
    return group;
}

Opened heading(structure::Heading const& element)
{
    // Clamped before the cast, as a level of 65,536 would otherwise wrap to 0. Level 0 becomes 1,
    // and 70,000 becomes 65,535.
    auto const level = static_cast<std::uint16_t>(std::clamp<std::uint64_t>(element.level, 1, 65'535));
    return Group { .kind = PrebuiltTag, .tag = tagging::Tag::heading(level, element.title) };
}

Opened grid_cell(structure::GridCell const& cell, GroupKind innermost)
{
    // Tested before is_repeated, so even a repeated cell is a mere passthrough when the innermost
    // group is not a grid.
    if (innermost != GridGroup)
        return plain(Passthrough);
    return cell.is_repeated ? artifact(ArtifactType::Pagination) : tagged(GridCellGroup, TagKind::Div);
}

}

std::optional<Group> group_for(typst::Element const& element, GroupKind innermost)
{
    constexpr ListNumbering numberings[] = { ListNumbering::Circle, ListNumbering::Decimal, ListNumbering::None }; // as lists count their kinds
    // std::visit wants the same return type from all lambdas, so those that open nothing return an
    // empty Opened. The tags for tables and their cells do not last: finish_table replaces them
    // once the cells are known. A raw line gets its P only when the innermost group is a code
    // block; elsewhere it opens nothing and its text stays in the group around it.
    auto const open = Match {
        [](structure::Other) { return Opened(); },
        [](structure::Hide) { return artifact(ArtifactType::OtherArtifact); },
        [](structure::Repeat) { return artifact(ArtifactType::Layout); },
        [](structure::Artifact const& it) { return artifact(it.kind); },
        [](structure::Title) { return prebuilt(TagKind::Title); },
        [](structure::Heading const& it) { return heading(it); },
        [](structure::Paragraph) { return tagged(ParagraphGroup, TagKind::P); },
        [](structure::Quote const& it) { return prebuilt(it.is_block ? TagKind::BlockQuote : TagKind::Quote); },
        [](structure::Raw const& it) { return it.is_block ? placed(CodeBlock, TagKind::Code, {}, true) : prebuilt(TagKind::Code); },
        [&](structure::RawLine) { return innermost == CodeBlock ? tagged(CodeLine, TagKind::P) : Opened(); },
        [](structure::Link const&) { return tagged(LinkGroup, TagKind::Link); },
        [](structure::Footnote) { return plain(LogicalParent); },
        [](structure::FootnoteEntry) { return prebuilt(TagKind::Note); },
        [](structure::Place const& it) { return it.floats ? plain(LogicalParent) : Opened(); },
        [&](structure::List const& it) { return list(numberings[static_cast<std::size_t>(it.kind)]); },
        [](structure::ListItemLabel) { return tagged(ListItemLabel, TagKind::Lbl); },
        [](structure::ListItemBody) { return tagged(ListItemBody, TagKind::LBody); },
        [](structure::Term) { return tagged(TermsItemLabel, TagKind::Lbl); },
        [](structure::TermDescription) { return tagged(TermsItemBody, TagKind::LBody); },
        [](structure::Bibliography const& it) { return list(it.is_numbered ? ListNumbering::Decimal : ListNumbering::None); },
        [](structure::BibliographyEntry) { return tagged(BibEntryGroup, TagKind::BibEntry); },
        [](structure::Outline) { return tagged(Outline, TagKind::TOC); },
        [](structure::OutlineEntry const&) { return tagged(OutlineEntry, TagKind::TOCI); },
        [](structure::Label) { return prebuilt(TagKind::Lbl); },
        [](structure::Figure const&) { return plain(FigureBody); },
        [](structure::FigureCaption) { return tagged(FigureCaption, TagKind::Caption); },
        [](structure::Image const& it) { return placed(ImageGroup, TagKind::Figure, it.alt, true); },
        [](structure::Equation const& it) { return placed(EquationGroup, TagKind::Formula, it.alt, it.is_block); },
        [](structure::Table const&) { return tagged(TableGroup, TagKind::Table); },
        [](structure::TableCell const& it) { return it.is_repeated ? artifact(ArtifactType::Pagination) : tagged(TableCellGroup, TagKind::TD); },
        [](structure::Grid const&) { return tagged(GridGroup, TagKind::Div); },
        [&](structure::GridCell const& it) { return grid_cell(it, innermost); },
        [](structure::Strong) { return plain(TextStyle); },
        [](structure::Emph) { return plain(TextStyle); },
        [](structure::Super const&) { return plain(TextStyle); },
        [](structure::Sub const&) { return plain(TextStyle); },
        [](structure::Highlight const&) { return plain(TextStyle); },
        [](structure::Decoration const&) { return plain(TextStyle); },
    };
    auto group = std::visit(open, element.kind);
    // Kept by address and read again much later, for instance for the place of a cell, so the
    // element must outlive its group.
    if (group)
        group->element = &element;
    return group;
}

}
