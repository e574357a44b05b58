/*
 * Turns the text of a chapter, line by line, into a tree of blocks whose words are still raw. It
 * keeps the path of open blocks from the document inwards. A line is first matched against that
 * path from the outside, then it may start new blocks, and what is left of it becomes text. Blocks
 * get their final extent, and lists their tightness, when they close, children before parents.
 * Paragraphs may hold link definitions until then, so the references are complete only when the
 * last block has closed.
 */
#include "folvane/import/markdown/blocks.hpp"

#include "base/match.hpp"
#include "folvane/import/markdown/attributes.hpp"
#include "folvane/import/markdown/html_syntax.hpp"
#include "folvane/import/markdown/line_cursor.hpp"
#include "folvane/import/markdown/table_rows.hpp"

#include <algorithm>
#include <charconv>

namespace folvane::import::markdown {

namespace {

// Deeper marks are text. What walks through blocks may so call itself, and JSON of a chapter stays within its limit.
constexpr std::size_t deepest_container = 20;

// A block that lines may still go on with, and what tells whether they do.
struct OpenBlock {
    // Owned by the tree. Each block lies on the heap by itself, so the pointer holds while the
    // vectors of children grow.
    Block* block;
    char mark = 0; // of a list: its bullet, or what stands behind its numbers. Of a fence: its character
    std::size_t width = 0; // of an item: the columns of its margin. Of a fence: its length
    std::size_t indent = 0; // of a fence
    std::optional<HtmlBlockKind> html = {};

    template <typename T> bool is() const { return block->as<T>(); }
    bool holds_lines_as_they_are() const { return is<CodeBlock>() || is<HtmlBlock>(); }
    bool holds_blocks() const { return !holds_lines_as_they_are() && !is<Paragraph>() && !is<Table>(); }
};

struct ListMarker {
    std::optional<std::int64_t> number = {};
    char mark = 0;
    std::size_t length = 0;
};

std::optional<ListMarker> read_list_marker(std::string_view rest)
{
    constexpr std::size_t most_digits = 9;
    ListMarker marker;
    if (std::string_view("-+*").contains(rest.front()))
        marker = { {}, rest.front(), 1 };
    else {
        std::int64_t number = 0;
        // "12) " gives the number 12, the mark ")" and the length 3. A tenth digit would stand
        // where the mark has to be, so such a number is text.
        auto end = std::from_chars(rest.data(), rest.data() + std::min(rest.size(), most_digits), number).ptr;
        auto digits = static_cast<std::size_t>(end - rest.data());
        if (digits == 0 || rest.front() == '-' || digits == rest.size() || !std::string_view(".)").contains(*end))
            return {};
        marker = { number, *end, digits + 1 };
    }
    return marker.length == rest.size() || is_blank(rest[marker.length]) ? std::optional(marker) : std::nullopt;
}

bool is_thematic_break(std::string_view rest)
{
    auto mark = rest.front();
    if (!std::string_view("*-_").contains(mark) || std::ranges::count(rest, mark) < 3)
        return false;
    return std::ranges::all_of(rest, [&](char byte) { return byte == mark || is_blank(byte); });
}

std::size_t run_length(std::string_view text, char byte) { return std::min(text.find_first_not_of(byte), text.size()); }

bool is_blank_text(std::string_view text) { return text.find_first_not_of(" \t\n") == text.npos; }

void drop_blank_lines_at_end(std::string& text)
{
    auto last = text.find_last_not_of(" \t\n");
    text.resize(last == text.npos ? 0 : std::min(text.find('\n', last) + 1, text.size()));
}

class BlockReader {
public:
    explicit BlockReader(std::string_view text)
        : last_comment_end_(text.rfind("-->"))
    {
        tree_.document = std::make_unique<Block>(Block { Block::Document {} });
        open_.push_back({ tree_.document.get() });
    }

    // Lines have to come in order and without their line break. The second argument is the offset
    // behind that break, which is also where the next line starts.
    void read_line(std::string_view line, std::size_t end)
    {
        lines_.push_back({ std::exchange(line_end_, end) });
        cursor_ = LineCursor(line);
        // Such a line opens or closes a division, so it never belongs to what stands above it in a container.
        is_fence_line_ = line.starts_with(":::");

        // The document is open throughout and needs no test. The others are tried from the outside
        // in, since a container that goes on moves the cursor past its own margin.
        matched_ = 1;
        while (matched_ < open_.size() && goes_on(open_[matched_]))
            ++matched_;
        // Judged behind the marks of the containers: a line with only > is blank within its
        // quotation.
        lines_.back().is_blank = cursor_.is_blank();
        if (std::exchange(closed_fence_, false))
            return;
        line_is_read_ = false;
        // A container leaves the rest of the line, so "> - a" opens a quotation, a list and an
        // item before the a becomes text. Indented code and HTML end the loop with the line
        // unread, and add_text then stores it.
        while (!line_is_read_ && !innermost().holds_lines_as_they_are() && start_block()) { }
        if (!line_is_read_)
            add_text();
    }

    BlockTree finish()
    {
        close_down_to(0);
        return std::move(tree_);
    }

private:
    // ---- Which open blocks a line belongs to ----

    // Short rows get the cells that they lack. In tables of hundreds of columns those would fill the memory.
    bool may_fill_up_row(std::size_t columns)
    {
        constexpr std::size_t most_missing_cells = 10'000;
        // A rough count, summed over the whole chapter. With 500 columns and rows without bars,
        // twenty rows fit and the next one ends the table. The sum never shrinks, so from then on
        // no table gets a further row.
        auto const bars = static_cast<std::size_t>(std::ranges::count(cursor_.visible_rest(), '|'));
        missing_cells_ += columns - std::min(columns, bars);
        return missing_cells_ <= most_missing_cells;
    }

    bool goes_on(OpenBlock& open)
    {
        // A list has no margin of its own. Its items decide, and add closes it when something
        // other than an item follows.
        if (open.is<List>())
            return true;
        if (open.is<Paragraph>())
            return !cursor_.is_blank();
        if (open.is<Table>())
            return !cursor_.is_blank() && !is_fence_line_ && may_fill_up_row(open.block->as<Table>()->columns.size());
        if (open.is<Quote>()) {
            if (cursor_.is_indented() || cursor_.visible() != '>')
                return false;
            skip_quote_mark();
            extend_to_this_line(*open.block); // a line with nothing but its mark belongs to the quotation
            return true;
        }
        if (open.is<Item>())
            return goes_on_in_margin(open.width, !open.block->children.empty());
        if (open.is<NoteDefinition>())
            return goes_on_in_margin(4, true);
        if (open.is<HtmlBlock>())
            return !cursor_.is_blank() || !ends_at_blank_line(*open.html);
        if (open.mark == 0)
            return goes_on_in_margin(4, true);
        if (closes_fence(open)) {
            extend_to_this_line(*open.block);
            // At this point matched_ is still the index of the fence itself, so the fence closes
            // and nothing around it does. The reference to it is no longer valid afterwards.
            close_down_to(matched_);
            closed_fence_ = true;
            return false;
        }
        cursor_.skip_columns(std::min(open.indent, cursor_.indent()));
        return true;
    }

    bool goes_on_in_margin(std::size_t width, bool may_be_blank)
    {
        if (cursor_.indent() >= width && !cursor_.is_blank())
            cursor_.skip_columns(width);
        else if (cursor_.is_blank() && may_be_blank)
            cursor_.skip_columns(std::min(width, cursor_.indent()));
        else
            return false;
        return true;
    }

    bool closes_fence(OpenBlock const& fence) const
    {
        if (cursor_.is_indented() || cursor_.visible() != fence.mark)
            return false;
        auto rest = cursor_.visible_rest();
        auto length = run_length(rest, fence.mark);
        // A longer row closes a shorter fence but not the reverse, so code between rows of four
        // may show a fence of three.
        return length >= fence.width && is_blank_text(rest.substr(length));
    }

    void skip_quote_mark()
    {
        cursor_.skip_indent();
        cursor_.skip_columns(1);
        cursor_.skip_one_blank();
    }

    // ---- What a line starts ----

    // A container that starts leaves the rest of the line to be looked at again.
    bool start_block()
    {
        if (cursor_.is_blank())
            return false;
        if (cursor_.is_indented())
            return start_indented_code();
        auto rest = cursor_.visible_rest();
        switch (rest.front()) {
        case '>':
            return start_quote();
        case '#':
            return start_heading(rest);
        case '`':
        case '~':
            return start_fence();
        case '<':
            return start_html(rest);
        case '[':
            return start_note_definition();
        case '=':
            return underline_heading(rest);
        case '|':
        case ':':
            return start_table(rest);
        case '-':
        case '*':
        case '_':
        case '+':
            // The order decides. A row of hyphens below a paragraph underlines a heading and is a
            // rule elsewhere, and "* * *" is a rule before it could become nested items.
            return underline_heading(rest) || add_thematic_break(rest) || start_item() || start_table(rest);
        default:
            return rest.front() >= '0' && rest.front() <= '9' && start_item();
        }
    }

    bool start_indented_code()
    {
        // Asks the last open block and not innermost(): an indented line goes on with a paragraph
        // even when it lacks the marks of the containers around it.
        if (open_.back().is<Paragraph>())
            return false;
        open(CodeBlock {}).block->place.margin = cursor_.offset();
        return true;
    }

    bool start_quote()
    {
        if (!has_room_for(1))
            return false;
        open(Quote {});
        skip_quote_mark();
        return true;
    }

    bool start_heading(std::string_view rest)
    {
        auto level = run_length(rest, '#');
        if (level > 6 || (level < rest.size() && !is_blank(rest[level])))
            return false;
        auto title = rest.substr(level);
        auto attributes = take_attributes(title);
        trim_closing_row(title);
        // Attributes may stand on either side of the closing row. "Storm ## {#a}" is settled by
        // the first attempt, "Storm {#a} ##" only by this one, once the row is gone.
        if (!attributes)
            attributes = take_attributes(title);
        auto& heading = add(Heading { static_cast<std::uint8_t>(level), std::move(attributes).value_or(Attributes {}) });
        heading.text = title.substr(std::min(title.find_first_not_of(" \t"), title.size()));
        return line_is_read_ = true;
    }

    bool underline_heading(std::string_view rest)
    {
        auto is_row = std::string_view("=-").contains(rest.front()) && is_blank_text(rest.substr(run_length(rest, rest.front())));
        if (!is_row || !innermost().is<Paragraph>())
            return false;
        auto& paragraph = *innermost().block;
        // Definitions in front are no part of the title. When nothing else is left, there is
        // nothing to underline and the row is read as something else.
        take_link_definitions(paragraph);
        if (paragraph.text.empty())
            return false;
        close_down_to(matched_);
        auto title = std::string_view(paragraph.text);
        auto attributes = take_attributes(title);
        // The title points into this very text, so it is copied before the text is replaced.
        paragraph.text = std::string(title);
        // The paragraph becomes the heading in place, and has to before it closes: close drops
        // paragraphs without text, and a title of nothing but attributes leaves none.
        paragraph.kind = Container { Heading { static_cast<std::uint8_t>(rest.front() == '=' ? 1 : 2), std::move(attributes).value_or(Attributes {}) } };
        extend_to_this_line(paragraph);
        close_down_to(matched_ - 1);
        return line_is_read_ = true;
    }

    bool start_fence()
    {
        auto rest = cursor_.visible_rest();
        auto mark = rest.front();
        auto length = run_length(rest, mark);
        auto info = rest.substr(length);
        if (length < 3 || (mark == '`' && info.contains('`')))
            return false;
        auto first = std::min(info.find_first_not_of(" \t"), info.size());
        // When the info is blank, the start is its length, and substr gives an empty string
        // whatever the count.
        auto& fence = open(CodeBlock { unescape(info.substr(first, info.find_last_not_of(" \t") + 1 - first)) });
        fence.mark = mark;
        fence.width = length;
        fence.indent = cursor_.indent();
        return line_is_read_ = true;
    }

    bool start_html(std::string_view rest)
    {
        auto kind = html_block_start(rest);
        if (!kind || (kind == HtmlBlockKind::LoneTag && open_.back().is<Paragraph>()))
            return false;
        // A comment that never closes would take the rest of the chapter along. It is text.
        if (kind == HtmlBlockKind::Comment && (last_comment_end_ == std::string_view::npos || last_comment_end_ < lines_.back().start + cursor_.visible_offset()))
            return false;
        open(HtmlBlock {}).html = kind;
        return true;
    }

    bool start_note_definition()
    {
        auto rest = cursor_.visible_rest();
        std::size_t at = 0;
        auto label = read_note_label(rest, at);
        // The room is tested before the note is defined, so a definition that stands too deep
        // leaves no note behind.
        if (!label || at >= rest.size() || rest[at] != ':' || !has_room_for(1))
            return false;
        tree_.references.define_note(*label);
        open(NoteDefinition { *tree_.references.note(*label) });
        cursor_.skip_indent();
        cursor_.skip_columns(at + 1);
        cursor_.skip_indent();
        return true;
    }

    bool add_thematic_break(std::string_view rest)
    {
        if (!is_thematic_break(rest))
            return false;
        add(Block::Rule {});
        return line_is_read_ = true;
    }

    bool start_item()
    {
        auto rest = cursor_.visible_rest();
        auto marker = read_list_marker(rest);
        if (!marker)
            return false;
        auto is_empty = is_blank_text(rest.substr(marker->length));
        // Only an item with words, and with the number 1 if it has one, may break into a
        // paragraph. A wrapped line that begins with "1986. It rained" stays text.
        if (innermost().is<Paragraph>() && (is_empty || marker->number.value_or(1) != 1))
            return false;
        // Another bullet, or ")" after ".", starts a new list. The numbers play no part: "7." goes
        // on with a list that "1." began.
        auto continues_list = innermost().is<List>() && innermost().mark == marker->mark;
        if (!has_room_for(continues_list ? 1 : 2))
            return false;

        // The mark is set at once, because opening the item may move the elements of open_.
        if (!continues_list)
            open(List { marker->number }).mark = marker->mark;
        auto& item = open(Item {});
        item.block->text = rest.substr(0, marker->length);
        // The columns that later lines need to belong to the item. "  - a" has 2 before the
        // marker, 1 for it and 1 blank behind it, which makes 4. The indent has to be read before
        // the cursor moves.
        item.width = cursor_.indent() + marker->length;
        cursor_.skip_indent();
        cursor_.skip_columns(marker->length);
        // Up to four blanks belong to the margin; with more, what follows is indented code.
        auto blanks = is_empty || cursor_.indent() > 4 ? 1 : cursor_.indent();
        // With six blanks behind a hyphen, one goes to the margin, the width is 2 and five are
        // left, enough for indented code.
        item.width += blanks;
        cursor_.skip_columns(blanks);
        return true;
    }

    // A row of hyphens and bars makes a table of the line before it.
    bool start_table(std::string_view rest)
    {
        if (!innermost().is<Paragraph>())
            return false;
        auto columns = read_delimiter_row(rest);
        if (!columns)
            return false;
        auto& paragraph = *innermost().block;
        // The start of the paragraph's last line. The search begins before the break at its own
        // end; when there is no earlier line, npos + 1 gives 0.
        auto header_start = paragraph.text.size() < 2 ? 0 : paragraph.text.rfind('\n', paragraph.text.size() - 2) + 1;
        auto header = paragraph.text.substr(header_start);
        if (header.starts_with(":::") || cells_of(std::string_view(header).substr(0, header.size() - 1)).size() != columns->size())
            return false;

        auto line = lines_.size() - 2;
        paragraph.text.resize(header_start);
        paragraph.place.end = lines_[line].start;
        paragraph.place.lines.end = line;
        // Opening the table closes the paragraph, which is destroyed if nothing is left of it. So
        // the header is cut out before, and the paragraph must not be used after.
        auto& table = *open(Table { std::move(*columns) }).block;
        table.text = std::move(header);
        start_at_line(table, line);
        return line_is_read_ = true;
    }

    // ---- Lines of text ----

    void add_text()
    {
        // A line may go on with a paragraph without the marks of its containers: "> a" followed by
        // "b" is one paragraph in the quotation. If the line has started a block, everything open
        // is matched and this no longer applies.
        auto is_lazy = matched_ < open_.size() && open_.back().is<Paragraph>() && !cursor_.is_blank() && !is_fence_line_;
        if (!is_lazy)
            close_down_to(matched_);
        if (cursor_.is_blank() && !open_.back().holds_lines_as_they_are())
            return;
        if (open_.back().holds_blocks())
            open(Paragraph {});
        lines_.back().margin = cursor_.visible_offset();

        auto& innermost = open_.back();
        auto& block = *innermost.block;
        // Later lines of indented code lose their four columns in goes_on; the line that opened it
        // still has them here.
        if (!innermost.holds_lines_as_they_are())
            cursor_.skip_indent();
        else if (innermost.is<CodeBlock>() && innermost.mark == 0 && block.text.empty())
            cursor_.skip_columns(4);
        auto start = block.text.size();
        cursor_.append_rest(block.text);
        extend_to_this_line(block);
        // Only the new line is searched for the end, which may be the very line that the block
        // began on.
        if (innermost.html && ends_html_block(*innermost.html, std::string_view(block.text).substr(start)))
            close_down_to(open_.size() - 1);
    }

    // ---- Opening and closing ----

    OpenBlock& innermost() { return open_[matched_ - 1]; } // of those that the line belongs to

    bool has_room_for(std::size_t containers) const
    {
        // Begins at the innermost block that the line belongs to and steps over paragraphs and the
        // like, which would close. The document holds blocks, so one is found.
        auto parent = std::ranges::find_if(open_.rend() - static_cast<std::ptrdiff_t>(matched_), open_.rend(), &OpenBlock::holds_blocks);
        return parent->block->depth + containers <= deepest_container;
    }

    // The reference is good until the next block opens. Only containers add to the depth: an item
    // of a list at the top level lies two deeper than the document, and its paragraph no deeper
    // than the item.
    OpenBlock& open(Container container)
    {
        auto is_container = std::holds_alternative<Quote>(container) || std::holds_alternative<List>(container) || std::holds_alternative<Item>(container) || std::holds_alternative<NoteDefinition>(container);
        auto& block = add(std::move(container));
        auto const depth_around = open_.back().block->depth;
        block.depth = is_container ? depth_around + 1 : depth_around;
        open_.push_back({ &block });
        matched_ = open_.size();
        return open_.back();
    }

    Block& add(Block::Kind kind)
    {
        close_down_to(matched_);
        auto is_item = std::holds_alternative<Container>(kind) && std::holds_alternative<Item>(std::get<Container>(kind));
        // A list takes only items, so anything else ends it. Paragraphs, tables and code hold no
        // blocks and end as well.
        while (!open_.back().holds_blocks() || (open_.back().is<List>() && !is_item))
            close_down_to(open_.size() - 1);
        matched_ = open_.size();
        auto line = lines_.size() - 1;
        Place place { lines_.back().start + cursor_.visible_offset(), line_end_, { line, line + 1 }, cursor_.visible_offset() };
        return *open_.back().block->children.emplace_back(std::make_unique<Block>(Block { std::move(kind), place }));
    }

    void extend_to_this_line(Block& block) const
    {
        block.place.end = line_end_;
        block.place.lines.end = lines_.size();
    }

    // Of a block whose text begins on a line that was read as a part of something else.
    void start_at_line(Block& block, std::size_t line) const
    {
        block.place.lines.first = line;
        block.place.margin = lines_[line].margin;
        block.place.start = lines_[line].start + lines_[line].margin;
    }

    void close_down_to(std::size_t count)
    {
        while (open_.size() > count) {
            auto closed = open_.back();
            // Removed first, so that close finds the parent at the end of the path.
            open_.pop_back();
            close(closed);
        }
        matched_ = std::min(matched_, count);
    }

    void close(OpenBlock const& closed)
    {
        auto& block = *closed.block;
        if (closed.is<Paragraph>()) {
            take_link_definitions(block);
            // It held nothing but link definitions. It is the last child of its parent, since
            // nothing is added beside it while it is open.
            if (block.text.empty())
                open_.back().block->children.pop_back();
            return;
        }
        if (closed.is<CodeBlock>() && closed.mark == 0) {
            drop_blank_lines_at_end(block.text);
            // The lines shrink with the text, so that blank lines behind the code count as a gap
            // in has_empty_lines.
            block.place.lines.end = block.place.lines.first + static_cast<std::size_t>(std::ranges::count(block.text, '\n'));
        } else if (!block.children.empty()) {
            // The children have closed already, so their ends are final. A quotation keeps its own
            // end if that is later, for lines with only its mark.
            auto const& last = block.children.back()->place;
            block.place.end = std::max(closed.is<Quote>() ? block.place.end : 0, last.end);
            block.place.lines.end = std::max(closed.is<Quote>() ? block.place.lines.end : 0, last.lines.end);
        }
        if (closed.is<List>())
            block.is_tight = !has_empty_lines(block);
    }

    // Looks between the items and between the blocks directly within an item; gaps further in
    // don't count. Distance alone proves nothing, since link definitions that were taken out leave
    // lines between two blocks that are not blank.
    bool has_empty_lines(Block const& list) const
    {
        auto are_apart = [&](auto const& left, auto const& right) {
            auto line = left->place.lines.end;
            while (line < right->place.lines.first && !lines_[line].is_blank)
                ++line;
            return line < right->place.lines.first;
        };
        auto has_gap = [&](auto const& blocks) { return std::ranges::adjacent_find(blocks, are_apart) != blocks.end(); };
        return has_gap(list.children) || std::ranges::any_of(list.children, [&](auto const& item) { return has_gap(item->children); });
    }

    void take_link_definitions(Block& paragraph)
    {
        std::size_t at = 0;
        // At the end of the text this index gives the null character, so the loop stops without a
        // test of the length.
        while (paragraph.text[at] == '[' && read_link_definition(paragraph.text, at, tree_.references)) { }
        if (at == 0)
            return;
        auto lines = static_cast<std::size_t>(std::count(paragraph.text.begin(), paragraph.text.begin() + static_cast<std::ptrdiff_t>(at), '\n'));
        paragraph.text.erase(0, at);
        start_at_line(paragraph, std::min(paragraph.place.lines.first + lines, lines_.size() - 1));
    }

    BlockTree tree_;
    std::vector<OpenBlock> open_; // from the document to the innermost block
    struct Line {
        std::size_t start;
        std::size_t margin = 0; // what stands before its text
        bool is_blank = false; // within its containers
    };
    std::vector<Line> lines_; // up to this one
    std::size_t line_end_ = 0;
    std::size_t missing_cells_ = 0;
    std::size_t last_comment_end_;

    // While one line is read:
    LineCursor cursor_ { "" };
    std::size_t matched_ = 1; // how many of the open blocks the line belongs to
    bool is_fence_line_ = false;
    // Set by goes_on, so that read_line doesn't take the closing row for the start of another
    // fence.
    bool closed_fence_ = false;
    bool line_is_read_ = false;
};

}

BlockTree read_block_tree(std::string_view text)
{
    BlockReader reader(text);
    auto has_returns = text.contains('\r');
    for (std::size_t at = 0; at < text.size();) {
        auto end = std::min(has_returns ? text.find_first_of("\r\n", at) : text.find('\n', at), text.size());
        // A return with a newline is one break, and so is either alone. When "a" is followed by
        // both, end is 1 and the next line starts at 3. The limit serves a last line without a
        // break.
        auto next = std::min(end + (text.substr(end, 2) == "\r\n" ? 2 : 1), text.size());
        reader.read_line(text.substr(at, end - at), next);
        at = next;
    }
    return reader.finish();
}

}
