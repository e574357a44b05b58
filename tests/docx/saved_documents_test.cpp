// Documents as LibreOffice saves them.
#include "tests/docx/reading.hpp"

#include "base/files.hpp"
#include "folvane/project.hpp"
#include "folvane/project/new_book.hpp"

#include <gtest/gtest.h>
#include <random>

namespace folvane::import::docx {
namespace {

std::string saved(std::string const& name) { return files::read(FOLVANE_SOURCE "/tests/data/documents/" + name).value(); }

TEST(SavedDocument, EveryWordButThoseOfItsContentsStandsOnce)
{
    // Chapters are run together in order, so a word lost or given twice anywhere breaks the
    // comparison. Note numbers start again at 1 in each chapter.
    std::string chapters;
    for (auto const& [name, text] : project::imported_chapter_files(project::import_source("a.docx", saved("everything.docx")).value().sections))
        chapters += text;
    EXPECT_EQ(chapters, R"(# Arrival

Gulls circled *slowly* above grey water.[^1][^2]

Framed aside.

|  |  |  |
| --- | --- | --- |
| Ship | Cargo | Berth |
| Merged |  | North |
| Heron | Outer<br>salt<br>wool<br>behind | — |

[^1]: Consult [tide tables](https://tides.example/?a=1&b=2).
[^2]: Titular remark.
# Departure

Ropes fell.[^1] Inner link here.

> Fair winds.

[^1]: Closing gloss.
)");
}

TEST(SavedDocument, ChangedAtRandomPlacesItEndsInABookOrASentence)
{
    auto const good = saved("everything.docx");
    auto const reader = zip::Reader::open(good).value();
    word::Members members;
    for (auto const& name : reader.names())
        members[name] = reader.read(name, good.size() * 100).value();

    // The fixed seed repeats the same damage on every run, so a failing round can be reproduced.
    std::mt19937 random(1);
    // One time in four up to 199 bytes are erased, fewer near the end; otherwise one byte is
    // overwritten. The bytes must not be empty, as the place is taken modulo their size.
    auto const spoil = [&](std::string& bytes) {
        auto const place = random() % bytes.size();
        if (random() % 4 == 0)
            bytes.erase(place, random() % 200);
        else
            bytes[place] = static_cast<char>(random());
    };
    int books = 0;
    for (int round = 0; round < 400; ++round) {
        auto spoilt = members;
        // Damage done before packing reaches the contents of a well-formed archive. Odd rounds
        // also damage the packed bytes.
        spoil(std::next(spoilt.begin(), random() % spoilt.size())->second);
        auto bytes = word::archive(spoilt);
        if (round % 2)
            spoil(bytes);
        auto const read = project::import_source("a.docx", bytes);
        books += read && !project::imported_chapter_files(read->sections).empty();
    }
    // Both bounds are needed: at least one round must still give chapters and at least one must
    // not, or the damage would be testing only one outcome.
    EXPECT_GT(books, 0);
    EXPECT_LT(books, 400);
}

}
}
