// Figures: a picture or a table with its caption, numbered among its like.
#include "typst/layout/asker.hpp"
#include "typst/layout/composer.hpp"

#include <algorithm>
#include <cmath>
#include <string>
#include <utility>

namespace folvane::typst {

void Composer::set(element::Figure const& figure)
{
    begin_block();
    auto const is_table = figure.kind == element::FigureKind::Table;
    auto const key = ledger_key(Counter { is_table ? Counter::Kind::Table : Counter::Kind::Image });
    auto& ledger = stage_.record.ledger;
    ledger.step(stage_.next_element().number, key);

    auto const centered = aligned({ Horizontal::Center, {} });
    auto const gap = 0.65 * text_size();
    auto caption = std::optional<Content>();
    auto room = region_;
    if (figure.caption) {
        stage_.record.read.insert(key);
        auto const number = " " + std::to_string(ledger.count(key)) + ": ";
        auto line = figure.supplement ? make_sequence({ *figure.supplement, make_text(number), *figure.caption })
                                      : make_sequence({ make_text((is_table ? "Table" : "Figure") + number), *figure.caption });
        caption = make_content(element::FigureCaption { std::move(line) }, content_->span);
        if (!is_table) // a high picture leaves room for its caption
            room.height -= gap + natural_size(try_out(stage_, *caption, centered, region_)).height;
    }

    Composer inner(stage_, region_);
    inner.styles_ = centered;
    inner.add_container({ .sticky = caption.has_value() }, children_of(figure.body, centered, room));
    if (caption) {
        inner.add(SpaceChild { gap });
        inner.run(*caption, centered);
        inner.end_text();
    }

    // An empty line parts it from the text. It takes up whole lines, so that what follows stands level with
    // the text of the facing page.
    auto const leading = at_size(styles_.paragraph->leading);
    auto const line = text_size() + leading;
    auto const space = SoftSpace { SoftSpace::Kind::Own, line + leading };
    auto open = OpenChild { .above = space, .below = space, .breakable = is_table, .line = line };
    if (is_table) {
        open.whole_lines = text_size();
    } else {
        break_lines(inner.children_, stage_.workshop);
        auto const height = natural_size(inner.children_).height;
        auto const whole = std::ceil((height + leading) / line - 0.01) * line - leading;
        inner.add(SpaceChild { std::max(0.0, std::min(whole, region_.height) - height) });
    }
    add_container(std::move(open), inner.take_children());
}

void Composer::set(element::FigureCaption const& caption)
{
    begin_block();
    add_container({}, children_of(caption.body, styles_, region_));
}

}
