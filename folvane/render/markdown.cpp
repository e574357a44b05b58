/*
 * Turns blocks into Markdown text. BlockWriter picks a method by the kind of block, calls itself
 * for blocks within blocks and leaves the words to write_text. All writers of a chapter share one
 * NoteList: when a note turns up among the words, its own blocks are written at once and its
 * definition waits in the list, so write_footnotes has to run after the blocks. Where plain text
 * could be taken for markup, it gets a guard or another mark, and in some places the importer
 * itself is asked how it reads.
 */
#include "folvane/render/markdown.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/render/markdown/text_writer.hpp"

#include <algorithm>
#include <optional>
#include <utility>

namespace folvane::render::markdown {

namespace {

// Puts `first` before the first line, and `rest` before the others unless they are empty.
std::string indent(std::string_view text, std::string_view first, std::string_view rest)
{
    // The first line is known by `indented` being empty still, so `first` has to hold more than
    // blanks. Before an empty line it loses its blank at the end, and the others get no
    // indentation, so no line consists of blanks alone.
    std::string indented;
    for (auto line : lines_of(text)) {
        if (indented.empty())
            indented.append(line.empty() ? trim_end(first) : first).append(line);
        else
            indented.append(1, '\n').append(line.empty() ? "" : rest).append(line);
    }
    return indented;
}

// ---- Lists ----

// A list goes on with one of its kind right before it, unless its items have another mark.
std::string_view marks_of(ir::List const& list) { return list.ordered ? ".)" : "-+*"; }

// An ordered list that starts at 4 gives its third item, index 2, the lead "6. ". A bullet list
// gives just the mark and a blank.
std::string item_lead(ir::List const& list, std::size_t index, char mark)
{
    auto number = list.ordered ? std::to_string(list.start + static_cast<std::int64_t>(index)) : "";
    return number + mark + ' ';
}

// "- - -" would be a rule, not an empty item in an item in an item.
bool reads_as_rule(std::string_view line)
{
    // Looks at the first character, so the line must not be empty; an item has at least its mark.
    // "- - -" has three hyphens and only blanks besides, while "+ - -" has a single plus and
    // passes as items.
    return std::ranges::count(line, line.front()) >= 3 && line.find_first_not_of(std::string { line.front(), ' ' }) == line.npos;
}

// ---- Blocks ----

class BlockWriter {
public:
    explicit BlockWriter(NoteList& notes)
        : notes_(notes)
    {
    }

    enum class BlankBreaks {
        Written, // between the paragraphs of a chapter or a division
        Dropped, // elsewhere nothing reads them
    };

    // One empty line apart. What writes as nothing is passed over.
    std::string write(ir::Blocks const& blocks, BlankBreaks blank_breaks)
    {
        // A blank break adds one line end to the text so far, and the next block adds its two, so
        // two empty lines stand between them instead of one. Before the first block there is
        // nothing to set apart, and the break is dropped.
        std::string text;
        ir::List const* last_list = nullptr;
        char last_mark = 0;
        for (auto const& block : blocks) {
            auto scene_break = std::get_if<ir::SceneBreak>(&block.kind);
            if (scene_break && scene_break->style == "blank") {
                if (blank_breaks == BlankBreaks::Written && !text.empty())
                    text += '\n';
                // The last list is not forgotten here, nor for a block that writes as nothing. Two
                // lists with only such blocks between them still count as neighbours and get
                // different marks.
                continue;
            }
            auto list = std::get_if<ir::List>(&block.kind);
            auto follows_one = list && last_list && last_list->ordered == list->ordered;
            auto written = write(block, follows_one ? std::string { last_mark } : "");
            if (written.empty())
                continue;
            text += (text.empty() ? "" : "\n\n") + written;
            last_list = list;
            // Read off the text, because write_list may have passed over the first mark. In an
            // ordered list the digits come before it, so the search finds the mark behind the
            // first number.
            last_mark = list ? written[written.find_first_of(marks_of(*list))] : '\0';
        }
        return text;
    }

    // `taken_marks` are those of lists of the same kind right beside a list.
    std::string write(ir::Block const& block, std::string_view taken_marks = {})
    {
        // The flag is taken down while this block is written, so a paragraph in a list in a
        // quotation keeps its soft line ends. Only one directly in the quotation loses them.
        auto const is_quoted = std::exchange(in_quotation_, false); // itself, not what it holds
        auto write_kind = Match {
            [&](ir::Para const& para) {
                auto text = write_text(para.c, notes_, Setting::Lines);
                return is_quoted ? without_soft_line_ends(std::move(text)) : text;
            },
            [&](ir::Heading const& heading) { return write_heading(heading); },
            [](ir::SceneBreak const& scene_break) { return std::string(scene_break.style == "blank" ? "" : "* * *"); },
            [&](ir::BlockQuote const& quote) { return write_quote(quote); },
            [&](ir::Verse const& verse) { return write_verse(verse); },
            [&](ir::List const& list) { return write_list(list, taken_marks); },
            [&](ir::Image const& image) {
                return write_picture(image) + (image.width ? "\n\n{width=" + std::to_string(*image.width) + "%}" : "");
            },
            [&](ir::Plate const& plate) { return write_picture(plate) + "\n\n{.plate}"; },
            [&](ir::Code const& code) { return write_code(code); },
            [&](ir::Table const& table) { return write_table(table); },
            [&](ir::Messages const& messages) { return write_division("messages", write_messages(messages)); },
            [&](ir::Written const& written) { return write_division("written", write(written.blocks, BlankBreaks::Written)); },
            [&](ir::Aligned const& aligned) { return write_division(aligned.how, write(aligned.blocks, BlankBreaks::Written)); },
            [&](ir::Aside const&) {
                auto const cleaned = drop_empty_paragraphs({ block }); // some of them are breaks
                // Only empty paragraphs are dropped from the list of one block, so the aside is
                // still there as its front.
                return write_aside(std::get<ir::Aside>(cleaned.front().kind));
            },
            [](ir::PageBreak const&) { return std::string("<!-- page break -->"); },
        };
        auto written = std::visit(write_kind, block.kind);
        // The next block of the same quotation needs the flag again, also after a quotation within
        // it has cleared it.
        in_quotation_ = is_quoted;
        return written;
    }

private:
    std::string write_heading(ir::Heading const& heading)
    {
        // A level outside 1 to 6 moves to the nearer end: 0 writes one "#", 9 writes six.
        auto lead = std::string(std::clamp<std::size_t>(heading.level, 1, 6), '#') + " ";
        auto line = write_text(heading.c, notes_, Setting::OneLine, lead);
        std::vector<std::string> parts;
        if (!heading.id.empty())
            parts.push_back("#" + heading.id);
        for (auto const& name : heading.classes)
            parts.push_back("." + name);
        for (auto const& [key, value] : heading.attrs)
            parts.push_back(key + write_attribute_value(value));
        // Has to come before the group is added, because it judges how the words of the heading
        // end.
        guard_heading_end(line, lead.size(), !parts.empty());
        // A heading without words is only its lead, which ends with a blank already, so no second
        // one is added.
        return parts.empty() ? line : line + (line.ends_with(' ') ? "{" : " {") + join(parts, " ") + "}";
    }

    static std::string write_attribute_value(std::string_view value)
    {
        // One word as long as the whole value means that there are no blanks, not even at the
        // ends. So 50 is written as =50, and two words get quotes around them. An empty value
        // leaves the key alone.
        auto is_plain = words_of(value).size() == 1 && words_of(value).front().size() == value.size() && value.find_first_of("\"{}") == value.npos;
        return value.empty() ? "" : is_plain ? "=" + std::string(value)
                                             : "=\"" + replace_all(value, "\"", "\\\"") + "\"";
    }

    // A row of "#" at the end closes a heading, and a group in braces gives it attributes.
    static void guard_heading_end(std::string& line, std::size_t start, bool has_attributes)
    {
        // The place where the row of "#" at the end begins. In "# C #" it is 4, behind a blank, so
        // the row gets a backslash. In "# C#" a letter stands before it, and it remains part of
        // the word.
        auto row = line.find_last_not_of('#') + 1;
        if (row < line.size() && (row <= start || line[row - 1] == ' ' || line[row - 1] == '\t'))
            line.insert(std::max(row, start), 1, '\\');
        // Asks the importer instead of repeating its rules: whether this line, read as a heading,
        // has got an id, a class or an attribute that nobody gave it.
        auto has_misread_group = [&] {
            auto const blocks = import::markdown::read(line);
            auto heading = blocks.empty() ? nullptr : std::get_if<ir::Heading>(&blocks.front().kind);
            return heading && !(heading->id.empty() && heading->classes.empty() && heading->attrs.empty());
        };
        // Only a group at the very end matters. With attributes of its own the heading gets their
        // group behind these words.
        if (has_attributes || !line.ends_with('}'))
            return;
        // Goes from the last brace to the left, one backslash at a time, until the importer finds
        // no group any more. The line begins with "#", so a brace is never at 0 and `brace - 1`
        // can't wrap around.
        for (auto brace = line.rfind('{'); brace != line.npos && has_misread_group(); brace = line.rfind('{', brace - 1))
            line.insert(brace, 1, '\\');
    }

    // A last line that begins with a dash would name the source of the quotation.
    static std::string without_soft_line_ends(std::string text)
    {
        // Two blanks or a backslash before the line end make it a break that was meant, and this
        // one stays. Others become a blank, so that a dash behind them no longer begins a line.
        for (auto at = text.find('\n'); at != text.npos; at = text.find('\n', at + 1)) {
            auto const line = std::string_view(text).substr(0, at);
            if (!line.ends_with("  ") && !line.ends_with('\\'))
                text[at] = ' ';
        }
        return text;
    }

    std::string write_quote(ir::BlockQuote const& quote)
    {
        // Each block written below takes the flag for itself and puts it back for the next one.
        in_quotation_ = true;
        auto text = write(quote.blocks, BlankBreaks::Dropped);
        in_quotation_ = false;
        // The source becomes the last paragraph of the quotation, known by its dash. One without
        // visible words is left out, as a dash alone would say nothing.
        if (quote.attribution && styled_text::is_visible(*quote.attribution))
            text += (text.empty() ? "" : "\n\n") + write_text(*quote.attribution, notes_, Setting::Lines, "— ");
        std::string quoted;
        // An empty line gets a bare ">", which keeps the paragraphs around it in one quotation.
        for (auto line : lines_of(text))
            quoted.append(quoted.empty() ? "" : "\n").append(line.empty() ? ">" : "> ").append(line);
        return quoted;
    }

    std::string write_verse(ir::Verse const& verse)
    {
        std::vector<std::string> lines;
        for (auto const& typed : verse.lines) {
            // A typed line may hold breaks itself. Each part becomes a line with its own bar,
            // since a line without one would fall out of the poem.
            for (auto const& line : styled_text::lines_of(styled_text::flatten(typed)))
                lines.push_back(write_text(styled_text::inlines_of(line), notes_, Setting::Verse, "| "));
        }
        return join(lines, "  \n");
    }

    std::string write_list(ir::List const& list, std::string_view taken_marks)
    {
        // The items are written once, before a mark is chosen. Writing them again for each mark
        // would add their notes to the list again, with new numbers.
        std::vector<std::string> texts;
        for (auto const& item : list.items)
            texts.push_back(write(item, BlankBreaks::Dropped));
        // "4. Add the milk." alone is a paragraph, unless it takes up a list. With its words below the number it is an item.
        auto const is_alone = list.ordered && texts.size() == 1 && list.start > 1 && !next_numbers_.contains(list.start);
        // The line end in front makes the first line empty, so indent writes "4." alone and "Add
        // the milk." below it, three blanks in. An item with an empty line in it is left as it is.
        if (is_alone && !texts.front().empty() && !texts.front().contains("\n\n"))
            texts.front().insert(0, 1, '\n');
        // A list of three items from 1 leaves a 4 here. A later list of one item that starts at 4
        // then counts as taking it up and stays on one line.
        if (list.ordered && !texts.empty())
            next_numbers_.insert(list.start + static_cast<std::int64_t>(texts.size()));
        // Takes the first free mark with which no item begins like a rule. For an empty item in an
        // item in an item the hyphen gives "- - -", so the outer list gets a plus: "+ - -". If no
        // mark will do, the last one tried stays.
        std::string written;
        for (auto mark : marks_of(list)) {
            if (taken_marks.contains(mark))
                continue;
            std::vector<std::string> items;
            for (std::size_t index = 0; index < texts.size(); ++index) {
                auto lead = item_lead(list, index, mark);
                // The lines below are indented by the width of the lead, which differs within a
                // list: three blanks under "9. ", four under "10. ".
                items.push_back(texts[index].empty() ? std::string(trim_end(lead)) : indent(texts[index], lead, std::string(lead.size(), ' ')));
            }
            written = join(items, "\n");
            if (std::ranges::none_of(items, [](std::string_view item) { return reads_as_rule(item.substr(0, item.find('\n'))); }))
                break;
        }
        return written;
    }

    template <typename Picture> std::string write_picture(Picture const& picture)
    {
        // Without a caption the alternative text stands in for it. It goes through write_text like
        // other words, so its brackets can't end the description early.
        auto words = picture.caption.value_or(ir::Inlines { { ir::Str { picture.alt } } });
        auto const name = picture.label ? "\n\n{#" + *picture.label + "}" : "";
        return "![" + write_text(words, notes_, Setting::Description) + "](" + write_address(picture.src) + ")" + name;
    }

    static std::string write_code(ir::Code const& code)
    {
        // The pairs go first; otherwise each "\r\n" would become two line ends.
        auto lines = replace_all(replace_all(code.text, "\r\n", "\n"), "\r", "\n");
        auto text = trim_end(lines);
        auto info = code.lang ? lines_of(*code.lang) : std::vector<std::string_view>();
        auto language = info.empty() ? "" : escape_address(info.front());
        // The line that opens a fence of backticks must not have another one behind them, so such
        // a language gets tildes.
        auto mark = language.contains('`') ? '~' : '`';
        std::size_t length = 3;
        for (auto line : lines_of(text)) {
            line = trim_start(line);
            // The fence must be longer than any row of its mark that begins a line of the code, or
            // that line would close it. A line that begins with four backticks makes it five;
            // three is the least.
            length = std::max(length, std::min(line.find_first_not_of(mark), line.size()) + 1);
        }
        std::string fence(length, mark);
        return fence + language + "\n" + std::string(text) + "\n" + fence;
    }

    // ---- Tables ----

    std::string write_table(ir::Table const& table)
    {
        // The widest row decides. With no columns at all only the caption and the id are written.
        auto columns = table.header.size();
        for (auto const& row : table.rows)
            columns = std::max(columns, row.size());
        std::vector<std::string> lines;
        if (columns > 0) {
            // Short rows are filled up, unless thousands of columns would make a text of nothing else.
            constexpr std::size_t most_cells = 1'000'000;
            // 1,000 columns and 2,000 rows would make two million cells, so there each row is
            // written with just the cells it has, and at least one.
            auto filled = columns * table.rows.size() > most_cells ? 1 : columns;
            // Both lines always have all the columns, since the reader takes the number of columns
            // from them.
            lines = { write_row(table.header, columns), write_delimiter_row(table, columns) };
            for (auto const& row : table.rows)
                lines.push_back(write_row(row, std::max(filled, row.size())));
        }
        auto text = join(lines, "\n");
        auto add = [&](std::string const& paragraph) { text += (text.empty() ? "" : "\n\n") + paragraph; };
        if (table.caption && styled_text::is_visible(*table.caption))
            add(write_text(*table.caption, notes_, Setting::Lines, "Table: "));
        if (table.id)
            add("{#" + *table.id + "}");
        return text;
    }

    std::string write_row(ir::Row const& row, std::size_t columns)
    {
        // `columns` must not be smaller than the row, because the cells are written into this
        // vector without making it grow. Cells that the row lacks stay empty.
        std::vector<std::string> cells(columns);
        std::ranges::transform(row, cells.begin(), [&](ir::Cell const& cell) { return write_cell(cell); });
        return "| " + join(cells, " | ") + " |";
    }

    static std::string write_delimiter_row(ir::Table const& table, std::size_t columns)
    {
        std::vector<std::string> cells(columns, "---");
        // The alignments may be missing or fewer than the columns; the columns left over get the
        // plain "---".
        for (std::size_t column = 0; table.align && column < std::min(columns, table.align->size()); ++column) {
            auto const& alignment = (*table.align)[column];
            cells[column] = alignment == "center" ? ":---:" : alignment == "right" ? "---:"
                                                                                   : "---";
        }
        return "| " + join(cells, " | ") + " |";
    }

    // A row is one line of the file. What stands below each other in the cell does so in the book, too.
    std::string write_cell(ir::Cell const& cell) { return replace_all(join(lines_of_cell(cell), "<br>"), "|", "\\|"); }

    std::vector<std::string> lines_of_cell(ir::Blocks const& blocks)
    {
        // Everything that needs lines of its own elsewhere becomes a flat list of lines here. A
        // nested list calls this method again, and its lines are joined before the bullet or
        // number goes in front.
        std::vector<std::string> lines;
        auto const add = [&](std::string line) {
            if (!line.empty())
                lines.push_back(std::move(line));
        };
        for (auto const& block : blocks) {
            if (auto const* para = std::get_if<ir::Para>(&block.kind))
                add(write_text(para->c, notes_, Setting::Cell));
            else if (auto const* list = std::get_if<ir::List>(&block.kind))
                for (std::size_t index = 0; index < list->items.size(); ++index)
                    add((list->ordered ? item_lead(*list, index, '.') : "• ") + join(lines_of_cell(list->items[index]), "<br>"));
            else {
                auto const written = BlockWriter(notes_).write(block); // nobody finds a list there
                for (auto const line : lines_of(written))
                    add(std::string(line));
            }
        }
        return lines;
    }

    // ---- Divisions ----

    // `opening` is the name, and the title behind it.
    static std::string write_division(std::string_view opening, std::string_view text)
    {
        // A blank break at the end leaves a line end behind, which would otherwise add empty lines
        // before the closing colons.
        text = text.substr(0, text.find_last_not_of('\n') + 1);
        return "::: " + std::string(opening) + "\n\n" + std::string(text) + (text.empty() ? "" : "\n\n") + ":::";
    }

    std::string write_messages(ir::Messages const& messages)
    {
        std::vector<std::string> texts;
        for (auto const& message : messages.items) {
            if (auto text = write_text(message_line(message), notes_, Setting::Lines); !text.empty())
                texts.push_back(std::move(text));
        }
        return join(texts, "\n\n");
    }

    std::string write_aside(ir::Aside const& aside)
    {
        // The lead is handed to write_text along with the title, so that the title isn't guarded
        // like words at the start of a line.
        auto lead = "::: " + escape_text(aside.kind) + " ";
        auto opening = aside.title && styled_text::is_visible(*aside.title) ? write_text(*aside.title, notes_, Setting::Title, lead) : lead;
        // write_division puts the colons and the blank in front itself, so these four characters
        // are taken off first.
        return write_division(trim_end(opening.substr(4)), write(aside.blocks, BlankBreaks::Written));
    }

    // Belongs to the caller and has to outlive the writer.
    NoteList& notes_;
    bool in_quotation_ = false; // directly
    std::set<std::int64_t> next_numbers_; // those that the lists so far have come to
};

}

// ---- Notes ----

NoteList::NoteList(std::set<std::string> taken_labels)
    : taken_labels_(std::move(taken_labels))
{
}

void NoteList::give_labels(std::vector<std::string> const& labels) { std::ranges::copy(labels, std::back_inserter(given_labels_)); }

// Numbers that are taken are passed over: with "2" taken, the notes become 1, 3 and 4.
std::string NoteList::next_number()
{
    std::string number;
    do
        number = std::to_string(++last_number_);
    while (taken_labels_.contains(number));
    return number;
}

std::string NoteList::add(ir::Note const& note)
{
    std::optional<std::string> given;
    if (!given_labels_.empty()) {
        // Taken from the queue before the blocks are written, because notes within this one take
        // the next labels from there.
        given = std::move(given_labels_.front());
        given_labels_.pop_front();
    }
    auto text = BlockWriter(*this).write(note.blocks, BlockWriter::BlankBreaks::Dropped);
    // A new number is drawn only now, when the text is done. So a note within the first note
    // becomes 1, and the first note itself 2; their definitions stand in that order, too.
    auto label = given ? *given : next_number();
    written_.push_back({ label, std::move(text) });
    return label;
}

// ---- Chapters ----

std::string blocks_to_markdown(ir::Blocks const& blocks)
{
    NoteList notes;
    // Only this fills the list of notes, so it has to be finished before write_footnotes looks
    // into it.
    auto text = write_blocks(blocks, notes);
    return text + write_footnotes(notes);
}

std::string write_blocks(ir::Blocks const& blocks, NoteList& notes)
{
    auto text = BlockWriter(notes).write(blocks, BlockWriter::BlankBreaks::Written);
    // An empty chapter stays empty, without a line end of its own.
    return text.empty() ? text : text + "\n";
}

std::string write_footnotes(NoteList const& notes)
{
    // The blocks end with a line end, so one more before the first definition makes the empty line
    // that parts them. The definitions themselves follow each other directly.
    std::string text;
    for (auto const& note : notes.written())
        text += (text.empty() ? "\n" : "") + write_definition(note) + "\n";
    return text;
}

std::string write_definition(NoteList::Written const& note)
{
    auto lead = "[^" + note.label + "]: ";
    // Four blanks keep the later paragraphs of a note within it.
    return note.text.empty() ? lead : indent(note.text, lead, "    ");
}

ir::Inlines message_line(ir::Message const& message)
{
    auto line = message.c;
    if (message.from.empty())
        return line;
    // The name may stand as plain words only if words follow it on its line and the importer would
    // find the same name again in front of a colon. Otherwise it is set in bold, with a plain
    // blank behind it.
    auto const pieces = styled_text::flatten(message.c);
    auto const first = std::ranges::find_if_not(pieces, &styled_text::Piece::is_blank);
    auto const begins_with_words = first != pieces.end() && first->kind != styled_text::Piece::Kind::Break;
    auto const is_known_as_name = import::markdown::split_message_line({ { ir::Str { message.from + ": x" } } }).from == message.from;
    if (begins_with_words && is_known_as_name)
        line.insert(line.begin(), { ir::Str { message.from + ": " } });
    else
        line.insert(line.begin(), { { ir::Strong { { { ir::Str { message.from + ":" } } } } }, { ir::Str { " " } } });
    return line;
}

// This writer knows nothing of the blocks around. The caller has to name the marks of neighbouring
// lists, and a single item numbered above 1 gets its words below the number, since no earlier list
// has left its number here.
std::string write_block(ir::Block const& block, NoteList& notes, std::string_view taken_marks) { return BlockWriter(notes).write(block, taken_marks); }

}
