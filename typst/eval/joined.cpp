/*
 * Gathers values or pieces into a stack of levels, where each setting opens a new level for what
 * comes after it. A level holds one plain value until content has to follow it; from then on it
 * holds pieces. The end folds the levels from the innermost outwards, wrapping each in its
 * setting, and empties the stack, so it has to be the last call.
 */
#include "typst/eval/joined.hpp"

#include "typst/eval/operators.hpp"

#include <utility>

namespace folvane::typst {

Result<void> Joined::add(Value value)
{
    auto& [change, before, pieces] = here();
    if (value.is<None>())
        return {};
    if (pieces.empty() && before.is<None>()) {
        before = std::move(value);
        return {};
    }
    // Only these three types grow: "a" and "b" give "ab", but 1 and 2 fail below instead of giving
    // 3.
    auto const grows = value.is<Text>() || value.is<Array>() || value.is<Dictionary>();
    if (pieces.empty() && grows && before.type() == value.type()) {
        before = TRY(operate(syntax::Operator::Add, before, value));
        return {};
    }
    auto const is_text = [](Value const& value) { return value.is<Content>() || value.is<Text>(); };
    if (!is_text(value) || (pieces.empty() && !is_text(before)))
        return fail("Folvane can't join " + described(value) + " to " + (pieces.empty() ? described(before) : "the text before it") + ".");
    // The plain value becomes the first piece, so the order is kept.
    if (pieces.empty())
        pieces.push_back(display(std::exchange(before, {})));
    pieces.push_back(display(value));
    return {};
}

void Joined::add_piece(Content piece)
{
    auto& pieces = here().pieces;
    auto const is_space = piece->as<element::Space>() != nullptr;
    if (!pieces.empty() && (is_space || piece->as<element::ParagraphBreak>())) {
        auto const& last = *pieces.back();
        if (last.as<element::ParagraphBreak>() || (is_space && (last.as<element::Space>() || last.as<element::LineBreak>())))
            return;
        // Only a paragraph break gets here with a space before it, and it replaces that space.
        if (last.as<element::Space>())
            pieces.pop_back();
    }
    if (!piece->empty())
        pieces.push_back(std::move(piece));
}

// Looks only behind the latest setting, and passes over spaces.
bool Joined::add_label(Label label)
{
    for (auto piece = here().pieces.rbegin(); piece != here().pieces.rend(); ++piece) {
        if ((*piece)->as<element::Space>())
            continue;
        *piece = with_label(*piece, std::move(label));
        return true;
    }
    return false;
}

void Joined::change(std::shared_ptr<Change const> change)
{
    if (change)
        levels_.push_back({ .change = std::move(change) });
}

Result<Value> Joined::finish()
{
    while (true) {
        // Popped before add() runs, so that the styled content lands in the level outside. With
        // "a", a setting and "b", the styled "b" follows "a".
        auto level = std::move(levels_.back());
        levels_.pop_back();
        auto value = level.pieces.empty() ? std::move(level.value) : Value(make_sequence(std::move(level.pieces)));
        if (levels_.empty())
            return value;
        auto content = display(value);
        if (!content->empty())
            TRY(add(make_content(element::Styled { std::move(level.change), std::move(content) })));
    }
}

}
