// The functions and constants that every source knows.
#include "base/hash.hpp"
#include "base/unicode.hpp"
#include "typst/eval/given.hpp"
#include "typst/eval/library.hpp"
#include "typst/eval/operators.hpp"
#include "typst/eval/pattern.hpp"
#include "typst/model/elements.hpp"
#include "typst/numbering.hpp"

#include <algorithm>
#include <charconv>
#include <cmath>
#include <unordered_map>

namespace folvane::typst {

namespace {

// Colours

std::optional<Color> hexadecimal_color(std::string_view text)
{
    if (text.starts_with('#'))
        text.remove_prefix(1);
    auto const length = text.size();
    // In the short form each digit stands for a doubled one: #f80 is read as ff, 88 and 00, which
    // gives 1, about 0.53 and 0. A fourth part, if there is one, is the opacity, which is
    // otherwise 1.
    auto const is_short = length == 3 || length == 4;
    if (!is_short && length != 6 && length != 8)
        return std::nullopt;
    double parts[4] = { 0, 0, 0, 1 };
    for (std::size_t i = 0; i < (is_short ? length : length / 2); ++i) {
        auto const digits = is_short ? std::string(2, text[i]) : std::string(text.substr(2 * i, 2));
        unsigned part = 0;
        auto const [end, fault] = std::from_chars(digits.data(), digits.data() + 2, part, 16);
        // Both digits must have been used up. For "1g" from_chars reports no fault but stops after
        // the 1.
        if (fault != std::errc() || end != digits.data() + 2)
            return std::nullopt;
        parts[i] = part / 255.0;
    }
    return Color { ColorSpace::Rgb, { parts[0], parts[1], parts[2] }, parts[3] };
}

// A type of its own, so that reading an argument as a part of a colour can follow other rules than
// reading a plain number.
struct ColorPart {
    double value = 0;
};

}

template <> struct Field<ColorPart> {
    static constexpr std::string_view takes = "a share such as 30% or a number from 0 to 255";
    static bool read(Value const& value, ColorPart& field)
    {
        auto const* ratio = value.as<Ratio>();
        auto const* whole = value.as<std::int64_t>();
        // A whole number counts in steps of 255, so 51 gives 0.2, just as 20% does, and 1 is
        // nearly nothing rather than full. Any other kind of value becomes -1, which the range
        // below refuses.
        field.value = ratio ? ratio->value : whole ? static_cast<double>(*whole) / 255
                                                   : -1;
        return field.value >= 0 && field.value <= 1;
    }
};

namespace {

Outcome<Value> rgb(Given& given)
{
    // Taken as it is, because only its kind tells whether a whole colour in a text or the first of
    // three parts was given.
    auto const first = TRY(given.take<Value>());
    if (auto const* text = first.as<Text>()) {
        if (auto const color = hexadecimal_color(*text))
            return *color;
        return given.fail("“" + std::string(*text) + "” is no colour. Colours are written like #8a6a3d.");
    }
    ColorPart red;
    if (!read_field(first, red))
        return given.fail("“rgb” needs a colour such as \"#8a6a3d\", not " + described(first) + ".");
    auto const green = TRY(given.take<ColorPart>()), blue = TRY(given.take<ColorPart>());
    return Color { ColorSpace::Rgb, { red.value, green.value, blue.value } };
}

Outcome<Value> luma(Given& given) { return Color { ColorSpace::Luma, { TRY(given.take<ColorPart>()).value } }; }

Outcome<Value> cmyk(Given& given)
{
    Color color { ColorSpace::Cmyk };
    // Filled in the order of the arguments; each part follows the same rule as in `rgb`, and a
    // missing one fails.
    for (auto& part : color.parts)
        part = TRY(given.take<ColorPart>()).value;
    return color;
}

// Texts and numbers

Outcome<Value> str(Given& given)
{
    auto const value = TRY(given.take<Value>());
    // A text comes back unchanged, so `str` can be applied twice without harm.
    if (value.is<Text>())
        return value;
    if (auto const* label = value.as<Label>())
        return label->name;
    if (value.is<std::int64_t>() || value.is<double>())
        return Text(printed(value));
    return given.fail("“str” makes a text of a number or a label, not of " + described(value) + ".");
}

Outcome<Value> numbering(Given& given)
{
    auto const pattern = TRY(given.take<Text>());
    return Text(number_text(pattern, TRY(given.take<std::int64_t>())));
}

Outcome<Value> upper(Given& given)
{
    auto const value = TRY(given.take<Value>());
    // A text is changed at once. Content keeps its letters and is wrapped in a setting for
    // capitals instead.
    if (auto const* text = value.as<Text>())
        return Text(upper_case(*text));
    if (!value.is<Content>())
        return given.fail("“upper” needs a text or other content, not " + described(value) + ".");
    return make_content(element::Styled { std::make_shared<Change const>(TextSettings { .capitals = true }), *value.as<Content>() }, given.span());
}

Outcome<Value> regex(Given& given)
{
    auto const source = TRY(given.take<Text>());
    // compile_pattern knows nothing of the source, so placed() adds where a mistake in the pattern
    // was met.
    return TRY(given.placed(compile_pattern(source)));
}

Outcome<Value> label(Given& given)
{
    auto const name = TRY(given.take<Text>());
    if (name.empty())
        return given.fail("A label needs a name.");
    return Label { name };
}

Outcome<Value> type(Given& given) { return TRY(given.take<Value>()).type(); }

// Arithmetic

Outcome<Value> is_even(Given& given) { return TRY(given.take<std::int64_t>()) % 2 == 0; }

Outcome<Value> maximum(Given& given)
{
    auto greatest = TRY(given.take<Value>());
    // Needs at least one value. The comparison itself may fail, and of equal values the first one
    // stays: for 3, 7, 5 the greatest goes from 3 to 7 and remains there.
    while (auto const next = TRY(given.take_if_there<Value>()))
        if (TRY(given.placed(compare(*next, greatest))) > 0)
            greatest = *next;
    return greatest;
}

Outcome<Value> ceiling(Given& given)
{
    auto const number = std::ceil(TRY(given.take<double>()));
    // The largest 64-bit whole number is about 9.22e18, and converting anything beyond it is
    // undefined. The negated comparison also catches NaN.
    if (!(std::abs(number) < 9e18))
        return given.fail("“calc.ceil” can't give a number as large as this.");
    return static_cast<std::int64_t>(number);
}

// The document

Outcome<Value> here(Given& given) { return TRY(given.surroundings())->here(); }

Outcome<Value> query(Given& given)
{
    auto const selector = TRY(given.take<Selector>());
    std::vector<Value> found;
    // surroundings() can fail, and then `query` fails with it.
    for (auto& content : TRY(given.surroundings())->query(selector))
        found.push_back(std::move(content));
    return Array(std::move(found));
}

Outcome<Value> measure(Given& given)
{
    auto const content = TRY(given.take<Content>());
    auto const width = TRY(given.named<std::optional<Length>>("width"));
    auto* surroundings = TRY(given.surroundings());
    std::optional<double> points;
    // The name may be left out, or its value may hold no length; in both cases measuring gets no
    // width. A length may have a part in em, which becomes points only with the present size of
    // the text.
    if (width && *width)
        points = (*width)->at(surroundings->styles().text->size);
    return size_value(surroundings->measure(content, points));
}

Outcome<Value> selector(Given& given) { return TRY(given.take<Selector>()); }

Outcome<Value> state(Given& given)
{
    auto const key = TRY(given.take<Text>());
    // Without a second argument the state starts from none.
    return State { key, std::make_shared<Value const>(TRY(given.take_if_there<Value>()).value_or(Value())) };
}

Outcome<Value> counter(Given& given)
{
    auto const what = TRY(given.take<Value>());
    if (auto const* name = what.as<Text>())
        return Counter { Counter::Kind::Named, *name };
    auto const* function = what.as<Function>();
    // Pages and notes are recognised by the name of the function given; any other value gets an
    // empty name here and goes on to the test below.
    auto const name = function ? function->code->name() : std::string_view();
    if (name == "page")
        return Counter { Counter::Kind::Page };
    if (name == "footnote")
        return Counter { Counter::Kind::Footnote };
    auto const* selector = what.as<Selector>();
    // Only a selector with a single alternative will do, as a counter belongs to one kind of
    // figure. The kind `table` has its own counter, and every other function counts as an image.
    auto const* figures = selector && selector->alternatives.size() == 1 ? std::get_if<Selector::Kind>(&selector->alternatives[0]) : nullptr;
    if (figures && figures->figure)
        return Counter { figures->figure->name == "table" ? Counter::Kind::Table : Counter::Kind::Image };
    return given.fail("Folvane can count pages, notes, figures of one kind and what has a name of its own, not " + described(what) + ".");
}

// The tables of these last as long as the program, which BuiltinFunction and the library rely on:
// they keep references and views into them.
struct Builtin {
    std::string_view name;
    Outcome<Value> (*run)(Given& given);
};
constexpr Builtin builtins[] = { { "rgb", rgb }, { "luma", luma }, { "cmyk", cmyk }, { "numbering", numbering }, { "upper", upper }, { "regex", regex },
    { "type", type }, { "here", here }, { "query", query }, { "measure", measure } };
// The full name serves for the messages and the hash; make_library cuts off “calc.” when it fills
// the module.
constexpr Builtin calculations[] = { { "calc.even", is_even }, { "calc.max", maximum }, { "calc.ceil", ceiling } };
constexpr Builtin makers[] = { { "str", str }, { "label", label }, { "selector", selector }, { "state", state }, { "counter", counter } }; // of a type of that name

// These can be named but not called, since make_of_type finds no maker for them.
constexpr std::string_view other_types[] = { "bool", "int", "float", "length", "ratio", "relative", "fraction", "color", "content", "array", "dictionary",
    "function", "arguments" };

// Each sets one axis only and leaves the other empty.
constexpr std::pair<std::string_view, Alignment> alignments[] = { { "start", { Horizontal::Start, {} } }, { "left", { Horizontal::Left, {} } },
    { "center", { Horizontal::Center, {} } }, { "right", { Horizontal::Right, {} } }, { "end", { Horizontal::End, {} } }, { "top", { {}, Vertical::Top } },
    { "horizon", { {}, Vertical::Horizon } }, { "bottom", { {}, Vertical::Bottom } } };
constexpr std::pair<std::string_view, Direction> directions[] = { { "ltr", Direction::LeftToRight }, { "rtl", Direction::RightToLeft },
    { "ttb", Direction::TopToBottom }, { "btt", Direction::BottomToTop } };

class BuiltinFunction : public Callable {
public:
    explicit BuiltinFunction(Builtin const& builtin)
        : builtin_(builtin)
    {
    }
    Outcome<Value> call(Arguments arguments, Caller caller) const override
    {
        Value const none;
        Given given(builtin_.name, none, std::move(arguments), caller);
        auto result = TRY(builtin_.run(given));
        // Comes after the function has taken what it wants. If it fails, its mistake is given
        // instead of the result.
        TRY(given.finish());
        return result;
    }
    std::string_view name() const override { return builtin_.name; }
    // The name is enough, as no two entries of the tables share one, and it gives the same hash
    // however often the object is made.
    std::uint64_t hash() const override { return siphash_64(builtin_.name); }

private:
    Builtin const& builtin_;
};

using Library = std::unordered_map<std::string_view, Value>;

Library make_library()
{
    Library library;
    // An element with a dot in its name is left out: it is reached as a field of the element
    // before the dot, not by a name of its own.
    for (auto const* element : named_elements())
        if (element->name.find('.') == std::string_view::npos)
            library.emplace(element->name, element_function(*element));
    for (auto const& builtin : builtins)
        library.emplace(builtin.name, Function { std::make_shared<BuiltinFunction const>(builtin) });
    Module calc { "calc" };
    for (auto const& calculation : calculations)
        calc.members.insert(calculation.name.substr(std::string_view("calc.").size()), Function { std::make_shared<BuiltinFunction const>(calculation) });
    library.emplace("calc", calc);
    // Stored as types and not as functions; calling one leads through Evaluator::call to
    // make_of_type.
    for (auto const& maker : makers)
        library.emplace(maker.name, Type { maker.name });
    for (auto name : other_types)
        library.emplace(name, Type { name });
    for (auto const& [name, alignment] : alignments)
        library.emplace(name, alignment);
    for (auto const& [name, direction] : directions)
        library.emplace(name, direction);
    return library;
}

}

Value const* library_value(std::string_view name)
{
    // Built at the first call, which C++ guarantees to happen once even with several threads, and
    // constant from then on. The pointers given out therefore stay valid.
    static Library const library = make_library();
    auto const found = library.find(name);
    return found == library.end() ? nullptr : &found->second;
}

Outcome<Value> make_of_type(Type type, Arguments arguments, Caller caller)
{
    // Searches by the name of the type: for `str` it finds the function str() above, while `int`
    // has no entry and fails.
    auto const maker = std::ranges::find(makers, type.name, &Builtin::name);
    if (maker == std::end(makers))
        return std::unexpected(Diagnostic { arguments.span, "“" + std::string(type.name) + "” is a kind of value and can't be called." });
    return BuiltinFunction(*maker).call(std::move(arguments), caller);
}

}
