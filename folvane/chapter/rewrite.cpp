/*
 * Writes changed blocks into an existing Markdown text and leaves the author's other lines alone
 * as far as it can. rewrite compares the old blocks with the new ones, makes an Edit of each
 * change and hands them to an Attempt, which applies them, reads the text again and compares it
 * with what is wanted. A misread block joins those that are written anew, and the next round
 * starts from the old text. When all rounds fail, the whole chapter is written afresh.
 * EarlierTexts carries the author's form of a block over to later calls.
 */
#include "folvane/chapter.hpp"

#include "base/text.hpp"
#include "folvane/chapter/alignment.hpp"
#include "folvane/chapter/changes.hpp"
#include "folvane/chapter/edits.hpp"
#include "folvane/chapter/marked_text.hpp"
#include "folvane/chapter/note_labels.hpp"
#include "folvane/chapter/unseen_text.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/typography.hpp"
#include "folvane/render/markdown.hpp"

#include <algorithm>
#include <optional>
#include <set>
#include <span>
#include <utility>

namespace folvane::chapter {

namespace {

using import::markdown::Lines;

// ---- Blocks that are written anew ----

enum class Spaces {
    Plain, // behind abbreviations too, where the reader ties them
    Any,
};

std::vector<std::string> lines_for(Change const& change, ir::Blocks const& said, render::markdown::NoteList& notes, Spaces spaces)
{
    auto const blocks = render::markdown::drop_empty_paragraphs(said);
    // Only a single block takes the marks in change.taken_marks into account; several are written
    // without them.
    auto text = blocks.size() == 1 ? render::markdown::write_block(blocks.front(), notes, change.taken_marks) : render::markdown::write_blocks(blocks, notes);
    if (spaces == Spaces::Plain)
        text = import::typography::untie_abbreviations(text);
    std::vector<std::string> lines;
    for (auto line : lines_of(text)) {
        auto const& margin = lines.empty() ? change.first_margin : change.margin;
        // An empty line gets the margin without its trailing spaces: “> ” leaves “>”. The first
        // line has a margin of its own, as a list item needs: “- a”, then “  b”.
        lines.push_back(std::string(line.empty() ? trim_end(margin) : margin) + std::string(line));
    }
    // Without any text there is still one line, so that the marker in the first margin is not
    // lost.
    if (lines.empty())
        lines.emplace_back(trim_end(change.first_margin));
    return lines;
}

// What the writer makes of the old blocks.
std::vector<std::string> lines_before(Change const& change, NoteLabels& labels, Spaces spaces)
{
    render::markdown::NoteList notes;
    // The old blocks get their old labels, the ones inside notes too, or the result would differ
    // from the author's lines in labels alone.
    notes.give_labels(labels.with_inner(change.labels));
    return lines_for(change, without_line_ends(change.before), notes, spaces);
}

// As the author has them in these lines; for a new block, in the whole text.
Spaces spaces_in(std::vector<std::string> const& lines, Lines place)
{
    // An empty place means that the block is new and has no lines to look at.
    auto const is_new = place.first == place.end;
    auto const start = lines.begin() + static_cast<std::ptrdiff_t>(is_new ? 0 : place.first);
    auto const end = is_new ? lines.end() : lines.begin() + static_cast<std::ptrdiff_t>(place.end);
    // A line is tied when untying changes it. One such line is enough for Any, and then lines_for
    // leaves the text as the writer made it.
    auto is_tied = [](std::string const& line) { return import::typography::untie_abbreviations(line) != line; };
    return std::any_of(start, end, is_tied) ? Spaces::Any : Spaces::Plain;
}

// ---- What an earlier text had ----

std::string form_of(CommonBlocks const& blocks)
{
    // This is the key into EarlierTexts. remember and recall must both build it from the common
    // form, or nothing is found again.
    std::string form;
    for (auto const& block : blocks)
        form += block.form;
    return form;
}

// Takes the margins off, so that a text can be found again at a place with other margins, such as
// inside a quotation. A line that does not begin with its margin is kept whole.
std::string without_margin(std::span<std::string const> lines, Change const& change)
{
    std::string text;
    for (std::size_t at = 0; at < lines.size(); ++at) {
        auto const& margin = at == 0 ? change.first_margin : change.margin;
        if (at > 0)
            text += '\n';
        text += lines[at].starts_with(margin) ? lines[at].substr(margin.size()) : lines[at];
    }
    return text;
}

// Puts on the margins of the change at hand, which may not be those that without_margin took off.
std::vector<std::string> with_margin(std::string_view text, Change const& change)
{
    std::vector<std::string> lines;
    for (auto const line : lines_of(text))
        lines.push_back((lines.empty() ? change.first_margin : change.margin) + std::string(line));
    return lines;
}

// A view into `lines`, good only until they change.
std::span<std::string const> lines_at(std::vector<std::string> const& lines, Lines place) { return std::span(lines).subspan(place.first, place.end - place.first); }

void remember(EarlierTexts& earlier, std::vector<Change> const& changes, std::vector<std::string> const& old_lines, NoteLabels& labels)
{
    for (auto const& change : changes) {
        // A new block has no old form, and a change to notes only leaves the block's lines as they
        // are.
        if (change.before.empty() || change.kind == Change::Kind::NotesOnly)
            continue;
        auto const written = lines_before(change, labels, spaces_in(old_lines, change.place));
        // The pair holds the author's lines and what the writer makes of the same blocks. If both
        // are equal there is nothing to keep, because writing the blocks again gives the same
        // text.
        EarlierTexts::Text text { without_margin(lines_at(old_lines, change.place), change), without_margin(written, change) };
        if (text.authors != text.written)
            earlier.remember(form_of(common_form(change.before, change.now.level)), std::move(text));
    }
}

// An earlier text must not hide what has been added in the meantime.
bool has_all_unseen_text_of(std::string_view earlier, std::string_view present)
{
    // One unseen piece in the present lines that the earlier text lacks is enough for a no. What
    // only the earlier text has does not matter.
    auto const there = pieces_of(earlier);
    return std::ranges::all_of(pieces_of(present), [&](Piece const& piece) { return !piece.is_unseen() || std::ranges::find(there, piece.text, &Piece::text) != there.end(); });
}

void recall(EarlierTexts const& earlier, Change const& change, std::vector<std::string> const& old_lines, Edit& edit)
{
    // The search goes by the new blocks, so it finds a text that said the same as what is wanted
    // now. Without one, the edit stays as edit_for made it.
    auto const* text = earlier.find(form_of(change.now.common));
    if (!text || !has_all_unseen_text_of(text->authors, join({ lines_at(old_lines, change.place).begin(), lines_at(old_lines, change.place).end() }, "\n")))
        return;
    // This takes the place of what edit_for set: the new lines are now measured against the
    // written form of the remembered text, not of the old blocks here.
    edit.written_before = with_margin(text->written, change);
    edit.remembered = join(with_margin(text->authors, change), "\n");
}

// Blocks that are moved keep the form that their author gave them. Comments and tags in them stay where they were.
EarlierTexts texts_of_moved(std::vector<Change> const& changes, std::vector<std::string> const& old_lines, NoteLabels& labels)
{
    EarlierTexts texts;
    for (auto const& change : changes) {
        auto const lines = lines_at(old_lines, change.place);
        // A change with HTML in its lines is not remembered, so its tags are not carried along to
        // the new place.
        if (std::ranges::count(pieces_of(join({ lines.begin(), lines.end() }, "\n")), Piece::Kind::Html, &Piece::kind) == 0)
            remember(texts, { change }, old_lines, labels);
    }
    return texts;
}

Edit edit_for(Change const& change, std::vector<std::string> const& old_lines, NoteLabels& labels)
{
    Edit edit { change.place, {}, change.is_apart, std::string(trim_end(change.margin)) };
    auto const spaces = spaces_in(old_lines, change.place);
    // A change of another kind leaves the lines empty, so its old ones are taken out and nothing
    // replaces them.
    if (change.kind == Change::Kind::Written)
        edit.lines = lines_for(change, change.now.blocks, labels.list_for(change), spaces);
    if (!change.before.empty())
        edit.written_before = lines_before(change, labels, spaces);
    return edit;
}

// ---- Empty lines that are scene breaks ----

struct Gap { // before a block
    bool has_break = false; // two paragraphs with a scene break between them
    bool has_room = false; // an empty paragraph or an extra empty line, whether anybody sees it or not
    std::size_t first = 0, end = 0; // the blocks on both sides
};
// Gives one gap for each block that is not a blank break, the first being the one before the first
// block. A break is noted and passed on to the next block, and exchange clears it so that it
// counts once. A break behind the last block gives no gap.
std::vector<Gap> gaps_in(CommonBlocks const& blocks)
{
    std::vector<Gap> gaps;
    auto has_break = false;
    std::size_t last_end = 0;
    for (auto const& block : blocks) {
        if (is_blank_break(block)) {
            has_break = true;
            continue;
        }
        // Indices are those of the blocks before they were brought to the common form. If one
        // block ends at 1 and the next begins at 2, block 1 was dropped between them and the gap
        // has room.
        gaps.push_back({ .has_break = std::exchange(has_break, false), .has_room = block.first > last_end, .first = last_end, .end = block.first });
        last_end = block.end;
    }
    return gaps;
}

// A comment or a definition between two paragraphs keeps their empty lines from being a break. It moves to the next place
// where there is none.
void make_room_for_break(std::vector<std::string> const& lines, Lines gap, std::size_t next_place, std::vector<Edit>& edits)
{
    auto is_text = [](std::string const& line) { return !is_blank_line(line); };
    auto start = lines.begin() + static_cast<std::ptrdiff_t>(gap.first), end = lines.begin() + static_cast<std::ptrdiff_t>(gap.end);
    auto first = std::find_if(start, end, is_text);
    // With nothing but empty lines in the gap, one more is enough, and nothing has to move.
    if (first == end) {
        edits.push_back({ { gap.first, gap.first }, { "" } });
        return;
    }
    // Searching backwards and taking base() gives the place behind the last line with text. For
    // “”, a comment, “” only the comment moves, and empty lines between two comments go with them.
    auto last = std::find_if(std::reverse_iterator(end), std::reverse_iterator(start), is_text).base();
    edits.push_back({ gap, { "", "" } });
    edits.push_back({ { next_place, next_place }, { first, last }, true });
}

// An empty line where a break has come, and one less where it has gone.
std::vector<Edit> edits_to_breaks(std::vector<std::string> const& lines, import::markdown::SourcedChapter const& chapter, CommonBlocks const& read, CommonBlocks const& wanted)
{
    auto const is_there = gaps_in(read), is_wanted = gaps_in(wanted);
    std::vector<Edit> edits;
    // Gaps are paired by position, so unequal counts give no edits and leave the difference to the
    // comparison in Attempt::result. The first gap is passed over because it has no block before
    // it to measure from.
    for (std::size_t at = 1; at < is_there.size() && is_there.size() == is_wanted.size(); ++at) {
        auto const& next = chapter.blocks[is_there[at].end].source.lines;
        Lines gap { chapter.blocks[is_there[at].first - 1].source.lines.end, next.first };
        if ((is_there[at].has_break && !is_wanted[at].has_break) || (is_there[at].has_room && !is_wanted[at].has_room)) {
            auto first_blank = gap.end; // a note's definition may stand before them
            while (first_blank > gap.first && is_blank_line(lines[first_blank - 1]))
                --first_blank;
            edits.push_back({ { first_blank, gap.end }, { "" } });
        } else if (!is_there[at].has_break && is_wanted[at].has_break) {
            // Looks for the next gap where no break is wanted, because text moved into a wanted
            // one would spoil it too. If gaps 2 and 3 want breaks and 4 does not, the text goes
            // behind the block before gap 4; with no such gap it goes behind the last block.
            auto calm = at + 1;
            while (calm < is_wanted.size() && is_wanted[calm].has_break)
                ++calm;
            auto before = calm < is_there.size() ? is_there[calm].first - 1 : chapter.blocks.size() - 1;
            make_room_for_break(lines, gap, chapter.blocks[before].source.lines.end, edits);
        }
    }
    return edits;
}

// ---- One way to write the blocks into the text ----

class Attempt {
public:
    // `wanted` is kept by reference and must outlive the attempt.
    Attempt(TextLines text, CommonBlocks const& wanted)
        : text_(std::move(text))
        , wanted_(wanted)
    {
    }

    // Their places count lines of text_, which therefore stays as it is while the edits are tried
    // in different forms.
    std::vector<Edit> edits;

    std::size_t first_misread = 0; // of the blocks, when there is no result

    // The new text, if it says what is wanted.
    std::optional<TextLines> result()
    {
        auto text = text_.with(edits);
        // The first round may correct the empty lines and read once more. The second takes the
        // breaks as they are, so it always ends with a verdict.
        for (auto breaks_are_right : { false, true }) {
            auto const chapter = import::markdown::read_with_sources(text.text());
            ir::Blocks blocks;
            for (auto const& block : chapter.blocks)
                blocks.push_back(block.block);
            auto const read = common_form(blocks);
            auto breaks = breaks_are_right ? std::vector<Edit> {} : edits_to_breaks(text.lines, chapter, read, wanted_);
            if (breaks.empty()) {
                // Both lists must be used up: a block too many at the end is as wrong as one that
                // differs.
                auto [misread, other] = std::ranges::mismatch(wanted_, read, [](auto const& left, auto const& right) { return says_the_same(left, right); });
                // Blank breaks are not counted. If a paragraph, a break and a paragraph are wanted
                // and the last is misread, this is 1.
                first_misread = static_cast<std::size_t>(std::count_if(wanted_.begin(), misread, [](auto const& block) { return !is_blank_break(block); }));
                return misread == wanted_.end() && other == read.end() ? std::optional(std::move(text)) : std::nullopt;
            }
            text = text.with(std::move(breaks));
        }
        return {};
    }

    void keep_unseen_text(std::optional<TextLines>& best)
    {
        // The namespace has to be named, since this method hides the function. It changes the
        // edits and calls back after a change; `best` is replaced only when the text still reads
        // as wanted.
        chapter::keep_unseen_text(edits, text_.lines, [&] {
            auto better = result();
            auto const is_right = better.has_value();
            if (is_right)
                best = std::move(better);
            return is_right;
        });
    }

    // Of the lines written anew, some only look different. They get back the form that their author gave them.
    void put_old_lines_back(TextLines& best)
    {
        struct OldLine {
            // Points into the lines of an edit, so no line may be added to or taken from the edits
            // while these are in use.
            std::string* place;
            std::string text;
        };
        std::vector<OldLine> old_lines;
        for (auto& edit : edits) {
            auto is_same = [&](std::size_t before, std::size_t now) { return text_.lines[edit.place.first + before] == edit.lines[now]; };
            for (auto const& match : align(edit.place.end - edit.place.first, edit.lines.size(), is_same)) {
                // Only pairs of an old and a new line that differ are worth a trial.
                if (match.before && match.now && !match.is_same)
                    old_lines.push_back({ &edit.lines[*match.now], text_.lines[edit.place.first + *match.before] });
            }
        }
        // Swapping twice restores both lines, so a failed trial is undone by the same call.
        auto swap = [](OldLine& line) { std::swap(*line.place, line.text); };
        auto try_with = [&](std::span<OldLine> lines) {
            std::ranges::for_each(lines, swap);
            if (auto better = lines.empty() ? std::nullopt : result())
                return best = std::move(*better), true;
            std::ranges::for_each(lines, swap);
            return false;
        };
        // All lines together cost one trial. If that fails and there was only one line, trying it
        // alone would be the same trial again.
        if (try_with(old_lines) || old_lines.size() < 2)
            return;
        // Each trial reads the whole chapter.
        auto most_trials = std::clamp<std::size_t>(500'000 / (text_.lines.size() + 1), 1, 100);
        // At 4,999 lines there are 100 trials, at 49,999 only 10; lines beyond that keep the
        // writer's form. A line that passes stays in, and later trials build on it.
        for (std::size_t at = 0; at < std::min(old_lines.size(), most_trials); ++at)
            try_with(std::span(old_lines).subspan(at, 1));
    }

private:
    TextLines text_;
    CommonBlocks const& wanted_;
};

// Programs of other systems end lines in their own way, and some leave the last one open.
std::string with_line_ends_of(std::string_view old_text, std::string text)
{
    auto const first_end = old_text.find_first_of("\r\n");
    // An old text without a line end at its close gives a new one without it; an empty old text
    // keeps the one that was written.
    if (!old_text.empty() && !std::string_view("\r\n").contains(old_text.back()) && text.ends_with('\n'))
        text.pop_back();
    // The first line end decides for the whole text.
    return first_end != old_text.npos && old_text.substr(first_end, 2) == "\r\n" ? replace_all(text, "\n", "\r\n") : text;
}

}

std::string rewrite(std::string_view old_text, std::vector<ir::Block> const& blocks, EarlierTexts* earlier)
{
    TextLines const old(old_text);
    auto const wanted = common_form(blocks);
    auto const chapter = import::markdown::read_with_sources(old.text());
    auto const before = nodes_of(chapter), now = nodes_of(blocks);
    // New lines can change how the old ones beside them read: a list takes in indented code. Then those are written anew too.
    std::set<std::size_t> anew;
    // First the parts of blocks are compared, then whole blocks. `anew` lives across the rounds,
    // while the text and the changes start afresh each time.
    for (auto depth : { Depth::Parts, Depth::Parts, Depth::Parts, Depth::Blocks, Depth::Blocks }) {
        auto text = old;
        auto changes = changes_between(text.lines, before, now, anew, depth);
        // This may alter both the changes and the lines, so it comes before the attempt copies the
        // text and before an edit is made.
        NoteLabels labels(chapter, changes, text.lines);
        labels.guard_every_mark(!anew.empty());
        Attempt attempt(text, wanted);
        // Gathered before the edits, because a block may be written at a place before the one it
        // was taken from.
        auto const moved = texts_of_moved(changes, text.lines, labels);
        for (auto const& change : changes) {
            if (change.kind == Change::Kind::NotesOnly)
                continue;
            attempt.edits.push_back(edit_for(change, text.lines, labels));
            // A text from an earlier call comes second and so replaces one that was moved in this
            // call.
            for (auto const* texts : { &moved, static_cast<EarlierTexts const*>(earlier) })
                if (texts && change.kind == Change::Kind::Written)
                    recall(*texts, change, text.lines, attempt.edits.back());
        }
        // Behind a comment that never closes nobody reads a definition.
        auto end = anew.empty() || before.empty() ? text.lines.size() : before.back().source.lines.end;
        // Comes after all edit_for calls, which write the blocks and so settle which notes are
        // referred to.
        std::ranges::move(labels.edits(text.lines, end), std::back_inserter(attempt.edits));
        auto result = attempt.result();
        // Saved now, because keep_unseen_text reads again and overwrites it.
        auto const misread = attempt.first_misread;
        if (result || anew.empty()) // without their tags, two lines may read as one paragraph
            attempt.keep_unseen_text(result);
        if (!result) {
            // The block behind goes along, since the trouble may lie between the two.
            anew.insert({ misread, misread + 1 });
            continue;
        }
        attempt.put_old_lines_back(*result);
        // Only a round that succeeded is remembered.
        if (earlier)
            remember(*earlier, changes, text.lines, labels);
        // An unchanged text is given back as it came, even with mixed line ends.
        return *result == old ? std::string(old_text) : with_line_ends_of(old_text, result->text());
    }

    // The author's lines and the new blocks do not go together.
    TextLines written(render::markdown::blocks_to_markdown(render::markdown::drop_empty_paragraphs(blocks)));
    // The metadata is not among the blocks, so its lines are put back in front.
    auto const metadata = TextLines(old_text.substr(0, import::markdown::length_of_metadata(old_text))).lines;
    written.lines.insert(written.lines.begin(), metadata.begin(), metadata.end());
    Attempt attempt(old, wanted);
    // One edit over all old lines lets put_old_lines_back pair them with the new ones. If no trial
    // passes, `written` stays as it is.
    attempt.edits = { { { 0, old.lines.size() }, written.lines } };
    attempt.put_old_lines_back(written);
    return with_line_ends_of(old_text, written.text());
}

void EarlierTexts::remember(std::string form, Text text)
{
    constexpr std::size_t most_bytes = 50'000'000;
    bytes_ += form.size() + text.authors.size() + text.written.size();
    // Beyond the limit all earlier texts are dropped and the new one is stored alone.
    if (bytes_ > most_bytes) {
        texts_.clear();
        bytes_ = 0;
    }
    texts_.insert_or_assign(std::move(form), std::move(text));
}

void EarlierTexts::add(EarlierTexts const& others)
{
    // A form that is already here keeps its own text.
    for (auto const& [form, text] : others.texts_)
        if (!texts_.contains(form))
            remember(form, text);
}

EarlierTexts::Text const* EarlierTexts::find(std::string const& form) const
{
    // The pointer leads into the store, and a later remember can empty that, so use it before
    // then.
    auto const found = texts_.find(form);
    return found == texts_.end() ? nullptr : &found->second;
}

}
