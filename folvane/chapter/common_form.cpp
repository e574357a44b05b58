/*
 * Gives blocks that say the same an equal string, however they were typed or stored. Blocks first
 * become pieces, in which typed breaks and pictures are recognised, unseen ones dropped, and
 * captions and the like taken into the block before. A writer then turns each visible piece into
 * its form, going back to the pieces for blocks within blocks. Notes and break styles stay beside
 * the form, so that the comparisons at the end can treat them apart from it.
 */
#include "folvane/chapter/common_form.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/scene_breaks.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>
#include <iterator>

namespace folvane::chapter {

namespace {

using styled_text::Indent;

// first and end count the blocks handed to pieces_of, end being one past the last. A picture at 4
// that takes its caption from 5 covers 4 to 6.
struct Piece { // a block on its way to the common form
    ir::Block block;
    std::size_t first, end;
};
using Pieces = std::vector<Piece>;

template <typename T> T const* as(ir::Block const& block) { return std::get_if<T>(&block.kind); }

bool is_blank_break(ir::Block const& block) { return as<ir::SceneBreak>(block) && as<ir::SceneBreak>(block)->style == "blank"; }

bool is_object(styled_text::Piece const& piece) { return piece.is_visible() && piece.kind != styled_text::Piece::Kind::Text; }

bool is_link(styled_text::Piece const& piece) { return std::ranges::find(piece.marks, styled_text::Mark::Style::Link, &styled_text::Mark::style) != piece.marks.end(); }

using styled_text::is_visible;

// An empty item counts, but not a list of nothing else.
bool is_visible(ir::Blocks const& blocks);
bool is_visible(ir::Block const& block)
{
    // Kinds without a rule of their own fall to the last one and count even when empty, such as a
    // heading without words. Of these only a blank break is unseen.
    auto is_kind_visible = Match {
        [](ir::Para const& para) { return is_visible(para.c); },
        [](ir::BlockQuote const& quote) { return is_visible(quote.blocks) || (quote.attribution && is_visible(*quote.attribution)); },
        [](ir::Verse const& verse) { return !verse.lines.empty(); },
        [](ir::List const& list) { return std::ranges::any_of(list.items, [](ir::Blocks const& item) { return is_visible(item); }); },
        [](ir::Messages const& messages) {
            return std::ranges::any_of(messages.items, [](ir::Message const& message) { return !trim(message.from).empty() || is_visible(message.c); });
        },
        [&](auto const&) { return !is_blank_break(block); },
    };
    return std::visit(is_kind_visible, block.kind);
}
bool is_visible(ir::Blocks const& blocks)
{
    return std::ranges::any_of(blocks, [](ir::Block const& block) { return is_visible(block); });
}

// What cannot be seen may still be in the text, and part what stands before it from what follows: "-" is an empty list.
bool is_written(ir::Block const& block)
{
    // A quote is searched for such blocks too, so one that holds only an empty list still counts
    // as written.
    if (auto quote = as<ir::BlockQuote>(block))
        return is_visible(block) || std::ranges::any_of(quote->blocks, is_written);
    auto list = as<ir::List>(block);
    return is_visible(block) || as<ir::Messages>(block) || (list && !list->items.empty());
}

std::string one_line(std::string_view text)
{
    std::string line(text);
    std::ranges::replace_if(
        line, [](char byte) { return byte == '\n' || byte == '\r'; }, ' ');
    return line;
}

ir::Block image_of(styled_text::Piece const& picture)
{
    ir::Image image { picture.src, picture.text };
    if (!trim(picture.text).empty())
        image.caption = { { ir::Str { picture.text } } };
    return { std::move(image) };
}

// As the file gives it back. A run without words at its start would hide what leads the line.
ir::Inlines written_line(styled_text::Pieces pieces)
{
    styled_text::settle_white_space(pieces);
    styled_text::trim(pieces);
    styled_text::join_neighbours(pieces);
    for (auto& piece : pieces)
        std::ranges::replace(piece.text, '\n', ' ');
    return styled_text::inlines_of(pieces);
}

// What a paragraph really is: it may be a scene break or a picture that was typed.
ir::Block recognised(ir::Para const& para)
{
    auto plain = ir::plain_text(para.c);
    if (para.c.size() == 1 && std::holds_alternative<ir::Str>(para.c.front().kind) && !import::is_scene_break(plain))
        return { para };
    auto pieces = styled_text::flatten(para.c);
    auto text = trim(plain);
    auto objects = std::ranges::count_if(pieces, is_object);
    if (objects == 0 && import::is_scene_break(text))
        return { ir::SceneBreak { std::string(import::scene_break_style(text)) } };
    auto picture = std::ranges::find(pieces, styled_text::Piece::Kind::Picture, &styled_text::Piece::kind);
    // The image takes over only source and text, so a picture that is a link, stands beside words
    // or has another object by it stays in its paragraph.
    if (objects == 1 && picture != pieces.end() && !is_link(*picture) && text.empty())
        return image_of(*picture);
    return { ir::Para { .c = written_line(std::move(pieces)) } };
}

using TakeParagraph = bool (*)(ir::Block& before, ir::Para const& paragraph);

// take may change the block before and answers whether it took the paragraph in. If so, the piece
// before grows to the end of that paragraph, across any blocks left out between them, and may go
// on to take the next one.
void join_to_block_before(Pieces& pieces, TakeParagraph take)
{
    Pieces kept;
    for (auto& piece : pieces) {
        auto para = as<ir::Para>(piece.block);
        if (para && !kept.empty() && take(kept.back().block, *para))
            kept.back().end = piece.end;
        else
            kept.push_back(std::move(piece));
    }
    pieces = std::move(kept);
}

// An empty line more than usual is seen only between two paragraphs, and there it is one break however many there are.
void drop_unseen_breaks(Pieces& pieces)
{
    Pieces kept;
    for (std::size_t at = 0; at < pieces.size(); ++at) {
        // Looks back at what was kept but ahead in the old list, so of several breaks in a row the
        // last one stays: in text, blank, blank, text the first blank has a blank behind it and
        // goes, the second has text on both sides.
        auto is_seen = [&] { return !kept.empty() && as<ir::Para>(kept.back().block) && at + 1 < pieces.size() && as<ir::Para>(pieces[at + 1].block); };
        if (!is_blank_break(pieces[at].block) || is_seen())
            kept.push_back(std::move(pieces[at]));
    }
    pieces = std::move(kept);
}

Pieces pieces_of(ir::Blocks const& blocks, Level level)
{
    Pieces pieces;
    for (std::size_t at = 0; at < blocks.size(); ++at) {
        auto para = as<ir::Para>(blocks[at]);
        // A blank break does not count as written, so it needs a case of its own. What is left out
        // here leaves a gap in the numbers of the pieces.
        if (is_written(blocks[at]) || (is_blank_break(blocks[at]) && level != Level::Inside))
            pieces.push_back({ para ? recognised(*para) : blocks[at], at, at + 1 });
        else
            continue;
        // With an empty caption a table may still be given one.
        auto table = std::get_if<ir::Table>(&pieces.back().block.kind);
        if (table && table->caption && !is_visible(*table->caption))
            table->caption.reset();
    }
    // What one pass takes in can bring two others together.
    for (auto count = pieces.size() + 1; pieces.size() < count;) {
        count = pieces.size();
        drop_unseen_breaks(pieces);
        if (level == Level::Chapter) {
            join_to_block_before(pieces, import::markdown::take_caption);
            join_to_block_before(pieces, import::markdown::take_marker);
        } else
            join_to_block_before(pieces, import::markdown::take_width);
    }
    return pieces;
}

// Writes the form of one block. Every text goes in with its length, so no two blocks run into one form.
class FormWriter {
public:
    // Blocks within the block write here too, so their notes and break styles end up in the same
    // two lists, in the order they are met.
    CommonBlock common;

    void write(ir::Block const& block, Level level)
    {
        // Only written, aligned and aside blocks pass this on. A blank break therefore counts in
        // one that stands in the chapter itself, but not in one nested deeper.
        auto inner = level == Level::Chapter ? Level::Division : Level::Inside;
        auto write_kind = Match {
            [&](ir::Para const& para) {
                kind("para");
                text(para.c);
            },
            [&](ir::Heading const& heading) { write_heading(heading); },
            [&](ir::SceneBreak const& scene_break) {
                // is_blank_break below compares with this very name. Other breaks share one form,
                // and their style goes beside it because a break without a style equals one with
                // any.
                kind(is_blank_break(block) ? "blank" : "break");
                if (!is_blank_break(block))
                    common.break_styles.push_back(scene_break.style);
            },
            [&](ir::BlockQuote const& quote) { write_quote(quote); },
            [&](ir::Verse const& verse) {
                kind("verse");
                std::ranges::for_each(verse.lines, [&](auto const& line) { write_verse_line(line); });
            },
            [&](ir::List const& list) {
                kind(list.ordered ? "numbers" : "bullets");
                // A list that starts at 3 gives "(numbers)1:3" and so differs from one that starts
                // at 1. Bullets put an empty field there, "(bullets)0:".
                field(list.ordered ? std::to_string(list.start) : "");
                std::ranges::for_each(list.items, [&](auto const& item) { children(item, Level::Inside); });
            },
            [&](ir::Image const& image) {
                kind(image.full_page ? "full page" : "image");
                field(image.width ? std::to_string(*image.width) : "");
                picture(image);
            },
            [&](ir::Plate const& plate) {
                kind("plate");
                picture(plate);
            },
            [&](ir::Code const& code) { write_code(code); },
            [&](ir::Table const& table) { write_table(table); },
            [&](ir::Messages const& messages) {
                kind("messages");
                std::ranges::for_each(messages.items, [&](auto const& message) { write_message(message); });
            },
            [&](ir::Written const& written) {
                kind("written");
                children(written.blocks, inner);
            },
            [&](ir::Aligned const& aligned) {
                kind("aligned");
                field(aligned.how);
                children(aligned.blocks, inner);
            },
            [&](ir::Aside const& aside) {
                kind("aside");
                field(aside.kind);
                text(aside.title);
                // In an aside the editor sends a break as the empty paragraph that it is there.
                children(std::get<ir::Aside>(render::markdown::drop_empty_paragraphs({ block }).front().kind).blocks, inner);
            },
            [&](ir::PageBreak const&) { kind("page"); },
        };
        std::visit(write_kind, block.kind);
    }

private:
    // The length counts bytes: "map" becomes "3:map". Without it the fields "ab" and "c" would
    // give the same form as "a" and "bc".
    void field(std::string_view text) { common.form.append(std::to_string(text.size())).append(1, ':').append(text); }
    void kind(std::string_view name) { common.form.append(1, '(').append(name).append(1, ')'); }
    // The sign keeps an empty name, "1:#", apart from none at all, "0:".
    void name(std::optional<std::string> const& name) { field(name ? "#" + *name : ""); }

    void text(styled_text::Pieces pieces, Indent indent = Indent::Drop)
    {
        for (auto& piece : pieces) {
            // The words of a note get forms of their own, so that they can be compared or passed
            // over. Notes within notes are reached the same way.
            if (piece.note)
                common.notes.push_back({ *piece.note, common_form(piece.note->blocks, Level::Inside) });
            else if (piece.kind == styled_text::Piece::Kind::Picture)
                piece.text = one_line(piece.text);
        }
        field(styled_text::common_form(std::move(pieces), indent));
    }
    void text(ir::Inlines const& inlines) { text(styled_text::flatten(inlines)); }
    // Missing words and words that cannot be seen give the same empty text, so a blank caption
    // equals none.
    void text(std::optional<ir::Inlines> const& inlines) { text(inlines && is_visible(*inlines) ? styled_text::flatten(*inlines) : styled_text::Pieces {}); }

    void children(ir::Blocks const& blocks, Level level)
    {
        // The brackets close off each group: two items with the forms A and B give "[A][B]", one
        // item with both gives "[AB]".
        common.form += '[';
        for (auto const& piece : pieces_of(blocks, level)) {
            if (is_visible(piece.block) || is_blank_break(piece.block))
                write(piece.block, level);
        }
        common.form += ']';
    }

    void write_heading(ir::Heading const& heading)
    {
        kind("heading");
        field(std::to_string(std::clamp<int>(heading.level, 1, 6)));
        auto pieces = styled_text::flatten(heading.c);
        styled_text::breaks_to_spaces(pieces);
        text(std::move(pieces));
        field(heading.id);
        // The dot and the equals sign tell a class from a key and its value: the class "wide"
        // writes "5:.wide", the value "2" writes "2:=2".
        for (auto const& name : heading.classes)
            field("." + name);
        for (auto const& [key, value] : heading.attrs)
            field(key), field("=" + value);
    }

    // An attribution is a last paragraph led by a dash, whether it was read or typed.
    void write_quote(ir::BlockQuote const& quote)
    {
        kind("quote");
        auto blocks = quote.blocks;
        if (quote.attribution && is_visible(*quote.attribution)) {
            auto pieces = styled_text::flatten(*quote.attribution);
            styled_text::settle_white_space(pieces);
            styled_text::trim(pieces);
            pieces.insert(pieces.begin(), { .text = "— " });
            blocks.push_back({ ir::Para { .c = styled_text::inlines_of(pieces) } });
        }
        ir::Blocks known;
        // take_attribution gets the pieces and not the blocks as they came, so an empty paragraph
        // at the end cannot hide the last one with words.
        for (auto& piece : pieces_of(blocks, Level::Inside))
            known.push_back(std::move(piece.block));
        auto [kept, attribution] = import::take_attribution(std::move(known));
        children(kept, Level::Inside);
        text(attribution);
    }

    void write_verse_line(ir::Inlines const& line)
    {
        // A break inside a stored line parts it, so one line with a break equals two lines. The
        // indent counts in verse, while other texts drop it.
        for (auto& pieces : styled_text::lines_of(styled_text::flatten(line)))
            text(std::move(pieces), Indent::Keep);
    }

    template <typename Picture> void picture(Picture const& picture)
    {
        name(picture.label);
        field(picture.src);
        field(one_line(picture.alt));
        text(picture.caption);
    }

    void write_code(ir::Code const& code)
    {
        kind("code");
        // The pair has to go first, or "\r\n" would become two line ends.
        auto lines = replace_all(replace_all(code.text, "\r\n", "\n"), "\r", "\n");
        auto language = words_of(code.lang ? *code.lang : std::string_view());
        field(trim_end(lines));
        field(language.empty() ? std::string_view() : language.front());
    }

    // A name that was typed before the words is one as well.
    void write_message(ir::Message const& message)
    {
        // A message that has a sender is not split, so a colon or the like in its words cannot
        // give it another. One with neither a name nor visible words writes nothing.
        auto const [from, said] = message.from.empty() ? import::markdown::split_message_line(written_line(styled_text::flatten(message.c))) : message;
        if (trim(from).empty() && !is_visible(said))
            return;
        text(ir::Inlines { { ir::Str { from } } });
        text(said);
    }

    void write_table(ir::Table const& table)
    {
        kind("table");
        auto columns = table.header.size();
        for (auto const& row : table.rows)
            columns = std::max(columns, row.size());
        // Trailing "left" goes, so a column without an alignment equals a left one: right, left,
        // left becomes "right", while left, right keeps both. Entries beyond the longest row do
        // not count.
        auto align = table.align.value_or(std::vector<std::string> {});
        align.resize(std::min(align.size(), columns));
        while (!align.empty() && align.back() == "left")
            align.pop_back();
        field(join(align, " "));
        write_row(table.header);
        std::ranges::for_each(table.rows, [&](auto const& row) { write_row(row); });
        text(table.caption);
        name(table.id);
    }

    void write_row(ir::Row const& row)
    {
        kind("row");
        auto is_filled = [](ir::Cell const& cell) { return is_visible(cell); };
        // This is one past the last visible cell, so a short row equals one filled up with empty
        // cells. An empty cell between full ones still writes "[]".
        auto filled_end = std::find_if(row.rbegin(), row.rend(), is_filled).base();
        std::for_each(row.begin(), filled_end, [&](auto const& cell) { children(cell, Level::Inside); });
    }
};

// This does not carry over: a break without a style equals two others that differ from each other.
bool is_same_break(std::optional<std::string> const& left, std::optional<std::string> const& right) { return !left || !right || left == right; }

}

CommonBlocks common_form(ir::Blocks const& blocks, Level level)
{
    CommonBlocks found;
    for (auto const& piece : pieces_of(blocks, level)) {
        // Unseen pieces go only now, after they have kept their neighbours from being joined. The
        // ranges of the results may therefore have gaps between them.
        if (!is_visible(piece.block) && !is_blank_break(piece.block))
            continue;
        FormWriter writer;
        writer.write(piece.block, level);
        writer.common.first = piece.first;
        writer.common.end = piece.end;
        found.push_back(std::move(writer.common));
    }
    return found;
}

ir::Blocks without_line_ends(ir::Blocks blocks)
{
    ir::visit_inlines(blocks, [](ir::Inline& run) {
        if (auto* words = std::get_if<ir::Str>(&run.kind))
            std::ranges::replace(words->v, '\n', ' ');
    });
    return blocks;
}

// The whole form can be compared because a blank break writes its name and nothing more, and no
// other kind uses that name.
bool is_blank_break(CommonBlock const& block) { return block.form == "(blank)"; }

bool says_the_same_but_for_notes(CommonBlock const& left, CommonBlock const& right)
{
    return left.form == right.form && std::ranges::equal(left.break_styles, right.break_styles, is_same_break);
}

// Notes must agree in number and order, and their words are compared by these same rules, down
// through notes within notes.
bool says_the_same(CommonBlock const& left, CommonBlock const& right)
{
    auto is_same_note = [](CommonNote const& left, CommonNote const& right) { return says_the_same(left.words, right.words); };
    return says_the_same_but_for_notes(left, right) && std::ranges::equal(left.notes, right.notes, is_same_note);
}

// first and end are not compared, so the same words at other places still say the same.
bool says_the_same(CommonBlocks const& left, CommonBlocks const& right)
{
    return std::ranges::equal(left, right, [](CommonBlock const& left, CommonBlock const& right) { return says_the_same(left, right); });
}

}
