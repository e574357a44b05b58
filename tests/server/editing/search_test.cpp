/*
 * Checks what the search finds and how the words of a book are counted. Each test writes chapters
 * into a small book of its own and reads the JSON that the server answers. For the search, hits
 * turns each find into one line with bars around the found words, so that a case shows the
 * passage, the surroundings and the exact borders at once.
 */
#include "base/text.hpp"
#include "tests/server/small_book.hpp"

#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

// The words go into the query as they are, where "+" stands for a space.
Json find(SmallBook const& book, std::string const& words) { return parse_json(book.get("/api/search", "q=" + words).body).value(); }

// "1: It was |late|."
std::vector<std::string> hits(SmallBook const& book, std::string const& words)
{
    std::vector<std::string> lines;
    auto const answer = find(book, words);
    for (auto const& hit : answer["hits"])
        lines.push_back(std::to_string(hit["passage"].get<int>()) + ": " + hit["before"].get<std::string>() + "|" + hit["found"].get<std::string>() + "|" + hit["after"].get<std::string>());
    return lines;
}

}

TEST(Search, FindsWordsAsTheyAreWritten)
{
    SmallBook const book;
    // The heading has no number here: passage 0 is the paragraph, 1 the picture's description, 2
    // the quotation and 3 the last line. İ can change its length in bytes when it is made small,
    // so places counted in a lowered text would miss the "İz" after it.
    book.write("manuscript/01-storm.md", R"(# The Storm

İİİz and ANNA. The night was long and the sea was high and nobody had seen the boat, when Anna came down to the
harbour, and stood there until the light was gone and the rain had begun.

![the aaaa map](figures/anna.png)

> Straße

"See No. 5," she said... and didn't.
)");
    book.write("manuscript/02-morning.md", "x\n");
    // Long surroundings are cut between words and marked with "…". In "aaaa" the search goes on
    // after each find, giving two hits for "aa", not three. The picture's path is not searched,
    // and no find runs from the heading into the paragraph. Straight quotes, three dots and a
    // plain space find their typeset forms.
    struct {
        std::string words;
        std::vector<std::string> hits;
    } const cases[] = {
        { "anna", { "0: İİİz and |ANNA|. The night was long and the sea was high and…", "0: …was high and nobody had seen the boat, when |Anna| came down to the harbour, and stood there…" } },
        { "İz", { "0: İİ|İz| and ANNA. The night was long and the sea was…" } },
        { "aa", { "1:  the |aa|aa map", "1:  the aa|aa| map" } },
        { "figures", {} },
        { "straße", { "2: |Straße|" } },
        { "storm İ", {} },
        { "\"see no. 5,\"", { "3: |“See No.\u00A05,”| she said… and didn’t." } },
        { "said... and", { "3: “See No.\u00A05,” she |said… and| didn’t." } },
        { "didn't", { "3: “See No.\u00A05,” she said… and |didn’t|." } },
        { "didn’t", { "3: “See No.\u00A05,” she said… and |didn’t|." } },
    };
    for (auto const& [words, expected] : cases)
        EXPECT_EQ(hits(book, words), expected) << words;
}

TEST(Search, NeedsTwoLettersAndStopsAtTwoHundred)
{
    SmallBook const book;
    // The spaces around it are taken off, which leaves one letter: no hits, and a note that the
    // words were too short.
    EXPECT_EQ(find(book, "+i+"), (Json { { "for", "i" }, { "hits", Json::array() }, { "short", true } }));

    std::string storm = "# The Storm\n\n";
    // With 199 hits the list is complete. The second chapter brings two more, 201 in all, so the
    // list stops at 200 and says so.
    for (int i = 0; i < 199; ++i)
        storm += "wind ";
    book.write("manuscript/01-storm.md", storm);
    EXPECT_FALSE(find(book, "wind").contains("capped"));
    book.write("manuscript/02-morning.md", "wind, wind");
    EXPECT_EQ(find(book, "wind")["hits"].size(), 200u);
    EXPECT_EQ(find(book, "wind")["capped"], true);
}

TEST(WordCount, TellsTheChaptersFromTheRest)
{
    SmallBook const book;
    book.write("book.toml", "[[also_by]]\ntitle = 'Another Book, Which the Program Lists'\n");
    book.write("manuscript/00-foreword.md", "# Foreword\n\nNot counted.\n");
    book.write("manuscript/01-storm.md", "# Prologue\n\none two\n");
    // One file with two chapters, of 3 and 6 words; counting files would give another number.
    // Their average of 4.5 is told as 4. The prologue has only 2 words and yet is not the
    // shortest, because it is no chapter.
    book.write("manuscript/02-morning.md", "# Morning\n\none two three\n\n# Night\n\none two three four five six\n");
    auto const stats = parse_json(book.get("/api/stats").body).value();
    EXPECT_EQ(stats["total"], parse_json(book.get("/api/state").body).value()["words"]);
    EXPECT_EQ(stats["chapters"], 2);
    EXPECT_EQ(stats["longest"], 6);
    EXPECT_EQ(stats["shortest"], 3);
    EXPECT_EQ(stats["average"], 4);
    // The first entry is the prologue, though the foreword's file comes before it. The words of
    // the heading are not counted.
    EXPECT_EQ(stats["sections"][0], (Json { { "kind", "prologue" }, { "source", "manuscript/01-storm.md" }, { "title", "Prologue" }, { "words", 2 } }));
}

}
