/*
 * Checks which pages the preview shows for a place in the manuscript, what the written page
 * contains, and which typeset books are kept for later. No book is really set: the tests fill in a
 * typeset by hand with as many pages as they need. Page numbers count from 1 while the lists of a
 * typeset count from 0, so the text of page 7 is texts[6].
 */
#include "folvane/gui/server/publishing/pages_preview.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>

namespace folvane::gui::server {

namespace {

// Every page needs an entry in each of the four lists, as they are matched by position. The pages
// share one empty frame, since only its size matters here.
render::pdf::Typeset typeset_of(std::size_t pages)
{
    render::pdf::Typeset typeset;
    typeset.page_size = { 396, 612.5 };
    auto const frame = std::make_shared<typst::Frame const>(typst::Frame { typeset.page_size });
    for (std::size_t i = 1; i <= pages; ++i) {
        typeset.document.pages.push_back({ frame });
        typeset.excerpts.push_back("page " + std::to_string(i));
        typeset.texts.push_back("words of page number " + std::to_string(i) + ".");
        typeset.folios.push_back(std::to_string(i));
    }
    return typeset;
}

std::vector<ir::Section> const sections { { .id = "toc", .kind = ir::SectionKind::Contents }, { .id = "one", .source = "01.md" }, { .id = "two", .source = "02.md" } };

}

TEST(PagesPreview, ShowsThePlaceWhereTheAuthorIs)
{
    auto typeset = typeset_of(200);
    // The contents begin on page 3, the first chapter on 5 and the second on 30. The contents are
    // no opener, and having no source they are asked for as kind:toc.
    typeset.starts = { { 3, "toc" }, { 5, "one" }, { 30, "two" } };
    typeset.openers = { { 5, "one" }, { 30, "two" } };
    // The same passage stands on page 7 in the first chapter and on page 41 in the second, so the
    // source has to decide. The curly quotes and the word broken as "with- out" must not keep it
    // from being found.
    typeset.texts[6] = typeset.texts[40] = "“It’s late,” she said, and went to bed with- out a word.";
    typeset.texts[50] = "At last the old grey mare";
    struct {
        std::string_view why;
        PrintedPageOptions options;
        // First page, last page and the page to scroll to. A chapter gets twelve pages, beginning
        // one before its opener: from an opener on 5 that is 4 to 15. A passage that is found gets
        // its page and the next, such as 7 and 8.
        PageRange range;
    } const cases[] = {
        { "a chapter from the page before it", { .source = "01.md" }, { 4, 15, 5 } },
        { "the last chapter to the end", { .source = "02.md" }, { 29, 40, 30 } },
        { "a page that the program writes", { .source = "kind:toc" }, { 3, 4, 3 } },
        { "a passage as its leaf", { .source = "01.md", .at = "\"It's late,\" she said, and went to bed without" }, { 7, 8, 7 } },
        { "a passage of another chapter", { .source = "02.md", .at = "“It’s late,” she said, and went to bed" }, { 41, 42, 41 } },
        { "a passage that goes over the page", { .source = "02.md", .at = "The old grey mare went down to the river" }, { 51, 52, 51 } },
        { "so few words lead into no other chapter", { .source = "01.md", .at = "The old grey mare went down to the river" }, { 4, 15, 5 } },
        { "a few words say nothing", { .at = "page number" }, { 1, 12, 1 } },
        { "an unknown place", { .source = "x.md" }, { 1, 12, 1 } },
    };
    for (auto const& [why, options, range] : cases) {
        auto const shown = pages_to_show(typeset, sections, options);
        EXPECT_EQ(std::tie(shown.first, shown.last, shown.scroll_to), std::tie(range.first, range.last, range.scroll_to)) << why;
    }
}

TEST(PagesPreview, HoldsNoScriptButItsOwn)
{
    auto typeset = typeset_of(13);
    // Excerpts, folios and the title come from the book, so a tag in them has to be written as
    // text.
    typeset.excerpts[0] = "a<script>b<script>parent.document.title=7</script>";
    typeset.folios[0] = "<b>";
    ir::Book const book { .meta = { .title = "A <script> & more" }, .sections = sections };
    KeptTypeset const kept(std::move(typeset), 1, Extent::WholeBook);

    auto const page = write_pages(kept, book, { .fit = "actual" });
    // The page has two scripts of its own, so a third would have come from the book. The search
    // leaves out the closing bracket in order to count tags with attributes too.
    std::size_t scripts = 0;
    for (auto at = page.find("<script"); at != page.npos; at = page.find("<script", at + 1))
        ++scripts;
    EXPECT_EQ(scripts, 2u);
    // 396 points at 72 to the inch are 528 pixels at 96 to the inch.
    EXPECT_THAT(page, testing::HasSubstr("width: 528px;"));
    EXPECT_THAT(page, testing::HasSubstr("aspect-ratio: 396 / 612.5;"));
    EXPECT_THAT(page, testing::HasSubstr("12 of 13 pages. The preview follows the chapter you are writing."));
    EXPECT_THAT(page, testing::HasSubstr("provisional: false"));
}

TEST(KeptTypesets, GiveUpSingleChaptersFirst)
{
    KeptTypesets kept;
    auto const keep = [&](std::uint64_t fingerprint, Extent extent) { return kept.keep(std::make_shared<KeptTypeset const>(typeset_of(1), fingerprint, extent)); };
    keep(1, Extent::WholeBook);
    keep(2, Extent::OneChapter);
    for (std::uint64_t i = 3; i <= 6; ++i)
        keep(i, Extent::WholeBook);
    // Six were kept and there is room for five. The single chapter goes, although the whole book
    // with fingerprint 1 is older.
    EXPECT_FALSE(kept.find(2));
    EXPECT_TRUE(kept.find(1));
    keep(7, Extent::WholeBook);
    // With no single chapter left the oldest goes. That it was looked up just before does not save
    // it.
    EXPECT_FALSE(kept.find(1));
    EXPECT_EQ(kept.size(), 5u);

    auto const first = kept.find(7);
    EXPECT_EQ(keep(7, Extent::WholeBook), first) << "of two with one fingerprint the first serves";
}

}
