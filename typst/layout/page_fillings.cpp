#include "typst/layout/page_fillings.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>

namespace folvane::typst {

namespace {

constexpr int most_gained = 3; // lines by which the paragraphs of one page grow or shrink together
constexpr double most_room = 4, most_room_at_break = 7; // in lines: no page ends by choice with so much room left
constexpr double worst_variant_charge = 12; // on top of the 1 that each costs
constexpr double mark_at_foot = 0.8; // in lines: so far below its text a page shows that empty lines between scenes follow

class PageFiller {
public:
    PageFiller(PageStart const& start, Galley const& galley, TextArea const& area)
        : start_(start)
        , galley_(galley)
        , area_(area)
        , line_(area.grid->line)
        , first_(galley.row(start.spot))
        , origin_(first_.top + galley.beyond(start.spot) - first_.lead - start.head)
        , carried_(area)
    {
        carried_.take(start.left_over, area.size.height);
    }

    std::vector<Filling> find()
    {
        if (carried_.full())
            return { { .last = start_.spot, .next = { start_.spot, start_.head, carried_.left_over() }, .has_notes = true, .holds_text = false } };
        if (!offer_fullest())
            return {};
        Ways ways;
        ways[most_gained] = Way {};
        for (auto spot = start_.spot; !galley_.is_end(spot) && ways != Ways {}; spot = { spot.passage + 1 })
            ways = go_through(spot, ways);
        return std::move(fillings_);
    }

private:
    struct Way { // down the page, to the beginning of a passage
        int gained = 0;
        double cost = 0;
        int last_change = -1;
        bool operator==(Way const&) const = default;
    };
    using Ways = std::array<std::optional<Way>, 2 * most_gained + 1>; // the cheapest for each number of lines gained
    struct Step {
        Change change;
        int previous;
    };

    // The page as it is without any choice, however much room that leaves.
    bool offer_fullest()
    {
        std::optional<Spot> last;
        auto way = Way {}, way_to_last = way;
        auto spot = start_.spot;
        while (!galley_.is_end(spot) && room_below(spot, way) >= 0) {
            if (may_end_page(spot))
                last = spot, way_to_last = way;
            way.gained += galley_.ends_passage(spot) ? spot.more_lines : 0;
            spot = galley_.next(spot);
        }
        auto const must_be_cut = !galley_.is_end(spot) && galley_.row(spot).bottom - galley_.row(spot).top > area_.size.height + page_slack;
        if (!last || must_be_cut)
            return false;
        offer(*last, way_to_last);
        return true;
    }

    Ways go_through(Spot spot, Ways const& ways)
    {
        Ways further;
        auto const* variants = spot.line == 0 ? galley_.passages()[spot.passage].variants : nullptr;
        for (auto const& way : ways) {
            if (!way)
                continue;
            go_down(spot, *way, further);
            for (auto const more_lines : { -1, 1 }) {
                if (!variants || !variants->with(more_lines))
                    continue;
                auto const changed = Spot { spot.passage, 0, more_lines };
                steps_.push_back({ { changed }, way->last_change });
                auto const cost = way->cost + 1 + worst_variant_charge * variants->with(more_lines)->surcharge;
                go_down(changed, { way->gained, cost, last_step() }, further);
            }
            if (auto const charge = galley_.row(spot).white_charge; charge > 0 && spot != start_.spot) {
                steps_.push_back({ { spot, true }, way->last_change });
                go_down(spot, { way->gained + 1, way->cost + charge, last_step() }, further);
            }
        }
        return further;
    }

    int last_step() const { return static_cast<int>(steps_.size()) - 1; }

    // Through one setting of a passage, offering the ends that lie near the foot.
    void go_down(Spot spot, Way way, Ways& further)
    {
        auto const last = Spot { spot.passage, galley_.lines(spot) - 1, spot.more_lines };
        if (room_below(last, way) >= most_room_at_break * line_)
            spot = last;
        for (; spot.line <= last.line; ++spot.line) {
            auto const room = room_below(spot, way);
            if (room < 0)
                return;
            if (room < most_room_before(galley_.next(spot)) && may_end_page(spot))
                offer(spot, way);
        }
        way.gained += spot.more_lines;
        if (std::abs(way.gained) > most_gained)
            return;
        if (auto& known = further[way.gained + most_gained]; !known || way.cost < known->cost)
            known = way;
    }

    double most_room_before(Spot next) const
    {
        if (galley_.is_end(next))
            return area_.size.height;
        auto const& row = galley_.row(next);
        return line_ * (row.is_figure || row.begins_anew ? most_room_at_break : most_room);
    }

    bool may_end_page(Spot last) const
    {
        auto const next = galley_.next(last);
        return galley_.is_end(next) || galley_.may_begin_page(next);
    }

    // What to add to a height in the galley to have it on the page, should that end with this line.
    double shift(Spot last, Way const& way) const
    {
        auto const next = galley_.next(last);
        return galley_.beyond(last) + way.gained * line_ - origin_ - (galley_.is_end(next) ? 0 : galley_.row(next).lead);
    }

    double notes_above(Galley::Row const& row) const // the height of those that earlier lines have called
    {
        return row.notes_before - first_.notes_before + (carried_.empty() ? 0 : carried_.height() - carried_.around_notes());
    }

    double room_for_notes(Spot last, Way const& way) const // that the line itself calls
    {
        auto const& row = galley_.row(last);
        return area_.size.height - (row.bottom + row.padding + shift(last, way)) - notes_above(row);
    }

    double room_below(Spot last, Way const& way) const
    {
        auto const& row = galley_.row(last);
        auto const has_notes = notes_above(row) + row.notes > 0;
        return room_for_notes(last, way) - (has_notes ? carried_.around_notes() : 0) - row.least_notes + page_slack;
    }

    void offer(Spot last, Way const& way)
    {
        auto const& row = galley_.row(last);
        auto const next = galley_.next(last);
        auto filling = Filling {
            .last = last,
            .next = { next, galley_.is_end(next) ? 0 : galley_.row(next).head },
            .changes = way.cost,
            .lines = row.lines_before - first_.lines_before + way.gained + std::max(1.0, std::floor((row.bottom - row.top) / line_))
                + (galley_.beyond(last) - galley_.beyond(start_.spot)) / line_,
            .has_notes = notes_above(row) + row.notes > 0,
            .ends_at_figure = galley_.row(galley_.is_end(next) ? last : next).is_figure,
        };
        if (filling.has_notes) {
            filling.empty_lines = std::floor(std::max(0.0, room_below(last, way) + row.least_notes - row.notes) / line_);
            filling.lines += std::floor((notes_above(row) + row.notes) / line_);
            Foot foot(area_);
            foot.take_new(row.called, room_for_notes(last, way));
            filling.next.left_over = foot.left_over();
            filling.late_notes = static_cast<int>(std::ranges::count(filling.next.left_over, std::size_t { 0 }, &NotePart::begin));
        } else {
            filling.empty_lines = (area_.full_height() - row.reading_bottom - shift(last, way)) / line_;
            if (!galley_.is_end(next) && next.line == 0 && galley_.row(next).after_white)
                filling.empty_lines -= mark_at_foot;
        }
        for (auto step = way.last_change; step >= 0; step = steps_[step].previous) {
            filling.changed.push_back(steps_[step].change);
            filling.lines -= steps_[step].change.more_white;
        }
        fillings_.push_back(std::move(filling));
    }

    PageStart const& start_;
    Galley const& galley_;
    TextArea const& area_;
    double line_;
    Galley::Row const& first_;
    double origin_; // the height in the galley at which the page begins
    Foot carried_; // holds what the page before has left of its notes
    std::vector<Step> steps_ = {};
    std::vector<Filling> fillings_ = {};
};

}

std::vector<Filling> fillings_from(PageStart const& start, Galley const& galley, TextArea const& area)
{
    return PageFiller(start, galley, area).find();
}

}
