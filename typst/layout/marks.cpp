// What is counted, marked and asked: links, metadata, counters, states, and the code that waits for its place.
#include "typst/layout/asker.hpp"
#include "typst/layout/composer.hpp"

#include <utility>

namespace folvane::typst {

void Composer::set(element::Link const& link)
{
    auto target = LinkStart {};
    if (auto const* address = std::get_if<Text>(&link.target))
        target.target = std::string(address->view());
    else if (auto const* label = std::get_if<Label>(&link.target))
        target.target = stage_.workshop.labels.of(std::string(label->name.view()), stage_.workshop.source);
    else
        target.target = std::get<Location>(link.target);
    // The start goes in ahead of the body, and Ending::Link goes along with the body to mark where
    // the link ends.
    add_rider(std::move(target));
    enter_until_end(Ending::Link, link.body, styles_);
}

void Composer::meet(Content const& content)
{
    auto location = stage_.next_element();
    auto const number = location.number;
    // A trial draws a number and leaves a mark, but takes no label and records no element.
    // Otherwise the same content would be recorded once for the trial and again when it is set.
    if (stage_.trials > 0) {
        add_rider(element_mark(location)); // so that the paragraph is the same as the one that is then set
        return;
    }
    auto label = std::string(content->label.name.view());
    // A label may bring a location of its own; without one the element keeps the location just
    // drawn. Numbers with page_bit take no labels.
    if (!label.empty() && !(number & page_bit))
        location = stage_.workshop.labels.take(label, number, stage_.workshop.source).value_or(location);
    // Text and record share this mark, so Layout::ask can change its value later without composing
    // the section again.
    auto mark = std::make_shared<Mark>(Mark { MarkKind::Element, location, std::move(label) });
    if (auto const* metadata = content->as<element::Metadata>())
        if (auto const* text = metadata->value.as<Text>())
            mark->value = text->view();
    add_rider(mark);
    stage_.record.elements.push_back({ number, with_location(content, location), std::move(mark) });
}

void Composer::set(element::Metadata const&)
{
    meet(content_);
}

void Composer::set(element::StateUpdate const& update)
{
    auto const element = stage_.next_element().number;
    auto value = update.value;
    // A function is run on the state's present value, and the ledger gets its result. If it fails,
    // the mistake is noted and the state keeps its value.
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
    // Page numbers travel with the text as riders instead of going to the ledger. An update
    // without a value, or with a negative one, adds nothing here; the cast would turn -1 into a
    // huge number.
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
    // If the count has grown once the code has run, the code asked something that a later round
    // may answer differently. Only then is it kept to be run again, and not during a trial.
    auto const questions_before = stage_.record.questions_asked;
    Asker asker(stage_, styles_, here);
    auto value = context.code({}, asker);
    auto const is_question = stage_.record.questions_asked != questions_before && stage_.trials == 0;
    if (asker.asked_here())
        add_rider(element_mark(here));
    // A failed question is stored with its error and no parts, for Layout::ask to run again. Other
    // failures go straight to the mistakes.
    if (!value) {
        // With the answers of the pages it may yet succeed.
        if (is_question)
            stage_.record.questions.push_back({ context.code, styles_, here, content_->span, 0, true, std::move(value).error(), {} });
        else
            stage_.workshop.mistakes.add(std::move(value).error());
        return;
    }
    // A question is noted even when it shows nothing, as a later answer may give it something to
    // show.
    auto shown = display(*value, content_->span);
    if (is_question)
        note_question(context, here, shown);
    else if (!shown->empty())
        enter_until_end(Ending::Code, std::move(shown), styles_);
}

void Composer::note_question(element::Context const& context, Location here, Content const& shown)
{
    auto question = Question { context.code, styles_, here, content_->span, shown->hash };
    // No parts means that something is visible. Such a result is entered like other content, and a
    // changed hash later has the section composed again.
    auto const parts = invisible_parts(shown);
    if (!parts) {
        question.is_visible = true;
        stage_.record.questions.push_back(std::move(question));
        enter_until_end(Ending::Code, shown, styles_);
        return;
    }
    for (auto const& part : *parts) {
        // The sizes before setting a part are the index of what it adds: with 5 elements recorded,
        // a metadata part becomes element 5. Layout::ask finds it again by that index.
        auto const elements = stage_.record.elements.size();
        auto const entries = stage_.record.ledger.size();
        // The set methods read content_ for the span, label or body of what they set, so it has to
        // be the part while that is being set.
        auto const outer = std::exchange(content_, part);
        part->element.visit([&](auto const& element) { set(element); });
        content_ = outer;
        // A part that adds neither element nor entry isn't noted. The counts then differ in
        // Layout::ask, and a changed result leads to a new composition.
        if (stage_.record.elements.size() > elements)
            question.invisible.push_back({ Question::Invisible::Kind::Element, elements });
        else if (stage_.record.ledger.size() > entries)
            question.invisible.push_back({ Question::Invisible::Kind::Entry, entries });
    }
    stage_.record.questions.push_back(std::move(question));
}

}
