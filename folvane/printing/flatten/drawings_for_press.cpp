// A drawing whose shapes are see-through, made solid for a press. Where they lie on the bare page, solid colours do, and it
// stays a drawing. Where they lie over one another, all up to the last of them becomes pixels, and what is drawn after it,
// the names on a map for one, stays lines and text. Whether that is right is not worked out but looked at.
#include "folvane/printing/flatten/drawings_for_press.hpp"
#include "base/base64.hpp"
#include "base/files.hpp"
#include "base/number.hpp"
#include "base/svg.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/printing/flatten.hpp"
#include "pdf_builder/interchange/embed.hpp"

#include <algorithm>

namespace folvane::flatten {

namespace {

constexpr double finer_for_lines = 2; // a photograph's pixels would show as steps

using SharedDrawing = std::shared_ptr<drawing::Drawing const>;
using pdf_builder::interchange::embed::PageNeeds;
using pdf_builder::interchange::embed::SourcePdf;

Result<PageNeeds> needs_of(std::string pdf)
{
    auto const source = TRY(SourcePdf::read(std::make_shared<std::string const>(std::move(pdf))));
    return source.needs(0);
}

Result<SharedDrawing> read_drawing(std::string text)
{
    return drawing::read(std::make_shared<std::string const>(std::move(text)));
}

bool is_see_through(drawing::Drawing const& drawing)
{
    auto const page = drawing::to_pdf(drawing, drawing::size(drawing));
    auto const needs = page ? needs_of(*page) : fail("");
    return needs && needs->transparency;
}

bool is_see_through(std::string text)
{
    auto const drawing = read_drawing(std::move(text));
    return drawing && is_see_through(**drawing);
}

// ---- What is drawn first, and what after it ----

constexpr std::string_view painting[] = { "path", "rect", "circle", "ellipse", "line", "polyline", "polygon", "text", "image", "use" };
constexpr std::string_view not_painted_in_place[] = { "defs", "symbol", "clipPath", "mask", "pattern", "marker", "linearGradient", "radialGradient", "filter", "style" };

// Keeps the shapes whose number, counted in the order in which they are painted, is wanted; and groups that still hold one.
template <typename Wanted> void keep_shapes(svg::Node& node, std::size_t& painted, Wanted const& wanted)
{
    std::erase_if(node.children, [&](svg::Node& child) {
        if (child.name.empty() || std::ranges::count(not_painted_in_place, child.name))
            return false;
        if (std::ranges::count(painting, child.name))
            return !wanted(painted++);
        auto const had_children = !child.children.empty();
        keep_shapes(child, painted, wanted);
        return had_children && std::ranges::all_of(child.children, [](svg::Node const& left) { return left.name.empty(); });
    });
}

template <typename Wanted> std::string with_shapes(svg::Node drawing, Wanted const& wanted)
{
    std::size_t painted = 0;
    keep_shapes(drawing, painted, wanted);
    return svg::write(drawing);
}

std::size_t shapes_in(svg::Node drawing)
{
    std::size_t painted = 0;
    keep_shapes(drawing, painted, [](std::size_t) { return true; });
    return painted;
}

struct InkBounds {
    std::uint32_t left, top;
    PixelSize size;
};

std::optional<InkBounds> bounds_of_ink(Pixels const& pixels, Rgb page)
{
    auto const [width, height] = pixels.size;
    std::uint32_t left = width, top = height, right = 0, bottom = 0;
    for (std::uint32_t y = 0; y < height; ++y) {
        for (std::uint32_t x = 0; x < width; ++x) {
            if (!std::equal(page.begin(), page.end(), &pixels.samples[(std::size_t { y } * width + x) * 3]))
                left = std::min(left, x), top = std::min(top, y), right = std::max(right, x + 1), bottom = y + 1;
        }
    }
    return right == 0 ? std::nullopt : std::optional(InkBounds { left, top, { right - left, bottom - top } });
}

// The pixels as a picture that lies under the rest of the drawing.
Result<std::string> laid_under(svg::Node rest, Pixels const& pixels, Size drawn, Rgb page)
{
    constexpr double units_in_a_point = 96.0 / 72;
    auto const width = drawn.width * units_in_a_point, height = drawn.height * units_in_a_point;
    auto const size = [&](svg::Node& node, double across, double down) {
        node.set("width", shortest_decimal(across));
        node.set("height", shortest_decimal(down));
    };
    svg::Node root { "svg" };
    size(root, width, height);
    root.set("viewBox", "0 0 " + shortest_decimal(width) + " " + shortest_decimal(height));
    if (auto const ink = bounds_of_ink(pixels, page)) {
        auto const across = width / pixels.size.width, down = height / pixels.size.height;
        svg::Node picture { "image" };
        picture.set("x", shortest_decimal(ink->left * across));
        picture.set("y", shortest_decimal(ink->top * down));
        size(picture, ink->size.width * across, ink->size.height * down);
        picture.set("preserveAspectRatio", "none");
        picture.set("xlink:href", "data:image/png;base64," + encode_base64(TRY(write_png(cropped(pixels, ink->left, ink->top, ink->size), Packing::Quick))));
        root.children.push_back(std::move(picture));
    }
    size(rest, width, height);
    root.children.push_back(std::move(rest));
    return svg::write(root);
}

// Nothing when the last shape of all is see-through, or when the parts don't make up the whole.
Result<std::optional<std::string>> partly_in_pixels(std::string_view text, drawing::Drawing const& whole, rasterise::Options const& print)
{
    auto const root = svg::read(text);
    if (!root)
        return std::nullopt;
    std::size_t const all = shapes_in(*root);
    std::size_t under = 1, enough = all; // how many shapes have to become pixels, at least and at most
    while (under < enough) {
        auto const middle = (under + enough) / 2;
        if (is_see_through(with_shapes(*root, [&](std::size_t shape) { return shape >= middle; })))
            under = middle + 1;
        else
            enough = middle;
    }
    if (under >= all)
        return std::nullopt;

    auto const first = TRY(read_drawing(with_shapes(*root, [&](std::size_t shape) { return shape < under; })));
    auto rest = *root;
    std::size_t painted = 0;
    keep_shapes(rest, painted, [&](std::size_t shape) { return shape >= under; });
    auto combined = TRY(laid_under(std::move(rest), TRY(rasterise::draw(*first, print)), drawing::size(whole), print.page));
    auto const drawn = read_drawing(combined);
    auto const is_right = drawn && rasterise::look_alike(**drawn, whole, print.page) && !is_see_through(combined);
    return is_right ? std::optional(std::move(combined)) : std::nullopt;
}

// Greys in three channels would be mixed from all inks of a press.
Pixels as_grey_if_neutral(Pixels rgb)
{
    auto& samples = rgb.samples;
    for (std::size_t at = 0; at < samples.size(); at += 3) {
        if (samples[at] != samples[at + 1] || samples[at] != samples[at + 2])
            return rgb;
    }
    auto const count = samples.size() / 3;
    for (std::size_t pixel = 0; pixel < count; ++pixel)
        samples[pixel] = samples[pixel * 3];
    samples.resize(count);
    rgb.channels = 1;
    return rgb;
}

Result<Copy> store_pixels(Path const& picture, drawing::Drawing const& drawing, Path const& folder, rasterise::Options const& print)
{
    auto pixels = TRY(in_context("drawing " + picture.string() + " into pixels", rasterise::draw(drawing, print)));
    return book_pictures::store_copy(picture, folder, "-on-the-page.png", TRY(write_png(as_grey_if_neutral(std::move(pixels)), Packing::Quick)));
}

}

Result<Copy> flat_svg(Path const& picture, Path const& folder, rasterise::Options print)
{
    auto const text = files::read_to_string(picture);
    auto const whole = text ? read_drawing(*text) : fail("");
    if (!whole || !is_see_through(**whole))
        return std::nullopt;
    print.resolution *= finer_for_lines;
    print.filters = rasterise::filters_in(*text);

    auto const as_drawing = [&](std::string const& solid) { return book_pictures::store_copy(picture, folder, "-on-the-page.svg", solid); };
    if (auto const solid = flatten_drawing(*text, print.page)) {
        auto const drawn = read_drawing(*solid);
        if (drawn && rasterise::look_alike(**drawn, **whole, print.page))
            return as_drawing(*solid);
    }
    if (auto const mixed = TRY(partly_in_pixels(*text, **whole, print)))
        return as_drawing(*mixed);
    return store_pixels(picture, **whole, folder, print);
}

Result<Copy> flat_pdf(Path const& picture, Path const& folder, rasterise::Options print, Transparency transparency)
{
    auto const file = files::read(picture);
    auto const needs = file ? needs_of(*file) : fail("");
    auto const is_too_new = needs && needs->version > pdf_builder::configure::PdfVersion::Pdf14;
    if (!needs || !(is_too_new || (needs->transparency && transparency == Transparency::Refused)))
        return std::nullopt;
    print.resolution *= finer_for_lines;
    auto const page = TRY(in_context("reading " + picture.string(), read_drawing(*file)));
    return store_pixels(picture, *page, folder, print);
}

}
