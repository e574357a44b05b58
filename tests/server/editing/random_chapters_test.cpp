// An author at random: adds, splits, joins, moves, retitles and writes chapters, borrows some, gets the book back from an editor,
// and goes back to earlier versions. Every text holds words that come once, so whatever is lost or stands twice shows at once. The
// suite plays a few such walks; more are played by hand, from the seed that FOLVANE_FIRST_TRIAL names:
//     FOLVANE_TRIALS=300 build/release/tests/test_server --gtest_filter='Seeds/RandomChapters.*'
#include "tests/server/review/book_with_editor.hpp"
#include "tests/trial_setting.hpp"

#include <random>
#include <set>

namespace folvane::gui::server {
namespace {

// Plays a random walk over a book and keeps in wanted the words that the book should hold. Each
// step changes the book through a request and wanted along with it; after the step,
// lost_or_doubled compares the two. A step that changes one without the other makes the walk fail,
// even if the program did nothing wrong.
class RandomChapters : public BookWithEditor, public testing::WithParamInterface<unsigned> {
protected:
    using Words = std::set<std::string>;
    using AllWords = std::multiset<std::string>; // each as often as it stands there

    // ---- Texts ----

    std::string const& one_of(Texts const& texts) { return texts[random() % texts.size()]; }
    // The digits between "own" and "word" are what all_own_words looks for, and the counter never
    // goes back, so a word that was removed is not made again.
    std::string new_word() { return "own" + std::to_string(++written) + "word"; }

    std::string paragraph()
    {
        static Texts const beginnings { "Dear Anna,", "The", "She", "Nobody" },
            words { "the", "sea", "house", "night", "window", "letter", "road", "winter", "bread", "lamp", "harbour", "sister", "garden", "morning", "stone", "train", "silence" };
        // The own word comes second, followed by 0, 5 or 40 common ones, so very short and long
        // paragraphs both occur.
        auto text = one_of(beginnings) + " " + new_word();
        for (auto count = std::array { 0, 5, 40 }[random() % 3]; count > 0; --count)
            text += " " + one_of(words);
        return text + ".";
    }

    std::string chapter_text()
    {
        // Makes "# own1word", "## own1word" or a metadata block with the title, which the next
        // line closes. one_of returns a reference into the temporary list, valid only until the
        // end of this statement; the sum is a new string and outlives it.
        auto text = one_of({ "# ", "---\ntitle: ", "## " }) + new_word() + "\n";
        text += text.starts_with('-') ? "---\n" : "";
        for (auto count = 2 + random() % 4; count > 0; --count)
            text += "\n" + paragraph() + "\n";
        return text;
    }

    // Keeps repeats, because a word that stands twice would vanish in a plain set.
    static AllWords all_own_words(std::string_view text)
    {
        AllWords found;
        for (auto at = text.find("own"); at != text.npos; at = text.find("own", at + 1))
            if (auto const end = text.find_first_not_of("0123456789", at + 3); end > at + 3 && text.substr(std::min(end, text.size()), 4) == "word")
                found.emplace(text.substr(at, end + 4 - at));
        return found;
    }

    static Words own_words(std::string_view text)
    {
        auto const all = all_own_words(text);
        return { all.begin(), all.end() };
    }

    // Collects the words as the book shows them: titles, subtitles and running text. The line
    // break after each piece keeps two neighbours from forming a word together; a word torn over
    // two runs therefore counts as lost.
    static AllWords words_of(std::vector<ir::Section> const& sections)
    {
        std::string text;
        for (auto const& section : sections) {
            text += section.title.value_or("") + "\n" + section.subtitle.value_or("") + "\n";
            ir::visit_inlines(section.blocks, [&](ir::Inline const& run) {
                if (auto const* words = std::get_if<ir::Str>(&run.kind))
                    text += words->v + "\n";
            });
        }
        return all_own_words(text);
    }

    std::string lost_or_doubled() const
    {
        // set_difference needs both sides sorted, which a set and a multiset are. It also counts:
        // a word wanted once and found twice is left over once, and so ends up in more. The result
        // is empty only if each wanted word is there once and there are no others.
        auto const found = words_of(sections());
        Texts lost, more;
        std::ranges::set_difference(wanted, found, std::back_inserter(lost));
        std::ranges::set_difference(found, wanted, std::back_inserter(more));
        return join(lost, ", ") + (more.empty() ? "" : " too often: " + join(more, ", "));
    }

    // ---- Steps ----

    // Refused or not, each word has to be there afterwards.
    bool ask(std::string const& route, Json const& body)
    {
        // Tells whether the request was done. Steps that take words away, or bring them from
        // elsewhere, may change wanted only then.
        auto const said = refusal(post(route, body));
        log += route + " " + json_text(body) + ": " + (said.empty() ? "done" : said) + "\n";
        return said.empty();
    }

    Texts chapters() const { return get("/api/state").value("files", Texts {}); }
    Json blocks_of(std::string const& file) const { return get("/api/blocks", "path=" + file); }

    void forget(Words const& words)
    {
        // A word that is not in wanted is passed over without harm.
        for (auto const& word : words)
            wanted.erase(word);
    }
    // Takes a set or a multiset. Repeats collapse in wanted, so a word that the book holds twice
    // is still reported.
    void expect(auto const& words) { wanted.insert(words.begin(), words.end()); }

    // Whatever was typed is kept.
    void save(std::string const& file, Json const& chapter, Json const& blocks)
    {
        // Sends back the revision that came with the blocks. The ASSERT leaves only this method,
        // not the step that called it, so the walk itself looks at HasFailure.
        auto const answer = post("/api/blocks", { { "path", file }, { "revision", chapter["revision"] }, { "blocks", blocks } });
        ASSERT_EQ(refusal(answer), "") << file;
    }

    void write_on(std::string const& file)
    {
        auto const text = paragraph();
        auto const chapter = blocks_of(file);
        auto blocks = chapter["blocks"];
        // blocks_to_value gives an array even for one paragraph, hence the [0].
        blocks.push_back(ir::blocks_to_value({ { ir::Para { .c = { { ir::Str { text } } } } } })[0]);
        save(file, chapter, blocks);
        expect(own_words(text));
        log += "writes " + text + " into " + file + "\n";
    }

    // Gives the metadata without its closing line: "---\ntitle: own5word\n---\n" becomes
    // "---\ntitle: own5word". A text that does not begin with metadata gives an empty string.
    std::string title_in_metadata(std::string const& file) const
    {
        auto const text = read(file);
        return text.starts_with("---\n") ? text.substr(0, text.find("\n---\n")) : "";
    }

    void retitle(std::string const& file)
    {
        auto const chapter = blocks_of(file);
        auto blocks = ir::read_blocks(chapter["blocks"]).value();
        // Points into blocks, so the new title set below is part of what save sends; nothing may
        // be added to blocks in between. A chapter that begins without a heading is left as it is.
        auto* heading = blocks.empty() ? nullptr : std::get_if<ir::Heading>(&blocks.front().kind);
        if (!heading)
            return;
        auto old_title = ir::plain_text(heading->c);
        if (old_title.empty()) // it said only what the chapter is, and the metadata how it is called
            old_title = title_in_metadata(file);
        forget(own_words(old_title));
        heading->c = { { ir::Str { "The " + new_word() } } };
        expect(own_words(ir::plain_text(heading->c)));
        log += "calls " + file + " " + ir::plain_text(heading->c) + "\n";
        save(file, chapter, ir::blocks_to_value(blocks));
    }

    void remove(std::string const& file)
    {
        // Read before the request, while the file still holds them, and forgotten only if the
        // removal went through.
        auto const words = own_words(read(file));
        if (ask("/api/chapter/remove", { { "path", file } }))
            forget(words);
    }

    void borrow()
    {
        auto const name = one_of({ "manuscript/letter.md", "manuscript/90-letter.md", "manuscript/the-harbour.md", "manuscript/storm 2.md" });
        // The book may already have a file of that name. Its words are noted before the request,
        // because a loan that succeeds puts the new text in its place.
        auto const before = files::exists(book.folder.path / name) ? own_words(read(name)) : Words {};
        auto const text = chapter_text();
        lender.write(name, text);
        // The lender is named from the book's folder, as "../" and its own name, which needs both
        // folders to lie side by side.
        if (!ask("/api/reuse/borrow", { { "book", "../" + lender.path.filename().string() }, { "files", { name } } }))
            return;
        forget(before);
        expect(own_words(text));
    }

    // Headings within a chapter, verse and lists are for the author to change.
    void edit(std::vector<ir::Section>& copy)
    {
        auto const number = std::ptrdiff_t(random() % copy.size());
        auto& section = copy[std::size_t(number)];
        // One more choice than there are blocks, so that a paragraph can also be added at the very
        // end. That choice is end(), which must be ruled out before place is read.
        auto const place = section.blocks.begin() + std::ptrdiff_t(random() % (section.blocks.size() + 1));
        // One time in four, and only from four chapters up, so cutting never leaves fewer than
        // three. The log is written first, because section no longer refers to that chapter after
        // the erase.
        if (copy.size() > 3 && random() % 4 == 0) {
            log += "editor cuts chapter " + section.title.value_or("-") + "\n";
            copy.erase(copy.begin() + number);
        } else if (place != section.blocks.end() && std::holds_alternative<ir::Para>(place->kind) && random() % 2 == 0) {
            log += "editor cuts " + ir::plain_text(std::get<ir::Para>(place->kind).c).substr(0, 30) + "\n";
            section.blocks.erase(place);
        } else {
            auto const text = paragraph();
            log += "editor adds " + text.substr(0, 30) + " to " + section.title.value_or("-") + "\n";
            section.blocks.insert(place, { ir::Para { .c = { { ir::Str { text } } } } });
        }
    }

    void work_with_editor()
    {
        // The number gives each pass a name of its own.
        send("pass " + std::to_string(++passes));
        auto copy = sections();
        for (auto count = 0; count < 4; ++count)
            edit(copy);
        auto const saved = retyped(copy);
        if (bring_in(saved).contains("doubt")) // it may look like an older one
            bring_in(saved, "", "same");
        take_all();
        ASSERT_EQ(refusal(finish()), "") << log;

        // Each word of the copy is there. A title that the editor cut may be left for the author to take out.
        auto const in_copy = words_of(copy), now = words_of(sections());
        // The book as it now stands becomes the measure, and the words of the copy are added. A
        // word of the copy that did not arrive is then reported as lost, while a word the editor
        // cut may stay. Doubles still show, since wanted holds each word once.
        wanted = { now.begin(), now.end() };
        expect(in_copy);
    }

    void go_back()
    {
        // Half the time, and whenever there is nothing to go back to, this records a version
        // instead and keeps the words that belong to it. The 40 characters are the id without the
        // line break that git prints.
        if (random() % 2 == 0 || versions.empty()) {
            post("/api/save", { { "message", "More" } });
            versions.emplace_back(run("git rev-parse HEAD").substr(0, 40), wanted);
            return;
        }
        auto const& [version, words] = versions[random() % versions.size()];
        ASSERT_EQ(start("line " + std::to_string(++lines), version), "");
        // Words written after that version are not in it, so they are no longer expected either.
        wanted = words;
        log += "goes back to version " + version + "\n";
    }

    void take_step()
    {
        static Texts const kinds { "chapter", "part", "prologue", "epilogue", "interlude", "foreword", "appendix", "untitled" };
        auto all = chapters();
        // A copy, because the shuffle below moves the names in all. The list is asked for anew at
        // each step, as the one before may have renamed, added or removed files; it must not be
        // empty.
        auto const file = one_of(all);
        // Of 14 numbers, splitting, joining and writing on have two each and the other steps one.
        // Writing on takes 12 and 13 through the default.
        switch (random() % 14) {
        case 0:
            ask("/api/element/new", { { "kind", one_of(kinds) }, { "title", one_of({ "", "The Storm", "Letter", "Interlude" }) } });
            return;
        case 1:
        case 2:
            // The place may be one where this chapter cannot be split; a refusal is fine as long
            // as no word is lost.
            ask("/api/chapter/split", { { "path", file }, { "at", 1 + random() % 5 } });
            return;
        case 3:
        case 4:
            ask("/api/chapter/join", { { "path", file } });
            return;
        case 5:
            ask("/api/element/kind", { { "path", file }, { "kind", one_of(kinds) } });
            return;
        case 6:
            std::ranges::shuffle(all, random);
            // The one request through ask that may not be refused: the list holds the same files,
            // only in another order.
            ASSERT_TRUE(ask("/api/order", { { "files", all } })) << log;
            return;
        case 7:
            return remove(file);
        case 8:
            return retitle(file);
        case 9:
            return borrow();
        case 10:
            return work_with_editor();
        case 11:
            return go_back();
        default:
            return write_on(file);
        }
    }

    // The seed is the parameter of the test, and all choices are drawn from here, so the number of
    // a failed walk is enough to play it again. An extra draw anywhere changes everything that
    // follows in that walk.
    std::mt19937 random { GetParam() };
    TemporaryFolder lender;
    Words wanted;
    // The id of each recorded version with the words expected in it.
    std::vector<std::pair<std::string, Words>> versions;
    std::string log;
    int written = 0, passes = 0, lines = 0;
};

TEST_P(RandomChapters, KeepEachWordOnce)
{
    lender.write("book.toml", "[book]\ntitle = 'Night Crossing'\n");
    std::map<std::string, std::string> files;
    for (auto number = 1; std::string const name : { "harbour", "letter", "storm", "the-storm", "winter" })
        files["manuscript/" + (GetParam() % 2 == 0 ? "" : "0" + std::to_string(number++) + "-") + name + ".md"] = chapter_text();
    // Every third seed adds a second copy of the first chapter, with the same words. The walk can
    // pass only if that copy does not count as part of the book. Adding to a map leaves name and
    // text valid.
    if (GetParam() % 3 == 0) {
        auto const& [name, text] = *files.begin();
        files[replace_all(name, ".md", " (conflicted copy 2026-12-01).md")] = text;
    }
    write_book(files);
    turn_on();
    expect(words_of(sections()));
    // An ASSERT inside a step ends only that helper, so the loop has to ask for failures itself.
    for (auto step = 0; step < 40 && !HasFailure(); ++step) {
        take_step();
        ASSERT_EQ(lost_or_doubled(), "") << log;
    }
}

unsigned const first = trial_setting("FOLVANE_FIRST_TRIAL", 0);
// The end of the range is left out: by default the seeds are 0 to 5, half of them with numbered
// files, and 0 and 3 with the copied chapter.
INSTANTIATE_TEST_SUITE_P(Seeds, RandomChapters, testing::Range(first, first + trial_setting("FOLVANE_TRIALS", 6)));

}
}
