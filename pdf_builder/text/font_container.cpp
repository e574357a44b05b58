/*
 * Sorts the glyphs of a face into the fonts of the PDF file and remembers where each went. FontMap
 * finds the container of a font; its `use` sends glyphs with a colour drawing, and those of faces
 * without usable outlines, to Type 3 pieces, and the rest to one CID font. The text being gathered
 * keeps pointers to the results, so containers and pieces sit in deques, which don't move their
 * elements as they grow. `write` has to follow the last `use`, as it puts down what that
 * collected.
 */
#include "pdf_builder/text/font_container.hpp"

#include "base/font_table.hpp"
#include "pdf_builder/serialize.hpp"
#include "pdf_builder/text/color_glyph.hpp"
#include "pdf_builder/text/face.hpp"

#include <algorithm>

namespace folvane::pdf_builder::text {

namespace {

using graphics::color::Rgb;

// A glyph that takes no notice of the text's colour gives the same form for every colour.
std::optional<type3::ColorDrawing> draw_in_colors(serialize::SerializeContext& context, Font const& font, std::uint32_t glyph, Rgb text_color)
{
    auto surface = surface::Surface::stand_alone(context);
    // The form has y upwards, as Type 3 glyphs do, while the surface counts downwards.
    surface.push_transform(geom::scale(1, -1));
    color_glyph::draw(surface, context.settings(), font, glyph, type3::glyph_size, text_color);
    surface.pop();
    auto content = std::move(surface).finish();
    if (content.bytes.empty())
        return std::nullopt;
    auto bounds = content.bounds;
    return type3::ColorDrawing { graphics::xobject::register_form_xobject(context, { .content = std::move(content) }), bounds };
}

}

std::optional<type3::ColorDrawing> FontContainer::color_drawing(serialize::SerializeContext& context, std::uint32_t glyph, Rgb text_color)
{
    if (!font_.face().has_color_glyphs)
        return std::nullopt;
    // An empty result is kept too, so a glyph without a drawing is tried just once for each text
    // colour.
    auto [known, is_new] = drawings_.try_emplace({ glyph, text_color.red, text_color.green, text_color.blue });
    if (is_new)
        known->second = draw_in_colors(context, font_, glyph, text_color);
    return known->second;
}

UsedGlyph& FontContainer::use(serialize::SerializeContext& context, std::uint32_t glyph, Rgb text_color)
{
    // An index past the end becomes glyph 0, which `check_glyph` reports as text that can't be
    // displayed.
    if (glyph >= font_.face().glyph_count)
        glyph = 0;
    auto const drawing = font_.face().has_color_glyphs ? color_drawing(context, glyph, text_color) : std::nullopt;
    if (!drawing && font_.face().outlines != Outlines::OfAnotherKind) {
        if (!cid_font_)
            cid_font_.emplace(font_, context.new_ref());
        return cid_font_->use(glyph);
    }

    // The key holds the form instead of the colour: a glyph whose red and blue texts give the same
    // form takes up one code, not two. Glyphs drawn from outlines share the empty reference.
    auto [known, is_new] = drawn_glyphs_.try_emplace({ glyph, drawing ? drawing->form : object::Ref {} });
    if (is_new) {
        if (pieces_.empty() || pieces_.back().is_full())
            pieces_.emplace_back(font_, context.new_ref());
        known->second = &pieces_.back().add(glyph, drawing);
    }
    return *known->second;
}

void FontContainer::write(serialize::SerializeContext& context, std::set<std::string>& taken_tags) const
{
    // A licence that forbids embedding is reported, but the fonts are still written.
    Blob licence(hb_face_reference_table(font_.face().face.get(), HB_TAG('O', 'S', '/', '2')));
    if (!font_table::may_be_embedded(bytes_of(licence)))
        context.register_validation_error({ configure::Problem::RestrictedFontLicense, 0, configure::FontProblem { font_ } });
    for (auto const& piece : pieces_)
        piece.serialize(context);
    if (cid_font_)
        cid_font_->serialize(context, taken_tags);
}

FontContainer& FontMap::container(Font const& font)
{
    auto known = std::ranges::find(containers_, font, &FontContainer::font);
    return known != containers_.end() ? *known : containers_.emplace_back(font);
}

void FontMap::write(serialize::SerializeContext& context) const
{
    std::set<std::string> taken_tags;
    for (auto const& container : containers_)
        container.write(context, taken_tags);
}

}
