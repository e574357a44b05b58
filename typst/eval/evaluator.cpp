/*
 * Turns each expression of the tree into a value. run() counts the nesting, picks the evaluate()
 * for the kind of expression and checks the size of what comes back; the evaluate() methods call
 * run() again for their parts. Failures travel up through TRY, while break, continue and return
 * are no failures: they set flow_, and whoever goes through a row of statements stops as soon as
 * it isn't On. Blocks, markup and loops gather their values in a Joined and afterwards shrink the
 * scope to forget the names defined inside.
 */
#include "typst/eval/evaluator.hpp"

#include "base/match.hpp"
#include "typst/eval/closure.hpp"
#include "typst/eval/library.hpp"
#include "typst/eval/mistakes.hpp"
#include "typst/eval/operators.hpp"
#include "typst/model/elements.hpp"
#include "typst/model/fields.hpp"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace folvane::typst {

namespace {

constexpr int deepest_expressions = 800; // each takes about a kilobyte of a stack that may have no more than two megabytes
// A `for` needs no such bound, since its list is complete before the first round.
constexpr int most_rounds = 100'000; // of a loop with `while`

}

Value const* Evaluator::known(syntax::Name const& name)
{
    // The scope comes first, so a name that the source defines hides one of the library.
    auto const* binding = scope_.find(name);
    return binding ? &binding->value : library_value(*name);
}

// Layout counts lines and letters into lengths; with these it would overflow, or never end.
static bool is_absurd_length(Value const& value)
{
    constexpr double most_points = 1e6, most_times = 1e4; // 350 metres
    auto const* length = value.as<Length>();
    auto const* ratio = value.as<Ratio>();
    auto const* both = value.as<Relative>();
    // Brings the three kinds of length to one form. Any other value becomes zero here and passes.
    auto const [share, rest] = both ? *both : Relative { ratio ? ratio->value : 0, length ? *length : Length {} };
    // Written as “not within the bounds” rather than “beyond them”, so that NaN, for which every
    // comparison is false, is refused as well.
    return !(std::abs(rest.points) <= most_points && std::abs(rest.em) <= most_times && std::abs(share) <= most_times);
}

Outcome<Value> Evaluator::run(syntax::Expression const& expression)
{
    if (++caller_.expressions > deepest_expressions)
        return fail_at(expression.span, "Too much is nested one in another here, calls included.");
    // The result is kept, not unwrapped with TRY, so that the count goes down again after a
    // failure too.
    auto result = std::visit([&](auto const& kind) { return evaluate(kind, expression.span); }, expression.kind);
    --caller_.expressions;
    // Tested after every expression, so content that a loop wraps once more in each round is
    // stopped as soon as it passes the bound.
    auto const* content = result ? result->as<Content>() : nullptr;
    if (content && (*content)->depth > deepest_content)
        return fail_at(expression.span, "Too much text is nested one in another here.");
    if (result && is_absurd_length(*result))
        return fail_at(expression.span, "This length is far too large for any page.");
    return result;
}

Outcome<Value> Evaluator::run_function(syntax::Expression const& body)
{
    auto result = TRY(run(body));
    // `return x` has put its value here and replaces what the body had joined so far. After a bare
    // `return`, or none at all, this is empty and the joined value counts.
    return returned_ ? *std::move(returned_) : std::move(result);
}

Outcome<Value> Evaluator::evaluate(syntax::Quantity const& quantity, Span)
{
    auto const value = quantity.value;
    // One inch is 72 points, 2.54 centimetres or 25.4 millimetres, so 5.08cm gives 144 points. A
    // share is kept as a part of one, 30% as 0.3, and an angle in degrees.
    switch (quantity.unit) {
    case syntax::Unit::Points:
        return Value(Length { value });
    case syntax::Unit::Inches:
        return Value(Length { value * 72 });
    case syntax::Unit::Centimetres:
        return Value(Length { value * 72 / 2.54 });
    case syntax::Unit::Millimetres:
        return Value(Length { value * 72 / 25.4 });
    case syntax::Unit::Em:
        return Value(Length { 0, value });
    case syntax::Unit::Percent:
        return Value(Ratio { value / 100 });
    case syntax::Unit::Fraction:
        return Value(Fraction { value });
    case syntax::Unit::Degrees:
        return Value(Angle { value });
    case syntax::Unit::Radians:
        return Value(Angle { value * 180 / std::numbers::pi });
    }
    return Value();
}

// Goes straight to pieces(), because the evaluate() for markup would shrink the scope at the end,
// and importing needs the names that the file defined.
Outcome<Content> Evaluator::run_file(syntax::Expression const& markup) { return pieces(std::get<syntax::Markup>(markup.kind), markup.span); }

Outcome<Value> Evaluator::evaluate(syntax::Markup const& markup, Span span)
{
    auto const outside = scope_.size();
    auto content = TRY(pieces(markup, span));
    // What `let` defined inside the markup ends with it.
    scope_.shrink(outside);
    return Value(std::move(content));
}

Outcome<Content> Evaluator::pieces(syntax::Markup const& markup, Span span)
{
    Joined joined;
    for (auto const& piece : markup.pieces) {
        if (auto const* label = std::get_if<syntax::Label>(&piece.kind)) {
            // A label written in the markup is not shown: it is hung on what stands before it, and
            // fails when there is nothing.
            if (!joined.add_label({ Text(label->name) }))
                return fail_at(piece.span, "The label “" + *label->name + "” has nothing before it that it could name.");
        } else if (std::holds_alternative<syntax::Set>(piece.kind) || std::holds_alternative<syntax::Show>(piece.kind)) {
            // These can't go through run(), whose evaluate() refuses them as values; here they
            // become changes within the joined content.
            TRY(statement(piece, joined));
        } else {
            auto const value = TRY(run(piece));
            // A label that comes out of an expression is also hung on what stands before, but when
            // that isn't possible it is displayed like any other value.
            if (auto const* label = value.as<Label>(); !label || !joined.add_label(*label))
                joined.add_piece(display(value, piece.span));
        }
        // flow_ stays as it is, so that the loop or function around this markup sees it as well.
        if (flow_ != Flow::On)
            break;
    }
    return display(TRY(placed(span, joined.finish())));
}

Outcome<Value> Evaluator::evaluate(syntax::Array const& array, Span span)
{
    // Shares the way of call arguments, and so allows spreading: (1, ..(2, 3)) becomes a list of
    // 1, 2 and 3.
    auto given = TRY(arguments(array.items, span));
    std::vector<Value> items;
    items.reserve(given.items.size());
    for (auto& item : given.items)
        items.push_back(std::move(item.value));
    return Value(Array(std::move(items)));
}

Outcome<Value> Evaluator::evaluate(syntax::Dictionary const& dictionary, Span span)
{
    auto given = TRY(arguments(dictionary.entries, span));
    Dictionary entries;
    for (auto& item : given.items)
        entries.insert(std::move(item.name), std::move(item.value));
    return Value(std::move(entries));
}

Outcome<Value> Evaluator::evaluate(syntax::Variable const& variable, Span span)
{
    if (auto const* value = known(variable.name))
        return *value;
    return fail_at(span, "The name “" + *variable.name + "” is unknown here.");
}

Outcome<Value> Evaluator::evaluate(syntax::Field const& field, Span span)
{
    auto const object = TRY(run(*field.object));
    return field_of(object, *field.name, span, caller_);
}

Outcome<Value> Evaluator::evaluate(syntax::Call const& call, Span span)
{
    // The arguments run before anything else is looked up, since running them may define or change
    // names, and the pointers obtained below point at values in the scope.
    auto given = TRY(arguments(call.arguments, span));
    if (auto const* name = std::get_if<syntax::Variable>(&call.function->kind)) {
        // Looked up rather than copied: the library's functions are shared by all threads.
        if (auto const* function = known(name->name))
            return this->call(*function, std::move(given));
    }
    auto const* field = std::get_if<syntax::Field>(&call.function->kind);
    if (!field)
        return this->call(TRY(run(*call.function)), std::move(given));
    // Such a method must work on the variable itself. run() would give it a copy, and the change
    // would be lost.
    if (changes_its_value(*field->name))
        return call_changing_method(*TRY(variable(*field->object)), *field->name, std::move(given), caller_);

    auto const object = TRY(run(*field->object));
    auto const* function = object.as<Function>();
    auto const* element = function ? function->code->element() : nullptr;
    // Decides between a function that lies in the object and a method that works on it. For
    // calc.max(1, 2) the object is a module, so its field is fetched and called with just the two
    // numbers. The same goes for an element whose name, joined to the field by a dot, names
    // another element. Everything else is a method and gets the object too.
    if (object.is<Module>() || (element && find_element(std::string(element->name) + "." + *field->name)))
        return this->call(TRY(field_of(object, *field->name, span, caller_)), std::move(given));
    return call_method(object, *field->name, std::move(given), caller_);
}

Outcome<Value> Evaluator::call(Value const& function, Arguments arguments)
{
    // The name of a type can be called as well: str(5) arrives here with the type, not with a
    // function.
    if (auto const* type = function.as<Type>())
        return make_of_type(*type, std::move(arguments), caller_);
    if (auto const* code = function.as<Function>())
        return (*code)(std::move(arguments), caller_);
    return fail_at(arguments.span, "Only functions can be called, not " + described(function) + ".");
}

Outcome<Arguments> Evaluator::arguments(std::vector<syntax::Argument> const& given, Span span)
{
    Arguments arguments { {}, span };
    arguments.items.reserve(given.size());
    for (auto const& argument : given) {
        auto value = TRY(run(*argument.value));
        // All the items of a spread value share this place, except those of spread Arguments,
        // which keep their own.
        auto const place = argument.value->span;
        if (!argument.spread) {
            // An argument without a name gets an empty text as its name, by which Closure::bind
            // tells the two sorts apart.
            arguments.items.push_back({ Text(argument.name), std::move(value), place });
        } else if (auto const* array = value.as<Array>()) {
            for (auto const& item : array->items())
                arguments.items.push_back({ {}, item, place });
        } else if (auto const* dictionary = value.as<Dictionary>()) {
            for (auto const& entry : dictionary->entries())
                arguments.items.push_back({ entry.key, entry.value, place });
        } else if (auto const* others = value.as<Arguments>()) {
            // This is what a sink has gathered, so names and values pass on unchanged to the next
            // function.
            arguments.items.insert(arguments.items.end(), others->items.begin(), others->items.end());
        } else if (!value.is<None>()) {
            // Spreading none is allowed and adds nothing.
            return fail_at(place, "“..” needs a list or a dictionary, not " + described(value) + ".");
        }
    }
    return arguments;
}

Outcome<Value> Evaluator::evaluate(syntax::Unary const& unary, Span span)
{
    // condition() lets only true or false through, so `not 0` fails.
    if (unary.operation == syntax::Operator::Not)
        return Value(!TRY(condition(*unary.operand)));
    return placed(span, negate(TRY(run(*unary.operand))));
}

Outcome<Value> Evaluator::evaluate(syntax::Chain const& chain, Span span)
{
    using syntax::Operator;
    auto left = TRY(run(*chain.first));
    Joined sum; // of text: a paragraph may have thousands of parts, and stays one flat sequence
    bool is_sum = false; // then it stands for `left`
    for (auto const& [operation, operand] : chain.links) {
        if (operation == Operator::And || operation == Operator::Or) {
            auto const* truth = left.as<bool>();
            if (!truth)
                return fail_at(span, "“and” and “or” need true or false, not " + described(left) + ".");
            // The right side runs only when it decides. After `false and` or `true or` the operand
            // is skipped, and even a mistake in it goes unnoticed; after `true and` or `false or`
            // its truth becomes the result.
            if (*truth == (operation == Operator::And))
                left = TRY(condition(*operand));
            continue;
        }
        auto right = TRY(run(*operand));
        if (operation == Operator::Add && (is_sum || left.is<Content>() || right.is<Content>())) {
            // Happens once, at the first content in the chain: for "a" + [b] + [c] the text "a"
            // moves into the sum together with [b], and [c] is then merely appended.
            if (!std::exchange(is_sum, true))
                TRY(placed(span, sum.add(std::move(left))));
            TRY(placed(span, sum.add(std::move(right))));
        } else {
            left = TRY(placed(span, operate(operation, is_sum ? TRY(placed(span, sum.finish())) : left, right)));
        }
    }
    return is_sum ? placed(span, sum.finish()) : std::move(left);
}

Outcome<Function> Evaluator::closure(std::shared_ptr<syntax::Closure const> const& code)
{
    std::vector<Scope::Binding> taken_along;
    // The binding is copied as it is now, so a later change outside doesn't reach the function. A
    // name not found in the scope is left out; when the body runs, known() can still find it in
    // the library.
    for (auto const& name : code->uses)
        if (auto const* binding = scope_.find(name))
            taken_along.push_back(*binding);
    std::vector<Value> usual;
    // Usual values run once, when the function is made, and not at each call. Closure::bind relies
    // on their being in the order of the parameters.
    for (auto const& parameter : code->parameters)
        if (parameter.usual)
            usual.push_back(TRY(run(*parameter.usual)));
    return Function { std::make_shared<Closure const>(code, std::move(taken_along), std::move(usual)) };
}

Outcome<Value> Evaluator::evaluate(syntax::Function const& function, Span) { return Value(TRY(closure(function.code))); }

Outcome<Value> Evaluator::evaluate(syntax::Context const& context, Span span)
{
    // Nothing in it runs yet. The expression is wrapped as a closure, which keeps the values of
    // its names, and goes into the content.
    return Value(make_content(element::Context { TRY(closure(context.code)) }, span));
}

Outcome<void> Evaluator::statement(syntax::Expression const& expression, Joined& joined)
{
    // `set` and `show` yield a change and no value, so they have to be caught before run().
    if (auto const* set = std::get_if<syntax::Set>(&expression.kind))
        joined.change(TRY(settings(*set, expression.span)));
    else if (auto const* show = std::get_if<syntax::Show>(&expression.kind))
        joined.change(TRY(rule(*show, expression.span)));
    else
        return placed(expression.span, joined.add(TRY(run(expression))));
    return {};
}

Outcome<Value> Evaluator::evaluate(syntax::Block const& block, Span span)
{
    auto const outside = scope_.size();
    Joined joined;
    for (auto const& expression : block.statements) {
        TRY(statement(expression, joined));
        // What was joined before a break, continue or return is kept and still becomes the value
        // of the block.
        if (flow_ != Flow::On)
            break;
    }
    scope_.shrink(outside);
    return placed(span, joined.finish());
}

Outcome<void> Evaluator::define(syntax::Pattern const& pattern, Value value, Span span)
{
    if (!pattern.apart) {
        scope_.define(pattern.names[0], std::move(value));
        return {};
    }
    auto const* array = value.as<Array>();
    // The numbers must match exactly: `let (a, b) = (1, 2, 3)` fails, since nothing would take the
    // 3.
    if (!array || array->items().size() != pattern.names.size())
        return fail_at(span, "These " + std::to_string(pattern.names.size()) + " names need a list of as many values, not " + described(value) + ".");
    for (std::size_t i = 0; i < pattern.names.size(); ++i)
        scope_.define(pattern.names[i], array->items()[i]);
    return {};
}

Outcome<Value> Evaluator::evaluate(syntax::Let const& let, Span span)
{
    // Runs before the name is defined, so `let x = x + 1` reads the earlier x. For the same reason
    // a function can't take itself along, and Closure::call defines its name anew.
    auto value = let.value ? TRY(run(*let.value)) : Value();
    TRY(define(let.pattern, std::move(value), span));
    return Value();
}

Outcome<Value*> Evaluator::variable(syntax::Expression const& target)
{
    if (auto const* field = std::get_if<syntax::Field>(&target.kind)) {
        // Goes down through the dictionaries from the outside: for a.b.c it first finds a, then b
        // in it, then c. If one of the steps is no dictionary or gives no entry, it fails.
        auto* dictionary = TRY(variable(*field->object))->change<Dictionary>();
        auto* entry = dictionary ? dictionary->change(*field->name) : nullptr;
        return entry ? Outcome<Value*>(entry) : fail_at(target.span, "There is no “" + *field->name + "” here that could be changed.");
    }
    auto const* variable = std::get_if<syntax::Variable>(&target.kind);
    auto* binding = variable ? scope_.find(variable->name) : nullptr;
    if (!binding)
        return fail_at(target.span, "Only what “let” has named can be changed.");
    // The scope of a function lasts for one call, so a change to a value taken along would be
    // forgotten after it. It fails instead of being lost silently.
    if (scope_.is_fixed(*binding))
        return fail_at(target.span, "“" + *variable->name + "” comes from outside this function and can't be changed in it.");
    return &binding->value;
}

Outcome<Value> Evaluator::evaluate(syntax::Assignment const& assignment, Span span)
{
    auto value = TRY(run(*assignment.value));
    // Comes after the value has run, because that may change the scope and this pointer leads into
    // it.
    auto* target = TRY(variable(*assignment.target));
    // For x += 2 this computes x + 2 from the present value of x, which is then stored like a
    // plain assignment.
    if (assignment.operation != syntax::Operator::Assign)
        value = TRY(placed(span, operate(assignment.operation, *target, value)));
    *target = std::move(value);
    return Value();
}

Outcome<bool> Evaluator::condition(syntax::Expression const& expression)
{
    auto const value = TRY(run(expression));
    auto const* truth = value.as<bool>();
    return truth ? Outcome<bool>(*truth) : fail_at(expression.span, "Here true or false must stand, not " + described(value) + ".");
}

Outcome<Value> Evaluator::evaluate(syntax::If const& choice, Span)
{
    if (TRY(condition(*choice.condition)))
        return run(*choice.then);
    return choice.otherwise ? run(*choice.otherwise) : Value();
}

Outcome<bool> Evaluator::round(syntax::Expression const& body, Joined& joined)
{
    // Joined before flow_ is looked at, so that what the body gave ahead of a `break` isn't lost.
    TRY(placed(body.span, joined.add(TRY(run(body)))));
    auto const goes_on = flow_ == Flow::On || flow_ == Flow::Continue;
    // Break and Continue end here, as they concern only the innermost loop. Return stays set, so
    // that the loops and blocks around this one stop too, up to the function.
    if (flow_ != Flow::Return)
        flow_ = Flow::On;
    return goes_on;
}

Outcome<Value> Evaluator::evaluate(syntax::For const& loop, Span span)
{
    auto const items = TRY(run(*loop.items));
    std::vector<Value> pairs;
    if (auto const* dictionary = items.as<Dictionary>())
        for (auto const& entry : dictionary->entries())
            pairs.push_back(Array({ entry.key, entry.value }));
    else if (!items.is<Array>())
        return fail_at(loop.items->span, "“for” goes through a list or a dictionary, not " + described(items) + ".");

    auto const outside = scope_.size();
    Joined joined;
    for (auto const& item : items.is<Array>() ? items.as<Array>()->items() : pairs) {
        TRY(define(loop.pattern, item, span));
        auto const goes_on = TRY(round(*loop.body, joined));
        // Every round starts without the names of the one before, the loop's own included.
        scope_.shrink(outside);
        if (!goes_on)
            break;
    }
    return placed(span, joined.finish());
}

Outcome<Value> Evaluator::evaluate(syntax::While const& loop, Span span)
{
    Joined joined;
    for (int rounds = 0; TRY(condition(*loop.condition)); ++rounds) {
        // Tested after the condition: 100,000 rounds may run, and only when the condition then
        // still holds does the loop fail.
        if (rounds == most_rounds)
            return fail_at(span, "This loop seems to go on for ever.");
        if (!TRY(round(*loop.body, joined)))
            break;
    }
    return placed(span, joined.finish());
}

Outcome<Value> Evaluator::evaluate(syntax::Return const& statement, Span)
{
    // `return none` fills returned_ and gives none, whereas a bare `return` leaves it empty, and
    // the function gives what it had joined.
    if (statement.value)
        returned_ = TRY(run(*statement.value));
    flow_ = Flow::Return;
    return Value();
}

Outcome<std::shared_ptr<Change const>> Evaluator::settings(syntax::Set const& set, Span span)
{
    auto const value = TRY(run(*set.element));
    auto const* function = value.as<Function>();
    auto const* element = function ? function->code->element() : nullptr;
    // Neither other values nor elements without a function for their settings can stand after
    // `set`.
    if (!element || !element->set)
        return fail_at(span, "Folvane has no settings for " + described(value) + " yet.");
    return element->set(TRY(arguments(set.arguments, span)));
}

std::unexpected<Diagnostic> Evaluator::only_statement(Span span) { return fail_at(span, "This instruction can't be a value. Give it a line of its own."); }

Outcome<std::shared_ptr<Change const>> Evaluator::rule(syntax::Show const& show, Span span)
{
    if (!show.selector)
        return fail_at(span, "Folvane can't apply a rule to all that follows yet. Name an element before “:”.");
    auto const what = TRY(run(*show.selector));
    ShowRule rule;
    if (!read_field(what, rule.selector))
        return fail_at(show.selector->span, "A rule needs an element such as par or a label, not " + described(what) + ".");

    if (auto const* set = std::get_if<syntax::Set>(&show.what->kind)) {
        auto change = TRY(settings(*set, show.what->span));
        // Settings that change nothing make the whole rule needless, so there is no change either.
        if (!change)
            return nullptr;
        rule.what = std::move(change);
    } else {
        // Runs once, here, when the rule is made; the rule keeps the value, such as a function or
        // content.
        rule.what = TRY(run(*show.what));
    }
    return std::make_shared<Change const>(Change { std::move(rule) });
}

Outcome<Value> Evaluator::evaluate(syntax::Import const& import, Span span)
{
    auto const path = TRY(run(*import.path));
    // Closure::call gives its Evaluator no importer, so an import inside a function ends here,
    // whatever its path is.
    if (!importer_ || !path.is<Text>())
        return fail_at(span, importer_ ? "“import” needs the name of a file in quotation marks." : "Files can only be imported outside of functions.");
    // The names are defined as `let` would do it, so a file that imports this one can ask for them
    // too.
    for (auto const& name : import.names)
        scope_.define(name, TRY((*importer_)(*path.as<Text>(), *name, import.path->span)));
    return Value();
}

}
