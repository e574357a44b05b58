#include "base/common_run.hpp"
#include "base/hash.hpp"
#include "base/latest_few.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/versions/proposals/answered.hpp"
#include "folvane/versions/proposals/pairing.hpp"
#include "folvane/versions/proposals/sections.hpp"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>
#include <tuple>

namespace folvane::proposals {

namespace {

// ---- Which chapters belong together ----

struct Group { // chapters that share their words, and the new ones that follow them in the copy
    std::vector<std::size_t> sent = {}, copy = {}, added = {};
};

// A chapter whose title or text the author has taken is no new one, whatever became of the text around it since: it is part of the
// chapter that has it.
void follow_what_was_taken(AnsweredRow const& row, Parts const& copy, written_book::ChapterPaths& paths)
{
    std::map<std::uint64_t, std::size_t> taken;
    for (std::size_t at = 0; at < row.parts.size(); ++at)
        if (row.came_by[at] && row.parts[at].kind != Part::Kind::Other)
            taken.emplace(row.parts[at].key, row.parts[at].chapter);
    for (std::size_t chapter = 0; chapter < paths.came_from.size() && !taken.empty(); ++chapter) {
        if (paths.came_from[chapter])
            continue;
        std::size_t letters = 0;
        std::map<std::size_t, std::size_t> known; // of them, by the chapter that has them
        auto const [first, end] = std::ranges::equal_range(copy, chapter, {}, &Part::chapter);
        for (auto part = first; part != end; ++part) {
            letters += part->text.size();
            auto const found = taken.find(part->key);
            if (found == taken.end())
                continue;
            known[found->second] += part->text.size();
            if (part->kind == Part::Kind::Title)
                paths.came_from[chapter] = found->second;
        }
        auto const most = std::ranges::max_element(known, {}, [](auto const& one) { return one.second; });
        if (paths.came_from[chapter] || most == known.end() || most->second * 3 < letters)
            continue;
        paths.came_from[chapter] = most->first;
        if (std::ranges::find(paths.pairs, most->first, &diff::SectionPair::before) == paths.pairs.end()) // rewritten, and then its title, too
            paths.pairs.push_back({ most->first, chapter });
    }
}

// A new break, list, picture or the like comes with a new chapter, and never by itself; an old one never leaves its chapter by itself.
bool has_no_others_or_old_ones(ir::Section const& earlier, ir::Section const& rest, ir::Section const& section)
{
    auto others = section.blocks | std::views::filter([](ir::Block const& block) { return !std::holds_alternative<ir::Para>(block.kind); });
    return others.empty() || std::ranges::any_of(others, [&](ir::Block const& block) {
        auto const is_picture = std::holds_alternative<ir::Image>(block.kind) || std::holds_alternative<ir::Plate>(block.kind);
        auto const is_it = [&](ir::Block const& other) { return is_picture ? other.kind.index() == block.kind.index() : other == block; };
        return std::ranges::count_if(rest.blocks, is_it) < std::ranges::count_if(earlier.blocks, is_it);
    });
}

// A title and new text were put into the midst of a chapter: what stood behind that place belongs to the new one.
void follow_what_stands_behind(Parts const& answered, Parts const& copy, ir::Book const& sent, ir::Book const& now, written_book::ChapterPaths& paths)
{
    std::map<std::uint64_t, std::vector<std::size_t>> homes;
    for (auto const& part : answered)
        homes[part.key].push_back(part.chapter);
    auto const has_part_of = [&](std::size_t chapter, std::size_t earlier) {
        return std::ranges::any_of(std::ranges::equal_range(copy, chapter, {}, &Part::chapter), [&](Part const& part) {
            auto const home = homes.find(part.key);
            return tells_its_place(part) && home != homes.end() && home->second == std::vector { earlier };
        });
    };
    auto const has_what_followed = [&](std::size_t chapter, std::size_t rest, std::size_t earlier) {
        auto const before = std::ranges::equal_range(copy, rest, {}, &Part::chapter);
        return !before.empty() && std::ranges::any_of(std::ranges::equal_range(copy, chapter, {}, &Part::chapter), [&](Part const& part) {
            auto const is_it = [&](Part const& one, Part const& next) { return next.chapter == earlier && one.key == before.back().key && next.key == part.key; };
            auto const stays = [&](Part const& other) { return other.key == part.key && paths.came_from[other.chapter] == earlier; };
            return std::ranges::adjacent_find(answered, is_it) != answered.end()
                && std::ranges::count_if(copy, stays) < std::ranges::count(homes[part.key], earlier);
        });
    };
    auto const home_behind = [&](std::size_t chapter) {
        auto const next = std::find_if(paths.came_from.begin() + std::ptrdiff_t(chapter), paths.came_from.end(), [](auto const& from) { return from.has_value(); });
        return next == paths.came_from.end() ? std::nullopt : *next;
    };
    for (auto const is_within : { false, true }) {
        std::optional<std::size_t> rest; // the last chapter before it that is an earlier one, or part of one
        for (std::size_t chapter = 0; chapter < paths.came_from.size(); ++chapter) {
            auto& from = paths.came_from[chapter];
            auto const earlier = rest ? paths.came_from[*rest] : std::nullopt;
            if (earlier && !from && (is_within ? home_behind(chapter) == earlier && has_what_followed(chapter, *rest, *earlier) : has_part_of(chapter, *earlier))
                && has_no_others_or_old_ones(sent.sections[*earlier], now.sections[*rest], now.sections[chapter]))
                from = earlier;
            rest = from ? chapter : rest;
        }
    }
}

std::vector<Group> groups_of(written_book::ChapterPaths const& paths)
{
    // A chapter that was joined to another is in the group of that one.
    std::vector<std::size_t> leaders(paths.went_to.size());
    for (std::size_t chapter = 0; chapter < leaders.size(); ++chapter) {
        auto const& copy = paths.went_to[chapter];
        leaders[chapter] = copy ? paths.came_from[*copy].value_or(chapter) : chapter;
    }
    std::map<std::size_t, Group> groups;
    for (std::size_t chapter = 0; chapter < leaders.size(); ++chapter)
        groups[leaders[leaders[chapter]]].sent.push_back(chapter);
    // Paragraphs can be moved into a new chapter: it belongs to the one that it follows, or stands before, wherever they come from.
    auto const first = std::ranges::min_element(paths.pairs, {}, &diff::SectionPair::after);
    auto last = first == paths.pairs.end() ? groups.begin()->first : leaders[leaders[first->before]];
    for (std::size_t chapter = 0; chapter < paths.came_from.size(); ++chapter) {
        auto const& from = paths.came_from[chapter];
        if (paths.is_paired_after(chapter))
            last = leaders[leaders[*from]];
        (from ? groups[last].copy : groups[last].added).push_back(chapter);
    }
    std::vector<Group> in_order;
    for (auto& [leader, group] : groups)
        in_order.push_back(std::move(group));
    return in_order;
}

Places places_of(Parts const& parts, std::vector<std::size_t> const& chapters)
{
    Places places;
    for (auto const chapter : chapters) {
        auto const [first, end] = std::ranges::equal_range(parts, chapter, {}, &Part::chapter);
        for (auto part = first; part != end; ++part)
            places.push_back(static_cast<std::size_t>(part - parts.begin()));
    }
    return places;
}

// The titles of two chapters that are one belong together, whatever they say. One that only the copy has begins no chapter.
void pair_titles(written_book::ChapterPaths const& paths, Side& sent, Side& copy)
{
    auto const title_of = [](Parts const& parts, std::size_t chapter) {
        auto const first = std::ranges::find(parts, chapter, &Part::chapter);
        return first != parts.end() && first->kind == Part::Kind::Title ? std::optional(first - parts.begin()) : std::nullopt;
    };
    for (auto const& [before, after] : paths.pairs) {
        auto const own = title_of(sent.parts, before), theirs = title_of(copy.parts, after);
        if (own && theirs)
            sent.keys[std::size_t(*own)] = copy.keys[std::size_t(*theirs)] = fnv1a_64("chapter " + std::to_string(before));
        else if (theirs)
            copy.parts[std::size_t(*theirs)].kind = Part::Kind::Other;
    }
}

// A chapter that the author has taken stands in the midst of another one, and stays there when the editor puts it elsewhere.
void keep_in_order(Side const& answered, Side const& copy, Group& group)
{
    std::vector<std::pair<std::size_t, std::size_t>> known; // where its title stands among the answered parts, and in the copy
    std::vector<std::size_t*> places;
    for (auto& chapter : group.copy) {
        auto const title = std::ranges::find(copy.parts, chapter, &Part::chapter);
        if (title == copy.parts.end() || title->kind != Part::Kind::Title)
            continue;
        auto const own = std::ranges::find(answered.keys, copy.keys[std::size_t(title - copy.parts.begin())]);
        if (own == answered.keys.end() || std::ranges::find(group.sent, answered.parts[std::size_t(own - answered.keys.begin())].chapter) == group.sent.end())
            continue;
        known.emplace_back(own - answered.keys.begin(), chapter);
        places.push_back(&chapter);
    }
    std::ranges::sort(known);
    for (std::size_t at = 0; at < known.size(); ++at)
        *places[at] = known[at].second;
}

// ---- The steps of one group ----

struct PlacedStep {
    Step step;
    std::size_t first = 0, end = 0; // the answered parts that it is about
};

class GroupSteps {
public:
    GroupSteps(Side const& answered, Side const& copy, std::vector<PlacedStep>& steps)
        : answered_(answered)
        , copy_(copy)
        , steps_(steps)
    {
    }

    Result<void> add(Group const& group, Places const& was, Places const& now)
    {
        chapter_ = group.sent.front();
        place_ = was.empty() ? 0 : was.front();
        if (group.copy.empty()) { // a chapter that is cut whole is settled when the pass lands
            for (auto const place : was)
                add_same(place, answered_.parts[place]);
            add_new_chapters(group);
            return {};
        }
        // Of several "No." the one between the same neighbours is the same, also where these were reworded. And a scene break or
        // a quotation stays where the author has it, so a paragraph that passed one has moved.
        // A subheading that became running text is still that one, and the author makes it so. Where a long paragraph and a "No."
        // change places, the long one has moved: only that can be told as a move.
        auto const is_restyled = [&](std::size_t one, std::size_t other) {
            return answered_.headings[was[one]] == copy_.keys[now[other]] || copy_.headings[now[other]] == answered_.keys[was[one]];
        };
        auto const is_same = [&](std::size_t one, std::size_t other) { return answered_.keys[was[one]] == copy_.keys[now[other]] || is_restyled(one, other); };
        auto const is_reworded = rewordings_of(was, now);
        auto const missing = missing_forms(was, now);
        auto const weight = [&](std::size_t one, std::size_t other) {
            auto const kind = answered_.parts[was[one]].kind;
            if (!is_same(one, other))
                return is_reworded[one * now.size() + other] ? 20U : 0U;
            if (is_restyled(one, other))
                return 80U;
            if (kind == Part::Kind::Other && answered_.forms[was[one]] != copy_.forms[now[other]])
                return missing.contains(answered_.forms[was[one]]) ? 50U : 0U; // a list that was moved is no other one
            if (kind != Part::Kind::Paragraph)
                return 120U;
            return tells_its_place(answered_.parts[was[one]]) ? 80U : 81U;
        };
        auto common = common_run(was.size(), now.size(), weight, 80, 100'000'000);
        if (!common)
            return fail("a chapter has too many paragraphs to be compared with your editor's");
        std::erase_if(*common, [&](CommonItem const& item) { return !is_same(item.before, item.now); });
        common->push_back({ was.size(), now.size() });
        CommonItem next { 0, 0 };
        for (auto const& [one, other] : *common) {
            add_difference(std::span(was).subspan(next.before, one - next.before), std::span(now).subspan(next.now, other - next.now));
            if (one < was.size())
                add_same(was[one], copy_.parts[now[other]]);
            next = { one + 1, other + 1 };
        }
        add_new_chapters(group);
        return {};
    }

private:
    void add_new_chapters(Group const& group)
    {
        for (auto const chapter : group.added) {
            if (auto const title = std::ranges::find(copy_.parts, chapter, &Part::chapter); title != copy_.parts.end())
                add_step({ .kind = Step::Kind::NewChapter, .now = { *title } }, place_);
        }
    }

    // Of paragraphs that have no equal on the other side: a table, row by row.
    std::vector<bool> rewordings_of(Places const& was, Places const& now) const
    {
        auto const without_equal = [](Side const& side, Places const& own, Side const& other_side, Places const& others) {
            std::set<std::uint64_t> keys;
            for (auto const place : others)
                keys.insert(other_side.keys[place]);
            Places lone;
            for (std::size_t at = 0; at < own.size(); ++at) {
                if (side.parts[own[at]].kind == Part::Kind::Paragraph && !keys.contains(side.keys[own[at]]))
                    lone.push_back(at);
            }
            return lone;
        };
        auto const gone = without_equal(answered_, was, copy_, now), come = without_equal(copy_, now, answered_, was);
        Parts lost, gained;
        std::ranges::transform(gone, std::back_inserter(lost), [&](std::size_t at) { return answered_.parts[was[at]]; });
        std::ranges::transform(come, std::back_inserter(gained), [&](std::size_t at) { return copy_.parts[now[at]]; });
        std::vector<bool> is_reworded(was.size() * now.size());
        for (auto const& [one, other] : all_reworded(lost, gained))
            is_reworded[gone[one] * now.size() + come[other]] = true;
        return is_reworded;
    }

    // Of lists and the like that the copy has less often.
    std::set<std::uint64_t> missing_forms(Places const& was, Places const& now) const
    {
        std::map<std::uint64_t, int> counts;
        for (auto const place : was)
            ++counts[answered_.forms[place]];
        for (auto const place : now)
            --counts[copy_.forms[place]];
        std::set<std::uint64_t> missing;
        for (auto const& [form, count] : counts)
            if (count > 0)
                missing.insert(form);
        return missing;
    }

    void add_same(std::size_t place, std::optional<Part> const& in_copy)
    {
        auto const& part = answered_.parts[place];
        chapter_ = part.chapter;
        follows_ = part.kind == Part::Kind::Title ? "" : follows_;
        place_ = place + 1;
        add_step({ .was = { part }, .now = in_copy ? Parts { *in_copy } : Parts {} }, place);
        follows_ = part.kind == Part::Kind::Paragraph ? part.text : follows_;
    }

    // It is about the answered parts from `first` on.
    void add_step(Step step, std::size_t first)
    {
        step.chapter = chapter_;
        step.follows = follows_;
        steps_.push_back({ .step = std::move(step), .first = first, .end = place_ });
    }

    void add_difference(std::span<std::size_t const> removed, std::span<std::size_t const> added)
    {
        Parts was, now;
        std::vector<Parts> others(1); // that the editor added, before each of those words and behind the last
        for (auto const place : removed)
            was.push_back(answered_.parts[place]);
        for (auto const place : added) {
            auto const& part = copy_.parts[place];
            if (part.kind == Part::Kind::Other) {
                others.back().push_back(part);
                continue;
            }
            now.push_back(part);
            others.emplace_back();
        }
        auto const add_others = [&](std::size_t before, std::size_t before_last = 0) {
            for (auto& other : std::exchange(others[before], {}))
                add_step({ .kind = Step::Kind::Added, .now = { std::move(other) }, .before_last = before_last }, place_);
        };
        for (auto const& pairing : pair_by_words(was, now)) {
            auto const changed = removed.subspan(pairing.was, pairing.was_end - pairing.was);
            auto const is_from_copy = changed.size() == 1 && was[pairing.was].kind == Part::Kind::Title && !was[pairing.was].sent; // an earlier one
            if (changed.size() == 1 && pairing.now == pairing.now_end && was[pairing.was].kind != Part::Kind::Paragraph && !is_from_copy) {
                add_same(changed.front(), std::nullopt); // none of them leaves, and two chapters are joined in the contents
                continue;
            }
            if (pairing.now < pairing.now_end)
                add_others(pairing.now);
            chapter_ = changed.empty() ? chapter_ : was[pairing.was].chapter;
            auto const first = changed.empty() ? place_ : changed.front();
            place_ = changed.empty() ? place_ : changed.back() + 1;
            add_step({ .kind = Step::Kind::Change, .was = pairing.was_in(was), .now = pairing.now_in(now) }, first);
            for (auto within = pairing.now + 1; within < pairing.now_end; ++within)
                add_others(within, pairing.now_end - within);
        }
        add_others(now.size());
    }

    Side const &answered_, &copy_;
    std::vector<PlacedStep>& steps_;
    std::size_t chapter_ = 0, place_ = 0; // where the last step ended
    std::string follows_;
};

void note_moved_sections(std::vector<MovedSection> const& moved, Parts const& copy, written_book::ChapterPaths const& paths, std::vector<PlacedStep>& steps)
{
    for (auto const& [heading, behind] : moved) {
        auto const is_it = [&](PlacedStep const& one) {
            return one.step.kind == Step::Kind::Same && !one.step.now.empty() && one.step.now[0].block == copy[heading].block;
        };
        auto const found = std::ranges::find_if(steps, is_it);
        if (found == steps.end())
            continue;
        auto const is_paragraph = behind && copy[*behind].kind == Part::Kind::Paragraph;
        found->step.goes_to = { paths.came_from[copy[heading].chapter].value_or(found->step.chapter), is_paragraph ? copy[*behind].text : "" };
    }
}

// ---- What was taken earlier ----

// Earlier steps stand among the new ones as long as the copy still says what they left.
class EarlierSteps {
public:
    EarlierSteps(AnsweredRow const& row, std::vector<PlacedStep> const& steps)
        : row_(row)
        , steps_(steps)
        , is_shown_(row.earlier.size(), true)
        , is_added_(row.earlier.size())
        , places_(row.earlier.size())
    {
        for (std::size_t at = 0; at < steps.size(); ++at)
            look_at(at);
        for (std::size_t at = 0; at < row.earlier.size(); ++at)
            hide_half_moves(at);
    }

    Steps among_the_others()
    {
        Steps all;
        for (auto const& [step, first, end] : steps_) {
            add_cuts(first, step, all);
            auto const earlier = step.kind == Step::Kind::Same ? row_.came_by[first] : std::nullopt;
            if (earlier && is_shown_[*earlier]) {
                add(*earlier, step.follows, all);
                std::ranges::copy(step.now, std::back_inserter(all[places_[*earlier]].latest));
            } else {
                all.push_back(step);
                if (step.kind == Step::Kind::Added && step.before_last == 0)
                    all.back().before_last = still_to_come(first);
            }
            add_cuts(end, step, all);
        }
        return all;
    }

private:
    // Of the parts that one earlier step put there, those from a place within them on.
    std::size_t still_to_come(std::size_t place) const
    {
        auto const earlier = place == 0 ? std::nullopt : row_.came_by[place - 1];
        auto end = place;
        while (earlier && is_shown_[*earlier] && end < row_.parts.size() && row_.came_by[end] == earlier)
            ++end;
        return end - place;
    }

    void look_at(std::size_t at)
    {
        auto const& [step, first, end] = steps_[at];
        for (auto place = first; place < end; ++place) {
            auto const& earlier = row_.came_by[place];
            if (earlier && step.kind != Step::Kind::Same)
                is_shown_[*earlier] = false;
        }
        if (step.kind != Step::Kind::Change || first != end)
            return;
        // It was added within what an earlier step had put, or it brings back what one had cut.
        if (first > 0 && first < row_.parts.size() && row_.came_by[first] && row_.came_by[first] == row_.came_by[first - 1])
            is_shown_[*row_.came_by[first]] = false;
        for (auto const& cut : row_.cuts) {
            auto const& was = row_.earlier[cut.step].was;
            auto const comes_back = [&](Part const& part) { return std::ranges::find(was, part.key, &Part::key) != was.end(); };
            if (cut.place == first && std::ranges::any_of(step.now, comes_back))
                is_shown_[cut.step] = false;
        }
    }

    void hide_half_moves(std::size_t at)
    {
        for (std::size_t other = 0; other < row_.earlier.size(); ++other) {
            if (row_.earlier[at].id == row_.earlier[other].id && !is_shown_[other])
                is_shown_[at] = false;
        }
    }

    void add(std::size_t earlier, std::string const& follows, Steps& all)
    {
        if (is_added_[earlier])
            return;
        is_added_[earlier] = true;
        places_[earlier] = all.size();
        all.push_back(row_.earlier[earlier]);
        all.back().follows = follows;
        all.back().moved_to = all.back().moved_from = all.back().goes_with = std::nullopt;
    }

    void add_cuts(std::size_t place, Step const& beside, Steps& all)
    {
        for (auto const& cut : row_.cuts) {
            if (cut.place == place && is_shown_[cut.step] && row_.earlier[cut.step].chapter == beside.chapter)
                add(cut.step, beside.kind == Step::Kind::Same && beside.was[0].kind == Part::Kind::Paragraph ? beside.was[0].text : beside.follows, all);
        }
    }

    AnsweredRow const& row_;
    std::vector<PlacedStep> const& steps_;
    std::vector<bool> is_shown_, is_added_;
    std::vector<std::size_t> places_; // of those that were added
};

// The halves of earlier moves find each other by their id.
void link_by_id(Steps& steps)
{
    std::map<std::string_view, std::size_t> known, several; // several: with more than one paragraph
    for (std::size_t at = 0; at < steps.size(); ++at)
        if (!steps[at].id.empty() && steps[at].was.size() + steps[at].now.size() > 1)
            several.emplace(steps[at].id, at);
    for (std::size_t at = 0; at < steps.size(); ++at) {
        if (steps[at].id.empty())
            continue;
        if (auto const found = several.find(steps[at].id); found != several.end()) {
            if (found->second != at)
                steps[at].goes_with = found->second;
            continue;
        }
        auto const [found, is_first] = known.emplace(steps[at].id, at);
        if (is_first)
            continue;
        auto const [from, to] = steps[at].now.empty() ? std::pair(at, found->second) : std::pair(found->second, at);
        steps[from].moved_to = to;
        steps[to].moved_from = from;
    }
}

}

Result<Steps> compare(written_book::Shared const& sent, written_book::Shared const& copy, Answers const& answers)
{
    using Question = std::tuple<written_book::Shared, written_book::Shared, Answers>;
    static LatestFew<Question, Steps> known(8); // the margin asks for the same ones again, also for those of the other editors
    Question question { sent, copy, answers };
    if (auto steps = known.find(question))
        return *std::move(steps);

    Names names(*sent, answers.decisions);
    auto const row = answered_row(sent, answers.answered, names);
    Side own(row.parts, sent->typography), theirs(parts_of(copy, sent->typography), sent->typography);
    auto paths = written_book::trace_versions(sent, copy);
    follow_what_was_taken(row, theirs.parts, paths);
    follow_what_stands_behind(row.parts, theirs.parts, sent->book, copy->book, paths);
    pair_titles(paths, own, theirs);

    auto groups = groups_of(paths);
    std::vector<Places> was, now;
    for (auto& group : groups) {
        keep_in_order(own, theirs, group);
        was.push_back(places_of(own.parts, group.sent));
        now.push_back(places_of(theirs.parts, group.copy));
    }
    auto const moved = keep_sections_in_place(own, was, theirs, now);
    std::vector<PlacedStep> placed;
    for (std::size_t at = 0; at < groups.size(); ++at)
        TRY(GroupSteps(own, theirs, placed).add(groups[at], was[at], now[at]));
    note_moved_sections(moved, theirs.parts, paths, placed);
    auto steps = EarlierSteps(row, placed).among_the_others();
    names.give(steps);
    link_by_id(steps);
    known.add(std::move(question), steps);
    return steps;
}

std::vector<Answered> answered_by(Steps steps, std::size_t parts_sent)
{
    std::ranges::stable_sort(steps, {}, &Step::chapter);
    std::vector<Answered> answered;
    std::size_t next = 0;
    ir::Blocks since;
    auto const close = [&](std::size_t end) {
        if (next < end || !since.empty())
            answered.push_back({ next, end - next, since.empty() ? "" : render::markdown::blocks_to_markdown(since) });
        since.clear();
    };
    for (auto const& step : steps) {
        for (auto const& part : step.expected()) {
            if (part.sent) {
                close(*part.sent);
                next = *part.sent + 1;
            } else {
                since.push_back(*part.block);
            }
        }
    }
    close(parts_sent);
    return answered;
}

Result<Answers> carried_over(
    written_book::Shared const& sent, written_book::Shared const& copy, written_book::Shared const& next_copy, Answers const& answers)
{
    auto const steps = TRY(compare(sent, copy, answers));
    auto const words_of_step = [&](Steps const& all, Step const& step) {
        auto const& after = step.moved_to ? all[*step.moved_to].now : step.now;
        auto const nth = step.was.empty() ? 0 : step.was[0].nth;
        return sent->name_of(step.chapter) + "\n\n" + text_of(step.was) + "\n\n" + text_of(after) + "\n\n" + std::to_string(nth);
    };
    struct Left {
        std::string words, follows;
        bool is_found = false;
    };
    std::vector<Left> left;
    for (auto const& step : steps) {
        if (step.taken == false && !step.is_told_by_another())
            left.push_back({ words_of_step(steps, step), step.follows });
    }

    // All that was taken is in the text now, and what was left stays left where the copy still says it.
    Answers carried { answered_by(steps, parts_of(sent, sent->typography).size()) };
    for (auto const& id : ids_of(sent, carried.answered))
        carried.decisions[id] = true;
    auto const now = TRY(compare(sent, next_copy, carried));
    auto all = answers.decisions;
    auto const find_left = [&](auto const& is_in_place) {
        for (auto const& step : now) {
            if (step.kind != Step::Kind::Change || step.taken || step.is_told_by_another())
                continue;
            all.erase(step.id);
            auto const words = words_of_step(now, step);
            auto const is_it = [&](Left const& one) { return !one.is_found && one.words == words && is_in_place(one, step); };
            auto const known = carried.decisions.contains(step.id) ? left.end() : std::ranges::find_if(left, is_it);
            if (known == left.end())
                continue;
            known->is_found = true;
            carried.decisions[step.id] = false;
        }
    };
    find_left([](Left const& one, Step const& step) { return one.follows == step.follows; });
    find_left([](Left const&, Step const&) { return true; });
    carried.decisions.merge(all);
    return carried;
}

}
