#include "typst/layout/page_ends.hpp"

#include <algorithm>
#include <cmath>
#include <optional>
#include <tuple>

namespace folvane::typst {

namespace {

// A paragraph with another number of lines costs from 1, when it is as good as the best setting, to 13.
constexpr double uneven_charge = 1000; // for a page that ends short of the one it faces …
constexpr double uneven_at_figure_charge = 130; // … where the reader sees why, as the next one begins with a picture, a title or verse
constexpr double nearly_full_charge = 600; // for a last page that seems to do so, rather than to end the chapter
constexpr double scanty_charge = 800, scanty_line_charge = 40; // for a last page with too few lines, and for each that it lacks
constexpr double widow_charge = 600, orphan_charge = 500; // where they are allowed at all: only an uneven spread is worse
constexpr double turn_charge = 300; // for a divided word at the foot of a right-hand page
constexpr double hidden_break_charge = 60; // for empty lines between scenes that the foot of the page swallows
constexpr double lost_break_charge = 900; // for such where the page ends so early, or in notes, that nobody guesses them
constexpr double lone_line_charge = 100; // for a single line at the head of a page that ends a scene or a letter, or one at the foot that begins it
constexpr double unseen_paragraph_charge = 30; // for one without an indent, after a page that ends in a full line
constexpr double short_charge = 10, shorter_charge = 100; // for each page that is a line short, and for each line more
constexpr double short_again_charge = 45; // for a short spread right after another one
constexpr double above_notes_charge = 3; // for an empty line between text and notes
constexpr double above_figure_charge = 2; // for one that a figure leaves at the foot of the page before
constexpr double late_note_charge = 200; // for a note that stands overleaf, behind the rest of another
constexpr double bare_title_charge = 1500; // for the title of a chapter alone on its page
constexpr double bare_notes_charge = 400; // for a page without text
constexpr double lower_charge = 150; // for each line by which the text of a chapter begins lower: never for the sake of a figure
// A run knows nothing of its neighbours. Its first page may face the last of another: best if that is not full, and this is.
constexpr double short_opening_charge = 60, full_end_charge = 60;
constexpr double short_single_charge = 140; // at most, for a run of a single page

constexpr double level = 0.25; // in lines
constexpr int most_lines_lower = 3;

// So many of the cheapest ways go on from each page to the next. That keeps the search linear.
constexpr std::size_t most_ways = 40;

class Chooser {
public:
    Chooser(Galley const& galley, TextArea const& area)
        : galley_(galley)
        , area_(area)
    {
    }

    PageEnds choose(PageStart const& start, Beginning beginning, Hand hand)
    {
        for (int lines = 0; lines <= (beginning == Beginning::BelowOpening ? most_lines_lower : 0); ++lines) {
            auto lower = start;
            lower.head += lines * area_.grid->line;
            pages_.push_back({ .filling = { .next = std::move(lower) }, .cost = lines * lower_charge, .lines_lower = lines });
        }
        for (std::size_t first = 0; first < pages_.size(); hand = other(hand)) {
            auto further = turn_page(first, hand);
            first = pages_.size();
            keep_cheapest(std::move(further));
        }
        return follow_back(finished_ ? *finished_ : pages_[stuck_.value_or(0)]);
    }

private:
    struct Ending {
        double short_by;
        bool at_figure; // that is why
    };

    struct Page { // the last one of a way through the run
        std::size_t previous = 0, number = 0; // number 0 is no page: it only says where the run begins
        Filling filling = {};
        double cost = 0; // of the whole way
        std::optional<Ending> facing = {}; // of a left-hand page: the next one has to match it
        long short_steps = 0; // the same, in steps that nobody sees
        bool after_short_spread = false; // the last whole spread was short
        int lines_lower = 0; // where the run begins

        // Ways that are alike in this go on alike.
        auto future() const { return std::tuple(filling.next.spot, short_steps, facing && facing->at_figure, after_short_spread); }
    };

    // Adds a page to all ways from `first` on. Those that go on with the same line stand side by side.
    std::vector<Page> turn_page(std::size_t first, Hand hand)
    {
        std::vector<Page> further;
        std::vector<Filling> fillings;
        for (auto i = first; i < pages_.size(); ++i) {
            if (i == first || pages_[i].filling.next != pages_[i - 1].filling.next)
                fillings = fillings_from(pages_[i].filling.next, galley_, area_);
            if (fillings.empty() && (!stuck_ || is_better_stop(pages_[i], pages_[*stuck_])))
                stuck_ = i;
            for (auto const& filling : fillings) {
                if (galley_.is_end(filling.next.spot))
                    finish(i, filling, hand);
                else
                    go_on(i, filling, hand, further);
            }
        }
        return further;
    }

    // Ways that are stuck some pages later have come through what stopped the others.
    static bool is_better_stop(Page const& page, Page const& known)
    {
        return page.cost < known.cost || page.number > known.number + 1;
    }

    static double short_by(Filling const& filling) { return filling.has_notes ? 0 : filling.empty_lines; } // notes end at the foot

    void go_on(std::size_t previous, Filling const& filling, Hand hand, std::vector<Page>& further) const
    {
        auto const& before = pages_[previous];
        auto const is_short = short_by(filling) > 0.5 && !filling.ends_at_figure;
        auto page = Page { previous, before.number + 1, { .next = { filling.next.spot } } };
        page.cost = before.cost + (filling.holds_text ? charge_of_depth(filling) + charge_of_end(filling, hand) : bare_notes_charge);
        if (hand == Hand::Left) {
            page.facing = { short_by(filling), filling.ends_at_figure };
            page.short_steps = std::lround(page.facing->short_by / level);
            page.cost += is_short && before.after_short_spread ? short_again_charge : 0;
        } else {
            page.after_short_spread = is_short;
            page.cost += before.facing ? charge_of_spread(*before.facing, { short_by(filling), filling.ends_at_figure })
                                       : is_short * short_opening_charge * std::pow(short_by(filling), 3);
        }
        if (finished_ && page.cost >= finished_->cost)
            return;
        auto const rival = std::ranges::find_if(further, [&](Page const& known) {
            return known.future() == page.future() && known.filling.next.left_over == filling.next.left_over;
        });
        if (rival != further.end() && rival->cost <= page.cost)
            return;
        page.filling = filling;
        (rival == further.end() ? further.emplace_back() : *rival) = std::move(page);
    }

    static double charge_of_spread(Ending const& left, Ending const& right)
    {
        if (std::abs(left.short_by - right.short_by) <= level)
            return 0;
        auto const& shorter = left.short_by > right.short_by ? left : right;
        return shorter.at_figure ? uneven_at_figure_charge : uneven_charge;
    }

    void finish(std::size_t previous, Filling const& filling, Hand hand)
    {
        auto const& before = pages_[previous];
        auto cost = before.cost + filling.changes;
        auto const wanted = static_cast<double>(area_.grid->last_lines);
        auto const lacking = !filling.next.left_over.empty() ? wanted : before.number > 0 ? wanted - filling.lines
                                                                                          : 0;
        if (lacking > 0.5)
            cost += scanty_charge + scanty_line_charge * lacking;
        cost += late_note_charge * filling.late_notes;
        if (short_by(filling) < nearly_full && !filling.ends_at_figure)
            cost += charge_of_full_end(before, short_by(filling), hand);
        if (!finished_ || cost < finished_->cost)
            finished_ = Page { previous, before.number + 1, filling, cost };
    }

    static double charge_of_full_end(Page const& before, double short_by, Hand hand)
    {
        auto const facing = hand == Hand::Right && before.facing ? before.facing->short_by : 0;
        if (std::abs(short_by - facing) <= level)
            return hand == Hand::Left ? full_end_charge : 0;
        return before.number > 0 ? nearly_full_charge : std::min(short_opening_charge * std::pow(short_by, 3), short_single_charge);
    }

    // Of two pages that are otherwise as good, the fuller one wins.
    static double charge_of_depth(Filling const& filling)
    {
        auto const empty = filling.empty_lines;
        if (filling.ends_at_figure)
            return filling.changes + above_figure_charge * empty;
        if (filling.has_notes)
            return filling.changes + above_notes_charge * std::min(empty * empty, 9.0) + (empty > 3.5 ? shorter_charge : 0);
        return filling.changes + 0.001 * empty + (empty > 1.5 ? shorter_charge * (empty - 1) : empty > 0.5 ? short_charge
                                                                                                           : 0);
    }

    static double charge_of_hidden_break(Filling const& filling)
    {
        return filling.has_notes || filling.empty_lines > 0.5 ? lost_break_charge : hidden_break_charge;
    }

    double charge_of_end(Filling const& filling, Hand hand) const
    {
        auto const next = filling.next.spot;
        auto const is_last_line = galley_.ends_passage(next);
        auto const behind = galley_.next(next);
        auto const is_text = std::holds_alternative<TextChild>(galley_.passages()[next.passage].child->kind);
        return bare_title_charge * galley_.row(filling.last).in_opening
            + orphan_charge * (next.line == 1)
            + widow_charge * (next.line > 0 && is_last_line)
            + late_note_charge * filling.late_notes
            + (next.line == 0 && galley_.row(next).after_white ? charge_of_hidden_break(filling) : 0)
            + turn_charge * (hand == Hand::Right && galley_.ends_divided(filling.last))
            + unseen_paragraph_charge * (galley_.row(next).begins_unseen && next.line == 0 && galley_.row(filling.last).full)
            + lone_line_charge * (filling.last.line == 0 && galley_.row(filling.last).begins_anew)
            + lone_line_charge * (is_text && is_last_line && !galley_.is_end(behind) && galley_.row(behind).after_break);
    }

    void keep_cheapest(std::vector<Page> further)
    {
        std::ranges::stable_sort(further, {}, &Page::cost);
        further.resize(std::min(further.size(), most_ways));
        std::ranges::stable_sort(further, {}, &Page::future);
        std::ranges::move(further, std::back_inserter(pages_));
    }

    PageEnds follow_back(Page const& last) const
    {
        PageEnds ends;
        auto const* page = &last;
        for (; page->number > 0; page = &pages_[page->previous]) {
            ends.next_pages.push_back(page->filling.next.spot);
            ends.changed.insert(ends.changed.end(), page->filling.changed.begin(), page->filling.changed.end());
        }
        ends.lines_lower = page->lines_lower;
        std::ranges::reverse(ends.next_pages);
        return ends;
    }

    Galley const& galley_;
    TextArea const& area_;
    std::vector<Page> pages_ = {};
    std::optional<Page> finished_ = {}; // the cheapest way to the end
    std::optional<std::size_t> stuck_ = {}; // the best way to a page that can't be weighed
};

}

PageEnds choose_page_ends(PageStart const& start, Beginning beginning, Hand first_page, Galley const& galley, TextArea const& area)
{
    return Chooser(galley, area).choose(start, beginning, first_page);
}

}
