/*
 * Rebuilds the book that went out with the answered changes laid over it, and gives each change an
 * id that comes out the same from the same texts. steps_taken makes the row of steps, Names::give
 * links those that belong together and looks up their decisions, and answered_row sorts out what
 * is still taken. The set of ids in Names is shared by all rows given to the same object, so the
 * order of the calls decides which number equal changes get.
 */
#include "folvane/versions/proposals/answered.hpp"

#include "base/hash.hpp"
#include "base/text.hpp"
#include "folvane/versions/proposals/pairing.hpp"

#include <algorithm>
#include <tuple>

namespace folvane::proposals {

namespace {

std::string id_of(std::string_view chapter, std::string_view before, std::string_view after, std::size_t count)
{
    std::string all;
    // The zero after each text keeps "ab", "c" apart from "a", "bc". Collapsing the whitespace
    // lets a change of spacing alone keep the id.
    for (auto const text : { chapter, before, after })
        all.append(collapse_whitespace(text)).append(1, '\0');
    // The first of equal changes goes without a number, which is why is_half_taken looks with a
    // count of 1.
    if (count > 1)
        all.append(std::to_string(count)).append(1, '\0');
    return hex_16(fnv1a_64(all));
}

bool is_open_change(Step const& step) { return step.kind == Step::Kind::Change && step.id.empty() && !step.moved_to && !step.is_told_by_another(); }

// What was cut here stands among several others there, or the other way round.
void link_with_joined(std::vector<std::size_t> const& moved, Parts Step::*own, Parts Step::*other, Steps& steps)
{
    for (std::size_t at = 0; at < steps.size() && !moved.empty(); ++at) {
        // Fewer than three parts can't be two halves with something between them.
        if (!is_open_change(steps[at]) || (steps[at].*own).empty() || (steps[at].*other).size() < 3)
            continue;
        std::multiset<std::uint64_t> only_there; // a refrain that is cut in each chapter came here once
        for (auto const& part : steps[at].*other)
            if (std::ranges::find(steps[at].*own, part.key, &Part::key) == (steps[at].*own).end())
                only_there.insert(part.key);
        // Extracting uses up one entry for each link. A refrain cut in three chapters that stands
        // here once is linked to the first cut alone, and the other two remain proposals of their
        // own.
        for (auto const one : moved)
            if (!steps[one].goes_with && only_there.extract((steps[one].*own)[0].key))
                steps[one].goes_with = at;
    }
}

// A paragraph that is cut here and added there was moved. That is one proposal: with the half of it, it would be lost or
// stand twice.
void link_moves(Steps& steps)
{
    auto const is_one = [](Parts const& parts) { return parts.size() == 1 && tells_its_place(parts[0]); };
    std::vector<std::size_t> cut, added;
    for (std::size_t at = 0; at < steps.size(); ++at) {
        if (is_open_change(steps[at]) && is_one(steps[at].was) && steps[at].now.empty())
            cut.push_back(at);
        if (is_open_change(steps[at]) && is_one(steps[at].now) && steps[at].was.empty())
            added.push_back(at);
    }
    Parts lost, gained;
    std::ranges::transform(cut, std::back_inserter(lost), [&](std::size_t at) { return steps[at].was[0]; });
    std::ranges::transform(added, std::back_inserter(gained), [&](std::size_t at) { return steps[at].now[0]; });
    // The pairs count places in lost and gained, which run in step with cut and added; those lead
    // back to the steps.
    for (auto const& [from, to] : pair_moved(lost, gained)) {
        steps[cut[from]].moved_to = added[to];
        steps[added[to]].moved_from = cut[from];
    }
    // Paired steps are no longer open, so only what found no partner is sought among the joined
    // paragraphs.
    std::erase_if(cut, [&](std::size_t at) { return !is_open_change(steps[at]); });
    std::erase_if(added, [&](std::size_t at) { return !is_open_change(steps[at]); });
    link_with_joined(cut, &Step::was, &Step::now, steps);
    link_with_joined(added, &Step::now, &Step::was, steps);
}

// The book that went out, with a change for each place that was answered.
Steps steps_taken(written_book::Shared const& sent, std::vector<Answered> const& answered)
{
    auto parts = parts_of(sent, sent->typography);
    for (std::size_t at = 0; at < parts.size(); ++at)
        parts[at].sent = at;

    Steps steps;
    std::size_t next = 0;
    // Each untouched part becomes a step of its own. The place only moves forward, so the answered
    // places have to come in rising order.
    auto const keep_until = [&](std::size_t end) {
        for (; next < std::min(end, parts.size()); ++next)
            steps.push_back({ .was = { parts[next] }, .chapter = parts[next].chapter });
    };
    for (auto const& place : answered) {
        keep_until(place.at);
        // With a place at 3 that cuts 2, parts 0 to 2 are kept, 3 and 4 are cut, and the row goes
        // on at 5. A cut that reaches past the end is shortened to what is left.
        auto const cut = std::span(parts).subspan(next, std::min<std::size_t>(place.cut, parts.size() - next));
        std::size_t chapter = 0; // that the place is in
        if (!cut.empty())
            chapter = cut.front().chapter;
        else if (next > 0)
            chapter = parts[next - 1].chapter;
        auto const put = parts_of_text(place.text, chapter, sent->typography);
        for (auto const& pairing : pair_by_words(cut, put))
            steps.push_back({ .kind = Step::Kind::Change, .was = pairing.was_in(cut), .now = pairing.now_in(put), .chapter = chapter });
        next += cut.size();
    }
    keep_until(parts.size());
    return steps;
}

}

void Names::give(Steps& steps)
{
    // The links must be there first: both steps of a move share one id, made from the text at the
    // old place and the text at the new one.
    link_moves(steps);
    for (auto& step : steps) {
        if (step.kind == Step::Kind::Same || step.kind == Step::Kind::Added || !step.id.empty() || step.is_told_by_another())
            continue;
        auto& other = step.moved_to ? steps[*step.moved_to] : step;
        auto const before = text_of(step.was), after = text_of(other.now);
        // An equal paragraph starts at its own number: the second "No." of a chapter has nth 1 and
        // starts at 2. The loop goes on counting while an id is in use, so additions, which start
        // at 1, get the next free one.
        auto count = 1 + (step.was.empty() ? 0 : step.was[0].nth);
        do
            step.id = id_of(sent_.name_of(step.chapter), before, after, count++);
        while (!ids_.insert(step.id).second);
        auto const decision = decisions_.find(step.id);
        step.taken = decision == decisions_.end() ? std::nullopt : std::optional(decision->second);
        step.is_half_taken = step.taken != true && is_half_taken(step);
        other.id = step.id;
        other.taken = step.taken;
    }
    // This waits for the first loop, because the step that tells of the change can stand later in
    // the row.
    for (auto& step : steps) {
        if (step.goes_with)
            std::tie(step.id, step.taken) = std::tie(steps[*step.goes_with].id, steps[*step.goes_with].taken);
    }
}

bool Names::is_half_taken(Step const& step) const
{
    // One paragraph against one has no halves.
    if (step.was.empty() || step.now.empty() || step.was.size() + step.now.size() < 3)
        return false;
    auto const texts_of = [](Parts const& parts) {
        // For A parted into B and C, this also tries A against nothing and nothing against B or C,
        // beside A against B and A against C.
        std::vector<std::string_view> texts { "" }; // one half had no counterpart
        std::ranges::transform(parts, std::back_inserter(texts), &Part::text);
        return texts;
    };
    auto const was = texts_of(step.was), now = texts_of(step.now);
    return std::ranges::any_of(was, [&](std::string_view before) {
        return std::ranges::any_of(now, [&](std::string_view after) {
            auto const decision = decisions_.find(id_of(sent_.name_of(step.chapter), before, after, 1));
            return decision != decisions_.end() && decision->second;
        });
    });
}

std::vector<std::string> ids_of(written_book::Shared const& sent, std::vector<Answered> const& answered)
{
    auto steps = steps_taken(sent, answered);
    Decisions const none;
    // Without decisions the ids are the same, since they come from the texts alone. Linked steps
    // share an id, so it can stand in the list more than once.
    Names(*sent, none).give(steps);
    std::vector<std::string> ids;
    for (auto const& step : steps) {
        if (!step.id.empty())
            ids.push_back(step.id);
    }
    return ids;
}

AnsweredRow answered_row(written_book::Shared const& sent, std::vector<Answered> const& answered, Names& names)
{
    AnsweredRow row;
    auto steps = steps_taken(sent, answered);
    names.give(steps);
    for (auto& step : steps) {
        auto const is_taken = step.kind == Step::Kind::Change && step.taken == true;
        for (auto const& part : step.expected()) {
            row.parts.push_back(part);
            // This is the place that the step gets in row.earlier below, so it must be read before
            // the step is moved there.
            row.came_by.push_back(is_taken ? std::optional(row.earlier.size()) : std::nullopt);
        }
        // A taken cut leaves no part to point back to it, so its place in the row is noted
        // instead.
        if (is_taken && step.now.empty())
            row.cuts.push_back({ row.earlier.size(), row.parts.size() });
        if (is_taken)
            row.earlier.push_back(std::move(step));
        else if (!step.id.empty()) // the author has put it back: it is a proposal like any other again
            names.take_back(step);
    }
    return row;
}

}
