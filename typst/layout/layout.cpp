/*
 * Turns content into a paged document in repeated rounds. compose cuts the text into sections,
 * each with a record of its numbered elements, ledger entries and questions, and hands page runs
 * to background tasks. number_pages then plans the pages and gives answers_ their places.
 * ask_again holds the sections against the new answers, exchanging invisible results in place and
 * composing a section anew for visible ones. finish moves the pages out, so it comes last and
 * once. answers_ keeps bare pointers to the records, so update_records has to follow when a
 * section is added or replaced.
 */
#include "typst/layout/layout.hpp"

#include "typst/layout/asker.hpp"
#include "typst/layout/frames.hpp"

#include <tbb/parallel_for.h>
#include <tbb/task_arena.h>
#include <tbb/task_group.h>

#include <algorithm>
#include <utility>

namespace folvane::typst {

Layout::Layout(World const& world, Caches& caches, std::uint64_t source)
    : workshop_ { .world = world, .caches = caches, .styles = StyleTable(caches.text_styles), .source = source, .pictures = Pictures(world, caches.pictures) }
    , answers_(source)
{
}

void Layout::compose(Content const& text)
{
    auto const standard = workshop_.styles.standard();
    tbb::task_group flows;
    auto compose_next = [&](Opening opening) {
        // Sections live on the heap, so this reference and the record pointers in answers_ hold
        // while the vector grows.
        auto& section = *sections_.emplace_back(std::make_unique<Section>(Section { std::move(opening) }));
        // Each section numbers its elements from a block of its own: the third starts from 2 *
        // numbers_of_record. recompose can so use the same numbers again without running into its
        // neighbours.
        section.record.last_element = (sections_.size() - 1) * numbers_of_record;
        if (sections_.size() > 1)
            section.record.ledger = Ledger(sections_[sections_.size() - 2]->record.ledger.end());
        update_records();
        return compose_section(section, Composing::New, workshop_, answers_, [&](PageRun& run) {
            flows.run([&run, this] { deal_run(run, workshop_); });
        });
    };
    auto next = compose_next({ .walk = Walk(text, standard, workshop_.styles), .styles = standard });
    while (next)
        next = compose_next(*std::move(next));
    // The tasks refer to runs and to the workshop, and a task_group must be waited for before it
    // is destroyed.
    flows.wait();
}

void Layout::update_records()
{
    std::vector<Record const*> records;
    for (auto const& section : sections_)
        records.push_back(&section->record);
    answers_.set_records(std::move(records));
}

void Layout::number_pages()
{
    planned_ = plan_pages(sections_);
    pages_.clear();
    std::vector<bool> inked;
    for (auto const& planned : planned_) {
        // pages_ and planned_ match index for index, which finish relies on. Page numbers start at
        // 1.
        pages_.push_back(text_page(planned, pages_.size() + 1));
        inked.push_back(planned.dealt && planned.dealt->inked);
    }
    answers_.set_places(Places(pages_, inked));
}

bool Layout::ask_again()
{
    auto anything = false, layout = false;
    // Goes from first to last, so that values carried forward are compared by later sections in
    // the same pass.
    for (std::size_t i = 0; i < sections_.size(); ++i) {
        auto& section = *sections_[i];
        auto const& start = section.record.ledger.start();
        // Compares the start values this section read with those that hold now. A key found on one
        // side only is a change, a key found on neither is not.
        auto again = std::ranges::any_of(section.record.read, [&](std::string const& key) {
            auto const now = start.find(key);
            auto const then = section.relied_on.find(key);
            if (now == start.end() || then == section.relied_on.end())
                return (now == start.end()) != (then == section.relied_on.end());
            return !equal(now->second, then->second);
        });
        for (auto& question : section.record.questions) {
            if (again)
                break;
            auto const change = ask(section, question);
            again = change == Change::Visible;
            if (change == Change::Invisible) {
                anything = true;
                // The section itself stands, but its ledger may now end differently, and the next
                // ones start from that end.
                carry_on_from(i);
            }
        }
        if (again) {
            recompose(i);
            carry_on_from(i);
            anything = layout = true;
        }
    }
    // Only a recomposed section can alter the plan of pages. Invisible changes still return true,
    // since other answers may hang on them.
    if (layout)
        number_pages();
    return anything;
}

// Later sections count on from what this one leaves.
void Layout::carry_on_from(std::size_t index)
{
    // The order matters: each start is taken from a predecessor that has itself been restarted.
    for (auto i = index + 1; i < sections_.size(); ++i)
        sections_[i]->record.ledger.restart(sections_[i - 1]->record.ledger.end());
}

void Layout::recompose(std::size_t index)
{
    // Until it is complete, questions about this section are answered from what it was before.
    auto const old = std::move(sections_[index]);
    auto section = std::make_unique<Section>(Section { old->opening, old->last_break });
    section->record.last_element = index * numbers_of_record;
    section->record.ledger = Ledger(old->record.ledger.start());
    // Gives back the labels of this section's block of numbers before its elements take them
    // again.
    workshop_.labels.give_back(index * numbers_of_record, (index + 1) * numbers_of_record);
    tbb::task_group flows;
    compose_section(*section, Composing::Again, workshop_, answers_, [&](PageRun& run) {
        flows.run([&run, this] { deal_run(run, workshop_); });
    });
    flows.wait();
    // The slot is null up to here, so update_records, which reads through each pointer, can't run
    // sooner. It must run before old is destroyed, as answers_ still points into it.
    sections_[index] = std::move(section);
    update_records();
}

// Runs the code once more. What shows nothing is exchanged where it stands.
Layout::Change Layout::ask(Section& section, Question& question)
{
    // A record for this run alone: it holds the ledger as it stood at the question's place, and
    // what the code adds to it is dropped afterwards.
    auto record = Record { .last_element = question.here.number, .ledger = Ledger(section.record.ledger.values_up_to(question.here.number)) };
    auto const area = section.opening.style->text_area();
    auto stage = Stage { .workshop = workshop_, .answers = answers_, .record = record, .text_area = { area.width, area.height }, .page_styles = question.styles };
    Asker asker(stage, question.styles, question.here);
    auto value = question.code({}, asker);
    // A failure leaves the pages as they are. It is kept with the question, and finish reports it
    // if it still stands.
    if (!value) {
        question.failure = std::move(value).error();
        return Change::None;
    }
    // A question that had failed has no result to exchange, so its first success has the section
    // composed again.
    if (question.failure)
        return Change::Visible;
    auto const shown = display(*value, question.span);
    if (shown->hash == question.shown)
        return Change::None;

    auto const parts = question.is_visible ? std::nullopt : invisible_parts(shown);
    // Exchange works part by part, so a result with three parts where two were noted needs a new
    // composition.
    if (!parts || parts->size() != question.invisible.size())
        return Change::Visible;
    question.shown = shown->hash;
    for (std::size_t i = 0; i < parts->size(); ++i) {
        auto const& part = (*parts)[i];
        auto const [kind, index] = question.invisible[i];
        if (auto const* metadata = part->as<element::Metadata>()) {
            if (kind != Question::Invisible::Kind::Element)
                return Change::Visible;
            auto& met = section.record.elements[index];
            // The new content keeps the old location, so what points there still arrives. The mark
            // is shared with the one meet put into the text.
            met.content = with_location(part, met.content->location);
            auto const* text = metadata->value.as<Text>();
            met.mark->value = text ? text->view() : std::string_view();
        } else if (auto const* update = part->as<element::StateUpdate>()) {
            if (kind != Question::Invisible::Kind::Entry)
                return Change::Visible;
            section.record.ledger.exchange(index, update->value);
        } else {
            return Change::Visible;
        }
    }
    return Change::Invisible;
}

std::expected<Document, std::vector<Diagnostic>> Layout::finish()
{
    tbb::parallel_for(std::size_t { 0 }, pages_.size(), [&](std::size_t i) {
        add_heads(pages_[i], planned_[i], i + 1, workshop_, answers_);
    });
    for (auto const& section : sections_)
        for (auto const& question : section->record.questions)
            if (question.failure)
                workshop_.mistakes.add(*question.failure);
    if (auto mistakes = workshop_.mistakes.take(); !mistakes.empty())
        return std::unexpected(std::move(mistakes));

    // Links to labels that nothing carries: their words stay, the links go.
    if (auto const gone = workshop_.labels.without_element(workshop_.source); !gone.empty())
        for (auto& page : pages_)
            page.frame = without_links(page.frame, gone);

    auto document = Document { std::move(pages_) };
    if (!planned_.empty()) {
        // The first page decides the language: "en" with region "GB" gives "en-GB", without a
        // region just "en".
        auto const& text = *planned_.front().styles.text;
        document.info.language = text.language + (text.region.empty() ? "" : "-" + text.region);
    }
    // Where several sections set a title or an author, the last one wins.
    for (auto const& section : sections_) {
        if (section->document.title)
            document.info.title = *section->document.title;
        if (section->document.author)
            document.info.authors = { *section->document.author };
    }
    return document;
}

}
