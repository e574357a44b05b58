// Lists: each item stands beside its bullet or number, apart from the next by the leading.
#include "typst/layout/composer.hpp"

#include <algorithm>
#include <string>
#include <utility>

namespace folvane::typst {

namespace {

constexpr std::string_view bullets[] = { "•", "‣", "–" };
constexpr std::string_view bullets_from_right[] = { "•", "◦", "–" }; // the triangle would point away from its item
// set binds one reference to either array, which needs both to have the same type and so the same
// length.
static_assert(std::size(bullets) == std::size(bullets_from_right));

}

// Markers are used in turn, so a single bullet serves all items, while numbers come one per item.
// markers may be empty only if items is too, or the modulo below would divide by zero.
void Composer::set_list(std::vector<Content> const& items, std::vector<std::string> const& markers, bool flush_to_text)
{
    begin_block();
    auto const gap = 0.5 * text_size();
    std::vector<StackedFrame> frames;
    auto widest = 0.0;
    for (auto const& marker : markers) {
        frames.push_back(frame_of(make_text(marker), styles_, {}));
        widest = std::max(widest, frames.back().frame->size.width);
    }

    auto const between = SoftSpace { SoftSpace::Kind::Own, at_size(styles_.paragraph->leading) };
    add(OpenChild { .above = paragraph_space(), .below = paragraph_space() });
    // Lists inside the items see the raised depth and take the next bullet: depths 0, 1 and 2 use
    // the three in order, and depth 3 starts over.
    ++stage_.list_depth;
    for (std::size_t i = 0; i < items.size(); ++i) {
        auto const& marker = frames[i % frames.size()].frame;
        auto open = OpenChild { .above = between, .below = between };
        // Of four items this marks the third. A list of two gets no sticky item.
        open.sticky = i > 0 && i + 2 == items.size(); // the last item doesn't stand alone at the head of a page
        (right_to_left() ? open.right : open.left) = widest + gap;
        auto const free = flush_to_text ? widest - marker->size.width : 0;
        auto const item_width = region_.width - widest - gap;
        // x counts from the left edge of the item's text. With widest 14, gap 5 and a number 8
        // wide, free is 6 and x is 6 - 14 - 5 = -13, so the number ends 5 before the text. From
        // right to left, with item_width 181, x is 181 + 5 + 0 = 186, again one gap away.
        auto const x = right_to_left() ? item_width + gap + (widest - marker->size.width - free) : free - widest - gap;
        auto inside = children_of(items[i], styles_, { item_width, region_.height });
        inside.insert(inside.begin(), Child { RiderChild { FrameBeside { marker, x } }, stage_.record.last_element });
        if (inside.size() == 1) // an item without words still shows its number
            inside.push_back({ FrameChild { std::make_shared<Frame const>(Frame { { 0, marker->size.height } }) }, stage_.record.last_element });
        add_container(std::move(open), std::move(inside));
    }
    --stage_.list_depth;
    add(CloseChild {});
}

void Composer::set(element::List const& list)
{
    auto const& usual = right_to_left() ? bullets_from_right : bullets;
    set_list(list.items, { std::string(usual[static_cast<std::size_t>(stage_.list_depth) % std::size(usual)]) }, false);
}

void Composer::set(element::Enum const& list)
{
    std::vector<std::string> numbers;
    // With start 3, the items get "3.", "4." and so on.
    for (std::size_t i = 0; i < list.items.size(); ++i)
        numbers.push_back(std::to_string(list.start + static_cast<std::int64_t>(i)) + ".");
    set_list(list.items, numbers, true);
}

void Composer::set(element::ListItem const& item)
{
    // An item on its own takes the first bullet at whatever depth it stands.
    set_list({ item.body }, { std::string(bullets[0]) }, false);
}

void Composer::set(element::EnumItem const& item)
{
    set_list({ item.body }, { std::to_string(item.number.value_or(1)) + "." }, true);
}

}
