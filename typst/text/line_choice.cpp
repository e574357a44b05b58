#include "typst/text/line_choice.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace folvane::typst {

namespace {

constexpr double unlimited = std::numeric_limits<double>::infinity();

// What a line costs is the square of its faults, so one ugly line weighs more than several that are a little uneven.
// The charges were tried with a whole novel, by these counts: lines that end in a hyphen, loose ones, neighbours that
// look unlike. Raising one charge raises what the others are there to avoid.
constexpr double loose_charge = 100, tight_charge = 250; // for spaces as wide or narrow as they should ever be
constexpr double step_charge = 30; // for one line as it should be beside one that is as loose as it may be
constexpr double hyphen_charge = 180;
constexpr double third_hyphen_charge = 10'000; // in a row, whatever hyphens cost
constexpr double stack_charge = 100; // for two lines that begin or end with the same letters
constexpr double runt_charge = 300; // for one word alone on the last line, and once more …
constexpr double runt_width = 1.0 / 15; // … for one shorter than this part of the line
constexpr double fragment_charge = 900; // for the end of a divided word alone there
constexpr double too_full = 1e7;
constexpr double hopeless = 1e6; // so much dearer than another way to the same place that nothing later makes up for it

// In ragged text, the part of a line that must stay empty before a word is divided.
constexpr double ragged_hyphen_room = 0.12;

class BestLines {
public:
    BestLines(Paragraph const& paragraph, double width, std::vector<BreakPlace> const& places, std::vector<MeasuredPlace> const& measured)
        : paragraph_(paragraph)
        , width_(width)
        , places_(places)
        , measured_(measured)
    {
    }

    std::vector<std::size_t> choose()
    {
        starts_.reserve(places_.size() + 1);
        nodes_.reserve(3 * places_.size() + 1);
        std::vector<std::size_t> ends;
        for (std::size_t begin = 0; begin < places_.size();) {
            auto const last = std::find_if(places_.begin() + begin, places_.end(), [](BreakPlace const& place) { return is_forced(place.kind); });
            auto const end = static_cast<std::size_t>(last - places_.begin());
            choose_between(begin, end, ends);
            begin = end + 1;
        }
        return ends;
    }

private:
    static constexpr std::size_t hyphen_states = 3; // hyphens in a row up to here; more than two count as two
    static constexpr std::size_t width_states = 4;

    struct Node { // the best way to a line's end, for each number of hyphens in a row and each look of the last line
        std::ptrdiff_t previous;
        std::size_t start; // where its line began
        std::size_t hyphens;
        double stretch; // of that line
        double cost;
    };

    struct Start { // of a line, behind a place that ended another one
        std::size_t place;
        double room; // for a line that would end where the paragraph begins
        Extent extent; // up to here
        std::size_t first_node, last_node; // the last is one too far
        double cost; // of the best way here
    };

    // Between two forced ends: the places `first` to `last`, which is forced.
    void choose_between(std::size_t first, std::size_t last, std::vector<std::size_t>& ends)
    {
        nodes_.clear();
        starts_.clear();
        active_ = 0;
        nodes_.push_back({ -1, 0, 0, 0, 0 });
        add_start(first == 0 ? nullptr : &places_[first - 1], first - 1, 0);
        for (auto end = first; end <= last; ++end) {
            auto const first_node = nodes_.size();
            reach(end, end == last);
            add_start(&places_[end], end, first_node);
        }

        // The cheapest way to the last place, followed back to the first.
        auto const to_last = nodes_.begin() + static_cast<std::ptrdiff_t>(starts_.back().first_node);
        auto node = std::ranges::min_element(to_last, nodes_.end(), {}, &Node::cost) - nodes_.begin();
        auto const from = static_cast<std::ptrdiff_t>(ends.size());
        ends.push_back(last);
        for (; nodes_[nodes_[node].previous].previous >= 0; node = nodes_[node].previous)
            ends.push_back(starts_[nodes_[node].start].place);
        std::reverse(ends.begin() + from, ends.end());
    }

    // Finds the best ways to a place, over all lines that may end there.
    void reach(std::size_t end, bool is_last)
    {
        std::array<Node, hyphen_states * width_states> best;
        best.fill({ -1, 0, 0, 0, unlimited });
        auto cheapest = unlimited, lowest = unlimited;
        for (auto start = active_; start < starts_.size(); ++start)
            lowest = std::min(lowest, starts_[start].cost);
        for (auto start = active_; start < starts_.size(); ++start) {
            auto const stretch = stretch_of(starts_[start], end);
            auto const may_stand_out = start + 1 == starts_.size(); // when nothing shorter is left
            if (stretch < -1 && !may_stand_out) {
                active_ += start == active_;
                continue;
            }
            auto const faults = faults_of(starts_[start], end, stretch, is_last);
            if (lowest + faults * faults > cheapest + hopeless)
                break; // from here on lines only get looser
            for (auto node = starts_[start].first_node; node < starts_[start].last_node; ++node) {
                auto const all_faults = faults + faults_beside(nodes_[node], starts_[start], end, stretch, is_last);
                auto const cost = nodes_[node].cost + all_faults * all_faults;
                auto const hyphens = has_hyphen(places_[end].kind) ? std::min(nodes_[node].hyphens + 1, hyphen_states - 1) : 0;
                auto& known = best[hyphens * width_states + width_state(stretch)];
                if (cost < known.cost)
                    known = { static_cast<std::ptrdiff_t>(node), start, hyphens, stretch, cost };
                cheapest = std::min(cheapest, cost);
            }
        }
        for (auto const& node : best)
            if (node.cost < unlimited)
                nodes_.push_back(node);
    }

    static std::size_t width_state(double stretch) { return (stretch >= -0.4) + (stretch >= 0.3) + (stretch >= 0.9); }

    void add_start(BreakPlace const* before, std::size_t place, std::size_t first_node)
    {
        auto const measured = before ? measured_[place] : MeasuredPlace {};
        auto const room = width_ - line_indent(paragraph_, before) + measured.hangs_at_begin + measured.at_begin.width;
        auto cost = unlimited;
        for (auto node = first_node; node < nodes_.size(); ++node)
            cost = std::min(cost, nodes_[node].cost);
        starts_.push_back({ place, room, measured.at_begin, first_node, nodes_.size(), cost });
    }

    // How far a line goes to what its spaces and letters may grow (1) or shrink (-1).
    double stretch_of(Start const& start, std::size_t end) const
    {
        auto const& place = measured_[end];
        auto const room = start.room + place.hangs_at_end - place.hyphen - place.at_end.width;
        auto const spaces = place.at_end.spaces - start.extent.spaces;
        auto const letters = letter_stretch * (place.at_end.letters - start.extent.letters) + 1e-9;
        if (room < 0)
            return room / (space_shrink * spaces + letters);
        if (places_[end].kind == LineEnd::Forced || place.at_end.shares > start.extent.shares)
            return 0;
        return room / (space_stretch * spaces + letters);
    }

    // What is wrong with a line by itself.
    double faults_of(Start const& start, std::size_t end, double stretch, bool is_last) const
    {
        if (stretch < -1)
            return too_full;
        auto faults = 1 + (stretch < 0 ? tight_charge : loose_charge) * std::abs(stretch * stretch * stretch);
        if (!has_hyphen(places_[end].kind))
            faults += places_[end].strain;
        if (!is_last || &start == &starts_.front())
            return faults;
        auto const extent = measured_[end].at_end - start.extent;
        if (extent.spaces > 0)
            return faults;
        auto const is_short = extent.width < runt_width * width_;
        auto const is_fragment = places_[start.place].kind == LineEnd::Hyphen;
        return faults + paragraph_.runt_cost * ((is_short ? 2 : 1) * runt_charge + (is_fragment ? fragment_charge : 0));
    }

    // What is wrong with it below the line before.
    double faults_beside(Node const& before, Start const& start, std::size_t end, double stretch, bool is_last) const
    {
        auto const& place = places_[end];
        double faults = 0;
        if (has_hyphen(place.kind))
            faults += before.hyphens < 2 ? hyphen_charge * paragraph_.hyphenation_cost * place.strain * static_cast<double>(1 + before.hyphens) : third_hyphen_charge;
        if (before.previous < 0)
            return faults;
        auto const& above = places_[start.place];
        if (before.start > 0 && places_[starts_[before.start].place].signs_behind == above.signs_behind)
            faults += stack_charge;
        if (is_last)
            return faults;
        if (place.signs_before == above.signs_before)
            faults += stack_charge;
        auto const step = stretch - before.stretch;
        return faults + step_charge * step * step;
    }

    Paragraph const& paragraph_;
    double width_;
    std::vector<BreakPlace> const& places_;
    std::vector<MeasuredPlace> const& measured_;
    std::vector<Node> nodes_;
    std::vector<Start> starts_;
    std::size_t active_ = 0; // lines from earlier starts are too full
};

// Each line as full as possible. A word is divided only where it would leave the line too short.
std::vector<std::size_t> full_lines(Paragraph const& paragraph, double width, std::vector<BreakPlace> const& places, std::vector<MeasuredPlace> const& measured)
{
    std::vector<std::size_t> ends;
    BreakPlace const* previous = nullptr;
    for (std::size_t begin = 0; begin < places.size(); begin = ends.back() + 1) {
        auto const room = width - line_indent(paragraph, previous) + 1e-6;
        auto const start = previous ? measured[begin - 1].at_begin.width : 0;
        auto end = begin; // what can't be cut stands out
        auto best_room = unlimited;
        for (auto place = begin; place < places.size(); ++place) {
            auto const left = room - (measured[place].at_end.width - start + measured[place].hyphen);
            if (left < 0)
                break;
            auto const divided = places[place].kind == LineEnd::Hyphen;
            if (!divided || best_room > ragged_hyphen_room * paragraph.hyphenation_cost * width) {
                end = place;
                best_room = divided ? best_room : left;
            }
            if (is_forced(places[place].kind))
                break;
        }
        ends.push_back(end);
        previous = &places[end];
    }
    return ends;
}

}

std::vector<std::size_t> choose_lines(Paragraph const& paragraph, double width, std::vector<BreakPlace> const& places, std::vector<MeasuredPlace> const& measured)
{
    if (!paragraph.justify || std::isinf(width))
        return full_lines(paragraph, width, places, measured);
    return BestLines(paragraph, width, places, measured).choose();
}

double line_indent(Paragraph const& paragraph, BreakPlace const* previous)
{
    if (!previous)
        return paragraph.first_line_indent;
    return is_forced(previous->kind) ? 0 : paragraph.hanging_indent;
}

}
