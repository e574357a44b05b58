/*
 * Turns numbered lists that don't count back into paragraphs that begin with the number as typed.
 * One walk over the tree shares a set of the numbers with which a later list of one item may go
 * on. A list that passes counts stays and adds its next number to the set; otherwise take_blocks
 * hands the blocks of its items to the parent.
 */
#include "folvane/import/markdown/numbered_paragraphs.hpp"

#include "base/number.hpp"

#include <algorithm>
#include <functional>
#include <iterator>
#include <set>

namespace folvane::import::markdown {

namespace {

using Blocks = std::vector<std::unique_ptr<Block>>;

// Cuts the sign behind the digits: "12." gives 12. Nothing is checked, so call it on items of
// numbered lists only.
std::uint64_t number_of(Block const& item) { return *read_unsigned(std::string_view(item.text).substr(0, item.text.size() - 1)); }

// With its words on a line below the number, or with more than these, an item can only be meant as one.
bool is_single_paragraph(Block const& item)
{
    return item.children.size() == 1 && item.children.front()->as<Paragraph>() && item.children.front()->place.lines.first == item.place.lines.first;
}

using NumberSet = std::set<std::uint64_t>;

// An item alone may take up an earlier list, whose next number it has.
bool counts(Blocks const& items, NumberSet const& next)
{
    auto const first = number_of(*items.front());
    if (items.size() == 1)
        return next.contains(first) || !is_single_paragraph(*items.front());
    auto const follows = [](auto const& before, auto const& item) { return number_of(*item) == number_of(*before) + 1; };
    if (std::ranges::adjacent_find(items, std::not_fn(follows)) == items.end())
        return true;
    NumberSet numbers;
    std::ranges::transform(items, std::inserter(numbers, numbers.end()), [](auto const& item) { return number_of(*item); });
    // "1. 2. 4." leaves out 4 - 1 + 1 - 3 = 1 and stays; "1. 2. 5." leaves out 2 and is freed.
    // Repeated numbers are in the set once.
    auto const left_out = *numbers.rbegin() - *numbers.begin() + 1 - numbers.size();
    return first <= 1 && left_out <= 1;
}

// The blocks of an item, with its number before the first words.
Blocks take_blocks(Block& item)
{
    auto& blocks = item.children;
    if (blocks.empty() || !blocks.front()->as<Paragraph>()) {
        auto place = item.place;
        place.lines.end = place.lines.first + 1;
        blocks.insert(blocks.begin(), std::make_unique<Block>(Block { Container { Paragraph {} }, place }));
    }
    auto& paragraph = *blocks.front();
    auto& lines = paragraph.place.lines;
    // Has to come before lines.first is overwritten, as it compares the paragraph's own first line
    // with the item's.
    paragraph.text.insert(0, item.text + (lines.first == item.place.lines.first ? ' ' : '\n'));
    lines.first = item.place.lines.first;
    paragraph.place.start = item.place.start;
    paragraph.place.margin = item.place.margin;
    return std::move(blocks);
}

void free_numbered_paragraphs(Block& parent, NumberSet& next)
{
    Blocks children;
    for (auto& child : parent.children) {
        // Inner lists go first: in "1984. 12. May" the inner item becomes the paragraph "12. May",
        // and only then is the outer item a single paragraph that can be freed too.
        free_numbered_paragraphs(*child, next);
        auto const* list = child->as<List>();
        if (!list || !list->start) {
            children.push_back(std::move(child));
        } else if (counts(child->children, next)) {
            // A list of 1, 2, 3 adds 1 + 3 = 4, so a lone "4." further on stays a list.
            next.insert(number_of(*child->children.front()) + child->children.size());
            children.push_back(std::move(child));
        } else {
            for (auto& item : child->children)
                std::ranges::move(take_blocks(*item), std::back_inserter(children));
        }
    }
    parent.children = std::move(children);
}

}

void free_numbered_paragraphs(Block& document)
{
    NumberSet next { 0, 1 };
    free_numbered_paragraphs(document, next);
}

}
