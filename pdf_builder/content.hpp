// Writes one content stream: the operators of a page, of a group or of a mask. Each drawing stands for itself. It saves
// the state, sets what it needs, paints and brings the state back, so nothing leaks into the next one.
#pragma once

#include "pdf_builder/geom.hpp"
#include "pdf_builder/graphics/gradient.hpp"
#include "pdf_builder/graphics/graphics_state.hpp"
#include "pdf_builder/graphics/paint.hpp"
#include "pdf_builder/graphics/xobject.hpp"
#include "pdf_builder/object.hpp"
#include "pdf_builder/resource.hpp"
#include "pdf_builder/stream.hpp"

#include <concepts>
#include <cstddef>
#include <functional>
#include <optional>
#include <span>
#include <string>
#include <string_view>

namespace folvane::pdf_builder::text {
struct GlyphRun;
}

namespace folvane::pdf_builder::interchange::tagging {
struct ContentTag;
}

namespace folvane::pdf_builder::content {

// The bytes of a content stream: operands, then the operator, then a line feed.
class Operators {
public:
    template <typename... Operands> void write(std::string_view name, Operands const&... operands)
    {
        (append(operands), ...);
        bytes_ += name;
        bytes_ += '\n';
    }

    void append(double number);
    void append(std::integral auto number) { append(static_cast<double>(number)); }
    void append(Point point) { append(point.x), append(point.y); }
    void append(Transform const& transform);
    void append(std::vector<float> const& numbers);
    void append(object::Value const& value); // an array, a name or a dictionary

    void write_path(geom::Path const& path);

    std::string& bytes() { return bytes_; }
    object::Limits& limits() { return limits_; }

private:
    std::string bytes_;
    object::Limits limits_;
};

struct ColorOperators;
struct ReadyPaint;

enum class Bounds { // of all that is drawn
    NotAsked, // on a page that has a box of its own
    OfThePath, // on a page that has none: enough for a plain colour
    OfTheStroke
};

class ContentBuilder {
public:
    ContentBuilder(serialize::SerializeContext& context, Transform const& root, Bounds asked_bounds);

    using Fill = std::optional<graphics::paint::Fill>;
    using Stroke = std::optional<graphics::paint::Stroke>;

    void draw_path(geom::Path const& path, Fill const& fill, Stroke const& stroke);
    void draw_glyph_run(text::GlyphRun const& run, Fill const& fill, Stroke const& stroke);
    void draw_xobject(graphics::xobject::XObject xobject, graphics::graphics_state::ExtGState const& parameters);
    void draw_opacified(stream::Stream content, float opacity);
    // Under the current transform. The object gets its number when the state is written.
    void draw_registered(geom::Rect const& bounds, std::function<object::Ref()> const& registered);

    void start_clip(geom::Path const& path, graphics::paint::FillRule rule);
    void end_clip();

    void start_marked_content(interchange::tagging::ContentTag const& tag, std::optional<int> mcid); // one at a time
    void end_marked_content();
    bool active_marked_content() const { return active_marked_content_; }

    graphics::graphics_state::GraphicsStates& states() { return states_; }
    void note_soft_mask() { uses_soft_mask_ = true; }

    stream::Stream finish();

private:
    void save();
    void restore();
    void save_state(); // with a copy of the top graphics state
    void restore_state();
    void write_state();
    void expand_bounds(geom::Rect const& rect);

    struct Painted { // what is left of a fill and a stroke: some paints paint nothing
        bool fill, stroke;
    };
    // One painting operation; `shape` writes what is painted, and the operator.
    void paint(geom::Rect const& bounds, graphics::color::Use use, Fill const& fill, Stroke const& stroke, std::function<void(Painted)> const& shape);
    void add_text(text::GlyphRun const& run, std::size_t begin); // whose glyphs are in the text from there on
    void draw_outlines(text::GlyphRun const& run, Fill const& fill, Stroke const& stroke);
    void set_paint(ReadyPaint const& paint, graphics::color::Use use, ColorOperators const& operators);
    void set_color(graphics::color::Color const& color, graphics::color::Use use, ColorOperators const& operators);
    void write_color(graphics::color::Color const& color, graphics::color::Use use, ColorOperators const& operators);
    void set_gradient_soft_mask(graphics::gradient::GradientProperties const& properties, geom::Rect const& bounds);
    void set_line_properties(graphics::paint::Stroke const& stroke);
    Transform whole_transform() const { return geom::combined(states_.top().transform, root_); }

    serialize::SerializeContext& context_;
    Transform root_;
    Bounds asked_bounds_;
    Operators operators_;
    text::ReadyText text_;
    resource::ResourceDictionaryBuilder resources_;
    graphics::graphics_state::GraphicsStates states_;
    std::optional<geom::Rect> bounds_; // of everything drawn, before the root transform
    struct {
        graphics::color::Color color;
        graphics::color::Use use = {};
        ColorOperators const* operators = nullptr;
        std::string bytes;
    } last_color_; // line after line has the same
    std::size_t depth_ = 0;
    bool nests_too_deep_ = false, uses_soft_mask_ = false, active_marked_content_ = false;
};

}
