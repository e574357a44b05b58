// How the fields of elements are read from what the source gives, and written back for code that asks an element for its
// fields. Field<T> knows for each type of field: the words for a message about a wrong value, read() and write().
#pragma once

#include "typst/model/content.hpp"
#include "typst/model/elements.hpp"
#include "typst/model/settings.hpp"
#include "typst/model/value.hpp"

#include <algorithm>
#include <array>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace folvane::typst {

// Left undefined, so using a type without a specialisation fails to compile. read returns false
// when the value doesn't fit, and may have changed the field by then; callers must not go on using
// it.
template <typename T> struct Field;

// Both helpers find T from the argument, so nested fields such as lists and optionals can hand
// their parts on without naming the type.
template <typename T> bool read_field(Value const& value, T& field) { return Field<T>::read(value, field); }
template <typename T> Value write_field(T const& field) { return Field<T>::write(field); }

// A kind of value that is a field as it stands.
template <typename T> struct PlainField {
    // Takes exactly this kind and converts nothing: a whole number isn't read as a length. The
    // field is left alone when the value doesn't fit.
    static bool read(Value const& value, T& field)
    {
        auto const* given = value.as<T>();
        if (given)
            field = *given;
        return given != nullptr;
    }
    static Value write(T const& field) { return field; }
};

template <> struct Field<bool> : PlainField<bool> {
    static constexpr std::string_view takes = "true or false";
};
template <> struct Field<std::int64_t> : PlainField<std::int64_t> {
    static constexpr std::string_view takes = "a whole number";
};
template <> struct Field<Angle> : PlainField<Angle> {
    static constexpr std::string_view takes = "an angle such as 90deg";
};
template <> struct Field<Ratio> : PlainField<Ratio> {
    static constexpr std::string_view takes = "a share such as 80%";
};
template <> struct Field<Color> : PlainField<Color> {
    static constexpr std::string_view takes = "a colour such as rgb(\"#8a6a3d\")";
};
template <> struct Field<Alignment> : PlainField<Alignment> {
    static constexpr std::string_view takes = "left, center, right, top, horizon or bottom";
};
template <> struct Field<Direction> : PlainField<Direction> {
    static constexpr std::string_view takes = "a direction such as ltr";
};
template <> struct Field<Function> : PlainField<Function> {
    static constexpr std::string_view takes = "a function";
};
template <> struct Field<Counter> : PlainField<Counter> {
    static constexpr std::string_view takes = "a counter";
};
template <> struct Field<State> : PlainField<State> {
    static constexpr std::string_view takes = "a state";
};
template <> struct Field<Text> : PlainField<Text> {
    static constexpr std::string_view takes = "a text in quotation marks";
};

template <> struct Field<Value> {
    static constexpr std::string_view takes = "a value";
    // Accepts everything, none and auto included, so telling kinds apart is left to whoever uses
    // the field.
    static bool read(Value const& value, Value& field) { return field = value, true; }
    static Value write(Value const& field) { return field; }
};

template <> struct Field<std::string> { // none is an empty text
    static constexpr std::string_view takes = Field<Text>::takes;
    static bool read(Value const& value, std::string& field)
    {
        auto const* text = value.as<Text>();
        // The field is emptied for anything that isn't a text, whether that is none, which is
        // accepted, or a wrong value, which the next line refuses.
        field = text ? text->view() : std::string_view();
        return text || value.is<None>();
    }
    // An empty text and none are stored alike, so both are read back as none.
    static Value write(std::string const& field) { return field.empty() ? Value() : Value(Text(field)); }
};

template <> struct Field<Content> { // a text stands for itself, none for nothing
    static constexpr std::string_view takes = "text or other content";
    static bool read(Value const& value, Content& field)
    {
        // The kinds are checked before display is called, so that a number or a boolean is refused
        // with a message instead of being shown as content.
        if (!value.is<Content>() && !value.is<Text>() && !value.is<None>())
            return false;
        field = display(value);
        return true;
    }
    static Value write(Content const& field) { return field; }
};

template <> struct Field<Length> : PlainField<Length> {
    static constexpr std::string_view takes = "a length such as 5.5in";
};

template <> struct Field<Relative> {
    static constexpr std::string_view takes = "a length such as 5.5in or a share such as 80%";
    // A length alone gets a ratio of zero and a ratio alone gets a zero length, so later code
    // deals with one type for all three forms.
    static bool read(Value const& value, Relative& field)
    {
        if (auto const* length = value.as<Length>())
            field = { 0, *length };
        else if (auto const* ratio = value.as<Ratio>())
            field = { ratio->value, {} };
        else if (auto const* relative = value.as<Relative>())
            field = *relative;
        else
            return false;
        return true;
    }
    // Gives back the simplest form: a length when the ratio is zero, a ratio when the length is
    // zero, and the sum of both otherwise. Zero in both parts comes back as a length. read accepts
    // all three.
    static Value write(Relative const& field)
    {
        if (field.ratio == 0)
            return field.length;
        return field.length == Length {} ? Value(Ratio { field.ratio }) : Value(field);
    }
};

template <> struct Field<std::variant<Relative, Fraction>> {
    static constexpr std::string_view takes = "a length such as 2em, a share such as 12% or a part of the rest such as 1fr";
    static bool read(Value const& value, std::variant<Relative, Fraction>& field)
    {
        // Fractions are tried first, since Field<Relative> would refuse them.
        if (auto const* fraction = value.as<Fraction>())
            return field = *fraction, true;
        // The variant is switched to Relative before reading, so that the value is read in place;
        // after a failure it holds a default Relative.
        return read_field(value, field.emplace<Relative>());
    }
    static Value write(std::variant<Relative, Fraction> const& field)
    {
        // The return type is spelled out because the two branches give different types, which both
        // have to become a Value. Relative goes through write_field so that it is simplified to a
        // length or a ratio where possible.
        return std::visit([](auto const& amount) -> Value {
            if constexpr (std::is_same_v<std::remove_cvref_t<decltype(amount)>, Relative>)
                return write_field(amount);
            else
                return amount; }, field);
    }
};

template <> struct Field<StrokeSetting> {
    static constexpr std::string_view takes = "a line such as 0.5pt + accent, a thickness or a colour";
    // A colour alone or a thickness alone fills its own half and leaves the other at its default.
    // A full stroke is copied as it stands.
    static bool read(Value const& value, StrokeSetting& field)
    {
        if (auto const* stroke = value.as<StrokeSetting>())
            field = *stroke;
        else if (auto const* color = value.as<Color>())
            field = { *color, {} };
        else if (auto const* thickness = value.as<Length>())
            field = { {}, *thickness };
        else
            return false;
        return true;
    }
    static Value write(StrokeSetting const& field) { return field; }
};

// What may be left out: `auto` leaves it out.
template <typename T> struct Field<std::optional<T>> {
    static constexpr std::string_view takes = Field<T>::takes;
    // The old content goes first, so auto really empties a field that had a default. Any other
    // value is read in place by Field<T>, which also decides about none: an optional Content takes
    // none as empty content, not as left out.
    static bool read(Value const& value, std::optional<T>& field)
    {
        field.reset();
        return value.is<Auto>() || read_field(value, field.emplace());
    }
    static Value write(std::optional<T> const& field) { return field ? write_field(*field) : Value(Auto()); }
};

// What may be left out, and may be none.
template <typename T> struct Field<std::optional<std::optional<T>>> {
    static constexpr std::string_view takes = Field<T>::takes;
    // Keeps three cases apart: auto leaves the outer optional empty, none fills the outer but not
    // the inner one, and a value fills both.
    static bool read(Value const& value, std::optional<std::optional<T>>& field)
    {
        field.reset();
        if (value.is<None>())
            return field.emplace(), true;
        // Both levels are created before reading, so after a failure the field holds a default T.
        return value.is<Auto>() || read_field(value, field.emplace().emplace());
    }
    static Value write(std::optional<std::optional<T>> const& field)
    {
        // Mirrors read: an empty outer optional is auto, an empty inner one is none. Mixing the
        // two up would turn an explicit none into a setting that was left out.
        if (!field)
            return Auto();
        return *field ? write_field(**field) : Value();
    }
};

// Colours that may be none, which is the same as leaving them out.
template <> struct Field<std::optional<Color>> {
    static constexpr std::string_view takes = Field<Color>::takes;
    // Here none is the word that empties the field. Having its own specialisation keeps it apart
    // from the general optional, where auto does so.
    static bool read(Value const& value, std::optional<Color>& field)
    {
        field.reset();
        return value.is<None>() || read_field(value, field.emplace());
    }
    static Value write(std::optional<Color> const& field) { return field ? Value(*field) : Value(); }
};

// A list; one thing alone is a list of one.
template <typename T> struct ListField {
    static constexpr std::string_view takes = Field<T>::takes;
    static bool read(Value const& value, std::vector<T>& field)
    {
        // A given list replaces the default instead of adding to it.
        field.clear();
        auto const* array = value.as<Array>();
        // Whatever isn't an array is read as the one item, so none given to a list of contents
        // makes a list of one empty content.
        if (!array)
            return read_field(value, field.emplace_back());
        // Each item is added and then read in place. Reading stops at the first that doesn't fit,
        // and an empty array gives an empty list.
        return std::ranges::all_of(array->items(), [&](Value const& item) { return read_field(item, field.emplace_back()); });
    }
    // Gives an array even for one item, so a value that was given alone is read back as a list of
    // one.
    static Value write(std::vector<T> const& field)
    {
        std::vector<Value> items;
        items.reserve(field.size());
        for (auto const& item : field)
            items.push_back(write_field(item));
        return Array(std::move(items));
    }
};

// Derives from ListField rather than repeating it, so that the list of tracks below can replace
// read and still fall back on the general one.
template <typename T> struct Field<std::vector<T>> : ListField<T> {
};

// The words in takes also speak of a number of columns, because the list of tracks inherits them
// for its own messages.
template <> struct Field<element::Track> {
    static constexpr std::string_view takes = "a number of columns, or a list of sizes such as (1fr, auto)";
    static bool read(Value const& value, element::Track& field)
    {
        if (value.is<Auto>())
            return field = Auto(), true;
        // Lengths, shares and fractions are read by the field for both, then moved over into the
        // wider variant that also has auto. The track itself is untouched if that fails.
        std::variant<Relative, Fraction> size;
        if (!read_field(value, size))
            return false;
        // Assigns whichever of the two types was read; the track's variant takes it over as the
        // same type.
        std::visit([&](auto const& amount) { field = amount; }, size);
        return true;
    }
    static Value write(element::Track const& field)
    {
        if (std::holds_alternative<Auto>(field))
            return Auto();
        if (auto const* fraction = std::get_if<Fraction>(&field))
            return *fraction;
        return write_field(std::get<Relative>(field));
    }
};

template <> struct Field<std::vector<element::Track>> : ListField<element::Track> {
    // A whole number n stands for n automatic tracks, so 3 gives (auto, auto, auto). Anything else
    // is read as a list of sizes or as one size alone.
    static bool read(Value const& value, std::vector<element::Track>& field)
    {
        auto const* count = value.as<std::int64_t>(); // of columns as wide as they need to be
        if (!count)
            return ListField::read(value, field);
        constexpr std::int64_t most = 1000;
        // Clamped before the cast, because a negative count would turn into a huge size and a very
        // large one would ask for that much memory.
        field.assign(static_cast<std::size_t>(std::clamp<std::int64_t>(*count, 0, most)), Auto());
        // Judges the number as it was given, not the clamped one: 0, -2 and 1001 are refused, 1
        // and 1000 are accepted.
        return *count > 0 && *count <= most;
    }
};

template <> struct Field<element::Position> {
    static constexpr std::string_view takes = "a point such as (8pt, 2pt)";
    static bool read(Value const& value, element::Position& field)
    {
        auto const* pair = value.as<Array>();
        // Needs exactly two items, x first. The size is checked before either is looked at, so a
        // shorter array isn't read past its end.
        return pair && pair->items().size() == 2 && read_field(pair->items()[0], field.x) && read_field(pair->items()[1], field.y);
    }
    static Value write(element::Position const& field) { return Array({ write_field(field.x), write_field(field.y) }); }
};

// One choice out of a few words.
template <typename T> struct Words; // all: pairs of word and choice
template <typename T>
requires requires { Words<T>::all; }
// Chosen for any type that has a Words table, so a new enumeration gets reading, writing and its
// message from that one table.
struct Field<T> {
    static constexpr std::string_view takes = Words<T>::takes;
    static bool read(Value const& value, T& field)
    {
        auto const* word = value.as<Text>();
        // A value that isn't a text is looked up as an empty word. No table has one, so it isn't
        // found and is refused; an empty entry would break that.
        auto const found = std::ranges::find(Words<T>::all, word ? word->view() : std::string_view(), [](auto const& pair) { return pair.first; });
        if (found == std::end(Words<T>::all))
            return false;
        field = found->second;
        return true;
    }
    static Value write(T const& field)
    {
        // Takes the first word listed for the choice, so where several words share one choice the
        // order in the table decides which is written.
        auto const found = std::ranges::find(Words<T>::all, field, [](auto const& pair) { return pair.second; });
        // A choice without a word in the table is written as auto rather than failing.
        return found == std::end(Words<T>::all) ? Value(Auto()) : Value(Text(found->first));
    }
};
template <typename T> using WordList = std::pair<std::string_view, T>;

template <> struct Words<Slant> {
    static constexpr std::string_view takes = "“normal” or “italic”";
    // “oblique” is read as Italic. “italic” stands before it, so that is the word written back.
    static constexpr WordList<Slant> all[] = { { "normal", Slant::Normal }, { "italic", Slant::Italic }, { "oblique", Slant::Italic } };
};
template <> struct Words<Edge> {
    // Speaks of lengths too, because TextEdge uses these same words for its messages, and it
    // accepts both.
    static constexpr std::string_view takes = "a length such as 0.75em, “bounds” or “baseline”";
    static constexpr WordList<Edge> all[] = { { "ascender", Edge::Ascender }, { "cap-height", Edge::CapHeight }, { "x-height", Edge::XHeight },
        { "baseline", Edge::Baseline }, { "descender", Edge::Descender }, { "bounds", Edge::Bounds } };
};
template <> struct Words<NumberType> {
    static constexpr std::string_view takes = "“lining” or “old-style”";
    static constexpr WordList<NumberType> all[] = { { "lining", NumberType::Lining }, { "old-style", NumberType::OldStyle } };
};
template <> struct Words<NumberWidth> {
    static constexpr std::string_view takes = "“proportional” or “tabular”";
    static constexpr WordList<NumberWidth> all[] = { { "proportional", NumberWidth::Proportional }, { "tabular", NumberWidth::Tabular } };
};
template <> struct Words<element::Parity> {
    static constexpr std::string_view takes = "“odd” or “even”";
    static constexpr WordList<element::Parity> all[] = { { "odd", element::Parity::Odd }, { "even", element::Parity::Even } };
};
template <> struct Words<element::Fit> {
    static constexpr std::string_view takes = "“cover”, “contain” or “stretch”";
    static constexpr WordList<element::Fit> all[] = { { "cover", element::Fit::Cover }, { "contain", element::Fit::Contain }, { "stretch", element::Fit::Stretch } };
};

template <> struct Field<TextEdge> {
    static constexpr std::string_view takes = Words<Edge>::takes;
    static bool read(Value const& value, TextEdge& field)
    {
        // The kind of the value decides which alternative is set up before reading. What isn't a
        // length is tried as a word, so wrong kinds fail there.
        return value.is<Length>() ? read_field(value, field.emplace<Length>()) : read_field(value, field.emplace<Edge>());
    }
    static Value write(TextEdge const& field)
    {
        return std::visit([](auto const& edge) { return write_field(edge); }, field);
    }
};

template <> struct Field<Weight> {
    static constexpr std::string_view takes = "a weight such as “medium” or 500";
    // Weights have their own table instead of Words because the field holds a number, and numbers
    // between the named ones are allowed.
    static constexpr WordList<std::int64_t> words[] = { { "thin", 100 }, { "extralight", 200 }, { "light", 300 }, { "regular", 400 }, { "medium", 500 },
        { "semibold", 600 }, { "bold", 700 }, { "extrabold", 800 }, { "black", 900 } };
    static bool read(Value const& value, Weight& field)
    {
        if (auto const* number = value.as<std::int64_t>())
            return field.value = std::clamp<std::int64_t>(*number, 100, 900), true;
        auto const* word = value.as<Text>();
        auto const found = std::ranges::find(words, word ? word->view() : std::string_view(), &WordList<std::int64_t>::first);
        if (found == std::end(words))
            return false;
        field.value = found->second;
        return true;
    }
    // Always a number: a weight given as “bold” is read back as 700.
    static Value write(Weight const& field) { return field.value; }
};

// A dictionary whose keys name members. Read and write follow the same table of keys.
template <typename T> struct Keys; // all: pairs of key and member
template <typename T>
requires requires { Keys<T>::all; }
// Chosen for any type that has a Keys table. The members in it must be optional, since write tests
// and unwraps them.
struct Field<T> {
    static constexpr std::string_view takes = Keys<T>::takes;
    static bool read(Value const& value, T& field)
    {
        // Starts from a fresh T, so keys that aren't given are empty and don't keep an earlier
        // value. read_alone relies on this as well.
        field = T();
        auto const* dictionary = value.as<Dictionary>();
        if (!dictionary)
            return Keys<T>::read_alone(value, field);
        // One unknown key or one value that doesn't fit makes the whole dictionary fail. An empty
        // dictionary is accepted and leaves all at the defaults.
        return std::ranges::all_of(dictionary->entries(), [&](Dictionary::Entry const& entry) {
            bool known = false, fits = true;
            // Goes through the whole table without stopping at a match, because one key may stand
            // for several members: “x” sets both left and right.
            for (auto const& [key, member] : Keys<T>::all)
                if (key == entry.key.view())
                    known = true, fits = fits && read_field(entry.value, field.*member);
            return known && fits;
        });
    }
    static Value write(T const& field)
    {
        Dictionary dictionary;
        // The members that are set are written under the first key the table lists for them.
        // Margins given as (x: 4pt) are read back with left and right at 4pt, and without “x”.
        for (auto const& [key, member] : Keys<T>::all) // a member's first key is its own, others name several
            if (field.*member && std::ranges::find(Keys<T>::all, member, [](auto const& pair) { return pair.second; })->first == key)
                dictionary.insert(key, write_field(*(field.*member)));
        return dictionary;
    }
};

template <typename T> struct Keys<Sides<T>> {
    static constexpr std::string_view takes = Field<T>::takes;
    using Member = std::optional<T> Sides<T>::*;
    // The keys for single sides must stay ahead of “x”, “y” and “rest”, since write takes a
    // member's first key as its own name.
    static constexpr std::pair<std::string_view, Member> all[] = { { "left", &Sides<T>::left }, { "top", &Sides<T>::top }, { "right", &Sides<T>::right },
        { "bottom", &Sides<T>::bottom }, { "x", &Sides<T>::left }, { "x", &Sides<T>::right }, { "y", &Sides<T>::top }, { "y", &Sides<T>::bottom },
        { "rest", &Sides<T>::left }, { "rest", &Sides<T>::top }, { "rest", &Sides<T>::right }, { "rest", &Sides<T>::bottom } };
    static bool read_alone(Value const& value, Sides<T>& field)
    {
        // Read into a local first, so a value that doesn't fit leaves the sides empty. One value
        // goes to all four.
        T side = {};
        if (!value.is<None>() && !read_field(value, side))
            return false;
        // With none the sides stay empty, as Field::read has just made them, and the value counts
        // as read.
        if (!value.is<None>())
            field = { side, side, side, side };
        return true;
    }
};

template <> struct Keys<Margins> {
    static constexpr std::string_view takes = "a length such as 0.75in, or one for each of top, bottom, inside and outside";
    static constexpr std::pair<std::string_view, std::optional<Relative> Margins::*> all[] = { { "top", &Margins::top }, { "bottom", &Margins::bottom },
        { "inside", &Margins::inside }, { "outside", &Margins::outside } };
    // One length sets all four margins. Unlike for Sides, none is refused, because Relative
    // doesn't read it.
    static bool read_alone(Value const& value, Margins& field)
    {
        Relative side;
        if (!read_field(value, side))
            return false;
        field = { side, side, side, side };
        return true;
    }
};

template <> struct Keys<CostSettings> {
    static constexpr std::string_view takes = "percentages for widow, orphan, runt and hyphenation";
    static constexpr std::pair<std::string_view, std::optional<Ratio> CostSettings::*> all[] = { { "widow", &CostSettings::widow },
        { "orphan", &CostSettings::orphan }, { "runt", &CostSettings::runt }, { "hyphenation", &CostSettings::hyphenation } };
    // There is no single value for all costs, so anything but a dictionary is refused.
    static bool read_alone(Value const&, CostSettings&) { return false; }
};

template <> struct Field<FirstLineIndent> {
    static constexpr std::string_view takes = "a length such as 1.4em, or (amount: 1.4em, all: true)";
    static bool read(Value const& value, FirstLineIndent& field)
    {
        // Resets both parts, so a plain length sets the amount and leaves `all` at its default.
        field = {};
        auto const* dictionary = value.as<Dictionary>();
        if (!dictionary)
            return read_field(value, field.amount);
        return std::ranges::all_of(dictionary->entries(), [&](Dictionary::Entry const& entry) {
            // A key other than “amount” must be “all”; any further key makes the && false, which
            // refuses the dictionary.
            return entry.key.view() == "amount" ? read_field(entry.value, field.amount) : entry.key.view() == "all" && read_field(entry.value, field.all);
        });
    }
    // Both keys are written even when the setting was given as one length, so code that reads it
    // finds the same shape each time.
    static Value write(FirstLineIndent const& field)
    {
        Dictionary dictionary;
        dictionary.insert("amount", field.amount);
        dictionary.insert("all", field.all);
        return dictionary;
    }
};

template <> struct Field<Selector> {
    static constexpr std::string_view takes = "a label or an element such as par";
    static bool read(Value const& value, Selector& field)
    {
        auto const* function = value.as<Function>();
        // A function that belongs to no element falls through to the other cases, which don't
        // match a function, and is refused.
        if (function && function->code->element())
            field = { { Selector::Kind { function->code->element() } } };
        else if (auto const* label = value.as<Label>())
            field = { { *label } };
        else if (auto const* selector = value.as<Selector>())
            field = *selector;
        else
            return false;
        return true;
    }
};

template <> struct Field<std::variant<Text, Label, Location>> {
    static constexpr std::string_view takes = "an address in quotation marks or a label";
    // Locations are accepted although takes doesn't mention them. Which alternative is set matters
    // later: a link without a body shows its target when that is a text.
    static bool read(Value const& value, std::variant<Text, Label, Location>& field)
    {
        if (auto const* address = value.as<Text>())
            field = *address;
        else if (auto const* label = value.as<Label>())
            field = *label;
        else if (auto const* location = value.as<Location>())
            field = *location;
        else
            return false;
        return true;
    }
    static Value write(std::variant<Text, Label, Location> const& field)
    {
        // The return type is named because the three alternatives differ and visit needs one
        // result type.
        return std::visit([](auto const& target) -> Value { return target; }, field);
    }
};

template <> struct Field<element::FigureKind> { // the function of what it holds
    static constexpr std::string_view takes = "image or table";
    static bool read(Value const& value, element::FigureKind& field)
    {
        auto const* function = value.as<Function>();
        // Goes by the function's name. A value that isn't a function gets an empty name, which
        // matches neither kind.
        auto const name = function ? function->code->name() : std::string_view();
        // Set before the check, so a refused value leaves Image here.
        field = name == "table" ? element::FigureKind::Table : element::FigureKind::Image;
        return name == "table" || name == "image";
    }
    static Value write(element::FigureKind const& field)
    {
        // The result of find_element is used without a test, so “table” and “image” must both stay
        // among the named elements.
        return element_function(*find_element(field == element::FigureKind::Table ? "table" : "image"));
    }
};

// Code gets the settings of styled content as nothing in that style, and makes styled content with them again.
template <> struct Field<std::shared_ptr<Change const>> {
    static constexpr std::string_view takes = "the styles of other content";
    static bool read(Value const& value, std::shared_ptr<Change const>& field)
    {
        auto const* content = value.as<Content>();
        // The first star unwraps the pointer from the value and the arrow reaches the node.
        // Content that isn't Styled at its top gives null and is refused, even if something inside
        // it is styled.
        auto const* styled = content ? (*content)->as<element::Styled>() : nullptr;
        if (styled)
            field = styled->change;
        return styled != nullptr;
    }
    // The body is left empty because the change alone matters; read takes it out of such a wrapper
    // again.
    static Value write(std::shared_ptr<Change const> const& field) { return make_content(element::Styled { field, {} }); }
};

}
