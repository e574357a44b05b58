#include "typst/text/faces.hpp"

#include "typst/text/coverage.hpp"

#include <algorithm>
#include <hb-ot.h>

namespace folvane::typst {

namespace {

constexpr std::string_view last_family = "Libertinus Serif"; // where a list has no known family

bool is_in_colour(Font const& font)
{
    auto* const face = hb_font_get_face(font.shaper.get());
    return hb_ot_color_has_png(face) || hb_ot_color_has_layers(face) || hb_ot_color_has_svg(face);
}

// Only its file tells whether a face is in colour. The large Chinese and Japanese ones have a few emoji, but not the
// smile that every face for emoji has: so they stay closed.
std::shared_ptr<Font const> colour_face_for(char32_t emoji, World const& world)
{
    auto const& faces = world.book().faces();
    for (std::size_t i = 0; i < faces.size(); ++i) {
        if (!covers(faces[i], emoji) || !covers(faces[i], U'😀'))
            continue;
        if (auto font = world.font(i); font && is_in_colour(*font))
            return font;
    }
    return nullptr;
}

}

void Faces::look_up(std::string_view family)
{
    if (auto const index = world_->book().find(family, style_->face))
        if (auto font = world_->font(*index))
            named_.push_back(std::move(font));
}

void Faces::prefer(char32_t letter)
{
    while (looked_up_ < style_->families.size())
        look_up(style_->families[looked_up_++]);
    auto const first = std::ranges::find_if(named_, [&](auto const& font) { return covers(font->info, letter); });
    if (first != named_.end())
        std::rotate(named_.begin(), first, std::next(first));
}

std::shared_ptr<Font const> Faces::next(std::size_t tried, char32_t character, Presentation presentation)
{
    while (named_.size() <= tried && looked_up_ < style_->families.size())
        look_up(style_->families[looked_up_++]);
    if (named_.empty())
        look_up(last_family);
    if (tried < named_.size())
        return named_[tried];
    if (auto font = presentation == Presentation::Emoji ? colour_face_for(character, *world_) : nullptr)
        return font;
    auto const index = world_->book().find_for(character, style_->face);
    return index ? world_->font(*index) : nullptr;
}

}
