/*
 * Gathers the styles around a piece of text and turns them into structure elements. add is called
 * once for each style element and folds it into the attributes; tags then builds the elements that
 * express the result. Since attributes can be compared, the resolver puts neighbouring text with
 * equal ones into the same elements.
 */
#include "pdf_export/tags/text.hpp"

#include "pdf_export/paint.hpp"

#include <cmath>

namespace folvane::pdf_export::tags {

namespace {

namespace structure = typst::structure;
namespace tagging = pdf_builder::interchange::tagging;
namespace attribute = tagging::attribute;

float points_of(structure::TextLength length, double text_size)
{
    // A number that is not finite as a float counts as 0. The em part is tested by itself first,
    // so a broken one leaves the points intact. At a text size of 10, 1 point and 0.1 em give 2.
    auto const finite = [](double number) { return std::isfinite(static_cast<float>(number)) ? number : 0; };
    return static_cast<float>(finite(length.points + finite(length.em * text_size)));
}

TextDeco deco_of(structure::Decoration const& line, double text_size)
{
    TextDeco deco { line.kind };
    // A gradient has no single color, so the color stays unset.
    if (line.paint && !std::holds_alternative<std::shared_ptr<typst::Gradient const>>(*line.paint))
        deco.color = rgb_of(*line.paint);
    if (line.thickness)
        deco.thickness = points_of(*line.thickness, text_size);
    return deco;
}

}

bool TextAttributes::add(typst::Element const& style, double text_size)
{
    strong |= std::holds_alternative<structure::Strong>(style.kind);
    emph |= std::holds_alternative<structure::Emph>(style.kind);
    // Shifts add up: a rise of 3 with a drop of 1 inside it gives 2.
    if (auto const* super = std::get_if<structure::Super>(&style.kind))
        baseline_shift = baseline_shift.value_or(0) + points_of(super->rise, text_size);
    if (auto const* sub = std::get_if<structure::Sub>(&style.kind))
        baseline_shift = baseline_shift.value_or(0) - points_of(sub->drop, text_size);
    if (auto const* highlight = std::get_if<structure::Highlight>(&style.kind); highlight && highlight->fill)
        background = rgb_of(*highlight->fill);

    auto const* line = std::get_if<structure::Decoration>(&style.kind);
    // The first decoration stays. A second of the same kind is accepted, but its color and
    // thickness are not taken over.
    if (line && !deco)
        deco = deco_of(*line, text_size);
    return !line || line->kind == deco->kind;
}

std::vector<tagging::Tag> TextAttributes::tags() const
{
    using enum tagging::TextDecorationType;
    // Indexed by the value of Decoration::Kind, so the order must match that enum.
    constexpr tagging::TextDecorationType types[] = { Underline, Overline, LineThrough };

    tagging::Tag span { tagging::TagKind::Span };
    span.attributes.set(attribute::baseline_shift, baseline_shift);
    span.attributes.set(attribute::background_color, background);
    if (deco) {
        span.attributes.insert(attribute::text_decoration_type, types[static_cast<std::size_t>(deco->kind)]);
        span.attributes.set(attribute::text_decoration_color, deco->color);
        span.attributes.set(attribute::text_decoration_thickness, deco->thickness);
    }

    std::vector<tagging::Tag> around;
    // Without an attribute the Span would say nothing, so it is left out.
    if (!span.attributes.all().empty())
        around.push_back(std::move(span));
    if (emph)
        around.push_back({ tagging::TagKind::Em });
    if (strong)
        around.push_back({ tagging::TagKind::Strong });
    return around;
}

}
