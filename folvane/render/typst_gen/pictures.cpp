#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/render/page_marks.hpp"
#include "folvane/render/typst_gen/references.hpp"

#include "base/files.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/render/typst_gen/grid.hpp"
#include "folvane/render/typst_gen/inlines.hpp"
#include "folvane/render/typst_gen/source.hpp"

#include <algorithm>

namespace folvane::render::typst_gen {

std::optional<std::string> picture_path(TypstContext const& context, std::string_view source)
{
    if (!ir::names_a_file(source))
        return {};
    auto const picture = files::canonicalize(context.book_folder / source);
    auto const root = files::canonicalize(context.root_folder);
    if (!picture || !root || files::is_dir(*picture))
        return {};
    auto const path = book_pictures::picture_variant(*picture, "pdf", context.book_folder).lexically_relative(*root);
    if (path.empty() || *path.begin() == "..")
        return {};
    return "/" + path.generic_string();
}

void emit_image(TypstContext const& context, ir::Image const& image, std::string& out)
{
    auto const path = picture_path(context, image.src);
    if (!path)
        return;
    auto const width = image.width ? std::to_string(*image.width) + "%" : image.full_page ? "100%"
                                                                                          : "80%";
    auto const picture = filled("image({}, width: {})", typst_string(*path), width);
    if (image.caption) {
        fill(out, "#figure({}, caption: [#({})]{}){}", picture, code_of(context, *image.caption), supplement(locale_words(context.book.meta.language).figure), label_markup(image.label.value_or("")));
        return;
    }
    auto const space = space_and_snap(context, "1.4em");
    auto const block = filled("#block(above: {}, below: {}, width: 100%, align(center, {}))", space.own, space.own, picture);
    set_off_block(context, block, "1.4em", out);
}

void emit_plate(TypstContext const& context, ir::Plate const& plate, std::string& out)
{
    auto const page = [&](std::string& out) { emit_plate_page(context, plate, out); };
    if (!picture_path(context, plate.src))
        return;
    auto const on_right_hand_page = theme::text(context.design, "plate.starts_on") == "recto";
    fill(out, "{}\n{}\n#pagebreak(weak: true)", on_right_hand_page ? "#vn-recto-break()" : "#pagebreak(weak: true)", page);
}

void emit_plate_page(TypstContext const& context, ir::Plate const& plate, std::string& out)
{
    auto const path = picture_path(context, plate.src);
    if (!path)
        return;
    auto const picture = filled(R"(align(center + horizon, image({}, fit: "contain", width: 100%, height: 100%)))", typst_string(*path));
    auto const body = [&](std::string& out) {
        if (!plate.caption)
            return fill(out, "#{}", picture);
        fill(out, "#grid(rows: (1fr, auto), row-gutter: {},\n  {},\n  align(center, text(size: {}, fill: muted)[#({})]),\n)",
            design_code(theme::text(context.design, "plate.caption_gap")), picture,
            design_code(theme::text(context.design, "plate.caption_size")), code_of(context, *plate.caption));
    };
    fill(out, "#metadata(none) <vn-blind>\n#metadata(none) <{}>\n#block(width: 100%, height: 100%)[\n{}\n]", page_marks::ink, body);
}

}
