// Containers and spaces: what stands between paragraphs, in a box of its own, or out of the flow.
#include "typst/layout/asker.hpp"
#include "typst/layout/composer.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

namespace folvane::typst {

namespace {

std::optional<Stroke> stroke_of(std::optional<StrokeSetting> const& setting, double text_size)
{
    if (!setting)
        return std::nullopt;
    // A stroke that is set but leaves its thickness open is 1 thick at any text size; one given in
    // em grows with the text.
    return Stroke { .paint = setting->color.value_or(Color {}), .thickness = setting->thickness.value_or(Length { 1, 0 }).at(text_size) };
}

double vertical_share(Vertical alignment)
{
    constexpr double shares[] = { 0, 0.5, 1 };
    return shares[static_cast<std::size_t>(alignment)];
}

// The riders of a frame that now stands elsewhere in a larger one.
std::vector<PlacedRider> moved(std::vector<PlacedRider> riders, Point by)
{
    for (auto& rider : riders)
        rider.at = { rider.at.x + by.x, rider.at.y + by.y };
    return riders;
}

}

void Composer::set(element::VerticalSpace const& space)
{
    begin_block();
    if (auto const* share = std::get_if<Fraction>(&space.amount))
        add(ShareChild { share->value });
    else
        add(SpaceChild { in_height(std::get<Relative>(space.amount)) });
}

void Composer::set(element::Block const& block)
{
    begin_block();
    auto const space = [&](std::optional<Length> own, std::optional<Length> set) {
        // The block's own length goes before the one from the styles. Only when both are missing
        // does the ordinary paragraph space stand here, and it keeps its own kind.
        auto const& length = own ? own : set;
        return length ? SoftSpace { SoftSpace::Kind::Own, at_size(*length) } : paragraph_space();
    };
    auto open = OpenChild {
        .share = share_of_width(),
        .above = space(block.above, styles_.block->above),
        .below = space(block.below, styles_.block->below),
        .breakable = block.breakable.value_or(true),
        .sticky = block.sticky.value_or(false),
        .line = text_size() + at_size(styles_.paragraph->leading),
    };
    if (block.whole_lines.value_or(false))
        open.whole_lines = text_size();
    // In an endless region a share of the width means nothing.
    if (block.width && (std::isfinite(region_.width) || block.width->ratio == 0))
        open.width = in_width(*block.width);
    // Without this test 50% of an endless height would come out of in_height() as 0 and give a
    // block without height. Left unset, the height follows from what the block holds.
    if (block.height && (std::isfinite(region_.height) || block.height->ratio == 0))
        open.height = in_height(*block.height);
    // All four sides, top and bottom too, are measured against the region's width and not the
    // block's: 10% in a region 200 wide is 20, even if the block is only 100 wide.
    auto const inset = [&](std::optional<Relative> const& side) { return side ? in_width(*side) : 0; };
    open.left = inset(block.inset.left);
    open.right = inset(block.inset.right);
    open.top = inset(block.inset.top);
    open.bottom = inset(block.inset.bottom);
    auto const& stroke = block.stroke;
    if (block.fill || stroke.left || stroke.top || stroke.right || stroke.bottom)
        open.border = std::make_shared<Border const>(Border {
            .fill = block.fill,
            .left = stroke_of(stroke.left, text_size()),
            .top = stroke_of(stroke.top, text_size()),
            .right = stroke_of(stroke.right, text_size()),
            .bottom = stroke_of(stroke.bottom, text_size()),
        });
    // This reads the edges and sizes of `open`, so it must come before the move below. A block 500
    // high in a region of 400, with 20 at top and bottom, leaves 360 for its body.
    auto const inner = Region {
        open.width.value_or(region_.width) - open.left - open.right,
        open.height ? std::min(*open.height, region_.height) - open.top - open.bottom : region_.height, // nothing is higher than its page
    };
    add_container(std::move(open), children_of(block.body, styles_, inner));
}

// The children stay in one flat list, with OpenChild and CloseChild as brackets around those
// inside, so every open needs its close. What is inside goes in without add(): its alignment was
// settled in its own column and must not change vertical_share_ here. The callers in this file run
// begin_block() first.
void Composer::add_container(OpenChild open, Children inside)
{
    add(std::move(open));
    mark_other_text();
    children_.insert(children_.end(), std::make_move_iterator(inside.begin()), std::make_move_iterator(inside.end()));
    add(CloseChild {});
    after_paragraph_ = false;
}

// A block of its own, with ordinary spaces around it. The spaces of what it holds end at its edges.
void Composer::set(element::Layout const& layout)
{
    begin_block();
    Asker asker(stage_, styles_, { stage_.workshop.source, stage_.record.last_element });
    auto arguments = Arguments { { { .value = size_value({ region_.width, region_.height }) } }, content_->span };
    auto value = layout.code(std::move(arguments), asker);
    if (!value) {
        stage_.workshop.mistakes.add(std::move(value).error());
        return;
    }
    // Unlike children_of(), this hands on kind_ and aligned_. Paragraphs from the code are thus
    // counted, or not, as they would be if they stood here directly.
    Composer inner(stage_, region_, kind_); // no page ends inside of it by a break
    inner.aligned_ = aligned_;
    add_container({ .above = paragraph_space(), .below = paragraph_space() }, inner.compose(display(*value, content_->span), styles_));
}

void Composer::set(element::Pad const& pad)
{
    begin_block();
    auto side = [&](std::optional<Relative> const& length) { return length ? in_width(*length) : 0; };
    auto open = OpenChild { .left = side(pad.left), .right = side(pad.right), .top = side(pad.top), .bottom = side(pad.bottom) };
    open.above = open.below = paragraph_space();
    // In a region 300 wide, 10% on the left and 20 on the right leave 250 for the body.
    auto const inner = Region { region_.width - open.left - open.right, region_.height };
    add_container(std::move(open), children_of(pad.body, styles_, inner));
}

void Composer::set(element::Align const& align)
{
    // The text before must end while aligned_ is still at its old value. The body then stays in
    // this column and this walk, and Ending::Align takes the count down again.
    begin_block();
    ++aligned_;
    after_paragraph_ = false;
    enter_until_end(Ending::Align, align.body, inner_styles(content_, styles_, stage_.workshop.styles));
}

void Composer::set(element::Box const& box)
{
    auto const width = box.width ? std::optional(in_width(*box.width)) : std::nullopt;
    auto const height = box.height ? std::optional(in_height(*box.height)) : std::nullopt;
    auto children = children_of(box.body, styles_, { width.value_or(region_.width), height.value_or(region_.height) });
    // The lines must be broken first: whether the box holds a single line is asked below. With
    // several lines or children, `below` stays 0 and the box stands with its lower edge on the
    // baseline.
    break_lines(children, stage_.workshop);

    auto inset = Inset {};
    auto const* text = children.size() == 1 ? std::get_if<TextChild>(&children[0].kind) : nullptr;
    auto const* picture = children.size() == 1 ? std::get_if<FrameChild>(&children[0].kind) : nullptr;
    if (!height && text && text->lines->size() == 1)
        inset.below = text->lines->front().below; // its words stand on the baseline of those around it
    else if (!height && picture)
        inset.below = lower_edge(); // so that a picture 1em high keeps the line as it is
    auto frame = stacked(children, width.value_or(endless), height);
    // Both parts together make up the height: a frame 12 high with 3 below the baseline rises 9
    // above it.
    inset.above = frame.frame->size.height - inset.below;
    inset.frame = std::move(frame.frame);
    text_.add_inset(std::move(inset), styles_);
    for (auto& rider : frame.riders)
        add_rider(std::move(rider.rider));
}

double Composer::lower_edge() const
{
    auto const* edge = std::get_if<Length>(&styles_.text->bottom_edge);
    // The setting counts upwards from the baseline and the result downwards: -0.2em at size 10
    // gives 2. An edge that is not stated as a length counts as 0.
    return edge ? -at_size(*edge) : 0;
}

void Composer::set(element::Place const& place)
{
    begin_block();
    // The alignment must be in force both for the body and for share_of_width() below, which reads
    // styles_.
    auto const outer = std::exchange(styles_, aligned(place.alignment));
    auto frame = frame_of(place.body, styles_, region_);
    auto child = PlacedChild {
        .frame = std::move(frame.frame),
        .share = share_of_width(),
        .move = { in_width(place.dx), in_height(place.dy) },
        .riders = std::move(frame.riders),
    };
    if (place.alignment.vertical)
        child.vertical_share = vertical_share(*place.alignment.vertical);
    styles_ = outer;
    add(std::move(child));
}

void Composer::set(element::Move const& move)
{
    auto inner = frame_of(move.body, styles_, region_);
    auto const by = Point { in_width(move.dx), in_height(move.dy) };
    // The frame keeps the size it had, so what follows stands as if nothing had moved. The riders
    // go along by the same distance to stay with what they belong to.
    auto frame = Frame { inner.frame->size, { { by, Group { inner.frame } } } };
    add_frame({ std::make_shared<Frame const>(std::move(frame)), moved(std::move(inner.riders), by) });
}

// What turns is laid out as wide as it likes: a title runs down the spine in one line.
void Composer::set(element::Rotate const& rotate)
{
    auto inner = frame_of(rotate.body, styles_, {});
    auto const size = inner.frame->size;
    auto const angle = rotate.angle.degrees * std::numbers::pi / 180;
    auto const sine = std::sin(angle), cosine = std::cos(angle);
    // With reflow the frame grows to the upright box around the turned one: 100 by 20, turned by
    // 90 degrees, takes up 20 by 100. Otherwise it still counts as 100 by 20.
    auto const outer = rotate.reflow
        ? Size { std::abs(size.width * cosine) + std::abs(size.height * sine), std::abs(size.width * sine) + std::abs(size.height * cosine) }
        : size;
    auto const center = Point { size.width / 2, size.height / 2 };
    // The shift brings the centre of the content to the centre of the outer frame. For 100 by 20
    // at 90 degrees with reflow, tx is 10 + 10 = 20 and ty is 50 - 50 = 0, so the centre (50, 10)
    // lands on (10, 50).
    auto const turn = Transform {
        .sx = cosine,
        .kx = -sine,
        .ky = sine,
        .sy = cosine,
        .tx = outer.width / 2 - center.x * cosine + center.y * sine,
        .ty = outer.height / 2 - center.x * sine - center.y * cosine,
    };
    auto frame = Frame { outer, { { {}, Group { inner.frame, turn } } } };
    add_frame({ std::make_shared<Frame const>(std::move(frame)), std::move(inner.riders) });
}

}
