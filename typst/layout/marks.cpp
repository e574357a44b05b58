// What is counted, marked and asked: links, metadata, counters, states, and the code that waits for its place.
#include "typst/layout/composer.hpp"

#include <algorithm>
#include <utility>

namespace folvane::typst {

namespace {

constexpr int deepest_trial = 60;

}

Children try_out(Stage& stage, Content const& content, Styles const& styles, Region region)
{
    if (stage.too_deep(stage.trials, deepest_trial, content->span, "This measures itself over and over: what it measures asks for its own size."))
        return {};
    auto& record = stage.record;
    auto bookmark = record.ledger.bookmark();
    auto const last_element = record.last_element;
    ++stage.trials;
    auto children = Composer(stage, region).compose(content, styles);
    break_lines(children, stage.workshop);
    --stage.trials;
    record.last_element = last_element;
    record.ledger.go_back(std::move(bookmark));
    return children;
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
    auto const* count = value ? value->as<std::int64_t>() : nullptr;
    return { count ? *count : 0 };
}

void Composer::set(element::Link const& link)
{
    auto target = LinkStart {};
    if (auto const* address = std::get_if<Text>(&link.target))
        target.target = std::string(address->view());
    else if (auto const* label = std::get_if<Label>(&link.target))
        target.target = stage_.workshop.labels.of(std::string(label->name.view()), stage_.workshop.source);
    else
        target.target = std::get<Location>(link.target);
    add_rider(std::move(target));
    enter_until_end(Ending::Link, link.body, styles_);
}

void Composer::meet(Content const& content)
{
    auto location = stage_.next_element();
    if (stage_.trials > 0) {
        add_rider(element_mark(location)); // so that the paragraph is the same as the one that is then set
        return;
    }
    auto label = std::string(content->label.name.view());
    if (!label.empty() && !(location.number & page_bit))
        location = stage_.workshop.labels.take(label, location.number, stage_.workshop.source).value_or(location);
    auto mark = std::make_shared<Mark>(Mark { MarkKind::Element, location, std::move(label) });
    if (auto const* metadata = content->as<element::Metadata>())
        if (auto const* text = metadata->value.as<Text>())
            mark->value = text->view();
    add_rider(mark);
    stage_.record.elements.push_back({ with_location(content, location), std::move(mark) });
}

void Composer::set(element::Metadata const&)
{
    meet(content_);
}

void Composer::set(element::StateUpdate const& update)
{
    auto const element = stage_.next_element().number;
    auto value = update.value;
    if (auto const* change = value.as<Function>()) {
        Asker asker(stage_, styles_, { stage_.workshop.source, element });
        auto changed = (*change)({ { { .value = asker.state(update.state) } }, content_->span }, asker);
        if (!changed) {
            stage_.workshop.mistakes.add(std::move(changed).error());
            return;
        }
        value = *std::move(changed);
    }
    stage_.record.ledger.set(element, ledger_key(update.state), std::move(value));
}

void Composer::set(element::CounterUpdate const& update)
{
    auto const element = stage_.next_element().number;
    auto const& counter = update.counter;
    if (counter.kind == Counter::Kind::Page) {
        if (update.value && *update.value >= 0)
            add_rider(PageNumber { static_cast<std::uint64_t>(*update.value) });
    } else if (update.value) {
        stage_.record.ledger.set(element, ledger_key(counter), *update.value);
    } else {
        stage_.record.ledger.step(element, ledger_key(counter));
    }
}

void Composer::set(element::Context const& context)
{
    auto const here = stage_.next_element();
    auto const questions_before = stage_.record.questions_asked;
    Asker asker(stage_, styles_, here);
    auto value = context.code({}, asker);
    auto const is_question = stage_.record.questions_asked != questions_before && stage_.trials == 0;
    if (asker.asked_here())
        add_rider(element_mark(here));
    if (!value) {
        // With the answers of the pages it may yet succeed.
        if (is_question)
            stage_.record.questions.push_back({ context.code, styles_, here, content_->span, 0, true, std::move(value).error(), {} });
        else
            stage_.workshop.mistakes.add(std::move(value).error());
        return;
    }
    auto shown = display(*value, content_->span);
    if (is_question)
        note_question(context, here, shown);
    else if (!shown->empty())
        enter_until_end(Ending::Code, std::move(shown), styles_);
}

void Composer::note_question(element::Context const& context, Location here, Content const& shown)
{
    auto question = Question { context.code, styles_, here, content_->span, shown->hash };
    auto const parts = invisible_parts(shown);
    if (!parts) {
        question.is_visible = true;
        stage_.record.questions.push_back(std::move(question));
        enter_until_end(Ending::Code, shown, styles_);
        return;
    }
    for (auto const& part : *parts) {
        auto const elements = stage_.record.elements.size();
        auto const entries = stage_.record.ledger.size();
        auto const outer = std::exchange(content_, part);
        part->element.visit([&](auto const& element) { set(element); });
        content_ = outer;
        if (stage_.record.elements.size() > elements)
            question.invisible.push_back({ Question::Invisible::Kind::Element, elements });
        else if (stage_.record.ledger.size() > entries)
            question.invisible.push_back({ Question::Invisible::Kind::Entry, entries });
    }
    stage_.record.questions.push_back(std::move(question));
}

}
