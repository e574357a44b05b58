/*
 * Checks the preview requests against a small book on disk: what comes back while pages are still
 * being set, and what once they are ready. Most tests write chapters, ask through the server's own
 * addresses and count fixed marks in the page that comes back. Where readiness matters, background
 * jobs are waited for first, because pages are set apart from the request. The last test needs no
 * book and plays the turns of competing typesettings directly.
 */
#include "tests/server/small_book.hpp"

#include <gtest/gtest.h>

namespace folvane::gui::server {

namespace {

// The whole body is compared, so one more field in the reply would already make this false.
bool is_ready(SmallBook const& book, std::string_view query = "") { return book.get("/api/preview/ready", query).body == R"({"ready":true})"; }

// Asks once, after the jobs have ended, and doesn't repeat the question: pages that nobody has
// begun to set are reported as not ready.
bool becomes_ready(SmallBook const& book, std::string_view query = "")
{
    wait_for_jobs();
    return is_ready(book, query);
}

std::size_t count(std::string_view text, std::string_view wanted)
{
    std::size_t times = 0;
    // Going on one character behind each match lets matches overlap: "aa" is found twice in "aaa".
    for (auto at = text.find(wanted); at != text.npos; at = text.find(wanted, at + 1))
        ++times;
    return times;
}

}

TEST(Previews, ComeFromTheChapterUntilTheBookIsSet)
{
    SmallBook book;
    book.open_window();
    EXPECT_TRUE(becomes_ready(book)) << "an opened book is set without being asked for";

    book.write("manuscript/01-storm.md", "# The Storm\n\nIt was early.\n");
    // Asked without waiting for the jobs, since the chapter written just now has outdated the
    // pages that were ready.
    EXPECT_FALSE(is_ready(book));
    constexpr auto question = "device=print&source=manuscript/01-storm.md";
    auto const first = book.get("/api/preview", question).body;
    EXPECT_EQ(count(first, "provisional: true"), 1u);
    EXPECT_EQ(count(first, "This chapter on its own"), 1u);
    EXPECT_TRUE(becomes_ready(book));
    auto const whole = book.get("/api/preview", question).body;
    EXPECT_EQ(count(whole, "provisional: false"), 1u);
    EXPECT_EQ(count(whole, "This chapter on its own"), 0u);
}

TEST(Previews, ShowWordsAndPicturesOfTheBookAsNothingElse)
{
    SmallBook const book;
    book.write("figures/map.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"><script>parent.document.title=7</script><rect width="90" height="90"/></svg>)");
    // The backslashes make the tags plain words in Markdown, so the page has to escape them
    // instead of passing them on as HTML.
    book.write("manuscript/01-storm.md", "# The Storm\n\na\\<script>b\\<script>parent.document.title=7\\</script>\n\n![A map](../figures/map.svg)\n");
    auto const reply = book.get("/api/preview", "device=print&alone=1&source=manuscript/01-storm.md");
    EXPECT_EQ(count(reply.body, "&lt;script&gt;b&lt;script&gt;parent.document"), 1u) << "the page opens with these words";
    // The picture travels as base64, so the script inside it can't add to the counts of "<script"
    // below.
    EXPECT_EQ(count(reply.body, "href=\"data:image/svg+xml;base64,"), 1u);
    // Two equal counts show that each script tag in the page carries a nonce, and that neither the
    // words nor the picture brought one along.
    EXPECT_EQ(count(reply.body, "<script"), 2u);
    EXPECT_EQ(count(reply.body, "<script nonce="), 2u);
}

TEST(Previews, ShowAPictureFromOutsideTheBookAsTheFinishedFilesDo)
{
    SmallBook const book;
    TemporaryFolder const outside;
    auto const map = outside.write("map.svg", R"(<svg xmlns="http://www.w3.org/2000/svg" width="90" height="90"/>)");
    book.write("manuscript/01-storm.md", "# The Storm\n\n![A map](" + map.string() + ")\n");
    for (std::string const device : { "print", "kindle" })
        EXPECT_EQ(count(book.get("/api/preview", "alone=1&source=manuscript/01-storm.md&device=" + device).body, "data:image/svg+xml;base64,"), 1u) << device;
}

TEST(Previews, ShowTheEbookOnEveryOtherDevice)
{
    SmallBook const book;
    book.write("my map.svg", "<svg xmlns='http://www.w3.org/2000/svg'/>");
    book.write("manuscript/03-map.md", "# The Map\n\n![](<my map.svg>)\n");

    // "%22nonsense" decodes to a name that begins with a quotation mark; it must end as "kindle"
    // in the page. The words "was late" are not in this chapter, so finding them shows that the
    // whole book came.
    auto const whole = book.get("/api/preview", "device=%22nonsense&source=manuscript/03-map.md").body;
    for (auto const* wanted : { "was late", R"(forced = "kindle")", R"(src="/api/media?t=token&amp;path=my%20map.svg")", "<script nonce=" })
        EXPECT_EQ(count(whole, wanted), 1u) << wanted;

    auto const alone = book.get("/api/preview", "source=manuscript/03-map.md&alone=1").body;
    EXPECT_EQ(count(alone, "class=\"vp-section"), 1u);
    EXPECT_EQ(count(alone, "<img"), 1u);

    // The first heading has no text of its own. A preview that stopped at the second would lack
    // "early", which stands only below "Dawn".
    book.write("manuscript/04-dawn.md", "# Part One\n\n# Dawn\n\nIt was early.\n");
    for (std::string const device : { "print", "kindle" })
        EXPECT_GE(count(book.get("/api/preview", "source=manuscript/04-dawn.md&alone=1&device=" + device).body, "early"), 1u) << "the chapter shows more than the page of its part";
}

TEST(Previews, KeepFiveStyles)
{
    SmallBook const book;
    // Seven styles against room for five: the last two have to push something out, and yet each
    // must be ready right after it was asked for.
    for (auto const* style : { "athenaeum", "chapbook", "folio", "lantern", "noir", "quarto", "verso" }) {
        auto const design = std::string("theme=") + style;
        EXPECT_EQ(book.get("/api/preview", "device=print&source=manuscript/01-storm.md&" + design).status, 200);
        EXPECT_TRUE(becomes_ready(book, design)) << style;
        EXPECT_LE(book.context->kept->size(), 5u);
    }
}

TEST(PendingTypesets, GiveUpWhatIsOutdated)
{
    PendingTypesets pending;
    // Both turns are drawn beforehand, so that work of the older turn can be begun late, after
    // that of the newer one.
    auto const old_turn = pending.next_turn(), new_turn = pending.next_turn();
    auto const other_style = pending.begin(1, "noir", old_turn);
    auto const old_book = pending.begin(2, "verso", old_turn);
    EXPECT_FALSE(pending.begin(2, "verso", old_turn)) << "somebody is at it";

    auto new_book = pending.begin(3, "verso", new_turn);
    // Both handles are followed below, and a refused beginning gives an empty one.
    ASSERT_TRUE(old_book && new_book && other_style);
    EXPECT_TRUE(old_book->stop_requested());
    EXPECT_FALSE(other_style->stop_requested());
    EXPECT_FALSE(pending.begin(4, "verso", old_turn)) << "a slow request must not stop a newer one's pages";
    // The noir one and the newer verso one are left; the stopped one no longer counts.
    EXPECT_EQ(pending.size(), 2u);

    // Letting go of the handle frees its place, so the same book, style and turn are accepted
    // again.
    new_book = nullptr;
    EXPECT_TRUE(pending.begin(3, "verso", new_turn)) << "what failed can begin again";
}

}
