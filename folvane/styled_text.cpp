/*
 * Turns the inline tree of the book model into a flat list of pieces and back, and boils such a
 * list down to one string by which two texts can be compared. flatten comes first;
 * settle_white_space must then run before trim, which looks only one piece to either side.
 * common_form runs the whole chain on its own copy, from sorting the marks to writing the string.
 * Pieces own their text, but a note is a pointer into the tree, which must outlive the list.
 */
#include "folvane/styled_text.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/typography.hpp"

#include <algorithm>
#include <iterator>
#include <utility>

namespace folvane::styled_text {

namespace {

constexpr std::string_view no_break_space = "\u00A0";

// Order doesn't count, so bold in italics matches italics in bold; links match only when their
// addresses do.
bool have_same_marks(Piece const& left, Piece const& right) { return std::ranges::is_permutation(left.marks, right.marks); }

// In code each line end byte becomes a space here, as settle_white_space leaves code alone. Other
// text keeps its line ends for tidy_line_ends.
std::string plain_characters(std::string_view text, bool is_code)
{
    auto plain = text.contains('\0') ? replace_all(text, std::string_view("\0", 1), "\uFFFD") : std::string(text);
    if (is_code)
        std::ranges::replace_if(
            plain, [](char byte) { return byte == '\n' || byte == '\r'; }, ' ');
    return plain;
}

class Flattener {
public:
    void add(ir::Inlines const& inlines)
    {
        // An address in angle brackets may stand in a link. Then the inner one counts, as in the editor.
        auto styled = [&](Mark::Style style, ir::Inlines const& c, std::string const& href = {}) {
            // The whole list is saved, since the next line may take an outer link out of its
            // middle. Putting the copy back restores that link for the runs that follow.
            auto const outer = marks_;
            std::erase_if(marks_, [&](Mark const& mark) { return mark.style == style && style == Mark::Style::Link; });
            // A style nested in itself adds no second mark. An inner link is always pushed, as the
            // outer one has just been erased.
            if (std::ranges::find(marks_, style, &Mark::style) == marks_.end())
                marks_.push_back({ style, href });
            add(c);
            marks_ = outer;
        };
        auto add_run = Match {
            [&](ir::Str const& text) {
                if (!text.v.empty())
                    add({ .text = plain_characters(text.v, is_code()) });
            },
            [&](ir::Break const&) { add({ Piece::Kind::Break }); },
            [&](ir::InlineImage const& picture) { add({ Piece::Kind::Picture, picture.alt, picture.src }); },
            [&](ir::Note const& note) { add({ .kind = Piece::Kind::Note, .note = &note }); },
            [&](ir::Emph const& run) { styled(Mark::Style::Emph, run.c); },
            [&](ir::Strong const& run) { styled(Mark::Style::Strong, run.c); },
            [&](ir::SmallCaps const& run) { styled(Mark::Style::SmallCaps, run.c); },
            [&](ir::Underline const& run) { styled(Mark::Style::Underline, run.c); },
            [&](ir::Strike const& run) { styled(Mark::Style::Strike, run.c); },
            [&](ir::Sup const& run) { styled(Mark::Style::Sup, run.c); },
            [&](ir::Sub const& run) { styled(Mark::Style::Sub, run.c); },
            [&](ir::Mono const& run) { styled(Mark::Style::Mono, run.c); },
            [&](ir::Link const& link) {
                // styled adds only what the children add, so a link without words leaves no piece
                // there. One into the book must not get lost and becomes a piece of its own.
                if (link.c.empty() && link.href.starts_with('#'))
                    add({ .kind = Piece::Kind::Reference, .src = link.href });
                else
                    styled(Mark::Style::Link, link.c, link.href);
            },
        };
        for (auto const& run : inlines)
            std::visit(add_run, run.kind);
    }

    Pieces pieces;

private:
    bool is_code() const { return std::ranges::find(marks_, Mark::Style::Mono, &Mark::style) != marks_.end(); }
    void add(Piece piece)
    {
        piece.marks = marks_;
        pieces.push_back(std::move(piece));
    }

    // Outermost first and no style twice; each styled run puts back what it found.
    std::vector<Mark> marks_;
};

// Blanks around a line end go. One line end stays one; several are a space.
std::string tidy_line_ends(std::string_view text)
{
    // A no-break space isn't among these and stays with the words. "a \n b" gives "a\nb", "a\n\nb"
    // gives "a b", and "a  b" keeps both blanks.
    constexpr std::string_view blanks = " \t\r\n";
    std::string tidy;
    for (std::size_t at = 0; at < text.size();) {
        auto blank = std::min(text.find_first_of(blanks, at), text.size());
        auto end = std::min(text.find_first_not_of(blanks, blank), text.size());
        tidy += text.substr(at, blank - at);
        // Folded first, or the two bytes of one line end would count as two and give a space.
        auto gap = replace_all(text.substr(blank, end - blank), "\r\n", "\n");
        auto line_ends = std::ranges::count_if(gap, [](char byte) { return byte == '\n' || byte == '\r'; });
        tidy += line_ends == 0 ? gap : line_ends == 1 ? "\n"
                                                      : " ";
        at = end;
    }
    return tidy;
}

// Parts the white space at both ends of a text from its words.
void cut_off_blanks(Piece piece, Pieces& cut)
{
    auto text = std::string_view(piece.text);
    auto words = folvane::trim(text);
    // A text of blanks alone stays whole, to be merged with its neighbours later. Blanks in code
    // are content and aren't cut off.
    if (piece.kind != Piece::Kind::Text || piece.is_code() || words.empty() || words.size() == text.size())
        return cut.push_back(std::move(piece));
    auto start = static_cast<std::size_t>(words.data() - text.data());
    for (auto part : { text.substr(0, start), words, text.substr(start + words.size()) }) {
        if (!part.empty())
            cut.push_back({ .text = std::string(part), .marks = piece.marks });
    }
}

void keep_common_marks(std::vector<Mark>& marks, std::vector<Mark> const& others)
{
    std::erase_if(marks, [&](Mark const& mark) { return std::ranges::find(others, mark) == others.end(); });
}

// Whether a no-break space stands where one would tie an abbreviation. A word begins behind white space, and where a piece begins.
bool follows_abbreviation(std::string_view text, std::size_t at, std::vector<std::size_t> const& piece_starts)
{
    // Counted in bytes, from the nearest start backwards: for a space at 10, words beginning at 9
    // down to 4 are tried.
    constexpr std::size_t longest = 6;
    for (auto start = at; start-- > 0 && at - start <= longest;) {
        auto before = start;
        auto begins_word = start == 0 || std::ranges::binary_search(piece_starts, start) || is_white_space(previous_character(text, before));
        if (begins_word && import::typography::is_abbreviation(text.substr(start, at - start)))
            return true;
    }
    return false;
}

// An abbreviation and its space may stand in different pieces, so the search runs over the text of
// all pieces in a row. Code takes part in that text but is not changed.
void untie_abbreviations(Pieces& pieces)
{
    if (std::ranges::none_of(pieces, [](Piece const& piece) { return piece.text.contains(no_break_space); }))
        return;
    std::string whole;
    std::vector<std::size_t> starts;
    for (auto const& piece : pieces) {
        starts.push_back(whole.size());
        whole += piece.kind == Piece::Kind::Text ? piece.text : "\n";
    }
    for (std::size_t index = 0; index < pieces.size(); ++index) {
        auto& piece = pieces[index];
        if (piece.is_code() || piece.kind != Piece::Kind::Text)
            continue;
        // Bytes taken out of this piece so far, since whole keeps its old length. In "a", no-break
        // space, "b", no-break space, the spaces start at 1 and 4. Once the first has shrunk from
        // two bytes to one, the second is found at 3, and 3 + 1 gives 4 again.
        std::size_t untied = 0;
        for (auto at = piece.text.find(no_break_space); at != std::string::npos; at = piece.text.find(no_break_space, at + 1)) {
            if (follows_abbreviation(whole, starts[index] + at + untied, starts)) {
                piece.text.erase(at, no_break_space.size() - 1);
                piece.text[at] = ' ';
                ++untied;
            }
        }
    }
}

// The length in front keeps fields apart whatever they contain: "ab" becomes "2:ab", so a colon or
// digit in a text can't pass for the start of another field.
void append_field(std::string& form, std::string_view field) { form.append(std::to_string(field.size())).append(1, ':').append(field); }

}

bool Piece::is_code() const { return std::ranges::find(marks, Mark::Style::Mono, &Mark::style) != marks.end(); }

bool Piece::is_blank() const { return kind == Kind::Text && !is_code() && folvane::trim(text).empty(); }

// Code that holds only white space is neither blank nor visible: settle_white_space and trim keep
// it, but alone it doesn't fill a table head.
bool Piece::is_visible() const { return kind == Kind::Text ? !folvane::trim(text).empty() : kind != Kind::Break; }

bool is_visible(ir::Inlines const& inlines) { return std::ranges::any_of(flatten(inlines), &Piece::is_visible); }

bool has_head(ir::Table const& table)
{
    auto const is_blank = [](ir::Block const& block) {
        auto const* paragraph = std::get_if<ir::Para>(&block.kind);
        return paragraph && !is_visible(paragraph->c);
    };
    // A header without cells, or with empty cells, counts as no head, since all_of is true of
    // nothing. A block other than a paragraph counts as content.
    return !std::ranges::all_of(table.header, [&](ir::Cell const& cell) { return std::ranges::all_of(cell, is_blank); });
}

Pieces flatten(ir::Inlines const& inlines)
{
    Flattener flattener;
    flattener.add(inlines);
    return std::move(flattener.pieces);
}

ir::Inlines inlines_of(Pieces const& pieces)
{
    auto leaf = [](Piece const& piece) -> ir::Inline {
        switch (piece.kind) {
        case Piece::Kind::Break:
            return { ir::Break {} };
        case Piece::Kind::Picture:
            return { ir::InlineImage { piece.src, piece.text } };
        case Piece::Kind::Note:
            // Copies the note, so the pointer must be set and its tree still alive.
            return { *piece.note };
        case Piece::Kind::Reference:
            return { ir::Link { piece.src, {} } };
        default:
            return { ir::Str { piece.text } };
        }
    };
    auto styled = [](Mark const& mark, ir::Inlines c) -> ir::Inline {
        switch (mark.style) {
        case Mark::Style::Emph:
            return { ir::Emph { std::move(c) } };
        case Mark::Style::Strong:
            return { ir::Strong { std::move(c) } };
        case Mark::Style::Strike:
            return { ir::Strike { std::move(c) } };
        case Mark::Style::Link:
            return { ir::Link { mark.href, std::move(c) } };
        case Mark::Style::Mono:
            return { ir::Mono { std::move(c) } };
        case Mark::Style::SmallCaps:
            return { ir::SmallCaps { std::move(c) } };
        case Mark::Style::Underline:
            return { ir::Underline { std::move(c) } };
        case Mark::Style::Sup:
            return { ir::Sup { std::move(c) } };
        default:
            return { ir::Sub { std::move(c) } };
        }
    };
    ir::Inlines inlines;
    for (auto const& piece : pieces) {
        auto run = leaf(piece);
        if (piece.kind != Piece::Kind::Break) {
            // Wraps from the innermost mark outwards: with Emph and Link, the link goes round the
            // leaf and Emph round the link. A break stays bare and loses its marks.
            for (auto mark = piece.marks.rbegin(); mark != piece.marks.rend(); ++mark)
                run = styled(*mark, { std::move(run) });
        }
        inlines.push_back(std::move(run));
    }
    return inlines;
}

void settle_white_space(Pieces& pieces)
{
    Pieces cut;
    cut.reserve(pieces.size());
    for (auto& piece : pieces)
        cut_off_blanks(std::move(piece), cut);

    pieces.clear();
    for (auto next = cut.begin(); next != cut.end();) {
        auto end = std::find_if(next, cut.end(), [](Piece const& piece) { return !piece.is_blank(); });
        if (next == end) {
            if (next->kind == Piece::Kind::Text && !next->is_code() && next->text.find_first_of("\r\n") != std::string::npos)
                next->text = tidy_line_ends(next->text);
            pieces.push_back(std::move(*next++));
            continue;
        }
        // A run of blank pieces becomes one, so no two stand side by side afterwards; trim relies
        // on that.
        auto blank = std::move(*next++);
        for (; next != end; ++next) {
            blank.text += next->text;
            keep_common_marks(blank.marks, next->marks);
        }
        blank.text = tidy_line_ends(blank.text);
        // A missing neighbour counts as one without marks, so a blank at either end of the text
        // loses all of its own. Between a bold and an italic piece it ends up plain; a bold one
        // between two bold pieces stays bold.
        keep_common_marks(blank.marks, pieces.empty() ? std::vector<Mark>() : pieces.back().marks);
        keep_common_marks(blank.marks, end == cut.end() ? std::vector<Mark>() : end->marks);
        pieces.push_back(std::move(blank));
    }
}

void trim(Pieces& pieces, Indent indent)
{
    auto is_break = [](Piece const& piece) { return piece.kind == Piece::Kind::Break; };
    while (!pieces.empty() && (is_break(pieces.back()) || pieces.back().is_blank()))
        pieces.pop_back();
    Pieces kept;
    for (std::size_t at = 0; at < pieces.size(); ++at) {
        auto begins_line = at == 0 ? indent == Indent::Drop : is_break(pieces[at - 1]);
        auto ends_line = at + 1 < pieces.size() && is_break(pieces[at + 1]);
        if (!pieces[at].is_blank() || !(begins_line || ends_line))
            kept.push_back(pieces[at]);
    }
    pieces = std::move(kept);
}

// Puts in a line end, which settle_white_space can fold with the blanks beside it. A break inside
// Mono becomes code and is left as it is there.
void breaks_to_spaces(Pieces& pieces)
{
    for (auto& piece : pieces) {
        if (piece.kind == Piece::Kind::Break)
            piece = { .text = "\n", .marks = std::move(piece.marks) };
    }
}

std::vector<Pieces> lines_of(Pieces pieces)
{
    trim(pieces, Indent::Keep);
    // Begins with one line, so an empty text gives one empty line. Two breaks in a row give an
    // empty line between them.
    std::vector<Pieces> lines(1);
    for (auto& piece : pieces) {
        if (piece.kind == Piece::Kind::Break)
            lines.emplace_back();
        else
            lines.back().push_back(std::move(piece));
    }
    return lines;
}

void join_neighbours(Pieces& pieces)
{
    Pieces joined;
    for (auto& piece : pieces) {
        auto is_text = piece.kind == Piece::Kind::Text;
        if (is_text && !joined.empty() && joined.back().kind == Piece::Kind::Text && have_same_marks(joined.back(), piece))
            joined.back().text += piece.text;
        else
            joined.push_back(std::move(piece));
    }
    pieces = std::move(joined);
}

std::string common_form(Pieces pieces, Indent indent)
{
    for (auto& piece : pieces) {
        // Only text has a look, but a picture can lead somewhere, too.
        if (piece.kind != Piece::Kind::Text)
            std::erase_if(piece.marks, [&](Mark const& mark) { return piece.kind != Piece::Kind::Picture || mark.style != Mark::Style::Link; });
        // Fixes the order of the mark letters in the string, so that both ways of nesting two
        // styles write the same.
        std::ranges::sort(piece.marks);
    }
    settle_white_space(pieces);
    trim(pieces, indent);
    // Must come before the abbreviations: the start of a piece counts as the start of a word, so a
    // word split into two equal runs would be looked up by its tail.
    join_neighbours(pieces);
    untie_abbreviations(pieces);

    std::string form;
    for (auto& piece : pieces) {
        std::ranges::replace(piece.text, '\n', ' ');
        // These letters follow the order of Piece::Kind, those of the marks the order of
        // Mark::Style; a new value needs its letter at the same position. "Hi" in Emph gives
        // "te2:Hi0:".
        form += "tbpnr"[static_cast<int>(piece.kind)];
        for (auto const& mark : piece.marks) {
            form += "esklmcuxy"[static_cast<int>(mark.style)];
            if (mark.style == Mark::Style::Link)
                append_field(form, mark.href);
        }
        append_field(form, piece.text);
        append_field(form, piece.src);
    }
    return form;
}

}
