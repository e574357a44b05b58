// Figures: a picture or a table with its caption, numbered among its like.
#include "typst/layout/composer.hpp"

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
    Composer inner(stage_, region_);
    inner.styles_ = centered;
    inner.add_container({}, children_of(figure.body, centered, region_));
    if (figure.caption) {
        stage_.record.read.insert(key);
        auto const number = (is_table ? "Table " : "Figure ") + std::to_string(ledger.count(key)) + ": ";
        auto line = make_sequence({ make_text(number), *figure.caption });
        inner.add(SpaceChild { 0.65 * text_size() });
        inner.run(make_content(element::FigureCaption { std::move(line) }, content_->span), centered);
        inner.end_text();
    }
    add_container({ .above = paragraph_space(), .below = paragraph_space(), .breakable = false }, inner.take_children());
}

void Composer::set(element::FigureCaption const& caption)
{
    begin_block();
    add_container({}, children_of(caption.body, styles_, region_));
}

}
