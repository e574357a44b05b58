// What an editor proposes: the changes that lead from the text that the author has answered to what the copy says now.
// However often the editor saves, each change is as if all had come at once. Nothing here knows records or the author's files.
//
// Five paragraphs went out, and the copy has five too:
//     Anna woke.   It rained.   She rose, and she ate.   No.           The end.
//     Anna woke.   She rose.    And she ate.             Much later.   The end.
// These are four proposals: “It rained.” is cut; “She rose …” becomes the two paragraphs that have its words; “No.” is cut;
// “Much later.” is added. The author takes the first two and leaves the others. Then the editor saves “And she ate a pear.”
// What is answered now reads “Anna woke. She rose. And she ate. No. The end.”, so one new proposal comes: the pear. The first
// is still there, taken, and can be taken back; so are those that were left.
#pragma once

#include "base/result.hpp"
#include "folvane/import/typography.hpp"
#include "folvane/versions/written_book.hpp"

#include <cstdint>
#include <map>
#include <memory>
#include <optional>
#include <string>
#include <vector>

namespace folvane::proposals {

// ---- A book as one row of parts, whatever chapters and files they stand in ----

struct Part {
    enum class Kind {
        Title, // of a chapter
        Paragraph,
        Other,
    };
    Kind kind = Kind::Other;
    std::string text = {}; // as it is printed; others have none
    std::uint64_t key = 0; // equal for parts that read the same
    std::shared_ptr<ir::Block const> block = {}; // as it is written
    std::size_t chapter = 0; // of its book
    std::size_t at = 0; // among the blocks of its file
    std::size_t nth = 0; // of those in its chapter that read the same
    std::optional<std::size_t> sent = {}; // its place in the book that went out
};
using Parts = std::vector<Part>;

Parts parts_of(written_book::Shared const& book, import::typography::Typography typography);
Parts parts_of_text(std::string_view markdown, std::size_t chapter, import::typography::Typography typography); // that no book holds

// ---- What the author has said to them ----

struct Answered { // one place of the book that went out, as the changes that were taken have left it
    std::uint64_t at = 0, cut = 0; // its first part, and how many
    std::string text = {}; // what stands there since, as Markdown
    bool operator==(Answered const&) const = default;
};

using Decisions = std::map<std::string, bool>; // by the id of a proposal; true for taken

struct Answers {
    std::vector<Answered> answered = {}; // until the latest reading of the copy
    Decisions decisions = {};
    bool operator==(Answers const&) const = default;
};

// ---- Proposals ----

struct Target {
    std::size_t chapter; // of the book that went out
    std::string follows; // the paragraph before it; empty where the chapter begins
};

// A place of the book. Most say the same on both sides.
struct Step {
    enum class Kind {
        Same, // no proposal: it stays as it was. `now` is what the copy has there, perhaps other notes or another list, or nothing
        Change,
        NewChapter, // it comes when the pass lands; `now` is its title
        Added, // a break, a list and the like, of which none lands; `now` alone is filled
    };
    Kind kind = Kind::Same;
    Parts was = {}, now = {};
    std::size_t chapter = 0; // of the book that went out
    std::string follows = {}; // the last paragraph before it in its chapter that is the same
    std::string id = {}; // of a proposal
    std::optional<bool> taken = {};
    // A paragraph that was moved is one proposal with two steps, also when a word was changed on the way.
    std::optional<std::size_t> moved_to = {}, moved_from = {};
    // Two paragraphs were joined, and what stood between them was moved; or it came between the halves of one. That is one proposal,
    // and this is the step that tells of it.
    std::optional<std::size_t> goes_with = {};
    // The program's first passes had two proposals for a paragraph that was parted, or joined to the next. One of them was taken.
    bool is_half_taken = false;
    std::optional<Target> goes_to = {}; // of a subheading: the editor put its whole section there, which does not land
    Parts latest = {}; // of what was taken of an earlier copy, as the copy has it now: perhaps with other notes, or as a subheading
    std::size_t before_last = 0; // what was added stands before so many of the paragraphs that the last change puts there

    bool is_told_by_another() const { return moved_from || goes_with; }
    Parts const& expected() const { return kind == Kind::Change && taken == true ? now : was; } // in the author's book
};
using Steps = std::vector<Step>;

Result<Steps> compare(written_book::Shared const& sent, written_book::Shared const& copy, Answers const& answers);

// The answers to one reading of the copy, as they stand for a later one.
Result<Answers> carried_over(
    written_book::Shared const& sent, written_book::Shared const& copy, written_book::Shared const& next_copy, Answers const& answers);

// The text of several parts: a line for each.
std::string text_of(Parts const& parts);
std::string text_of(ir::Block const& written, import::typography::Typography typography); // as it is printed

// Whether two texts are one paragraph that was reworded.
bool is_reworded(std::string_view one, std::string_view other);

// Many paragraphs, to find those that are another one reworded without comparing it with each.
class Wordings {
public:
    explicit Wordings(std::vector<std::string_view> const& texts);
    std::vector<std::size_t> of(std::string_view text) const; // by their places
    bool hold(std::string_view text) const; // most of it, wherever it stands in them

private:
    struct Known;
    std::shared_ptr<Known const> known_;
};

// The one of these that has the words of a paragraph now; none when it is gone, or was split.
std::optional<std::size_t> find_reworded(Part const& paragraph, Parts const& among);

}
