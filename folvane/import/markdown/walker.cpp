/*
 * Builds the blocks of a chapter from the parser's events on a stack of open containers. A Start
 * pushes one, inlines and finished blocks gather in the innermost, and its End takes it off and
 * hands the result to the container around it or to the chapter's list. Ends have to come in the
 * reverse order of their Starts, because the innermost is taken without asking which it is. A
 * paragraph is cut into lines at its end, where divisions, verse, scene breaks and lone pictures
 * are told apart. HTML blocks are turned into events that take the same path.
 */
#include "folvane/import/markdown/walker.hpp"

#include "base/fill.hpp"
#include "base/match.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/import/markdown/html_syntax.hpp"
#include "folvane/import/markdown/inlines.hpp"
#include "folvane/import/markdown/own_constructs.hpp"
#include "folvane/import/scene_breaks.hpp"
#include "folvane/import/typography.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

namespace folvane::import::markdown {

namespace {

ir::Table table_of(std::vector<Alignment> const& columns)
{
    ir::Table table;
    auto is_left = [](Alignment column) { return column == Alignment::None || column == Alignment::Left; };
    // Where no column is centered or to the right, align stays unset. Otherwise it has one entry
    // per column, and None is written as "left".
    if (std::ranges::all_of(columns, is_left))
        return table;
    auto& align = table.align.emplace();
    for (auto column : columns)
        align.emplace_back(column == Alignment::Center ? "center" : column == Alignment::Right ? "right"
                                                                                               : "left");
    return table;
}

std::optional<std::string> language_of(CodeBlock const& code)
{
    // The first word of the info counts: "cpp numbered" gives "cpp". Without info, or with blanks
    // alone, there is no language.
    auto words = words_of(code.info ? *code.info : std::string_view());
    return words.empty() ? std::nullopt : std::optional(std::string(words.front()));
}

Source source_of(Place const& place, std::vector<Source> parts = {}) { return { place.lines, place.margin, std::move(parts) }; }

bool is_line_end(ir::Inline const& run)
{
    // push_line_end leaves exactly this run for a line end in a paragraph. push_text turns a text
    // of "\n" into a blank, so that it is not mistaken for one.
    auto text = std::get_if<ir::Str>(&run.kind);
    return text && text->v == "\n";
}

bool begins_fence(ir::Inlines const& line) { return trim_start(ir::plain_text(line)).starts_with(":::"); }

ir::InlineImage const* lone_picture(ir::Inlines const& inlines)
{
    // Words are passed over unread, so callers check first that the text is blank. A second
    // picture, a note or a styled run gives null, and a picture inside a link or emphasis is not
    // found.
    ir::InlineImage const* found = nullptr;
    for (auto const& run : inlines) {
        if (auto picture = std::get_if<ir::InlineImage>(&run.kind); picture && !found)
            found = picture;
        else if (!std::holds_alternative<ir::Str>(run.kind) && !std::holds_alternative<ir::Break>(run.kind))
            return nullptr;
    }
    return found;
}

ir::Image image_of(ir::InlineImage const& picture)
{
    ir::Image image { picture.src, picture.alt };
    if (!trim(picture.alt).empty())
        image.caption = { { ir::Str { picture.alt } } };
    return image;
}

bool is_picture(ir::Inline const& run) { return std::holds_alternative<ir::InlineImage>(run.kind); }

// What the program knows of the attributes: a width in percent, a name, and whether it is a plate.
std::vector<std::string> markers_of(Attributes const& picture)
{
    std::vector<std::string> markers;
    auto const width = picture.attrs.find("width");
    // "62.5%" is read as 62.5 and rounded to 63. A width in other units, or above 100 percent,
    // leaves no marker.
    auto const percent = width != picture.attrs.end() && width->second.ends_with('%') ? read_decimal(trim(width->second.substr(0, width->second.size() - 1))) : std::nullopt;
    if (percent && *percent <= 100)
        markers.push_back(filled("{width={}%}", std::lround(*percent)));
    if (!picture.id.empty())
        markers.push_back("{#" + picture.id + "}");
    if (std::ranges::count(picture.classes, "plate") > 0)
        markers.emplace_back("{.plate}");
    return markers;
}

std::vector<ir::Inlines> cut_at_line_ends(ir::Inlines inlines)
{
    // Starts with one line, so there is one more than there are line ends and the result is not
    // empty, which join_lines needs for its front().
    std::vector<ir::Inlines> lines(1);
    for (auto& run : inlines) {
        if (is_line_end(run))
            lines.emplace_back();
        else
            lines.back().push_back(std::move(run));
    }
    return lines;
}

bool is_break(ir::Inline const& run) { return std::holds_alternative<ir::Break>(run.kind); }

// A tag may break a line behind which nothing comes.
void drop_last_breaks(ir::Inlines& inlines)
{
    auto is_nothing = [](ir::Inline const& run) {
        auto text = std::get_if<ir::Str>(&run.kind);
        return is_break(run) || (text && trim(text->v).empty());
    };
    // Points behind the last run that says something. The blanks after it go if a break is among
    // them; without a break they stay.
    auto last = std::find_if_not(inlines.rbegin(), inlines.rend(), is_nothing).base();
    if (std::any_of(last, inlines.end(), is_break))
        inlines.erase(last, inlines.end());
}

bool begins_with_bar(ir::Inlines const& line)
{
    auto words = line.empty() ? nullptr : std::get_if<ir::Str>(&line.front().kind);
    return words && trim_start(words->v).starts_with('|');
}

bool holds_only_pictures(ir::Inlines const& line)
{
    return holds_picture_or_note(line) && trim(ir::plain_text(line)).empty();
}

// In verse, where a bar leads each line, all line ends count.
ir::Inlines join_lines(std::vector<ir::Inlines> lines, LineEnds line_ends)
{
    // This and the next line look at the lines before the first is moved out. One line without a
    // bar is enough to make the piece no verse.
    auto const is_verse = std::ranges::all_of(lines, begins_with_bar);
    auto follows_pictures = holds_only_pictures(lines.front());
    auto joined = std::move(lines.front());
    for (auto line = lines.begin() + 1; line != lines.end(); ++line) {
        auto const has_pictures = holds_only_pictures(*line);
        // A line end stays if a line of pictures stands on either side of it. With a picture, "a"
        // and "b" on three lines, the first end stays "\n" and the second becomes a blank.
        auto const is_kept = line_ends == LineEnds::KeptBesidePictures && (follows_pictures || has_pictures);
        if (is_verse)
            joined.push_back({ ir::Break {} });
        else if (joined.empty() || !is_break(joined.back()))
            joined.push_back({ ir::Str { is_kept ? "\n" : " " } });
        follows_pictures = has_pictures;
        std::ranges::move(*line, std::back_inserter(joined));
    }
    return joined;
}

}

bool holds_picture_or_note(ir::Inlines const& inlines)
{
    // Styled runs fall to the last case, which looks into their own inlines, so a note within
    // emphasis within a link is found.
    auto is_one = Match {
        [](ir::Str const&) { return false; },
        [](ir::Break const&) { return false; },
        [](ir::InlineImage const&) { return true; },
        [](ir::Note const&) { return true; },
        [](auto const& styled) { return holds_picture_or_note(styled.c); },
    };
    return std::ranges::any_of(inlines, [&](auto const& run) { return std::visit(is_one, run.kind); });
}

std::size_t count_notes(ir::Inlines const& inlines)
{
    // A picture counts none, as its alt text is plain and close_span puts the notes from it behind
    // it as runs of their own.
    auto count = Match {
        [](ir::Str const&) -> std::size_t { return 0; },
        [](ir::Break const&) -> std::size_t { return 0; },
        [](ir::InlineImage const&) -> std::size_t { return 0; },
        [](ir::Note const&) -> std::size_t { return 1; },
        [](auto const& styled) { return count_notes(styled.c); },
    };
    return std::accumulate(inlines.begin(), inlines.end(), std::size_t { 0 }, [&](std::size_t sum, auto const& run) { return sum + std::visit(count, run.kind); });
}

bool MarkdownWalker::OpenContainer::holds_inlines() const
{
    // Without `what` it is a loose paragraph: the text of a tight item, or one that push_inline
    // opened because the container around it, such as a table cell, takes no inlines itself.
    return !what || is<Paragraph>() || is<Heading>() || is<Emphasis>() || is<StrongEmphasis>() || is<Strikethrough>() || is<Link>() || is<Picture>();
}

void MarkdownWalker::handle_event(Event const& event)
{
    auto handle = Match {
        [&](Start const& started) { start(started); },
        [&](End const& ended) { end(ended.container); },
        [&](Text const& text) { push_text(text); },
        [&](InlineCode const& code) {
            // Code is literal, so a bar or colon at its start is recorded as no markup.
            see_text(code.text, true);
            push_inline({ ir::Mono { { { ir::Str { std::string(code.text) } } } } });
        },
        [&](Html const& html) {
            if (!html_block_) // all of it is read at its end
                push_html(html.text);
        },
        [&](NoteReference const& note) { push_note(note.label); },
        [&](SoftBreak const& line_end) { push_line_end(line_end.line); },
        [&](HardBreak const&) {
            // A bar may begin a line of verse behind a hard break too. line_has_text_ stays as it
            // is, because the paragraph is not cut here and so no ":::" line can begin.
            is_at_line_start_ = true;
            push_inline({ ir::Break {} });
        },
        [&](ThematicBreak const& rule) { push_block({ { ir::SceneBreak {} }, source_of(rule.place) }); },
    };
    std::visit(handle, event);
}

void MarkdownWalker::start(Start const& started)
{
    // Keeps the address of the container and no copy, so the sender has to keep it alive until its
    // End.
    auto open = [&](ir::Block block = {}) { stack_.push_back({ &started.container, started.place, std::move(block) }); };
    // An HTML block, a table's head and its rows push nothing. The block leaves its place in
    // html_block_, and cells gather in `row` of the table's own entry.
    auto start_container = Match {
        [&](Paragraph const& paragraph) {
            open();
            line_has_text_ = false;
            is_at_line_start_ = true;
            // Makes it a loose paragraph, like those push_inline opens, so that a block that
            // follows in the item can close it. Its place is kept.
            if (paragraph.is_tight)
                stack_.back().what = nullptr;
        },
        [&](Heading const& heading) {
            auto const& [id, classes, attrs] = heading.attributes;
            open({ ir::Heading { heading.level, {}, id, classes, attrs } });
        },
        [&](List const& list) { open({ ir::List { list.start.has_value(), list.start.value_or(1) } }); },
        [&](CodeBlock const& code) { open({ ir::Code { "", language_of(code) } }); },
        [&](HtmlBlock const&) { html_block_ = started.place; },
        [&](Table const& table) { open({ table_of(table.columns) }); },
        [](TableHead const&) {},
        [](TableRow const&) {},
        [&](Picture const&) {
            open();
            // see_text passes over text while this is above 0. It is a count because the words of
            // a picture can hold another picture.
            ++open_pictures_;
        },
        [&](auto const&) { open(); },
    };
    std::visit(start_container, started.container);
}

void MarkdownWalker::end(Container const& container)
{
    auto end_container = Match {
        [&](Paragraph const& paragraph) { paragraph.is_tight ? close_loose_paragraph() : end_paragraph(); },
        [&](Heading const&) {
            auto heading = take_innermost();
            // Inlines were gathered beside the block and go into it here, once they are complete.
            heading.making<ir::Heading>().c = typography::tie_abbreviations(std::move(heading.inlines));
            push_block({ std::move(heading.block), source_of(heading.place) });
        },
        [&](Quote const&) {
            auto quote = take_innermost();
            auto [blocks, attribution] = take_attribution(std::move(quote.blocks));
            push_block({ { ir::BlockQuote { std::move(blocks), std::move(attribution) } }, source_of(quote.place, std::move(quote.parts)) });
        },
        [&](List const&) {
            auto list = take_innermost();
            push_block({ std::move(list.block), source_of(list.place, std::move(list.parts)) });
        },
        [&](Item const&) {
            auto item = take_innermost();
            // With the item off the stack, its list is the innermost. Items and parts grow
            // together, so the part at an index is the source of the item there.
            auto& list = stack_.back();
            list.making<ir::List>().items.push_back(std::move(item.blocks));
            list.parts.push_back(source_of(item.place, std::move(item.parts)));
        },
        [&](CodeBlock const&) {
            auto code = take_innermost();
            push_block({ std::move(code.block), source_of(code.place) });
        },
        [&](HtmlBlock const& html) { push_paragraphs_of(html); },
        [&](NoteDefinition const& definition) {
            auto note = take_innermost();
            // Definitions stand outside the chapter's blocks, with the labels of the notes used
            // inside them.
            note_definitions.push_back({ definition.label, std::move(note.blocks), source_of(note.place, std::move(note.parts)), std::move(note.notes) });
        },
        [&](Table const&) {
            auto table = take_innermost();
            push_block({ std::move(table.block), source_of(table.place) });
        },
        [&](TableHead const&) {
            auto& table = stack_.back();
            // The exchange leaves an empty row for the cells of the next one.
            table.making<ir::Table>().header = std::exchange(table.row, {});
        },
        [&](TableRow const&) {
            auto& table = stack_.back();
            table.making<ir::Table>().rows.push_back(std::exchange(table.row, {}));
        },
        [&](TableCell const&) {
            // The cell's text lies in a loose paragraph on top of the cell, and without this
            // take_innermost would take that paragraph instead. In an empty cell it does nothing.
            close_loose_paragraph();
            auto cell = take_innermost();
            stack_.back().row.push_back(std::move(cell.blocks));
        },
        [&](Emphasis const&) { close_span({ ir::Emph {} }); },
        [&](StrongEmphasis const&) { close_span({ ir::Strong {} }); },
        [&](Strikethrough const&) { close_span({ ir::Strike {} }); },
        [&](Link const& link) { close_span({ ir::Link { link.address, {} } }); },
        [&](Picture const& picture) {
            --open_pictures_;
            close_span({ ir::InlineImage { picture.address, {} } });
            // push_inline has just added an empty entry for this picture, in the container around
            // it. Notes that close_span put behind it add none, so back() is still the right one.
            stack_.back().pictures.back() = picture.attributes;
        },
    };
    std::visit(end_container, container);
}

MarkdownWalker::OpenContainer MarkdownWalker::take_innermost()
{
    auto innermost = std::move(stack_.back());
    stack_.pop_back();
    return innermost;
}

Source MarkdownWalker::innermost_source() const
{
    if (html_block_)
        return source_of(*html_block_);
    // Loose paragraphs that push_inline opened and table cells have no place, so the search goes
    // outward to the nearest container with one.
    auto has_place = [](OpenContainer const& container) { return container.place.lines != Lines {}; };
    auto block = std::ranges::find_if(stack_.rbegin(), stack_.rend(), has_place);
    return block == stack_.rend() ? Source {} : source_of(block->place);
}

void MarkdownWalker::push_block(WalkedBlock finished)
{
    // The text of a tight item or of a cell comes before the block.
    if (!stack_.empty() && !stack_.back().what)
        close_loose_paragraph();
    if (stack_.empty() || !stack_.back().holds_blocks())
        return blocks.push_back(std::move(finished));
    // Inside a container a block keeps just its content and source, so its markers have to be
    // applied now. Blocks in the chapter's list keep theirs, along with the other notes on how
    // they were typed.
    take_markers(finished, take_width);
    append(stack_.back().blocks, stack_.back().parts, std::move(finished.block), std::move(finished.source));
}

void MarkdownWalker::push_inline(ir::Inline run)
{
    if (stack_.empty() || !stack_.back().holds_inlines())
        stack_.emplace_back();
    // Keeps `pictures` in step with the pictures directly among these inlines: the second picture
    // has the second entry. One from an img tag keeps its entry empty.
    if (is_picture(run))
        stack_.back().pictures.emplace_back();
    stack_.back().inlines.push_back(std::move(run));
}

void MarkdownWalker::push_text(Text const& text)
{
    // A code block can come in several texts, which are joined as they are. None of them passes
    // see_text, as code has no lines to mark.
    if (!stack_.empty() && stack_.back().is<CodeBlock>()) {
        stack_.back().making<ir::Code>().text += text.text;
        return;
    }
    see_text(text.text, text.is_literal);
    // "&#10;" ends no line.
    push_inline({ ir::Str { text.text == "\n" ? " " : std::string(text.text) } });
}

// A tag in a line. Most are only for other programs.
void MarkdownWalker::push_html(std::string_view html)
{
    // An img without a src is tested as a page break like other tags, and what is none of these
    // leaves nothing behind.
    auto const name = tag_name(html);
    if (name == "br")
        push_inline({ ir::Break {} });
    else if (auto source = name == "img" ? attribute_of(html, "src") : ""; !source.empty())
        push_inline({ ir::InlineImage { std::move(source), attribute_of(html, "alt") } });
    else if (is_page_break(html))
        push_block({ { ir::PageBreak {} }, innermost_source() });
}

void MarkdownWalker::push_paragraphs_of(HtmlBlock const& html)
{
    static Container const paragraph = Paragraph {};
    // Emptied before the events below go out, because handle_event ignores tags while it is set
    // and would lose those inside these paragraphs.
    auto const place = *std::exchange(html_block_, {});
    for (auto const& [text, first_line, end_line, is_page_break] : paragraphs_of_html(html.text)) {
        Place const own { .lines = { place.lines.first + first_line, place.lines.first + end_line }, .margin = place.margin };
        if (is_page_break) {
            push_block({ { ir::PageBreak {} }, source_of(own) });
            continue;
        }
        handle_event(Start { paragraph, own });
        parse_inlines(trim(text), *html.references, [&](Event const& event) { handle_event(event); });
        handle_event(End { paragraph, own });
    }
}

// A line that begins with ":::" divides the chapter, and one with a bar is verse, unless that first sign is no markup.
void MarkdownWalker::see_text(std::string_view text, bool is_literal)
{
    if (open_pictures_ > 0)
        return;
    text = trim_start(text);
    // Looks outward, since the text may stand in emphasis or a link within the paragraph. Loose
    // paragraphs are not found, and no literal signs are recorded for them.
    auto paragraph = std::ranges::find_if(stack_.rbegin(), stack_.rend(), &OpenContainer::is<Paragraph>);
    auto is_in_paragraph = paragraph != stack_.rend();
    // The two flags differ: this one is set again by a hard break as well, line_has_text_ by a
    // line end alone. Blank text leaves both waiting for the first sign.
    if (is_at_line_start_ && !text.empty()) {
        is_at_line_start_ = false;
        if (is_in_paragraph && is_literal && text.starts_with('|'))
            paragraph->has_literal_bar = true;
    }
    if (line_has_text_)
        return;
    line_has_text_ = !text.empty();
    // Lines go by the number push_line_end was given, and the first by 0. end_paragraph looks them
    // up the same way.
    if (is_in_paragraph && is_literal && text.starts_with(':'))
        paragraph->literal_lines.push_back(paragraph->line_numbers.empty() ? 0 : paragraph->line_numbers.back());
}

void MarkdownWalker::push_line_end(std::size_t next_line)
{
    // Inside a span a line end is just a blank, since a cut there would tear the span apart. A
    // number is stored exactly when "\n" goes into the inlines, so after the cut line n begins at
    // line_numbers[n - 1].
    auto is_in_paragraph = !stack_.empty() && (stack_.back().is<Paragraph>() || !stack_.back().what);
    if (is_in_paragraph) {
        stack_.back().line_numbers.push_back(next_line);
        line_has_text_ = false;
        is_at_line_start_ = true;
    }
    push_inline({ ir::Str { is_in_paragraph ? "\n" : " " } });
}

void MarkdownWalker::push_note(std::string_view label)
{
    // The run carries no label. Runs and labels are matched by their order, so each run needs one
    // label, in the list of the definition it stands in or else in the chapter's.
    push_inline({ ir::Note {} });
    auto definition = std::ranges::find_if(stack_.rbegin(), stack_.rend(), &OpenContainer::is<NoteDefinition>);
    auto& labels = definition == stack_.rend() ? note_labels : definition->notes;
    labels.emplace_back(label);
}

// A picture's words are plain. A note in them follows the picture.
void MarkdownWalker::close_span(ir::Inline span)
{
    auto inlines = typography::tie_abbreviations(take_innermost().inlines);
    // The labels of these notes are already recorded, but the plain alt text drops their runs. As
    // many are pushed again below, so that later labels still meet their own notes.
    auto const notes_behind = std::holds_alternative<ir::InlineImage>(span.kind) ? count_notes(inlines) : 0;
    auto fill = Match {
        [](ir::Str&) {},
        [](ir::Break&) {},
        [](ir::Note&) {},
        [&](ir::InlineImage& picture) { picture.alt = ir::plain_text(inlines); },
        [&](auto& styled) { styled.c = std::move(inlines); },
    };
    std::visit(fill, span.kind);
    push_inline(std::move(span));
    for (std::size_t note = 0; note < notes_behind; ++note)
        push_inline({ ir::Note {} });
}

void MarkdownWalker::close_loose_paragraph()
{
    // Lets callers ask at any time: if the innermost container is not a loose paragraph, nothing
    // happens.
    if (stack_.empty() || stack_.back().what)
        return;
    auto paragraph = take_innermost();
    auto inlines = typography::tie_abbreviations(std::move(paragraph.inlines));
    auto has_words = !trim(ir::plain_text(inlines)).empty();
    // A picture alone becomes a block of its own in a list item, while in a table cell it stays in
    // a paragraph.
    auto picture = has_words || !stack_.back().is<Item>() ? nullptr : lone_picture(inlines);
    if (picture)
        push_block({ .block = { image_of(*picture) }, .source = source_of(paragraph.place), .markers = markers_of(paragraph.pictures.front()) });
    else if (has_words || holds_picture_or_note(inlines))
        push_block({ { ir::Para { .c = std::move(inlines) } }, source_of(paragraph.place) });
}

void MarkdownWalker::end_paragraph()
{
    auto paragraph = take_innermost();
    auto lines = cut_at_line_ends(std::move(paragraph.inlines));
    auto line_number = [&](std::size_t line) {
        auto all = paragraph.place.lines;
        return line == 0 ? all.first : line == lines.size() ? all.end
                                                            : all.first + paragraph.line_numbers[line - 1];
    };
    std::size_t first = 0, first_picture = 0;
    auto end_piece_before = [&](std::size_t line, bool is_fence_line = false) {
        // Nothing lies between two cuts at one line, so a ":::" line at the very start leaves no
        // empty piece before it.
        if (line == first)
            return;
        // The margin belongs to the paragraph's first line, so later pieces have 0.
        Source source { { line_number(first), line_number(line) }, first == 0 ? paragraph.place.margin : 0 };
        auto start = lines.begin() + static_cast<std::ptrdiff_t>(first);
        auto piece = join_lines({ start, lines.begin() + static_cast<std::ptrdiff_t>(line) }, line_ends);
        auto const pictures = static_cast<std::size_t>(std::ranges::count_if(piece, is_picture));
        auto markers = pictures == 1 ? markers_of(paragraph.pictures[first_picture]) : std::vector<std::string> {};
        // Moves past this piece's pictures even if it had several and got no markers, or the next
        // piece would read the attributes of the wrong one.
        first_picture += pictures;
        end_piece(std::move(piece), std::move(source), std::move(markers), is_fence_line, paragraph.has_literal_bar);
        first = line;
    };
    for (std::size_t line = 0; line < lines.size(); ++line) {
        auto is_literal = std::ranges::count(paragraph.literal_lines, line == 0 ? 0 : paragraph.line_numbers[line - 1]) > 0;
        if (is_literal || !begins_fence(lines[line]))
            continue;
        // Ends what came before and then the ":::" line by itself. "a", "::: x" and "b" on three
        // lines become three pieces, the last of them below the loop.
        end_piece_before(line);
        end_piece_before(line + 1, true);
    }
    // Who said it may stand right below the quotation, in a line of its own.
    auto const reads_as_source = [&](std::size_t line) { return reads_as_attribution(trim(ir::plain_text(lines[line]))); };
    auto const is_quoted = !stack_.empty() && stack_.back().is<Quote>();
    // At least two lines have to be left. If the first of them reads as a source too, they stay
    // together.
    if (is_quoted && lines.size() > first + 1 && reads_as_source(lines.size() - 1) && !reads_as_source(first))
        end_piece_before(lines.size() - 1);
    end_piece_before(lines.size());
}

void MarkdownWalker::end_piece(ir::Inlines piece, Source source, std::vector<std::string> markers, bool is_fence_line, bool has_literal_bar)
{
    drop_last_breaks(piece);
    auto inlines = typography::tie_abbreviations(std::move(piece));
    auto typed = ir::plain_text(inlines);
    auto text = trim(typed);
    // A note or picture beside the sign would be lost in a scene break, so such a line stays a
    // paragraph.
    auto is_break = is_scene_break(text) && !holds_picture_or_note(inlines);
    // Points into inlines. The block below is built from it before inlines is moved, as braces
    // evaluate their parts in order.
    auto picture = text.empty() ? lone_picture(inlines) : nullptr;
    if (is_break)
        push_block({ { ir::SceneBreak { std::string(scene_break_style(text)) } }, std::move(source), std::move(inlines) });
    else if (picture)
        push_block({ .block = { image_of(*picture) }, .source = std::move(source), .paragraph = std::move(inlines), .markers = std::move(markers) });
    else if (!text.empty() || holds_picture_or_note(inlines))
        push_block({ { ir::Para { .c = std::move(inlines) } }, std::move(source), {}, is_fence_line, has_literal_bar, {}, std::move(markers) });
}

}
