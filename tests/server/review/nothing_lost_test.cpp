// What happens when the program compares a copy wrongly. Each seed is another way to do that: whoever takes all that is offered then
// still has each paragraph of the copy once, or finds it among the corrections by hand; and all that they wrote themselves.
#include "folvane/versions/pass.hpp"
#include "tests/server/review/book_with_editor.hpp"
#include "tests/trial_setting.hpp"

#include <random>

namespace folvane::gui::server {
namespace {

using proposals::Part;
using proposals::Step;

// Compares an editor's copy with the book, spoils the resulting steps at random, takes one offer
// after another until none is left, and then counts where each paragraph ended up. The spoiling
// works on the steps that the fixture holds, so the test first fills them from the review and
// afterwards hands them back. The seed decides what goes wrong, and so a failure can be played
// again.
class NothingLost : public BookWithEditor, public testing::WithParamInterface<unsigned> {
protected:
    static std::string sentence(std::string const& who, std::size_t number) { return who + " counted " + std::to_string(number) + " boats from the end of the quay."; }

    // Sentences 0, 2 and 4 are followed by the same short line, so it stands three times in each
    // chapter. The sentences themselves differ by name or number, which lets the test count them
    // by their text.
    static std::string chapter(std::string const& title, std::string const& who)
    {
        std::string text = "# " + title + "\n";
        for (std::size_t number = 0; number < 6; ++number)
            text += "\n" + sentence(who, number) + "\n" + (number % 2 == 0 ? "\n“No.”\n" : "");
        return text;
    }

    // Opened anew at each call, so that it shows what was last written to the folder.
    project::Project project() const { return project::open(book.folder.path).value(); }

    // ---- A wrong comparison ----

    static bool is_paragraph(Step const& step)
    {
        return step.kind == Step::Kind::Same && !step.was.empty() && !step.now.empty() && step.was[0].kind == Part::Kind::Paragraph;
    }

    // Draws until it hits one, so at least one unchanged paragraph must be left among the steps.
    std::size_t any_paragraph()
    {
        while (true)
            if (auto const at = random() % steps.size(); is_paragraph(steps[at]))
                return at;
    }

    void add_step(std::size_t at, Step step)
    {
        step.kind = Step::Kind::Change;
        step.chapter = steps[at].chapter;
        steps.insert(steps.begin() + std::ptrdiff_t(at), std::move(step));
        // Moves point to each other by index, and the insertion shifts all that stood at this
        // place or behind it. With a step added at 4, a move to 6 becomes one to 7, and a move to
        // 3 stays.
        for (auto& one : steps)
            for (auto* other : { &one.moved_to, &one.moved_from })
                if (*other && **other >= at)
                    ++**other;
    }

    void compare_wrongly()
    {
        auto const at = any_paragraph();
        // Ids of their own keep a wrong step apart from the others when the test marks by id what
        // was taken.
        auto const name = [&] { return "wrong " + std::to_string(++wrong); };
        switch (random() % 6) {
        case 0: // a stretch counts as cut
            // The length is drawn again before each step. The first always passes, the second in
            // seven cases of eight, and after eight steps it surely ends.
            for (auto next = at; next < steps.size() && next < at + random() % 8 + 1; ++next)
                if (is_paragraph(steps[next]))
                    steps[next] = { .kind = Step::Kind::Change, .was = steps[next].was, .chapter = steps[next].chapter, .id = name() };
            break;
        case 1: // one counts as new
            add_step(at, { .now = steps[any_paragraph()].now, .id = name() });
            break;
        case 2: // as another one that was reworded
            steps[at].kind = Step::Kind::Change;
            steps[at].now = steps[any_paragraph()].now;
            steps[at].id = name();
            break;
        case 3: { // what the author wrote counts as the editor's, who has cut it since
            // Finds the sentence that the test wrote into the first chapter after sending. With an
            // old side and no new one, it looks like a cut.
            for (auto const& part : proposals::parts_of(written_book::read(project()).value(), {}))
                if (part.text.starts_with("Author"))
                    add_step(at, { .was = { part }, .id = name() });
            break;
        }
        case 4: // what is new in the copy is forgotten
            // Each addition now shows the paragraph at the drawn place instead of its own text.
            // The far end of a move has no old side either, and is left alone.
            for (auto& step : steps)
                if (step.was.empty() && !step.moved_from)
                    step = { .kind = Step::Kind::Added, .now = { steps[at].now }, .chapter = step.chapter };
            break;
        default: // a paragraph was moved to where another one stands
            auto const to = any_paragraph();
            if (to == at)
                break;
            auto const id = name();
            // One end keeps just its old side, the other just its new one. They hold different
            // paragraphs, but share an id and so are taken together.
            steps[at] = { .kind = Step::Kind::Change, .was = steps[at].was, .chapter = steps[at].chapter, .id = id, .moved_to = to };
            steps[to] = { .kind = Step::Kind::Change, .now = steps[to].now, .chapter = steps[to].chapter, .id = id, .moved_from = at };
        }
    }

    std::mt19937 random { GetParam() };
    proposals::Steps steps;
    int wrong = 0;
};

TEST_P(NothingLost, HoweverWronglyACopyIsCompared)
{
    write_book({ { storm, chapter("One", "Anna") }, { morning, chapter("Two", "Ben") }, { "manuscript/3.md", chapter("Three", "Clara") } });
    send();
    book.write(storm, replace_all(read(storm), sentence("Anna", 2), sentence("Anna", 2) + "\n\n" + sentence("Author", 1)));
    auto two = chapter("Two", "Ben");
    // The copy differs from what was sent in three ways: a sentence by Mara, a reworded one by
    // Ben, and the whole chapter Autumn. The author's sentence is not in it.
    two = replace_all(two, sentence("Ben", 1), sentence("Ben", 1) + "\n\n" + sentence("Mara", 1));
    two = replace_all(two, sentence("Ben", 3), replace_all(sentence("Ben", 3), "boats", "small boats"));
    bring_in(retyped(chapter("One", "Anna") + "\n" + chapter("Autumn", "Emil") + "\n" + two + "\n" + chapter("Three", "Clara")));

    auto const repo = vcs::open_repository(book.folder.path).value().value();
    auto review = pass::review_of(project(), repo, pass::load_pass(book.folder.path, "copyedit").value()).value().value();
    steps = review.steps;
    for (auto count = random() % 3 + 1; count > 0; --count)
        compare_wrongly();
    review.steps = steps;

    pass::Offer offer;
    for (auto is_taken = true; is_taken;) {
        // Computed afresh after each step, since the last change has altered the files. The final
        // round leaves the offer with nothing to take, and its new chapters and corrections by
        // hand are used below.
        offer = pass::offer_of(project(), repo, review, written_book::read(project()).value());
        auto const next = std::ranges::find_if(offer.suggestions, [](auto const& one) { return one.is_waiting() && !one.forward->empty(); });
        is_taken = next != offer.suggestions.end();
        if (!is_taken)
            break;
        FileChanges changes(book.folder.path);
        ASSERT_TRUE(suggest::apply(*next->forward, changes));
        changes.keep();
        for (auto& step : review.steps)
            if (step.id == next->id)
                step.taken = true;
    }

    auto const mine = written_book::read(project()).value();
    auto const sides = pass::sides_between(review.sent, mine, review.copy, offer.new_chapters);
    std::map<std::string, int> counts;
    // Counts the book as it would land: a row with a section of the author's counts with that
    // text, any other with the section from the copy.
    for (auto const& row : pass::plan_landing(sides, {})) {
        Texts texts;
        diff::paragraph_texts((row.mine ? mine->book.sections[*row.mine] : review.copy->book.sections[*row.theirs]).blocks, texts);
        for (auto const& text : texts)
            ++counts[text];
    }
    Texts of_copy { sentence("Author", 1) };
    for (auto const& section : review.copy->book.sections)
        diff::paragraph_texts(section.blocks, of_copy);
    // Once is right; not at all is right only if a correction by hand has the text. The short line
    // stands twelve times in the copy, so it can't be held to this.
    for (auto const& text : of_copy) {
        auto const is_told = std::ranges::any_of(offer.by_hand, [&](auto const& one) { return one.after.contains(text); });
        EXPECT_TRUE(text == "“No.”" || counts[text] == 1 || (counts[text] == 0 && is_told)) << text << " stands there " << counts[text] << " times";
    }
    // An empty replacement means a cut, and nobody may be told to cut what the copy still has.
    for (auto const& correction : offer.by_hand) // whoever makes them loses nothing either
        EXPECT_TRUE(!correction.after.empty() || std::ranges::find(of_copy, correction.before) == of_copy.end()) << correction.before;
}

// The end of the range is not played: from 40 with 3 trials, the seeds are 40, 41 and 42.
INSTANTIATE_TEST_SUITE_P(Seeds, NothingLost, testing::Range(trial_setting("FOLVANE_FIRST_TRIAL", 0), trial_setting("FOLVANE_FIRST_TRIAL", 0) + trial_setting("FOLVANE_TRIALS", 12)));

}
}
