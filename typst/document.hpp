// A laid-out book: pages with everything on them at its place. Nothing in it changes once it is made; copies share
// their frames. Measurements, the screen and the PDF all read this.
#pragma once

#include "base/geometry.hpp"
#include "typst/font.hpp"
#include "typst/paint.hpp"
#include "typst/picture_file.hpp"

#include <array>
#include <chrono>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <memory>
#include <optional>
#include <span>
#include <string>
#include <variant>
#include <vector>

namespace folvane::drawing {
class Drawing;
}

namespace folvane::typst {

struct Span { // bytes of the main source; empty for every other place
    std::uint32_t begin = 0, end = 0;
    bool operator==(Span const&) const = default;
};

struct Location { // one element: a hash of the main source, a running number
    std::uint64_t source = 0, number = 0;
    auto operator<=>(Location const&) const = default;
};

struct Line { // this and the next from (0, 0)
    Point to;
};
struct Rect { // a side may be negative
    Size size;
};
struct Segment {
    enum class Kind {
        Move,
        Line,
        Cubic,
        Close
    } kind;
    std::array<Point, 3> points = {};
};
using Curve = std::vector<Segment>;

struct Image { // one object for each file; base's codecs read size, pixels and profile from it
    PictureFile file;
    std::shared_ptr<drawing::Drawing const> drawing = {}; // when it is an SVG or a PDF: base/drawing.hpp, read once
};

enum class MarkKind {
    Element,
    Paragraph,
    NextParagraph, // directly follows another one: space may be opened before it
    OtherText // in a block: it is no paragraph of the page, but one ends before it
};

struct Mark {
    MarkKind kind;
    Location location;
    std::string label = {}, value = {}; // value: of metadata that is text
};

struct LogicalParent { // a frame that is read elsewhere than it stands: a note behind its mark
    Location location = {};
    bool stays_in_place = false; // it belongs to what stands around it, though it is read at its note or float
};

struct Group {
    std::shared_ptr<Frame const> frame;
    Transform transform = {};
    std::optional<Curve> clip = {}; // counts like what is in the frame, before the transform
    bool is_container = false; // paints relative to their parent span it; a page always is one
    std::optional<LogicalParent> logical_parent = {}; // the tags inside such a frame are balanced
};

struct Glyph { // begin and end: bytes of the item's text; the rest in font sizes, y upwards
    std::uint32_t id = 0, begin = 0, end = 0;
    float x_advance = 0, x_offset = 0, y_offset = 0;
};

struct TextItem { // stands at the start of its baseline
    std::string text;
    std::shared_ptr<Font const> font;
    double size = 0;
    Paint fill = {};
    std::vector<Glyph> glyphs = {};
    std::shared_ptr<Stroke const> stroke = {}; // shared, for it is large and rare
    std::string language = {}; // empty: the document's
    Span span = {};
};

struct ShapeItem {
    std::variant<Line, Rect, Curve> shape;
    std::optional<Paint> fill = {};
    FillRule rule = {};
    std::optional<Stroke> stroke = {};
    Span span = {};
};

enum class Scaling {
    Auto,
    Smooth,
    Pixelated
};

struct ImageItem {
    std::shared_ptr<Image const> image;
    Size size;
    Span span = {};
    std::optional<std::string> alt = {};
    Scaling scaling = {};
    std::size_t page_index = 0; // of a PDF, from 0
};

struct LinkItem { // an address or an element; one for each line of a link
    std::variant<std::string, Location> target;
    Size size;
};

struct MarkItem { // where an element begins
    std::shared_ptr<Mark const> mark;
};

struct Element; // typst/structure.hpp

struct TagItem { // the two tags of an element have one location
    Location location;
    std::shared_ptr<Element const> element = {}; // at its start; none at its end
};

struct Item {
    Point at;
    std::variant<Group, TextItem, ShapeItem, ImageItem, LinkItem, MarkItem, TagItem> kind;
};

struct Frame {
    Size size;
    std::vector<Item> items = {}; // later items lie on top
};

struct Page {
    std::shared_ptr<Frame const> frame; // as large as the page
    std::optional<Paint> fill = {};
    std::string numbering = {}; // the pattern ("1", "i", or empty for none) …
    std::uint64_t number = 1; // … and what it counts
};

struct DocumentInfo {
    std::string title = {}, description = {}, language = {}; // "en-GB"
    std::vector<std::string> authors = {}, keywords = {};
    std::optional<std::chrono::sys_seconds> date = {};
};

struct Attachment { // a file that travels inside the PDF
    enum class Relationship {
        Unspecified,
        Source,
        Data,
        Alternative,
        Supplement
    };
    std::string path;
    std::shared_ptr<std::string const> bytes;
    std::optional<std::string> media_type = {}, description = {};
    Relationship relationship = {};
    Span span = {};
};

struct Document { // pages of several compiles join by standing in one list
    std::vector<Page> pages = {};
    DocumentInfo info = {};
    std::vector<Attachment> attachments = {};
};

struct Found {
    std::shared_ptr<Mark const> mark;
    std::size_t page = 1; // pages count from 1
    Point at;
};

std::vector<Found> find_marks(std::span<Page const> pages); // every mark in the order of reading, by one walk through the frames

}
