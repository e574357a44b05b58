/*
 * Turns the Markdown of a chapter into blocks of the book, each with its source lines and the
 * labels of its notes. The text is mended first, then parsed within the constructor of
 * ChapterWalk, whose events build blocks, note labels and note definitions in a MarkdownWalker.
 * NoteFiller then copies the definitions into the references, matching the two by order alone, so
 * blocks must be visited in the order of the text. Only after that are the program's own
 * constructs looked for. The last functions read small pieces instead: an HTML tag, a link's
 * title, a single line.
 */
#include "folvane/import/markdown.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/markdown/html_syntax.hpp"
#include "folvane/import/markdown/own_constructs.hpp"
#include "folvane/import/markdown/parser.hpp"
#include "folvane/import/markdown/references.hpp"
#include "folvane/import/markdown/walker.hpp"

#include <algorithm>
#include <map>
#include <nlohmann/json.hpp>
#include <set>

namespace folvane::import::markdown {

namespace {

// Hands everything to the walker, and between two paragraphs the scene break that two empty lines or more are.
class ChapterWalk {
public:
    // The whole parse runs in here, so line_ends has to be set before it, and the walker is
    // complete once the constructor returns.
    ChapterWalk(std::string_view text, LineEnds line_ends)
        : text_(text)
    {
        walker_.line_ends = line_ends;
        parse(
            text, [this](Event const& event) { handle_event(event); }, Numbers::AsWritten);
    }

    MarkdownWalker take_walker() { return std::move(walker_); }

private:
    // The break is pushed before the paragraph's Start is passed on, so that it lands between the
    // two. Any Start clears the flag, but the End of a quote does not: a paragraph that closes a
    // quote still counts as the one before.
    void handle_event(Event const& event)
    {
        if (auto start = std::get_if<Start>(&event)) {
            auto paragraph = std::get_if<Paragraph>(&start->container);
            if (paragraph && !paragraph->is_tight && after_paragraph_ && is_blank_break(start->place)) {
                // With first and end the same, the break claims no source line.
                auto line = start->place.lines.first;
                walker_.push_block({ { ir::SceneBreak { "blank" } }, { { line, line } } });
            }
            after_paragraph_ = false;
        } else if (auto end = std::get_if<End>(&event)) {
            auto paragraph = std::get_if<Paragraph>(&end->container);
            if (paragraph && !paragraph->is_tight) {
                after_paragraph_ = true;
                before_ = end->place;
            }
        } else if (std::holds_alternative<ThematicBreak>(event))
            after_paragraph_ = false;
        walker_.handle_event(event);
    }

    bool is_blank_break(Place const& paragraph) const
    {
        auto gap = text_.substr(before_.end, paragraph.start - before_.end);
        return paragraph.lines.first >= before_.lines.end + 2 && gap.find_first_not_of("\r\n") == gap.npos;
    }

    std::string_view text_;
    MarkdownWalker walker_;
    bool after_paragraph_ = false;
    Place before_; // the last paragraph
};

// Each call of a note copies it, so a small file could ask for gigabytes. Further calls stay the text that they are.
constexpr std::size_t most_repeated_bytes = 200'000;

// The length as JSON stands for the size of a copy, and includes the notes already filled in
// within it.
std::size_t bytes_in(ir::Blocks const& blocks) { return json_text(ir::blocks_to_value(blocks)).size(); }

// Puts the words of the notes where they are referred to. The references were counted in the order of the text, and the
// empty notes are met in the same order. Notes may have notes, so the definitions are filled first.
class NoteFiller {
public:
    // Definitions are filled in place through pointers, so the vector must keep its elements where
    // they are while the filler is in use.
    NoteFiller(std::vector<std::string> labels, std::vector<SourcedNote>& definitions)
    {
        for (auto& definition : definitions)
            definitions_.insert_or_assign(definition.label, &definition);
        for (auto& definition : definitions)
            fill_definition(definition);
        labels_ = std::move(labels);
        next_ = 0;
    }

    // Gives the labels of the notes in the block.
    std::vector<std::string> fill_notes(ir::Block& block)
    {
        // This also drops the labels gathered while the constructor filled the definitions.
        filled_.clear();
        fill_block(block);
        return std::exchange(filled_, {});
    }

private:
    // Each definition is filled at most once. It is complete only after its blocks are done, which
    // is how a call from within itself is noticed. In a chain of nine notes entered at the first,
    // the ninth is met at depth 8 and stays unfilled.
    void fill_definition(SourcedNote& definition)
    {
        constexpr std::size_t deepest = 8;
        if (!begun_.insert(&definition).second || depth_ >= deepest)
            return;
        // A definition counts its own references from 0. The caller's labels and position are put
        // back afterwards, or its next reference would get the wrong note.
        auto const labels = std::exchange(labels_, definition.notes);
        auto const next = std::exchange(next_, 0);
        ++depth_;
        fill_blocks(definition.blocks);
        --depth_;
        labels_ = labels;
        next_ = next;
        complete_.insert(&definition);
    }

    // The parts must be visited as they stand in the text, such as a table's header before its
    // rows, since next_ only moves forward.
    void fill_block(ir::Block& block)
    {
        auto fill = Match {
            [&](ir::Para& para) { fill_inlines(para.c); },
            [&](ir::Heading& heading) { fill_inlines(heading.c); },
            [&](ir::BlockQuote& quote) {
                fill_blocks(quote.blocks);
                if (quote.attribution)
                    fill_inlines(*quote.attribution);
            },
            [&](ir::List& list) { std::ranges::for_each(list.items, [&](auto& item) { fill_blocks(item); }); },
            [&](ir::Table& table) {
                fill_row(table.header);
                std::ranges::for_each(table.rows, [&](auto& row) { fill_row(row); });
            },
            // These hold no text that runs on, or are found only later.
            [](ir::SceneBreak&) {},
            [](ir::Verse&) {},
            [](ir::Image&) {},
            [](ir::Plate&) {},
            [](ir::Code&) {},
            [](ir::Messages&) {},
            [](ir::Written&) {},
            [](ir::Aligned&) {},
            [](ir::Aside&) {},
            [](ir::PageBreak&) {},
        };
        std::visit(fill, block.kind);
    }

    void fill_blocks(ir::Blocks& blocks)
    {
        for (auto& block : blocks)
            fill_block(block);
    }

    void fill_row(ir::Row& row)
    {
        for (auto& cell : row)
            fill_blocks(cell);
    }

    void fill_inlines(ir::Inlines& inlines)
    {
        auto fill = Match {
            [](ir::Str&) {},
            [](ir::Break&) {},
            [](ir::InlineImage&) {},
            [](ir::Note&) {},
            [&](auto& styled) { fill_inlines(styled.c); },
        };
        for (auto& run : inlines) {
            // A note just put in is not walked again: its own references were filled with its
            // definition, and would use up labels meant for later ones.
            if (std::holds_alternative<ir::Note>(run.kind) && next_ < labels_.size())
                run = note_called(labels_[next_++]);
            else
                std::visit(fill, run.kind);
        }
    }

    // Every label needs a definition, as at() throws otherwise.
    ir::Inline note_called(std::string label)
    {
        auto& definition = *definitions_.at(label);
        fill_definition(definition);
        if (!complete_.contains(&definition)) // it is a note to itself
            return { ir::Str { "[^" + label + "]" } };
        auto const& blocks = definition.blocks;
        // The first call is free, and the limit is shared by all notes. With a note of 150'000
        // bytes, the second call brings repeated_ to 150'000 and the third to 300'000; the fourth
        // stays text.
        if (!called_.insert(label).second) {
            if (repeated_ > most_repeated_bytes)
                return { ir::Str { "[^" + label + "]" } };
            repeated_ += bytes_in(blocks);
        }
        filled_.push_back(label);
        return { ir::Note { blocks } };
    }

    std::vector<std::string> labels_;
    std::size_t next_ = 0;
    std::vector<std::string> filled_; // of the block at hand
    std::set<std::string> called_;
    std::size_t repeated_ = 0;
    std::map<std::string, SourcedNote*> definitions_; // of two with one label the later one counts
    std::set<SourcedNote const*> begun_, complete_;
    std::size_t depth_ = 0;
};

}

SourcedChapter read_with_sources(std::string_view text, LineEnds line_ends)
{
    // The length is given because "\0" alone would make an empty view.
    constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF", nul { "\0", 1 };
    if (text.starts_with(byte_order_mark))
        text.remove_prefix(byte_order_mark.size());
    // Declared out here because text may view it until the parse is over.
    std::string mended;
    if (text.contains('\0') || !is_utf8(text)) {
        mended = replace_all(valid_utf8(text), nul, "\uFFFD");
        text = mended;
    }
    if (auto const metadata = length_of_metadata(text)) { // its lines still count
        // Blanking byte for byte keeps offsets as well as line numbers.
        mended = std::string(text);
        std::replace_if(
            mended.begin(), mended.begin() + static_cast<std::ptrdiff_t>(metadata), [](char byte) { return byte != '\n' && byte != '\r'; }, ' ');
        text = mended;
    }
    auto walker = ChapterWalk(text, line_ends).take_walker();
    NoteFiller filler(std::move(walker.note_labels), walker.note_definitions);
    for (auto& block : walker.blocks)
        block.notes = filler.fill_notes(block.block);
    // This has to follow the filling, because fill_block passes over kinds that are found here.
    return { find_own_constructs(std::move(walker.blocks)), std::move(walker.note_definitions) };
}

ir::Blocks read(std::string_view text, LineEnds line_ends)
{
    auto chapter = read_with_sources(text, line_ends);
    ir::Blocks blocks;
    blocks.reserve(chapter.blocks.size());
    for (auto& block : chapter.blocks)
        blocks.push_back(std::move(block.block));
    return blocks;
}

// Gives 0 unless HTML starts at the first byte, so "a<b>" gives 0, and so does "<br>".
std::size_t length_of_html(std::string_view text)
{
    auto const length = text.starts_with('<') ? HtmlScan(text).end_of(0).value_or(0) : 0;
    auto const name = length > 0 ? tag_name(text.substr(0, length)) : "";
    return name == "br" || name == "img" || is_page_break(text.substr(0, length)) ? 0 : length;
}

// The first character, the opening bracket, is skipped unread. From (a.png "Map") comes the title
// with its quotes and the blank before it; without a blank after the address there is no title.
std::string_view title_in_target(std::string_view text)
{
    std::size_t at = 1;
    skip_blanks(text, at);
    if (!read_address(text, at))
        return {};
    auto const start = at;
    skip_blanks(text, at);
    return at > start && read_title(text, at) ? text.substr(start, at - start) : std::string_view();
}

// The line is wrapped in a heading so that the walker has a block to collect the inlines in, which
// are then taken out of it. No NoteFiller runs here, so notes stay as the walker leaves them.
ir::Inlines read_inlines(std::string_view text)
{
    static Container const line = Heading {};
    References references;
    references.know_every_note();
    MarkdownWalker walker;
    walker.handle_event(Start { line });
    parse_inlines(text, references, [&](Event const& event) { walker.handle_event(event); });
    walker.handle_event(End { line });
    return std::move(std::get<ir::Heading>(walker.blocks.back().block.kind).c);
}

}
