// How the next drawing is placed and mixed: the transform, the opacities, the blend mode and the soft mask. The stack
// mirrors the saved states of the content stream.
#pragma once

#include "pdf_builder/geom.hpp"
#include "pdf_builder/graphics/paint.hpp"
#include "pdf_builder/object.hpp"

#include <optional>
#include <vector>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::graphics::graphics_state {

struct ExtGState { // none of these is written unless it is set
    std::optional<float> fill_opacity = {}, stroke_opacity = {};
    std::optional<paint::BlendMode> blend_mode = {};
    std::optional<object::Ref> mask = {};

    bool is_empty() const { return !fill_opacity && !stroke_opacity && !blend_mode && !mask; }
    void combine(ExtGState const& other); // what the other sets wins
};

object::Ref register_ext_gstate(serialize::SerializeContext& context, ExtGState const& state);

struct GraphicsState {
    Transform transform = {};
    ExtGState parameters = {};
};

class GraphicsStates {
public:
    GraphicsState const& top() const { return states_.back(); }

    void push() { states_.push_back(GraphicsState { top() }); }
    void pop();
    void transform(Transform const& transform); // acts before those that are there
    void combine(ExtGState const& parameters) { states_.back().parameters.combine(parameters); }
    void set_fill_opacity(float opacity); // 1 changes nothing
    void set_stroke_opacity(float opacity);

private:
    std::vector<GraphicsState> states_ = { {} };
};

}
