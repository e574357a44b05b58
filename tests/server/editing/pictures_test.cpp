/*
 * Drives the picture requests of the server against a small book on disk: listing, showing and
 * taking in. Pictures go in through add, which posts base64 text, or straight into the folder
 * through book.write, and the tests then compare the answer, the stored file or both. Each test
 * builds its own book, so files never pass from one to the next, but the counter in added lives as
 * long as the program. Within a test the order matters wherever a name has to be taken already.
 */
#include "base/base64.hpp"
#include "base/pictures.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

using testing::ElementsAre;
using testing::HasSubstr;

namespace {

ApiReply add(SmallBook const& book, std::string_view name, std::string_view data) { return book.post("/api/media/add", json_text({ { "name", name }, { "data", data } })); }

// The path that the picture has now, or the refusal. Each is another picture.
std::string added(SmallBook const& book, std::string_view name)
{
    // Static, so that no two calls send the same bytes: the first sends "map 1", the next "map 2".
    // Equal bytes would be answered with the path of the picture already there, and the numbering
    // of names would never be reached.
    static int number = 0;
    auto const answer = parse_json(add(book, name, encode_base64("map " + std::to_string(++number))).body).value();
    return answer.value("path", answer.value("error", ""));
}

}

TEST(Pictures, AreListedByNameAndPlace)
{
    SmallBook const book;
    // Three of the seven stay out of the list: the one two folders below figures, cover-front.png
    // and the notes. The order is by bytes, so "figures/Cover.PNG" comes before
    // "figures/ch1/a.png".
    for (auto const* name : { "photo.jpg", "figures/ch1/a.png", "figures/ch1/old/b.png", "figures/cover-front.png", "figures/Cover.PNG", "figures/notes.md", "manuscript/x.webp" })
        book.write(name, "");
    auto const pictures = parse_json(book.get("/api/media/list").body).value()["pictures"].get<std::vector<std::string>>();
    EXPECT_THAT(pictures, ElementsAre("figures/Cover.PNG", "figures/ch1/a.png", "manuscript/x.webp", "photo.jpg"));
}

TEST(Pictures, AreShownFromWithinTheBookOnly)
{
    SmallBook const book;
    TemporaryFolder const outside;
    outside.write("secret.png", "secret");
    book.write("figures/Map.PNG", "map");
    book.write("figures/README", "");
    // Both links have names inside the book and lead outside it, one as a file and one as a folder
    // on the way. A check of the path's text alone would let them through.
    std::filesystem::create_symlink(outside.path / "secret.png", book.folder.path / "figures/link.png");
    std::filesystem::create_symlink(outside.path, book.folder.path / "art");

    // Dots that stay within the book are allowed, and the type comes from the ending in either
    // case, since "map" is no real PNG.
    auto const map = book.get("/api/media", "path=figures/../figures/Map.PNG");
    EXPECT_EQ(map.body, "map");
    EXPECT_EQ(map.content_type, "image/png");

    // Leads to the file that exists if both temporary folders lie side by side, so the refusal is
    // about the place and not about a missing file.
    auto const climbing = "../" + outside.path.filename().string() + "/secret.png";
    struct {
        std::string path, refusal;
    } const cases[] = {
        { climbing, climbing + " is not in this book" },
        { outside.path / "secret.png", (outside.path / "secret.png").string() + " is not in this book" },
        { "figures/link.png", "figures/link.png is not in this book" },
        { "art/secret.png", "art/secret.png is not in this book" },
        { "figures/none.png", "there is no figures/none.png in this book" },
        { "manuscript/01-storm.md", "manuscript/01-storm.md is a .md — Folvane shows pictures here, nothing else." },
        { "figures/README", "figures/README is a .file — Folvane shows pictures here, nothing else." },
    };
    for (auto const& [path, refusal] : cases) {
        auto const reply = book.get("/api/media", "path=" + path);
        EXPECT_EQ(reply.status, 400);
        EXPECT_EQ(reply.body, json_text({ { "error", refusal } }));
    }
}

TEST(Pictures, PhotographsAreShownNoLargerThanAScreen)
{
    SmallBook const book;
    // One byte for each pixel, all of the same grey; the width is widened first so that the
    // product is a std::size_t.
    auto const photograph = [](PixelSize size) { return write_jpeg({ size, 1, 8, std::vector<std::uint8_t>(std::size_t { size.width } * size.height, 90) }, 90).value(); };
    auto const small = photograph({ 800, 600 });
    book.write("figures/large.jpg", photograph({ 4000, 3000 }));
    book.write("figures/small.jpg", small);
    auto const shown = picture_info(book.get("/api/media", "path=figures/large.jpg").body);
    ASSERT_TRUE(shown);
    EXPECT_LE(shown->size.width, 1100);
    // The shape has to stay 4 to 3 exactly: 1100 by 825 would pass, as 3300 equals 3300.
    EXPECT_EQ(shown->size.width * 3, shown->size.height * 4);
    // A picture that is small enough comes back byte for byte, not compressed a second time.
    EXPECT_EQ(book.get("/api/media", "path=figures/small.jpg").body, small);
}

TEST(Pictures, AreTakenInUnderSafeNamesAndReplaceNone)
{
    SmallBook const book;
    // The order counts: each second request for a name finds the first one stored. The number goes
    // before the ending, so "map-.png" is followed by "map--2.png", and the numbered name has its
    // ending in small letters.
    struct {
        std::string_view name, answer;
    } const cases[] = {
        { "Chapter 1: the map?.png", "figures/Chapter 1- the map-.png" },
        { "Chapter 1: the map?.png", "figures/Chapter 1- the map--2.png" },
        { "Photo.PNG", "figures/Photo.PNG" },
        { "Photo.PNG", "figures/Photo-2.png" },
        { "holiday/../données.png", "figures/données.png" },
        { "地図.png", "figures/地図.png" },
        { "...", "... is not a name a file can have" },
        { "notes.txt", "notes.txt is not a picture Folvane can put in a book" },
    };
    for (auto const& [name, answer] : cases)
        EXPECT_EQ(added(book, name), answer);
    // The stored file holds the decoded bytes, not the base64 text.
    EXPECT_TRUE(book.folder.read("figures/地図.png").starts_with("map "));

    EXPECT_THAT(add(book, "empty.png", "").body, HasSubstr("no picture was sent"));
    // "bWFw" would be "map"; with three characters the last group is incomplete, and no file may
    // be left behind.
    EXPECT_THAT(add(book, "broken.png", "bWF").body, HasSubstr("reading the picture"));
    EXPECT_FALSE(files::exists(book.folder.path / "figures/broken.png"));

    // Photo.PNG and Photo-2.png exist from the cases above, so these 997 files bring the names in
    // use to 999.
    for (int number = 3; number <= 999; ++number)
        book.write("figures/Photo-" + std::to_string(number) + ".png", "");
    EXPECT_EQ(added(book, "Photo.PNG"), "There are already 999 pictures called Photo.PNG in this book. Give this one another name.");
}

TEST(Pictures, AreNotStoredTwice)
{
    SmallBook const book;
    book.write("art/front.jpg", "map");
    // The same bytes as front.jpg under another name: the answer gives the path of the picture
    // that is there.
    EXPECT_THAT(add(book, "scan.jpg", "bWFw").body, HasSubstr(R"("art/front.jpg")"));
    EXPECT_FALSE(files::exists(book.folder.path / "art/scan.jpg"));
}

TEST(Pictures, GoWhereTheOthersAre)
{
    SmallBook const book;
    // The only picture of this book, so its folder is used in place of figures.
    book.write("images/a.png", "");
    EXPECT_EQ(added(book, "b.png"), "images/b.png");
}

}
