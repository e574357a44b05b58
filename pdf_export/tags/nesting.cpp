/*
 * Holds what is known about each kind of tag, and checks which kinds may stand directly inside
 * outlines, lists and tables. check_children looks at one element and its direct children only, so
 * it has to be called for each element of a tree. What it finds is added to the diagnostics and
 * doesn't stop the check, so one call can report several mistakes.
 */
#include "pdf_export/tags/nesting.hpp"

#include <algorithm>

namespace folvane::pdf_export::tags {

namespace {

namespace tagging = pdf_builder::interchange::tagging;
using tagging::TagKind;

struct KindOfElement {
    char const* description;
    ElementCategory category;
};
// Indexed by the value of TagKind, so the rows have to stand in the order of that enum. The
// assertion below catches a missing or an extra row, but not two that are swapped.
constexpr KindOfElement kinds[] = {
    { "part (Part)", ElementCategory::Grouping },
    { "article (Art)", ElementCategory::Grouping },
    { "section (Section)", ElementCategory::Grouping },
    { "division (Div)", ElementCategory::Grouping },
    { "block quote (BlockQuote)", ElementCategory::Grouping },
    { "caption (Caption)", ElementCategory::Grouping },
    { "outline (TOC)", ElementCategory::Grouping },
    { "outline entry (TOCI)", ElementCategory::Grouping },
    { "index (Index)", ElementCategory::Grouping },
    { "paragraph (P)", ElementCategory::Block },
    { "heading (Hn)", ElementCategory::Block },
    { "list (L)", ElementCategory::Block },
    { "list item (LI)", ElementCategory::Block },
    { "label (Lbl)", ElementCategory::Block },
    { "list body (LBody)", ElementCategory::Block },
    { "table (Table)", ElementCategory::Block },
    { "table row (TR)", ElementCategory::TablePart },
    { "table header cell (TH)", ElementCategory::TablePart },
    { "table data cell (TD)", ElementCategory::TablePart },
    { "table header (THead)", ElementCategory::TablePart },
    { "table body (TBody)", ElementCategory::TablePart },
    { "table footer (TFoot)", ElementCategory::TablePart },
    { "span (Span)", ElementCategory::Inline },
    { "inline quote (Quote)", ElementCategory::Inline },
    { "note (Note)", ElementCategory::Inline },
    { "reference (Reference)", ElementCategory::Inline },
    { "bibliography entry (BibEntry)", ElementCategory::Inline },
    { "raw text (Code)", ElementCategory::Inline },
    { "link (Link)", ElementCategory::Inline },
    { "annotation (Annot)", ElementCategory::Inline },
    { "figure (Figure)", ElementCategory::Inline },
    { "equation (Formula)", ElementCategory::Inline },
    { "form field (Form)", ElementCategory::Inline },
    { "non structural element (NonStruct)", ElementCategory::Grouping },
    { "date time (Span)", ElementCategory::Inline },
    { "terms (P)", ElementCategory::Grouping },
    { "title (Title)", ElementCategory::Block },
    { "strong (Strong/Span)", ElementCategory::Inline },
    { "emph (Em/Span)", ElementCategory::Inline },
};
static_assert(std::size(kinds) == tagging::tag_kind_count);

std::string description_of(TagKind kind) { return kinds[static_cast<std::size_t>(kind)].description; }

std::vector<TagKind> allowed_in(TagKind parent) // empty: it may hold anything
{
    using enum TagKind;
    // Rows may stand in a table directly or in its header, body or footer, while cells may stand
    // only in a row. A kind that isn't listed here is not checked by check_children at all.
    switch (parent) {
    case TOC:
        return { TOC, TOCI };
    case TOCI:
        return { TOC, P, Lbl, Reference, NonStruct };
    case L:
        return { L, LI, Caption };
    case LI:
        return { Lbl, LBody };
    case Table:
        return { TR, THead, TBody, TFoot, Caption };
    case TR:
        return { TH, TD };
    case THead:
    case TBody:
    case TFoot:
        return { TR };
    default:
        return {};
    }
}

}

ElementCategory category_of(TagKind kind) { return kinds[static_cast<std::size_t>(kind)].category; }

void check_children(tagging::TagGroup const& element, std::string const& validators, Diagnostics& diagnostics)
{
    auto const allowed = allowed_in(element.tag.kind);
    if (allowed.empty())
        return;
    auto const parent = description_of(element.tag.kind);
    // A location of 0 means that there is none; the message then points at the element itself.
    auto const refuse = [&](std::uint64_t location, std::string const& what, char const* advice = "this is probably caused by a show rule") {
        diagnostics.push_back({ source_span(location != 0 ? location : element.tag.location), validators + " error: invalid " + parent + " structure",
            { parent + " may not contain " + what, advice } });
    };

    std::vector<std::uint64_t> captions;
    bool holds_leaves = false;
    for (auto const& node : element.children) {
        auto const* child = std::get_if<tagging::TagGroup>(&node);
        if (!child)
            holds_leaves = true;
        else if (std::ranges::count(allowed, child->tag.kind) == 0)
            refuse(child->tag.location, description_of(child->tag.kind));
        else if (child->tag.kind == TagKind::Caption)
            captions.push_back(child->tag.location);
    }
    if (captions.size() > 1) {
        // Each caption is reported at its own place: locations 7 and 9 give two messages. If one
        // of them has no location, as with 7 and 0, a single message at the element stands for
        // them all.
        if (std::ranges::count(captions, 0U) != 0)
            captions.assign(1, 0);
        for (auto const location : captions)
            refuse(location, "multiple " + description_of(TagKind::Caption) + " tags", "avoid manually calling `figure.caption`");
    }
    // Reported once for the element, however many pieces of marked content it holds, since they
    // have no location to point at.
    if (holds_leaves)
        refuse(0, "marked content directly");
}

}
