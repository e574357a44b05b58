/*
 * Calls a function of the source. Each call fills a fresh scope with the values taken along, the
 * function's own name and then the parameters, and has an Evaluator run the body in it. The object
 * itself never changes, so a closure can be called again while an earlier call of it still runs.
 */
#include "typst/eval/closure.hpp"

#include "typst/eval/evaluator.hpp"
#include "typst/eval/mistakes.hpp"

#include <algorithm>
#include <iterator>

namespace folvane::typst {

namespace {

constexpr int deepest_calls = 80;

}

// hash_ may read code_ because that member is declared, and so filled, before it; the parameter
// `code` has been moved from by then.
Closure::Closure(std::shared_ptr<syntax::Closure const> code, std::vector<Scope::Binding> taken_along, std::vector<Value> usual)
    : code_(std::move(code))
    , taken_along_(std::move(taken_along))
    , usual_(std::move(usual))
    , hash_(mixed(code_->identity.first, code_->identity.second))
{
    for (auto const& binding : taken_along_)
        hash_ = mixed(hash_, binding.value.hash());
    for (auto const& value : usual_)
        hash_ = mixed(hash_, value.hash());
}

Outcome<Value> Closure::call(Arguments arguments, Caller caller) const
{
    // The count is raised in this call's own copy of `caller`, so it falls back by itself on
    // return. The 81st call inside the others fails.
    if (++caller.calls > deepest_calls)
        return fail_at(arguments.span, "More than " + std::to_string(deepest_calls) + " calls lie one in another here. Does a function call itself for ever?");
    Scope scope(taken_along_);
    if (code_->name) // so that it can call itself
        scope.define(code_->name, Function { shared_from_this() });
    TRY(bind(std::move(arguments), scope));
    return Evaluator(scope, caller).run_function(*code_->body);
}

// Gives each parameter its argument; a sink takes what the others leave.
Outcome<void> Closure::bind(Arguments arguments, Scope& scope) const
{
    auto const span = arguments.span;
    auto const shown_name = code_->name ? "“" + *code_->name + "”" : std::string("This function");
    auto const has_name = [](Argument const& item) { return !item.name.empty(); };
    auto const named = std::ranges::stable_partition(arguments.items, std::not_fn(has_name)).begin();
    auto next = arguments.items.begin(); // of those without a name
    auto const needed = std::ranges::count_if(code_->parameters, [](syntax::Parameter const& parameter) { return !parameter.usual && !parameter.sink; });
    // For the parameters (a, ..b, c) and the values 1, 2, 3, 4, needed is 2 and extra is 2: a gets
    // 1, b gets 2 and 3, c gets 4. With too few values extra is 0 rather than negative.
    auto const extra = std::max<std::ptrdiff_t>(0, named - next - needed);

    std::vector<Argument> rest(std::make_move_iterator(named), std::make_move_iterator(arguments.items.end()));
    syntax::Name sink;
    // Moves in step with the parameters that have a usual value, so it relies on the order in
    // which Evaluator::closure stored them.
    auto usual = usual_.begin();
    for (auto const& parameter : code_->parameters) {
        if (parameter.usual) {
            auto const given = std::ranges::find(rest, std::string_view(*parameter.name), [](Argument const& item) { return item.name.view(); });
            scope.define(parameter.name, given == rest.end() ? *usual : given->value);
            ++usual;
            if (given != rest.end())
                rest.erase(given);
        } else if (parameter.sink) {
            sink = parameter.name;
            rest.insert(rest.begin(), std::make_move_iterator(next), std::make_move_iterator(next + extra));
            next += extra;
        } else if (next != named) {
            scope.define(parameter.name, std::move((next++)->value));
        } else {
            return fail_at(span, shown_name + " needs a value for “" + *parameter.name + "”.");
        }
    }
    // Moves something only when there is no sink. A named argument then still stands first and is
    // the one that the message speaks of.
    rest.insert(rest.end(), std::make_move_iterator(next), std::make_move_iterator(named));
    // The sink is filled last, since a parameter after it may still take its named argument out of
    // the rest.
    if (sink) {
        scope.define(sink, Arguments { std::move(rest), span });
    } else if (!rest.empty()) {
        auto const what = has_name(rest[0]) ? "“" + std::string(rest[0].name) + "”" : described(rest[0].value);
        return fail_at(rest[0].span, shown_name + " doesn't know what to do with " + what + ".");
    }
    return {};
}

}
