/*
 * Works out what an operator makes of two dynamic values. operate switches on the operator and
 * hands sums, products and quotients to one helper each, membership to contains and order to
 * compare; negate handles the minus with a single operand. A helper answers with an empty optional
 * when it has no rule for the two kinds or the result doesn't fit, and operate turns that into a
 * sentence that names both operands. Inside a helper the order of the cases matters, because
 * number also accepts whole numbers and would take them away from exact arithmetic.
 */
#include "typst/eval/operators.hpp"

#include "typst/model/content.hpp"

#include <algorithm>
#include <optional>
#include <string>

namespace folvane::typst {

namespace {

using syntax::Operator;

// What counts as a length with a ratio: each of them alone, too.
std::optional<Relative> relative(Value const& value)
{
    if (auto const* length = value.as<Length>())
        return Relative { 0, *length };
    if (auto const* ratio = value.as<Ratio>())
        return Relative { ratio->value, {} };
    auto const* both = value.as<Relative>();
    return both ? std::optional(*both) : std::nullopt;
}

// Whole numbers are widened to double, which is exact only up to 2^53. Arithmetic that must stay
// whole therefore tests for two whole numbers before it calls this.
std::optional<double> number(Value const& value)
{
    if (auto const* whole = value.as<std::int64_t>())
        return static_cast<double>(*whole);
    auto const* real = value.as<double>();
    return real ? std::optional(*real) : std::nullopt;
}

// Of equal kinds comes the same kind again: two lengths add up to a length.
Value simplest(Relative const& sum, Value const& left, Value const& right)
{
    // 2pt + 3pt stays a length and 20% + 30% a ratio, but 50% + 2pt has to stay a Relative. The
    // kinds of the operands decide, not whether a part of the sum is zero.
    if (left.is<Length>() && right.is<Length>())
        return sum.length;
    return left.is<Ratio>() && right.is<Ratio>() ? Value(Ratio { sum.ratio }) : Value(sum);
}

// The sign is 1 or -1, so sums and differences share this code: 50% + 3pt less 20% + 1pt gives 30%
// + 2pt. Points and em stay apart because no text size is known here.
Relative plus(Relative left, Relative right, double sign)
{
    return { left.ratio + sign * right.ratio, { left.length.points + sign * right.length.points, left.length.em + sign * right.length.em } };
}

// A length, share, angle or fraction times a number.
std::optional<Value> scaled(Value const& value, double factor)
{
    if (auto const* length = value.as<Length>())
        return Length { length->points * factor, length->em * factor };
    if (auto const* ratio = value.as<Ratio>())
        return Ratio { ratio->value * factor };
    if (auto const* both = value.as<Relative>())
        return Relative { both->ratio * factor, { both->length.points * factor, both->length.em * factor } };
    if (auto const* fraction = value.as<Fraction>())
        return Fraction { fraction->value * factor };
    if (auto const* angle = value.as<Angle>())
        return Angle { angle->degrees * factor };
    // Plain numbers, texts and lists end here, too. For multiply the empty answer is the signal to
    // try repeating instead.
    return std::nullopt;
}

// The two may come in either order. With two lengths or two colors one of the pointers stays null,
// and there is no stroke.
std::optional<StrokeSetting> stroke(Value const& left, Value const& right)
{
    auto const* thickness = left.is<Length>() ? left.as<Length>() : right.as<Length>();
    auto const* color = left.is<Color>() ? left.as<Color>() : right.as<Color>();
    return thickness && color ? std::optional(StrokeSetting { *color, *thickness }) : std::nullopt;
}

// An overflow gives an empty result, not a wrapped number, so 9223372036854775807 + 1 becomes a
// failure in operate. Any operation other than Add and Subtract is taken as a multiplication.
std::optional<Value> whole_numbers(Operator operation, std::int64_t left, std::int64_t right)
{
    std::int64_t result = 0;
    auto const overflows = operation == Operator::Add ? __builtin_add_overflow(left, right, &result)
        : operation == Operator::Subtract             ? __builtin_sub_overflow(left, right, &result)
                                                      : __builtin_mul_overflow(left, right, &result);
    return overflows ? std::nullopt : std::optional<Value>(result);
}

std::optional<Value> add(Value const& left, Value const& right)
{
    // Has to come before number: otherwise 1 + 2 would be a double and lose the overflow check.
    if (left.is<std::int64_t>() && right.is<std::int64_t>())
        return whole_numbers(Operator::Add, *left.as<std::int64_t>(), *right.as<std::int64_t>());
    if (auto const a = number(left), b = number(right); a && b)
        return *a + *b;
    if (auto const a = relative(left), b = relative(right); a && b)
        return simplest(plus(*a, *b, 1), left, right);
    if (left.is<Fraction>() && right.is<Fraction>())
        return Fraction { left.as<Fraction>()->value + right.as<Fraction>()->value };
    if (auto const both = stroke(left, right))
        return *both;
    if (left.is<Text>() && right.is<Text>())
        return Text(std::string(*left.as<Text>()) + std::string(*right.as<Text>()));
    // Content joins with content, text or none, whichever side it stands on; content + 3 is
    // refused. Two texts were dealt with above and remain a text.
    if (left.is<Content>() || right.is<Content>()) {
        auto const may_join = [](Value const& value) { return value.is<Content>() || value.is<Text>() || value.is<None>(); };
        return may_join(left) && may_join(right) ? std::optional<Value>(make_sequence({ display(left), display(right) })) : std::nullopt;
    }
    if (left.is<Array>() && right.is<Array>()) {
        // A copy, so the left operand keeps its own items, and adding a list to itself doesn't
        // read from the vector that is growing.
        auto items = left.as<Array>()->items();
        auto const& more = right.as<Array>()->items();
        items.insert(items.end(), more.begin(), more.end());
        return Array(std::move(items));
    }
    if (left.is<Dictionary>() && right.is<Dictionary>()) {
        auto entries = *left.as<Dictionary>();
        for (auto const& entry : right.as<Dictionary>()->entries())
            entries.insert(entry.key, entry.value);
        return entries;
    }
    if (left.is<Alignment>() && right.is<Alignment>()) {
        auto const a = *left.as<Alignment>(), b = *right.as<Alignment>();
        // Each axis can be given once. A horizontal and a vertical part combine, but two parts on
        // the same axis contradict each other and are refused.
        if ((a.horizontal && b.horizontal) || (a.vertical && b.vertical))
            return std::nullopt;
        return Alignment { a.horizontal ? a.horizontal : b.horizontal, a.vertical ? a.vertical : b.vertical };
    }
    return std::nullopt;
}

// Tries the kinds in the same order as add, for the same reason. Texts, lists, dictionaries and
// content have no difference and fall through to the empty result.
std::optional<Value> subtract(Value const& left, Value const& right)
{
    if (left.is<std::int64_t>() && right.is<std::int64_t>())
        return whole_numbers(Operator::Subtract, *left.as<std::int64_t>(), *right.as<std::int64_t>());
    if (auto const a = number(left), b = number(right); a && b)
        return *a - *b;
    if (auto const a = relative(left), b = relative(right); a && b)
        return simplest(plus(*a, *b, -1), left, right);
    if (left.is<Fraction>() && right.is<Fraction>())
        return Fraction { left.as<Fraction>()->value - right.as<Fraction>()->value };
    return std::nullopt;
}

// A text or a list, several times over.
std::optional<Value> repeated(Value const& value, std::int64_t times)
{
    constexpr std::size_t most = 1'000'000;
    auto const* text = value.as<Text>();
    auto const* array = value.as<Array>();
    // Bytes for a text, items for a list. A value of another kind gets 0 and is turned away by the
    // next test.
    auto const length = text ? text->view().size() : array ? array->items().size()
                                                           : 0;
    if ((!text && !array) || times < 0 || length * static_cast<std::size_t>(std::min<std::int64_t>(times, most)) > most)
        return std::nullopt;
    std::string characters;
    std::vector<Value> items;
    // An empty text or list skips the loop, so even a huge number of times ends at once with an
    // empty result.
    for (std::int64_t i = 0; length > 0 && i < times; ++i) {
        if (text)
            characters += text->view();
        else
            items.insert(items.end(), array->items().begin(), array->items().end());
    }
    return text ? Value(Text(std::move(characters))) : Value(Array(std::move(items)));
}

std::optional<Value> multiply(Value const& left, Value const& right)
{
    if (left.is<std::int64_t>() && right.is<std::int64_t>())
        return whole_numbers(Operator::Multiply, *left.as<std::int64_t>(), *right.as<std::int64_t>());
    // At most one of the two is set after the next test, and it becomes the factor for the value
    // on the other side.
    auto const a = number(left), b = number(right);
    if (a && b)
        return *a * *b;
    // The first round takes the right side as the factor, the second the left. For 2 * 3pt the
    // first round finds neither a number nor a ratio on the right; the second scales 3pt by 2 and
    // gives 6pt.
    for (auto const& [one, other, factor] : { std::tuple(&left, &right, b), std::tuple(&right, &left, a) }) {
        if (factor)
            if (auto product = scaled(*one, *factor))
                return product;
        // Reached when the value can't be scaled: "ab" * 3 has the factor 3, but scaled has no
        // rule for texts, so the text is repeated to "ababab".
        if (auto const* times = other->as<std::int64_t>())
            return repeated(*one, *times);
        // A ratio works as a factor as well: 10pt * 50% gives 5pt.
        if (auto const* ratio = other->as<Ratio>())
            return scaled(*one, ratio->value);
    }
    return std::nullopt;
}

// How many times one goes into the other; only when both count in the same unit.
std::optional<double> quotient(Length left, Length right)
{
    // 10pt / 4pt is 2.5 and 3em / 2em is 1.5, but 10pt / 2em depends on the text size and stays
    // empty. A divisor of zero length must be ruled out before the call; operate does that.
    if (left.em == 0 && right.em == 0)
        return left.points / right.points;
    return left.points == 0 && right.points == 0 ? std::optional(left.em / right.em) : std::nullopt;
}

std::optional<Value> divide(Value const& left, Value const& right)
{
    // Division of numbers gives a double even for two whole ones: 7 / 2 is 3.5 and 6 / 2 is 3.0.
    // Other values are scaled by the inverse, so 10pt / 4 is 10pt times 0.25.
    if (auto const divisor = number(right)) {
        auto const dividend = number(left);
        return dividend ? *dividend / *divisor : scaled(left, 1 / *divisor);
    }
    if (left.is<Length>() && right.is<Length>())
        return quotient(*left.as<Length>(), *right.as<Length>());
    if (left.is<Ratio>() && right.is<Ratio>())
        return left.as<Ratio>()->value / right.as<Ratio>()->value;
    return std::nullopt;
}

bool is_zero(Value const& value)
{
    auto const* length = value.as<Length>();
    auto const* ratio = value.as<Ratio>();
    // An empty optional doesn't equal 0, so a value that is no number passes the first test. A
    // length is zero only when both its points and its em are.
    return number(value) == 0 || (length && *length == Length {}) || (ratio && ratio->value == 0);
}

// An empty answer means that the question makes no sense for these kinds, unlike false, which
// means not found. Dictionaries are searched by key, lists by equal items and texts by substring,
// so an empty text is found in any text.
std::optional<bool> contains(Value const& whole, Value const& part)
{
    if (auto const* dictionary = whole.as<Dictionary>(); dictionary && part.is<Text>())
        return dictionary->find(*part.as<Text>()) != nullptr;
    if (auto const* array = whole.as<Array>())
        return std::ranges::any_of(array->items(), [&](Value const& item) { return equal(item, part); });
    if (auto const* text = whole.as<Text>(); text && part.is<Text>())
        return text->view().find(*part.as<Text>()) != std::string_view::npos;
    return std::nullopt;
}

std::string sentence(Operator operation, Value const& left, Value const& right)
{
    // The operands change places between the sentences: one adds the right to the left, but
    // multiplies the left by the right.
    auto const a = described(left), b = described(right);
    switch (operation) {
    case Operator::Add:
        return "Folvane can't add " + b + " to " + a + ".";
    case Operator::Subtract:
        return "Folvane can't take " + b + " from " + a + ".";
    case Operator::Multiply:
        return "Folvane can't multiply " + a + " by " + b + ".";
    case Operator::Divide:
        return "Folvane can't divide " + a + " by " + b + ".";
    default:
        return "Folvane can't look for " + a + " in " + b + ".";
    }
}

}

// The order is partial because a double can be NaN, which is neither less than, equal to nor
// greater than anything. All four comparisons in operate are then false.
Result<std::partial_ordering> compare(Value const& left, Value const& right)
{
    if (auto const a = number(left), b = number(right); a && b)
        return *a <=> *b;
    // Compares byte by byte, without regard to language: "Z" comes before "a".
    if (left.is<Text>() && right.is<Text>())
        return left.as<Text>()->view() <=> right.as<Text>()->view();
    if (left.is<Ratio>() && right.is<Ratio>())
        return left.as<Ratio>()->value <=> right.as<Ratio>()->value;
    if (left.is<Length>() && right.is<Length>()) {
        auto const a = *left.as<Length>(), b = *right.as<Length>();
        // Equal parts cancel out: 1em + 2pt is shorter than 1em + 3pt at any text size. When both
        // parts differ, as with 1em and 10pt, the text size would decide.
        if (a.em == b.em)
            return a.points <=> b.points;
        if (a.points == b.points)
            return a.em <=> b.em;
        return fail("Without a text size Folvane can't tell which is longer, " + printed(left) + " or " + printed(right) + ". Make both absolute first.");
    }
    return fail("Folvane can't compare " + described(left) + " with " + described(right) + ".");
}

Result<Value> operate(Operator operation, Value const& left, Value const& right)
{
    std::optional<Value> result;
    switch (operation) {
    case Operator::Add:
        result = add(left, right);
        break;
    case Operator::Subtract:
        result = subtract(left, right);
        break;
    case Operator::Multiply:
        result = multiply(left, right);
        break;
    case Operator::Divide:
        // Tested before divide, which relies on it, and so that zero gets a message of its own.
        if (is_zero(right))
            return fail("Nothing can be divided by zero, as " + described(left) + " is here.");
        result = divide(left, right);
        break;
    case Operator::Equal:
        return equal(left, right);
    case Operator::Unequal:
        return !equal(left, right);
    case Operator::In:
    case Operator::NotIn:
        // The sides are swapped, since the container stands on the right of "in". For NotIn the
        // comparison with false turns the answer around.
        if (auto const found = contains(right, left))
            result = *found == (operation == Operator::In);
        break;
    case Operator::Less:
        return TRY(compare(left, right)) < 0;
    case Operator::LessEqual:
        return TRY(compare(left, right)) <= 0;
    case Operator::Greater:
        return TRY(compare(left, right)) > 0;
    case Operator::GreaterEqual:
        return TRY(compare(left, right)) >= 0;
    case Operator::And:
    case Operator::Or:
    case Operator::Not:
    case Operator::Assign:
        break;
    }
    if (!result)
        return fail(sentence(operation, left, right));
    return *std::move(result);
}

Result<Value> negate(Value const& value)
{
    // Goes through the checked subtraction because the smallest whole number has no positive
    // counterpart; negating it fails instead of overflowing.
    if (auto const* whole = value.as<std::int64_t>())
        return operate(Operator::Subtract, 0, *whole);
    if (auto const* real = value.as<double>())
        return -*real;
    if (auto negative = scaled(value, -1))
        return *std::move(negative);
    return fail("“-” needs a number or a length, not " + described(value) + ".");
}

}
