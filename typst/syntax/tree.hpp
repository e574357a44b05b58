// A source text as a tree. Reading it finds every mistake in its syntax; what names and values mean is found out by running it.
#pragma once

#include "typst/compile.hpp"
#include "typst/document.hpp"

#include <cstdint>
#include <expected>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

namespace folvane::typst::syntax {

struct Expression;
using Child = std::unique_ptr<Expression>;
using Text = std::shared_ptr<std::string const>;
using Name = Text; // equal names of one source are one object

enum class Unit {
    Points,
    Millimetres,
    Centimetres,
    Inches,
    Em,
    Percent,
    Fraction,
    Degrees,
    Radians
};

enum class Operator {
    Add,
    Subtract,
    Multiply,
    Divide,
    Equal,
    Unequal,
    Less,
    LessEqual,
    Greater,
    GreaterEqual,
    In,
    NotIn,
    And,
    Or,
    Not,
    Assign
};

// Markup
struct PlainText {
    Text text;
};
struct Space { };
struct ParagraphBreak { };
struct LineBreak { };
struct Markup { // a file, and what stands in [ ]
    std::vector<Expression> pieces;
};

// Values
struct None { };
struct Auto { };
struct Quantity {
    double value;
    Unit unit;
};
struct String {
    Text text;
};
struct Label { // in markup it names the element before it
    Text name;
};

struct Argument { // of a call, an array or a dictionary
    Name name = {}; // null when it has none
    bool spread = false; // ..numbers
    Child value = {};
};
struct Array {
    std::vector<Argument> items;
};
struct Dictionary {
    std::vector<Argument> entries;
};

// Names and calls
struct Variable {
    Name name;
};
struct Field {
    Child object;
    Name name;
};
struct Call {
    Child function;
    std::vector<Argument> arguments;
};

struct Unary {
    Operator operation;
    Child operand;
};
struct Chain { // operators of equal rank, to be worked off from left to right: a sum may have thousands of parts
    struct Link {
        Operator operation;
        Child operand;
    };
    Child first;
    std::vector<Link> links;
};

// Statements
struct Pattern { // one name, or several that take a list apart; "_" stands for what nobody needs
    std::vector<Name> names;
    bool apart = false;
};
struct Parameter {
    Name name = {};
    Child usual = {}; // null: it counts by its place
    bool sink = false; // ..rest
};
struct Closure {
    std::pair<std::uint64_t, std::uint64_t> identity = {}; // a hash of the source, and its number there
    Name name = {}; // null when it has none
    std::vector<Parameter> parameters = {};
    Child body = {};
    std::vector<Name> uses = {}; // names in the body; what they mean is taken along when the closure is made
};
struct Context { // runs where it stands in the document
    std::shared_ptr<Closure const> code;
};
struct Function {
    std::shared_ptr<Closure const> code;
};
struct Block {
    std::vector<Expression> statements;
};
struct Let {
    Pattern pattern;
    Child value; // null: none
};
struct Assignment {
    Child target;
    Operator operation; // Assign, or Add for +=
    Child value;
};
struct If {
    Child condition, then, otherwise; // the last may be null
};
struct For {
    Pattern pattern;
    Child items, body;
};
struct While {
    Child condition, body;
};
struct Break { };
struct Continue { };
struct Return {
    Child value; // may be null
};
struct Set {
    Child element;
    std::vector<Argument> arguments;
};
struct Show {
    Child selector; // null: all that follows
    Child what;
};
struct Import {
    Child path;
    std::vector<Name> names;
};

struct Expression {
    std::variant<None, Auto, bool, std::int64_t, double, Quantity, String, Label, PlainText, Space, ParagraphBreak, LineBreak, Markup, Array, Dictionary,
        Variable, Field, Call, Unary, Chain, Function, Context, Block, Let, Assignment, If, For, While, Break, Continue, Return, Set, Show, Import>
        kind;
    Span span = {};
};

enum class Places {
    Kept, // of the main source
    Dropped
};

// The whole text as Markup.
std::expected<Expression, std::vector<Diagnostic>> read(std::string_view source, Places places);

}
