#include "base/svg.hpp"

#include <gmock/gmock.h>

namespace {

using namespace folvane;
using testing::HasSubstr;
using testing::Not;

std::string written(std::string_view drawing) { return svg::write(svg::read(drawing).value()); }

TEST(Svg, HoldsOnlyWhatShows)
{
    auto const drawing = written("<!DOCTYPE svg [<!ENTITY ns 'http://ns.example.org/'>]><svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' xmlns:i='&ns;' onload='x()'>"
                                 "<i:note/><script>x()</script><a xlink:href='javascript:x()'><rect width='9' id='Layer 1' i:label='a' data-name='b' fill='url(#Grey 2)'/></a>"
                                 "<linearGradient id='Grey 2'/><style>@import url(http://a); .b { fill: url(#Grey 2) } @font-face { src: url(c) } .d &gt; e {}</style></svg>");
    EXPECT_EQ(drawing,
        "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\"><g><rect width=\"9\" id=\"id-Layer_1\" fill=\"url(#id-Grey_2)\" height=\"0\"/></g>"
        "<linearGradient id=\"id-Grey_2\"/><style> .b { fill: url(#Grey 2) }  .d &gt; e {}</style></svg>");
    EXPECT_THAT(written("<svg><switch> <foreignObject/><g requiredExtensions='x'/><text>Start</text><text>This is no SVG.</text></switch></svg>"), HasSubstr("<g><text>Start</text></g>"));
    EXPECT_FALSE(svg::read("<svg><g></svg>"));
    EXPECT_EQ(svg::read("<html/>").error().causes, std::vector<std::string> { "It is no drawing." });
}

TEST(Svg, TellsWhenWordsAreLost)
{
    constexpr std::string_view html = "<foreignObject><div xmlns='http://www.w3.org/1999/xhtml'>Start</div></foreignObject>";
    struct Case {
        std::string_view why;
        std::string content;
        bool loses_words;
    };
    Case const cases[] = {
        { "a label as web pages have it", std::string(html), true },
        { "words that flow into a frame", "<flowRoot><flowRegion/><flowPara>Start</flowPara></flowRoot>", true },
        { "no words", "<foreignObject> <p/> </foreignObject>", false },
        { "the same words again", "<switch>" + std::string(html) + "<text>Start</text></switch>", false },
        { "no other words", "<switch>" + std::string(html) + "</switch>", true },
        { "other words elsewhere", std::string(html) + "<switch><foreignObject/><text>End</text></switch>", true },
    };
    for (auto const& [why, content, loses_words] : cases)
        EXPECT_EQ(svg::loses_words("<svg xmlns='http://www.w3.org/2000/svg'>" + content + "</svg>"), loses_words) << why;
}

TEST(Svg, CarriesThePicturesThatItLinksTo)
{
    constexpr std::string_view text = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink'><image xlink:href='a%20b.png'/><image href='gone.png'/><image href='data:x'/></svg>";
    EXPECT_TRUE(svg::links_to_pictures(text));
    EXPECT_FALSE(svg::links_to_pictures("<svg><image xlink:href=\"data:image/png;base64,AA\"/></svg>"));
    auto root = svg::read(text).value();
    ASSERT_TRUE(svg::carry_linked_pictures(root, [](std::string const& name) { return name == "a b.png" ? std::optional<std::string>("\x89PNG\r\n\x1A\n") : std::nullopt; }));
    EXPECT_THAT(svg::write(root), testing::AllOf(HasSubstr("xlink:href=\"data:image/png;base64,iVBORw0KGgo=\""), Not(HasSubstr("gone")), HasSubstr("href=\"data:x\"")));
}

}
