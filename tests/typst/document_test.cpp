#include "typst/document.hpp"

#include <algorithm>
#include <gtest/gtest.h>

namespace folvane::typst {

TEST(Document, FindsMarksOfJoinedDocumentsInReadingOrder)
{
    auto mark = [](std::uint64_t source, std::uint64_t number) { return MarkItem { std::make_shared<Mark const>(Mark { MarkKind::Element, { source, number } }) }; };
    auto page = [](Frame frame) { return Page { std::make_shared<Frame const>(std::move(frame)) }; };
    auto turned = Group { std::make_shared<Frame const>(Frame { {}, { { { 10, 0 }, mark(1, 2) } } }), { .sx = 0, .kx = -1, .ky = 1, .sy = 0 } };
    std::vector<Page> const pages {
        page({ {}, { { { 3, 4 }, mark(1, 1) }, { { 100, 50 }, turned } } }),
        page({ {}, { { { 5, 6 }, mark(2, 1) }, { {}, LinkItem { Location { 2, 1 }, {} } } } }),
    };

    auto const found = find_marks(pages);
    ASSERT_EQ(found.size(), 3u);
    EXPECT_EQ(found[0].mark->location, (Location { 1, 1 }));
    EXPECT_EQ(found[1].at, (Point { 100, 60 })) << "a quarter turn sends x downwards";
    EXPECT_EQ(found[2].mark->location, (Location { 2, 1 }));
    EXPECT_EQ(found[2].page, 2u);

    // Both documents count their elements from 1, and still each link stays in its own.
    auto const& link = std::get<LinkItem>(pages[1].frame->items[1].kind);
    auto const target = std::ranges::find(found, std::get<Location>(link.target), [](Found const& one) { return one.mark->location; });
    EXPECT_EQ(target - found.begin(), 2);
}

}
