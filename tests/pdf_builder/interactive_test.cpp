/*
 * Checks links, named destinations, page labels and the outline by searching the written text of
 * small documents. Most of them use compact settings without compression or XMP, so that whole
 * dictionaries can be compared as strings. Positions are given from the top of the page and
 * expected from the bottom, which for the default page height means 842 minus y. Conflicting names
 * come back as an error from finish, whereas a link to a page that does not exist throws.
 */
#include "tests/pdf_builder/written_file.hpp"

#include "base/internal_fault.hpp"
#include "base/text.hpp"

namespace {

using namespace folvane;
using namespace folvane::pdf_builder;
using configure::PdfVersion;
using interactive::Action;
using interactive::LinkAnnotation;
using interactive::NamedDestination;
using interactive::XyzDestination;
using interchange::outline::OutlineNode;
using page::NumberingStyle;
using page::PageLabel;

configure::SerializeSettings compact() { return { .compress_streams = false, .write_xmp = false }; }

// One page with one link. The version can be chosen because some keys are written only for newer
// ones.
std::string with_link(LinkAnnotation link, PdfVersion version = PdfVersion::Pdf14)
{
    auto settings = compact();
    settings.pdf_version = version;
    document::Document document(settings);
    auto page = document.start_page();
    page.add_annotation(std::move(link));
    page.finish();
    return finished(std::move(document));
}

TEST(Links, AreWrittenInTheSpaceOfThePage)
{
    // The top at 100 becomes 842 - 100 = 742 and the bottom at 114 becomes 728. The é makes the
    // address non-ASCII, so it is written as hexadecimal UTF-8, ending in C3A9.
    LinkAnnotation link { .rect = { 72, 100, 200, 114 }, .target = Action { Action::Uri { "https://a.b/?é" } } };
    EXPECT_TRUE(with_link(link).contains("<</Type/Annot/Subtype/Link/Rect[72 728 200 742]/Border[0 0 0]/A<</Type/Action/S/URI/URI<68747470733A2F2F612E622F3FC3A9> >>/F 4>>"));

    link.target = XyzDestination { 0, { 100, 200 } };
    link.border = LinkAnnotation::Border { 1, graphics::color::Rgb { 255, 0, 0 } };
    // Each corner is turned over by itself: y = 2 becomes 840 and y = 8 becomes 834.
    link.quad_points = { { Point { 1, 2 }, { 3, 4 }, { 5, 6 }, { 7, 8 } } };
    // An empty description is still a description, and Contents() is expected for it.
    link.alt = "";
    auto framed = with_link(link, PdfVersion::Pdf17);
    EXPECT_TRUE(framed.contains("/Border[0 0 1]/C[1 0 0]/QuadPoints[1 840 3 838 5 836 7 834]/Dest 3 0 R/Contents()>>")) << framed;
    EXPECT_TRUE(framed.contains("3 0 obj\n[5 0 R /XYZ 100 642 0]"));
    EXPECT_FALSE(with_link(link, PdfVersion::Pdf15).contains("QuadPoints"));
}

TEST(Links, ShareTheirPlaces)
{
    document::Document document(compact());
    auto page = document.start_page();
    // The two names are used out of alphabetical order, because the name tree has to list them
    // sorted.
    NamedDestination here { "b/here", { 0, { 1, 2 } } }, there { "a", { 0, { 3, 4 } } };
    for (auto const& target : { here, there, here })
        page.add_annotation({ .target = target });
    // Has no name but leads to the same position as "here", so it must not add a third place to
    // the file.
    page.add_annotation({ .target = XyzDestination { 0, { 1, 2 } } });
    page.finish();
    // Adding a name again is accepted as long as the place is the same. Another place under a
    // known name is refused, and the first one stays.
    EXPECT_TRUE(document.add_named_destination(here));
    EXPECT_TRUE(document.add_named_destination(here));
    EXPECT_FALSE(document.add_named_destination({ here.name, { 0, { 9, 9 } } }));
    auto file = finished(std::move(document));
    EXPECT_EQ(split(file, " /XYZ ").size(), 3U) << "two places";
    EXPECT_TRUE(file.contains("/Dest(b\\057here)"));
    EXPECT_TRUE(file.contains("/Names<</Dests<</Names[(a) ")) << "in the order of their names";
}

TEST(Links, RefuseOneNameForTwoPlaces)
{
    document::Document document;
    auto page = document.start_page();
    // Adding the annotations reports nothing; the clash between the two places shows in the result
    // of finish.
    page.add_annotation({ .target = NamedDestination { "a", { 0, { 1, 2 } } } });
    page.add_annotation({ .target = NamedDestination { "a", { 0, { 3, 4 } } } });
    page.finish();
    auto result = std::move(document).finish();
    ASSERT_FALSE(result);
    EXPECT_EQ(std::get<document::DuplicateNamedDestination>(result.error()).name, "a");
}

TEST(Links, FaultWhenTheyLeadNowhere)
{
    document::Document document;
    auto page = document.start_page();
    // The document has page 0 only, so index 5 cannot be resolved when the file is put together.
    page.add_annotation({ .target = XyzDestination { 5, {} } });
    page.finish();
    EXPECT_THROW(std::move(document).finish(), InternalFault);
}

// The ranges of labels as the file lists them: the first page, then what is shown.
std::string ranges_of(std::vector<PageLabel> const& labels)
{
    document::Document document(compact());
    for (auto const& label : labels)
        document.start_page_with({ .label = label }).finish();
    auto file = finished(std::move(document));
    std::string ranges;
    // Without labels there is no Nums array. find then gives npos, min turns that into the end of
    // the file, and the empty rest leads to an empty answer.
    auto rest = std::string_view(file).substr(std::min(file.find("/Nums["), file.size()));
    auto numbers = split(rest.substr(0, rest.find(']')), " ");
    // An entry such as "0 12 0 R" makes four parts: the first page, then the three of the
    // reference. Hence the step of 4, with the object number at i + 1.
    for (std::size_t i = 0; i + 1 < numbers.size(); i += 4) {
        auto object = "\n" + std::string(numbers[i + 1]) + " 0 obj\n<</Type/PageLabel";
        auto at = file.find(object) + object.size();
        // The very first part still has the key stuck to its number, as in "/Nums[0".
        ranges += replace_all(numbers[i], "/Nums[", "") + ":" + file.substr(at, file.find(">>", at) - at) + " ";
    }
    return ranges;
}

TEST(PageLabels, ShareRanges)
{
    PageLabel none, roman { .style = NumberingStyle::LowerRoman }, appendix { .prefix = "A-" };
    auto arabic = [](std::int32_t number) { return PageLabel { .style = NumberingStyle::Arabic, .offset = number }; };
    EXPECT_EQ(ranges_of({ none, none }), "");
    // Two pages without a label share the empty range at 0. The numbers 1 and 2 are different
    // labels, so each opens a range, though a reader would count on by itself.
    EXPECT_EQ(ranges_of({ none, none, arabic(1), arabic(2) }), "0: 2:/S/D/St 1 3:/S/D/St 2 ");
    EXPECT_EQ(ranges_of({ roman, roman, roman }), "0:/S/r ");
    EXPECT_EQ(ranges_of({ roman, appendix, appendix, none }), "0:/S/r 1:/P(A-) 3: ");
    EXPECT_EQ(ranges_of({ arabic(5), arabic(4) }), "0:/S/D/St 5 1:/S/D/St 4 ");
}

TEST(Outline, CountsWhatShows)
{
    document::Document document(compact());
    OutlineNode leaf { .text = "leaf" };
    // A closed node counts its hidden children as negative, here -3, and an open one counts those
    // that show, here 1. The root then has 2 nodes + 1 visible child = 3.
    document.set_outline({ { .text = "closed", .children = { leaf, leaf, leaf } }, { .text = "open", .open = true, .children = { leaf } } });
    // An empty outline must not wipe out the one set before.
    document.set_outline({});
    auto file = finished(std::move(document));
    EXPECT_TRUE(file.contains("/Count -3/Title(closed)")) << file;
    EXPECT_TRUE(file.contains("/Count 1/Title(open)"));
    EXPECT_TRUE(file.contains("<</Type/Outlines/First 5 0 R/Last 7 0 R/Count 3>>")) << "objects in the order in which they are complete";
}

}
