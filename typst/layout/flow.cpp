#include "typst/layout/flow.hpp"

#include "typst/layout/column.hpp"
#include "typst/layout/foot.hpp"
#include "typst/layout/frames.hpp"
#include "typst/layout/page_ends.hpp"
#include "typst/layout/setter.hpp"

#include <algorithm>
#include <cmath>
#include <deque>
#include <limits>
#include <set>

namespace folvane::typst {

namespace {

// What a page can take, from the strip on with which it begins.
struct Filled {
    std::size_t end = 0; // the first strip that found no room
    double height = 0;
    Foot foot;
};

std::size_t letters_in(Frame const& frame)
{
    std::size_t letters = 0;
    for (auto const& item : frame.items)
        if (auto const* text = std::get_if<TextItem>(&item.kind))
            letters += text->glyphs.size();
    return letters;
}

class Dealer {
public:
    Dealer(Children const& children, TextArea const& area, RunStart start, CrampedPages& cramped, SetVariant const& set_variant)
        : children_(children)
        , area_(area)
        , cramped_(cramped)
        , set_variant_(set_variant)
        , begins_after_(start.begins_after)
        , hand_(start.hand)
        , column_(make_column(children, area.size.width, area.size.height + page_slack))
        , notes_(area.size.width)
    {
        progress_.broken.resize(column_.containers.size());
    }

    std::vector<DealtPage> deal()
    {
        std::vector<DealtPage> pages;
        do {
            pages.push_back(deal_page());
            hand_ = other(hand_);
        } while ((next_ < column_.strips.size() || !left_over_.empty()) && !cramped_.too_many());
        return pages;
    }

private:
    DealtPage deal_page()
    {
        progress_.page_begin = next_;
        constexpr double fewest_lines = 6; // on less there is nothing to choose
        if (area_.grid && chosen_.empty() && area_.full_height() > (fewest_lines - 1) * area_.grid->line)
            choose_ends();
        if (auto const chosen = fill_as_chosen())
            return set_page(*chosen, nullptr);
        auto filled = fill(column_.strips.size());
        if (filled.end == column_.strips.size())
            return set_page(filled, nullptr);
        if (auto const upper = cut_strip(filled))
            return set_page(filled, upper);
        return set_page(end_page(std::move(filled)), nullptr);
    }

    // For this page and as many behind it as can be weighed.
    void choose_ends()
    {
        auto const& strips = column_.strips;
        auto const first = std::find_if(strips.begin() + static_cast<std::ptrdiff_t>(next_), strips.end(), std::mem_fn(&Strip::ink));
        auto const was_cut = first != strips.end() && !cut_children_.empty() && first->child == &cut_children_.back();
        if (!galley_ && !ends_well_by_itself(fill(strips.size())))
            galley_.emplace(column_, notes_, area_);
        if (!galley_ || first == strips.end() || was_cut)
            return;

        // What was chosen for pages that never came is void, but a paragraph that has begun keeps its lines.
        auto spot = galley_->spot_of(*first);
        if (auto const begun = other_lines_.find(first->child); begun != other_lines_.end() && spot.line > 0)
            spot.more_lines = static_cast<int>(begun->second->size()) - static_cast<int>(galley_->lines(spot));
        auto const head = stacked_height(column_, next_, static_cast<std::size_t>(first - strips.begin()) + 1, progress_) - first->height;
        auto const known_changes = other_lines_.size() + below_more_white_.size();
        auto const erase_stale = [&](auto& changes) {
            changes.erase(spot.line > 0 ? changes.upper_bound(first->child) : changes.lower_bound(first->child), changes.end());
        };
        erase_stale(other_lines_);
        erase_stale(below_more_white_);
        auto const any_stale = other_lines_.size() + below_more_white_.size() < known_changes;

        auto const beginning = next_ == 0 && end_of_opening() ? Beginning::BelowOpening : Beginning::Fixed;
        auto const ends = choose_page_ends({ spot, head, left_over_ }, beginning, hand_, *galley_, area_);
        chosen_.assign(ends.next_pages.begin(), ends.next_pages.end());
        for (auto const& [changed, more_white] : ends.changed) {
            auto const* child = galley_->passages()[changed.passage].child;
            if (more_white)
                below_more_white_.insert(child);
            else
                other_lines_[child] = set_variant_(std::get<TextChild>(child->kind), changed.more_lines);
        }
        if (next_ == 0)
            lines_lower_ = ends.lines_lower;
        if (any_stale || !ends.changed.empty() || ends.lines_lower > 0)
            remake_column();
    }

    // A single page that is all but full looks uneven beside a full one, and none wants a second with the end of a note alone.
    bool ends_well_by_itself(Filled const& filled) const
    {
        return filled.end == column_.strips.size() && !filled.foot.full() && area_.full_height() - filled.height > nearly_full * area_.grid->line;
    }

    // The strips of the pages that are done keep their numbers.
    void remake_column()
    {
        column_ = make_column(children_, area_.size.width, area_.size.height + page_slack, other_lines_);
        if (lines_lower_ > 0)
            column_.strips[*end_of_opening()].height += lines_lower_ * area_.grid->line;
        if (!below_more_white_.empty())
            add_white();
    }

    // The white lies outside of the blocks that begin below it.
    void add_white()
    {
        std::size_t above = 0;
        for (std::size_t i = 0; i < column_.strips.size(); ++i) {
            auto const& strip = column_.strips[i];
            if (!strip.ink())
                continue;
            if (strip.line == 0 && below_more_white_.contains(strip.child)) {
                auto begin = i;
                for (auto id = strip.container; id != 0 && column_.containers[id].first > above; id = column_.containers[id].parent)
                    begin = column_.containers[id].first;
                column_.strips[begin].gap += area_.grid->line;
            }
            above = i;
        }
    }

    // The strip that holds what is free below the title of a chapter, or below that of the contents.
    std::optional<std::size_t> end_of_opening() const
    {
        auto const first = std::ranges::find_if(column_.strips, &Strip::ink);
        if (first == column_.strips.end())
            return std::nullopt;
        auto const title = static_cast<std::size_t>(first - column_.strips.begin());
        for (auto id = first->container; id != 0; id = column_.containers[id].parent)
            if (auto const& container = column_.containers[id]; container.last > title && is_opening(*container.open))
                return container.last;
        auto const is_space = [](Strip const& strip) { return strip.kind == Strip::Kind::Space && strip.container == 0; };
        auto const below = std::find_if_not(first, column_.strips.end(), std::mem_fn(&Strip::ink));
        if (is_space(column_.strips.front()) && below != column_.strips.end() && is_space(*below))
            return static_cast<std::size_t>(below - column_.strips.begin());
        return std::nullopt;
    }

    // Nothing when no end is chosen for this page. Should it not hold what was reckoned, the later ends are void too.
    std::optional<Filled> fill_as_chosen()
    {
        if (chosen_.empty())
            return std::nullopt;
        auto const spot = chosen_.front();
        chosen_.pop_front();
        auto end = column_.strips.size();
        if (!galley_->is_end(spot)) {
            auto const* child = galley_->passages()[spot.passage].child;
            for (end = next_; !column_.strips[end].ink() || column_.strips[end].child != child || column_.strips[end].line != spot.line;)
                ++end;
            end = with_space_above(column_, next_, end);
            break_containers(end);
        }
        if (auto filled = fill(end); filled.end == end)
            return filled;
        chosen_.clear();
        return std::nullopt;
    }

    // Goes down from the page's first strip until one doesn't fit, at most to the limit.
    Filled fill(std::size_t limit)
    {
        auto filled = Filled { next_, 0, Foot(area_) };
        filled.foot.take(left_over_, area_.size.height);
        Measuring measuring { column_, progress_ };
        Pen pen(column_, measuring);
        // Lines that hold together take their notes together: a long one then leaves room for all of them.
        std::vector<NoteColumn*> called;
        auto bottom = 0.0;
        auto const take_notes = [&] { filled.foot.take_new(std::exchange(called, {}), area_.size.height - bottom); };
        for (; filled.end < limit; ++filled.end) {
            auto const& strip = column_.strips[filled.end];
            pen.reach(filled.end);
            if (strip.ink()) {
                if (strip.tie == Tie::Loose)
                    take_notes();
                auto with_these = called;
                std::ranges::copy(notes_.called_by(strip), std::back_inserter(with_these));
                auto const its_bottom = pen.y + strip.height + column_.containers[strip.container].bottoms;
                auto const fits = its_bottom + filled.foot.height() + filled.foot.least(with_these) <= area_.size.height + page_slack;
                if (!fits || filled.foot.full())
                    break;
                called = std::move(with_these);
                bottom = its_bottom;
            }
            pen.pass(strip, rest_height(column_, filled.end, progress_, pen.y));
        }
        take_notes();
        pen.leave_to(0);
        filled.height = pen.y;
        return filled;
    }

    // The page ends before the strip that found no room, or further up, where fewer ties are cut.
    Filled end_page(Filled filled)
    {
        auto end = loosest_end(filled.end);
        if (end == next_ && filled.foot.empty()) // even an empty page can't hold it: it sticks out
            return force_first();
        if (break_containers(end)) {
            // With their free height at the end, more of what they hold may fit.
            filled = fill(column_.strips.size());
            end = filled.end < column_.strips.size() ? loosest_end(filled.end) : filled.end;
        }
        return end == filled.end ? std::move(filled) : fill(end);
    }

    Filled force_first()
    {
        auto filled = Filled { next_ + 1, 0, Foot(area_) };
        filled.height = stacked_height(column_, next_, next_ + 1, progress_);
        filled.foot.take_new(notes_.called_by(column_.strips[next_]), area_.size.height - filled.height);
        return filled;
    }

    std::size_t loosest_end(std::size_t stopped) const { return with_space_above(column_, next_, loosest_tie(stopped)); }

    std::size_t loosest_tie(std::size_t stopped) const
    {
        auto const& strips = column_.strips;
        auto first = next_;
        while (first < stopped && !strips[first].ink())
            ++first;
        for (auto const tie : { Tie::Loose, Tie::Paragraph, Tie::Sticky, Tie::Block }) {
            for (auto end = stopped; end > first; --end)
                if (strips[end].ink() && strips[end].tie <= tie)
                    return end;
            // Only spaces stand above what is tied together: it moves on, if the next page can hold it.
            if (tie == Tie::Loose && first > next_ && first < stopped && stacked_height(column_, first, stopped + 1, progress_) <= area_.size.height + page_slack)
                return first;
        }
        return stopped;
    }

    // When a page ends inside of containers with free height above what they hold, that begins at their head after all.
    bool break_containers(std::size_t end)
    {
        auto any = false;
        for (auto id = column_.strips[end].container; id != 0; id = column_.containers[id].parent) {
            auto const& container = column_.containers[id];
            if ((container.lead > 0 || container.open->whole_lines) && container.first >= next_ && container.first < end && !progress_.broken[id]) {
                progress_.broken[id] = true;
                any = true;
            }
        }
        return any;
    }

    // A row of a table that is higher than any page stands partly on this one. Gives that part, or nothing.
    std::shared_ptr<Frame const> cut_strip(Filled const& filled)
    {
        auto& strip = column_.strips[filled.end];
        if (strip.kind != Strip::Kind::Frame || strip.height <= area_.size.height + page_slack || filled.foot.full())
            return nullptr;
        auto const& child = std::get<FrameChild>(strip.child->kind);
        auto const room = area_.size.height - filled.height - filled.foot.height() - (filled.end > next_ ? strip.gap : 0);
        auto [upper, lower] = divided(*child.frame, room);
        if (upper.items.empty() || lower.items.empty())
            return nullptr;

        auto const cut = child.frame->size.height - lower.size.height;
        auto rest = FrameChild { std::make_shared<Frame const>(std::move(lower)), child.share, child.above, child.below };
        for (auto const& rider : child.riders) {
            auto const* call = std::get_if<NoteCall>(&rider.rider);
            if (rider.at.y >= cut)
                rest.riders.push_back({ rider.rider, { rider.at.x, rider.at.y - cut } });
            else if (call) // its height is known too late for this page
                late_notes_.push_back({ .note = &notes_.of(*call->note) });
        }
        strip.height = rest.frame->size.height;
        strip.child = &cut_children_.emplace_back(Child { std::move(rest), strip.child->after });
        return std::make_shared<Frame const>(std::move(upper));
    }

    DealtPage set_page(Filled const& filled, std::shared_ptr<Frame const> const& upper)
    {
        auto frame = std::make_shared<Frame>(Frame { area_.size });
        frame->items.reserve((filled.end - next_) * 3 / 2); // lines, and the marks of paragraphs
        auto const room = area_.size.height - filled.foot.height();
        auto const stretch = Stretch { next_, filled.end, 0, room, std::max(0.0, room - filled.height) };
        auto const set = set_strips(column_, stretch, progress_, *frame);
        if (upper)
            frame->items.push_back({ { column_.containers[column_.strips[filled.end].container].x, filled.height }, Group { upper } });
        filled.foot.set(room, area_.size.width, area_.right_to_left, *frame);

        if (is_cramped(filled))
            cramped_.add();
        auto page = DealtPage { frame, begins_after_, {}, set.inked || upper || !filled.foot.empty() };
        for (auto const& rider : set.riders)
            if (auto const* number = std::get_if<PageNumber>(&rider.rider))
                page.number = number->number;
        left_over_ = filled.foot.left_over();
        left_over_.insert(left_over_.end(), late_notes_.begin(), late_notes_.end());
        late_notes_.clear();
        next_ = filled.end;
        if (next_ > 0)
            begins_after_ = last_element_before(next_);
        return page;
    }

    bool is_cramped(Filled const& filled) const
    {
        constexpr std::size_t few_letters = 50;
        auto const& strips = column_.strips;
        std::size_t letters = 0;
        for (auto i = next_; i < filled.end; ++i) {
            if (strips[i].kind == Strip::Kind::Frame)
                return false;
            if (strips[i].ink() && (letters += letters_in(*strips[i].text_line->frame)) >= few_letters)
                return false;
        }
        return letters > 0 && filled.end < strips.size() && filled.foot.empty();
    }

    // A paragraph that goes on overleaf counts from its beginning.
    std::uint64_t last_element_before(std::size_t end) const
    {
        auto const& strips = column_.strips;
        if (end < strips.size())
            while (end > 0 && strips[end - 1].child == strips[end].child)
                --end;
        return end > 0 ? strips[end - 1].child->after : begins_after_;
    }

    Children const& children_;
    TextArea area_;
    CrampedPages& cramped_;
    SetVariant const& set_variant_;
    std::uint64_t begins_after_;
    Hand hand_; // of the next page
    Column column_;
    NoteColumns notes_;
    Progress progress_ = {};
    int lines_lower_ = 0; // by which the text begins below its opening, for the sake of the pages
    std::size_t next_ = 0; // the strip with which the next page begins
    std::vector<NotePart> left_over_ = {}, late_notes_ = {};
    std::deque<Child> cut_children_ = {};
    std::optional<Galley> galley_ = {}; // of a run on a grid that is longer than a page
    std::deque<Spot> chosen_ = {}; // for the next pages, where the one after each begins
    OtherLines other_lines_ = {};
    std::set<Child const*> below_more_white_ = {}; // by a line
};

}

double TextArea::full_height() const
{
    return grid ? text_size + std::floor((size.height + page_slack - text_size) / grid->line) * grid->line : size.height;
}

std::vector<DealtPage> deal_out(Children const& children, TextArea const& area, RunStart start, CrampedPages& cramped, SetVariant const& set_variant)
{
    return Dealer(children, area, start, cramped, set_variant).deal();
}

StackedFrame stacked(Children const& children, double width, std::optional<double> height)
{
    auto const column = make_column(children, width);
    auto progress = Progress { .broken = std::vector<char>(column.containers.size()) };
    auto const all = column.strips.size();
    auto stretch = Stretch { 0, all, 0, std::numeric_limits<double>::infinity(), 0 };
    if (height) {
        stretch.height = *height;
        stretch.free = std::max(0.0, *height - stacked_height(column, 0, all, progress));
    }
    auto frame = std::make_shared<Frame>();
    auto set = set_strips(column, stretch, progress, *frame);
    frame->size = { column.containers[0].width, height.value_or(set.height) };
    return { std::move(frame), std::move(set.riders) };
}

Size natural_size(Children const& children)
{
    auto const column = make_column(children, std::numeric_limits<double>::infinity());
    auto const progress = Progress { .broken = std::vector<char>(column.containers.size()) };
    return { column.containers[0].width, stacked_height(column, 0, column.strips.size(), progress) };
}

}
