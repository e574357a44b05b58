// An editor sends a part of the book, or cuts a chapter, and writes a new one. Recipes are much alike: each new one looks like any that is missing.
#include "folvane/render/markdown.hpp"
#include "tests/server/review/book_with_editor.hpp"

namespace folvane::gui::server {
namespace {

using testing::ElementsAre;

// Plays an editor whose copy holds part of the book and a chapter of their own, and checks that
// the new one is not mistaken for one that is missing. The fixture builds recipes that share whole
// paragraphs, and sends them in one file or in several. Each test then brings in a retyped
// selection and looks at the changes, the plan or the titles that come of it. The book has to be
// sent before a copy comes in, and the changes are taken before the pass is finished.
class MissingChapters : public BookWithEditor {
protected:
    static std::string recipe(std::string const& fruit)
    {
        return "# " + fruit + " Tart\n\nWe baked it with " + fruit + " every autumn, when the house was cold.\n\n- 200 g flour\n- 1 kg " + fruit
            + "\n\nPreheat the oven to 180 °C and grease a round tin.\n\nRub the butter into the flour, add salt, and knead quickly.\n\nPut the " + fruit
            + " on top, and bake it until it smells.\n";
    }
    // Each recipe ends in a line break, so one more between two of them gives the blank line
    // before the next title.
    static std::string recipes(Texts const& fruits)
    {
        Texts all;
        std::ranges::transform(fruits, std::back_inserter(all), recipe);
        return join(all, "\n");
    }

    enum class Files {
        One,
        Several
    };
    void send_recipes(Files files)
    {
        std::map<std::string, std::string> chapters;
        // For one file the condition fails at once and the map stays empty. For several, the names
        // run from 0.md to 4.md in the order of the fruits; from eleven on, 10.md would sort
        // before 2.md.
        for (std::size_t at = 0; at < sent_fruits.size() && files == Files::Several; ++at)
            chapters["manuscript/" + std::to_string(at) + ".md"] = recipe(sent_fruits[at]);
        write_book(files == Files::One ? std::map<std::string, std::string> { { storm, recipes(sent_fruits) } } : chapters);
        send();
    }
    static std::string lines(std::string const& text)
    {
        auto const all = lines_of(std::string_view(text));
        Texts lines(all.begin(), all.end());
        std::erase(lines, "");
        return join(lines, "\n");
    }

    Texts const sent_fruits { "Apple", "Plum", "Pear", "Quince", "Fig" };
};

TEST_F(MissingChapters, ANewOneIsNoneOfThem)
{
    // Recipes that the copy lacks are expected to stay, so each list has all five and Cherry.
    // Cherry follows what precedes it in the copy: Plum in the second case, but nothing in the
    // third, so there it comes first and not next to Fig.
    struct {
        std::string why;
        Texts copy;
        std::string titles; // in the end
    } const cases[] = {
        { "the new one alone", { "Cherry" }, "Cherry, Apple, Plum, Pear, Quince, Fig" },
        { "behind the first two", { "Apple", "Plum", "Cherry" }, "Apple, Plum, Cherry, Pear, Quince, Fig" },
        { "before the last", { "Cherry", "Fig" }, "Cherry, Apple, Plum, Pear, Quince, Fig" },
        { "in place of one that was cut", { "Apple", "Plum", "Cherry", "Quince", "Fig" }, "Apple, Plum, Cherry, Pear, Quince, Fig" },
    };
    for (auto const files : { Files::One, Files::Several }) {
        // With a whole copy brought in before, the selection is the second one of its pass;
        // without it, the first.
        for (auto const has_whole_copy : { false, true }) {
            for (auto const& [why, copy, expected] : cases) {
                send_recipes(files);
                if (has_whole_copy)
                    bring_in(retyped(recipes(sent_fruits)));
                bring_in(retyped(recipes(copy)), "", "same");
                // Nothing stands before the arrow, so no other recipe was renamed to Cherry. A
                // missing recipe that was offered as a cut would be a second element, and fail
                // too.
                EXPECT_THAT(changes(), ElementsAre(" → Cherry Tart")) << why;
                take_all();
                EXPECT_EQ(refusal(finish()), "");
                EXPECT_EQ(replace_all(titles(), " Tart", ""), expected) << why;
                // All sixteen rounds share one folder, and the next has to send its book as if for
                // the first time.
                run("rm -rf passes review .git manuscript");
            }
        }
    }
}

TEST_F(MissingChapters, WhatWasAddedInOnePartStaysWhenTheNextComes)
{
    // Splits the sent recipe in two: opening and list stay under Plum Tart, and all from Preheat
    // on goes under Dough.
    auto const with_title = replace_all(recipe("Plum"), "Preheat", "# Dough\n\nPreheat");
    struct {
        std::string why;
        Texts parts;
    } const cases[] = {
        { "a new recipe", { recipes({ "Apple", "Plum", "Cherry", "Pear" }), recipes({ "Quince", "Fig" }) } },
        { "at the end of the part", { recipes({ "Apple", "Plum", "Cherry" }), recipes({ "Pear", "Quince", "Fig" }) } },
        { "a title within a recipe", { recipe("Apple") + "\n" + with_title, recipes({ "Pear", "Quince", "Fig" }) } },
    };
    for (auto const files : { Files::One, Files::Several }) {
        for (auto const& [why, parts] : cases) {
            send_recipes(files);
            bring_in(retyped(parts[0]));
            take_all();
            // The second part lacks what the first one added. That must neither take it back nor
            // bring up another change.
            auto const before = changes();
            bring_in(retyped(parts[1]), "", "same");
            EXPECT_EQ(changes(), before) << why;
            EXPECT_EQ(refusal(finish()), "");
            std::string all;
            for (auto const& section : sections())
                all += "# " + section.title.value_or("") + "\n\n" + render::markdown::blocks_to_markdown(section.blocks) + "\n";
            EXPECT_EQ(lines(all), lines(parts[0] + "\n" + parts[1])) << why;
            run("rm -rf passes review .git manuscript");
        }
    }
}

// A new chapter that has nothing but the refrain of one that was cut.
TEST_F(MissingChapters, ADayThatWasCutIsAskedAboutThoughAnotherHasItsGreeting)
{
    auto const day = [](std::string const& name, std::string const& text) { return "# " + name + "\n\nDear diary, here I am again.\n\n" + text + "\n\nGood night, and sleep well.\n\n"; };
    auto const monday = day("Monday", "Anna took the rope at night, and Ben found it.") + day("Tuesday", "Clara lost the lantern in spring, and never told us.");
    auto const sunday = day("Sunday", "Dora washed the ladder before dawn.");
    write_book({ { storm, monday + day("Friday", "Emil hid a candle in the garden, and Frida lit it.") + sunday } });
    send();
    // Thursday is new and Sunday is missing, and two of the three paragraphs in each are the same.
    // If these were enough for a match, Sunday would pass for present and no conflict would be
    // told.
    bring_in(retyped(monday + day("Thursday", "I forgot this day, so my editor wrote it for me.") + day("Friday", "Emil hid a candle in the garden, and Frida lit it.")));
    auto const plan = get("/api/review/plan")["plan"];
    ASSERT_EQ(plan["conflicts"].size(), 1) << plan;
    EXPECT_EQ(plan["conflicts"][0]["title"], "Sunday");
}

// Its paragraphs are cut where they stood, and come back with it. Those that each recipe has are no sign that it is there already.
TEST_F(MissingChapters, ANewChapterThatTookTextAlongCanBeTakenWhenThatIsCut)
{
    send_recipes(Files::Several);
    auto const text = recipes({ "Apple", "Quince", "Fig" });
    // Both searches stop in the Apple recipe, which is the first: its list is dropped, and its
    // last three paragraphs go under Dough.
    bring_in(retyped(text.substr(0, text.find("\n\n- ")) + "\n\n# Dough\n\n" + text.substr(text.find("Preheat"))));
    take_all();
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(titles(), "Apple Tart, Dough, Plum Tart, Pear Tart, Quince Tart, Fig Tart");
}

}
}
