// Editors who save their copies again and again, and an author who answers at random and writes on. The suite plays a few such
// passes; more are played by hand, from the seed that FOLVANE_FIRST_TRIAL names:
//     FOLVANE_TRIALS=100 build/release/tests/test_server --gtest_filter='Seeds/RandomPass.*'
#include "folvane/versions/diff.hpp"
#include "tests/server/review/book_with_editor.hpp"
#include "tests/trial_setting.hpp"

#include <array>
#include <random>
#include <set>

namespace folvane::gui::server {
namespace {

struct Trial {
    unsigned seed;
    enum class Editors {
        One,
        Two, // at once; then the book also changes its line of work in the middle
        TwoWithOneDocument,
        TwoWhoSignAlike, // and have one document
    } editors;
    enum class End {
        AllTaken,
        NothingTaken,
        AllLeft, // but for what was taken on the way
    } end;
};

class RandomPass : public BookWithEditor, public testing::WithParamInterface<Trial> {
protected:
    struct Comment {
        std::string at; // how its paragraph begins
        std::string text;
    };
    struct Editor {
        std::string name, pass;
        std::size_t number = 0; // among the editors
        std::vector<ir::Section> copy = {};
        std::vector<Comment> comments = {}; // as long as their paragraphs are there
        std::set<std::string> moved = {}, reshaped = {}; // paragraphs that were moved; and split, joined or cut: by their beginnings
    };

    // ---- Editors ----

    static std::string text_of(ir::Block const& block)
    {
        auto const* para = std::get_if<ir::Para>(&block.kind);
        return para ? collapse_whitespace(ir::plain_text(para->c)) : "";
    }
    static std::string beginning_of(std::string const& text) { return text.substr(0, 30); }

    // Each side words its own paragraphs: what happens where both reword one is told elsewhere. But an editor may move another's.
    bool is_worded_by(Editor const& editor, std::string const& text) const
    {
        auto const owner = fnv1a_64(beginning_of(text)) % 5; // one in five is the author's
        return owner > 0 && owner % editors.size() == editor.number;
    }
    Editor const* other_than(Editor const& editor) const { return editors.size() < 2 ? nullptr : &editors[editor.number == 0 ? 1 : 0]; }
    bool may_reshape(Editor const& editor, std::string const& text) const
    {
        auto const* other = other_than(editor);
        return is_worded_by(editor, text) && !(other && other->moved.contains(beginning_of(text)));
    }
    static constexpr std::size_t sure_length = 40; // a shorter one is cut here and added there, since it could be any
    bool may_move(Editor const& editor, std::string const& text) const
    {
        auto const* other = other_than(editor);
        return is_worded_by(editor, text)
            || (other && text.size() >= sure_length && is_worded_by(*other, text) && !other->reshaped.contains(beginning_of(text)));
    }

    // The other one may join the paragraphs on both sides.
    bool parts_words_of_other(Editor const& editor, ir::Blocks const& blocks, std::size_t at) const
    {
        auto const* other = other_than(editor);
        return other && at > 0 && is_worded_by(*other, text_of(blocks[at - 1])) && is_worded_by(*other, text_of(blocks[at]));
    }

    std::string new_words(std::string const& who) { return who + " wrote sentence " + std::to_string(++written) + " of theirs."; }

    void edit_copy(Editor& editor)
    {
        while (!try_to_edit(editor)) { }
    }

    bool try_to_edit(Editor& editor)
    {
        auto const number = random() % editor.copy.size();
        auto& blocks = editor.copy[number].blocks;
        if (blocks.size() < 3)
            return false;
        auto const at = random() % (blocks.size() - 1);
        auto const place = blocks.begin() + std::ptrdiff_t(at);
        auto* para = std::get_if<ir::Para>(&place->kind);
        auto* words = para ? std::get_if<ir::Str>(&para->c.back().kind) : nullptr;
        if (!words)
            return false;
        auto const text = text_of(*place), next = text_of(place[1]);
        auto const middle = words->v.find(' ', words->v.size() / 2);
        switch (random() % 9) {
        case 8: // puts a chapter in, or a title: what stood behind that place belongs to it, until it gets a title of its own
            return put_chapter_into(editor, number, at);
        case 0: // cuts one
            if (!may_reshape(editor, text))
                return false;
            editor.reshaped.insert(beginning_of(text));
            blocks.erase(place);
            return true;
        case 1: // adds one
            if (!is_worded_by(editor, text))
                return false;
            blocks.insert(place + 1, { ir::Para { .c = { { ir::Str { new_words(editor.name) } } } } });
            return true;
        case 2: { // moves one
            if (!may_move(editor, text))
                return false;
            auto const to = random() % blocks.size();
            if (to == at || to == at + 1 || parts_words_of_other(editor, blocks, to))
                return false;
            editor.moved.insert(beginning_of(text));
            if (to + 1 == at || to == at + 2) // where two neighbours change places, either can have moved
                editor.moved.insert(beginning_of(text_of(blocks[to + 1 == at ? to : at + 1])));
            if (random() % 2 == 0 && may_reshape(editor, text))
                words->v.insert(std::min(middle, words->v.size()), " word" + std::to_string(++written));
            auto const moved = *place;
            blocks.insert(blocks.begin() + std::ptrdiff_t(to), moved);
            blocks.erase(blocks.begin() + std::ptrdiff_t(to < at ? at + 1 : at));
            return true;
        }
        case 3: // joins two
            if (next.empty() || !may_reshape(editor, text) || !may_reshape(editor, next))
                return false;
            editor.reshaped.insert({ beginning_of(text), beginning_of(next) });
            words->v += ' ';
            std::ranges::copy(ir::Inlines(std::get<ir::Para>(place[1].kind).c), std::back_inserter(para->c));
            blocks.erase(place + 1);
            return true;
        case 4: { // splits one
            if (middle == std::string::npos || !may_reshape(editor, text))
                return false;
            ir::Block const second { ir::Para { .c = { { ir::Str { words->v.substr(middle + 1) } } } } };
            if (!is_worded_by(editor, text_of(second)))
                return false;
            editor.reshaped.insert({ beginning_of(text), beginning_of(text_of(second)) });
            if (editor.moved.contains(beginning_of(text)))
                editor.moved.insert(beginning_of(text_of(second)));
            words->v.resize(middle);
            blocks.insert(place + 1, second);
            return true;
        }
        case 5: // asks something
            if (text.size() < 40)
                return false;
            editor.comments.push_back({ beginning_of(text), new_words(editor.name) });
            return true;
        default: // rewords one
            if (!is_worded_by(editor, text))
                return false;
            words->v.insert(std::min(middle, words->v.size()), " word" + std::to_string(++written));
            return true;
        }
    }

    bool put_chapter_into(Editor& editor, std::size_t number, std::size_t at)
    {
        auto& blocks = editor.copy[number].blocks;
        if (at < 2 || blocks.size() < at + 3 || parts_words_of_other(editor, blocks, at))
            return false;
        ir::Section added { .id = "", .title = editor.name + " has chapter " + std::to_string(++written) };
        for (auto count = random() % 3 * 4; count > 0; --count)
            added.blocks.push_back({ ir::Para { .c = { { ir::Str { new_words(editor.name) } } } } });
        if (!added.blocks.empty() && random() % 2 == 0)
            added.blocks.insert(added.blocks.begin() + 2, { ir::SceneBreak {} }); // then it comes as a whole, or the author makes it by hand
        added.blocks.insert(added.blocks.end(), blocks.begin() + std::ptrdiff_t(at), blocks.end());
        blocks.resize(at);
        editor.copy.insert(editor.copy.begin() + std::ptrdiff_t(number) + 1, std::move(added));
        return true;
    }

    static bool has_comments(Editor const& editor)
    {
        auto const is_there = [&](Comment const& comment) {
            return std::ranges::any_of(editor.copy, [&](ir::Section const& section) {
                return std::ranges::any_of(section.blocks, [&](ir::Block const& block) { return text_of(block).starts_with(comment.at); });
            });
        };
        return std::ranges::any_of(editor.comments, is_there);
    }

    // With the comments whose paragraphs are still there. A word processor keeps the time when each was written.
    std::string saved_copy(Editor& editor) const
    {
        std::vector<render::docx::DocxQuery> comments;
        std::erase_if(editor.comments, [&](Comment& comment) {
            for (auto const& section : editor.copy) {
                for (auto const& block : section.blocks) {
                    auto const text = text_of(block);
                    if (!text.starts_with(comment.at))
                        continue;
                    comments.push_back({ section.title.value_or(section.id), text, text, { { GetParam().editors == Trial::Editors::TwoWhoSignAlike ? nobody : editor.name, comment.text } } });
                    return false;
                }
            }
            return true;
        });
        auto members = members_of(retyped(editor.copy, comments));
        auto& xml = members["word/comments.xml"];
        constexpr std::string_view date = "w:date=\"", earlier = "2001-01-01T00:00:00Z";
        for (auto at = xml.find(date); at != xml.npos; at = xml.find(date, at + 1))
            xml.replace(at + date.size(), earlier.size(), earlier);
        return word::archive(members);
    }

    // ---- The author ----

    // Lines that stand in many places, as in any dialogue.
    void add_short_lines()
    {
        auto const files = run("ls manuscript/*.md");
        for (auto const name : lines_of(std::string_view(files))) {
            auto const all = read(std::string(name));
            Texts texts;
            for (auto const paragraph : split(std::string_view(all), "\n\n")) {
                texts.emplace_back(paragraph);
                if (random() % 4 == 0 && !paragraph.ends_with('\n'))
                    texts.emplace_back(std::array { "“Yes.”", "“No.”", "“Who?”", "“What?”" }[random() % 4]);
            }
            book.write(std::string(name), join(texts, "\n\n"));
        }
    }

    void author_writes()
    {
        auto const files = run("ls manuscript/*.md");
        auto const names = lines_of(std::string_view(files));
        auto const name = std::string(names[random() % names.size()]);
        auto const all = read(name);
        auto const paragraphs = split(std::string_view(all), "\n\n");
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
            auto const refused = is_taken ? take(suggestion) : leave(suggestion);
            auto const is_it = [&](Json const& other) { return other["id"] == suggestion["id"]; };
            // Whoever left a cut is not offered the same words elsewhere: they would stand there twice.
            ASSERT_TRUE(refused.empty() || std::ranges::none_of(suggestions(), is_it)) << refused << suggestion;
        }
        for (auto const& question : get("/api/suggestions").value("questions", Json())) {
            if (question["messages"].size() > 1 || random() % 2 == 0)
                continue;
            post("/api/pass/answer", { { "pass", question["pass"] }, { "id", question["id"] }, { "answer", "Answer " + std::to_string(++answers) } });
        }
    }

    // Whoever has left a new chapter keeps the paragraphs that were to move into it. With the chapter come the questions about them.
    void take_all_in_the_end() const
    {
        auto const is_open = [](Json const& one) { return one["state"] != "took"; };
        for (auto all = suggestions(); std::ranges::any_of(all, is_open) && !HasFailure(); all = suggestions())
            take_all();
    }

    // One after the other: what was taken from an earlier copy can belong to another change when it is given back.
    void leave_all() const
    {
        auto const next = [&] {
            auto const all = suggestions();
            auto const found = std::ranges::find_if(all, [](Json const& one) { return one["state"] != "left"; });
            return found == all.end() ? Json() : *found;
        };
        for (auto one = next(); !one.is_null(); one = next())
            ASSERT_EQ(leave(one), "") << one;
    }

    // ---- What else is in the repository ----

    // Another book has a pass of the same name, and by now git is told to leave out what was recorded.
    void share_repository()
    {
        book.write("other/book.toml", "[book]\ntitle = \"The Short Road\"\nauthor = \"A. Writer\"\n");
        book.write("other/manuscript/1.md", "# Night\n\nIt was late, and nobody was on the road.\n");
        turn_on();
        book.write(".gitignore", "build/\nreview/\nmanuscript/*1*\n*.md\n");
        in_other_book([&] {
            ASSERT_EQ(refusal(post("/api/review/start", { { "pass", "copyedit" } })), "");
            bring_in(retyped("# Night\n\nIt was dark, and nobody was on the road."));
            cards_of_other = changes();
        });
        ASSERT_EQ(cards_of_other.size(), 1);
    }
    void in_other_book(auto const& act)
    {
        auto const own = book.context->folder;
        book.context->folder /= "other";
        act();
        book.context->folder = own;
    }

    // ---- What has to hold ----

    // Without what the author wrote.
    static Texts paragraphs_of(std::vector<ir::Section> const& sections)
    {
        Texts texts;
        for (auto const& section : sections)
            diff::paragraph_texts(section.blocks, texts);
        for (auto& text : texts)
            text = collapse_whitespace(std::string_view(text));
        std::erase_if(texts, [](std::string const& text) { return text.starts_with("Author wrote") || text == "[scene break]"; });
        return texts;
    }

    static std::string difference(Texts const& one, Texts const& other)
    {
        auto const [left, right] = std::ranges::mismatch(one, other);
        if (left == one.end() && right == other.end())
            return "";
        return "“" + (left == one.end() ? "" : *left) + "” and “" + (right == other.end() ? "" : *right) + "”";
    }

    // What went out, with what each editor cut and added.
    Texts with_all_taken(Texts const& at_first) const
    {
        std::map<std::string, int> counts;
        for (auto const& text : at_first)
            counts[text] += 1 - int(editors.size());
        for (auto const& editor : editors) {
            for (auto const& text : paragraphs_of(editor.copy))
                ++counts[text];
        }
        Texts texts;
        for (auto const& [text, count] : counts) {
            for (auto number = 0; number < count; ++number)
                texts.push_back(text);
        }
        return texts;
    }

    // The paragraphs that went out and stand once in both, but for those that somebody moved, and short ones.
    Texts in_order(Texts const& all, Texts const& others, Texts const& at_first) const
    {
        Texts texts;
        for (auto const& text : all) {
            auto const is_moved = std::ranges::any_of(editors, [&](Editor const& one) { return one.moved.contains(beginning_of(text)); });
            if (!is_moved && text.size() >= sure_length && std::ranges::count(all, text) == 1 && std::ranges::count(others, text) == 1 && std::ranges::count(at_first, text) == 1)
                texts.push_back(text);
        }
        return texts;
    }

    void expect_questions()
    {
        std::multiset<std::string> asked;
        for (auto const& editor : editors) {
            for (auto const& comment : editor.comments)
                asked.insert(comment.text);
        }
        auto answered = 0;
        for (auto const& question : get("/api/suggestions").value("questions", Json())) {
            auto const is_answered = question["messages"].size() > 1;
            answered += is_answered ? 1 : 0;
            EXPECT_TRUE(asked.extract(question.value("text", "")) || is_answered) << question;
        }
        EXPECT_THAT(asked, testing::IsEmpty());
        EXPECT_EQ(answered, answers);
    }

    // Whose copy it is, the author only has to say when it can't be told.
    Json bring_in_copy_of(Editor& editor, bool is_first)
    {
        auto const copy = saved_copy(editor);
        if (GetParam().editors != Trial::Editors::TwoWhoSignAlike)
            return bring_in(copy, GetParam().editors == Trial::Editors::TwoWithOneDocument ? "copyedit" : editor.pass);
        auto const is_new = is_first && editor.number == 1;
        auto answer = bring_in(copy, is_new ? "copyedit" : editor.pass);
        if (answer.contains("doubt"))
            answer = bring_in(copy, is_new ? "copyedit" : editor.pass, is_new ? "another" : "same");
        EXPECT_EQ(answer["pass"], editor.pass);
        return answer;
    }

    std::string const nobody = "Unknown Author";
    std::mt19937 random { GetParam().seed };
    std::vector<Editor> editors { { "Mara", "copyedit" } };
    int written = 0; // things that the author or an editor wrote, which are numbered
    int answers = 0;
    Texts cards_of_other;
};

TEST_P(RandomPass, LosesNothingAndDoublesNothing)
{
    auto const sign_alike = GetParam().editors == Trial::Editors::TwoWhoSignAlike;
    auto const have_one_document = sign_alike || GetParam().editors == Trial::Editors::TwoWithOneDocument;
    if (GetParam().editors != Trial::Editors::One)
        editors.push_back({ "Jon", sign_alike ? nobody : have_one_document ? "Jon"
                                                                           : "proofread",
            1 });
    copy_novel();
    run("cd manuscript && ls | tail -n +3 | xargs rm");
    add_short_lines();
    auto const at_first = paragraphs_of(sections());
    share_repository();
    for (auto& editor : editors) {
        if (editor.number == 0 || !have_one_document)
            send(editor.pass, editor.name);
        editor.copy = sections();
    }
    for (auto save = 0; save < 5; ++save) {
        auto const is_elsewhere = GetParam().editors == Trial::Editors::Two && save == 2;
        if (is_elsewhere) {
            ASSERT_EQ(start("other"), "");
        }
        for (auto& editor : editors) {
            for (auto count = 0; count < 12 || !has_comments(editor); ++count) // whose copy it is shows in what they have marked
                edit_copy(editor);
            auto const answer = bring_in_copy_of(editor, save == 0);
            EXPECT_EQ(answer.contains("waits_for"), is_elsewhere);
            EXPECT_FALSE(answer.contains("doubt")) << answer;
        }
        if (is_elsewhere) {
            author_writes(); // which the draft never sees
            record();
            ASSERT_EQ(go("main"), "");
            EXPECT_EQ(post("/api/review/catch-up")["read_in"].size(), editors.size());
        }
        answer_some();
        author_writes();
    }
    for (auto const& suggestion : suggestions())
        EXPECT_TRUE(suggestion["anchored"] == true || suggestion["state"] == "took") << suggestion;

    auto const is_all_taken = GetParam().end == Trial::End::AllTaken;
    if (is_all_taken)
        take_all_in_the_end();
    else
        leave_all();
    auto const before = paragraphs_of(sections());
    if (GetParam().end == Trial::End::NothingTaken) {
        EXPECT_EQ(difference(before, at_first), "");
    }
    expect_questions();
    for (auto const& editor : editors)
        EXPECT_EQ(refusal(finish(Json::object(), editor.pass)), "");
    EXPECT_EQ(run("cat manuscript/* | grep -c '^Author wrote'"), "5\n");
    auto now = paragraphs_of(sections());
    if (is_all_taken) { // new chapters come at the end
        if (editors.size() == 1) {
            EXPECT_EQ(difference(now, paragraphs_of(editors[0].copy)), "");
        }
        auto sorted = now;
        std::ranges::sort(sorted);
        EXPECT_EQ(difference(sorted, with_all_taken(at_first)), "");
        for (auto const& editor : editors)
            EXPECT_EQ(difference(in_order(now, paragraphs_of(editor.copy), at_first), in_order(paragraphs_of(editor.copy), now, at_first)), "") << editor.name;
    } else {
        EXPECT_EQ(difference(now, before), "") << "finishing changes no words";
    }
    in_other_book([&] {
        EXPECT_EQ(changes(), cards_of_other);
        take_all();
        EXPECT_EQ(refusal(finish()), "");
    });
    EXPECT_EQ(read("other/manuscript/1.md"), "# Night\n\nIt was dark, and nobody was on the road.\n");
    std::ranges::sort(now);
    auto const twice = std::ranges::adjacent_find(now, [](std::string const& one, std::string const& other) { return one == other && one.size() > 60; });
    EXPECT_EQ(twice, now.end()) << *twice;
}

std::vector<Trial> trials()
{
    std::vector<Trial> trials;
    auto const first = trial_setting("FOLVANE_FIRST_TRIAL", 0);
    for (auto seed = first; seed < first + trial_setting("FOLVANE_TRIALS", 3); ++seed) {
        for (auto const editors : { Trial::Editors::One, Trial::Editors::Two, Trial::Editors::TwoWithOneDocument, Trial::Editors::TwoWhoSignAlike })
            trials.push_back({ seed, editors, Trial::End(seed % 3) });
    }
    return trials;
}

std::string name_of(testing::TestParamInfo<Trial> const& info)
{
    constexpr std::string_view names[] = { "_one_editor", "_two_editors", "_two_with_one_document", "_two_who_sign_alike" };
    return std::to_string(info.param.seed) + std::string(names[std::size_t(info.param.editors)]);
}

INSTANTIATE_TEST_SUITE_P(Seeds, RandomPass, testing::ValuesIn(trials()), name_of);

}
}
