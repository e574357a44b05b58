/*
 * Parts large pictures from the words around them, and works out how pictures share a row.
 * set_apart goes through the top-level blocks, those nested in lists, tables and other containers,
 * and those in notes, and rebuilds each list of blocks through part. There Parting splits a
 * paragraph into text and pictures, and part_heading moves pictures out of a heading. A paragraph
 * that rows_of reads as pictures alone is left whole.
 */
#include "folvane/picture_rows.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>
#include <iterator>
#include <numeric>
#include <type_traits>

namespace folvane::picture_rows {

namespace {

// Tells whether there is nothing else. A picture may be a link.
bool gather(ir::Inlines const& inlines, std::vector<Row>& rows)
{
    // rows must hold a row already, since a picture goes into the last one. Runs inside a link
    // share the same rows, so a break in there starts a new row too. An empty styled run counts as
    // something else.
    auto const take = Match {
        [](ir::Str const& text) { return trim(text.v).empty(); },
        [&](ir::Break const&) {
            rows.emplace_back();
            return true;
        },
        [&](ir::InlineImage const& picture) {
            rows.back().push_back(&picture);
            return true;
        },
        [](ir::Note const&) { return false; },
        [&](auto const& styled) { return !styled.c.empty() && gather(styled.c, rows); },
    };
    return std::ranges::all_of(inlines, [&](ir::Inline const& run) { return std::visit(take, run.kind); });
}

bool holds_picture(ir::Inlines const& inlines)
{
    auto const look = [](auto const& run) {
        if constexpr (requires { run.c; })
            return holds_picture(run.c);
        return std::is_same_v<std::remove_cvref_t<decltype(run)>, ir::InlineImage>;
    };
    return std::ranges::any_of(inlines, [&](ir::Inline const& run) { return std::visit(look, run.kind); });
}

using styled_text::Piece;
using styled_text::Pieces;

bool is_picture(Piece const& piece) { return piece.kind == Piece::Kind::Picture; }
bool is_note(Piece const& piece) { return piece.kind == Piece::Kind::Note; }

// A line of Markdown ends so beside one that holds nothing but pictures.
bool ends_line(Piece const& piece) { return piece.kind == Piece::Kind::Break || (piece.is_blank() && piece.text.contains('\n')); }

// “nce upon a time”
bool goes_on_with_word(Pieces const& pieces, std::size_t at)
{
    return at < pieces.size() && pieces[at].kind == Piece::Kind::Text && !pieces[at].text.empty() && is_lower_case(characters_of(pieces[at].text).front());
}

enum class Captions {
    Shown,
    LeftOut // in the cells of a table, where a picture is a line, as wide as its column
};

// The constructor does all the work. Afterwards the caller takes blocks if any_apart is set, and
// otherwise keeps its paragraph. text_ gathers words across lines until a picture that stands
// apart ends them.
class Parting {
public:
    Parting(ir::Para const& paragraph, IsTooLarge const& is_too_large, Captions captions)
        : role_(paragraph.role)
        , is_too_large_(is_too_large)
        , captions_(captions)
    {
        auto pieces = styled_text::flatten(paragraph.c);
        styled_text::settle_white_space(pieces);
        // A picture at the very front with a lower-case letter right behind it is the first letter
        // of that word, so it stays in the text however large it is.
        auto const has_initial = !pieces.empty() && is_picture(pieces.front()) && goes_on_with_word(pieces, 1);
        for (auto begin = pieces.begin(); begin != pieces.end();) {
            auto const end = std::find_if(begin, pieces.end(), ends_line);
            add_line({ begin, end }, has_initial && begin == pieces.begin());
            // When text_ is empty, a picture has just ended the text or no words have come yet,
            // and a break would part nothing.
            if (end != pieces.end() && !text_.empty())
                text_.push_back(*end);
            begin = end == pieces.end() ? end : std::next(end);
        }
        end_text();
    }

    ir::Blocks blocks;
    bool any_apart = false;

private:
    void add_line(Pieces const& line, bool has_initial)
    {
        // Notes are no words here: a picture with only a note behind it is judged as if it had the
        // line to itself.
        auto const among_words = std::ranges::any_of(line, [](Piece const& piece) { return piece.is_visible() && !is_picture(piece) && !is_note(piece); });
        Pieces above, words, below;
        for (auto const& piece : line) {
            auto const is_initial = has_initial && &piece == &line.front();
            // A large picture before the first word goes above the line, a later one below it.
            // Small pictures and notes that stay in the line count as words for this.
            if (is_picture(piece) && !is_initial && is_too_large_(piece.src, among_words))
                (words.empty() ? above : below).push_back(piece);
            else if (!piece.is_blank() || (!words.empty() && !words.back().is_blank()))
                words.push_back(piece);
        }
        // Notes alone would make a paragraph without words below the picture, so its text becomes
        // a caption that carries them.
        auto const has_caption = captions_ == Captions::Shown && above.size() == 1 && above.front().marks.empty() && !above.front().text.empty();
        if (has_caption && !words.empty() && std::ranges::all_of(words, is_note))
            return add_with_notes(above.front(), words);
        // The order matters: the pictures above first close the text of earlier lines, then this
        // line's words gather, and the pictures below close those in turn.
        add_row(std::move(above));
        std::ranges::move(words, std::back_inserter(text_));
        add_row(std::move(below));
    }

    // “![The harbour](harbour.jpg)[^1]”
    void add_with_notes(Piece const& picture, Pieces caption)
    {
        end_text();
        any_apart = true;
        caption.insert(caption.begin(), Piece { .text = picture.text });
        blocks.push_back({ ir::Image { .src = picture.src, .alt = picture.text, .caption = styled_text::inlines_of(caption) } });
    }

    void add_row(Pieces row)
    {
        if (row.empty())
            return;
        end_text();
        any_apart = true;
        // The Image made here takes no marks, so a linked picture stays in a paragraph. So do
        // several side by side, which rows_of then reads as one row.
        if (captions_ == Captions::Shown && row.size() == 1 && row.front().marks.empty())
            blocks.push_back({ ir::Image { row.front().src, row.front().text } });
        else
            blocks.push_back({ ir::Para { .c = styled_text::inlines_of(row) } });
    }

    void end_text()
    {
        styled_text::trim(text_);
        styled_text::join_neighbours(text_);
        // Only text with no block before it keeps the role “first”; behind a picture it becomes
        // “body”. Text that is empty after trimming gives no block.
        if (!text_.empty())
            blocks.push_back({ ir::Para { role_ == "first" && !blocks.empty() ? "body" : role_, styled_text::inlines_of(text_) } });
        text_.clear();
    }

    std::string role_;
    IsTooLarge const& is_too_large_;
    Captions captions_;
    Pieces text_;
};

// Above a heading they would end the text before it.
void part_heading(ir::Heading& heading, IsTooLarge const& is_too_large, ir::Blocks& below)
{
    auto pieces = styled_text::flatten(heading.c);
    auto const is_apart = [&](Piece const& piece) { return is_picture(piece) && is_too_large(piece.src, true); };
    for (auto const& piece : pieces)
        if (is_apart(piece))
            below.push_back({ ir::Image { piece.src, piece.text } });
    if (std::erase_if(pieces, is_apart) > 0)
        heading.c = styled_text::inlines_of(pieces);
}

void part(ir::Blocks& blocks, IsTooLarge const& is_too_large, Captions captions = Captions::Shown)
{
    ir::Blocks parted;
    for (auto& block : blocks) {
        if (auto* heading = std::get_if<ir::Heading>(&block.kind); heading && holds_picture(heading->c)) {
            ir::Blocks below;
            part_heading(*heading, is_too_large, below);
            parted.push_back(std::move(block));
            std::ranges::move(below, std::back_inserter(parted));
            continue;
        }
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        // Parting works on pieces of its own, so when nothing stands apart, the block can still be
        // moved over unchanged.
        if (paragraph && holds_picture(paragraph->c) && rows_of(paragraph->c).empty()) {
            if (Parting parting(*paragraph, is_too_large, captions); parting.any_apart) {
                std::ranges::move(parting.blocks, std::back_inserter(parted));
                continue;
            }
        }
        parted.push_back(std::move(block));
    }
    blocks = std::move(parted);
}

}

void set_apart(ir::Blocks& blocks, IsTooLarge const& is_too_large)
{
    auto const part_in = [&](ir::Blocks& inner) { part(inner, is_too_large); };
    auto const part_in_block = Match {
        [&](ir::List& list) { std::ranges::for_each(list.items, part_in); },
        [&](ir::Table& table) {
            auto const part_in_cell = [&](ir::Blocks& cell) { part(cell, is_too_large, Captions::LeftOut); };
            std::ranges::for_each(table.header, part_in_cell);
            for (auto& row : table.rows)
                std::ranges::for_each(row, part_in_cell);
        },
        [&](auto& other) {
            if constexpr (requires { other.blocks; })
                part_in(other.blocks);
        },
    };
    // The top level goes first because part puts a new list in place of the old one, and the walks
    // below have to see that.
    part_in(blocks);
    ir::visit_blocks(blocks, [&](ir::Block& block) { std::visit(part_in_block, block.kind); });
    // A note is a run of text, not a block, so part_in_block never meets one.
    ir::visit_inlines(blocks, [&](ir::Inline& run) {
        if (auto* note = std::get_if<ir::Note>(&run.kind))
            part_in(note->blocks);
    });
}

// The rows point into paragraph, which has to outlive them and stay unchanged.
std::vector<Row> rows_of(ir::Inlines const& paragraph)
{
    std::vector<Row> rows(1);
    if (!gather(paragraph, rows))
        return {};
    // Two breaks in a row leave an empty row between them. A paragraph of white space has only an
    // empty row, so it gives none.
    std::erase_if(rows, [](Row const& row) { return row.empty(); });
    return rows;
}

std::optional<double> icon_height(std::optional<Size> const& size)
{
    // A side of exactly 48 still counts. 32 by 32 gives 24, 48 by 12 gives 12, and 60 by 10 gives
    // nothing.
    constexpr double largest_icon = 48, highest = 24;
    if (!size || std::max(size->width, size->height) > largest_icon)
        return std::nullopt;
    return std::min(size->height, highest);
}

std::vector<double> shares_of_width(std::span<std::optional<Size> const> sizes)
{
    std::vector<double> shares;
    // At equal height, widths go with width divided by height: 400 by 200 and 100 by 100 give 2
    // and 1, so the shares are 2/3 and 1/3. A side of 0 makes a square too, which avoids dividing
    // by it.
    for (auto const& size : sizes)
        shares.push_back(size && size->width > 0 && size->height > 0 ? size->width / size->height : 1);
    auto const all = std::accumulate(shares.begin(), shares.end(), 0.0);
    for (auto& share : shares)
        share /= all;
    return shares;
}

}
