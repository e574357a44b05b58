// Notes: a raised number in the text, and the entry that the foot of its page takes up.
#include "typst/layout/composer.hpp"

#include <string>
#include <utility>

namespace folvane::typst {

void Composer::set(element::Footnote const& footnote)
{
    auto const key = ledger_key(Counter { Counter::Kind::Footnote });
    stage_.record.ledger.step(stage_.next_element().number, key);
    stage_.record.read.insert(key);
    auto const number = stage_.record.ledger.count(key);
    auto const call = stage_.next_element(), entry = stage_.next_element();

    // The entry has the styles of the page, wherever its number stands.
    auto& table = stage_.workshop.styles;
    auto styles = table.apply(std::make_shared<Change const>(Change { TextSettings { .size = Length { 0, 0.85 } } }), stage_.page_styles);
    auto settings = ParagraphSettings { .leading = Length { 0, 0.5 } };
    auto const& page = *stage_.page_styles.paragraph;
    auto const page_size = stage_.page_styles.text->size;
    if (page.spacing.at(page_size) > 1.5 * page.leading.at(page_size)) // its paragraphs are parted by white, and so are those of notes
        settings.spacing = Length { 0, 1 };
    styles = table.apply(std::make_shared<Change const>(Change { std::move(settings) }), styles);
    auto const text = with_location(make_content(element::FootnoteEntry { number, footnote.body }, content_->span), call);
    auto note = std::make_shared<Note>();
    std::vector<NoteCall> inner_notes;
    auto* outer_notes = std::exchange(stage_.notes_in_note, &inner_notes);
    note->children = Composer(stage_, { stage_.text_area.width, endless }).compose(text, styles);
    note->children.insert(note->children.begin(), Child { RiderChild { element_mark(entry) }, stage_.record.last_element });

    stage_.notes_in_note = outer_notes;

    add_rider(element_mark(call));
    add_rider(LinkStart { entry });
    text_.add_text(std::to_string(number), inner_styles(make_content(element::Super {}), styles_, table));
    add_rider(LinkEnd {});
    // A note inside of a note stands behind it, at the foot of the same page.
    inner_notes.insert(inner_notes.begin(), NoteCall { std::move(note) });
    for (auto& called : inner_notes)
        if (outer_notes)
            outer_notes->push_back(std::move(called));
        else
            add_rider(std::move(called));
}

void Composer::set(element::FootnoteEntry const& entry)
{
    auto const number = inner_styles(make_content(element::Super {}), styles_, stage_.workshop.styles);
    text_.add_gap({ .width = text_size() }, styles_);
    add_rider(LinkStart { content_->location });
    text_.add_text(std::to_string(entry.number), number);
    add_rider(LinkEnd {});
    text_.add_gap({ .width = 0.05 * text_size() }, styles_);
    enter(entry.body, styles_);
}

}
