/*
 * Sends small drawings through svg::read, which cleans them into a tree, and svg::write, which
 * turns the tree back into text. Comparing the text therefore checks both at once. The first two
 * tests show what is dropped and what must survive, the third asks the raw text whether words
 * would be lost, and the last changes the tree between reading and writing to embed linked
 * pictures.
 */
#include "base/svg.hpp"

#include <gmock/gmock.h>

namespace {

using namespace folvane;
using testing::HasSubstr;
using testing::Not;

// A drawing that is refused throws in value(), so this is only for drawings that must be readable.
std::string written(std::string_view drawing) { return svg::write(svg::read(drawing).value()); }

TEST(Svg, HoldsOnlyWhatShows)
{
    // The namespace of the i: names is reached through an entity, so it has to be resolved before
    // those names can be told from SVG's own.
    auto const drawing = written("<!DOCTYPE svg [<!ENTITY ns 'http://ns.example.org/'>]><svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink' xmlns:i='&ns;' onload='x()'>"
                                 "<i:note/><script>x()</script><a xlink:href='javascript:x()'><rect width='9' id='Layer 1' i:label='a' data-name='b' fill='url(#Grey 2)'/></a>"
                                 "<linearGradient id='Grey 2'/><style>@import url(http://a); .b { fill: url(#Grey 2) } @font-face { src: url(c) } .d &gt; e {}</style></svg>");
    // The link becomes a plain group around its content. An id with a space is renamed and the
    // fill that refers to it follows: "Grey 2" is "id-Grey_2" in both. A rectangle without a
    // height gets 0. In the style, @import and @font-face go, and the rules around them stay.
    EXPECT_EQ(drawing,
        "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\"><g><rect width=\"9\" id=\"id-Layer_1\" fill=\"url(#id-Grey_2)\" height=\"0\"/></g>"
        "<linearGradient id=\"id-Grey_2\"/><style> .b { fill: url(#Grey 2) }  .d &gt; e {}</style></svg>");
    // A switch shows its first usable child: the empty foreignObject and the group that requires
    // an extension are passed over, the first text is taken, and the second goes with the switch.
    EXPECT_THAT(written("<svg><switch> <foreignObject/><g requiredExtensions='x'/><text>Start</text><text>This is no SVG.</text></switch></svg>"), HasSubstr("<g><text>Start</text></g>"));
    EXPECT_FALSE(svg::read("<svg><g></svg>"));
    EXPECT_EQ(svg::read("<html/>").error().causes, std::vector<std::string> { "It is no drawing." });
}

TEST(Svg, KeepsWhatShows)
{
    struct Case {
        std::string_view why, content, written;
    };
    // All rows are read for a book in "de-AT". The list "de, fr" matches it, a text without a
    // language is taken when none matches, and the first text stands in when all are in other
    // languages. An id cannot begin with a digit, so 222 becomes id-222, but the colour #222 must
    // not follow it. Of two equal ids the first keeps its name, so that links still lead to one
    // place.
    constexpr Case cases[] = {
        { "a web font with a semicolon in its address", "<style>@import url('https://a.example/?wght@400;700'); .b {}</style>", "<style> .b {}</style>" },
        { "a colour that is also a name", "<path id='222' d='M0 0' fill='#222'/>", "<path id=\"id-222\" d=\"M0 0\" fill=\"#222\"/>" },
        { "a link in a text", "<text>See <a href='https://a.example'>the <a fill='red'>harbour</a></a></text>", "<text>See the <tspan fill=\"red\">harbour</tspan></text>" },
        { "ids that are empty or there twice", "<g id=''/><g id='a'/><g id='a'/><use xlink:href='#a'/>", "<g/><g id=\"a\"/><g/><use xlink:href=\"#a\"/>" },
        { "one of two links leads nowhere", "<use href='#a' xlink:href='#gone'/><use xlink:href='#gone'/><use href='#caf%C3%A9'/><g id='a'/>", "<use href=\"#a\"/><use href=\"#caf%C3%A9\"/><g id=\"a\"/>" },
        { "what other shapes have", "<path points='1' d='M0 0' font-size='9' overflow='hidden'/><ellipse r='4' rx='1' ry='2'/><clipPath><path/></clipPath>", "<path d=\"M0 0\"/><ellipse rx=\"1\" ry=\"2\"/><clipPath><path d=\"\"/></clipPath>" },
        { "the book's language", "<switch><text systemLanguage='en'>Sea</text><text systemLanguage='de, fr'>See</text><text>Mare</text></switch>", "<g><text>See</text></g>" },
        { "no language", "<switch><text systemLanguage='en'>Sea</text><text>Mare</text></switch>", "<g><text>Mare</text></g>" },
        { "other languages alone", "<switch><text systemLanguage='en'>Sea</text><text systemLanguage='it'>Mare</text></switch>", "<g><text>Sea</text></g>" },
        { "languages over one another", "<text systemLanguage='en'>Sea</text><text systemLanguage='de'>See</text><text>!</text>", "<text>See</text><text>!</text>" },
        { "words as HTML", "<switch><foreignObject width='9' height='9'><div xmlns='http://www.w3.org/1999/xhtml' onclick='x()'><p><b>Sea</b></p></div></foreignObject><text>[Not supported by viewer]</text></switch>",
            "<switch><foreignObject width=\"9\" height=\"9\"><div xmlns=\"http://www.w3.org/1999/xhtml\"><div><div style=\"display:inline;font-weight:bold;\">Sea</div></div></div></foreignObject><text>[Not supported by viewer]</text></switch>" },
        { "the same words as HTML and for all", "<switch><foreignObject width='9' height='9'><div xmlns='http://www.w3.org/1999/xhtml'>The sea</div></foreignObject><text>The sea</text></switch>", "<g><text>The sea</text></g>" },
    };
    constexpr std::string_view head = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink'>";
    for (auto const& [why, content, expected] : cases) {
        auto const drawing = svg::write(svg::read(std::string(head) + std::string(content) + "</svg>", "de-AT").value());
        // Cuts off the start tag of the root, which is the same for all rows, so that only the
        // content is compared.
        EXPECT_EQ(drawing.substr(drawing.find('>') + 1), std::string(expected) + "</svg>") << why;
    }
}

// Words count as lost when HTML or flowing text holds them and no plain SVG beside it shows them.
TEST(Svg, TellsWhenWordsAreLost)
{
    constexpr std::string_view html = "<foreignObject><div xmlns='http://www.w3.org/1999/xhtml'>Start</div></foreignObject>";
    struct Case {
        std::string_view why;
        // A string and not a view, because the rows are put together at run time.
        std::string content;
        bool loses_words;
    };
    // Within a switch, the same words or a drawn shape make up for the HTML. A notice does not,
    // nor do words cut short as in "Sta...", and text elsewhere in the drawing does not count for
    // this place.
    Case const cases[] = {
        { "a label as web pages have it", std::string(html), true },
        { "words that flow into a frame", "<flowRoot><flowRegion/><flowPara>Start</flowPara></flowRoot>", true },
        { "no words", "<foreignObject> <p/> </foreignObject>", false },
        { "the same words again", "<switch>" + std::string(html) + "<text>Start</text></switch>", false },
        { "no other words", "<switch>" + std::string(html) + "</switch>", true },
        { "a notice", "<switch>" + std::string(html) + "<text>[Not supported by viewer]</text></switch>", true },
        { "the first words alone", "<switch>" + std::string(html) + "<text>Sta...</text></switch>", true },
        { "the words as a picture", "<switch>" + std::string(html) + "<g><path/></g></switch>", false },
        { "other words elsewhere", std::string(html) + "<switch><foreignObject/><text>End</text></switch>", true },
    };
    for (auto const& [why, content, loses_words] : cases)
        EXPECT_EQ(svg::loses_words("<svg xmlns='http://www.w3.org/2000/svg'>" + content + "</svg>"), loses_words) << why;
}

TEST(Svg, CarriesThePicturesThatItLinksTo)
{
    // One link with an escaped space, one to a picture that is not there, and one that already
    // carries its data.
    constexpr std::string_view text = "<svg xmlns='http://www.w3.org/2000/svg' xmlns:xlink='http://www.w3.org/1999/xlink'><image xlink:href='a%20b.png'/><image href='gone.png'/><image href='data:x'/></svg>";
    EXPECT_TRUE(svg::links_to_pictures(text));
    // A data: link leads to no file, so there is nothing to carry.
    EXPECT_FALSE(svg::links_to_pictures("<svg><image xlink:href=\"data:image/png;base64,AA\"/></svg>"));
    auto root = svg::read(text).value();
    // The function is asked for the decoded name: a%20b.png arrives as "a b.png". The eight bytes
    // it returns are just the PNG signature, enough to tell the type, and they give iVBORw0KGgo=
    // in Base64. An image for which it returns nothing is removed.
    ASSERT_TRUE(svg::carry_linked_pictures(root, [](std::string const& name) { return name == "a b.png" ? std::optional<std::string>("\x89PNG\r\n\x1A\n") : std::nullopt; }));
    EXPECT_THAT(svg::write(root), testing::AllOf(HasSubstr("xlink:href=\"data:image/png;base64,iVBORw0KGgo=\""), Not(HasSubstr("gone")), HasSubstr("href=\"data:x\"")));
}

}
