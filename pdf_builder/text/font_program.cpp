#include "pdf_builder/text/font_program.hpp"

#include <algorithm>
#include <hb-ot.h>
#include <hb-subset.h>

namespace folvane::pdf_builder::text {

namespace {

using SubsetInput = std::unique_ptr<hb_subset_input_t, Destroy<hb_subset_input_destroy>>;

// Whatever lays text out or names things is of no use to a finished page. GSUB has to go for another reason as well:
// it would bring every alternate form of every glyph along.
constexpr char const* dropped_tables[] = { "GSUB", "GPOS", "GDEF", "BASE", "MATH", "STAT", "OS/2", "name", "post", "cmap", "kern", "meta", "gasp", "hdmx", "VDMX", "vhea", "vmtx", "VORG", "COLR", "CPAL", "CBDT", "CBLC", "sbix" };

// HarfBuzz takes glyphs that lie beyond the end of a cut-off file for blanks, and a book would lose its words.
bool is_whole(Font::Face const& face)
{
    if (face.outlines != Outlines::TrueType)
        return true;
    constexpr std::size_t padding = 3;
    bool is_long = face.number_at(HB_TAG('h', 'e', 'a', 'd'), 50, 2) != 0;
    auto end = is_long ? face.number_at(HB_TAG('l', 'o', 'c', 'a'), 4 * face.glyph_count, 4)
                       : 2 * face.number_at(HB_TAG('l', 'o', 'c', 'a'), 2 * face.glyph_count, 2);
    Blob outlines(hb_face_reference_table(face.face.get(), HB_TAG('g', 'l', 'y', 'f')));
    return end != 0 && end <= bytes_of(outlines).size() + padding;
}

}

Result<std::string> subset_program(Font::Face const& face, std::vector<std::uint16_t> const& glyphs)
{
    constexpr char const* damaged = "its outlines are damaged";
    SubsetInput input(hb_subset_input_create_or_fail());
    if (!input || !is_whole(face))
        return fail(damaged);
    // Text names the glyphs by their index, but for the faces that number them in their own way.
    unsigned keep_indexes = face.cids.empty() ? HB_SUBSET_FLAGS_RETAIN_GIDS : HB_SUBSET_FLAGS_DEFAULT;
    hb_subset_input_set_flags(input.get(), keep_indexes | HB_SUBSET_FLAGS_NOTDEF_OUTLINE);
    for (auto glyph : glyphs)
        hb_set_add(hb_subset_input_glyph_set(input.get()), glyph);
    for (auto const* table : dropped_tables)
        hb_set_add(hb_subset_input_set(input.get(), HB_SUBSET_SETS_DROP_TABLE_TAG), hb_tag_from_string(table, 4));

    std::vector<hb_ot_var_axis_info_t> axes(hb_ot_var_get_axis_count(face.face.get()));
    auto count = static_cast<unsigned>(axes.size());
    hb_ot_var_get_axis_infos(face.face.get(), 0, &count, axes.data());
    for (auto const& axis : axes) {
        auto value = std::ranges::find(face.axes, axis.tag, [](AxisValue const& value) { return hb_tag_from_string(value.tag.data(), static_cast<int>(value.tag.size())); });
        if (value == face.axes.end())
            hb_subset_input_pin_axis_to_default(input.get(), face.face.get(), axis.tag);
        else
            hb_subset_input_pin_axis_location(input.get(), face.face.get(), axis.tag, std::clamp(value->value, axis.min_value, axis.max_value));
    }

    HarfBuzzFace result(hb_subset_or_fail(face.face.get(), input.get()));
    if (!result)
        return fail(damaged);
    Blob program(face.outlines == Outlines::Cff ? hb_face_reference_table(result.get(), HB_TAG('C', 'F', 'F', ' ')) : hb_face_reference_blob(result.get()));
    if (bytes_of(program).empty())
        return fail(damaged);
    return std::string(bytes_of(program));
}

}
