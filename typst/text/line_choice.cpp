#include "typst/text/line_choice.hpp"

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

namespace folvane::typst {

namespace {

constexpr double unlimited = std::numeric_limits<double>::infinity();

// What a line costs is the square of its faults, so one ugly line weighs more than several that are a little uneven.
constexpr double hyphen_charge = 135, runt_charge = 300;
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

    struct Node { // the best way to a line's end, for each number of hyphens in a row
        std::size_t place;
        std::size_t hyphens;
        double cost;
        std::ptrdiff_t previous;
    };

    // Between two forced ends: the places `first` to `last`, which is forced.
    void choose_between(std::size_t first, std::size_t last, std::vector<std::size_t>& ends)
    {
        nodes_.clear();
        nodes_.push_back({ first - 1, 0, 0, -1 }); // the end of the line before; for the first line there is none
        std::size_t active = 0; // lines from earlier nodes are too full
        for (auto end = first; end <= last; ++end) {
            std::array<Node, hyphen_states> best;
            best.fill({ end, 0, unlimited, -1 });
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
                if (cost < best[hyphens].cost)
                    best[hyphens] = { end, hyphens, cost, static_cast<std::ptrdiff_t>(i) };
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
        auto faults = 1 + 100 * std::abs(stretch * stretch * stretch);
        if (stretch < -1)
            faults = too_full;
        auto const& place = places_[end];
        if (has_hyphen(place.kind)) {
            auto const charge = hyphen_charge * paragraph_.hyphenation_cost * place.strain;
            faults += charge * (from.hyphens == 0 ? 1 : from.hyphens == 1 ? 2
                                                                          : 100);
        }
        if (is_last && from.previous >= 0) {
            auto const extent = measured_[end].at_end - measured_[from.place].at_begin;
            if (extent.spaces == 0)
                faults += runt_charge * paragraph_.runt_cost;
        }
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
