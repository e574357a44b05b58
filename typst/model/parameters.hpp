// The parameters of each element, a row for each: its name in the source, where it goes, and how it is given. All that
// elements.cpp does with elements follows these tables.
#pragma once

#include "typst/model/content.hpp"
#include "typst/model/settings.hpp"

#include <string_view>
#include <tuple>

namespace folvane::typst::parameter_tables {

using namespace element;

// How a parameter is given. Those with a name come in any order, all others count by their place; an optional one may be
// left out. A set rule takes no body.
enum class Given {
    // The default of Row, so a row that doesn't say how it is given goes by name, and its place in
    // the table has no bearing on a call.
    Named,
    // These take placed arguments in the order of the table, so moving such a row changes what a
    // source means.
    Required,
    // Before a body, as in align, place, rotate and enum.item, an optional row lets the count of
    // placed arguments vary: `align(center)[…]` has two, `align[…]` has one, and that one is the
    // body. So a row's place in the table isn't always the argument's place in the call.
    Optional,
    // This value makes a row the body, not the row's name: the child of `styled` has it, while the
    // rows called "body" in link, block, box and rect are optional instead.
    Body,
    // Takes the placed arguments that are left, so no placed row can follow it. Each table that
    // has it ends with it, and none of those has a body as well.
    Rest,
    Never
}; // only code of ours sets it

// Ties a name in the source to a pointer to member, so that one table can reach that member in any
// object of the class. The pointer's type differs from row to row and is deduced from the braces.
template <typename Member> struct Row {
    // It may differ from the member's name: "dest" is Link::target, "lang" is TextCall::language,
    // and "number-type" has a hyphen that no member could have. Renaming a member leaves sources
    // as they are; renaming a row doesn't.
    std::string_view name;
    Member member;
    Given given = Given::Named;
};

// The rows have different types, so they sit in a tuple and can't be walked with a plain loop;
// that takes std::apply or a fold. An element without parameters has an empty tuple.
template <typename... Rows> struct Parameters {
    // Neither is a unique key: "text" names two tables, and "a step of a curve" is the noun of
    // four. Both are views, and point at literals here, which live as long as the program.
    std::string_view name, noun;
    std::tuple<Rows...> rows;
    // Needed for the braces below: the pack is deduced from rows passed one by one, which a bare
    // tuple member wouldn't allow.
    constexpr Parameters(std::string_view name, std::string_view noun, Rows... rows)
        : name(name)
        , noun(noun)
        , rows(rows...)
    {
    }
};

// Functions that make settings rather than elements: `text(size: …)[…]`, and `set page(…)`.
struct TextCall : TextSettings {
    Content body = {};
};
// Adds no members; as a type of its own it gives the table something to be filed under other than
// the settings.
struct PageCall : PageSettings { };
struct DocumentCall : DocumentSettings { };

// In `Row { "body", &Emph::body, body }` the first is the source's name, the second the member and
// the third this constant. Without the third the body would become a named parameter.
constexpr Given required = Given::Required, optional = Given::Optional, body = Given::Body, rest = Given::Rest, never = Given::Never;

// A type without a table gets nullptr. Each specialization has a type of its own, so code can ask
// at compile time whether T has a table. A specialization must be declared before the first use of
// parameters<T>, which is a reason to keep them all beside this template.
template <typename T> constexpr auto parameters = nullptr;

// Required, not rest: the children come as one value, unlike those of list or stack, where each is
// an argument.
template <> constexpr auto parameters<Sequence> = Parameters { "sequence", "a sequence", Row { "children", &Sequence::children, required } };
template <> constexpr auto parameters<Styled> = Parameters { "styled", "styled content", Row { "child", &Styled::child, body }, Row { "styles", &Styled::change, required } };
// Shares its name with the table of TextCall. This one holds the text itself, that one settings
// and a body.
template <> constexpr auto parameters<TextRun> = Parameters { "text", "the text", Row { "text", &TextRun::text, required } };
// The settings are inherited, so `&TextCall::font` is a pointer into a base class, while
// `&TextCall::body` points into TextCall. Both work on a TextCall object, but code that deduces
// the class from a row finds TextCall only in the last.
template <> constexpr auto parameters<TextCall> = Parameters {
    "text",
    "the text",
    Row { "font", &TextCall::font },
    Row { "size", &TextCall::size },
    Row { "weight", &TextCall::weight },
    Row { "style", &TextCall::style },
    Row { "fill", &TextCall::fill },
    Row { "tracking", &TextCall::tracking },
    Row { "top-edge", &TextCall::top_edge },
    Row { "bottom-edge", &TextCall::bottom_edge },
    Row { "lang", &TextCall::language },
    Row { "hyphenate", &TextCall::hyphenate },
    Row { "number-type", &TextCall::number_type },
    Row { "number-width", &TextCall::number_width },
    Row { "costs", &TextCall::costs },
    Row { "capitals", &TextCall::capitals, never },
    Row { "body", &TextCall::body, body },
};
template <> constexpr auto parameters<Space> = Parameters { "space", "a space" };
template <> constexpr auto parameters<LineBreak> = Parameters { "linebreak", "a line break", Row { "justify", &LineBreak::justify } };
template <> constexpr auto parameters<ParagraphBreak> = Parameters { "parbreak", "a paragraph break" };
// The member is called is_double because double is a keyword in C++; the name in the source has no
// such limit.
template <> constexpr auto parameters<SmartQuote> = Parameters { "smartquote", "quotation marks", Row { "double", &SmartQuote::is_double }, Row { "enabled", &SmartQuote::enabled } };

template <> constexpr auto parameters<Emph> = Parameters { "emph", "emphasis", Row { "body", &Emph::body, body } };
template <> constexpr auto parameters<Strong> = Parameters { "strong", "strong text", Row { "body", &Strong::body, body } };
template <> constexpr auto parameters<Underline> = Parameters { "underline", "underlined text", Row { "body", &Underline::body, body } };
template <> constexpr auto parameters<Strike> = Parameters { "strike", "struck text", Row { "body", &Strike::body, body } };
template <> constexpr auto parameters<Super> = Parameters { "super", "raised text", Row { "body", &Super::body, body } };
template <> constexpr auto parameters<Sub> = Parameters { "sub", "lowered text", Row { "body", &Sub::body, body } };
template <> constexpr auto parameters<SmallCaps> = Parameters { "smallcaps", "small capitals", Row { "body", &SmallCaps::body, body } };
template <> constexpr auto parameters<Raw> = Parameters { "raw", "code", Row { "text", &Raw::text, required }, Row { "block", &Raw::block } };

// The target comes first and the body may be missing, so a link can stand with its target alone.
template <> constexpr auto parameters<Link> = Parameters { "link", "a link", Row { "dest", &Link::target, required }, Row { "body", &Link::body, optional } };
template <> constexpr auto parameters<Footnote> = Parameters { "footnote", "a note", Row { "body", &Footnote::body, body } };
// The number goes by name here, but by place in enum.item.
template <> constexpr auto parameters<FootnoteEntry> = Parameters { "footnote.entry", "a note", Row { "number", &FootnoteEntry::number }, Row { "body", &FootnoteEntry::body, body } };
template <> constexpr auto parameters<Metadata> = Parameters { "metadata", "metadata", Row { "value", &Metadata::value, required } };
template <> constexpr auto parameters<StateUpdate> = Parameters { "state.update", "a state", Row { "state", &StateUpdate::state }, Row { "value", &StateUpdate::value } };
template <> constexpr auto parameters<CounterUpdate> = Parameters { "counter.update", "a counter", Row { "counter", &CounterUpdate::counter }, Row { "value", &CounterUpdate::value } };
template <> constexpr auto parameters<Context> = Parameters { "context", "context", Row { "code", &Context::code, required } };
template <> constexpr auto parameters<Layout> = Parameters { "layout", "layout", Row { "func", &Layout::code, required } };

// The same rows suit `par(…)[…]` and `set par(…)`, as a set rule merely lacks the body. The body
// is the only placed row, so the settings may come in any order.
template <> constexpr auto parameters<Par> = Parameters {
    "par",
    "a paragraph",
    Row { "justify", &Par::justify },
    Row { "leading", &Par::leading },
    Row { "spacing", &Par::spacing },
    Row { "first-line-indent", &Par::first_line_indent },
    Row { "hanging-indent", &Par::hanging_indent },
    Row { "sticky", &Par::sticky },
    Row { "body", &Par::body, body },
};
// The first placed argument is the letter and the second the body, wherever lines, gap and
// overhang stand in the call.
template <> constexpr auto parameters<Initial> = Parameters {
    "initial",
    "an initial",
    Row { "lines", &Initial::lines },
    Row { "gap", &Initial::gap },
    Row { "overhang", &Initial::overhang },
    Row { "letter", &Initial::letter, required },
    Row { "body", &Initial::body, body },
};
template <> constexpr auto parameters<VerticalSpace> = Parameters { "v", "vertical space", Row { "amount", &VerticalSpace::amount, required } };
template <> constexpr auto parameters<HorizontalSpace> = Parameters { "h", "horizontal space", Row { "amount", &HorizontalSpace::amount, required } };
template <> constexpr auto parameters<PageBreak> = Parameters { "pagebreak", "a page break", Row { "weak", &PageBreak::weak }, Row { "to", &PageBreak::to } };
// There is no row for a body, and all the rows go by name, as a set rule needs.
template <> constexpr auto parameters<PageCall> = Parameters {
    "page",
    "the page",
    Row { "width", &PageCall::width },
    Row { "height", &PageCall::height },
    Row { "margin", &PageCall::margin },
    Row { "binding", &PageCall::binding },
    Row { "fill", &PageCall::fill },
    Row { "header", &PageCall::header },
    Row { "footer", &PageCall::footer },
    Row { "numbering", &PageCall::numbering },
    Row { "grid", &PageCall::grid },
    Row { "last-lines", &PageCall::last_lines },
    Row { "level-notes", &PageCall::level_notes },
};
template <> constexpr auto parameters<DocumentCall> = Parameters { "document", "the document", Row { "title", &DocumentCall::title }, Row { "author", &DocumentCall::author } };

template <> constexpr auto parameters<Block> = Parameters {
    "block",
    "a block",
    Row { "width", &Block::width },
    Row { "height", &Block::height },
    Row { "above", &Block::above },
    Row { "below", &Block::below },
    Row { "spacing", &Block::spacing },
    Row { "inset", &Block::inset },
    Row { "fill", &Block::fill },
    Row { "stroke", &Block::stroke },
    Row { "breakable", &Block::breakable },
    Row { "sticky", &Block::sticky },
    Row { "whole-lines", &Block::whole_lines },
    Row { "body", &Block::body, optional },
};
template <> constexpr auto parameters<Box> = Parameters {
    "box",
    "a box",
    Row { "width", &Box::width },
    Row { "height", &Box::height },
    Row { "body", &Box::body, optional },
};
template <> constexpr auto parameters<Align> = Parameters { "align", "an alignment", Row { "alignment", &Align::alignment, optional }, Row { "body", &Align::body, body } };
template <> constexpr auto parameters<Pad> = Parameters {
    "pad",
    "padding",
    Row { "left", &Pad::left },
    Row { "top", &Pad::top },
    Row { "right", &Pad::right },
    Row { "bottom", &Pad::bottom },
    Row { "x", &Pad::x },
    Row { "y", &Pad::y },
    Row { "body", &Pad::body, body },
};
template <> constexpr auto parameters<Stack> = Parameters {
    "stack",
    "a stack",
    Row { "dir", &Stack::direction },
    Row { "spacing", &Stack::spacing },
    Row { "children", &Stack::children, rest },
};
template <> constexpr auto parameters<Grid> = Parameters {
    "grid",
    "a grid",
    Row { "columns", &Grid::columns },
    Row { "rows", &Grid::rows },
    Row { "column-gutter", &Grid::column_gutter },
    Row { "row-gutter", &Grid::row_gutter },
    Row { "children", &Grid::children, rest },
};
// Though "alignment" is the third row, it takes the first placed argument, for the rows above it
// go by name.
template <> constexpr auto parameters<Place> = Parameters {
    "place",
    "placed content",
    Row { "dx", &Place::dx },
    Row { "dy", &Place::dy },
    Row { "alignment", &Place::alignment, optional },
    Row { "body", &Place::body, body },
};
template <> constexpr auto parameters<Move> = Parameters {
    "move",
    "moved content",
    Row { "dx", &Move::dx },
    Row { "dy", &Move::dy },
    Row { "body", &Move::body, body },
};
template <> constexpr auto parameters<Rotate> = Parameters {
    "rotate",
    "rotated content",
    Row { "reflow", &Rotate::reflow },
    Row { "angle", &Rotate::angle, optional },
    Row { "body", &Rotate::body, body },
};

template <> constexpr auto parameters<element::Line> = Parameters { "line", "a line", Row { "length", &element::Line::length }, Row { "stroke", &element::Line::stroke } };
template <> constexpr auto parameters<Polygon> = Parameters {
    "polygon",
    "a polygon",
    Row { "fill", &Polygon::fill },
    Row { "stroke", &Polygon::stroke },
    Row { "vertices", &Polygon::points, rest },
};
template <> constexpr auto parameters<Circle> = Parameters {
    "circle",
    "a circle",
    Row { "radius", &Circle::radius },
    Row { "fill", &Circle::fill },
    Row { "stroke", &Circle::stroke },
};
template <> constexpr auto parameters<element::Rect> = Parameters {
    "rect",
    "a rectangle",
    Row { "width", &element::Rect::width },
    Row { "height", &element::Rect::height },
    Row { "fill", &element::Rect::fill },
    Row { "stroke", &element::Rect::stroke },
    Row { "body", &element::Rect::body, optional },
};
template <> constexpr auto parameters<CurveMove> = Parameters { "curve.move", "a step of a curve", Row { "start", &CurveMove::start, required } };
template <> constexpr auto parameters<CurveLine> = Parameters { "curve.line", "a step of a curve", Row { "end", &CurveLine::end, required } };
// The three go by place in this order, so exchanging two rows would change the shape of existing
// curves.
template <> constexpr auto parameters<CurveCubic> = Parameters {
    "curve.cubic",
    "a step of a curve",
    Row { "control-start", &CurveCubic::control_start, required },
    Row { "control-end", &CurveCubic::control_end, required },
    Row { "end", &CurveCubic::end, required },
};
template <> constexpr auto parameters<CurveClose> = Parameters { "curve.close", "a step of a curve" };
template <> constexpr auto parameters<element::Curve> = Parameters {
    "curve",
    "a curve",
    Row { "fill", &element::Curve::fill },
    Row { "stroke", &element::Curve::stroke },
    Row { "components", &element::Curve::steps, rest },
};
template <> constexpr auto parameters<element::Image> = Parameters {
    "image",
    "a picture",
    Row { "source", &element::Image::path, required },
    Row { "width", &element::Image::width },
    Row { "height", &element::Image::height },
    Row { "fit", &element::Image::fit },
};

template <> constexpr auto parameters<ListItem> = Parameters { "list.item", "a list item", Row { "body", &ListItem::body, body } };
template <> constexpr auto parameters<List> = Parameters { "list", "a list", Row { "children", &List::items, rest } };
template <> constexpr auto parameters<EnumItem> = Parameters { "enum.item", "a numbered item", Row { "number", &EnumItem::number, optional }, Row { "body", &EnumItem::body, body } };
// "start" has to go by name, since a placed argument would be taken for one of the items.
template <> constexpr auto parameters<Enum> = Parameters { "enum", "a numbered list", Row { "start", &Enum::start }, Row { "children", &Enum::items, rest } };
template <> constexpr auto parameters<TableCell> = Parameters { "table.cell", "a cell", Row { "body", &TableCell::body, body } };
template <> constexpr auto parameters<TableHeader> = Parameters { "table.header", "the head of a table", Row { "children", &TableHeader::cells, rest } };
template <> constexpr auto parameters<TableLine> = Parameters { "table.hline", "a line of a table", Row { "stroke", &TableLine::stroke }, Row { "y", &TableLine::y } };
template <> constexpr auto parameters<element::Table> = Parameters {
    "table",
    "a table",
    Row { "columns", &element::Table::columns },
    Row { "align", &element::Table::align },
    Row { "stroke", &element::Table::stroke },
    Row { "inset", &element::Table::inset },
    Row { "children", &element::Table::children, rest },
};
// The caption goes by name, which leaves the body as the only placed argument.
template <> constexpr auto parameters<Figure> = Parameters {
    "figure",
    "a figure",
    Row { "caption", &Figure::caption },
    Row { "kind", &Figure::kind },
    Row { "supplement", &Figure::supplement },
    Row { "body", &Figure::body, body },
};
template <> constexpr auto parameters<FigureCaption> = Parameters { "figure.caption", "a caption", Row { "body", &FigureCaption::body, body } };
template <> constexpr auto parameters<End> = Parameters { "end", "an end" };

}
