/*
 * Opens a face from font data in memory and answers questions about its glyphs. Reading checks the
 * data, gathers name, metrics, outline kind, colours and identity from the opened face, and only
 * then moves face, axes and file into one shared object that is constant from there on. HarfBuzz
 * does nearly all the work; FreeType is opened briefly for the character numbers of CFF faces.
 * Later queries turn units of the face into font sizes, while outlines pass through callbacks into
 * a path builder.
 */
#include "pdf_builder/text/font.hpp"

#include "pdf_builder/text/face.hpp"

#include <ft2build.h>
#include FT_CID_H
#include FT_FREETYPE_H
#include <hb-ot.h>

namespace folvane::pdf_builder::text {

namespace {

HarfBuzzFace open_face(std::shared_ptr<std::string const> const& file, std::uint32_t index)
{
    // The blob points into the file's bytes without copying them, so the file has to outlive the
    // face. Font::Face holds both, and declares the file first so that it is destroyed last.
    Blob blob(hb_blob_create(file->data(), static_cast<unsigned>(file->size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr));
    // Data in which no font is found counts zero faces, so even index 0 is refused.
    if (index >= hb_face_count(blob.get()))
        return nullptr;
    HarfBuzzFace face(hb_face_create(blob.get(), index));
    if (hb_face_get_glyph_count(face.get()) == 0)
        return nullptr;
    hb_face_make_immutable(face.get());
    return face;
}

HarfBuzzFont make_font(hb_face_t* face, std::vector<AxisValue> const& axes)
{
    // No scale is set, so HarfBuzz answers in units of the face. That is why advance and box
    // divide by units_per_em.
    HarfBuzzFont font(hb_font_create(face));
    std::vector<hb_variation_t> variations;
    for (auto const& [tag, value] : axes)
        variations.push_back({ hb_tag_from_string(tag.data(), static_cast<int>(tag.size())), value });
    hb_font_set_variations(font.get(), variations.data(), static_cast<unsigned>(variations.size()));
    hb_font_make_immutable(font.get());
    return font;
}

bool has_table(hb_face_t* face, hb_tag_t tag) { return !bytes_of(Blob(hb_face_reference_table(face, tag))).empty(); }

Outlines outlines_of(hb_face_t* face)
{
    // A table that is there but empty counts as missing. Only the first version of CFF is asked
    // for, so a face with nothing but CFF2 outlines is of another kind.
    if (has_table(face, HB_TAG('g', 'l', 'y', 'f')))
        return Outlines::TrueType;
    if (has_table(face, HB_TAG('C', 'F', 'F', ' ')))
        return Outlines::Cff;
    return Outlines::OfAnotherKind;
}

std::string postscript_name(hb_face_t* face)
{
    char name[128];
    unsigned length = sizeof name;
    hb_ot_name_get_utf8(face, HB_OT_NAME_ID_POSTSCRIPT_NAME, HB_LANGUAGE_INVALID, &length, name);
    if (length == 0) {
        // The call has overwritten the length with what it wrote, here 0, so the buffer size must
        // be set again. If the family name is missing too, the name stays empty.
        length = sizeof name;
        hb_ot_name_get_utf8(face, HB_OT_NAME_ID_FONT_FAMILY, HB_LANGUAGE_INVALID, &length, name);
    }
    return { name, length };
}

Hash128 identity_of(std::string_view file, std::uint32_t index, std::vector<AxisValue> const& axes)
{
    auto hash = siphash_128_with_length(file);
    std::string key;
    auto add = [&](auto value) { key.append(reinterpret_cast<char const*>(&value), sizeof value); };
    // The index tells apart the faces of one collection file. Axis values count in the order
    // given, so the same values in another order make another identity.
    add(hash.low), add(hash.high), add(index);
    for (auto const& [tag, value] : axes) {
        key += tag;
        add(value);
    }
    return siphash_128(key);
}

// Large Asian faces number the characters of a whole collection, and text has to use these numbers.
std::vector<std::uint16_t> character_ids(std::string_view file, std::uint32_t index, std::uint32_t glyph_count)
{
    // An empty list, whether from a failure or from a face without such numbers, means that text
    // uses the glyph numbers themselves.
    std::vector<std::uint16_t> ids;
    FT_Library library;
    if (FT_Init_FreeType(&library) != 0)
        return ids;
    FT_Face face;
    if (FT_New_Memory_Face(library, reinterpret_cast<FT_Byte const*>(file.data()), static_cast<FT_Long>(file.size()), static_cast<FT_Long>(index), &face) == 0) {
        FT_Bool has_ids = false;
        if (FT_Get_CID_Is_Internally_CID_Keyed(face, &has_ids) == 0 && has_ids)
            for (std::uint32_t glyph = 0; glyph < glyph_count; ++glyph) {
                // A failed lookup still adds an entry, 0, because the list is indexed by glyph and
                // a skipped one would shift all that follow.
                FT_UInt id = 0;
                FT_Get_CID_From_Glyph_Index(face, glyph, &id);
                ids.push_back(static_cast<std::uint16_t>(id));
            }
        // FreeType reads the file's bytes in place, and the face is closed before the library it
        // belongs to.
        FT_Done_Face(face);
    }
    FT_Done_FreeType(library);
    return ids;
}

// Receives an outline from HarfBuzz.
struct OutlineSink {
    // Applied to each point as it arrives, control points included. The sink lives only for the
    // one call that draws a glyph.
    Transform transform;
    geom::PathBuilder& path;

    Point at(float x, float y) const { return geom::mapped(Point { x, y }, transform); }
};

// The pointer has to be the one that add_outline passes in; nothing checks its type.
OutlineSink& sink_of(void* data) { return *static_cast<OutlineSink*>(data); }

void move_to(hb_draw_funcs_t*, void* data, hb_draw_state_t*, float x, float y, void*)
{
    auto& sink = sink_of(data);
    sink.path.move_to(sink.at(x, y));
}

void line_to(hb_draw_funcs_t*, void* data, hb_draw_state_t*, float x, float y, void*)
{
    auto& sink = sink_of(data);
    sink.path.line_to(sink.at(x, y));
}

void quadratic_to(hb_draw_funcs_t*, void* data, hb_draw_state_t*, float control_x, float control_y, float x, float y, void*)
{
    auto& sink = sink_of(data);
    sink.path.quad_to(sink.at(control_x, control_y), sink.at(x, y));
}

void cubic_to(hb_draw_funcs_t*, void* data, hb_draw_state_t*, float first_x, float first_y, float second_x, float second_y, float x, float y, void*)
{
    auto& sink = sink_of(data);
    sink.path.cubic_to(sink.at(first_x, first_y), sink.at(second_x, second_y), sink.at(x, y));
}

void close_path(hb_draw_funcs_t*, void* data, hb_draw_state_t*, void*) { sink_of(data).path.close(); }

hb_draw_funcs_t* outline_functions()
{
    // Made once, at the first call, which the language guards against other threads, and kept
    // until the program ends.
    static auto* const functions = [] {
        auto* made = hb_draw_funcs_create();
        hb_draw_funcs_set_move_to_func(made, move_to, nullptr, nullptr);
        hb_draw_funcs_set_line_to_func(made, line_to, nullptr, nullptr);
        hb_draw_funcs_set_quadratic_to_func(made, quadratic_to, nullptr, nullptr);
        hb_draw_funcs_set_cubic_to_func(made, cubic_to, nullptr, nullptr);
        hb_draw_funcs_set_close_path_func(made, close_path, nullptr, nullptr);
        hb_draw_funcs_make_immutable(made);
        return made;
    }();
    return functions;
}

}

std::string_view bytes_of(Blob const& blob)
{
    // The view is good only as long as the blob is held.
    unsigned length = 0;
    auto const* data = hb_blob_get_data(blob.get(), &length);
    return { data, length };
}

Font::Font(std::shared_ptr<Face const> face)
    : face_(std::move(face))
{
}

std::optional<Font> Font::read(std::shared_ptr<std::string const> file, std::uint32_t index, std::vector<AxisValue> axes)
{
    auto opened = open_face(file, index);
    if (!opened)
        return std::nullopt;

    auto face = std::make_shared<Face>();
    face->identity = identity_of(*file, index, axes);
    face->name = postscript_name(opened.get());
    face->font = make_font(opened.get(), axes);
    face->units_per_em = hb_face_get_upem(opened.get());
    face->glyph_count = hb_face_get_glyph_count(opened.get());
    face->outlines = outlines_of(opened.get());
    face->has_color_glyphs = hb_ot_color_has_png(opened.get()) || hb_ot_color_has_layers(opened.get()) || hb_ot_color_has_svg(opened.get());
    // Must come before the file is moved away below. Other kinds of outline keep an empty list.
    if (face->outlines == Outlines::Cff)
        face->cids = character_ids(*file, index, face->glyph_count);
    face->face = std::move(opened);
    face->axes = std::move(axes);
    face->file = std::move(file);
    return Font(std::move(face));
}

std::string const& Font::name() const { return face_->name; }
// Reading the same data twice gives equal fonts, without comparing the files.
bool Font::operator==(Font const& other) const { return face_->identity == other.face_->identity; }

std::uint32_t Font::Face::number_at(hb_tag_t tag, std::size_t at, std::size_t size) const
{
    Blob table(hb_face_reference_table(face.get(), tag));
    auto bytes = bytes_of(table);
    // Covers a missing table too, which has no bytes at all.
    if (at + size > bytes.size())
        return 0;
    std::uint32_t number = 0;
    // The highest byte comes first: 0x03 0xE8 gives 3 * 256 + 232 = 1000. The cast keeps bytes
    // from 0x80 up from turning negative and setting all the upper bits.
    for (auto byte : bytes.substr(at, size))
        number = number << 8 | static_cast<unsigned char>(byte);
    return number;
}

double Font::Face::advance(std::uint32_t glyph) const { return hb_font_get_glyph_h_advance(font.get(), glyph) / units_per_em; }

std::optional<geom::Rect> Font::Face::box(std::uint32_t glyph) const
{
    hb_glyph_extents_t extents;
    if (!hb_font_get_glyph_extents(font.get(), glyph, &extents) || extents.width == 0 || extents.height == 0)
        return std::nullopt;
    // The height of HarfBuzz counts downwards, from the top bearing on.
    auto left = extents.x_bearing / units_per_em, top = -extents.y_bearing / units_per_em;
    // With 1,000 units, a bearing of 700 and a height of -900 give a top of -0.7 and a bottom of
    // 0.2, just below the baseline.
    return geom::Rect { left, top, left + extents.width / units_per_em, top - extents.height / units_per_em };
}

void Font::Face::add_outline(std::uint32_t glyph, Transform const& transform, geom::PathBuilder& path) const
{
    OutlineSink sink { transform, path };
    // Adds to what the builder already holds and leaves finishing the path to the caller.
    hb_font_get_glyph_shape(font.get(), glyph, outline_functions(), &sink);
}

}
