/*
 * Turns drawing calls into operators on a stack of content builders, the top one being current.
 * Each push leaves an instruction, and pop() undoes the last one according to its kind.
 * Transforms, clips and blend modes only change the state of the current builder. Opacity, masks
 * and isolation start a builder of their own, whose finished stream is drawn into the builder
 * beneath when the group is popped. Fill and stroke are kept on the surface and reach the builder
 * through paint(), which may draw in two passes. finish() insists that nothing is left open.
 */
#include "pdf_builder/surface.hpp"

#include "base/internal_fault.hpp"
#include "base/match.hpp"
#include "pdf_builder/content.hpp"
#include "pdf_builder/graphics/image.hpp"
#include "pdf_builder/interchange/embed.hpp"
#include "pdf_builder/serialize.hpp"
#include "pdf_builder/text/face.hpp"
#include "pdf_builder/text/glyph_run.hpp"

#include <algorithm>
#include <cmath>
#include <limits>

namespace folvane::pdf_builder::surface {

namespace {

using content::Bounds;
using content::ContentBuilder;
using interchange::tagging::Identifier;

// Grey or RGB; the other colours have no such form.
std::optional<graphics::color::Rgb> as_rgb(graphics::paint::Paint const& paint)
{
    using namespace graphics::color;
    using Answer = std::optional<Rgb>;
    auto of_device = Match {
        [](Rgb rgb) -> Answer { return rgb; },
        [](Luma luma) -> Answer { return Rgb { luma.grey, luma.grey, luma.grey }; },
        [](Cmyk) -> Answer { return std::nullopt; },
    };
    auto of_color = Match {
        [&](DeviceColor const& device) { return std::visit(of_device, device); },
        [](SpecialColor const&) -> Answer { return std::nullopt; },
    };
    // A paint that is no plain colour gives nothing, just like CMYK and special colours. Grey 0.5
    // becomes 0.5 in all three components.
    auto const* color = std::get_if<Color>(&paint);
    return color ? std::visit(of_color, *color) : std::nullopt;
}

std::unique_ptr<ContentBuilder> stand_alone_builder(serialize::SerializeContext& context)
{
    // A group starts from the identity: the transform in force beneath applies once its stream is
    // drawn there.
    return std::make_unique<ContentBuilder>(context, geom::identity, Bounds::OfTheStroke);
}

}

Surface::Surface(serialize::SerializeContext& context, std::unique_ptr<ContentBuilder> root)
    : context_(&context)
{
    builders_.push_back(std::move(root));
}

// Defaulted here, where ContentBuilder is a complete type: destroying the pointers in builders_
// needs that.
Surface::Surface(Surface&&) noexcept = default;
Surface::~Surface() = default;

void Surface::push_transform(Transform const& transform)
{
    // The state is saved first, so that pop() brings back the transform from before.
    current().states().push();
    current().states().transform(transform);
    pushes_.emplace_back(Transformed {});
}

void Surface::push_clip_path(geom::Path const& path, graphics::paint::FillRule rule)
{
    current().start_clip(path, rule);
    pushes_.emplace_back(Clipped {});
}

void Surface::push_blend_mode(graphics::paint::BlendMode mode)
{
    // Saved for Normal as well, since pop() takes a state off for each Blended.
    current().states().push();
    if (mode != graphics::paint::BlendMode::Normal)
        current().states().combine({ .blend_mode = mode });
    pushes_.emplace_back(Blended {});
}

void Surface::push_opacity(float opacity)
{
    // Full opacity needs no group, but still leaves an instruction, so that the caller's pop()
    // finds its match.
    if (opacity == 1)
        pushes_.emplace_back(Opaque {});
    else
        start_group(Opacity { opacity });
}

// The mask waits in its instruction and is registered only when the group is popped.
void Surface::push_mask(graphics::xobject::Mask mask) { start_group(Masked { std::make_unique<graphics::xobject::Mask>(std::move(mask)) }); }
void Surface::push_isolated() { start_group(Isolated {}); }

void Surface::start_group(PushInstruction instruction)
{
    builders_.push_back(stand_alone_builder(*context_));
    pushes_.push_back(std::move(instruction));
}

stream::Stream Surface::finish_group()
{
    // After this, current() is the builder beneath the group.
    auto group = std::move(builders_.back());
    builders_.pop_back();
    return group->finish();
}

void Surface::pop()
{
    if (pushes_.empty())
        throw InternalFault("More was taken off a drawing surface than was put on it.");
    auto last = std::move(pushes_.back());
    pushes_.pop_back();

    auto undo = Match {
        [&](Transformed const&) { current().states().pop(); },
        [&](Blended const&) { current().states().pop(); },
        [&](Clipped const&) { current().end_clip(); },
        [](Opaque const&) {},
        [&](Opacity const& group) {
            // This has to come before the drawing: until the group is finished, current() is still
            // its own builder, and the content would have nowhere else to go.
            auto content = finish_group();
            current().draw_opacified(std::move(content), group.opacity);
        },
        [&](Masked const& group) {
            auto content = finish_group();
            // group is const here, but the mask behind its unique_ptr is not, so it can be moved
            // out.
            auto mask = graphics::xobject::register_mask(*context_, std::move(*group.mask));
            current().note_soft_mask();
            current().draw_xobject({ .content = std::move(content), .transparency_group = true }, { .mask = mask });
        },
        [&](Isolated const&) {
            auto content = finish_group();
            current().draw_xobject({ .content = std::move(content), .isolated = true }, {});
        },
    };
    std::visit(undo, last);
}

// The location is kept in the context, so it holds inside groups and on other surfaces of the same
// document until it is set anew or reset.
void Surface::set_location(std::uint64_t location) { context_->location = location; }
void Surface::reset_location() { context_->location = 0; }

void Surface::draw_path(geom::Path const& path)
{
    paint([&](Fill const& fill, Stroke const& stroke) { current().draw_path(path, fill, stroke); });
}

void Surface::draw_glyph_run(Point start, std::span<text::Glyph const> glyphs, text::Font const& font, std::string_view text, float size)
{
    if (glyphs.empty() || size == 0 || !std::isfinite(size))
        return;
    text::GlyphRun run { start, glyphs, font, text, size, current_text_rgb() };
    // Glyphs with colours of their own can't take just any fill or stroke, so unless the paint is
    // a plain fill they are drawn apart from the others.
    if (font.face().has_color_glyphs && !is_plain_fill(fill_, stroke_))
        return draw_color_glyphs_apart(run);
    paint([&](Fill const& fill, Stroke const& stroke) { current().draw_glyph_run(run, fill, stroke); });
}

void Surface::draw_color_glyphs_apart(text::GlyphRun run)
{
    auto& container = context_->fonts.container(run.font);
    auto has_colors = [&](text::Glyph const& glyph) { return container.color_drawing(*context_, glyph.id, run.text_color).has_value(); };
    // Cuts the run wherever coloured and plain glyphs meet: plain, plain, coloured, plain gives
    // runs of 2, 1 and 1. The step uses the length of the run just drawn, so run.glyphs must stay
    // as it is until then.
    for (auto rest = run.glyphs; !rest.empty(); rest = rest.subspan(run.glyphs.size())) {
        bool is_colored = has_colors(rest.front());
        // Finds the first glyph of the other sort. The front one is never that, so a run has at
        // least one glyph and the loop comes to an end.
        run.glyphs = { rest.begin(), std::ranges::find(rest, !is_colored, has_colors) };
        // Of the paint only the opacity of the fill is kept; the stroke is dropped. With no fill
        // the glyphs are opaque.
        if (is_colored)
            current().draw_glyph_run(run, graphics::paint::Fill { .opacity = fill_ ? fill_->opacity : 1 }, std::nullopt);
        else
            paint([&](Fill const& fill, Stroke const& stroke) { current().draw_glyph_run(run, fill, stroke); });
        // The next run begins where this one ends. Advances are in units of the font size, and
        // y_advance points up while y on the surface grows downwards.
        for (auto const& glyph : run.glyphs)
            run.start = { run.start.x + glyph.x_advance * run.size, run.start.y - glyph.y_advance * run.size };
    }
}

void Surface::draw_image(graphics::image::Image const& image, Size size)
{
    // The picture fills a square of 1 × 1 whose rows run from top to bottom.
    current().states().push();
    // In PDF the top row of a picture lies at y = 1. For a height of 100, y = 1 goes to 0, the
    // upper edge, and y = 0 goes to 100.
    current().states().transform({ .sx = size.width, .sy = -size.height, .ty = size.height });
    current().draw_registered({ 0, 0, 1, 1 }, [&] { return graphics::image::register_image(*context_, image); });
    current().states().pop();
}

void Surface::draw_pdf_page(interchange::embed::SourcePdf const& source, Size size, std::size_t page_index)
{
    auto page = context_->embedded_pdfs.add_page(*context_, source, page_index);
    auto page_size = source.page_size(page_index);
    // The transform pushed last meets the page first, so the flip works in the page's own units
    // and the scale follows. A page of 600 × 800 drawn at 300 × 400 is scaled by 0.5, and its
    // bounds below are still given as 600 × 800.
    push_transform(geom::scale(size.width / page_size.width, size.height / page_size.height));
    push_transform(geom::flip(page_size.height));
    current().draw_registered({ 0, 0, page_size.width, page_size.height }, [&] { return page; });
    pop();
    pop();
}

Identifier Surface::start_tagged(interchange::tagging::ContentTag const& tag)
{
    // Without an identifier to hand out, nothing is marked, and the caller gets a dummy in place
    // of an error.
    if (!next_identifier_)
        return interchange::tagging::Dummy {};
    if (std::holds_alternative<interchange::tagging::Artifact>(tag.kind)) {
        // An artifact is marked but takes no number, as the tag tree doesn't refer to it.
        current().start_marked_content(tag, std::nullopt);
        return interchange::tagging::Dummy {};
    }
    if (next_identifier_->mcid == std::numeric_limits<std::int32_t>::max())
        throw InternalFault("A page has more marked content than can be numbered.");
    current().start_marked_content(tag, next_identifier_->mcid);
    // The caller gets the very number that was just written into the content; only then does the
    // count go on.
    return interchange::tagging::PageTagIdentifier { next_identifier_->page_index, next_identifier_->mcid++ };
}

void Surface::end_tagged()
{
    // The same condition as in start_tagged, so that an end is written only where a start was.
    if (next_identifier_)
        current().end_marked_content();
}

Surface Surface::stand_alone(serialize::SerializeContext& context) { return Surface(context, stand_alone_builder(context)); }

stream::Stream Surface::finish() &&
{
    // With no push left open, the root is the only builder on the stack, and its stream is the
    // whole drawing.
    if (!pushes_.empty())
        throw InternalFault("A drawing group was left open.");
    if (current().active_marked_content())
        throw InternalFault("Marked content was left open.");
    return current().finish();
}

void Surface::paint(std::function<void(Fill const&, Stroke const&)> const& draw)
{
    // With neither fill nor stroke set, things are drawn once with the default fill.
    if (!fill_ && !stroke_)
        return draw(graphics::paint::Fill {}, std::nullopt);
    if (!has_translucent_paint())
        return draw(fill_, stroke_);
    // The fill goes first, so that the stroke lies over it.
    draw(fill_, std::nullopt);
    draw(std::nullopt, stroke_);
}

// Where the stroke lets its fill shine through, the two are painted one after the other.
bool Surface::has_translucent_paint() const
{
    auto is_translucent = [](graphics::paint::Paint const& paint) { return graphics::paint::is_translucent(stops_of(paint)); };
    // The opacity of the fill doesn't count, only its paint does. With opaque paints, a stroke at
    // 0.5 takes two passes, a fill at 0.5 under a full stroke takes one.
    return (stroke_ && (stroke_->opacity != 1 || is_translucent(stroke_->paint))) || (fill_ && is_translucent(fill_->paint));
}

graphics::color::Rgb Surface::current_text_rgb() const
{
    auto fill = fill_ ? as_rgb(fill_->paint) : std::nullopt;
    auto stroke = stroke_ ? as_rgb(stroke_->paint) : std::nullopt;
    // The fill comes before the stroke, and the default colour is last: a CMYK fill with a red
    // stroke gives red.
    return fill ? *fill : stroke.value_or(graphics::color::Rgb {});
}

}
