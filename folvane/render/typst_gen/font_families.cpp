#include "folvane/render/typst_gen.hpp"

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

}
