/*
 * Keeps the stack of drawing states and writes their opacities, blend mode and mask as ExtGState
 * dictionaries. GraphicsStates changes its top entry alone, so pop() brings back what was there at
 * the matching push(). Equal parameters lead to the same key and so share one object.
 */
#include "pdf_builder/graphics/graphics_state.hpp"

#include "base/internal_fault.hpp"
#include "pdf_builder/serialize.hpp"

namespace folvane::pdf_builder::graphics::graphics_state {

namespace {

std::string name_of(paint::BlendMode mode)
{
    // Indexed by the value of the mode, so the order has to be that of paint::BlendMode.
    constexpr char const* names[] = { "Normal", "Multiply", "Screen", "Overlay", "Darken", "Lighten", "ColorDodge", "ColorBurn", "HardLight", "SoftLight", "Difference", "Exclusion", "Hue", "Saturation", "Color", "Luminosity" };
    return names[static_cast<std::size_t>(mode)];
}

}

// Values replace one another and are not multiplied: 0.5 combined with 0.5 stays 0.5. What the
// other leaves unset is kept.
void ExtGState::combine(ExtGState const& other)
{
    auto take = [](auto& mine, auto const& others) {
        if (others)
            mine = others;
    };
    take(fill_opacity, other.fill_opacity);
    take(stroke_opacity, other.stroke_opacity);
    take(blend_mode, other.blend_mode);
    take(mask, other.mask);
}

object::Ref register_ext_gstate(serialize::SerializeContext& context, ExtGState const& state)
{
    serialize::ContentKey key(serialize::ObjectKind::ExtGState);
    // Every field that is written must be in the key, or two states that differ in it alone would
    // share one dictionary.
    key.add(state.fill_opacity).add(state.stroke_opacity).add(state.blend_mode).add(state.mask);

    return context.register_cached(key, [&](object::Ref ref) {
        object::Dictionary dictionary { { "Type", object::Name { "ExtGState" } } };
        auto add = [&](char const* key, object::Value value, bool is_transparent) {
            dictionary.add(key, std::move(value));
            // An opacity of 1 and the Normal mode are written without a report, since they let
            // nothing show through. A mask is reported whatever it holds.
            if (is_transparent)
                context.register_validation_error({ configure::Problem::TransparencyUsed, context.location });
        };
        if (state.fill_opacity)
            add("ca", *state.fill_opacity, *state.fill_opacity != 1);
        if (state.stroke_opacity)
            add("CA", *state.stroke_opacity, *state.stroke_opacity != 1);
        if (state.blend_mode)
            add("BM", object::Name { name_of(*state.blend_mode) }, *state.blend_mode != paint::BlendMode::Normal);
        if (state.mask)
            add("SMask", *state.mask, true);
        context.chunks.shared(chunk_container::Slot::GraphicsStates).write(ref, dictionary);
    });
}

void GraphicsStates::pop()
{
    // The first state has to stay, because top() reads the last entry without asking whether there
    // is one.
    if (states_.size() == 1)
        throw InternalFault("A drawing state was taken back that was never set.");
    states_.pop_back();
}

void GraphicsStates::transform(Transform const& transform)
{
    states_.back().transform = geom::combined(transform, top().transform);
}

void GraphicsStates::set_fill_opacity(float opacity)
{
    // An opacity of 1 leaves the field unset, so is_empty() can stay true and no dictionary is
    // needed for it.
    if (opacity != 1)
        combine({ .fill_opacity = opacity });
}

void GraphicsStates::set_stroke_opacity(float opacity)
{
    if (opacity != 1)
        combine({ .stroke_opacity = opacity });
}

}
