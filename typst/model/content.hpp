// The elements that text and functions of the source turn into. To lay content out, walk it (styles.hpp): the walk takes
// sequences and settings apart and hands over one element after the other, with the styles in force there.
//
// An element is a plain struct. What may be left out is an optional and stays empty; then the defaults named here hold, or
// what a set rule says. Relative lengths wait for the size of their container, em parts for the text size.
#pragma once

#include "typst/model/settings.hpp"
#include "typst/model/value.hpp"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

namespace folvane::typst {

namespace element {

// Text and what stands between
struct Sequence {
    std::vector<Content> children = {};
};
struct Styled { // a set or show rule and what it holds for; text(size: …) gives the same
    std::shared_ptr<Change const> change = {};
    Content child = {};
};
struct TextRun { // never empty
    Text text = {};
};
struct Space { };
struct LineBreak {
    bool justify = false;
};
struct ParagraphBreak { };
struct SmartQuote { // no source writes one: quotation marks are characters
    bool is_double = true, enabled = true;
};

// Inline elements that change the style of their body: inner_styles() in styles.hpp says how
struct Emph {
    Content body = {};
};
struct Strong {
    Content body = {};
};
struct Underline {
    Content body = {};
};
struct Strike {
    Content body = {};
};
struct Super {
    Content body = {};
};
struct Sub {
    Content body = {};
};
struct SmallCaps {
    Content body = {};
};
struct Raw { // code; lines are kept in a block
    Text text = {};
    bool block = false;
};

// Links, notes, marks and what is counted
struct Link {
    std::variant<Text, Label, Location> target = {}; // a text is an address
    Content body = {};
};
struct Footnote {
    Content body = {};
};
struct FootnoteEntry { // the note at the foot of its page; layout makes it
    std::int64_t number = 0;
    Content body = {};
};
struct Metadata { // invisible
    Value value = {};
};
struct StateUpdate {
    State state = {};
    Value value = {};
};
struct CounterUpdate {
    Counter counter = {};
    std::optional<std::int64_t> value = {}; // none: one step further
};

// Code that waits for its place
struct Context { // call it without arguments: display() of the value stands here
    Function code = {};
};
struct Layout { // a block of its own; call it with the size of the container (size_value)
    Function code = {};
};

// Paragraphs, spaces, pages
struct Par : ParagraphSettings { // par(…)[…], and what show rules for paragraphs get
    Content body = {};
};
struct Initial { // a paragraph whose first lines stand beside a large letter
    std::int64_t lines = 2;
    Length gap = {}; // between the letter and these lines
    Length overhang = {}; // how far it reaches into the margin
    Content letter = {};
    Content body = {};
};
struct VerticalSpace {
    std::variant<Relative, Fraction> amount = {};
};
struct HorizontalSpace {
    std::variant<Relative, Fraction> amount = {};
};
enum class Parity {
    Even,
    Odd
};
struct PageBreak {
    bool weak = false;
    std::optional<Parity> to = {};
};

// Containers
struct Block : BlockSettings {
    Content body = {};
};
struct Box {
    std::optional<Relative> width = {}, height = {};
    Content body = {};
};
struct Align {
    Alignment alignment = {};
    Content body = {};
};
struct Pad : Sides<Relative> {
    std::optional<Relative> x = {}, y = {}; // already stand in the sides
    Content body = {};
};
struct Stack {
    Direction direction = Direction::TopToBottom;
    std::optional<Relative> spacing = {};
    std::vector<Content> children = {};
};
using Track = std::variant<Auto, Relative, Fraction>; // the size of a column or row
struct Grid { // tracks that aren't given are one column, and as many rows as it takes
    std::vector<Track> columns = {}, rows = {};
    Relative column_gutter = {}, row_gutter = {};
    std::vector<Content> children = {};
};
struct Place {
    Alignment alignment = { Horizontal::Start, {} }; // without a vertical part it stands at the flow's height
    Relative dx = {}, dy = {};
    Content body = {};
};
struct Move {
    Relative dx = {}, dy = {};
    Content body = {};
};
struct Rotate { // clockwise, about the centre
    Angle angle = {};
    bool reflow = false;
    Content body = {};
};

// Shapes and pictures
using ShapeStroke = std::optional<std::optional<StrokeSetting>>; // empty: 1 pt of black, or none for a filled shape; the inner one is empty for none
struct Position {
    Relative x = {}, y = {};
    bool operator==(Position const&) const = default;
};
struct Line {
    Relative length = { 0, { 30, 0 } };
    std::optional<StrokeSetting> stroke = {};
};
struct Polygon {
    std::optional<Color> fill = {};
    ShapeStroke stroke = {};
    std::vector<Position> points = {};
};
struct Circle {
    std::optional<Length> radius = {};
    std::optional<Color> fill = {};
    ShapeStroke stroke = {};
};
struct Rect {
    std::optional<Relative> width = {}, height = {};
    std::optional<Color> fill = {};
    ShapeStroke stroke = {};
    Content body = {};
};
struct CurveMove {
    Position start = {};
};
struct CurveLine {
    Position end = {};
};
struct CurveCubic {
    Position control_start = {}, control_end = {}, end = {};
};
struct CurveClose { };
struct Curve {
    std::optional<Color> fill = {};
    ShapeStroke stroke = {};
    std::vector<Content> steps = {}; // of the four kinds above
};
enum class Fit {
    Cover,
    Contain,
    Stretch
};
struct Image {
    Text path = {}; // "/figs/map.png"
    std::optional<Relative> width = {}, height = {};
    Fit fit = Fit::Cover;
};

// Lists, tables, figures
struct ListItem {
    Content body = {};
};
struct List {
    std::vector<Content> items = {}; // their bodies
};
struct EnumItem {
    std::optional<std::int64_t> number = {};
    Content body = {};
};
struct Enum {
    std::int64_t start = 1;
    std::vector<Content> items = {}; // their bodies
};
struct TableCell {
    Content body = {};
};
struct TableHeader { // a page on which the table goes on begins with it too
    std::vector<Content> cells = {};
};
struct TableLine { // table.hline
    std::optional<StrokeSetting> stroke = {};
    std::optional<std::int64_t> y = {}; // the row it lies above; else the one that follows it
};
struct Table {
    std::vector<Track> columns = {};
    std::vector<Alignment> align = {}; // of each column; one holds for all
    ShapeStroke stroke = {}; // round each cell
    Sides<Relative> inset = {}; // 5pt where nothing is given
    std::vector<Content> children = {}; // TableCell, TableHeader and TableLine
};
enum class FigureKind {
    Image,
    Table
};
struct Figure { // each kind is counted by itself
    FigureKind kind = FigureKind::Image;
    std::optional<Content> supplement = {}; // what it is called, in place of "Figure" or "Table"
    std::optional<Content> caption = {};
    Content body = {};
};
struct FigureCaption { // the whole line under a figure, "Figure 1: " included; layout makes it
    Content body = {};
};

// Ends what a link, a raised number or the like has begun: layout may put one behind a body that it walks into.
struct End { };

}

using AnyElement = BoxedVariant<40, element::Sequence, element::Styled, element::TextRun, element::Space, element::LineBreak, element::ParagraphBreak,
    element::SmartQuote, element::Emph, element::Strong, element::Underline, element::Strike, element::Super, element::Sub, element::SmallCaps, element::Raw,
    element::Link, element::Footnote, element::FootnoteEntry, element::Metadata, element::StateUpdate, element::CounterUpdate, element::Context,
    element::Layout, element::Par, element::Initial, element::VerticalSpace, element::HorizontalSpace, element::PageBreak, element::Block, element::Box, element::Align,
    element::Pad, element::Stack, element::Grid, element::Place, element::Move, element::Rotate, element::Line, element::Polygon, element::Circle,
    element::Rect, element::CurveMove, element::CurveLine, element::CurveCubic, element::CurveClose, element::Curve, element::Image, element::ListItem, element::List, element::EnumItem, element::Enum,
    element::TableCell, element::TableHeader, element::TableLine, element::Table, element::Figure, element::FigureCaption, element::End>;

struct Node {
    AnyElement element = {}; // element.visit(Match { … }) tells all of them apart
    Span span = {}; // where it was written; no part of the hash, except for pictures
    Label label = {}; // an empty name: none
    Location location = {}; // of elements that a query or a show rule hands to code; else zero
    std::uint32_t shown = 0; // the number of the last show rule that had its turn with this element
    std::uint32_t depth = 1; // how many nodes lie one in another below it; the evaluator keeps it under deepest_content
    std::uint64_t hash = 0; // of element, label and all below them

    template <typename T> T const* as() const { return element.as<T>(); } // null when it is another element
    bool empty() const { return as<element::Sequence>() && as<element::Sequence>()->children.empty(); }
};

constexpr std::uint32_t deepest_content = 1000; // a recursion through content has to get along with a stack of 2 MiB

Content make_content(AnyElement element, Span span = {});
Content make_text(Text text, Span span = {}); // nothing for an empty text
Content make_sequence(std::vector<Content> children); // one child is itself; a sequence that comes first goes on, so that text which grows stays flat
Content with_label(Content const& content, Label label);
Content with_location(Content const& content, Location location); // so that code may ask for `it.location()`

// The short form that tests compare: text("One ") + emph(text("two")).
std::string printed(Content const& content);

// (width: …, height: …), as the functions of `layout` and `measure` know it.
Value size_value(Size size);

}
