/*
 * Collects the pieces of a paragraph in the order they come. `last_` tells whether a space may
 * follow; one already added is taken out again when a forced break, a gap with a share or the end
 * comes after it. Riders refer to pieces by index, so taking out a space also shifts them.
 */
#include "typst/layout/text_collector.hpp"

#include "base/unicode.hpp"

#include <algorithm>
#include <utility>

namespace folvane::typst {

void TextCollector::add_text(Text const& text, Styles const& styles)
{
    add_ink(styles);
    auto shared = styles.text->capitals ? std::make_shared<std::string const>(upper_case(text, styles.text->language)) : text.shared();
    count(shared->size(), styles.text);
    pieces_.push_back(TextPiece { std::move(shared), styles.text });
}

void TextCollector::add_space(Styles const& styles)
{
    if (last_ != Last::Ink)
        return;
    static auto const space = std::make_shared<std::string const>(" ");
    last_ = Last::Space;
    space_ = pieces_.size();
    pieces_.push_back(TextPiece { space, styles.text });
}

void TextCollector::add_break(bool justify, Styles const& styles)
{
    drop_space();
    add_ink(styles);
    pieces_.push_back(Break { justify });
    last_ = Last::Nothing;
}

// A gap without a share leaves `last_` as it is: in space, gap, space the second space is left
// out, and the first can still be dropped from before the gap.
void TextCollector::add_gap(Gap gap, Styles const& styles)
{
    if (gap.share > 0) {
        drop_space();
        last_ = Last::Nothing;
    }
    if (!std::exchange(has_ink_, true))
        first_ = styles;
    pieces_.push_back(gap);
}

void TextCollector::add_inset(Inset inset, Styles const& styles)
{
    add_ink(styles);
    pieces_.push_back(std::move(inset));
}

void TextCollector::add_rider(Rider rider)
{
    // The index is read before the anchor is added, so it is the anchor's own.
    riders_.push_back({ pieces_.size(), std::move(rider) });
    pieces_.push_back(Anchor {});
}

void TextCollector::add_ink(Styles const& styles)
{
    if (!std::exchange(has_ink_, true))
        first_ = styles;
    last_ = Last::Ink;
}

// With the space at 3, a rider at 5 moves to 4. `last_` still says Space afterwards, so callers
// have to set it anew.
void TextCollector::drop_space()
{
    if (last_ != Last::Space)
        return;
    pieces_.erase(pieces_.begin() + static_cast<std::ptrdiff_t>(space_));
    for (auto& rider : riders_)
        if (rider.piece > space_)
            --rider.piece;
}

void TextCollector::count(std::size_t length, TextStyle const* style)
{
    auto const found = std::ranges::find(shares_, style, &Share::style);
    if (found != shares_.end())
        found->length += length;
    else
        shares_.push_back({ style, length });
}

Styles TextCollector::styles() const
{
    auto styles = first_;
    auto longest = std::size_t { 0 };
    // On a tie the style met first wins; without any text the first ink's style stays.
    for (auto const& share : shares_)
        if (share.length > longest) {
            longest = share.length;
            styles.text = share.style;
        }
    return styles;
}

TextCollector::Gathered TextCollector::take()
{
    // Ask for `styles()` before this, since the reset clears what it is worked out from.
    drop_space();
    auto gathered = Gathered { std::move(pieces_), std::move(riders_) };
    *this = TextCollector();
    return gathered;
}

}
