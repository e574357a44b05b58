/*
 * Builds short texts from characters with a meaning in Markdown, puts them in six places of a
 * document and checks that comes_back accepts the blocks. A Place turns a text into blocks, and
 * the test runs once for each Place.
 */
#include "tests/markdown/round_trip.hpp"

#include <functional>
#include <vector>

namespace folvane::chapter {
namespace {

ir::Inlines words(std::string_view text) { return { { ir::Str { std::string(text) } } }; }
ir::Blocks paragraph(std::string_view text) { return { { ir::Para { .c = words(text) } } }; }

// The name becomes part of the test's name, so it must be unique and made of letters and digits.
struct Place {
    std::string name;
    std::function<ir::Blocks(std::string_view)> blocks;
};
void PrintTo(Place const& place, std::ostream* out) { *out << place.name; }

Place const places[] = {
    { "Paragraph", paragraph },
    { "Heading", [](std::string_view text) { return ir::Blocks { { ir::Heading { 2, words(text) } } }; } },
    { "ListItem", [](std::string_view text) { return ir::Blocks { { ir::List { .items = { paragraph(text), paragraph("x") } } } }; } },
    { "TableCell", [](std::string_view text) { return ir::Blocks { { ir::Table { { paragraph("x"), paragraph(text) }, { { paragraph(text), paragraph("x") } } } } }; } },
    { "VerseLine", [](std::string_view text) { return ir::Blocks { { ir::Verse { { words("x"), words(text), words("y") } } } }; } },
    { "Message", [](std::string_view text) { return ir::Blocks { { ir::Messages { { { "Anna", words(text) }, { "", words(text) } } } } }; } },
};

class ShortTexts : public testing::TestWithParam<Place> { };

// Every text of up to three of the characters that mean something in Markdown.
TEST_P(ShortTexts, ComeBack)
{
    constexpr std::string_view characters = "#*_~`|<>&![](){}:-+=.1a\\ ";
    std::vector<std::string> texts { "" };
    auto failures = 0;
    // The vector grows while it is read, so an index is used: push_back may invalidate iterators.
    // 25 characters give 25 + 625 + 15625 = 16275 texts; the empty seed is not checked itself. The
    // limit is tested between passes, so up to 44 failures can be reported.
    for (std::size_t at = 0; at < texts.size() && failures < 20; ++at) {
        for (auto character : texts[at].size() < 3 ? characters : std::string_view()) {
            texts.push_back(texts[at] + character);
            auto result = comes_back(GetParam().blocks(texts.back()));
            EXPECT_TRUE(result) << "“" << texts.back() << "”";
            failures += !result;
        }
    }
}

INSTANTIATE_TEST_SUITE_P(Everywhere, ShortTexts, testing::ValuesIn(places), [](auto const& place) { return place.param.name; });

}
}
