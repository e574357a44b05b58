/*
 * Turns one laid-out page into SVG text by walking its frame item by item, so that later items lie
 * above earlier ones. Each kind of item has its own draw(), which appends to the shared text_;
 * groups lead back into the walk, either with a shifted origin or inside an element with a
 * transform. Clip paths gather in definitions_ meanwhile and are appended once the walk is over.
 * Pictures that can be shown end in draw_picture(), which embeds them as data. A PageDrawing
 * serves one page, since it gives its text away at the end.
 */
#include "typst/svg.hpp"

#include "base/base64.hpp"
#include "base/drawing.hpp"
#include "base/hash.hpp"
#include "base/match.hpp"
#include "base/pictures.hpp"
#include "typst/svg/writer.hpp"

#include <algorithm>
#include <cmath>
#include <hb-ot.h>
#include <map>
#include <numbers>
#include <set>
#include <utility>

namespace folvane::typst {

namespace {

using namespace svg;

class PageDrawing {
public:
    std::string draw(Page const& page)
    {
        auto const [width, height] = page.frame->size;
        // One unit of the viewBox is one point, as width and height repeat its numbers with "pt".
        // So all coordinates below are in points.
        text_ = "<svg xmlns=\"http://www.w3.org/2000/svg\" viewBox=\"0 0 ";
        add_number(text_, width);
        text_ += ' ';
        add_number(text_, height);
        text_ += "\" width=\"";
        add_number(text_, width);
        text_ += "pt\" height=\"";
        add_number(text_, height);
        text_ += "pt\">";
        if (page.fill)
            draw({}, ShapeItem { Rect { page.frame->size }, page.fill });
        draw(*page.frame, {});
        if (!definitions_.empty())
            text_ += "<defs>" + definitions_ + "</defs>";
        text_ += "</svg>";
        return std::move(text_);
    }

private:
    void draw(Frame const& frame, Point origin)
    {
        for (auto const& item : frame.items) {
            Point const at { origin.x + item.at.x, origin.y + item.at.y };
            std::visit([&](auto const& kind) { draw(at, kind); }, item.kind);
        }
    }

    void draw(Point at, Group const& group)
    {
        // A group that neither transforms nor clips needs no element; its items are drawn with
        // "at" as their origin.
        if (group.transform == Transform {} && !group.clip)
            return draw(*group.frame, at);
        auto transform = group.transform;
        // The place is added outside the group's own scaling: with a scale of 2 and at.x = 10, a
        // point at 3 lands at 2 * 3 + 10 = 16. The items inside then start from zero, or the place
        // would count twice.
        transform.tx += at.x;
        transform.ty += at.y;
        text_ += "<g";
        add_transform(text_, transform);
        if (group.clip) {
            // A clip path is measured in the coordinates of the element that refers to it, its
            // transform included, so it needs no shift by "at".
            auto const path = path_of(*group.clip);
            auto const id = defined("c", path, [&](std::string const& name) { return "<clipPath id=\"" + name + "\"><path d=\"" + path + "\"/></clipPath>"; });
            text_ += " clip-path=\"url(#" + id + ")\"";
        }
        text_ += '>';
        draw(*group.frame, {});
        text_ += "</g>";
    }

    void draw(Point at, TextItem const& item)
    {
        auto const scale = item.size / item.font->units_per_em;
        // One path for all glyphs: with an element for each, browsers need seven times as long to show a page.
        std::string path;
        double x = 0;
        for (auto const& glyph : item.glyphs) {
            // Each place is rounded to whole units from the exact running x, so the rounding
            // errors of a long line don't add up.
            Point const place { std::round((x + glyph.x_offset) * item.font->units_per_em), std::round(glyph.y_offset * item.font->units_per_em) };
            if (auto const& outline = outline_of(*item.font, glyph.id); !outline.empty()) {
                // The absolute move sets the glyph's origin, and the outline, which begins with a
                // relative move, goes on from there. So one cached text fits at any place.
                path += 'M';
                add_number(path, place.x);
                path += ' ';
                add_number(path, place.y);
                path += outline;
            } else
                draw_emoji({ at.x + scale * place.x, at.y - scale * place.y }, *item.font, glyph.id, scale);
            x += glyph.x_advance;
        }
        if (path.empty())
            return;
        text_ += "<path";
        add_transform(text_, { .sx = scale, .sy = -scale, .tx = at.x, .ty = at.y }); // the face's own units, upwards
        add_paint(text_, "fill", item.fill);
        add_attribute(text_, "d", path);
        text_ += "/>";
    }

    void draw(Point at, ShapeItem const& item)
    {
        // Each branch leaves its element open, because the paint and stroke attributes that follow
        // are the same for all shapes.
        auto draw_shape = Match {
            [&](Line const& line) {
                text_ += "<line";
                add_attribute(text_, "x1", at.x);
                add_attribute(text_, "y1", at.y);
                add_attribute(text_, "x2", at.x + line.to.x);
                add_attribute(text_, "y2", at.y + line.to.y);
            },
            [&](Rect const& rect) {
                text_ += "<rect";
                // SVG allows no negative sizes: a width of -10 at x = 50 becomes x = 40 with a
                // width of 10.
                add_attribute(text_, "x", at.x + std::min(rect.size.width, 0.0));
                add_attribute(text_, "y", at.y + std::min(rect.size.height, 0.0));
                add_attribute(text_, "width", std::abs(rect.size.width));
                add_attribute(text_, "height", std::abs(rect.size.height));
            },
            [&](Curve const& curve) {
                text_ += "<path";
                add_transform(text_, { .tx = at.x, .ty = at.y });
                add_attribute(text_, "d", path_of(curve));
            },
        };
        std::visit(draw_shape, item.shape);
        // Without the attribute SVG would fill the shape with black.
        if (!item.fill)
            add_attribute(text_, "fill", "none");
        else
            add_paint(text_, "fill", *item.fill);
        if (item.fill && item.rule == FillRule::EvenOdd)
            add_attribute(text_, "fill-rule", "evenodd");
        if (item.stroke)
            add_stroke(*item.stroke);
        text_ += "/>";
    }

    void add_stroke(Stroke const& stroke)
    {
        // The names must stand in the order of LineCap and LineJoin, whose values index them.
        constexpr std::string_view caps[] = { "butt", "round", "square" }, joins[] = { "miter", "round", "bevel" };
        add_paint(text_, "stroke", stroke.paint);
        add_attribute(text_, "stroke-width", stroke.thickness);
        // What equals SVG's default is left out: butt caps, miter joins and a miter limit of 4.
        if (stroke.cap != LineCap::Butt)
            add_attribute(text_, "stroke-linecap", caps[static_cast<int>(stroke.cap)]);
        if (stroke.join != LineJoin::Miter)
            add_attribute(text_, "stroke-linejoin", joins[static_cast<int>(stroke.join)]);
        else if (stroke.miter_limit != 4)
            add_attribute(text_, "stroke-miterlimit", stroke.miter_limit);
        if (stroke.dash.empty())
            return;
        std::string dash;
        for (auto const length : stroke.dash) {
            add_number(dash, length);
            dash += ' ';
        }
        dash.pop_back();
        add_attribute(text_, "stroke-dasharray", dash);
        if (stroke.dash_phase != 0)
            add_attribute(text_, "stroke-dashoffset", stroke.dash_phase);
    }

    void draw(Point at, ImageItem const& item)
    {
        auto const bytes = item.image->file.read(PictureFile::Use::Screen);
        if (!bytes)
            return draw_empty_frame(at, item.size);
        auto const& file = **bytes;
        auto const format = picture_format(file);
        if (!format)
            return draw_drawing(at, item);
        constexpr std::string_view types[] = { "image/png", "image/jpeg", "image/gif", "image/webp" };
        // Pixel pictures pass an orientation, 1 when their head can't be read; drawings pass none.
        // draw_picture() tells them apart by this.
        auto const info = picture_info(file);
        draw_picture(at, item.size, info ? info->orientation : 1, types[static_cast<int>(*format)], file);
    }

    void draw_empty_frame(Point at, Size size)
    {
        Color const grey { ColorSpace::Luma, { 0.6 } };
        draw(at, ShapeItem { .shape = Rect { size }, .stroke = Stroke { .paint = grey, .thickness = 0.5 } });
    }

    // What shows it here is a browser, which knows more of SVG than a press gets to see. So it is given the drawing that is
    // printed, and always as a picture, never as markup of this page.
    void draw_drawing(Point at, ImageItem const& item)
    {
        if (!item.image->drawing || !drawing::is_svg(*item.image->drawing))
            return draw_pdf(at, item);
        if (auto const plain = drawing::to_plain_svg(*item.image->drawing))
            return draw_picture(at, item.size, {}, "image/svg+xml", *plain);
        draw_empty_frame(at, item.size);
    }

    // No browser shows a PDF in a picture, so its page becomes pixels. Where it can't, a frame stands for it.
    void draw_pdf(Point at, ImageItem const& item)
    {
        constexpr double pixels_per_point = 2;
        // Each side is limited for itself: 300pt give 600 pixels, 3000pt stop at 4000. If that
        // changes the proportions, draw_picture() stretches the pixels back to the item's size.
        auto const pixels_of = [](double length) { return static_cast<std::uint32_t>(std::clamp(length * pixels_per_point, 1.0, 4000.0)); };
        PixelSize const size { pixels_of(item.size.width), pixels_of(item.size.height) };
        auto const pixels = item.image->drawing ? drawing::to_pixels(*item.image->drawing, size, std::nullopt) : fail("");
        if (auto const png = pixels ? write_png(*pixels, Packing::Quick) : fail(pixels.error()))
            return draw_picture(at, item.size, {}, "image/png", *png);
        draw_empty_frame(at, item.size);
    }

    // The orientation counts as in EXIF. Not every program minds it inside an SVG, so it is done here.
    void draw_picture(Point at, Size size, std::optional<int> orientation, std::string_view type, std::string_view file)
    {
        // What becomes of the stored picture's unit square.
        constexpr Transform turns[] = { {}, { -1, 0, 0, 1, 1, 0 }, { -1, 0, 0, -1, 1, 1 }, { 1, 0, 0, -1, 0, 1 }, { 0, 1, 1, 0, 0, 0 }, { 0, -1, 1, 0, 1, 0 },
            { 0, -1, -1, 0, 1, 1 }, { 0, 1, -1, 0, 0, 1 } };
        // Must be from 1 to 8, as it indexes the table above. From 5 on the stored picture lies on
        // its side.
        auto const turn = orientation.value_or(1);
        auto const lies = turn >= 5;
        text_ += "<image preserveAspectRatio=\"none\"";
        if (turn == 1) {
            add_attribute(text_, "x", at.x);
            add_attribute(text_, "y", at.y);
        } else {
            // Only the shift grows with the size; the rest turns or mirrors. Orientation 6 at 100
            // by 50: the picture is laid out 50 wide and 100 high, then x' = 100 - y and y' = x
            // make it fill 100 by 50.
            auto const& t = turns[turn - 1];
            add_transform(text_, { t.sx, t.kx, t.ky, t.sy, at.x + t.tx * size.width, at.y + t.ty * size.height });
        }
        // The turn is done by the transform above, so a browser must not apply the file's own
        // orientation a second time.
        if (orientation)
            add_attribute(text_, "style", "image-orientation:none");
        add_attribute(text_, "width", lies ? size.height : size.width);
        add_attribute(text_, "height", lies ? size.width : size.height);
        text_ += " href=\"data:";
        text_ += type;
        text_ += ";base64," + encode_base64(file) + "\"/>";
    }

    void draw(Point, LinkItem const&) { }
    void draw(Point, MarkItem const&) { }
    void draw(Point, TagItem const&) { }

    std::string const& outline_of(Font const& font, std::uint32_t glyph)
    {
        // The key holds the font's address, so fonts must live as long as this drawing. A std::map
        // never moves its entries, so the returned reference stays valid. Empty outlines are kept,
        // too.
        auto const [found, is_new] = outlines_.try_emplace({ &font, glyph });
        if (is_new)
            found->second = svg::outline_of(font, glyph);
        return found->second;
    }

    // Faces with coloured emoji hold pictures.
    void draw_emoji(Point at, Font const& font, std::uint32_t glyph, double scale)
    {
        auto* const shaper = font.shaper.get();
        // HarfBuzz hands over a reference that must be given back, which this pointer does. A
        // glyph without a picture, like a space, yields an empty blob and draws nothing.
        std::unique_ptr<hb_blob_t, decltype(&hb_blob_destroy)> const picture(hb_ot_color_glyph_reference_png(shaper, glyph), hb_blob_destroy);
        unsigned length = 0;
        auto const* const bytes = hb_blob_get_data(picture.get(), &length);
        hb_glyph_extents_t extents;
        // The extents count y upwards and their height is negative: a bearing of 800 and a height
        // of -1000 at scale 0.01 put the top 8pt above the baseline and make the picture 10pt
        // high.
        if (length > 0 && hb_font_get_glyph_extents(shaper, glyph, &extents))
            draw_picture({ at.x + scale * extents.x_bearing, at.y - scale * extents.y_bearing }, { scale * extents.width, -scale * extents.height }, 1, "image/png", { bytes, length });
    }

    // Several pages may stand in one HTML document, where an id counts for all of them. So it is made from what it
    // names: where two are equal, so is what they show.
    template <typename Write> std::string defined(char const* kind, std::string const& what, Write write)
    {
        // The letter in front keeps the id from beginning with a digit; 12 hexadecimal digits keep
        // 48 bits of the hash.
        auto const id = kind + hex_16(fnv1a_64(what)).substr(0, 12);
        // A clip path that is used again on the page gets the same id and no second definition.
        if (defined_.insert(id).second)
            definitions_ += write(id);
        return id;
    }

    std::string text_, definitions_;
    std::map<std::pair<Font const*, std::uint32_t>, std::string> outlines_; // the order of addresses never shows
    std::set<std::string> defined_;
};

}

std::string draw_svg(Page const& page) { return PageDrawing().draw(page); }

}
