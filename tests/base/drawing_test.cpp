#include "folvane/base/drawing.hpp"

#include <gtest/gtest.h>

namespace {

using namespace folvane;

Result<std::shared_ptr<drawing::Drawing const>> read(std::string text)
{
    return drawing::read(std::make_shared<std::string const>(std::move(text)));
}

std::string svg(std::string_view attributes, std::string_view content = "")
{
    return "<svg xmlns=\"http://www.w3.org/2000/svg\" xmlns:xlink=\"http://www.w3.org/1999/xlink\" " + std::string(attributes) + ">" + std::string(content) + "</svg>";
}

TEST(Drawing, TellsItsSizeInPoints)
{
    struct Case {
        std::string_view why, attributes, content;
        Size size;
    };
    constexpr Case cases[] = {
        { "96 units make an inch", "width='96' height='48'", "", { 72, 36 } },
        { "units of print", "width='2in' height='1cm'", "", { 144, 72 / 2.54 } },
        { "a size wins over the box", "width='96' height='96' viewBox='0 0 10 20'", "", { 72, 72 } },
        { "the box alone", "viewBox='5 5 200 100'", "", { 150, 75 } },
        { "a share of an unknown page says nothing", "width='100%' height='100%' viewBox='0 0 200 100'", "", { 150, 75 } },
        { "neither: as large as what it shows", "", "<rect x='20' y='10' width='76' height='38'/>", { 72, 36 } },
    };
    for (auto const& [why, attributes, content, size] : cases) {
        auto drawing = read(svg(attributes, content));
        ASSERT_TRUE(drawing) << why;
        EXPECT_NEAR(drawing::size(**drawing).width, size.width, 0.001) << why;
        EXPECT_NEAR(drawing::size(**drawing).height, size.height, 0.001) << why;
    }
}

TEST(Drawing, SaysWhyItCannotBeRead)
{
    EXPECT_TRUE(read("Not a drawing").error().message.contains("XML")) << read("Not a drawing").error().message;
    EXPECT_FALSE(read(""));
    EXPECT_FALSE(read("%PDF-1.4 and nothing more"));
}

}
