#include "base/language.hpp"
#include "folvane/render/typst_gen.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>
#include <span>

namespace folvane::render::typst_gen {

std::vector<std::string> font_families(Design const& design, std::string_view role, std::string_view which)
{
    auto const* faces = theme::lookup(design, "fonts." + std::string(role));
    auto const* families = faces ? theme::value_at_path(*faces, which) : nullptr;
    if (faces && !families)
        families = theme::value_at_path(*faces, "stack");

    if (families) {
        if (auto const* name = std::get_if<std::string>(&families->kind))
            return { *name };
        if (auto const* names = std::get_if<TomlArray>(&families->kind))
            return string_list(*names);
    }
    return { "serif" };
}

// Styles name faces for Latin letters. Behind them stand book faces for the script of the book, of which the program
// carries the Hebrew one. Otherwise chance would choose among all installed faces, and take one for signs or screens.
static std::span<std::string_view const> faces_for_script_of(std::string_view language)
{
    static constexpr std::string_view hebrew[] = { "Libertinus Serif" }, arabic[] = { "Amiri", "Scheherazade New", "Noto Naskh Arabic" };
    if (!is_right_to_left(language))
        return {};
    auto const tag = primary_subtag(language);
    return tag == "he" || tag == "iw" || tag == "yi" || tag == "ji" ? std::span<std::string_view const>(hebrew) : arabic;
}

std::string font_list(std::string_view language, Design const& design, std::string_view role)
{
    auto families = font_families(design, role, "typst");
    for (auto const family : faces_for_script_of(language))
        if (!std::ranges::count(families, family))
            families.emplace_back(family);
    std::string list;
    Pieces joined(list, " ");
    for (auto const& family : families)
        joined.add(typst_string(family) + ","); // the comma behind a single name makes it a list
    return "(" + list + ")";
}

}
