// Laid-out documents built by hand, with all that the engine doesn't make: gradients, tiles, tags.
#pragma once

#include "base/drawing.hpp"
#include "tests/pdf_builder/shaped_line.hpp"
#include "typst/structure.hpp"

#include <functional>

namespace folvane::pdf_export {

// In each of the three colours one channel stands far above the other two, which keeps them apart
// when a rendered page is read back.
constexpr typst::Color red { typst::ColorSpace::Rgb, { 0.86, 0.08, 0.12 } };
constexpr typst::Color green { typst::ColorSpace::Rgb, { 0.08, 0.63, 0.16 } };
constexpr typst::Color blue { typst::ColorSpace::Rgb, { 0.08, 0.24, 0.86 } };

// Takes the value over and makes it const, so that several items can point to it without copies.
template <typename Value> std::shared_ptr<Value const> shared(Value value) { return std::make_shared<Value const>(std::move(value)); }

// The place belongs to the item and the size to the shape. A negative side makes the box run to
// the left or upwards from `at`.
inline typst::Item box(Point at, Size size, typst::Paint fill) { return { at, typst::ShapeItem { .shape = typst::Rect { size }, .fill = fill } }; }

inline typst::ImageItem picture_of(std::string bytes, Size size, typst::Span span = {})
{
    auto const file = shared(std::move(bytes));
    // Decided by the very first bytes, so an SVG must open with its `<svg` tag to count as a
    // drawing. Other pictures get a null pointer and aren't decoded here, which lets a test hand a
    // broken photo to the export.
    auto const is_drawing = file->starts_with("<svg") || file->starts_with("%PDF");
    return { shared(typst::Image { file, is_drawing ? drawing::read(file).value() : nullptr }), size, span };
}

// Keeps two views of the same file together: one to shape with, one for the items of the document.
// `font` is made from `typeface`, so it has to be declared after it.
struct Face {
    pdf_builder::Typeface typeface;
    std::shared_ptr<typst::Font const> font = typst::read_font(typeface.file, 0);

    typst::TextItem set(std::string words, double size, typst::Paint fill = {}) const
    {
        typst::TextItem text { words, font, size, std::move(fill) };
        // Shapes the same string that the item holds, as `begin` and `end` of a glyph are
        // positions in it. Advances and offsets stay in ems, and the size is kept beside them.
        for (auto const& glyph : typeface.shape(words).glyphs)
            text.glyphs.push_back({ glyph.id, glyph.begin, glyph.end, glyph.x_advance, glyph.x_offset, glyph.y_offset });
        return text;
    }
};

inline Face const& jost() // has TrueType outlines
{
    static Face const face { pdf_builder::Typeface::carried("jost/Jost-Regular.ttf") };
    return face;
}

// Writes a document from top to bottom. The span of each element and each run is its running number.
class Manuscript {
public:
    using Body = std::function<void()>;
    static constexpr Size paper { 300, 400 };
    static constexpr double margin = 30, leading = 16;

    // Of what was counted last: after the third element or run it is { 3, 4 }. Asked before
    // anything was counted, it gives { 0, 1 }, which belongs to nothing.
    typst::Span last_span() const { return { count_, count_ + 1 }; }
    Point pen() const { return pen_; }
    // Leaves the pen where it is; moving on is up to the caller.
    void add(decltype(typst::Item::kind) item) { items_.push_back({ pen_, std::move(item) }); }
    void add(decltype(typst::Item::kind) item, Point offset) { items_.push_back({ { pen_.x + offset.x, pen_.y + offset.y }, std::move(item) }); }

    typst::Location begin(typst::structure::Kind kind)
    {
        // Counts first, so that the location and the span in the next line carry the same number.
        typst::Location const location { 1, ++count_ };
        add(typst::TagItem { location, shared(typst::Element { std::move(kind), last_span() }) });
        return location;
    }

    // A tag item without an element closes the one with this location.
    void end(typst::Location location) { add(typst::TagItem { location }); }

    // What the body adds lies between the two tags and counts on from there: in a first heading
    // the element is 1 and its words are 2.
    typst::Location element(typst::structure::Kind kind, Body const& body)
    {
        auto const location = begin(std::move(kind));
        body();
        end(location);
        return location;
    }

    typst::Location element(typst::structure::Kind kind, std::string text)
    {
        return element(std::move(kind), [&] { words(text); });
    }

    typst::Location line(typst::structure::Kind kind, auto const& body)
    {
        auto const location = element(std::move(kind), body);
        new_line();
        return location;
    }

    typst::Location heading(std::uint64_t level, std::string title, std::string label = {})
    {
        // The title is used twice, for the element and for the words on the page, so it can't be
        // moved.
        return line(typst::structure::Heading { .level = level, .title = title, .label = std::move(label) }, title);
    }

    void words(std::string text, std::string language = {}, Face const& face = jost())
    {
        auto run = face.set(std::move(text), 11);
        ++count_;
        run.span = last_span();
        run.language = std::move(language);
        add(run);
        // The run was added at its start. The pen now goes to its end, so a further run follows on
        // the same line: an advance of 0.5 at size 11 moves it by 5.5.
        for (auto const& glyph : run.glyphs)
            pen_.x += glyph.x_advance * run.size;
    }

    void link(decltype(typst::LinkItem::target) target, std::string text)
    {
        element(typst::structure::Link { text }, [&] {
            auto const start = pen_.x;
            words(text);
            // The words have already moved the pen, so the area goes back by their width. It
            // starts 10 above the baseline and, being 12 high, ends 2 below it.
            add(typst::LinkItem { target, { pen_.x - start, 12 } }, { start - pen_.x, -10 });
        });
    }

    // Puts what the body adds into a frame of its own. The items of the page are set aside
    // meanwhile and restored afterwards, so the body must not start a new page. The pen is not
    // reset: the items keep their places on the page, since the group sits at its corner.
    void frame_for(typst::LogicalParent parent, Body const& body)
    {
        auto around = std::exchange(items_, {});
        body();
        auto const frame = shared(typst::Frame { paper, std::exchange(items_, std::move(around)) });
        items_.push_back({ {}, typst::Group { .frame = frame, .logical_parent = parent } });
    }

    void move_to(double x) { pen_.x = margin + x; }
    void new_line(double lines = 1) { pen_ = { margin, pen_.y + lines * leading }; }

    void new_page()
    {
        // The number is worked out before the page is added, so the first page is 1.
        pages_.push_back({ .frame = shared(typst::Frame { paper, std::exchange(items_, {}) }), .numbering = "1", .number = pages_.size() + 1 });
        pen_ = { margin, margin };
    }

    typst::Document finish()
    {
        using namespace std::chrono;
        // Closes the page in progress. A `new_page` right before `finish` would therefore leave an
        // empty page at the end. The pages are moved out, so call this once.
        new_page();
        return { std::move(pages_), { .title = "A sample", .language = "en", .date = sys_days(2026y / March / 1) } };
    }

private:
    std::vector<typst::Page> pages_;
    std::vector<typst::Item> items_;
    Point pen_ = { margin, margin };
    std::uint32_t count_ = 0;
};

}
