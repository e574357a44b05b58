/*
 * Builds the pieces of text that an SVG page consists of: numbers, attributes, paints, transforms
 * and paths. The add functions append to a text that the caller owns. Glyph outlines come from
 * HarfBuzz, which calls an OutlinePen through a table of functions, one step at a time.
 */
#include "typst/svg/writer.hpp"

#include "base/number.hpp"

#include <algorithm>
#include <cmath>
#include <hb.h>
#include <initializer_list>
#include <iterator>
#include <utility>

namespace folvane::typst::svg {

namespace {

void add_point(std::string& path, double x, double y)
{
    add_number(path, x);
    path += ' ';
    add_number(path, y);
}

// Writes an outline with steps from point to point: its text is the same wherever the glyph stands.
struct OutlinePen {
    std::string path {};
    Point at {}, start {};

    void step(char kind, std::initializer_list<Point> points)
    {
        path += kind;
        // A relative command counts all its points, control points too, from where the step began,
        // so "at" moves only after the loop. At least one point is needed.
        for (auto const& point : points) {
            add_step(point.x - at.x);
            add_step(point.y - at.y);
        }
        at = *std::prev(points.end());
        if (kind == 'm')
            start = at;
    }

    void close()
    {
        path += 'z';
        // After "z" SVG goes on from the start of the closed contour, so the next step must be
        // measured from there.
        at = start;
    }

private:
    void add_step(double value)
    {
        // A space is needed only where no letter or minus sign parts two numbers: 10 and 5 become
        // "10 5", 10 and -5 become "10-5".
        if (auto const last = path.back(); value >= 0 && last >= '0' && last <= '9')
            path += ' ';
        add_number(path, value);
    }
};

OutlinePen& pen(void* data) { return *static_cast<OutlinePen*>(data); }

hb_draw_funcs_t* outline_functions()
{
    auto* const functions = hb_draw_funcs_create();
    hb_draw_funcs_set_move_to_func(
        functions, [](auto*, void* data, auto*, float x, float y, void*) { pen(data).step('m', { { x, y } }); }, nullptr, nullptr);
    hb_draw_funcs_set_line_to_func(
        functions, [](auto*, void* data, auto*, float x, float y, void*) { pen(data).step('l', { { x, y } }); }, nullptr, nullptr);
    hb_draw_funcs_set_quadratic_to_func(
        functions, [](auto*, void* data, auto*, float ax, float ay, float x, float y, void*) { pen(data).step('q', { { ax, ay }, { x, y } }); }, nullptr, nullptr);
    hb_draw_funcs_set_cubic_to_func(
        functions, [](auto*, void* data, auto*, float ax, float ay, float bx, float by, float x, float y, void*) { pen(data).step('c', { { ax, ay }, { bx, by }, { x, y } }); }, nullptr, nullptr);
    hb_draw_funcs_set_close_path_func(
        functions, [](auto*, void* data, auto*, void*) { pen(data).close(); }, nullptr, nullptr);
    hb_draw_funcs_make_immutable(functions);
    return functions;
}

}

void add_number(std::string& text, double value)
{
    auto const rounded = std::round(value * 1000) / 1000;
    // Rounding -0.0002 gives minus zero, which would be written with its sign, so it is replaced
    // by a plain 0.
    text += shortest_decimal(rounded == 0 ? 0.0 : rounded);
}

void add_attribute(std::string& text, std::string_view name, double value)
{
    text.append(" ").append(name).append("=\"");
    add_number(text, value);
    text += '"';
}

void add_attribute(std::string& text, std::string_view name, std::string_view value) { text.append(" ").append(name).append("=\"").append(value).append("\""); }

void add_paint(std::string& text, std::string_view property, Paint const& paint)
{
    auto const shown = representative_color(paint);
    if (!shown)
        return add_attribute(text, property, "none");
    auto const colour = to_srgb(*shown);
    std::string value = "#";
    for (auto const part : std::span(colour.parts).first(3)) {
        // 0.5 gives 127.5, rounded to 128 and written as "80". Clamping keeps the byte within 0 to
        // 255, since its two halves index the digits.
        auto const byte = static_cast<int>(std::lround(std::clamp(part, 0.0, 1.0) * 255));
        value += "0123456789abcdef"[byte / 16];
        value += "0123456789abcdef"[byte % 16];
    }
    add_attribute(text, property, value);
    if (colour.alpha < 1)
        add_attribute(text, std::string(property) + "-opacity", colour.alpha);
}

void add_transform(std::string& text, Transform const& transform)
{
    text += " transform=\"matrix(";
    // SVG wants the matrix column by column, hence ky before kx. It gets six decimals, because a
    // glyph scale like 11 / 2048 = 0.005371 would shrink to 0.005 with three.
    for (auto const value : { transform.sx, transform.ky, transform.kx, transform.sy, transform.tx, transform.ty }) {
        text += shortest_decimal(std::round(value * 1e6) / 1e6 + 0.0);
        text += ' ';
    }
    text.back() = ')';
    text += '"';
}

std::string path_of(Curve const& curve)
{
    std::string path;
    for (auto const& [kind, points] : curve) {
        // The points of each kind of step, in the order of the letters below; both must follow the
        // order of the kind's values.
        constexpr std::size_t count[] = { 1, 1, 3, 0 };
        path += "MLCZ"[static_cast<int>(kind)];
        for (std::size_t i = 0; i < count[static_cast<int>(kind)]; ++i) {
            if (i > 0)
                path += ' ';
            add_point(path, points[i].x, points[i].y);
        }
    }
    return path;
}

std::string outline_of(Font const& font, std::uint32_t glyph)
{
    // Built at the first call and kept for the life of the program, so all glyphs share it.
    static auto* const functions = outline_functions();
    OutlinePen pen;
    hb_font_get_glyph_shape(font.shaper.get(), glyph, functions, &pen);
    return std::move(pen.path);
}

}
