// Everything that is seen on a page is drawn on a surface. A push lasts until its pop; whatever is set for one drawing
// leaves the next one alone. The fill and the stroke stay set until they are changed.
#pragma once

#include "base/geometry.hpp"
#include "pdf_builder/geom.hpp"
#include "pdf_builder/graphics/paint.hpp"
#include "pdf_builder/graphics/xobject.hpp"
#include "pdf_builder/interchange/tagging/content_tag.hpp"
#include "pdf_builder/stream.hpp"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <span>
#include <string_view>
#include <variant>
#include <vector>

namespace folvane::pdf_builder {
namespace content {
class ContentBuilder;
}
namespace graphics::image {
class Image;
}
namespace interchange::embed {
class SourcePdf;
}
namespace page {
class Page;
}
namespace serialize {
class SerializeContext;
}
namespace text {
class Font;
struct Glyph;
struct GlyphRun;
}
}

namespace folvane::pdf_builder::surface {

class Surface {
public:
    Surface(Surface&&) noexcept;
    ~Surface();

    void push_transform(Transform const& transform);
    void push_clip_path(geom::Path const& path, graphics::paint::FillRule rule);
    void push_opacity(float opacity);
    void push_blend_mode(graphics::paint::BlendMode mode);
    void push_mask(graphics::xobject::Mask mask);
    void push_isolated();
    void pop();

    void set_fill(std::optional<graphics::paint::Fill> fill) { fill_ = std::move(fill); }
    void set_stroke(std::optional<graphics::paint::Stroke> stroke) { stroke_ = std::move(stroke); }

    // Problems that are found meanwhile name this place in the source.
    void set_location(std::uint64_t location);
    void reset_location();

    // With neither a fill nor a stroke these two draw in black.
    void draw_path(geom::Path const& path);
    // The run begins at `start`, on its baseline.
    void draw_glyph_run(Point start, std::span<text::Glyph const> glyphs, text::Font const& font, std::string_view text, float size);

    // These fill the box from (0, 0) to the size, which is positive and finite.
    void draw_image(graphics::image::Image const& image, Size size);
    void draw_pdf_page(interchange::embed::SourcePdf const& source, Size size, std::size_t page_index);

    // What is drawn between these two is one piece to a screen reader. They count only on the pages of a tagged document.
    interchange::tagging::Identifier start_tagged(interchange::tagging::ContentTag const& tag);
    void end_tagged();

    // A drawing apart from the page, for a mask or a tile. Finish it before you go on with this surface.
    Surface stream_builder() { return stand_alone(*context_); }
    static Surface stand_alone(serialize::SerializeContext& context);
    stream::Stream finish() &&;

private:
    friend class page::Page;
    Surface(serialize::SerializeContext& context, std::unique_ptr<content::ContentBuilder> root);

    struct Transformed { };
    struct Clipped { };
    struct Blended { };
    struct Opaque { };
    struct Opacity {
        float opacity;
    };
    struct Masked {
        std::unique_ptr<graphics::xobject::Mask> mask;
    };
    struct Isolated { };
    using PushInstruction = std::variant<Transformed, Clipped, Blended, Opaque, Opacity, Masked, Isolated>;

    content::ContentBuilder& current() { return *builders_.back(); }
    void start_group(PushInstruction instruction);
    stream::Stream finish_group();
    using Fill = std::optional<graphics::paint::Fill>;
    using Stroke = std::optional<graphics::paint::Stroke>;
    void paint(std::function<void(Fill const&, Stroke const&)> const& draw);
    void draw_color_glyphs_apart(text::GlyphRun run); // they take neither a stroke nor a pattern
    bool has_translucent_paint() const;
    graphics::color::Rgb current_text_rgb() const;

    serialize::SerializeContext* context_;
    std::vector<std::unique_ptr<content::ContentBuilder>> builders_; // the surface's own, then one for each open group
    std::vector<PushInstruction> pushes_;
    Fill fill_;
    Stroke stroke_;
    std::optional<interchange::tagging::PageTagIdentifier> next_identifier_; // on a page of a tagged document
};

}
