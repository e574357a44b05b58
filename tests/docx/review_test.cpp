/*
 * Builds small Word documents holding tracked changes and comments, and checks what read_docx
 * makes of them: the Markdown outline, the suggestions, the paragraph records and the comments.
 * The helpers nest runs in change and comment elements, and the results are flattened to strings
 * so that one expectation covers a whole document. Where decisions matter, the same bytes are read
 * again with a map from change id to true or false, so differences between the outcomes come from
 * the decisions alone.
 */
#include "tests/docx/reading.hpp"

#include <gmock/gmock.h>

namespace folvane::import::docx {
namespace {

using namespace word;
using testing::ElementsAre;
using Decisions = std::map<std::string, bool>;

std::string change(std::string const& kind, std::string const& id, std::string const& runs = "") { return element("w:" + kind + " w:id='" + id + "' w:author='Ed'", runs); }
// Word keeps the text of a deleted run in w:delText, where a live run has w:t.
std::string cut(std::string const& id, std::string const& text) { return change("del", id, element("w:r", element("w:delText", text))); }
std::string added(std::string const& id, std::string const& text) { return change("ins", id, run(text)); }
// Passed as paragraph properties, this marks the end of the paragraph as inserted or deleted and
// leaves its text alone.
std::string changed_mark(std::string const& kind, std::string const& id) { return element("w:rPr", change(kind, id)); }
std::string commented(std::string const& id, std::string const& runs)
{
    // Start, end and reference share one id. Calls can be nested to lay several comments over the
    // same passage.
    return "<w:commentRangeStart w:id='" + id + "'/>" + runs + "<w:commentRangeEnd w:id='" + id + "'/><w:r><w:commentReference w:id='" + id + "'/></w:r>";
}

std::vector<std::string> suggestions_in(ImportedDocument const& document)
{
    std::vector<std::string> told;
    // An empty field still keeps its bars: "Storm|add|3||Rain fell." is a suggestion that removes
    // nothing.
    for (auto const& one : document.suggestions)
        told.push_back(join({ one.chapter, one.kind, join(one.change_ids, "+"), one.removed, one.added, one.before, one.after }, "|"));
    return told;
}

TEST(WordReview, ChangesBecomeSuggestions)
{
    // Covers changes that touch (1 and 2), one standing apart after a full stop (3), a move in two
    // halves (4 and 6), a cut inside an insertion (8 in 7), a cut holding only a note and a break
    // (9), and a list item cut whole (10).
    auto const bytes = document(heading("Storm") + paragraph(run("It was ") + cut("1", "late") + added("2", "early") + run(".") + added("3", " Rain fell."))
        + paragraph(change("moveFrom", "4", run("Go. ")) + run("Stay") + "<w:r><w:tab/></w:r>" + run("here. ") + cut("5", " ") + change("moveTo", "6", run("Go.")))
        + paragraph(run("A") + change("ins", "7", run(" big") + cut("8", " red") + run(" dog")) + change("del", "9", note("1") + "<w:r><w:br/></w:r>"))
        + paragraph(cut("10", "Gone."), "<w:numPr><w:numId w:val='1'/></w:numPr>"));

    auto const accepted = read_docx(bytes).value();
    EXPECT_EQ(outline_of(accepted), "# Storm / It was early. Rain fell. / Stay here. Go. / A big dog");
    // A cut and an insertion that touch become one rewrite, hence 1+2 and 5+6. The space cut by 5
    // shows as empty removed text, and 9 gives no suggestion because it takes no words away.
    // Before and after differ by the one suggestion, with the other changes accepted: "Rain fell."
    // is in both sentences of 1+2.
    EXPECT_THAT(suggestions_in(accepted),
        ElementsAre("Storm|rewrite|1+2|late|early|It was late. Rain fell.|It was early. Rain fell.", "Storm|add|3||Rain fell.|It was early.|It was early. Rain fell.",
            "Storm|cut|4|Go.||Go. Stay here. Go.|Stay here. Go.", "Storm|rewrite|5+6||Go.|Stay here.|Stay here. Go.", "Storm|add|7||big dog|A|A big dog",
            "Storm|cut|8|red||A big red dog|A big dog", "Storm|cut|10|Gone.||Gone.|"));
    using Run = ReviewParagraph::Run;
    // Index 1 is the paragraph after the heading. Its runs keep deleted text too, with kind,
    // author and id, though the outline has dropped it.
    EXPECT_THAT(accepted.paragraphs.at(1).runs, ElementsAre(Run { "It was " }, Run { "late", "del", "Ed", "1" }, Run { "early", "ins", "Ed", "2" }, Run { "." }, testing::_));

    Decisions rejected;
    // 5 and 9 are left undecided and still count as accepted, so no note follows "A". Rejecting
    // the insertion 7 also takes away " red", though its cut, 8, is rejected as well.
    for (auto const* id : { "1", "2", "3", "4", "6", "7", "8", "10" })
        rejected[id] = false;
    auto const original = read_docx(bytes, rejected).value();
    EXPECT_EQ(outline_of(original), "# Storm / It was late. / Go. Stay here. / A / - Gone.");
    EXPECT_EQ(original.suggestions.front().after, "It was early.") << "the other changes as they were decided";
}

TEST(WordReview, ParagraphsAreJoinedOnlyWhereChangesAreDecided)
{
    // 1, 3 and 5 delete the ends of paragraphs and 4 inserts one. Change 5 sits on the last
    // paragraph, which has no other after it to join.
    auto const bytes = document(line("One. ", changed_mark("del", "1")) + line("Two.") + paragraph(cut("2", "Three."), changed_mark("del", "3")) + heading("Four")
        + line("Fi", changed_mark("ins", "4")) + line("ve.", changed_mark("del", "5")));
    // With no map the text changes are accepted, so "Three." is gone, but paragraph ends stay as
    // they are. An empty map is not the same: it accepts the marks too, and "One. " runs into
    // "Two."
    EXPECT_EQ(outline_of(read_docx(bytes)), "One. / Two. / # Four / Fi / ve.");
    EXPECT_EQ(outline_of(read_docx(bytes, Decisions {})), "One. Two. / # Four / Fi / ve.");
    // Rejecting 4 takes back the inserted end, which turns "Fi" and "ve." into "Five."
    EXPECT_EQ(outline_of(read_docx(bytes, Decisions { { "1", false }, { "2", false }, { "4", false } })), "One. / Two. / Three. / # Four / Five.")
        << "a paragraph that is not cut after all keeps its end";
}

TEST(WordReview, EachParagraphWithTextLeavesARecord)
{
    auto const read = read_docx(document(heading("Storm") + line("Motto", style("Quote")) + line("Text.") + "<w:p/>" + line("More."))).value();
    std::vector<std::string> told;
    for (auto const& one : read.paragraphs)
        told.push_back(one.chapter + (one.heading ? " heading " : " ") + one.kind + " " + std::to_string(one.blocks.size()));
    // Five paragraphs leave four records, as the empty one is skipped. The quotation is pending
    // with no blocks, and the record after it carries two.
    EXPECT_THAT(told, ElementsAre("Storm heading para 0", "Storm pending 0", "Storm other 2", "Storm para 0"));
}

TEST(WordReview, CommentsKnowTheirPassagesAndThreads)
{
    // A paragraph given as before comes ahead of the one with the id, so the id belongs to the
    // comment's last paragraph, the one by which Word links replies.
    auto const comment = [](std::string const& id, std::string const& para_id, std::string const& text, std::string const& before = "") {
        return element("w:comment w:id='" + id + "' w:author='Ed &amp; Co' w:date='today'", before + element("w:p w14:paraId='" + para_id + "'", run(text)));
    };
    auto const answers = [](std::string const& id, std::string const& parent) { return "<w15:commentEx w15:paraId='" + id + "' w15:paraIdParent='" + parent + "'/>"; };
    // The passage reads "was late": the break counts as a space and the cut "not " is left out.
    auto const marked = run("was") + "<w:r><w:br/></w:r>" + cut("1", "not ") + run("late");
    auto const read = read_docx(document(
        paragraph(commented("5", run("Storm")), style("Heading1")) + paragraph(run("It ") + commented("3", commented("2", commented("1", marked))) + run(".")),
        {
            { "word/comments.xml",
                element("w:comments",
                    "<w:comment w:id='8'/>" + comment("0", "f", "Loose.") + comment("1", "c", "Fine.") + comment("2", "b", "Because.") + comment("3", "a", "Why?")
                        + comment("5", "e", "Two", line("One", "<w:numPr><w:numId w:val='1'/></w:numPr>"))) },
            { "word/commentsExtended.xml", element("w15:commentsEx", answers("B", "A") + answers("c", "b") + answers("E", "F") + answers("F", "E")) },
        }));

    std::vector<std::string> told;
    for (auto const& one : read.value().comments)
        told.push_back(join({ one.text, one.para_id, one.thread, one.chapter, one.about, one.passage }, "|"));
    // Comments come in the order of their places in the text, with the unplaced "Loose." last and
    // the empty comment 8 dropped. Ids are matched without regard to case. "Fine." answers B,
    // which answers A, so its thread is A, the top of the chain. E and F answer each other, and
    // following that loop has to end.
    EXPECT_THAT(told,
        ElementsAre("One Two|E|F|Storm|Storm|Storm", "Why?|A||Storm|was late|It was late.", "Because.|B|A|Storm|was late|It was late.",
            "Fine.|C|A|Storm|was late|It was late.", "Loose.|F|E|||"));
    EXPECT_EQ(read->comments.front().author + " " + read->comments.front().date, "Ed & Co today");
}

}
}
