#include "folvane/render/typst_gen/letter_case.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/render/carried_fonts.hpp"
#include "folvane/render/typst_gen/source.hpp"

namespace folvane::render::typst_gen {

static CarriedFamily const* first_carried_font(Design const& design, std::string_view role)
{
    for (auto const& family : font_families(design, role, "typst")) {
        if (auto const* carried = carried_font(family))
            return carried;
    }
    return nullptr;
}

void define_capitals(std::string_view language, std::string& out)
{
    if (upper_case("iά", language) != upper_case("iά"))
        out += "\n#let vn-upper = upper\n#let upper(body) = vn-upper([#body])";
}

std::string case_wrap(std::string_view letter_case, std::string_view content)
{
    if (letter_case == "smallcaps")
        return filled("smallcaps({})", content);
    if (letter_case == "uppercase")
        return filled("upper({})", content);
    return std::string(content);
}

// Cinzel has no feature for them because its small letters are small capitals themselves.
static bool lacks_small_capitals(CarriedFamily const& font)
{
    return font.family != "Cinzel" && carried_font_has_feature(font.family, "smcp") == false;
}

std::string cased_text(TypstContext const& context, std::string_view role, std::string_view letter_case, std::string_view content)
{
    if (!context.left_to_right)
        return std::string(content);
    auto const* font = letter_case == "smallcaps" ? first_carried_font(context.design, role) : nullptr;
    if (font && lacks_small_capitals(*font))
        return filled("text(size: 0.8em, tracking: 0.06em, upper({}))", content);
    return case_wrap(letter_case, content);
}

bool body_has_feature(Design const& design, std::string_view tag)
{
    auto const* font = first_carried_font(design, "body");
    return font && carried_font_has_feature(font->family, tag).value_or(false);
}

}
