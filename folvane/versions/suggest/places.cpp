/*
 * Matches the steps of an editor's proposals with the parts of the author's book, and works out
 * the edits that bring a step to its new or old side. The constructor does the matching, from
 * exact keys to looser likenesses: standing_ then holds the side and parts of a step, or nothing
 * where it was not found, and is_known_ marks the parts already claimed. The public methods read
 * this: edits() asks edit() step by step, blocks() gives the words to put, and gap() the place of
 * a step without parts. An empty list of edits means nothing to do, no value that it cannot be
 * done.
 */
#include "folvane/versions/suggest/places.hpp"

#include "base/hash.hpp"
#include "base/links.hpp"
#include "folvane/chapter.hpp"
#include "folvane/versions/proposals/pairing.hpp"
#include "folvane/versions/suggest/merge.hpp"

#include <algorithm>
#include <array>
#include <tuple>

namespace folvane::suggest {

using proposals::Part;
using proposals::Parts;
using proposals::Step;

namespace {

bool says_the_same(ir::Block const& one, ir::Block const& other) { return one == other || chapter::says_the_same({ one }, { other }); }

// Compares both as they would print. Copies of the blocks get the same typography first, so a
// difference that it levels out does not count as a change by the author.
bool says_the_same(Part const& mine, Part const& seen, import::typography::Typography typography)
{
    if (*mine.block == *seen.block)
        return true;
    ir::Blocks one { *mine.block }, other { *seen.block };
    import::typography::apply_to_blocks(one, typography);
    import::typography::apply_to_blocks(other, typography);
    return chapter::says_the_same(one, other);
}

}

// The steps are kept by reference and must outlive this object. mine_ and typography_ are declared
// before parts_, so they are ready when the parts are read from them.
Places::Places(proposals::Steps const& steps, written_book::WrittenBook const& sent, written_book::Shared mine, std::function<OtherChanges()> read_others)
    : steps_(steps)
    , read_others_(std::move(read_others))
    , mine_(std::move(mine))
    , typography_(sent.typography)
    , parts_(proposals::parts_of(mine_, typography_))
    , chapters_(parts_.size())
    , is_known_(parts_.size())
    , standing_(steps.size())
    , whose_(steps.size())
{
    // Must come first, since look_for() takes the keys of the titles from chapters_.
    pair_titles(sent);
    find_steps();
}

// Two chapters can have one title, and the author can change it.
void Places::pair_titles(written_book::WrittenBook const& sent)
{
    // The first part of a chapter decides: a title is tied to the chapter that was sent, and no
    // part at all makes it an empty file, into which edit() can still put words. A chapter that
    // begins with another kind of part is recorded in neither list.
    for (auto const& [before, after] : written_book::pair_chapters(sent, *mine_)) {
        auto const first = std::ranges::find(parts_, after, &Part::chapter);
        if (first != parts_.end() && first->kind == Part::Kind::Title)
            chapters_[std::size_t(first - parts_.begin())] = before;
        else if (first == parts_.end())
            wordless_[before] = after;
    }
}

// First each step as the answers say that it stands; then those that are not found so, as the other side has them: the author
// may have written the editor's words, or gone back to an earlier version.
void Places::find_steps()
{
    // A missing answer counts like a refusal here, since both leave the old words in the book.
    auto const expected = [&](std::size_t at) { return steps_[at].taken == true ? Side::Now : Side::Was; };
    look_for(expected);
    // Steps found in the first pass keep their standing, so where both sides could match, the one
    // that the answers expect wins.
    look_for([&](std::size_t at) { return other(expected(at)); });
    // The searches below look only among parts that no step holds, so the marks have to be set
    // before them.
    for (auto const& step : standing_) {
        for (auto const part : step ? step->parts : std::vector<std::size_t> {})
            is_known_[part] = true;
    }
    find_lone_lines(expected);
    for (std::size_t at = 0; at < steps_.size(); ++at)
        find_mixed(at);
    find_reworded_moves();
    for (std::size_t at = 0; at < steps_.size(); ++at)
        find_changed_by_others(at);
    // Where one side has nothing, the author's book has that side as long as nothing else stands in the place, and the words of the
    // other side have not gone into another paragraph.
    std::vector<std::string_view> strangers;
    for (std::size_t part = 0; part < parts_.size(); ++part)
        if (!is_known_[part] && parts_[part].kind == Part::Kind::Paragraph)
            strangers.push_back(parts_[part].text);
    proposals::Wordings const unknown(strangers);
    for (std::size_t at = 0; at < steps_.size(); ++at) {
        if (standing_[at] || steps_[at].kind != Step::Kind::Change)
            continue;
        // The steps go from front to back, and gap() counts an earlier step as lost only while it
        // has no standing. A decision made here can therefore lower the count for a later step.
        auto const place = gap(at);
        // An addition that was not taken has no old paragraph, so its old side stands without
        // parts. A cut that was not taken, but whose paragraph is gone, can only have the new
        // side. With one stranger in the gap and none lost, that stranger may be the paragraph
        // reworded, so the step stays open; with one lost as well, it is put down to the lost one.
        if (parts_on(at, expected(at)).empty())
            standing_[at] = Standing { expected(at), {} };
        else if (parts_on(at, other(expected(at))).empty() && (!place || place->strangers <= place->lost) && !unknown.hold(text_of(parts_on(at, expected(at)))))
            standing_[at] = Standing { other(expected(at)), {} };
    }
}

// A "No." is known by its neighbours, also where one was reworded, or has changed places with it. Any other one may be the author's own.
void Places::find_lone_lines(std::function<Side(std::size_t)> const& side_of)
{
    struct Line {
        std::vector<std::size_t> steps, parts; // that have no counterpart
    };
    std::map<std::uint64_t, Line> lines;
    for (std::size_t at = 0; at < steps_.size(); ++at) {
        // A step that has the same line twice is entered twice, and so fails the test for a single
        // step below.
        for (auto const& part : standing_[at] ? Parts {} : parts_on(at, side_of(at)))
            if (part.kind == Part::Kind::Paragraph)
                lines[part.key].steps.push_back(at);
    }
    for (std::size_t part = 0; part < parts_.size(); ++part) {
        if (auto const line = lines.find(parts_[part].key); line != lines.end() && !is_known_[part])
            line->second.parts.push_back(part);
    }
    // Steps without parts on their side are passed over. Going back adds the largest std::size_t,
    // which wraps around; from step 0 that lands beyond the list and ends the loop.
    auto const step_beside = [&](std::size_t step, std::size_t by) -> std::optional<std::size_t> {
        for (auto at = step + by; at < steps_.size() && steps_[at].chapter == steps_[step].chapter; at += by) {
            if (!parts_on(at, standing_[at] ? standing_[at]->side : side_of(at)).empty())
                return at;
        }
        return std::nullopt;
    };
    // Tries both directions. With the line at part 5 and the other step due behind it, either part
    // 6 is a rewording of that step's first part, or that step stands at part 4, so the two have
    // changed places.
    auto const has_neighbour = [&](std::size_t step, std::size_t part) {
        return std::ranges::any_of(std::array { std::size_t(-1), std::size_t(1) }, [&](std::size_t by) {
            auto const next = step_beside(step, by);
            if (!next)
                return false;
            auto const beside = part + by, across = part - by; // either may lie outside the book
            auto const& standing = standing_[*next];
            auto const& parts = parts_on(*next, standing ? standing->side : side_of(*next));
            if (beside < parts_.size() && !is_known_[beside] && proposals::is_reworded(parts_[beside].text, (*next > step ? parts.front() : parts.back()).text))
                return true;
            // The paragraph itself, for a refrain stands in many places. A line that nobody changed needs no other place.
            return steps_[step].kind == Step::Kind::Change && standing && std::ranges::find(standing->parts, across) != standing->parts.end()
                && parts_[across].kind == Part::Kind::Paragraph && proposals::tells_its_place(parts_[across]);
        });
    };
    // The line must be alone on both sides: one step and one free part with this key, and nothing
    // else in the step. Two of either would leave open which belongs to which.
    for (auto const& [key, line] : lines) {
        if (line.steps.size() != 1 || line.parts.size() != 1 || parts_on(line.steps[0], side_of(line.steps[0])).size() != 1)
            continue;
        if (!has_neighbour(line.steps[0], line.parts[0]))
            continue;
        standing_[line.steps[0]] = Standing { side_of(line.steps[0]), line.parts };
        is_known_[line.parts[0]] = true;
    }
}

// Of what an earlier program took by halves, both sides can still be had.
void Places::find_mixed(std::size_t step)
{
    auto const &was = steps_[step].was, &now = steps_[step].now;
    if (!steps_[step].is_half_taken)
        return;
    // The range is tested first, because the loop below asks for the part behind the last one.
    auto const is_own = [&](std::size_t part) {
        auto const has = [&](Parts const& parts) { return std::ranges::find(parts, parts_[part].key, &Part::key) != parts.end(); };
        return part < parts_.size() && !is_known_[part] && parts_[part].kind == Part::Kind::Paragraph && (has(was) || has(now));
    };
    // A step that was found is only extended behind its last part. One without a standing begins
    // at the first stranger of its gap, if that is a paragraph of either side. With A and B as the
    // old side and C as the new one, a book that has A and C there gives both parts.
    auto const place = standing_[step] ? std::nullopt : gap(step);
    auto parts = standing_[step] ? standing_[step]->parts : std::vector<std::size_t> {};
    if (place && place->strangers > 0 && is_own(place->first_stranger()))
        parts = { place->first_stranger() };
    auto const known = standing_[step] ? parts.size() : 0;
    while (!parts.empty() && is_own(parts.back() + 1) && file_of(parts.back() + 1) == file_of(parts.back()))
        parts.push_back(parts.back() + 1);
    // Nothing was added, so a standing found earlier stays as it is, without the mark for mixed
    // parts.
    if (parts.size() == known)
        return;
    for (auto const part : parts)
        is_known_[part] = true;
    // The mark makes edit() replace these parts in either direction, whichever side is entered
    // here.
    standing_[step] = Standing { steps_[step].taken == true ? Side::Now : Side::Was, std::move(parts), true };
}

// A paragraph moves with the words that the author, or another editor, has given it since.
void Places::find_reworded_moves()
{
    Parts strangers;
    std::vector<std::size_t> places;
    for (std::size_t part = 0; part < parts_.size(); ++part) {
        if (is_known_[part] || parts_[part].kind != Part::Kind::Paragraph)
            continue;
        strangers.push_back(parts_[part]);
        places.push_back(part);
    }
    // Both halves of a move get the same side, but only one gets the part: the target if the move
    // was taken, the origin otherwise. The empty half tells edit() that a block has to be put
    // there and none removed.
    for (std::size_t from = 0; from < steps_.size(); ++from) {
        auto const to = steps_[from].moved_to;
        if (!to || standing_[from] || standing_[*to])
            continue;
        auto const found = proposals::find_reworded(steps_[from].was.front(), strangers);
        if (!found)
            continue;
        auto const is_moved = steps_[from].taken == true;
        standing_[from] = standing_[*to] = Standing { is_moved ? Side::Now : Side::Was, {} };
        standing_[is_moved ? *to : from]->parts = { places[*found] };
        is_known_[places[*found]] = true;
    }
}

// Where the author has taken another editor's words, both changes can stand. What the author has written stays as it is.
void Places::find_changed_by_others(std::size_t step)
{
    auto const &was = steps_[step].was, &now = steps_[step].now;
    auto const is_one = [](Parts const& parts) { return parts.size() == 1 && parts[0].kind == Part::Kind::Paragraph; };
    // The merge below works on single blocks, so only one paragraph against one is tried.
    if (standing_[step] || steps_[step].kind != Step::Kind::Change || !is_one(was) || !is_one(now))
        return;
    auto const expected = steps_[step].taken == true ? Side::Now : Side::Was;
    auto const &seen = parts_on(step, expected)[0], &wanted = parts_on(step, other(expected))[0];
    auto const place = gap(step);
    // Without a gap the range is empty, and the changes of others are not even read.
    for (auto part = place ? place->first_stranger() : 0, end = part + (place ? place->strangers : 0); part < end; ++part) {
        auto const& mine = *parts_[part].block;
        auto const whose = who_made(mine, seen);
        if (whose.empty())
            continue;
        // Set before the result of the merge is known, so the editor can be named also where the
        // two changes do not go together and the step is left without a standing.
        whose_[step] = whose;
        auto changed = with_change(mine, *seen.block, *wanted.block);
        if (!changed)
            return;
        // If the merge alters nothing, the paragraph has this change already and stands on the
        // other side. Otherwise it stands as expected, and the merged block is kept for blocks()
        // to hand out when the side is switched.
        if (says_the_same(*changed, mine))
            standing_[step] = Standing { other(expected), { part } };
        else
            standing_[step] = Standing { .side = expected, .parts = { part }, .as_other_side = std::make_shared<ir::Block const>(*std::move(changed)) };
        is_known_[part] = true;
        return;
    }
}

// Whose changes lead from a text to the author's. Empty when they do not tell all of the difference.
std::string Places::who_made(ir::Block const& mine, Part const& seen)
{
    // Read at the first question and then kept. The texts are views into others_, so it has to be
    // filled before them.
    if (!others_) {
        others_ = read_others_();
        std::vector<std::string_view> texts;
        std::ranges::transform(*others_, std::back_inserter(texts), [](OtherChange const& change) { return std::string_view(change.was.text); });
        where_others_changed_.emplace(texts);
    }
    std::string who;
    auto text = *seen.block;
    // A change counts if the author's paragraph already has it, so that making it again alters
    // nothing there, and if it still alters the text so far. From "a b" to "c d" the text may go
    // by way of "c b"; the editor of the last change that counted is returned.
    for (auto const place : where_others_changed_->of(seen.text)) {
        auto const& change = (*others_)[place];
        auto const own = with_change(mine, *change.was.block, *change.now.block), next = with_change(text, *change.was.block, *change.now.block);
        if (!own || !next || !says_the_same(*own, mine) || says_the_same(*next, text))
            continue;
        text = *next;
        who = change.editor;
    }
    return says_the_same(text, mine) ? who : "";
}

// Lays all steps beside the author's book, those that are found already as they stand.
void Places::look_for(std::function<Side(std::size_t)> const& side_of)
{
    // Both lists use this key for a title that went out, so its wording plays no part in the
    // match. Another title goes by its own key.
    auto const key_of_title = [](std::size_t chapter) { return fnv1a_64("chapter " + std::to_string(chapter)); };
    Keys mine, keys;
    for (std::size_t at = 0; at < parts_.size(); ++at)
        mine.push_back(chapters_[at] ? key_of_title(*chapters_[at]) : parts_[at].key);
    Links links;
    std::vector<std::size_t> first; // of each step's parts among the keys
    for (std::size_t at = 0; at < steps_.size(); ++at) {
        first.push_back(keys.size());
        for (auto const& part : parts_on(at, standing_[at] ? standing_[at]->side : side_of(at))) {
            auto const is_own_title = part.kind == Part::Kind::Title && part.sent;
            keys.push_back(is_own_title ? key_of_title(part.chapter) : part.key);
        }
        links.resize(keys.size());
        // The parts fit the range, because a standing from the first pass has one part for each
        // key of its side. Filled in beforehand, they are given to the linking as already settled.
        if (standing_[at])
            std::ranges::copy(standing_[at]->parts, links.begin() + std::ptrdiff_t(first.back()));
    }
    // An end mark, so that the last step has a range too. Steps with 1, 0 and 2 parts give 0, 1, 1
    // and 3; the middle one gets an empty range and no standing.
    first.push_back(keys.size());
    link_items(mine, keys, 1, links);

    std::vector<bool> is_linked(parts_.size());
    for (auto const& part : links) {
        if (part)
            is_linked[*part] = true;
    }
    for (std::size_t at = 0; at < steps_.size(); ++at) {
        if (!standing_[at])
            standing_[at] = standing(side_of(at), std::span(links).subspan(first[at], first[at + 1] - first[at]), is_linked);
    }
}

// All of its parts in one file, with nothing of another step between them.
std::optional<Places::Standing> Places::standing(
    Side side, std::span<std::optional<std::size_t> const> found, std::vector<bool> const& is_linked) const
{
    if (found.empty() || !std::ranges::all_of(found, [](auto const& part) { return part.has_value(); }))
        return std::nullopt;
    Standing standing { side, { *found.front() } };
    for (auto const& part : found.subspan(1)) {
        // Parts that are linked to no step may stand in between, as when the author has put in a
        // paragraph. Found parts 4 and 6 hold together if 5 is such a part. If 5 is linked, or the
        // order is 6 and then 4, next does not meet the part and the step is not found.
        auto next = standing.parts.back() + 1;
        while (next < *part && !is_linked[next])
            ++next;
        if (next != *part || file_of(*part) != file_of(standing.parts.back()))
            return std::nullopt;
        standing.parts.push_back(*part);
    }
    return standing;
}

// Behind the steps before it in its chapter; at the chapter's start, before those behind it.
std::optional<Places::Gap> Places::gap(std::size_t step) const
{
    auto const is_found = [&](std::size_t at) { return standing_[at] && !standing_[at]->parts.empty(); };
    std::size_t lost = 0;
    // The test counts down before the body runs, so step 0 has nothing to look at. A step that
    // stands without parts is passed over but not lost, for no words of it are missing.
    for (auto at = step; at-- > 0 && steps_[at].chapter == steps_[step].chapter;) {
        if (!is_found(at)) {
            if (!standing_[at])
                lost += std::size_t(std::ranges::count_if(steps_[at].expected(), [](Part const& part) { return !part.text.empty(); }));
            continue;
        }
        // With the earlier step at part 7, parts 8 and 9 unknown and 10 known, this gives 2
        // strangers. The chapter's end stops the count too, so the next chapter's words are not
        // taken for rewordings.
        Gap gap { .at = standing_[at]->parts.back(), .is_behind = true, .lost = lost };
        while (gap.at + gap.strangers + 1 < parts_.size() && !is_known_[gap.at + gap.strangers + 1]
            && parts_[gap.at + gap.strangers + 1].chapter == parts_[gap.at].chapter)
            ++gap.strangers;
        return gap;
    }
    for (auto at = step + 1; at < steps_.size() && steps_[at].chapter == steps_[step].chapter; ++at) {
        if (!is_found(at))
            continue;
        // Here the strangers are counted towards the front, and the first test of the loop keeps
        // the index from falling below 0.
        Gap gap { .at = standing_[at]->parts.front(), .is_behind = false, .lost = lost };
        while (gap.at > gap.strangers && !is_known_[gap.at - gap.strangers - 1] && parts_[gap.at - gap.strangers - 1].chapter == parts_[gap.at].chapter)
            ++gap.strangers;
        return gap;
    }
    return std::nullopt;
}

proposals::Parts const& Places::parts_on(std::size_t step, Side side) const
{
    // Static, since a reference to it is returned. Steps of these two kinds have no parts on
    // either side, so look_for() does not find them; an unchanged step has the same parts on both.
    static Parts const none;
    auto const& one = steps_[step];
    if (one.kind == Step::Kind::NewChapter || one.kind == Step::Kind::Added)
        return none;
    return side == Side::Was || one.kind == Step::Kind::Same ? one.was : one.now;
}

std::shared_ptr<written_book::File const> Places::file_of(std::size_t part) const
{
    // Points at one file but shares ownership of the whole book, so the file lives as long as the
    // pointer. Two pointers to the same file compare equal, which the callers rely on.
    return { mine_, &mine_->file_of(parts_[part].chapter) };
}

std::optional<Edits> Places::forward(std::size_t step) const
{
    if (steps_[step].kind == Step::Kind::NewChapter)
        return Edits {};
    // What the author has cut since stays cut, wherever the editor has put it. But a whole chapter that was cut may come back, and then
    // without it.
    auto const& [was, to] = std::tie(steps_[step].was, steps_[step].moved_to);
    auto const is_cut = standing_[step] && gap(step) && !half_with_words(step);
    // This is a plain move without an answer, where both halves stand and neither has words. gap()
    // finds a place only if something else of the chapter is left, which sets this apart from a
    // chapter that was cut whole.
    if (to && !steps_[step].taken && is_cut && standing_[*to] && was.front().key == steps_[*to].now.front().key)
        return Edits {};
    return edits(step, Side::Now);
}

std::optional<Edits> Places::backward(std::size_t step) const
{
    if (steps_[step].kind == Step::Kind::NewChapter)
        return Edits {};
    return edits(step, Side::Was);
}

std::optional<Edits> Places::edits(std::size_t step, Side to) const
{
    Edits edits;
    // All or nothing: if one step of the group cannot be edited, none is, or a move could be done
    // by half.
    auto all = moved_with(step);
    for (auto const half : { std::optional(step), steps_[step].moved_to, steps_[step].moved_from })
        if (half)
            all.push_back(*half);
    for (auto const one : all) {
        auto edit = this->edit(one, to);
        if (!edit)
            return std::nullopt;
        if (edit->file)
            edits.push_back(*std::move(edit));
    }
    return edits;
}

std::vector<std::size_t> Places::moved_with(std::size_t step) const
{
    std::vector<std::size_t> moved;
    // The size test stays the same throughout and switches the loop off for small steps. One old
    // and two new parts make 3 and take nothing along; two and two make 4 and do.
    for (std::size_t at = 0; at < steps_.size() && steps_[step].was.size() + steps_[step].now.size() > 3; ++at)
        if (steps_[at].goes_with == step)
            moved.push_back(at);
    return moved;
}

std::optional<Places::Blocks> Places::blocks(std::size_t step, Side side) const
{
    Blocks blocks;
    for (auto const& part : parts_on(step, side))
        blocks.push_back(part.block);
    if (standing_[step] && standing_[step]->is_mixed)
        return blocks;
    // The words of a move may stand at its other half, and are taken from there. A half that has
    // no block on this side must stay empty, or the paragraph would stand in both places.
    auto const words = half_with_words(step);
    auto const is_moving = other_half(step).has_value();
    if (!words || (is_moving && blocks.empty()))
        return blocks;
    auto const& standing = *standing_[*words];
    if (standing.as_other_side && side != standing.side)
        return Blocks { standing.as_other_side };
    auto const& seen = parts_on(*words, standing.side);
    // A paragraph that moves skips this comparison and goes on to the merge, so that what the
    // author has changed in it moves along.
    auto stands_as_seen = !is_moving;
    for (std::size_t number = 0; number < seen.size() && stands_as_seen; ++number)
        stands_as_seen = says_the_same(parts_[standing.parts[number]], seen[number], typography_); // its notes and styles too
    if (stands_as_seen)
        return blocks;
    auto const& mine = parts_[standing.parts[0]].block;
    // The author's paragraph differs from what the editor saw, so the step from the seen block to
    // the wanted one is made on the author's own. That needs one block on both sides.
    if (seen.size() != 1 || blocks.size() != 1)
        return std::nullopt;
    if (auto changed = with_change(*mine, *seen[0].block, *blocks[0]))
        return Blocks { std::make_shared<ir::Block const>(*std::move(changed)) };
    return is_moving ? std::optional(Blocks { mine }) : std::nullopt; // it moves with the author's words
}

// Without a file where there is nothing to do.
std::optional<Edit> Places::edit(std::size_t step, Side to) const
{
    auto const& standing = standing_[step];
    if (!standing)
        return std::nullopt;
    if (standing->side == to && !standing->is_mixed)
        return Edit {};
    auto puts = blocks(step, to);
    if (!puts)
        return std::nullopt;
    Edit edit { .puts = *std::move(puts) };
    if (!standing->parts.empty()) {
        edit.file = file_of(standing->parts.front());
        edit.at = parts_[standing->parts.front()].at;
        // Listed one by one, since paragraphs of the author may stand between them and are to
        // stay.
        for (auto const part : standing->parts)
            edit.removes.push_back(parts_[part].at);
        return edit;
    }
    auto const place = gap(step);
    if (auto const chapter = wordless_.find(steps_[step].chapter); !place && chapter != wordless_.end()) {
        edit.file = { mine_, &mine_->file_of(chapter->second) };
        return edit;
    }
    if (!place)
        return std::nullopt;
    edit.file = file_of(place->at);
    // The lost steps are taken to be the first of the strangers. With part 7 known, 2 strangers
    // and 1 lost, the block goes behind part 8. In front of a known part, it goes directly before
    // it.
    edit.at = place->is_behind ? parts_[place->at + std::min(place->strangers, place->lost)].at + 1 : parts_[place->at].at;
    auto before = step - 1, behind = step + 1; // either may lie outside the book
    // Added steps have no parts here, so the search goes past them to the real neighbours. An
    // index that wraps below 0 is beyond the size and ends the loop.
    while (before < steps_.size() && steps_[before].kind == Step::Kind::Added)
        --before;
    while (behind < steps_.size() && steps_[behind].kind == Step::Kind::Added)
        ++behind;
    if (to == Side::Was && is_lost_break(before, behind))
        edit.puts.insert(edit.puts.begin(), steps_[before].was[0].block);
    if (to == Side::Was && is_lost_break(behind, before))
        edit.puts.push_back(steps_[behind].was[0].block);
    return edit;
}

// A scene break that is only an empty line needs a paragraph on both sides, and goes when one of them is cut.
bool Places::is_lost_break(std::size_t step, std::size_t behind_cut) const
{
    if (step >= steps_.size() || steps_[step].kind != Step::Kind::Same || standing_[step])
        return false;
    // No step beyond the cut, or one not expected to begin with a paragraph, means that the cut
    // left the break with nothing on that side.
    auto const expected = behind_cut < steps_.size() ? steps_[behind_cut].expected() : Parts {};
    return *steps_[step].was[0].block == ir::Block { ir::SceneBreak { "blank" } }
    && (expected.empty() || expected[0].kind != Part::Kind::Paragraph);
}

std::string Places::source(std::size_t step) const
{
    auto const& standing = standing_[step];
    // Only the chapter of this part is used, so the direction entered here has no effect.
    auto const place = standing && !standing->parts.empty() ? std::optional(Gap { .at = standing->parts.front(), .is_behind = true }) : gap(step);
    return place ? mine_->book.sections[parts_[place->at].chapter].source.value_or("") : "";
}

// Of a paragraph that moves, one half has them.
std::optional<std::size_t> Places::half_with_words(std::size_t step) const
{
    for (auto const half : { std::optional(step), other_half(step) }) {
        if (half && standing_[*half] && !standing_[*half]->parts.empty())
            return half;
    }
    return std::nullopt;
}

std::string Places::words(std::size_t step, Side side) const
{
    // The new words of a move belong to its target, so the question goes to that half.
    auto const half = side == Side::Now && steps_[step].moved_to ? *steps_[step].moved_to : step;
    auto parts = parts_on(half, side);
    auto const today = blocks(half, side);
    for (std::size_t number = 0; today && number < parts.size(); ++number) {
        // Compares pointers, not words: a block that came through unchanged keeps its ready text,
        // and only a merged or own one is turned into text again.
        if (auto const& block = (*today)[number]; block != parts[number].block)
            parts[number].text = proposals::text_of(*block, typography_);
    }
    return text_of(parts);
}

std::string Places::words_that_stay(std::size_t step) const
{
    auto const to = steps_[step].moved_to;
    auto const words = to ? half_with_words(step) : std::nullopt;
    if (!words)
        return "";
    auto const &was = steps_[step].was.front(), &now = steps_[*to].now.front(), &mine = parts_[standing_[*words]->parts.front()];
    // A move that rewords nothing, or whose rewording can be merged, has nothing to report.
    // Otherwise blocks() puts the author's block, and these are its words.
    return was.key == now.key || with_change(*mine.block, *was.block, *now.block) ? "" : mine.text;
}

std::string Places::own_words(std::size_t step) const
{
    auto const place = standing_[step] ? std::nullopt : gap(step);
    if (!place)
        return "";
    auto const first = place->first_stranger();
    auto const was = text_of(steps_[step].was), now = text_of(steps_[step].now);
    // The first stranger that is like either side is taken. One that resembles neither is passed
    // over as the author's own.
    for (auto part = first; part < first + place->strangers; ++part) {
        auto const& text = parts_[part].text;
        if (!text.empty() && (proposals::is_reworded(text, was) || proposals::is_reworded(text, now)))
            return text;
    }
    return "";
}

}
