/*
 * Walks through content and turns it, step by step, into the children of one column. take() makes
 * a step's element and styles the ones at hand, then either enters what a show rule gives into the
 * walk or calls the set() for that kind of element, which may add children, gather text or enter
 * more content. A body that needs something done at its end gets an entry in endings_ and an End
 * element behind it. Text has to be closed by end_text() before take_children(), as compose()
 * does.
 */
#include "typst/layout/composer.hpp"

#include "base/language.hpp"
#include "typst/layout/asker.hpp"

#include <cmath>
#include <utility>

namespace folvane::typst {

namespace {

// Both keep to a stack of two megabytes. No book comes near them.
constexpr int deepest_containers = 60;
constexpr int most_endings = 200;

}

Children Composer::compose(Content const& content, Styles const& styles)
{
    if (stage_.too_deep(stage_.containers, deepest_containers, content->span, "More than 60 containers lie one in another here."))
        return {};
    // The count lies on the stage because containers inside are composed by other Composers. The
    // return above comes before it, so a refused container leaves the count as it was.
    ++stage_.containers;
    run(content, styles);
    end_text();
    --stage_.containers;
    return take_children();
}

Children Composer::take_children()
{
    // Open endings and aligned_ carry over into the next column, while vertical_share_ starts
    // again at 0, so centred content there gets an AlignChild of its own.
    after_paragraph_ = shows_anything_ = false;
    vertical_share_ = 0;
    return std::exchange(children_, {});
}

void Composer::run(Content content, Styles const& styles)
{
    Walk walk(std::move(content), styles, stage_.workshop.styles);
    auto* outer = std::exchange(walk_, &walk);
    while (auto const step = walk.next())
        take(step, walk);
    walk_ = outer;
}

void Composer::take(Walk::Step const& step, Walk& walk)
{
    if (stage_.gave_up)
        return;
    // A set() may call run(), which comes back here with other content. So all three are kept on
    // the stack and put back below.
    auto* outer_walk = std::exchange(walk_, &walk);
    auto const outer_content = std::exchange(content_, *step.content);
    auto const outer_styles = std::exchange(styles_, step.styles);

    auto const* rule = content_->as<element::Par>() ? nullptr : rule_for(content_, styles_);
    if (rule) {
        Asker asker(stage_, styles_, { stage_.workshop.source, stage_.record.last_element });
        if (auto shown = typst::shown(*rule, content_, asker))
            enter(*std::move(shown), styles_);
        else
            stage_.workshop.mistakes.add(std::move(shown).error());
    } else {
        if (!content_->label.name.empty() && !content_->as<element::Metadata>())
            meet(content_);
        content_->element.visit([&](auto const& element) { set(element); });
    }

    styles_ = outer_styles;
    content_ = outer_content;
    walk_ = outer_walk;
}

void Composer::enter_changed(Content const& body)
{
    enter(body, inner_styles(content_, styles_, stage_.workshop.styles));
}

void Composer::set(element::SmallCaps const& small_caps)
{
    auto& workshop = stage_.workshop;
    // Small capitals within small capitals take this way too; otherwise text of size 10 would
    // shrink to 8 and then to 6.4.
    if (styles_.text->capitals || workshop.caches.small_capitals.suit(styles_.text, workshop.world))
        return enter_changed(small_caps.body);
    TextSettings const smaller { .size = Length { 0, 0.8 }, .tracking = Length { 0, std::max(0.06, styles_.text->tracking.em) }, .capitals = true };
    enter(small_caps.body, workshop.styles.apply(std::make_shared<Change const>(smaller), styles_));
}

void Composer::enter_until_end(Ending ending, Content body, Styles const& styles)
{
    static auto const end = make_content(element::End {});
    if (stage_.too_deep(static_cast<int>(endings_.size()), most_endings, content_->span, "Too much is nested one in another here. Does this code give itself again?"))
        return;
    endings_.push_back(ending);
    // The walk gives first what was entered last, so the end goes in before the body. It pairs
    // with the ending pushed above, the innermost one when its turn comes.
    enter(end, styles_);
    enter(std::move(body), styles);
}

void Composer::set(element::End const&)
{
    if (endings_.empty())
        return;
    auto const ending = endings_.back();
    switch (ending) {
    case Ending::Code:
        break;
    case Ending::Link:
        add_rider(LinkEnd {});
        break;
    case Ending::Paragraph:
        end_text();
        break;
    case Ending::Align:
        // The last paragraph must end before aligned_ goes down, or it would be taken for one
        // outside the alignment.
        end_text();
        after_paragraph_ = false;
        --aligned_;
        break;
    }
    endings_.pop_back();
}

void Composer::set(element::Styled const& styled)
{
    // Of these only the settings of pages and of the document arrive here; the walk has applied all others.
    if (!pages_)
        return;
    if (auto const* page = std::get_if<PageSettings>(&styled.change->kind)) {
        end_text();
        pages_->page_settings(*page, styles_);
    } else if (auto const* document = std::get_if<DocumentSettings>(&styled.change->kind)) {
        pages_->document_settings(*document);
    }
}

void Composer::set(element::PageBreak const& page_break)
{
    end_text();
    if (pages_)
        pages_->page_break(page_break);
}

double Composer::in_width(Relative length) const
{
    // In an endless region a ratio counts for nothing: 50% + 10 gives 10. Multiplied by infinity,
    // even 0% would yield no number.
    return length.at(text_size(), std::isinf(region_.width) ? 0 : region_.width);
}

double Composer::in_height(Relative length) const
{
    return length.at(text_size(), std::isinf(region_.height) ? 0 : region_.height);
}

bool Composer::right_to_left() const
{
    return is_right_to_left(styles_.text->language);
}

double Composer::share_of_width() const
{
    switch (styles_.block->alignment.horizontal.value_or(Horizontal::Start)) {
    case Horizontal::Start:
        return right_to_left() ? 1 : 0;
    case Horizontal::Left:
        return 0;
    case Horizontal::Center:
        return 0.5;
    case Horizontal::Right:
        return 1;
    case Horizontal::End:
        return right_to_left() ? 0 : 1;
    }
    return 0;
}

void Composer::add(decltype(Child::kind) child)
{
    shows_anything_ |= !std::holds_alternative<RiderChild>(child);
    auto const in_the_flow = std::holds_alternative<TextChild>(child) || std::holds_alternative<FrameChild>(child) || std::holds_alternative<OpenChild>(child);
    if (in_the_flow) {
        constexpr double shares[] = { 0, 0.5, 1 };
        auto const share = shares[static_cast<std::size_t>(styles_.block->alignment.vertical.value_or(Vertical::Top))];
        // Only a step further down gets an AlignChild. Shares of 0, 0.5, 0.5, 1, 0 put one before
        // the second and the fourth child; the fall back to 0 adds none but is remembered, so a
        // later 0.5 gets one again.
        if (share > std::exchange(vertical_share_, share))
            children_.push_back({ AlignChild { share }, stage_.record.last_element });
    }
    children_.push_back({ std::move(child), stage_.record.last_element });
}

Styles Composer::aligned(Alignment alignment) const
{
    return stage_.workshop.styles.apply(std::make_shared<Change const>(Change { AlignSettings { alignment } }), styles_);
}

void Composer::begin_block()
{
    // Text gathered so far must become a child before the block does, or it would stand below it.
    end_text();
    holds_blocks_ = true;
    if (lone_text_)
        std::exchange(lone_text_, nullptr)->first_line_indent = lone_indent_;
}

void Composer::add_frame(StackedFrame frame)
{
    begin_block();
    after_paragraph_ = false;
    add(FrameChild { std::move(frame.frame), share_of_width(), paragraph_space(), paragraph_space(), std::move(frame.riders) });
}

Children Composer::children_of(Content const& content, Styles const& styles, Region region)
{
    // A fresh Composer has no PageListener and no open endings: a page break inside merely ends
    // the paragraph.
    return Composer(stage_, region).compose(content, styles);
}

StackedFrame Composer::frame_of(Content const& content, Styles const& styles, Region region, std::optional<double> width, std::optional<double> height)
{
    auto children = children_of(content, styles, { width.value_or(region.width), height.value_or(region.height) });
    break_lines(children, stage_.workshop);
    // Lines break at the region's width, but without a stated width the frame shrinks to its
    // widest strip.
    return stacked(children, width.value_or(endless), height);
}

}
