// Turns the parser's events into blocks of the book model. Notes are still empty afterwards: their definitions may stand
// anywhere in the chapter.
#pragma once

#include "folvane/import/markdown/events.hpp"

#include <optional>
#include <string>
#include <vector>

namespace folvane::import::markdown {

// A finished block, and what the program's own constructs need to know of the paragraph that it was written as.
struct WalkedBlock {
    ir::Block block;
    Source source = {};
    std::optional<ir::Inlines> paragraph = {}; // when it has become something else
    bool is_fence_line = false; // ":::", at the start or the end of a division
    bool has_literal_bar = false; // at the start of a line, where the bar of a verse would stand
    std::vector<std::string> notes = {}; // their labels, once they are filled
    std::vector<std::string> markers = {}; // of a picture, from the braces behind it, as paragraphs below it would have them
};

bool holds_picture_or_note(ir::Inlines const& inlines); // neither has words, but both are there to be seen
std::size_t count_notes(ir::Inlines const& inlines);

class MarkdownWalker {
public:
    void handle_event(Event const& event);
    void push_block(WalkedBlock finished); // into the innermost container that holds blocks

    LineEnds line_ends = LineEnds::Spaces;
    std::vector<WalkedBlock> blocks; // those that no container took
    std::vector<std::string> note_labels; // of the references whose notes are in the blocks, in the order of the text
    std::vector<SourcedNote> note_definitions;

private:
    struct OpenContainer {
        Container const* what = nullptr; // null for a loose paragraph: the text of a tight item or of a table cell
        Place place = {};
        ir::Block block = {}; // a heading, a list, a code block or a table in the making
        ir::Inlines inlines = {};
        ir::Blocks blocks = {};
        std::vector<Source> parts = {}; // of the blocks, or of a list's items
        ir::Row row = {};
        std::vector<std::size_t> line_numbers = {}; // of a paragraph: where its second line begins, its third and so on
        std::vector<std::size_t> literal_lines = {}; // of these, and 0, the lines whose first colon is no markup
        bool has_literal_bar = false; // of a paragraph, at the start of a line
        std::vector<std::string> notes = {}; // of a note definition: the labels in it
        std::vector<Attributes> pictures = {}; // of those directly in a text

        template <typename T> bool is() const { return what && std::holds_alternative<T>(*what); }
        template <typename T> T& making() { return std::get<T>(block.kind); }
        bool holds_inlines() const;
        bool holds_blocks() const { return is<Quote>() || is<Item>() || is<NoteDefinition>() || is<TableCell>(); }
    };

    void start(Start const& started);
    void end(Container const& container);

    void push_inline(ir::Inline run);
    void push_text(Text const& text);
    void push_note(std::string_view label);
    void push_line_end(std::size_t next_line);
    void push_html(std::string_view html);
    void push_paragraphs_of(HtmlBlock const& html);
    void see_text(std::string_view text, bool is_literal);

    void close_span(ir::Inline span);
    void close_loose_paragraph();
    void end_paragraph();
    void end_piece(ir::Inlines piece, Source source, std::vector<std::string> markers, bool is_fence_line, bool has_literal_bar);

    OpenContainer take_innermost();
    Source innermost_source() const; // of the block that is being read

    std::vector<OpenContainer> stack_;
    std::optional<Place> html_block_;
    std::size_t open_pictures_ = 0;
    bool line_has_text_ = false; // of the open paragraph
    bool is_at_line_start_ = false; // also behind a line break of the author's
};

}
