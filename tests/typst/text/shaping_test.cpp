#include "tests/typst/small_world.hpp"
#include "typst/caches.hpp"

#include <gtest/gtest.h>

namespace folvane::typst {

namespace {

TextStyle pagella()
{
    return { .families = { "TeX Gyre Pagella" }, .size = 1 };
}

TextLine one_line(std::string text, TextStyle const& style)
{
    Caches caches;
    Paragraph const paragraph { .pieces = { TextPiece { std::make_shared<std::string const>(std::move(text)), caches.text_styles.shared(style) } } };
    auto const lines = break_paragraph(paragraph, std::numeric_limits<double>::infinity(), SmallWorld(), caches);
    EXPECT_EQ(lines->size(), 1u);
    return lines->at(0);
}

}

TEST(Shaping, GivesWordsTheirWidths)
{
    auto small_caps = pagella(), lining = pagella(), old_style = pagella();
    small_caps.small_caps = true;
    lining.number_type = NumberType::Lining;
    old_style.number_type = NumberType::OldStyle;
    struct Case {
        std::string_view why, text;
        TextStyle style;
        double width;
    };
    Case const cases[] = {
        { "kerned, over the space too", "The Storm", pagella(), 4.579 },
        { "much to kern", "AVATAR", pagella(), 3.922 },
        { "a ligature of three letters", "office", pagella(), 2.366 },
        { "the face's own small capitals", "One", small_caps, 1.848 },
        { "figures as high as capitals", "1890", lining, 2.000 },
        { "figures that go up and down", "1890", old_style, 1.999 },
    };
    for (auto const& [why, text, style, width] : cases)
        EXPECT_NEAR(one_line(std::string(text), style).width, width, 0.0005) << why;

    auto ink = pagella();
    ink.top_edge = Edge::Bounds;
    EXPECT_NEAR(one_line("H", ink).above, 0.692, 0.0005);
    auto const frame = one_line("office", pagella()).frame;
    auto const& item = std::get<TextItem>(frame->items.at(0).kind);
    EXPECT_EQ(item.text, "office");
    EXPECT_EQ(item.glyphs.size(), 4u);
}

}
