// An editor who changes everything in a small book, not its paragraphs alone, and an author who writes in the same places
// meanwhile. What either of them wrote has to be in the book in the end, or among the cards, or on the list of what is to be
// done by hand; and where the author wrote nothing, the book becomes the editor's copy. More trials are played by hand:
//     FOLVANE_TRIALS=300 build/release/tests/test_server --gtest_filter='*RandomPlaces*'
#include "tests/server/review/by_hand.hpp"
#include "tests/trial_setting.hpp"

#include <random>
#include <set>

namespace folvane::gui::server {
namespace {

class RandomPlaces : public CorrectedByHand, public testing::WithParamInterface<unsigned> {
protected:
    using Sections = std::vector<ir::Section>;

    static ir::Block para(std::string text) { return { ir::Para { .c = { { ir::Str { std::move(text) } } } } }; }
    static bool is_para(ir::Block const& block) { return std::holds_alternative<ir::Para>(block.kind); }
    static std::string text_of(ir::Block const& block)
    {
        auto const* para = std::get_if<ir::Para>(&block.kind);
        return para ? collapse_whitespace(ir::plain_text(para->c)) : "";
    }
    std::string new_word() { return "word" + std::to_string(++words); }

    // ---- The book ----

    ir::Block other_block()
    {
        auto const read = [](std::string const& text) { return import::markdown::read(text).front(); };
        switch (random() % 5) {
        case 0:
            return read("### About " + new_word());
        case 1:
            return read("* A lamp, " + new_word());
        case 2:
            return read("> He said " + new_word() + ".");
        case 3:
            return read(random() % 2 == 0 ? "![](map.png)" : "![](tower.png)");
        default:
            return { ir::SceneBreak {} };
        }
    }

    void write_chapters()
    {
        std::map<std::string, std::string> chapters;
        std::vector<std::string> paragraphs;
        auto const novel = files::read_to_string("tests/data/books/sherlock/manuscript/" + first_of_novel()).value();
        for (auto const& block : import::markdown::read(novel))
            if (auto const text = text_of(block); text.size() > 60 && text.size() < 400)
                paragraphs.push_back(text);
        std::ranges::shuffle(paragraphs, random);
        for (std::size_t chapter = 0, next = 0; chapter < 3; ++chapter) {
            ir::Blocks blocks = import::markdown::read("# Chapter " + std::string(1, char('A' + chapter)));
            for (auto const end = next + 4 + random() % 4; next < end; ++next) {
                blocks.push_back(para(paragraphs.at(next)));
                if (random() % 3 == 0)
                    blocks.push_back(other_block());
            }
            chapters["manuscript/" + std::to_string(chapter) + ".md"] = render::markdown::blocks_to_markdown(blocks);
        }
        write_book(chapters);
        for (auto const* folder : { "", "manuscript/" }) { // the editor's text names them from the book's folder
            book.write(std::string(folder) + "map.png", files::read("tests/data/pictures/opaque.png").value());
            book.write(std::string(folder) + "tower.png", files::read("tests/data/pictures/palette.png").value());
        }
    }
    static std::string first_of_novel()
    {
        std::set<std::string> names;
        for (auto const& file : std::filesystem::directory_iterator("tests/data/books/sherlock/manuscript"))
            names.insert(file.path().filename().string());
        return *std::next(names.begin(), std::ptrdiff_t(names.size() / 2));
    }

    // ---- Whoever changes it ----

    enum class Who {
        Editor,
        Author, // leaves what is no running text alone
    };
    void change(ir::Blocks& blocks, Who who)
    {
        auto const first = std::size_t(who == Who::Author ? 1 : 0); // behind the title
        if (blocks.size() < first + 2 || (who == Who::Author && std::none_of(blocks.begin() + 1, blocks.end() - 1, is_para)))
            return blocks.push_back(para("Here is " + new_word() + " again."));
        auto const at = first + random() % (blocks.size() - first - 1);
        auto const place = blocks.begin() + std::ptrdiff_t(at);
        auto const text = text_of(*place), next = text_of(place[1]);
        auto const middle = text.find(' ', text.size() / 2);
        if (text.empty() && who == Who::Author)
            return change(blocks, who);
        switch (random() % 8) {
        case 7: {
            auto const* heading = std::get_if<ir::Heading>(&place->kind);
            if (!heading && (text.empty() || GetParam() % 2 == 1)) // the author may be writing there
                return change(blocks, who);
            *place = heading ? para(ir::plain_text(heading->c)) : import::markdown::read("### " + text).front();
            break;
        }
        case 0:
            blocks.erase(place);
            break;
        case 1:
            blocks.insert(place, who == Who::Author || random() % 2 == 0 ? para("Here somebody wrote " + new_word() + ", and no more.") : other_block());
            break;
        case 2: {
            auto const moved = *place;
            blocks.erase(place);
            blocks.insert(blocks.begin() + std::ptrdiff_t(first + random() % (blocks.size() - first + 1)), moved);
            break;
        }
        case 3:
            if (text.empty() || next.empty())
                return change(blocks, who);
            *place = para(text + " " + next);
            blocks.erase(place + 1);
            break;
        case 4:
            if (middle == text.npos)
                return change(blocks, who);
            *place = para(text.substr(0, middle));
            blocks.insert(place + 1, para(text.substr(middle + 1)));
            break;
        default:
            if (middle == text.npos)
                return change(blocks, who);
            *place = para(text.substr(0, middle) + " " + new_word() + text.substr(middle));
        }
    }

    void author_writes()
    {
        auto const name = "manuscript/" + std::to_string(random() % 3) + ".md";
        auto blocks = import::markdown::read(read(name));
        change(blocks, Who::Author);
        book.write(name, render::markdown::blocks_to_markdown(blocks));
    }

    // One can take the place of another.
    void take_those(auto const& is_wanted) const
    {
        for (auto const& one : suggestions()) {
            if (one["anchored"] == true && is_wanted(one))
                take(one);
        }
    }

    // ---- What has to hold ----

    // What stands between two paragraphs in any order.
    static std::string layout(Sections const& sections)
    {
        std::string layout;
        for (auto const& section : sections) {
            layout += "\n# " + section.title.value_or("");
            std::multiset<std::string> others;
            auto const close = [&] {
                for (auto const& other : std::exchange(others, {}))
                    layout += other.empty() ? "" : "\n" + other;
            };
            for (auto const& block : section.blocks) {
                if (!is_para(block)) {
                    auto const other = std::holds_alternative<ir::Image>(block.kind) ? "picture" : chapter::outline({ block }); // two lists or quotations that follow each other are one
                    for (auto const line : lines_of(std::string_view(other)))
                        others.insert(line == "list" || line == "quotation" ? "" : std::string(line));
                    continue;
                }
                close();
                layout += "\n" + text_of(block);
            }
            close();
        }
        return layout;
    }

    static std::string difference(std::string const& one, std::string const& other)
    {
        TemporaryFolder const texts;
        texts.write("one", one);
        texts.write("other", other);
        return run_in(texts.path, "diff -U2 one other | tail -n +3");
    }

    static std::set<std::string> new_words_in(std::string const& text)
    {
        std::set<std::string> words;
        for (auto at = text.find("word"); at != text.npos; at = text.find("word", at + 1)) {
            auto const end = std::min(text.find_first_not_of("0123456789", at + 4), text.size());
            if (end > at + 4)
                words.insert(text.substr(at, end - at));
        }
        return words;
    }

    std::mt19937 random { GetParam() };
    int words = 0;
};

TEST_P(RandomPlaces, NothingIsLostAndAllIsToldWhereItStands)
{
    write_chapters();
    send();
    auto copy = sections();
    auto const writes_too = GetParam() % 2 == 1;
    for (auto save = 0; save < 2; ++save) {
        for (auto count = 0; count < 5; ++count) {
            change(copy[random() % copy.size()].blocks, Who::Editor);
            if (writes_too && random() % 2 == 0)
                author_writes();
        }
        if (GetParam() % 3 == 0) { // chapter by chapter
            for (auto const& section : copy)
                bring_in(retyped(Sections { section }), "", "same");
        } else {
            bring_in(retyped(copy), "", "same");
        }
        take_those([&](Json const&) { return random() % 3 == 0; });
    }
    auto const authors = new_words_in(run("cat manuscript/*")), editors = new_words_in(layout(copy));
    for (auto turn = 0; turn < 3; ++turn) // what is taken can make room for another one
        take_those([](Json const&) { return true; });
    std::string cards; // what the author has rewritten or cut, before or since
    for (auto const& one : suggestions())
        cards += one["anchored"] == true && !one.contains("mine") ? "" : one.dump();
    auto const to_do = told();
    auto const before = layout(sections());
    make_all_by_hand();
    EXPECT_THAT(told(), testing::IsEmpty()) << testing::PrintToString(to_do);
    auto const now = layout(sections());
    if (!writes_too) {
        EXPECT_EQ(difference(now, layout(copy)), "") << testing::PrintToString(to_do) << before;
    }
    auto const in_book = new_words_in(now), on_cards = new_words_in(cards);
    for (auto const& word : editors)
        EXPECT_TRUE(in_book.contains(word) || on_cards.contains(word)) << word << " of the editor's is lost";
    for (auto const& word : in_book)
        EXPECT_EQ(now.find(word + " "), now.rfind(word + " ")) << word << " stands twice";
    EXPECT_EQ(refusal(finish()), "");
    EXPECT_EQ(layout(sections()), now);
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomPlaces,
    testing::Range(unsigned(trial_setting("FOLVANE_FIRST_TRIAL", 0)), unsigned(trial_setting("FOLVANE_FIRST_TRIAL", 0) + trial_setting("FOLVANE_TRIALS", 6))));

}
}
