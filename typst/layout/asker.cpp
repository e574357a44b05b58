/*
 * Lets code in the text measure content and read counters, states and places during layout. Values
 * as they stand now come from the ledger, and their keys go into record.read; answers about pages
 * or the whole document come from stage_.answers and raise questions_asked. Measuring really
 * composes the content, so a Trial wraps it and afterwards puts the element number and the ledger
 * back.
 */
#include "typst/layout/asker.hpp"

#include "typst/layout/composer.hpp"
#include "typst/layout/flow.hpp"

#include <utility>

namespace folvane::typst {

namespace {

constexpr int deepest_trial = 60;

}

Trial::~Trial()
{
    // Only these two are put back: read and questions_asked keep what the trial added, so a
    // question asked while measuring still counts.
    stage_.record.last_element = last_element_;
    stage_.record.ledger.go_back(std::move(bookmark_));
}

Children Trial::set(Content const& content, Styles const& styles, Region region)
{
    if (stage_.too_deep(stage_.trials, deepest_trial, content->span, "This measures itself over and over: what it measures asks for its own size."))
        return {};
    // Counts nested trials only. Calls one after another on the same Trial don't add up, but each
    // goes on from the counters that the last one left.
    ++stage_.trials;
    auto children = Composer(stage_, region).compose(content, styles);
    break_lines(children, stage_.workshop);
    --stage_.trials;
    return children;
}

Children try_out(Stage& stage, Content const& content, Styles const& styles, Region region)
{
    return Trial(stage).set(content, styles, region);
}

Size Asker::measure(Content const& content, std::optional<double> width)
{
    return natural_size(try_out(stage_, content, styles_, { width.value_or(endless), endless }));
}

Places const& Asker::places()
{
    ++stage_.record.questions_asked;
    return stage_.answers.places();
}

Location Asker::here()
{
    asked_here_ = true;
    return here_;
}

PagePosition Asker::position(Location location)
{
    return places().position(location);
}

std::optional<std::string> Asker::page_numbering(Location location)
{
    return places().numbering(location);
}

std::vector<Content> Asker::query(Selector const& selector)
{
    ++stage_.record.questions_asked;
    return stage_.answers.query(selector);
}

Value Asker::state(State const& state)
{
    auto key = ledger_key(state);
    auto const* value = stage_.record.ledger.now(key);
    auto answer = value ? *value : *state.start;
    stage_.record.read.insert(std::move(key));
    return answer;
}

Value Asker::final_state(State const& state)
{
    ++stage_.record.questions_asked;
    auto const* value = stage_.answers.final_value(ledger_key(state));
    return value ? *value : *state.start;
}

std::vector<std::int64_t> Asker::counter(Counter const& counter)
{
    // This depends on the last layout and on where the code stands, so both are noted: places()
    // raises questions_asked, here() sets asked_here_.
    if (counter.kind == Counter::Kind::Page)
        return { places().page_number(here()) };
    auto key = ledger_key(counter);
    auto const count = stage_.record.ledger.count(key);
    stage_.record.read.insert(std::move(key));
    return { count };
}

std::vector<std::int64_t> Asker::counter_at(Counter const& counter, Location location)
{
    if (counter.kind == Counter::Kind::Page)
        return { places().page_number(location) };
    ++stage_.record.questions_asked;
    auto const value = stage_.answers.value_before(ledger_key(counter), location);
    // No value before that place, or one that isn't an integer, counts as 0.
    auto const* count = value ? value->as<std::int64_t>() : nullptr;
    return { count ? *count : 0 };
}

}
