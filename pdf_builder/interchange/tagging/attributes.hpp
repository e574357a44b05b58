// What is said about an element of the tag tree beside its kind: its language, its text for those who can't see it, its
// place in a table, its looks.
#pragma once

#include "pdf_builder/configure.hpp"
#include "pdf_builder/geom.hpp"
#include "pdf_builder/graphics/color.hpp"

#include <array>
#include <cstdint>
#include <optional>
#include <string>
#include <type_traits>
#include <variant>
#include <vector>

namespace folvane::pdf_builder::interchange::tagging {

struct TagId { // by which one element names another
    std::string bytes;
    // The tree writer keys a std::map by this order, which compares the bytes, and writes its tree
    // of ids in it.
    auto operator<=>(TagId const&) const = default;
};

// The numbers of this enum and of those down to TextDecorationType are indexes into the lists of
// names in the attribute writer: a new enumerator needs its name at the same place there.
enum class ListNumbering : std::uint8_t {
    None,
    Disc,
    Circle,
    Square,
    Decimal,
    LowerRoman,
    UpperRoman,
    LowerAlpha,
    UpperAlpha
};
enum class TableHeaderScope : std::uint8_t {
    Row,
    Column,
    Both
};
enum class Placement : std::uint8_t {
    Block,
    Inline,
    Before,
    Start,
    End
};
enum class WritingMode : std::uint8_t {
    LrTb,
    RlTb,
    TbRl
};
enum class LineStyle : std::uint8_t {
    None,
    Hidden,
    Solid,
    Dashed,
    Dotted,
    Double,
    Groove,
    Ridge,
    Inset,
    Outset
};
enum class TextAlign : std::uint8_t {
    Start,
    Center,
    End,
    Justify
};
enum class BlockAlign : std::uint8_t {
    Before,
    Middle,
    After,
    Justify
};
enum class InlineAlign : std::uint8_t {
    Start,
    Center,
    End
};
enum class NamedLineHeight : std::uint8_t {
    Normal,
    Auto
};
enum class TextDecorationType : std::uint8_t {
    None,
    Underline,
    Overline,
    LineThrough
};
// The number itself goes into the file as degrees, save for Auto, which becomes a name. 270 is why
// a byte won't do.
enum class GlyphOrientationVertical : std::int16_t {
    Auto = -1, // the others are degrees, clockwise
    Upright = 0,
    Right = 90,
    Left = -90,
    HalfRight = 180,
    HalfLeft = -180,
    ThreeQuartersRight = 270
};

using graphics::color::Rgb;
template <typename Value> using Sides = std::array<Value, 4>; // before, after, start, end
using LineHeight = std::variant<NamedLineHeight, float>;
using ColumnLengths = std::variant<float, std::vector<float>>; // for all, or for each

// The page is needed to write the box, since its height turns distances from the top into
// distances from the bottom. An index beyond the last page ends in an InternalFault then.
struct BBox {
    std::size_t page_index = 0;
    geom::Rect rect = {}; // from the top left corner of that page
};

using AttributeValue = std::variant<std::string, std::uint32_t, float, TagId, std::vector<TagId>, Rgb, BBox, Sides<Rgb>, Sides<LineStyle>,
    Sides<float>, ListNumbering, TableHeaderScope, Placement, WritingMode, TextAlign, BlockAlign, InlineAlign, LineHeight,
    TextDecorationType, GlyphOrientationVertical, ColumnLengths>;

// Decides in which dictionary an attribute lands. List, Table and Layout each get one of their own
// under A, marked with the owner's name, if there is something to put in it.
enum class Owner : std::uint8_t {
    Element, // it stands in the element's own dictionary
    List,
    Table,
    Layout
};

// A list knows an attribute by the address of its key, not by name or number, so a copy of a key
// would match nothing there.
struct AttributeKey {
    // Sets the place in the list and so in the file. Two keys must not share one, or their order
    // would hang on which was set first.
    int order;
    Owner owner;
    char const* name;
    configure::PdfVersion since = configure::PdfVersion::Pdf14; // older files go without it
};
// Binds the type of the value to the key at compile time. A list stores only a pointer to the
// AttributeKey inside.
template <typename Value> struct Key {
    AttributeKey key;
};

namespace attribute {

using enum Owner;
using enum configure::PdfVersion;

// These are inline so that the whole program shares one object, and so one address, for each key.
// The leading numbers run from 0 without a gap, so a key put in between moves those that follow.
inline constexpr Key<TagId> id { 0, Element, "ID" };
inline constexpr Key<std::string> lang { 1, Element, "Lang" };
inline constexpr Key<std::string> alt_text { 2, Element, "Alt" };
inline constexpr Key<std::string> expansion { 3, Element, "E", Pdf15 };
inline constexpr Key<std::string> actual_text { 4, Element, "ActualText" };
inline constexpr Key<std::string> title { 5, Element, "T" };
// The empty name doesn't reach the file, as add_owned passes this key over.
inline constexpr Key<std::uint32_t> heading_level { 6, Element, "" }; // part of the role: "H2"
inline constexpr Key<ListNumbering> list_numbering { 7, List, "ListNumbering" };
inline constexpr Key<std::string> summary { 8, Table, "Summary", Pdf17 };
inline constexpr Key<TableHeaderScope> scope { 9, Table, "Scope", Pdf15 };
inline constexpr Key<std::vector<TagId>> headers { 10, Table, "Headers", Pdf15 };
inline constexpr Key<std::uint32_t> row_span { 11, Table, "RowSpan" };
inline constexpr Key<std::uint32_t> col_span { 12, Table, "ColSpan" };
inline constexpr Key<Placement> placement { 13, Layout, "Placement" };
inline constexpr Key<WritingMode> writing_mode { 14, Layout, "WritingMode" };
inline constexpr Key<BBox> bbox { 15, Layout, "BBox" };
inline constexpr Key<float> width { 16, Layout, "Width" };
inline constexpr Key<float> height { 17, Layout, "Height" };
inline constexpr Key<Rgb> background_color { 18, Layout, "BackgroundColor", Pdf15 };
inline constexpr Key<Sides<Rgb>> border_color { 19, Layout, "BorderColor", Pdf15 };
inline constexpr Key<Sides<LineStyle>> border_style { 20, Layout, "BorderStyle", Pdf15 };
inline constexpr Key<Sides<float>> border_thickness { 21, Layout, "BorderThickness", Pdf15 };
inline constexpr Key<Sides<float>> padding { 22, Layout, "Padding", Pdf15 };
inline constexpr Key<Rgb> color { 23, Layout, "Color", Pdf15 };
inline constexpr Key<float> space_before { 24, Layout, "SpaceBefore" };
inline constexpr Key<float> space_after { 25, Layout, "SpaceAfter" };
inline constexpr Key<float> start_indent { 26, Layout, "StartIndent" };
inline constexpr Key<float> end_indent { 27, Layout, "EndIndent" };
inline constexpr Key<float> text_indent { 28, Layout, "TextIndent" };
inline constexpr Key<TextAlign> text_align { 29, Layout, "TextAlign" };
inline constexpr Key<BlockAlign> block_align { 30, Layout, "BlockAlign" };
inline constexpr Key<InlineAlign> inline_align { 31, Layout, "InlineAlign" };
inline constexpr Key<Sides<LineStyle>> t_border_style { 32, Layout, "TBorderStyle", Pdf15 };
inline constexpr Key<Sides<float>> t_padding { 33, Layout, "TPadding", Pdf15 };
inline constexpr Key<float> baseline_shift { 34, Layout, "BaselineShift" };
inline constexpr Key<LineHeight> line_height { 35, Layout, "LineHeight" };
inline constexpr Key<Rgb> text_decoration_color { 36, Layout, "TextDecorationColor", Pdf15 };
inline constexpr Key<float> text_decoration_thickness { 37, Layout, "TextDecorationThickness", Pdf15 };
inline constexpr Key<TextDecorationType> text_decoration_type { 38, Layout, "TextDecorationType", Pdf15 };
inline constexpr Key<GlyphOrientationVertical> glyph_orientation_vertical { 39, Layout, "GlyphOrientationVertical", Pdf15 };
inline constexpr Key<std::uint32_t> column_count { 40, Layout, "ColumnCount", Pdf16 };
inline constexpr Key<ColumnLengths> column_gap { 41, Layout, "ColumnGap", Pdf16 };
inline constexpr Key<ColumnLengths> column_widths { 42, Layout, "ColumnWidths", Pdf16 };

}

struct Attribute {
    // Not owned: it points into one of the constants above, which live as long as the program.
    AttributeKey const* key;
    AttributeValue value;
};

// At most one for each key, in the order of the keys.
class AttributeList {
public:
    // std::type_identity_t keeps the value out of deduction, so the key alone sets the type and
    // the value converts to it: an int 2 for row_span becomes a std::uint32_t.
    template <typename Value> void insert(Key<Value> const& key, std::type_identity_t<Value> value)
    {
        // Names the alternative outright, since a float for line_height must be stored as a
        // LineHeight that holds a float, not as the plain float, where get would not find it.
        insert({ &key.key, AttributeValue(std::in_place_type<Value>, std::move(value)) });
    }
    template <typename Value> void set(Key<Value> const& key, std::type_identity_t<std::optional<Value>> const& value) // none removes it
    {
        value ? insert(key, *value) : remove(key.key);
    }
    // Null when the attribute isn't set, as std::get_if hands a null pointer on. The pointer holds
    // until the list next changes.
    template <typename Value> Value const* get(Key<Value> const& key) const { return std::get_if<Value>(find(key.key)); }

    std::vector<Attribute> const& all() const { return attributes_; }

private:
    void insert(Attribute attribute);
    void remove(AttributeKey const& key);
    AttributeValue const* find(AttributeKey const& key) const;

    std::vector<Attribute> attributes_;
};

Rgb attribute_rgb(float red, float green, float blue); // each from 0 to 1

}
