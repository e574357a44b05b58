// Text of the column: lines, and paragraphs with their indents and rules.
#include "typst/layout/asker.hpp"
#include "typst/layout/composer.hpp"
#include "typst/layout/frames.hpp"

#include <algorithm>
#include <utility>

namespace folvane::typst {

namespace {

Side side_of(Horizontal alignment)
{
    switch (alignment) {
    case Horizontal::Start:
        return Side::Start;
    case Horizontal::Left:
        return Side::Left;
    case Horizontal::Center:
        return Side::Center;
    case Horizontal::Right:
        return Side::Right;
    case Horizontal::End:
        return Side::End;
    }
    return Side::Start;
}

}

void Composer::set(element::TextRun const& text)
{
    text_.add_text(text.text, styles_);
}

void Composer::set(element::Space const&)
{
    text_.add_space(styles_);
}

void Composer::set(element::LineBreak const& line_break)
{
    text_.add_break(line_break.justify, styles_);
}

void Composer::set(element::SmartQuote const& quote)
{
    text_.add_text(quote.is_double ? "\"" : "'", styles_);
}

void Composer::set(element::HorizontalSpace const& space)
{
    if (auto const* share = std::get_if<Fraction>(&space.amount))
        text_.add_gap({ .share = share->value }, styles_);
    else
        text_.add_gap({ .width = in_width(std::get<Relative>(space.amount)) }, styles_);
}

void Composer::set(element::ParagraphBreak const&)
{
    begin_block();
}

void Composer::set(element::Par const& par)
{
    if (waiting_ && content_->location == waiting_->location) {
        end_text();
        emit(*std::exchange(waiting_, std::nullopt));
        return;
    }
    begin_block();
    enter_until_end(Ending::Paragraph, par.body, inner_styles(content_, styles_, stage_.workshop.styles));
}

// The letter hangs beside the first line, like the number of a list's item.
void Composer::set(element::Initial const& initial)
{
    begin_block();
    auto letter = frame_of(initial.letter, styles_, region_);
    auto const overhang = at_size(initial.overhang);
    auto const hanging = std::max(0.0, -ink_extent(*letter.frame).first); // the quotation mark before it, by half
    auto const width = letter.frame->size.width - hanging - overhang;
    notch_ = { static_cast<std::size_t>(std::max<std::int64_t>(initial.lines, 1)), width + at_size(initial.gap) };
    add(RiderChild { FrameBeside { std::move(letter.frame), right_to_left() ? region_.width - width : -overhang } });
    for (auto& rider : letter.riders)
        add(RiderChild { std::move(rider.rider) });
    if (initial.body->empty()) { // a lone “I” takes its lines all the same
        auto const leading = at_size(styles_.paragraph->leading);
        auto const height = static_cast<double>(std::exchange(notch_, {}).lines) * (text_size() + leading) - leading;
        add(FrameChild { std::make_shared<Frame const>(Frame { { 0, height } }), 0, paragraph_space(), paragraph_space() });
        return;
    }
    enter_until_end(Ending::Paragraph, initial.body, styles_);
}

void Composer::set(element::Raw const& raw)
{
    auto const inner = inner_styles(content_, styles_, stage_.workshop.styles);
    if (!raw.block) {
        if (!raw.text.empty())
            text_.add_text(raw.text, inner);
        return;
    }
    begin_block();
    auto const code = raw.text.view();
    for (std::size_t begin = 0; begin <= code.size();) {
        auto const end = std::min(code.find('\n', begin), code.size());
        if (begin > 0)
            text_.add_break(false, inner);
        if (end > begin)
            text_.add_text(code.substr(begin, end - begin), inner);
        begin = end + 1;
    }
    if (text_.has_ink()) {
        auto text = gathered_text();
        text.paragraph->right_to_left = false;
        add(std::move(text));
    }
    after_paragraph_ = false;
}

// Only such text is stretched to full lines, and indented: a centred title of two lines is neither.
bool Composer::stands_at_start() const
{
    return share_of_width() == (right_to_left() ? 1 : 0);
}

void Composer::end_text()
{
    if (text_.empty())
        return;
    if (!text_.has_ink()) {
        for (auto& rider : text_.take().riders)
            add(RiderChild { std::move(rider.rider) });
        return;
    }

    auto const styles = text_.styles();
    auto const outer = std::exchange(styles_, styles);
    auto text = gathered_text();
    auto const& settings = *styles.paragraph;
    text.paragraph->notch = std::exchange(notch_, {});
    auto const is_indented = stands_at_start() && text.paragraph->notch.lines == 0;
    auto const indent = is_indented ? at_size(settings.first_line_indent.amount) : 0;
    if (kind_ == Kind::Page || holds_blocks_) {
        if (settings.first_line_indent.all || after_paragraph_)
            text.paragraph->first_line_indent = indent;
    } else {
        lone_text_ = text.paragraph;
        lone_indent_ = settings.first_line_indent.all ? indent : 0;
    }
    if (kind_ == Kind::Page && aligned_ == 0 && !around_paragraph_) {
        add_paragraph(std::move(text));
    } else {
        if (holds_blocks_)
            mark_other_text();
        add(std::move(text));
    }
    after_paragraph_ = true;
    styles_ = outer;
}

TextChild Composer::gathered_text()
{
    auto [pieces, riders] = text_.take();
    auto const& settings = *styles_.paragraph;
    auto const space = paragraph_space();
    return {
        .paragraph = std::make_shared<Paragraph>(Paragraph {
            .pieces = std::move(pieces),
            .justify = settings.justify && !styles_.text->raw && stands_at_start(),
            .alignment = side_of(styles_.block->alignment.horizontal.value_or(Horizontal::Start)),
            .right_to_left = right_to_left(),
            .hanging_indent = at_size(settings.hanging_indent),
            .hyphenation_cost = settings.costs.hyphenation,
            .runt_cost = settings.costs.runt,
        }),
        .width = region_.width,
        .leading = at_size(settings.leading),
        .keep_first_two = settings.costs.orphan > 0,
        .keep_last_two = settings.costs.widow > 0,
        .sticky = settings.sticky,
        .above = space,
        .below = space,
        .riders = std::move(riders),
    };
}

// A counted paragraph. A show rule may say what stands before and after it, but not whether it follows another one.
void Composer::add_paragraph(TextChild text)
{
    static auto const any_paragraph = make_content(element::Par {});
    auto const location = stage_.next_element();
    auto const kind = after_paragraph_ ? MarkKind::NextParagraph : MarkKind::Paragraph;
    auto paragraph = WaitingParagraph { location, std::move(text), kind };

    auto const* rule = rule_for(any_paragraph, styles_);
    if (!rule) {
        emit(std::move(paragraph));
        return;
    }
    std::vector<Content> words;
    for (auto const& piece : paragraph.text.paragraph->pieces)
        if (auto const* text_piece = std::get_if<TextPiece>(&piece))
            words.push_back(make_text(*text_piece->text));
    auto const content = with_location(make_content(element::Par { {}, make_sequence(std::move(words)) }), location);
    Asker asker(stage_, styles_, location);
    auto shown = typst::shown(*rule, content, asker);
    if (!shown) {
        stage_.workshop.mistakes.add(std::move(shown).error());
        return;
    }
    waiting_ = std::move(paragraph);
    around_paragraph_ = true; // words of the rule itself are no paragraphs that it would speak of
    run(*std::move(shown), styles_);
    end_text();
    around_paragraph_ = false;
    waiting_.reset();
}

void Composer::mark_other_text()
{
    static auto const mark = std::make_shared<Mark const>(Mark { MarkKind::OtherText, {} });
    if (stage_.trials == 0)
        add(RiderChild { mark });
}

void Composer::emit(WaitingParagraph&& paragraph)
{
    if (stage_.trials == 0)
        stage_.record.paragraphs.push_back(paragraph.location.number);
    add(RiderChild { std::make_shared<Mark const>(Mark { paragraph.kind, paragraph.location }) });
    add(std::move(paragraph.text));
}

namespace {

void break_notes(Rider const& rider, Workshop& workshop)
{
    if (auto const* call = std::get_if<NoteCall>(&rider))
        break_lines(call->note->children, workshop);
}

}

namespace {

void break_text(TextChild& text, Workshop& workshop)
{
    auto const broken = break_paragraph(*text.paragraph, text.width, workshop.world, workshop.caches);
    text.lines = { broken, &broken->lines };
    text.variants = &broken->variants;
}

// Empty lines keep the room that a large letter still takes.
void add_empty_lines(TextChild& text, std::size_t number)
{
    auto lines = std::make_shared<TextLines>(*text.lines);
    auto const& last = lines->back();
    auto const empty = TextLine { .frame = std::make_shared<Frame const>(Frame { last.frame->size }), .above = last.above, .below = last.below };
    lines->resize(lines->size() + number, empty);
    text.lines = std::move(lines);
    text.variants = nullptr;
}

}

void fill_notches(std::span<Child> children, Workshop& workshop)
{
    TextChild* above = nullptr; // it has ended beside the letter
    auto notch = Notch {}; // what is left there
    auto const close = [&] {
        if (above)
            add_empty_lines(*std::exchange(above, nullptr), notch.lines);
    };
    for (auto& child : children) {
        if (std::holds_alternative<RiderChild>(child.kind))
            continue;
        auto* text = std::get_if<TextChild>(&child.kind);
        if (!text || text->lines->empty() || (above && text->sticky)) { // what leads to something else stands above it
            close();
            continue;
        }
        if (above) {
            auto paragraph = *text->paragraph;
            paragraph.notch = notch;
            text->paragraph = std::make_shared<Paragraph>(std::move(paragraph));
            break_text(*text, workshop);
        }
        notch = text->paragraph->notch;
        // A line more or less would put another line beside the letter than the one that was set for it.
        if (text->lines->size() < notch.lines + (text->variants && text->variants->shorter ? 1 : 0))
            text->variants = nullptr;
        above = text->lines->size() < notch.lines ? text : nullptr;
        notch.lines -= std::min(notch.lines, text->lines->size());
        notch.goes_on = true;
    }
    close();
}

void break_lines(std::span<Child> children, Workshop& workshop)
{
    for (auto& child : children) {
        if (auto* text = std::get_if<TextChild>(&child.kind)) {
            if (!text->lines)
                break_text(*text, workshop);
            for (auto const& rider : text->riders)
                break_notes(rider.rider, workshop);
        } else if (auto const* frame = std::get_if<FrameChild>(&child.kind)) {
            for (auto const& rider : frame->riders)
                break_notes(rider.rider, workshop);
        } else if (auto const* rider = std::get_if<RiderChild>(&child.kind)) {
            break_notes(rider->rider, workshop);
        }
    }
}

}
