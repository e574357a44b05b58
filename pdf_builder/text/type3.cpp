/*
 * Builds fonts whose glyphs are small content streams, for colour drawings and for outlines that
 * go into no CID font. `add` gives out codes in order and measures each glyph; `serialize` later
 * writes a procedure for each, with names and widths in the same order. Boxes of used glyphs are
 * in font sizes with y downwards, while the streams count `glyph_size` to the font size with y
 * upwards, so boxes are converted on the way in and out.
 */
#include "pdf_builder/text/type3.hpp"

#include "pdf_builder/content.hpp"
#include "pdf_builder/serialize.hpp"
#include "pdf_builder/text/descriptor.hpp"
#include "pdf_builder/text/face.hpp"

namespace folvane::pdf_builder::text::type3 {

namespace {

using chunk_container::Slot;
using object::Array;
using object::Dictionary;
using object::Name;

// From the space of a glyph to that of a run, and back.
geom::Rect in_font_sizes(geom::Rect const& box) { return geom::mapped(box, geom::scale(1 / glyph_size, -1 / glyph_size)); }
// A point 0.7 above the baseline is -0.7 in the box and 0.7 times `glyph_size` here. A glyph
// without a box gets an empty one.
geom::Rect glyph_box(UsedGlyph const& glyph) { return geom::mapped(glyph.box.value_or(geom::Rect {}), geom::scale(glyph_size, -glyph_size)); }

// "d1" says that the glyph is a shape in the colour of the text.
content::Operators shape_procedure(UsedGlyph const& glyph)
{
    content::Operators procedure;
    auto box = glyph_box(glyph);
    // This operator has to come first in the stream. Alone it makes a glyph that has a width but
    // paints nothing.
    procedure.write("d1", glyph.width, 0, box.left, box.top, box.right, box.bottom);
    return procedure;
}

content::Operators outline_procedure(Font::Face const& face, UsedGlyph const& glyph)
{
    auto procedure = shape_procedure(glyph);
    geom::PathBuilder outline;
    face.add_outline(glyph.id, geom::scale(glyph_size / face.units_per_em, glyph_size / face.units_per_em), outline);
    // A blank such as the space has no path; its procedure ends after "d1" and the pen still moves
    // on.
    if (auto path = outline.finish()) {
        procedure.write_path(*path);
        procedure.write("f");
    }
    return procedure;
}

content::Operators color_procedure(UsedGlyph const& glyph, std::string form)
{
    content::Operators procedure;
    // "d0" gives only the width and leaves the colours to the procedure, here to those of the
    // form.
    procedure.write("d0", glyph.width, 0);
    procedure.write("Do", Name { std::move(form) });
    return procedure;
}

object::Ref write_stream(serialize::SerializeContext& context, std::string bytes)
{
    auto ref = context.new_ref();
    context.write_text_stream(Slot::FontStreams, ref, {}, std::move(bytes), {});
    return ref;
}

}

Type3Font::Type3Font(Font font, object::Ref ref)
    : font_(std::move(font))
    , ref_(ref)
{
    // `add` returns references into this vector and callers keep them. Growing past the reserved
    // room would move the glyphs, so `is_full` must be asked before each `add`.
    glyphs_.reserve(capacity);
}

UsedGlyph& Type3Font::add(std::uint32_t glyph, std::optional<ColorDrawing> const& drawing)
{
    auto const& face = font_.face();
    // Both lists grow together, so a glyph's code is also the index of its drawing. The first
    // glyph gets code 0.
    drawings_.push_back(drawing);
    return glyphs_.emplace_back(UsedGlyph {
        .font = ref_,
        .code_size = CodeSize::OneByte,
        .id = static_cast<std::uint16_t>(glyph),
        .code = static_cast<std::uint16_t>(glyphs_.size()),
        .width = static_cast<float>(glyph_size * face.advance(glyph)),
        .box = drawing ? in_font_sizes(drawing->bounds) : face.box(glyph),
    });
}

void Type3Font::serialize(serialize::SerializeContext& context) const
{
    resource::ResourceDictionaryBuilder resources;
    Dictionary procedures;
    // The 0 is the code of the first name; those after it count up by themselves. So the names and
    // widths must be added in the order of the codes.
    Array names { 0 }, widths;
    geom::Rect box;
    auto add = [&](std::string const& name, UsedGlyph const& glyph, content::Operators procedure) {
        // The limits are read before the bytes are moved out.
        context.limits.merge(procedure.limits());
        procedures.add(name, write_stream(context, std::move(procedure.bytes())));
        names.push_back(Name { name });
        widths.push_back(glyph.width);
        box = geom::united(box, glyph_box(glyph));
    };
    for (auto const& glyph : glyphs_) {
        auto const& drawing = drawings_[glyph.code];
        add("g" + std::to_string(glyph.code), glyph,
            drawing ? color_procedure(glyph, resources.name(resource::Kind::XObject, drawing->form)) : outline_procedure(font_.face(), glyph));
    }
    // Poppler guesses the size of such a font from the width of its "m". Without one it takes an emoji for a heading, and
    // copying pulls it out of its sentence.
    if (UsedGlyph const yardstick { .width = 0.6F * glyph_size }; !is_full())
        add("m", yardstick, shape_procedure(yardstick));

    Dictionary font { { "Type", Name { "Font" } }, { "Subtype", Name { "Type3" } } };
    font.add("FontBBox", Array { box.left, box.top, box.right, box.bottom });
    font.add("FontMatrix", Array { 1 / glyph_size, 0, 0, 1 / glyph_size, 0, 0 });
    font.add("CharProcs", std::move(procedures));
    font.add("Encoding", Dictionary { { "Type", Name { "Encoding" } }, { "Differences", std::move(names) } });
    font.add("FirstChar", 0);
    // Has to be read before the widths are moved away. Three glyphs and the added "m" make four
    // widths, so this is 3.
    font.add("LastChar", widths.size() - 1);
    font.add("Widths", std::move(widths));
    // The forms were entered into the resources as the loop named them, so these are finished only
    // now.
    font.add("Resources", resources.finish().written(context));
    // The texts come from `speaks_for_itself`, so all runs must have been added by now. The added
    // "m" isn't in `glyphs_` and gets no text.
    font.add("ToUnicode", write_stream(context, to_unicode(glyphs_, CodeSize::OneByte)));
    // Tagged files must have a descriptor. The checks for a press take one without a program for a missing font.
    if (context.settings().tagging) {
        auto descriptor = context.new_ref();
        context.chunks.shared(Slot::Fonts).write(descriptor, font_descriptor(font_.face(), plain_name(font_.name())));
        font.add("FontDescriptor", descriptor);
    }
    // The glyphs have carried this reference since `add`, so content streams could name the font
    // before it was written.
    context.chunks.shared(Slot::Fonts).write(ref_, font);
}

}
