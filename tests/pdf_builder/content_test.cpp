/*
 * Checks which PDF operators and objects come out when paths are drawn on a surface. Most tests
 * hand drawn a function that paints, get the written file back as a string, and then compare its
 * first content stream, which operators turns into one line, or look for pieces of dictionaries in
 * it. The tests about several pages or about faults handle a Document themselves, and there a page
 * has to be finished before the next one starts and before the document is finished.
 */
#include "tests/pdf_builder/written_file.hpp"

#include "base/internal_fault.hpp"
#include "base/text.hpp"

#include <functional>

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;
using graphics::color::Cmyk;
using graphics::color::Luma;
using graphics::color::Rgb;
using graphics::paint::BlendMode;
using graphics::paint::Fill;
using graphics::paint::FillRule;
using graphics::paint::LineCap;
using graphics::paint::LineJoin;
using graphics::paint::Stroke;
using surface::Surface;

// rect takes two opposite corners, so the far one is worked out from the size: box(1, 0, 2, 4)
// reaches from (1, 0) to (3, 4).
geom::Path box(double x, double y, double width, double height) { return *geom::PathBuilder().rect({ x, y, x + width, y + height }).finish(); }
geom::Path line(Point from, Point to) { return *geom::PathBuilder().move_to(from).line_to(to).finish(); }

// The operators of the first stream, in one line.
std::string operators(std::string_view file)
{
    // 7 is the length of the word with its line break. The first match counts, so whoever wants a
    // later stream passes the file from that object on, as CombinesTransformsInTheirOrder does for
    // its group.
    auto start = file.find("stream\n") + 7;
    return replace_all(file.substr(start, file.find("\nendstream") - start), "\n", "; ");
}

// In StandsForItself text is what follows upright, in LeavesOutWhatIsInvisible it is the whole
// stream.
struct Drawing {
    char const* why;
    std::function<void(Surface&)> draw;
    std::string_view text;
};

// The pages of these tests are 100 points high, so each drawing begins with this.
constexpr std::string_view upright = "q; 1 0 0 -1 0 100 cm; ";

TEST(Content, StandsForItself)
{
    // In the last case the control points of the cubic curve lie two thirds of the way from each
    // end to the quadratic one at (3, 3): from (0, 0) that is (2, 2), and from (6, 0) it is (4,
    // 2).
    Drawing const drawings[] = {
        { "black when nothing is set", [](Surface& surface) { surface.draw_path(box(0, 0, 2, 1)); },
            "0 g; 0 0 m; 2 0 l; 2 1 l; 0 1 l; h; f; Q" },
        { "a fill and a stroke in one go",
            [](Surface& surface) {
                // Colour bytes are divided by 255, so 51 becomes 0.2. The even-odd rule shows in
                // the star of B*.
                surface.set_fill(Fill { .paint = Rgb { 255, 0, 51 }, .rule = FillRule::EvenOdd });
                surface.set_stroke(Stroke { .paint = Cmyk { 0, 255, 0, 0 }, .width = 2, .miter_limit = 4, .cap = LineCap::Round, .join = LineJoin::Bevel, .dash = { { { 3, 1 }, 0.5F } } });
                surface.draw_path(box(0, 0, 2, 1));
            },
            "1 0 0.2 rg; 0 1 0 0 K; 2 w; 4 M; 1 J; 2 j; [3 1] 0.5 d; 0 0 m; 2 0 l; 2 1 l; 0 1 l; h; B*; Q" },
        { "usual lines need no settings",
            [](Surface& surface) {
                // A stroke set alone takes away the black fill that a path gets when nothing is
                // set, so S ends the drawing and not B.
                surface.set_stroke(Stroke {});
                surface.draw_path(box(0, 0, 2, 1));
            },
            "0 G; 0 0 m; 2 0 l; 2 1 l; 0 1 l; h; S; Q" },
        { "a line has nothing to fill",
            [](Surface& surface) {
                // The fill vanishes together with its colour: no g is written for a path without
                // an area.
                surface.set_fill(Fill {});
                surface.set_stroke(Stroke {});
                surface.draw_path(line({ 0, 0 }, { 3, 4 }));
            },
            "0 G; 0 0 m; 3 4 l; S; Q" },
        { "a quadratic curve becomes a cubic one", [](Surface& surface) { surface.draw_path(*geom::PathBuilder().move_to({ 0, 0 }).quad_to({ 3, 3 }, { 6, 0 }).finish()); },
            "0 g; 0 0 m; 2 2 4 2 6 0 c; f; Q" },
    };
    for (auto const& [why, draw, text] : drawings)
        EXPECT_EQ(operators(drawn(draw, readable_settings(), { 50, 100 })), std::string(upright) + std::string(text)) << why;
}

TEST(Content, LeavesOutWhatIsInvisible)
{
    Drawing const drawings[] = {
        { "a point", [](Surface& surface) { surface.draw_path(line({ 1, 1 }, { 1, 1 })); }, "" },
        { "a line without a stroke", [](Surface& surface) { surface.draw_path(line({ 0, 0 }, { 9, 9 })); }, "" },
        { "a group that lets nothing through",
            [](Surface& surface) {
                surface.push_opacity(1);
                surface.push_blend_mode(BlendMode::Normal);
                surface.pop();
                surface.pop();
            },
            "" },
    };
    // The expected text lacks even the upright prefix, since the page is turned over only once
    // something is drawn.
    for (auto const& [why, draw, text] : drawings)
        EXPECT_EQ(operators(drawn(draw)), text) << why;
}

// A turned page that is mirrored, moved and clipped inside a group: each transform acts in its place.
TEST(Content, CombinesTransformsInTheirOrder)
{
    auto file = drawn([](Surface& surface) {
        surface.push_transform(geom::translation(10, 20));
        surface.push_isolated();
        // This maps (x, y) to (-y, x), so the corner (3, 4) of the clip becomes (-4, 3) in the
        // group.
        surface.push_transform({ .sx = 0, .kx = -1, .ky = 1, .sy = 0 }); // a quarter turn
        surface.push_clip_path(box(1, 0, 2, 4), FillRule::NonZero);
        surface.push_transform(geom::scale(1, -1));
        surface.draw_path(box(0, 0, 5, 5));
        for (int pushed = 0; pushed < 5; ++pushed)
            surface.pop();
    });
    // The page is 100 high, so a move down by 20 ends at 80. The transforms pushed inside the
    // group don't show here but in the stream of the group.
    EXPECT_EQ(operators(file), "q; 1 0 0 -1 10 80 cm; /x0 Do; Q");
    auto group = std::string_view(file).substr(file.find("/Subtype /Form"));
    // The clip is written with its points already turned, while the drawing gets a cm: the mirror
    // first takes (x, y) to (x, -y), and the quarter turn then takes that to (y, x).
    EXPECT_EQ(operators(group), "q; 0 1 m; 0 3 l; -4 3 l; -4 1 l; h; W; n; q; 0 1 1 0 0 0 cm; 0 g; 0 0 m; 5 0 l; 5 5 l; 0 5 l; h; f; Q; Q");
    // The box is that of the drawing and isn't cut down by the clip, which ends at x = 0.
    EXPECT_TRUE(group.contains("/BBox [0 0 5 5]")) << group;
}

TEST(Content, SharesEqualObjects)
{
    document::Document document(readable_settings());
    for (int pages = 0; pages < 2; ++pages) {
        auto page = document.start_page();
        for (int drawings = 0; drawings < 2; ++drawings) {
            page.surface().push_opacity(0.5F);
            page.surface().draw_path(box(0, 0, 9, 9));
            page.surface().pop();
        }
        page.finish();
    }
    auto file = finished(std::move(document));
    // split returns one piece more than there are matches, so 2 means a single form and, below, 5
    // means four uses.
    EXPECT_EQ(split(file, "/Subtype /Form").size(), 2U) << "one form";
    EXPECT_EQ(split(file, "/Type /ExtGState").size(), 2U) << "one graphics state";
    EXPECT_TRUE(file.contains("/ca 0.5\n  /CA 0.5"));
    EXPECT_EQ(split(file, "/g0 gs\n/x0 Do").size(), 5U) << "drawn four times";
    EXPECT_TRUE(file.contains("/S /Transparency\n    /I true\n    /CS /DeviceRGB"));
}

TEST(Content, PaintsATranslucentStrokeOverItsFill)
{
    auto file = drawn([](Surface& surface) {
        surface.set_fill(Fill {});
        surface.set_stroke(Stroke { .opacity = 0.5F });
        surface.draw_path(box(0, 0, 9, 9));
    });
    // The fill is closed off with Q before the stroke opens its own q, as a joint B would give the
    // stroke no chance to show the fill through it.
    EXPECT_TRUE(operators(file).contains("h; f; Q; q;")) << operators(file);
    EXPECT_TRUE(operators(file).ends_with("h; S; Q")) << operators(file);
}

TEST(Content, NamesProfilesWhereDeviceColourIsAvoided)
{
    auto draw = [](Surface& surface) {
        surface.set_fill(Fill { .paint = Rgb { 255, 0, 0 } });
        surface.draw_path(box(0, 0, 9, 9));
        surface.set_fill(Fill { .paint = graphics::color::SpecialColor { { .name = "Gold" }, Luma { 51 } } });
        surface.draw_path(box(0, 0, 9, 9));
    };
    auto settings = readable_settings();
    auto plain = drawn(draw, settings);
    EXPECT_TRUE(operators(plain).contains("; 1 0 0 rg; "));
    EXPECT_FALSE(plain.contains("ICCBased"));
    EXPECT_TRUE(plain.contains("[/Separation /Gold /DeviceGray <<"));

    settings.avoid_device_color = true;
    auto managed = drawn(draw, settings);
    EXPECT_TRUE(operators(managed).contains("; /c0 cs; 1 0 0 scn; ")) << operators(managed);
    // Three pieces mean two profiles: one for the red and one for the grey that stands in for
    // Gold.
    EXPECT_EQ(split(managed, "[/ICCBased").size(), 3U) << "sRGB and grey";
    EXPECT_FALSE(managed.contains("/Device"));
}

TEST(Content, FaultsWhenAGroupIsLeftOpen)
{
    document::Document document;
    auto page = document.start_page();
    page.surface().push_opacity(0.5F);
    EXPECT_THROW(page.finish(), InternalFault);
    // The failed finish leaves the page open, so the document faults as well.
    EXPECT_THROW(std::move(document).finish(), InternalFault) << "an unfinished page";

    // A new document is needed, because the first was given away to its finish.
    document::Document other;
    auto stand_alone = other.start_page();
    EXPECT_THROW(stand_alone.surface().pop(), InternalFault);
    // stand_alone is still open at this point and has to be, or a second page would be allowed.
    EXPECT_THROW(other.start_page(), InternalFault) << "two pages at once";
}

}
