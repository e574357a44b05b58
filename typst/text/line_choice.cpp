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
constexpr double loose_charge = 100, tight_charge = 150; // for spaces as wide or narrow as they should ever be
constexpr double step_charge = 30; // for one line as it should be beside one that is as loose as it may be
constexpr double hyphen_charge = 150;
constexpr double third_hyphen_charge = 10'000; // in a row, whatever hyphens cost
constexpr double stack_charge = 100; // for two lines that begin or end with the same letters
constexpr double runt_charge = 300; // for one word alone on the last line, and once more each …
constexpr double runt_width = 1.0 / 15; // … for one shorter than this part of the line, or for the end of a divided word
constexpr double too_full = 1e7;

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
        std::size_t place;
        std::size_t hyphens;
        double stretch; // of the line that ends here
        double cost;
        std::ptrdiff_t previous;
    };

    static std::size_t width_state(double stretch) { return stretch < -0.4 ? 0 : stretch < 0.3 ? 1
            : stretch < 0.9                                                                    ? 2
                                                                                               : 3; }

    // Between two forced ends: the places `first` to `last`, which is forced.
    void choose_between(std::size_t first, std::size_t last, std::vector<std::size_t>& ends)
    {
        nodes_.clear();
        nodes_.push_back({ first - 1, 0, 0, 0, -1 }); // the end of the line before; for the first line there is none
        std::size_t active = 0; // lines from earlier nodes are too full
        for (auto end = first; end <= last; ++end) {
            std::array<Node, hyphen_states * width_states> best;
            best.fill({ end, 0, 0, unlimited, -1 });
            auto const known = nodes_.size();
            for (auto i = active; i < known; ++i) {
                auto const stretch = stretch_of(nodes_[i].place, end);
                if (stretch < -1) {
                    // Only when nothing shorter is left may a line stand out.
                    if (nodes_[i].place + 1 != end) {
                        if (i == active)
                            ++active;
                        continue;
                    }
                }
                auto const hyphens = has_hyphen(places_[end].kind) ? std::min(nodes_[i].hyphens + 1, hyphen_states - 1) : 0;
                auto const cost = nodes_[i].cost + cost_of(nodes_[i], end, stretch, end == last);
                auto& known_best = best[hyphens * width_states + width_state(stretch)];
                if (cost < known_best.cost)
                    known_best = { end, hyphens, stretch, cost, static_cast<std::ptrdiff_t>(i) };
            }
            for (auto const& node : best)
                if (node.cost < unlimited)
                    nodes_.push_back(node);
        }

        auto node = static_cast<std::ptrdiff_t>(nodes_.size()) - 1;
        for (auto i = node; i >= 0 && nodes_[i].place == last; --i)
            if (nodes_[i].cost < nodes_[node].cost)
                node = i;
        auto const from = ends.size();
        for (; nodes_[node].previous >= 0; node = nodes_[node].previous)
            ends.push_back(nodes_[node].place);
        std::reverse(ends.begin() + from, ends.end());
    }

    // How far a line goes to what its spaces and letters may grow (1) or shrink (-1).
    double stretch_of(std::size_t previous, std::size_t end) const
    {
        auto const* const before = previous < places_.size() ? &places_[previous] : nullptr;
        auto const begin = before ? measured_[previous] : MeasuredPlace {};
        auto const& place = measured_[end];
        auto const extent = place.at_end - begin.at_begin;
        auto const room = width_ - line_indent(paragraph_, before) + begin.hangs_at_begin + place.hangs_at_end - place.hyphen - extent.width;
        auto const letters = letter_stretch * extent.letters;
        if (room < 0)
            return room / (space_shrink * extent.spaces + letters + 1e-9);
        return places_[end].kind == LineEnd::Forced || extent.shares > 0 ? 0 : room / (space_stretch * extent.spaces + letters + 1e-9);
    }

    double cost_of(Node const& from, std::size_t end, double stretch, bool is_last) const
    {
        if (stretch < -1)
            return too_full * too_full;
        auto const& place = places_[end];
        auto faults = 1 + (stretch < 0 ? tight_charge : loose_charge) * std::abs(stretch * stretch * stretch);
        if (has_hyphen(place.kind))
            faults += from.hyphens < 2 ? hyphen_charge * paragraph_.hyphenation_cost * place.strain * static_cast<double>(1 + from.hyphens) : third_hyphen_charge;
        else
            faults += place.strain;
        if (from.previous < 0)
            return faults * faults;

        auto const& above = places_[from.place];
        auto const above_that = nodes_[from.previous].place;
        if (nodes_[from.previous].previous >= 0 && places_[above_that].signs_behind == above.signs_behind)
            faults += stack_charge;
        if (is_last) {
            auto const extent = measured_[end].at_end - measured_[from.place].at_begin;
            if (extent.spaces == 0)
                faults += runt_charge * paragraph_.runt_cost * (1 + (extent.width < runt_width * width_) + (above.kind == LineEnd::Hyphen));
            return faults * faults;
        }
        if (place.signs_before == above.signs_before)
            faults += stack_charge;
        auto const step = stretch - from.stretch;
        faults += step_charge * step * step;
        return faults * faults;
    }

    Paragraph const& paragraph_;
    double width_;
    std::vector<BreakPlace> const& places_;
    std::vector<MeasuredPlace> const& measured_;
    std::vector<Node> nodes_;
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
