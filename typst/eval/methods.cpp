// What values can do by themselves: `names.first()`, `here().page()`.
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "typst/eval/given.hpp"
#include "typst/eval/joined.hpp"
#include "typst/eval/library.hpp"
#include "typst/eval/operators.hpp"
#include "typst/eval/pattern.hpp"
#include "typst/model/elements.hpp"

#include <algorithm>

namespace folvane::typst {

namespace {

// Places in a list count from its start, negative ones from its end. `last` may be the place behind the last item.
std::optional<std::size_t> place_in(std::size_t length, std::int64_t place, bool behind_last = false)
{
    // Signed, so that a place still below zero after the shift can be seen. With three items, -1
    // becomes 2, while -4 becomes -1 and gives nullopt.
    auto const size = static_cast<std::int64_t>(length);
    place += place < 0 ? size : 0;
    // `behind_last` counts as 1 when true: with three items, place 3 is then allowed, as the end
    // of a slice needs it.
    return place >= 0 && place < size + behind_last ? std::optional(static_cast<std::size_t>(place)) : std::nullopt;
}

// Half open: `end` is the place behind the last one taken, so equal numbers mean an empty range.
struct Range {
    std::size_t begin, end;
};
// Shared by the slices of lists and texts; `length` counts items for the one and bytes for the
// other. Takes one or two unnamed arguments, and a missing second one means up to the end.
Outcome<Range> range(Given& given, std::size_t length)
{
    auto const from = TRY(given.take<std::int64_t>());
    auto const to = TRY(given.take_if_there<std::int64_t>());
    // Both ends may lie behind the last item. With a length of 5, slice(1, -1) goes from 1 to 4
    // and so gives three items, and slice(5) gives an empty range instead of a mistake.
    auto const begin = place_in(length, from, true), end = to ? place_in(length, *to, true) : length;
    if (!begin || !end)
        return given.fail("“slice” reaches beyond the end.");
    // An end before the begin gives an empty range: from 3 to 1 becomes 3 to 3. Without this, the
    // callers would subtract or step backwards.
    return Range { *begin, std::max(*begin, *end) };
}

// Lists

std::vector<Value> const& items(Given const& given) { return given.self<Array>().items(); }

// Serves first(), last() and at(). `place` may be nullopt or too large, and both lead to the
// default or, without one, to a mistake.
Outcome<Value> item_at(Given& given, std::optional<std::size_t> place)
{
    // Read even when the item exists. Otherwise the argument would stay in the list and finish()
    // would report it as unknown.
    auto const usual = TRY(given.named<Value>("default"));
    if (place && *place < items(given).size())
        return items(given)[*place];
    return usual ? Outcome<Value>(*usual) : given.fail("The list has only " + std::to_string(items(given).size()) + " items.");
}

Outcome<Value> array_length(Given& given) { return static_cast<std::int64_t>(items(given).size()); }
Outcome<Value> array_first(Given& given) { return item_at(given, 0); }
// For an empty list the subtraction wraps to the largest size_t. That is never below the length of
// 0, so item_at() treats it as missing.
Outcome<Value> array_last(Given& given) { return item_at(given, items(given).size() - 1); }
// A negative place counts from the end, so at(-1) gives the same item as last().
Outcome<Value> array_at(Given& given)
{
    auto const place = TRY(given.take<std::int64_t>());
    return item_at(given, place_in(items(given).size(), place));
}
// Copies the chosen items into a new list; the one it is called on stays as it is. The iterators
// are in range because range() has checked both ends.
Outcome<Value> array_slice(Given& given)
{
    auto const [begin, end] = TRY(range(given, items(given).size()));
    return Array(std::vector<Value>(items(given).begin() + static_cast<std::ptrdiff_t>(begin), items(given).begin() + static_cast<std::ptrdiff_t>(end)));
}
Outcome<Value> array_reversed(Given& given) { return Array(std::vector<Value>(items(given).rbegin(), items(given).rend())); }

// Each item becomes a list of two, its number and itself. The number is the count of pairs made so
// far, so it starts at 0: ("a", "b") gives ((0, "a"), (1, "b")).
Outcome<Value> array_enumerate(Given& given)
{
    std::vector<Value> pairs;
    for (auto const& item : items(given))
        pairs.push_back(Array({ static_cast<std::int64_t>(pairs.size()), item }));
    return Array(std::move(pairs));
}

// Calls the function once for each item, in order, and stops at the first call that fails.
Outcome<Value> array_map(Given& given)
{
    auto const function = TRY(given.take<Function>());
    std::vector<Value> results;
    // The item goes in as a single argument without a name. It has no place of its own in the
    // source, so it carries the span of the call to map, and mistakes about it point there.
    for (auto const& item : items(given))
        results.push_back(TRY(function({ { { {}, item, given.span() } }, given.span() }, given.caller())));
    return Array(std::move(results));
}

Outcome<Value> array_sum(Given& given)
{
    // Taken before the list is looked at, so that a default given for a list with items isn't
    // reported as left over. It doesn't take part in the sum.
    auto const usual = TRY(given.named<Value>("default"));
    if (items(given).empty())
        return usual ? Outcome<Value>(*usual) : given.fail("An empty list has no sum.");
    // Starts from the first item and not from 0, so that whatever the operator can add works,
    // texts as well as numbers. A list of one item gives that item unchanged.
    auto sum = items(given)[0];
    for (std::size_t i = 1; i < items(given).size(); ++i)
        sum = TRY(given.placed(operate(syntax::Operator::Add, sum, items(given)[i])));
    return sum;
}

// Joins by the same rules as the statements of a block: texts grow into one text, content follows
// content, and numbers can't be joined. An empty list gives none.
Outcome<Value> array_join(Given& given)
{
    auto const separator = TRY(given.take_if_there<Value>());
    Joined joined;
    for (std::size_t i = 0; i < items(given).size(); ++i) {
        // From the second item on, the separator goes in before the item, so none stands at either
        // end: ("a", "b", "c") with "-" gives "a-b-c".
        if (i > 0 && separator)
            TRY(given.placed(joined.add(*separator)));
        TRY(given.placed(joined.add(items(given)[i])));
    }
    return TRY(given.placed(joined.finish()));
}

// Dictionaries

Outcome<Value> dictionary_length(Given& given) { return static_cast<std::int64_t>(given.self<Dictionary>().size()); }
// The default is read before the search, so that it counts as used even when the key is found.
Outcome<Value> dictionary_at(Given& given)
{
    auto const key = TRY(given.take<Text>());
    auto const usual = TRY(given.named<Value>("default"));
    if (auto const* value = given.self<Dictionary>().find(key))
        return *value;
    return usual ? Outcome<Value>(*usual) : given.fail("The dictionary has no “" + std::string(key) + "”.");
}

// Texts

std::string_view text(Given const& given) { return given.self<Text>(); }

// Counts bytes, not characters: “é” written as one code point has length 2. slice() and the
// numbers from match() count in the same way.
Outcome<Value> text_length(Given& given) { return static_cast<std::int64_t>(text(given).size()); }
// One text for each grapheme, so a letter and the accents combined with it stay together. Its
// count can therefore be smaller than len().
Outcome<Value> text_clusters(Given& given)
{
    std::vector<Value> clusters;
    for (auto cluster : graphemes_of(text(given)))
        clusters.push_back(Text(cluster));
    return Array(std::move(clusters));
}
// Takes a whole grapheme from one end. The test for emptiness has to come first, since front() and
// back() need at least one item.
Outcome<Value> text_end(Given& given, bool first)
{
    auto const clusters = graphemes_of(text(given));
    if (clusters.empty())
        return given.fail("An empty text has no characters.");
    return Text(first ? clusters.front() : clusters.back());
}
Outcome<Value> text_first(Given& given) { return text_end(given, true); }
Outcome<Value> text_last(Given& given) { return text_end(given, false); }
// Begin and end are byte places, as len() counts them, and negative ones count from the end.
Outcome<Value> text_slice(Given& given)
{
    auto const [begin, end] = TRY(range(given, text(given).size()));
    auto const part = text(given).substr(begin, end - begin);
    // A cut inside a character leaves bytes that aren't UTF-8. Of “é” with its two bytes, slice(0,
    // 1) would keep only the first, so it fails.
    return is_utf8(part) ? Outcome<Value>(Text(part)) : given.fail("“slice” would cut a character in two.");
}
Outcome<Value> text_split(Given& given)
{
    std::vector<Value> parts;
    auto const separator = TRY(given.take<Text>());
    for (auto part : split(text(given), separator))
        parts.push_back(Text(part));
    return Array(std::move(parts));
}
// Gives none when nothing matches, so that code can test for it. Otherwise `start` and `end` are
// byte places with `end` behind the match, and slice(start, end) gives `text` again.
Outcome<Value> text_match(Given& given)
{
    auto const match = find_pattern(TRY(given.take<Pattern>()), text(given));
    if (!match)
        return Value();
    Dictionary found;
    found.insert("start", static_cast<std::int64_t>(match->begin));
    found.insert("end", static_cast<std::int64_t>(match->end));
    found.insert("text", Text(text(given).substr(match->begin, match->end - match->begin)));
    return found;
}

// Content, functions and what was given to them

Outcome<Value> content_function(Given& given) { return element_function(table_of(*given.self<Content>())); }
Outcome<Value> content_fields(Given& given) { return fields(given.self<Content>()); }
// Asks for the field and only tells whether it was there, so it agrees with what field() can give.
Outcome<Value> content_has(Given& given) { return field(given.self<Content>(), TRY(given.take<Text>())).has_value(); }
Outcome<Value> content_location(Given& given)
{
    auto const location = given.self<Content>()->location;
    // A location equal to the empty one means that the content has none, and this is told as none.
    return location == Location {} ? Value() : Value(location);
}

// Needs an element function on both sides: the one it is called on has to be figure, and `kind`
// another such as image. Functions without an element behind them have null here and get the
// sentence below.
Outcome<Value> function_where(Given& given)
{
    auto const* element = given.self<Function>().code->element();
    auto const kind = TRY(given.named<Function>("kind"));
    if (!element || element->name != "figure" || !kind || !kind->code->element())
        return given.fail("Folvane knows “where” only as in figure.where(kind: image).");
    // A selector is a list of alternatives, and this one starts with a single entry; `or` adds
    // more.
    return Selector { { Selector::Kind { element, kind->code->element() } } };
}

// Together with unnamed_arguments() this splits the arguments by whether they have a name, so each
// one ends up in exactly one of the two results. Their spans aren't kept.
Outcome<Value> named_arguments(Given& given)
{
    Dictionary named;
    for (auto const& item : given.self<Arguments>().items)
        if (!item.name.empty())
            named.insert(item.name, item.value);
    return named;
}
Outcome<Value> unnamed_arguments(Given& given)
{
    std::vector<Value> unnamed;
    for (auto const& item : given.self<Arguments>().items)
        if (item.name.empty())
            unnamed.push_back(item.value);
    return Array(std::move(unnamed));
}

// The document

Outcome<Value> length_absolute(Given& given) { return Length { given.self<Length>().at(TRY(given.surroundings())->styles().text->size) }; }

// Like the other methods that need the surroundings, this one fails outside “context” before any
// position is asked for.
Outcome<Value> location_page(Given& given) { return TRY(given.surroundings())->position(given.self<Location>()).page; }
// Gives the page as a plain number, but x and y as lengths, so that code can reckon with them as
// such.
Outcome<Value> location_position(Given& given)
{
    auto const position = TRY(given.surroundings())->position(given.self<Location>());
    Dictionary dictionary;
    dictionary.insert("page", position.page);
    dictionary.insert("x", Length { position.at.x });
    dictionary.insert("y", Length { position.at.y });
    return dictionary;
}
// None when there is no numbering pattern for the page, otherwise the pattern itself as text, not
// the finished number.
Outcome<Value> location_numbering(Given& given)
{
    auto const pattern = TRY(given.surroundings())->page_numbering(given.self<Location>());
    return pattern ? Value(Text(*pattern)) : Value();
}

// Works on a copy, so the selector it is called on stays as it was. Its own alternatives come
// first, then those of the other; doubles are kept.
Outcome<Value> selector_or(Given& given)
{
    auto both = given.self<Selector>();
    auto const other = TRY(given.take<Selector>());
    both.alternatives.insert(both.alternatives.end(), other.alternatives.begin(), other.alternatives.end());
    return both;
}

Outcome<Value> state_get(Given& given) { return TRY(given.surroundings())->state(given.self<State>()); }
Outcome<Value> state_final(Given& given) { return TRY(given.surroundings())->final_state(given.self<State>()); }
// The call itself changes no state. It gives content that carries the state and the new value, and
// that content has to be put into the document.
Outcome<Value> state_update(Given& given)
{
    auto const value = TRY(given.take<Value>());
    // Refused here, because the function would otherwise be stored as the new value itself.
    if (value.is<Function>())
        return given.fail("Folvane can't update a state by a function yet.");
    return make_content(element::StateUpdate { given.self<State>(), value }, given.span());
}

// A counter has one number for each level, so it comes out as a list even when there is only one.
Value numbers(std::vector<std::int64_t> const& counted) { return Array(std::vector<Value>(counted.begin(), counted.end())); }

Outcome<Value> counter_get(Given& given) { return numbers(TRY(given.surroundings())->counter(given.self<Counter>())); }
// The location is taken first, so a wrong argument is reported even outside “context”.
Outcome<Value> counter_at(Given& given)
{
    auto const location = TRY(given.take<Location>());
    return numbers(TRY(given.surroundings())->counter_at(given.self<Counter>(), location));
}
// Gives the same kind of content as update() but leaves the number empty, which sets a step apart
// from an update to a given number.
Outcome<Value> counter_step(Given& given) { return make_content(element::CounterUpdate { given.self<Counter>(), {} }, given.span()); }
Outcome<Value> counter_update(Given& given)
{
    return make_content(element::CounterUpdate { given.self<Counter>(), TRY(given.take<std::int64_t>()) }, given.span());
}

// One row of the table. `type` has to be spelled as the type's own name, since find_method()
// compares the two texts.
struct Method {
    std::string_view type, name;
    Outcome<Value> (*run)(Given& given);
};
// The same name may stand here for several types, as `len` and `at` do, because type and name are
// matched together. A row for a method that changes its value belongs in the other table.
constexpr Method methods[] = {
    { "array", "len", array_length },
    { "array", "first", array_first },
    { "array", "last", array_last },
    { "array", "at", array_at },
    { "array", "slice", array_slice },
    { "array", "rev", array_reversed },
    { "array", "enumerate", array_enumerate },
    { "array", "map", array_map },
    { "array", "sum", array_sum },
    { "array", "join", array_join },
    { "dictionary", "len", dictionary_length },
    { "dictionary", "at", dictionary_at },
    { "str", "len", text_length },
    { "str", "clusters", text_clusters },
    { "str", "first", text_first },
    { "str", "last", text_last },
    { "str", "slice", text_slice },
    { "str", "split", text_split },
    { "str", "match", text_match },
    { "content", "func", content_function },
    { "content", "fields", content_fields },
    { "content", "has", content_has },
    { "content", "location", content_location },
    { "function", "where", function_where },
    { "arguments", "named", named_arguments },
    { "arguments", "pos", unnamed_arguments },
    { "length", "to-absolute", length_absolute },
    { "location", "page", location_page },
    { "location", "position", location_position },
    { "location", "page-numbering", location_numbering },
    { "selector", "or", selector_or },
    { "state", "get", state_get },
    { "state", "final", state_final },
    { "state", "update", state_update },
    { "counter", "get", counter_get },
    { "counter", "at", counter_at },
    { "counter", "step", counter_step },
    { "counter", "update", counter_update },
};

// Methods that change the value they are called on

Outcome<Value> insert_entry(Given& given, Value& value)
{
    // Not tested for null: the row in the table lets only dictionaries come here.
    auto* dictionary = value.change<Dictionary>();
    auto const key = TRY(given.take<Text>());
    dictionary->insert(key, TRY(given.take<Value>()));
    return Value();
}
// Gives back the value that was removed. A key that isn't there is a mistake, and the dictionary
// then stays as it was.
Outcome<Value> remove_entry(Given& given, Value& value)
{
    auto const key = TRY(given.take<Text>());
    auto const* dictionary = value.as<Dictionary>();
    auto const* found = dictionary->find(key);
    if (!found)
        return given.fail("The dictionary has no “" + std::string(key) + "”.");
    // Copied before `value` is replaced, since `found` points into the old dictionary.
    auto removed = *found;
    // Builds a new dictionary from all the other entries, which keeps them in the order they are
    // walked through.
    Dictionary rest;
    for (auto const& entry : dictionary->entries())
        if (entry.key != key)
            rest.insert(entry.key, entry.value);
    value = rest;
    return removed;
}
Outcome<Value> push_item(Given& given, Value& value)
{
    // Taken before the list is touched, so a missing item fails without changing it.
    auto item = TRY(given.take<Value>());
    value.change<Array>()->change().push_back(std::move(item));
    return Value();
}

// Like Method, but `run` also gets the value as something it may write to, because Given holds it
// as const.
struct ChangingMethod {
    std::string_view type, name;
    Outcome<Value> (*run)(Given& given, Value& value);
};
constexpr ChangingMethod changing_methods[] = { { "dictionary", "insert", insert_entry }, { "dictionary", "remove", remove_entry }, { "array", "push", push_item } };

// Works for both tables, as their rows share `type` and `name`. Null means that the type has no
// such method, even if another type has one.
template <typename Table> auto const* find_method(Table const& table, Value const& value, std::string_view name)
{
    auto const type = value.type().name;
    auto const found = std::ranges::find_if(table, [&](auto const& method) { return method.name == name && method.type == type; });
    return found == std::end(table) ? nullptr : &*found;
}

std::unexpected<Diagnostic> unknown_method(Value const& value, std::string_view name, Span span)
{
    return std::unexpected(Diagnostic { span, "There is no “" + std::string(name) + "” for " + described(value) + "." });
}

// What `text.size` and the like tell about the place of a `context`.
std::optional<Value> style(std::string_view element, std::string_view name, Styles const& styles)
{
    if (element == "text" && name == "size")
        return Length { styles.text->size };
    if (element == "par" && name == "leading")
        return styles.paragraph->leading;
    if (element == "par" && name == "justify")
        return styles.paragraph->justify;
    return std::nullopt;
}

}

// Finds the row, runs it and then checks the arguments. `arguments` is moved into Given, so its
// span for an unknown method has to be read before that.
Outcome<Value> call_method(Value const& value, std::string_view name, Arguments arguments, Caller caller)
{
    auto const* method = find_method(methods, value, name);
    if (!method)
        return unknown_method(value, name, arguments.span);
    Given given(name, value, std::move(arguments), caller);
    auto result = TRY(method->run(given));
    // Checked only now, because the method takes its arguments while it runs. One argument too
    // many makes the whole call fail, although a result is already there.
    TRY(given.finish());
    return result;
}

// Looks at the name alone, without a value at hand. So `push` counts as changing even for a text,
// and call_changing_method() then reports that the text has no such method.
bool changes_its_value(std::string_view method) { return std::ranges::find(changing_methods, method, &ChangingMethod::name) != std::end(changing_methods); }

// `value` goes in twice: Given reads it through a const reference, and the method writes to it.
// Both are the same object, so self() would show a change already made.
Outcome<Value> call_changing_method(Value& value, std::string_view name, Arguments arguments, Caller caller)
{
    auto const* method = find_method(changing_methods, value, name);
    if (!method)
        return unknown_method(value, name, arguments.span);
    Given given(name, value, std::move(arguments), caller);
    auto result = TRY(method->run(given, value));
    TRY(given.finish());
    return result;
}

// Tries the types in turn, and at most one branch applies. Whatever isn't found, in a branch or
// because the type has no fields at all, ends in the one sentence at the bottom.
Outcome<Value> field_of(Value const& value, std::string_view name, Span span, Caller caller)
{
    std::optional<Value> found;
    if (auto const* dictionary = value.as<Dictionary>()) {
        if (auto const* entry = dictionary->find(name))
            return *entry;
    } else if (auto const* module = value.as<Module>()) {
        if (auto const* member = module->members.find(name))
            return *member;
    } else if (auto const* content = value.as<Content>()) {
        found = field(*content, name);
    } else if (auto const* relative = value.as<Relative>()) {
        // Wrapped as a Ratio so that it stays a ratio in code and doesn't turn into a plain
        // number.
        if (name == "ratio")
            return Ratio { relative->ratio };
        if (name == "length")
            return relative->length;
    } else if (auto const* function = value.as<Function>(); function && function->code->element()) {
        auto const& element = *function->code->element();
        // Elements that belong to another are found under their full name: `caption` of figure is
        // looked up as “figure.caption”. They come before the styles, so an element of that name
        // would hide a style.
        if (auto const* part = find_element(std::string(element.name) + "." + std::string(name)))
            return element_function(*part);
        // Styles depend on the place in the document, so `text.size` is only found where there are
        // surroundings.
        if (caller.surroundings)
            found = style(element.name, name, caller.surroundings->styles());
    }
    if (found)
        return *std::move(found);
    return std::unexpected(Diagnostic { span, "There is no “" + std::string(name) + "” in " + described(value) + "." });
}

}
