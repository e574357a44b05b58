#include "typst/text/line_choice.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <span>

namespace folvane::typst {

namespace {

constexpr double unlimited = std::numeric_limits<double>::infinity();

// What a line costs is the square of its faults, so one ugly line weighs more than several that are a little uneven.
// The charges were tried with a whole novel, by these counts: lines that end in a hyphen, loose ones, neighbours that
// look unlike. Raising one charge raises what the others are there to avoid.
constexpr double loose_charge = 100, tight_charge = 250; // for spaces as wide or narrow as they should ever be
constexpr double gaping_charge = 700, gaping = 2.05; // on top, for spaces that have grown to more than twice their width
constexpr double squeezed_charge = 300; // on top, for letters that close up in need, and once more for such as do so as far as they may
constexpr double step_charge = 30; // for one line as it should be beside one that is as loose as it may be
constexpr double hyphen_charge = 140;
constexpr double third_hyphen_charge = 10'000; // in a row, whatever hyphens cost
constexpr double stack_charge = 100; // for two lines that begin or end with the same letters
constexpr double runt_charge = 300; // for one word alone on the last line, and once more …
constexpr double runt_width = 1.0 / 11; // … for one shorter than this part of the line
constexpr double fragment_charge = 900; // for the end of a divided word alone there
constexpr double article_charge = 100; // for a centred line that parts an article from its word: titles are read by the line
constexpr double too_full = 1e7;
constexpr double hopeless = 1e6; // so much dearer than another way to the same place that nothing later makes up for it

// A ragged line that leaves this part of the width empty counts like a justified one that is as loose as it may be.
constexpr double ragged_room = 0.08;

// A variant with another number of lines is at most so much dearer than the best setting, and none of its lines is looser
// than this, unless the best setting has such a line too.
constexpr double dearest_variant = 900'000;
constexpr double loosest_variant = 1.45, most_ragged_variant = 2.5;

// Where there is none, a looser one may still save a spread. It has so much more of a surcharge.
constexpr double loosest_in_need = 2, surcharge_in_need = 5;

// How far a line goes to what its spaces and letters may grow (1) or shrink (-1). From there to `fullest` the letters close up in need.
constexpr double fullest = -2, too_long = -3;

class BestLines {
public:
    BestLines(Paragraph const& paragraph, double width, std::vector<BreakPlace> const& places, std::vector<MeasuredPlace> const& measured)
        : paragraph_(paragraph)
        , width_(width)
        , places_(places)
        , measured_(measured)
    {
    }

    LineChoice choose()
    {
        starts_.reserve(places_.size() + 1);
        nodes_.reserve(3 * places_.size() + 1);
        LineChoice choice;
        for (std::size_t first = 0; first < places_.size();) {
            auto const forced = std::find_if(places_.begin() + first, places_.end(), [](BreakPlace const& place) { return is_forced(place.kind); });
            auto const last = static_cast<std::size_t>(forced - places_.begin());
            lines_above_ = choice.ends.size();
            find_ways(first, last);
            auto const* way = &*std::ranges::min_element(whole_ways(), {}, &Node::cost);
            // Verse keeps its lines, and so does what is pushed to a side: it would be full wherever it ends.
            if (first == 0 && last + 1 == places_.size() && measured_.back().at_end.shares == 0) {
                auto const *shorter = variant_of(*way, -1), *longer = variant_of(*way, 1);
                choice.variants = { described(shorter, *way), described(longer, *way) };
                if (auto const* wanted = paragraph_.more_lines < 0 ? shorter : longer; wanted && paragraph_.more_lines != 0)
                    way = wanted;
            }
            follow_back(*way, last, choice.ends);
            first = last + 1;
        }
        return choice;
    }

private:
    static constexpr int most_hyphens = 2; // in a row; more count as so many

    struct Node { // the best way to a line's end, for each number of lines, each number of hyphens in a row and each look of the last line
        std::ptrdiff_t previous = -1;
        std::size_t start = 0; // where its line began
        int lines = 0, hyphens = 0, look = 0;
        double stretch = 0; // of that line
        double loosest = 0; // of all its lines
        double cost = 0;
    };

    struct Start { // of a line, behind a place that ended another one
        std::size_t place;
        double room; // for a line that would end where the paragraph begins
        Extent extent; // up to here
        std::size_t first_node, last_node; // the last is one too far
        double cost; // of the best way here
    };

    // Between two forced ends: the places `first` to `last`, which is forced.
    void find_ways(std::size_t first, std::size_t last)
    {
        nodes_.assign(1, Node {});
        starts_.clear();
        active_ = 0;
        add_starts(first == 0 ? nullptr : &places_[first - 1], first - 1, 0);
        for (auto end = first; end <= last; ++end) {
            last_nodes_ = nodes_.size();
            reach(end, end == last);
            add_starts(&places_[end], end, last_nodes_);
        }
    }

    std::span<Node const> whole_ways() const { return std::span(nodes_).subspan(last_nodes_); }

    Node const* variant_of(Node const& best, int more_lines) const
    {
        auto const* sound = variant_of(best, more_lines, std::max(best.loosest, sound_stretch()), runt_charge);
        return sound ? sound : variant_of(best, more_lines, stretch_in_need(), 2 * runt_charge);
    }

    Node const* variant_of(Node const& best, int more_lines, double loosest, double worst_end) const
    {
        auto const last = places_.size() - 1;
        Node const* found = nullptr;
        for (auto const& way : whole_ways()) {
            auto const is_sound = way.loosest <= loosest && way.cost <= best.cost + dearest_variant && lines_above_ + way.lines >= paragraph_.notch.lines;
            auto const ends_well = runt_faults(starts_[way.start], last) <= std::max(worst_end, runt_faults(starts_[best.start], last));
            if (is_sound && ends_well && way.lines == best.lines + more_lines && (!found || way.cost < found->cost))
                found = &way;
        }
        return found;
    }

    std::optional<Variant> described(Node const* way, Node const& best) const
    {
        if (!way)
            return std::nullopt;
        auto const is_sound = way->loosest <= std::max(best.loosest, sound_stretch()) && runt_faults(starts_[way->start], places_.size() - 1) <= runt_charge;
        auto variant = Variant { (way->cost - best.cost) / dearest_variant + (is_sound ? 0 : surcharge_in_need) };
        for (; way->lines > 0; way = &nodes_[way->previous])
            if (way->hyphens > 0)
                variant.divided_lines.push_back(static_cast<std::size_t>(way->lines - 1));
        std::ranges::reverse(variant.divided_lines);
        return variant;
    }

    void follow_back(Node const& way, std::size_t last, std::vector<std::size_t>& ends) const
    {
        auto const from = static_cast<std::ptrdiff_t>(ends.size());
        ends.push_back(last);
        for (auto const* node = &way; node->lines > 1; node = &nodes_[node->previous])
            ends.push_back(starts_[node->start].place);
        std::reverse(ends.begin() + from, ends.end());
    }

    // Finds the best ways to a place, over all lines that may end there.
    void reach(std::size_t end, bool is_last)
    {
        auto const first_node = nodes_.size();
        auto cheapest = unlimited, lowest = unlimited;
        for (auto start = active_; start < starts_.size(); ++start)
            lowest = std::min(lowest, starts_[start].cost);
        for (auto start = active_; start < starts_.size(); ++start) {
            auto const stretch = stretch_of(starts_[start], end);
            auto const may_stand_out = starts_[start].place == starts_.back().place; // when nothing shorter is left
            if (stretch < fullest && !may_stand_out) {
                active_ += start == active_;
                continue;
            }
            auto const faults = faults_of(starts_[start], end, stretch, is_last);
            if (lowest + faults * faults > cheapest + hopeless) {
                if (paragraph_.notch.lines == 0)
                    break; // from here on lines only get looser
                continue;
            }
            for (auto node = starts_[start].first_node; node < starts_[start].last_node; ++node) {
                auto const& before = nodes_[node];
                auto const all_faults = faults + faults_beside(before, starts_[start], end, stretch, is_last);
                auto const cost = before.cost + all_faults * all_faults;
                if (cost > cheapest + hopeless)
                    continue;
                cheapest = std::min(cheapest, cost);
                keep_if_best(first_node,
                    {
                        .previous = static_cast<std::ptrdiff_t>(node),
                        .start = start,
                        .lines = before.lines + 1,
                        .hyphens = has_hyphen(places_[end].kind) ? std::min(before.hyphens + 1, most_hyphens) : 0,
                        .look = look_of(stretch),
                        .stretch = stretch,
                        .loosest = std::max(before.loosest, stretch),
                        .cost = cost,
                    });
            }
        }
        drop_idle_ways(first_node, cheapest);
    }

    void keep_if_best(std::size_t first_node, Node const& way)
    {
        auto const rivals = std::span(nodes_).subspan(first_node);
        auto const rival = std::ranges::find_if(rivals, [&](Node const& other) {
            return other.lines == way.lines && other.hyphens == way.hyphens && other.look == way.look
                && (other.loosest > sound_stretch()) == (way.loosest > sound_stretch())
                && (other.loosest > stretch_in_need()) == (way.loosest > stretch_in_need());
        });
        if (rival == rivals.end())
            nodes_.push_back(way);
        else if (way.cost < rival->cost)
            *rival = way;
    }

    // Only ways that may yet become the best one or a variant of it go on. So even an endless paragraph has few at each place.
    void drop_idle_ways(std::size_t first_node, double cheapest)
    {
        auto const ways = std::span(nodes_).subspan(first_node);
        if (ways.size() < 2)
            return;
        auto const best = *std::ranges::min_element(ways, {}, &Node::cost);
        auto const idle = std::ranges::remove_if(ways, [&](Node const& way) {
            auto const may_overtake = way.hyphens < best.hyphens;
            return !may_overtake && (way.cost > cheapest + dearest_variant || std::abs(way.lines - best.lines) > 1);
        });
        nodes_.resize(nodes_.size() - idle.size());
    }

    double sound_stretch() const { return paragraph_.justify ? loosest_variant : most_ragged_variant; }
    double stretch_in_need() const { return paragraph_.justify ? loosest_in_need : most_ragged_variant; }
    int look_of(double stretch) const { return paragraph_.justify ? (stretch >= -0.4) + (stretch >= 0.3) + (stretch >= 0.9) : 0; }

    // Lines beside a large letter have less room than those below it.
    void add_starts(BreakPlace const* before, std::size_t place, std::size_t first_node)
    {
        auto const ways = std::span(nodes_).subspan(first_node);
        auto const is_beside = [&](Node const& way) { return lines_above_ + way.lines < paragraph_.notch.lines; };
        auto const below = std::ranges::stable_partition(ways, is_beside);
        auto const first_below = nodes_.size() - below.size();
        if (first_below > first_node)
            add_start(before, place, first_node, first_below);
        if (first_below < nodes_.size() || first_below == first_node)
            add_start(before, place, first_below, nodes_.size());
    }

    void add_start(BreakPlace const* before, std::size_t place, std::size_t first_node, std::size_t last_node)
    {
        auto const measured = before ? measured_[place] : MeasuredPlace { .hangs_at_begin = measured_.back().hangs_at_begin };
        auto const number = first_node < last_node ? lines_above_ + nodes_[first_node].lines : 0;
        auto const room = width_ - line_indent(paragraph_, number, before) + measured.hangs_at_begin + measured.at_begin.width;
        auto cost = unlimited;
        for (auto node = first_node; node < last_node; ++node)
            cost = std::min(cost, nodes_[node].cost);
        starts_.push_back({ place, room, measured.at_begin, first_node, last_node, cost });
    }

    // A ragged line can't shrink.
    double stretch_of(Start const& start, std::size_t end) const
    {
        auto const& place = measured_[end];
        auto const room = start.room + place.hangs_at_end - place.hyphen - place.at_end.width;
        // The last line of a centred title, or of a name at the right, counts like the others: they are seen as a figure.
        auto const ends_freely = places_[end].kind == LineEnd::Forced && paragraph_.begins_at_start();
        if (room >= 0 && (ends_freely || place.at_end.shares > start.extent.shares))
            return 0;
        if (!paragraph_.justify)
            return room < -1e-6 ? too_long : std::max(room, 0.0) / (ragged_room * width_ + 1e-9);
        auto const spaces = place.at_end.spaces - start.extent.spaces;
        auto const letters = letter_stretch * (place.at_end.letters - start.extent.letters) + 1e-9;
        auto const excess = place.at_end.excess - start.extent.excess;
        auto const stretch = room / ((room < 0 ? excess : space_stretch * spaces) + letters);
        if (stretch >= -1)
            return stretch;
        auto const more = letters * (utmost_letter_shrink / letter_stretch - 1);
        auto const squeezed = (room + excess + letters) / more;
        return spaces > 0 && squeezed >= -1 ? squeezed - 1 : too_long;
    }

    double faults_of_spaces(double stretch) const
    {
        if (!paragraph_.justify)
            return loose_charge * stretch;
        if (stretch < -1)
            return tight_charge - squeezed_charge * stretch;
        return (stretch < 0 ? tight_charge : loose_charge) * std::abs(stretch * stretch * stretch) + (stretch > gaping ? gaping_charge : 0);
    }

    // What is wrong with a line by itself.
    double faults_of(Start const& start, std::size_t end, double stretch, bool is_last) const
    {
        if (stretch < fullest)
            return too_full;
        auto faults = 1 + faults_of_spaces(stretch);
        if (!has_hyphen(places_[end].kind))
            faults += places_[end].strain;
        if (paragraph_.alignment == Side::Center && places_[end].after_article)
            faults += article_charge;
        return is_last ? faults + runt_faults(start, end) : faults;
    }

    double runt_faults(Start const& start, std::size_t end) const
    {
        auto const extent = measured_[end].at_end - start.extent;
        if (&start == &starts_.front() || extent.spaces > 0 || !paragraph_.begins_at_start())
            return 0;
        auto const is_short = extent.width < runt_width * width_;
        auto const is_fragment = places_[start.place].kind == LineEnd::Hyphen;
        return paragraph_.runt_cost * ((is_short ? 2 : 1) * runt_charge + (is_fragment ? fragment_charge : 0));
    }

    // What is wrong with it below the line before.
    double faults_beside(Node const& before, Start const& start, std::size_t end, double stretch, bool is_last) const
    {
        auto const& place = places_[end];
        double faults = 0;
        if (has_hyphen(place.kind))
            faults += before.hyphens < most_hyphens ? hyphen_charge * paragraph_.hyphenation_cost * place.strain * (1 + before.hyphens)
                                                    : third_hyphen_charge;
        if (before.previous < 0)
            return faults;
        auto const& above = places_[start.place];
        if (before.start > 0 && places_[starts_[before.start].place].signs_behind == above.signs_behind)
            faults += stack_charge;
        if (is_last)
            return faults;
        if (place.signs_before == above.signs_before)
            faults += stack_charge;
        auto const step = paragraph_.justify ? stretch - before.stretch : 0;
        return faults + step_charge * step * step;
    }

    Paragraph const& paragraph_;
    double width_;
    std::vector<BreakPlace> const& places_;
    std::vector<MeasuredPlace> const& measured_;
    std::vector<Node> nodes_;
    std::vector<Start> starts_;
    std::size_t last_nodes_ = 0; // from this one on, ways to the place that was reached last
    std::size_t lines_above_ = 0; // before the last forced end
    std::size_t active_ = 0; // lines from earlier starts are too full
};

// Each line as full as possible: code is cut where its room ends.
std::vector<std::size_t> full_lines(Paragraph const& paragraph, double width, std::vector<BreakPlace> const& places, std::vector<MeasuredPlace> const& measured)
{
    std::vector<std::size_t> ends;
    BreakPlace const* previous = nullptr;
    for (std::size_t begin = 0; begin < places.size(); begin = ends.back() + 1) {
        auto const reach = width - line_indent(paragraph, ends.size(), previous) + (previous ? measured[begin - 1].at_begin.width : 0) + 1e-6;
        auto end = begin; // what can't be cut stands out
        while (!is_forced(places[end].kind) && measured[end + 1].at_end.width + measured[end + 1].hyphen <= reach)
            ++end;
        ends.push_back(end);
        previous = &places[end];
    }
    return ends;
}

bool is_code(Paragraph const& paragraph)
{
    return std::ranges::all_of(paragraph.pieces, [](auto const& piece) {
        auto const* text = std::get_if<TextPiece>(&piece);
        return !text || text->style->raw;
    });
}

}

LineChoice choose_lines(Paragraph const& paragraph, double width, std::vector<BreakPlace> const& places, std::vector<MeasuredPlace> const& measured)
{
    if (std::isinf(width) || is_code(paragraph))
        return { full_lines(paragraph, width, places, measured) };
    return BestLines(paragraph, width, places, measured).choose();
}

double line_indent(Paragraph const& paragraph, std::size_t number, BreakPlace const* previous)
{
    auto const beside = number < paragraph.notch.lines ? paragraph.notch.width : 0;
    if (!previous)
        return beside + paragraph.first_line_indent;
    return beside + (is_forced(previous->kind) ? 0 : paragraph.hanging_indent);
}

}
