// Runs the tree of a source.
#pragma once

#include "typst/eval/joined.hpp"
#include "typst/eval/scope.hpp"
#include "typst/model/value.hpp"
#include "typst/syntax/tree.hpp"

#include <functional>
#include <optional>
#include <string_view>
#include <vector>

namespace folvane::typst {

// Gives the value that another file defines under this name.
using Importer = std::function<Outcome<Value>(std::string_view path, std::string_view name, Span place)>;

// Serves for a single run of one file or one function body. Once a `return` has been met, flow_
// and returned_ stay set, so each call of a Closure makes a new Evaluator. All methods share the
// scope, and whoever calls one that runs an expression must look at flow_ before going on with the
// next.
class Evaluator {
public:
    // The scope and the importer are only referred to and must outlive the Evaluator; the caller
    // is copied.
    Evaluator(Scope& scope, Caller caller, Importer const* importer = nullptr) // without an importer nothing can be imported
        : scope_(scope)
        , caller_(caller)
        , importer_(importer)
    {
    }

    Outcome<Value> run(syntax::Expression const& expression);
    Outcome<Content> run_file(syntax::Expression const& markup); // the names that it defines stay in the scope
    Outcome<Value> run_function(syntax::Expression const& body); // up to a `return`

private:
    // Set by the evaluate() for break, continue and return. pieces() and blocks stop at anything
    // but On; round() puts it back to On after Break and Continue.
    enum class Flow {
        On,
        Break,
        Continue,
        Return
    };

    // One for each kind of expression
    Outcome<Value> evaluate(syntax::None const&, Span) { return Value(); }
    Outcome<Value> evaluate(syntax::Auto const&, Span) { return Value(Auto()); }
    // std::visit hands over the exact type, so true and false, whole numbers and others each need
    // an overload of their own.
    Outcome<Value> evaluate(bool value, Span) { return Value(value); }
    Outcome<Value> evaluate(std::int64_t value, Span) { return Value(value); }
    Outcome<Value> evaluate(double value, Span) { return Value(value); }
    Outcome<Value> evaluate(syntax::Quantity const& quantity, Span);
    Outcome<Value> evaluate(syntax::String const& string, Span) { return Value(Text(string.text)); }
    // A label written directly in markup doesn't come here, as pieces() deals with it first.
    Outcome<Value> evaluate(syntax::Label const& label, Span) { return Value(Label { Text(label.name) }); }
    Outcome<Value> evaluate(syntax::PlainText const& text, Span span) { return Value(make_text(Text(text.text), span)); }
    Outcome<Value> evaluate(syntax::Space const&, Span span) { return Value(make_content(element::Space {}, span)); }
    Outcome<Value> evaluate(syntax::ParagraphBreak const&, Span span) { return Value(make_content(element::ParagraphBreak {}, span)); }
    Outcome<Value> evaluate(syntax::LineBreak const&, Span span) { return Value(make_content(element::LineBreak {}, span)); }
    Outcome<Value> evaluate(syntax::Markup const& markup, Span span);
    Outcome<Value> evaluate(syntax::Array const& array, Span span);
    Outcome<Value> evaluate(syntax::Dictionary const& dictionary, Span span);
    Outcome<Value> evaluate(syntax::Variable const& variable, Span span);
    Outcome<Value> evaluate(syntax::Field const& field, Span span);
    Outcome<Value> evaluate(syntax::Call const& call, Span span);
    Outcome<Value> evaluate(syntax::Unary const& unary, Span span);
    Outcome<Value> evaluate(syntax::Chain const& chain, Span span);
    Outcome<Value> evaluate(syntax::Function const& function, Span span);
    Outcome<Value> evaluate(syntax::Context const& context, Span span);
    Outcome<Value> evaluate(syntax::Block const& block, Span span);
    Outcome<Value> evaluate(syntax::Let const& let, Span span);
    Outcome<Value> evaluate(syntax::Assignment const& assignment, Span span);
    Outcome<Value> evaluate(syntax::If const& choice, Span span);
    Outcome<Value> evaluate(syntax::For const& loop, Span span);
    Outcome<Value> evaluate(syntax::While const& loop, Span span);
    // The value is none; the effect lies in flow_, which the statements around it look at.
    Outcome<Value> evaluate(syntax::Break const&, Span) { return flow_ = Flow::Break, Value(); }
    Outcome<Value> evaluate(syntax::Continue const&, Span) { return flow_ = Flow::Continue, Value(); }
    Outcome<Value> evaluate(syntax::Return const& statement, Span span);
    // Reached only where a value is expected, as in `let x = set …`; statement() and pieces() take
    // out the permitted ones beforehand.
    Outcome<Value> evaluate(syntax::Set const&, Span span) { return only_statement(span); }
    Outcome<Value> evaluate(syntax::Show const&, Span span) { return only_statement(span); }
    Outcome<Value> evaluate(syntax::Import const& import, Span span);

    Outcome<Content> pieces(syntax::Markup const& markup, Span span);
    Outcome<bool> condition(syntax::Expression const& expression);
    // The pointer leads into the scope or the library, so use it before the scope changes.
    Value const* known(syntax::Name const& name); // also in the library; null when nobody knows it
    // Also a pointer into the scope. Run every other expression first and write through it at
    // once.
    Outcome<Value*> variable(syntax::Expression const& target); // to be changed
    // Runs them from left to right and takes spread values apart; lists and dictionaries are built
    // with it too.
    Outcome<Arguments> arguments(std::vector<syntax::Argument> const& given, Span span);
    Outcome<Value> call(Value const& function, Arguments arguments);
    Outcome<void> define(syntax::Pattern const& pattern, Value value, Span span);
    Outcome<void> statement(syntax::Expression const& expression, Joined& joined);
    Outcome<std::shared_ptr<Change const>> settings(syntax::Set const& set, Span span); // null: nothing changes
    Outcome<std::shared_ptr<Change const>> rule(syntax::Show const& show, Span span);
    static std::unexpected<Diagnostic> only_statement(Span span);
    Outcome<Function> closure(std::shared_ptr<syntax::Closure const> const& code);
    Outcome<bool> round(syntax::Expression const& body, Joined& joined); // of a loop; false when it was the last

    Scope& scope_;
    // A copy, whose count of nested expressions run() raises and lowers. Functions called from
    // here receive it as it stands, so nesting is counted across calls.
    Caller caller_;
    Importer const* importer_;
    Flow flow_ = Flow::On;
    // Empty unless a `return` with a value was met; a value of none is not the same as empty.
    std::optional<Value> returned_;
};

}
