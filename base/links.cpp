/*
 * Finds for the items of a new list the equal items of an older one, and uses no old item twice
 * for the links it adds. At each place of the new list, `links` holds a place in the old one or
 * nothing, and links that the caller brings are kept. Runs that occur once in both lists come
 * first, then their neighbours, and last the gaps between linked items. New links are made in
 * try_link alone, which keeps `links_` and `is_taken_` in step.
 */
#include "base/links.hpp"

#include "base/common_run.hpp"

#include <algorithm>
#include <unordered_map>

namespace folvane {

namespace {

class Linker {
public:
    Linker(Keys const& before, Keys const& now, Links& links)
        : before_(before)
        , now_(now)
        , links_(links)
        , is_taken_(before.size())
    {
        // Links brought along must point inside `before`; they are used as indexes unchecked.
        for (auto const& source : links) {
            if (source)
                is_taken_[*source] = true;
        }
    }

    void link_sure_runs(std::size_t length)
    {
        struct Places {
            std::size_t times_before = 0, times_now = 0, before = 0;
        };
        std::unordered_map<std::uint64_t, Places> runs;
        // A list shorter than the run gives no runs at all. `places.before` keeps the last place
        // found, which counts only when it was the sole one.
        for (std::size_t at = 0; at + length <= before_.size(); ++at) {
            auto& places = runs[key_of_run(before_, at, length)];
            ++places.times_before;
            places.before = at;
        }
        for (std::size_t at = 0; at + length <= now_.size(); ++at)
            ++runs[key_of_run(now_, at, length)].times_now;

        Items sure;
        for (std::size_t at = 0; at + length <= now_.size(); ++at) {
            // Only the first item of a run is linked here. For runs of two, "ABC" in "XABC" links
            // A and B, and link_neighbours then adds C.
            if (auto const& places = runs[key_of_run(now_, at, length)];
                places.times_before == 1 && places.times_now == 1 && try_link(places.before, at))
                sure.push_back({ places.before, at });
        }
        // What has moved may stand before a line that only reads like the one that followed it.
        auto const [in_order, moved] = parted_by_order(sure);
        link_neighbours(in_order);
        link_neighbours(moved);
    }

    void link_gaps()
    {
        // The item at `end` is linked, so the next gap can start behind it at the earliest.
        for (std::size_t first = 0, end = 0; first < now_.size(); first = end + 1) {
            for (end = first; end < now_.size() && !links_[end];)
                ++end;
            if (first < end)
                link_gap(first, end);
        }
    }

private:
    using Items = std::vector<CommonItem>;

    // The longest run that kept its order, and all others.
    static std::pair<Items, Items> parted_by_order(Items const& items)
    {
        // The items are sorted by `now`, so a run in order is one whose `before` rises. For 2, 0,
        // 1 the 0 replaces the 2 as the best end of length one, and the 1 goes behind it: 0 and 1
        // kept their order, and 2 has moved.
        std::vector<std::size_t> ends; // for each length, where such a run can end the earliest
        std::vector<std::optional<std::size_t>> previous(items.size());
        for (std::size_t at = 0; at < items.size(); ++at) {
            auto const place = std::ranges::lower_bound(ends, items[at].before, {}, [&](std::size_t end) { return items[end].before; });
            // The new item goes on from the best run that is one shorter.
            if (place != ends.begin())
                previous[at] = place[-1];
            if (place == ends.end())
                ends.push_back(at);
            else
                *place = at;
        }
        std::vector<bool> is_in_order(items.size());
        // Only the last item of the longest run is known; the others are found backwards through
        // `previous`.
        for (auto on_run = ends.empty() ? std::nullopt : std::optional(ends.back()); on_run; on_run = previous[*on_run])
            is_in_order[*on_run] = true;
        std::pair<Items, Items> parted;
        for (std::size_t at = 0; at < items.size(); ++at)
            (is_in_order[at] ? parted.first : parted.second).push_back(items[at]);
        return parted;
    }

    void link_neighbours(Items const& items)
    {
        // All runs grow forwards before any grows backwards, so an item that would fit both goes
        // to the run in front of it. Growth stops at the first pair that differs or is already
        // linked.
        for (auto item : items) {
            while (try_link(++item.before, ++item.now)) { }
        }
        for (auto item : items) {
            // Zero is checked before the step down, as an unsigned place would wrap round.
            while (item.before > 0 && item.now > 0 && try_link(--item.before, --item.now)) { }
        }
    }

    static std::uint64_t key_of_run(Keys const& keys, std::size_t first, std::size_t length)
    {
        std::uint64_t key = 0;
        // The multiplication makes the order count, so that "AB" and "BA" get different keys.
        for (auto at = first; at < first + length; ++at)
            key = key * 0x100000001b3 + keys[at];
        return key;
    }

    // Places behind the end are refused too, which lets link_neighbours step on without a check of
    // its own.
    bool try_link(std::size_t before, std::size_t now)
    {
        if (before >= before_.size() || now >= now_.size() || is_taken_[before] || links_[now] || before_[before] != now_[now])
            return false;
        links_[now] = before;
        return is_taken_[before] = true;
    }

    // With what was free behind the gap's one neighbour, and before its other.
    void link_gap(std::size_t first, std::size_t end)
    {
        std::vector<std::size_t> free;
        // A gap reaches as far as it can, so the items beside it are linked, unless the list ends
        // there.
        for (auto at = first == 0 ? 0 : *links_[first - 1] + 1; at < before_.size() && !is_taken_[at]; ++at)
            free.push_back(at);
        auto const stop = end == now_.size() ? before_.size() : *links_[end];
        // If the left neighbour belongs to 3, the right one to 10, and 6 is taken, the free places
        // are 4, 5 and then 7, 8, 9. When the first stretch already reaches 10, the second would
        // repeat it and is left out.
        if (free.empty() || free.back() + 1 != stop) {
            auto start = stop;
            while (start > 0 && !is_taken_[start - 1])
                --start;
            for (; start < stop; ++start)
                free.push_back(start);
        }
        // Two long stretches without one sure run between them have nothing to do with each other.
        auto const weight = [&](std::size_t one, std::size_t other) { return before_[free[one]] == now_[first + other] ? 1U : 0U; };
        // The places found count within `free` and within the gap, so both are turned back into
        // places in the lists. Without an answer from common_run the gap stays unlinked.
        for (auto const& item : common_run(free.size(), end - first, weight, 1, 2'000'000).value_or(std::vector<CommonItem> {}))
            try_link(free[item.before], first + item.now);
    }

    Keys const &before_, &now_;
    Links& links_;
    std::vector<bool> is_taken_;
};

}

void link_items(Keys const& before, Keys const& now, std::size_t sure_run, Links& links)
{
    // Comes before the Linker, which uses the places of `now` as indexes into `links`. New entries
    // are empty.
    links.resize(now.size());
    Linker linker(before, now, links);
    linker.link_sure_runs(sure_run);
    // Comes last, since the links made before it mark where a gap ends and which old items may
    // fill it.
    linker.link_gaps();
}

}
