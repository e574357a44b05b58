#include "folvane/chapter/changes.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/chapter/alignment.hpp"

#include <algorithm>
#include <iterator>
#include <set>

namespace folvane::chapter {

namespace {

using import::markdown::Lines;
using Changes = std::optional<std::vector<Change>>; // nothing when the parts of a whole cannot be changed one by one

constexpr std::string_view quote_margin = "> \t";
constexpr std::string_view digits = "0123456789";

// "> 1. " before the first line of an item is ">    " before its next.
std::string margin_of_next_lines(std::string margin)
{
    std::ranges::replace_if(
        margin, [](char byte) { return !quote_margin.contains(byte); }, ' ');
    return margin;
}

ir::List const* list_of(Node const& node) { return node.blocks.size() == 1 && !node.is_item ? std::get_if<ir::List>(&node.blocks.front().kind) : nullptr; }

// The mark of an item with its number and the blanks behind it: "* ", "12. ".
struct Lead {
    std::string text;

    std::size_t number_end() const { return text.find_first_not_of(digits); }
    char mark() const { return text[number_end()]; }
    Lead next() const
    {
        auto number = read_integer(text.substr(0, number_end()));
        return { (number ? std::to_string(*number + 1) : "") + text.substr(number_end()) };
    }
};

class Comparison {
public:
    Comparison(std::vector<std::string> const& lines, Depth depth)
        : lines_(lines)
        , depth_(depth)
    {
    }

    Changes compare_chapter(Nodes const& before, Nodes const& now, std::set<std::size_t> const& anew)
    {
        anew_ = &anew;
        return compare(before, now, true);
    }

private:
    Changes compare(Nodes const& before, Nodes const& now, bool is_whole_chapter)
    {
        // Blocks that share a line stand or fall together, so one that falls may take others along.
        for (std::set<std::size_t> fallen;;) {
            auto count = fallen.size();
            auto changes = compare(before, now, is_whole_chapter, fallen);
            if (fallen.size() == count)
                return changes;
        }
    }

    Changes compare(Nodes const& before, Nodes const& now, bool is_whole_chapter, std::set<std::size_t>& fallen)
    {
        auto matches = align(before.size(), now.size(), [&](std::size_t before_at, std::size_t now_at) {
            return !fallen.contains(before_at) && !(is_whole_chapter && anew_->contains(now_at)) && says_the_same_but_for_notes(before[before_at], now[now_at]);
        });
        if (!before.empty() && before.front().is_item && !can_change_items(before, matches))
            return {};

        std::vector<Change> changes;
        std::vector<char> list_marks(now.size()); // of the lists that are there already, and of what would take in a list below: "14. May"
        std::vector<std::pair<std::size_t, std::size_t>> new_lists; // in `now` and in the changes
        Node const* last = nullptr; // of the old ones, the last that was passed
        auto last_lead = before.empty() || !before.front().is_item ? Lead {} : lead_of(before.front());
        for (auto const& match : matches) {
            auto old = match.before ? &before[*match.before] : nullptr;
            auto fresh = match.now ? &now[*match.now] : nullptr;
            if (fresh && fresh->is_item)
                last_lead = old ? lead_of(*old) : last_lead.next();
            auto change = !fresh ? remove(*old, is_whole_chapter)
                : old            ? compare(*old, *fresh, match.is_same, is_whole_chapter && anew_->contains(*match.now))
                                 : insert(*fresh, before, last, last_lead, is_whole_chapter);
            if (!change)
                return {};
            auto is_written = change->size() == 1 && change->front().kind == Change::Kind::Written && (!old || change->front().place == old->source.lines);
            auto list = fresh ? list_of(*fresh) : nullptr;
            if (list && is_written)
                new_lists.emplace_back(*match.now, changes.size());
            else if (list || (fresh && !is_written && lead_of(*old).number_end() > 0))
                list_marks[*match.now] = lead_of(*old).mark();
            if (old && (is_written || !fresh))
                let_fall_with(*match.before, before, fallen);
            std::ranges::move(*change, std::back_inserter(changes));
            last = old ? old : last;
        }
        for (auto [at, change] : new_lists) {
            auto beside = std::string { at > 0 ? list_marks[at - 1] : '\0', at + 1 < now.size() ? list_marks[at + 1] : '\0' };
            auto marks = std::string_view(list_of(now[at])->ordered ? ".)" : "-+*");
            auto own = marks[std::min(marks.find_first_not_of(beside), marks.size() - 1)];
            std::ranges::copy_if(marks, std::back_inserter(changes[change].taken_marks), [&](char mark) { return mark != own; });
            list_marks[at] = own;
        }
        return changes;
    }

    static void let_fall_with(std::size_t fallen_one, Nodes const& before, std::set<std::size_t>& fallen)
    {
        auto lines = before[fallen_one].source.lines;
        for (std::size_t at = 0; at < before.size(); ++at) {
            auto others = before[at].source.lines;
            if (at != fallen_one && others.end > lines.first && lines.end > others.first)
                fallen.insert({ at, fallen_one });
        }
    }

    // ---- One block or item ----

    Changes compare(Node const& before, Node const& now, bool is_same, bool was_misread)
    {
        if (is_same && now.notes().empty())
            return std::vector<Change> {};
        if (is_same && now.notes().size() == before.labels.size())
            return std::vector<Change> { { Change::Kind::NotesOnly, before.source.lines, now, before.blocks, before.labels } };
        if (depth_ == Depth::Parts && differ_only_in_parts(before, now)) {
            auto old_parts = parts_of(before), new_parts = parts_of(now);
            if (auto changes = old_parts && new_parts && !old_parts->empty() ? compare(*old_parts, *new_parts, false) : std::nullopt)
                return changes;
        }
        Change change { Change::Kind::Written, before.source.lines, now, before.blocks, before.labels };
        // An indented paragraph reads as part of a new list before it.
        set_margin(change, was_misread ? "" : margin_before(before), before.is_item ? lead_of(before) : Lead {});
        // Behind "14. May" the next line may begin with a number, behind other words it would go on with them.
        change.is_apart = !before.is_item && (was_misread || before.blocks.front().kind.index() != now.blocks.front().kind.index());
        return std::vector<Change> { std::move(change) };
    }

    Changes remove(Node const& before, bool is_whole_chapter) const
    {
        // With the mark of an item on its line it cannot go alone.
        auto has_mark = margin_before(before).find_first_not_of(quote_margin) != std::string::npos;
        if (!is_whole_chapter && has_mark)
            return {};
        return std::vector<Change> { { Change::Kind::Removed, before.source.lines, {}, before.blocks, before.labels } };
    }

    Changes insert(Node const& now, Nodes const& before, Node const* last, Lead const& lead, bool is_whole_chapter) const
    {
        if (!last && !is_whole_chapter)
            return {};
        // A text without blocks may end in a comment that never closes. What was not read behind it goes before it.
        auto line_without_blocks = anew_->empty() ? lines_.size() : 0;
        auto line = last ? last->source.lines.end : before.empty() ? line_without_blocks
                                                                   : before.front().source.lines.first;
        Change change { Change::Kind::Written, { line, line }, now };
        // The chapter itself has no margin, whatever some of its blocks stand behind.
        set_margin(change, last && !is_whole_chapter ? margin_of_next_lines(margin_before(*last)) : "", now.is_item ? lead : Lead {});
        change.is_apart = !now.is_item || are_apart(before);
        return std::vector<Change> { std::move(change) };
    }

    std::string margin_before(Node const& node) const { return lines_[node.source.lines.first].substr(0, node.source.margin); }

    static void set_margin(Change& change, std::string const& margin, Lead const& lead)
    {
        change.first_margin = margin + lead.text;
        change.margin = margin_of_next_lines(change.first_margin);
    }

    // ---- Items ----

    Lead lead_of(Node const& item_or_list) const
    {
        auto line = std::string_view(lines_[item_or_list.source.lines.first]).substr(item_or_list.source.margin);
        auto mark = std::min(line.find_first_not_of(digits), line.size() - 1);
        auto end = std::min(line.find_first_not_of(" \t", mark + 1), line.size());
        // More than four blanks belong to code.
        return { std::string(line.substr(0, mark + 1)) + (end == line.size() || end - mark > 5 ? " " : std::string(line.substr(mark + 1, end - mark - 1))) };
    }

    // Numbers count on, so in their midst nothing can come or go without a change to all that follow.
    bool can_change_items(Nodes const& before, std::vector<Match> const& matches) const
    {
        auto first = lead_of(before.front());
        auto counts = first.number_end() > 0 && std::ranges::any_of(before, [&](Node const& item) { return lead_of(item).text != first.text; });
        auto has_partner = [](Match const& match) { return match.before && match.now; };
        auto end_of_pairs = std::ranges::find_if_not(matches, has_partner);
        return !counts || std::find_if(end_of_pairs, matches.end(), has_partner) == matches.end();
    }

    static bool are_apart(Nodes const& before)
    {
        return std::ranges::adjacent_find(before, [](Node const& left, Node const& right) { return left.source.lines.end < right.source.lines.first; }) != before.end();
    }

    std::vector<std::string> const& lines_;
    Depth depth_;
    std::set<std::size_t> const* anew_ = nullptr;
};

}

// "<td>Miles</td><td>Cost</td>" are two paragraphs in one line, which can only be written once.
static std::vector<Change> one_for_each_line(std::vector<Change> changes)
{
    std::vector<Change> joined;
    for (auto& change : changes) {
        auto* last = joined.empty() || joined.back().kind != Change::Kind::Written ? nullptr : &joined.back();
        if (!last || change.kind != Change::Kind::Written || change.before.empty() || change.place.first >= last->place.end) {
            joined.push_back(std::move(change));
            continue;
        }
        last->place.end = std::max(last->place.end, change.place.end);
        std::ranges::move(change.now.common, std::back_inserter(last->now.common));
        std::ranges::move(change.now.blocks, std::back_inserter(last->now.blocks));
        std::ranges::move(change.before, std::back_inserter(last->before));
        std::ranges::move(change.labels, std::back_inserter(last->labels));
    }
    return joined;
}

std::vector<Change> changes_between(std::vector<std::string> const& lines, Nodes const& before, Nodes const& now, std::set<std::size_t> const& anew, Depth depth)
{
    return one_for_each_line(*Comparison(lines, depth).compare_chapter(before, now, anew));
}

}
