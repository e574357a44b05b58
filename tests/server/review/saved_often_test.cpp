// An editor who saves the same copy again and again, while the author answers and writes on.
#include "folvane/versions/diff.hpp"
#include "tests/server/review/book_with_editor.hpp"

#include <random>
#include <set>

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;
using testing::IsEmpty;

class SavedOften : public BookWithEditor {
protected:
    void send_one(std::string const& text)
    {
        write_book({ { storm, "# One\n\n" + text } });
        send();
    }
    void save(std::string const& copy) const { bring_in(retyped("# One\n\n" + copy)); }

    Json find(std::string_view words) const
    {
        auto const all = suggestions();
        auto const found = std::ranges::find_if(all, [&](Json const& one) {
            return (one.value("before", "") + one.value("after", "")).contains(words);
        });
        EXPECT_NE(found, all.end()) << words << " in " << all;
        return found == all.end() ? Json::object() : *found;
    }
    std::string text() const { return read(storm).substr(7); }
};

TEST_F(SavedOften, EachCardIsAboutItsOwnWords)
{
    struct Case {
        std::string why, sent, copy;
        Texts changes;
    };
    std::string const rain = "It rained all day on the hills.", road = "The road was long and wet.", sea = "Behind it lay the sea, and it was calm.";
    Case const cases[] = {
        { "one cut, the next reworded", rain + "\n\n" + road + "\n\n" + sea, "The road was long and dry.\n\n" + sea,
            { rain + " → ", road + " → The road was long and dry." } },
        { "one added, the next reworded", road + "\n\n" + sea, rain + "\n\nThe road was long and dry.\n\n" + sea,
            { " → " + rain, road + " → The road was long and dry." } },
        { "one that was split", rain + " " + road + "\n\n" + sea, rain + "\n\n" + road + "\n\n" + sea, { rain + " " + road + " → " + rain + "\n" + road } },
        { "two that were joined", rain + "\n\n" + road + "\n\n" + sea, rain + " " + road + "\n\n" + sea, { rain + "\n" + road + " → " + rain + " " + road } },
        { "one that was moved", rain + "\n\n" + road + "\n\n" + sea, road + "\n\n" + sea + "\n\n" + rain, { rain + " → " + rain } },
    };
    for (auto const& [why, sent_text, copy, expected] : cases) {
        for (std::size_t taken = 0; taken <= expected.size(); ++taken) { // each by itself, and none
            send_one(sent_text + "\n");
            save(copy);
            ASSERT_EQ(changes(), expected) << why;
            std::set<std::string> words;
            if (taken < expected.size()) {
                EXPECT_EQ(take(suggestions()[taken]), "");
            }
            for (auto const word : words_of(std::string_view(read(storm))))
                EXPECT_TRUE(words.insert(std::string(word)).second || word.size() < 5) << why << taken << read(storm);
            take_all();
            EXPECT_EQ(text(), copy + "\n") << why;
            for (auto const& one : suggestions())
                EXPECT_EQ(reopen(one), "");
            EXPECT_EQ(text(), sent_text + "\n") << why;
            post("/api/review/give-up", { { "pass", "copyedit" } });
        }
    }
}

TEST_F(SavedOften, WhatWasTakenStaysAnswered)
{
    std::string const a = "Anna woke early, as she always did.", b = "It rained all day on the hills.", c = "She rose, and she ate an apple.";
    send_one(a + "\n\n" + b + "\n\n" + c + "\n");
    save(a + "\n\nMuch later the sun came out.\n\n" + "She rose, and she ate a pear.");
    EXPECT_EQ(take(find("rained")), "");
    EXPECT_EQ(take(find("Much later")), "");
    EXPECT_EQ(take(find("apple")), "");

    save(a + "\n\nMuch later the sun came out.\n\n" + "She rose slowly, and she ate a pear.");
    EXPECT_THAT(changes(), ElementsAre(b + " → ", " → Much later the sun came out.", "She rose, and she ate a pear. → She rose slowly, and she ate a pear."));
    EXPECT_EQ(suggestions()[0]["state"], "took");
    EXPECT_EQ(suggestions()[2]["state"], "open");
    EXPECT_EQ(reopen(suggestions()[0]), "");
    EXPECT_EQ(text(), a + "\n\n" + b + "\n\nMuch later the sun came out.\n\nShe rose, and she ate a pear.\n");
    take_all();
    EXPECT_EQ(text(), a + "\n\nMuch later the sun came out.\n\nShe rose slowly, and she ate a pear.\n");
    EXPECT_EQ(refusal(finish()), "");
}

TEST_F(SavedOften, WhatWasLeftStaysLeftUntilItChanges)
{
    std::string const a = "Anna woke early, as she always did.", b = "It rained all day on the hills.";
    send_one(a + "\n\n" + b + "\n");
    save(a + "\n\nIt rained all day on the moor.");
    EXPECT_EQ(leave(suggestions()[0]), "");
    save("Anna woke late, as she always did.\n\nIt rained all day on the moor.");
    EXPECT_EQ(suggestions()[0]["state"], "open");
    EXPECT_EQ(suggestions()[1]["state"], "left");
    save("Anna woke late, as she always did.\n\nIt rained all night on the moor.");
    EXPECT_EQ(suggestions()[1]["state"], "open");
    take_all();
    EXPECT_EQ(text(), "Anna woke late, as she always did.\n\nIt rained all night on the moor.\n");
}

TEST_F(SavedOften, TheAuthorsOwnWordsWinAndTheOthersAreNamed)
{
    send_one("It rained all day on the hills.\n\nThe end.\n");
    save("It rained all day on the moor.\n\nThe end.");
    take_all();
    book.write(storm, "# One\n\nIt poured all day on the moor.\n\nThe end.\n");
    save("It rained all night on the moor.\n\nThe end.");
    auto const card = suggestions()[0];
    EXPECT_EQ(card["anchored"], false);
    EXPECT_EQ(card["mine"], "It poured all day on the moor.");
    EXPECT_EQ(card["after"], "It rained all night on the moor.");
    auto const plan = get("/api/review/plan");
    EXPECT_EQ(plan["can_finish"], true);
    EXPECT_EQ(plan["plan"]["adrift"][0]["after"], card["after"]);
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(text(), "It poured all day on the moor.\n\nThe end.\n");
}

TEST_F(SavedOften, EachLineOfWorkHasItsOwnAnswers)
{
    std::string const at_first = "She rose, and she ate an apple.", first = "She rose, and she ate a pear.", second = "She rose late, and she ate a pear.";
    send_one(at_first + "\n");
    save(first);
    ASSERT_EQ(start("other"), "");
    take_all();
    record();
    ASSERT_EQ(go("main"), "");
    save(second);
    EXPECT_THAT(changes(), ElementsAre(at_first + " → " + second));
    record();
    ASSERT_EQ(go("other"), "");
    EXPECT_THAT(changes(), ElementsAre(first + " → " + second));
    take_all();
    EXPECT_EQ(text(), second + "\n");
}

TEST_F(SavedOften, AQuestionIsAskedOnce)
{
    send_one("It rained all day on the hills.\n\nThe road was long.\n");
    auto const first = saved_by_libreoffice(R"([{ "do": "comment", "at": "rained", "text": "All day?" },
        { "do": "comment", "at": "road", "text": "All day?" }])");
    EXPECT_EQ(bring_in(first)["asked"], 2);
    auto const question = get("/api/suggestions")["questions"][0];
    post("/api/pass/answer", { { "pass", "copyedit" }, { "id", question["id"] }, { "answer", "Yes." } });

    auto const second = saved_by_libreoffice(R"([{ "do": "replace", "at": "rained", "old": "hills", "new": "moor" }])", first);
    auto const third = saved_by_libreoffice(R"([{ "do": "replace", "at": "rained", "old": "It", "new": "Then it" }])", second);
    for (auto const& copy : { second, third }) {
        EXPECT_EQ(bring_in(copy)["asked"], 1);
        auto const questions = get("/api/suggestions")["questions"];
        ASSERT_EQ(questions.size(), 2);
        EXPECT_EQ(questions[0]["id"], question["id"]);
        EXPECT_EQ(questions[0]["messages"].size(), 2);
    }
}

// ---- Random passes ----

struct Trial {
    unsigned seed;
    enum class End {
        AllTaken,
        NothingTaken,
        AllLeft,
    } end;
};

class RandomPass : public SavedOften, public testing::WithParamInterface<Trial> {
protected:
    std::mt19937 random { GetParam().seed };
    std::vector<ir::Section> copy; // as the editor has it
    int written = 0; // things that the author or the editor wrote, which are numbered

    static std::string text_of(ir::Block const& block)
    {
        auto const* para = std::get_if<ir::Para>(&block.kind);
        return para ? collapse_whitespace(ir::plain_text(para->c)) : "";
    }
    // Each side keeps to its own paragraphs: what happens where both reword one is told above.
    static bool is_the_authors(std::string const& text) { return fnv1a_64(text.substr(0, 30)) % 5 == 0; }

    std::string new_words(std::string const& who) { return who + " wrote sentence " + std::to_string(++written) + " of theirs."; }

    void edit_copy()
    {
        auto& blocks = copy[random() % copy.size()].blocks;
        auto const at = random() % (blocks.size() - 1);
        auto* para = std::get_if<ir::Para>(&blocks[at].kind);
        auto const* next = std::get_if<ir::Para>(&blocks[at + 1].kind);
        auto* words = para ? std::get_if<ir::Str>(&para->c.back().kind) : nullptr;
        if (!words || is_the_authors(text_of(blocks[at])))
            return edit_copy();
        auto const place = blocks.begin() + std::ptrdiff_t(at);
        auto const space = words->v.find(' ', words->v.size() / 2);
        switch (random() % 7) {
        case 0:
            blocks.erase(place);
            break;
        case 1:
            blocks.insert(place + 1, { ir::Para { .c = { { ir::Str { new_words("Mara") } } } } });
            break;
        case 2: {
            auto const moved = *place;
            blocks.erase(place);
            blocks.insert(blocks.begin() + std::ptrdiff_t(random() % blocks.size()), moved);
            break;
        }
        case 3:
            if (!next || is_the_authors(text_of(blocks[at + 1])))
                return edit_copy();
            words->v += ' ';
            para->c.insert(para->c.end(), next->c.begin(), next->c.end());
            blocks.erase(place + 1);
            break;
        case 4: {
            if (space == std::string::npos)
                return edit_copy();
            ir::Block const second { ir::Para { .c = { { ir::Str { words->v.substr(space + 1) } } } } };
            if (is_the_authors(text_of(second)))
                return edit_copy();
            words->v.resize(space);
            blocks.insert(place + 1, second);
            break;
        }
        default:
            words->v.insert(std::min(space, words->v.size()), " word" + std::to_string(++written));
        }
    }

    void author_writes()
    {
        auto const files = run("ls manuscript/*.md");
        auto const names = lines_of(std::string_view(files));
        auto const name = std::string(names[random() % names.size()]);
        auto const all = read(name);
        auto paragraphs = split(std::string_view(all), "\n\n");
        auto const at = 1 + random() % (paragraphs.size() - 1);
        Texts texts(paragraphs.begin(), paragraphs.end());
        texts.insert(texts.begin() + std::ptrdiff_t(at), new_words("Author"));
        book.write(name, join(texts, "\n\n"));
    }

    void answer_some()
    {
        for (auto const& suggestion : suggestions()) {
            if (suggestion["state"] != "open" || random() % 3 == 0)
                continue;
            auto const is_taken = GetParam().end != Trial::End::NothingTaken && random() % 2 == 0;
            ASSERT_EQ(is_taken ? take(suggestion) : leave(suggestion), "") << suggestion;
        }
    }

    // The book without what the author wrote.
    static Texts paragraphs_of(std::vector<ir::Section> const& sections)
    {
        Texts texts;
        for (auto const& section : sections)
            diff::paragraph_texts(section.blocks, texts);
        for (auto& text : texts)
            text = collapse_whitespace(std::string_view(text));
        std::erase_if(texts, [](std::string const& text) { return text.starts_with("Author wrote"); });
        return texts;
    }
};

TEST_P(RandomPass, LosesNothingAndDoublesNothing)
{
    copy_novel();
    run("cd manuscript && ls | tail -n +3 | xargs rm");
    auto const at_first = paragraphs_of(sections());
    send();
    copy = sections();
    for (auto save = 0; save < 5; ++save) {
        for (auto count = 0; count < 12; ++count)
            edit_copy();
        bring_in(retyped(copy));
        answer_some();
        author_writes();
    }
    auto const authors_own = written;
    EXPECT_GT(authors_own, 5);
    for (auto const& suggestion : suggestions())
        EXPECT_TRUE(suggestion["anchored"]) << suggestion;

    if (GetParam().end == Trial::End::AllTaken) {
        take_all();
        EXPECT_EQ(paragraphs_of(sections()), paragraphs_of(copy));
    } else {
        for (auto const& suggestion : suggestions())
            EXPECT_EQ(leave(suggestion), "");
    }
    auto const now = paragraphs_of(sections());
    if (GetParam().end == Trial::End::NothingTaken) {
        EXPECT_EQ(now, at_first);
    }
    auto sorted = now;
    std::ranges::sort(sorted);
    auto const twice = std::ranges::adjacent_find(sorted, [](std::string const& one, std::string const& other) { return one == other && one.size() > 60; });
    EXPECT_EQ(twice, sorted.end()) << *twice;
    EXPECT_EQ(run("cat manuscript/* | grep -c '^Author wrote'"), "5\n");
    EXPECT_EQ(refusal(finish()), "");
}

std::vector<Trial> trials()
{
    auto const* const wanted = std::getenv("FOLVANE_TRIALS");
    auto const count = wanted ? static_cast<unsigned>(std::atoi(wanted)) : 3U;
    std::vector<Trial> trials;
    for (unsigned seed = 0; seed < count; ++seed)
        trials.push_back({ seed, Trial::End(seed % 3) });
    return trials;
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomPass, testing::ValuesIn(trials()), [](auto const& info) { return std::to_string(info.param.seed); });

}
}
