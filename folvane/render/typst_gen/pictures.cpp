#include "folvane/render/typst_gen/pictures.hpp"
#include "folvane/locale_words.hpp"
#include "folvane/render/page_marks.hpp"
#include "folvane/render/typst_gen/references.hpp"

#include "base/files.hpp"
#include "base/number.hpp"
#include "base/picture_head.hpp"
#include "base/text.hpp"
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

void emit_image(TypstContext const& context, ir::Image const& image, Stays stays, std::string& out)
{
    auto const path = picture_path(context, image.src);
    if (!path)
        return;
    if (context.pictures_as_they_are)
        return fill(out, "#image({})", typst_string(*path));
    auto const width = image.width ? std::to_string(*image.width) + "%" : image.full_page ? "100%"
                                                                                          : "80%";
    auto const picture = filled("image({}, width: {})", typst_string(*path), width);
    if (image.caption) {
        fill(out, "#figure({}, caption: [#({})]{}){}", picture, code_of(context, *image.caption), supplement(locale_words(context.book.meta.language).figure), label_markup(image.label.value_or("")));
        return;
    }
    auto const space = space_and_snap(context, "1.4em");
    auto const* sticky = stays == Stays::WithNext ? "sticky: true, " : "";
    auto const* own_sticky = context.grid_leading > 0 ? "" : sticky; // on the grid it would stand at the foot of its lines, as a heading does
    auto const block = filled("#block({}above: {}, below: {}, width: 100%, align(center, {}))", own_sticky, space.own, space.own, picture);
    set_off_block(context, block, "1.4em", out, sticky);
}

// Side by side: icons as small as they are, all else as wide as there is room.
static std::string row_code(TypstContext const& context, picture_rows::Row const& row, std::string_view width_of_large)
{
    std::vector<std::string> pictures;
    std::vector<std::optional<Size>> sizes;
    auto are_icons = true;
    for (auto const* picture : row) {
        auto const path = picture_path(context, picture->src);
        if (!path)
            continue;
        auto const size = size_on_screen(context.root_folder / path->substr(1));
        auto const icon_height = picture_rows::icon_height(size);
        auto const extent = icon_height ? filled(", height: {}pt", fixed_decimals(*icon_height, 2)) : std::string(width_of_large);
        pictures.push_back(filled("image({}{})", typst_string(*path), extent));
        sizes.push_back(size);
        are_icons &= icon_height.has_value();
    }
    if (pictures.empty())
        return {};
    std::vector<std::string> columns(pictures.size(), "auto");
    if (!are_icons && !width_of_large.empty())
        std::ranges::transform(picture_rows::shares_of_width(sizes), columns.begin(), [](double share) { return fixed_decimals(share * 100, 2) + "fr"; });
    return filled("grid(columns: ({},), column-gutter: 0.8em, {})", join(columns, ", "), join(pictures, ", "));
}

void emit_picture_row(TypstContext const& context, picture_rows::Row const& row, std::string& out)
{
    auto const* width = context.pictures_as_they_are ? "" : row.size() == 1 ? ", width: 80%"
                                                                            : ", width: 100%";
    auto const pictures = row_code(context, row, width);
    if (pictures.empty())
        return;
    if (context.pictures_as_they_are) {
        out += "#" + pictures;
        return;
    }
    auto const space = space_and_snap(context, "1.4em");
    auto const block = filled("#block(above: {}, below: {}, width: 100%, align(center, {}))", space.own, space.own, pictures);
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
