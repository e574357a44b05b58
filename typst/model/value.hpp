// What code works with: numbers, lengths, texts, lists, functions, content. Copying a value shares what it holds;
// changing one copies first when somebody else holds the same.
#pragma once

#include "typst/compile.hpp"
#include "typst/document.hpp"
#include "typst/model/boxed_variant.hpp"
#include "typst/model/length.hpp"

#include <cstddef>
#include <cstdint>
#include <expected>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace folvane::typst {

// What running a piece of the source gives: a result, or what is wrong and where. TRY takes it apart.
template <typename T> using Outcome = std::expected<T, Diagnostic>;

class Surroundings; // surroundings.hpp
class Value;
struct Argument;
struct Node; // content.hpp
struct ElementTable; // elements.hpp

struct None {
    bool operator==(None const&) const = default;
};
struct Auto {
    bool operator==(Auto const&) const = default;
};
struct Ratio { // 1 is 100 %
    double value = 0;
    bool operator==(Ratio const&) const = default;
};
struct Fraction { // 1fr: a share of what is left
    double value = 0;
    bool operator==(Fraction const&) const = default;
};
struct Angle {
    double degrees = 0;
    bool operator==(Angle const&) const = default;
};

struct StrokeSetting { // 0.5pt + rule-color; what is missing is 1 pt and black
    std::optional<Color> color = {};
    std::optional<Length> thickness = {};
    bool operator==(StrokeSetting const&) const = default;
};

enum class Horizontal {
    Start,
    Left,
    Center,
    Right,
    End
};
enum class Vertical {
    Top,
    Horizon,
    Bottom
};
struct Alignment { // one of the two at least
    std::optional<Horizontal> horizontal = {};
    std::optional<Vertical> vertical = {};
    bool operator==(Alignment const&) const = default;
};
enum class Direction {
    LeftToRight,
    RightToLeft,
    TopToBottom,
    BottomToTop
};

class Text { // a text that never changes, shared with whoever copied it
public:
    Text() = default;
    explicit Text(std::shared_ptr<std::string const> text)
        : shared_(std::move(text))
    {
    }
    Text(std::string text)
        : shared_(std::make_shared<std::string const>(std::move(text)))
    {
    }
    Text(std::string_view text)
        : Text(std::string(text))
    {
    }
    Text(char const* text)
        : Text(std::string(text))
    {
    }
    std::string_view view() const { return shared_ ? std::string_view(*shared_) : std::string_view(); }
    operator std::string_view() const { return view(); }
    std::shared_ptr<std::string const> const& shared() const { return shared_; } // null when empty
    bool empty() const { return view().empty(); }
    friend bool operator==(Text const& left, Text const& right) { return left.shared_ == right.shared_ || left.view() == right.view(); }

private:
    std::shared_ptr<std::string const> shared_;
};

struct Label {
    Text name;
    bool operator==(Label const&) const = default;
};

// Text and elements as markup gives them: a tree that never changes, shared by threads and compiles. `content->element`
// and the other fields are those of Node (content.hpp). Without a node it is nothing, an empty sequence.
class Content {
public:
    Content() = default;
    explicit Content(std::shared_ptr<Node const> node)
        : node_(std::move(node))
    {
    }
    Node const* operator->() const;
    Node const& operator*() const { return *operator->(); }
    friend bool operator==(Content const& left, Content const& right); // equal kinds, fields and children, wherever they stand

private:
    std::shared_ptr<Node const> node_;
};

class Array {
public:
    Array() = default;
    Array(std::vector<Value> items);
    std::vector<Value> const& items() const;
    std::vector<Value>& change(); // of this array alone

private:
    std::shared_ptr<std::vector<Value>> items_;
};

class Dictionary { // keeps the order of insertion
public:
    struct Entry;
    std::vector<Entry> const& entries() const;
    std::size_t size() const;
    Value const* find(std::string_view key) const;
    void insert(Text key, Value value); // or puts it in place of the old one
    Value* change(std::string_view key); // null when there is no such key
    std::uint64_t hash() const; // worked out once: each paragraph's code may take a long dictionary along

private:
    struct Entries;
    Entries& own();
    std::shared_ptr<Entries> entries_;
};

struct Arguments { // of one call, in their order
    std::vector<Argument> items = {};
    Span span = {}; // of the call
};

// Whoever calls a function: layout gives its surroundings, as in `context->code({}, surroundings)`. Without any, as at the
// top of the source, nobody can ask about places, styles and counters.
struct Caller {
    Caller() = default;
    Caller(Surroundings& surroundings)
        : surroundings(&surroundings)
    {
    }
    Surroundings* surroundings = nullptr;
    int calls = 0, expressions = 0; // that lie around this one
};

// What a call runs: a closure of the source, a built-in function, or an element's own function.
class Callable {
public:
    virtual ~Callable() = default;
    virtual Outcome<Value> call(Arguments arguments, Caller caller) const = 0;
    virtual ElementTable const* element() const { return nullptr; } // what the function makes: `par`, `link`, `figure.caption`
    virtual std::string_view name() const { return {}; }
    virtual std::uint64_t hash() const = 0; // of its code and what it has taken along
};

struct Function {
    std::shared_ptr<Callable const> code;
    Outcome<Value> operator()(Arguments arguments, Caller caller) const;
};

// Elements of some kind, or with some label: `selector(par).or(<vn-ink>)` has two alternatives.
struct Selector {
    struct Kind {
        ElementTable const* element;
        ElementTable const* figure = nullptr; // what a figure holds: figure.where(kind: image)
        bool operator==(Kind const&) const = default;
    };
    std::vector<std::variant<Kind, Label>> alternatives = {};
    bool matches(Content const& content) const;
    bool operator==(Selector const&) const = default;
};

struct Counter {
    enum class Kind {
        Page,
        Footnote,
        Image, // figures that hold a picture …
        Table, // … or a table
        Named
    } kind
        = Kind::Named;
    Text name = {};
    bool operator==(Counter const&) const = default;
};

struct State {
    Text key = {};
    std::shared_ptr<Value const> start = {}; // never null: its value before the first update
};

struct Pattern { // regex("…")
    Text source = {};
    std::shared_ptr<class CompiledPattern const> compiled = {};
};

struct Type { // `length` in type(x) == length
    std::string_view name; // of the kinds below, as the language calls them
    bool operator==(Type const&) const = default;
};

struct Module { // calc
    std::string_view name;
    Dictionary members = {};
};

class Value {
    using Kinds = BoxedVariant<24, None, Auto, bool, std::int64_t, double, Length, Ratio, Relative, Fraction, Angle, Color, StrokeSetting, Alignment, Direction,
        Text, Content, Array, Dictionary, Function, Arguments, Label, Selector, Location, Counter, State, Pattern, Type, Module>;

public:
    Value() = default; // none
    template <typename T>
    requires Kinds::has<T>
    Value(T value)
        : kind_(std::move(value))
    {
    }
    Value(int value)
        : kind_(std::int64_t { value })
    {
    }
    Value(char const* text)
        : kind_(Text(text))
    {
    }

    template <typename T> bool is() const { return kind_.is<T>(); }
    template <typename T> T const* as() const { return kind_.as<T>(); } // null when it is something else
    template <typename T> T* change() { return kind_.change<T>(); } // the same for small kinds, to be changed
    template <typename Visitor> decltype(auto) visit(Visitor&& visitor) const { return kind_.visit(visitor); }

    Type type() const;
    std::uint64_t hash() const;

private:
    Kinds kind_;
};

struct Argument {
    Text name = {}; // empty: it counts by its place
    Value value = {};
    Span span = {};
};

struct Dictionary::Entry {
    Text key;
    Value value;
};

inline Outcome<Value> Function::operator()(Arguments arguments, Caller caller) const
{
    return code->call(std::move(arguments), caller);
}

bool equal(Value const& left, Value const& right); // as == in the source; numbers of different kinds compare

// The value as the source would write it, shortened when it is long: 5.5in is "396pt", a text stands in quotes.
std::string printed(Value const& value);
// For messages: “the text “wide””, “the length 396pt”.
std::string described(Value const& value);

// Goes on with a hash: `next` counts by its place.
std::uint64_t mixed(std::uint64_t before, std::uint64_t next);

// What a value shows in markup: content as it is, texts and numbers as text, none as nothing.
Content display(Value const& value, Span span = {});

}
