/*
 * Writes a run of words with its styles, links and notes as Markdown. write_text makes a flat row
 * of pieces from the inlines, guards their marks with backslashes and has TextWriter put them
 * together. Then it lets the importer read the result and compares: if styles got lost, it writes
 * again with empty comments around the delimiters; if all is well, it tries to do without the
 * backslashes, one kind of mark after the other. TextWriter notes where each line starts while it
 * appends, and guards the beginnings of lines at the very end.
 */
#include "folvane/render/markdown/text_writer.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/markdown.hpp"

#include <algorithm>
#include <optional>

namespace folvane::render::markdown {

namespace {

using styled_text::Mark;
using styled_text::Piece;
using styled_text::Pieces;

// Shows nothing in the book, but keeps a delimiter apart from the character next to it.
constexpr std::string_view empty_comment = "<!-- -->";
constexpr std::string_view blanks = " \t";

constexpr bool is_ascii_punctuation(char byte)
{
    return (byte >= '!' && byte <= '/') || (byte >= ':' && byte <= '@') || (byte >= '[' && byte <= '`') || (byte >= '{' && byte <= '~');
}

constexpr bool is_one_line(Setting setting) { return setting == Setting::OneLine || setting == Setting::Cell || setting == Setting::Description; }
constexpr bool keeps_ends(Setting setting) { return setting == Setting::WithinLine || setting == Setting::Description; }

// Relies on the order of the styles: those listed behind Mono are not written.
bool is_written(Mark const& mark) { return mark.style <= Mark::Style::Mono; } // Markdown has no other styles

// A link and code have none here, since they are written with brackets and with fences.
std::string_view delimiter_of(Mark const& mark)
{
    switch (mark.style) {
    case Mark::Style::Emph:
        return "*";
    case Mark::Style::Strong:
        return "**";
    case Mark::Style::Strike:
        return "~~";
    default:
        return {};
    }
}

// Whether this character at the end of the text still means something: a backslash before it would take that away.
bool ends_with_live(std::string_view text, char character)
{
    if (!text.ends_with(character))
        return false;
    // An even number of backslashes before the character guard each other and leave it live; with
    // an odd number the last one guards it. So "!" is live behind two backslashes, but not behind
    // one.
    text.remove_suffix(1);
    auto backslashes = text.size() - (text.find_last_not_of('\\') + 1);
    return backslashes % 2 == 0;
}

std::string write_code(std::string_view text)
{
    // Looks for the longest run of backticks in the text; the fence gets one more. A text with two
    // in a row is set between three.
    std::size_t longest = 0;
    for (auto at = text.find('`'); at != text.npos;) {
        auto end = std::min(text.find_first_not_of('`', at), text.size());
        longest = std::max(longest, end - at);
        at = text.find('`', end);
    }
    // A run of another length would do, but a longer one is easier on the eye.
    std::string fence(longest + 1, '`');
    auto is_blank = text.find_first_not_of(' ') == text.npos;
    // A backtick at an end would merge with the fence, and where both ends are blank the reader
    // takes one blank off each. The added blanks are the ones it takes then. From blanks alone it
    // takes none, so these need no room.
    auto needs_room = text.starts_with('`') || text.ends_with('`') || (text.starts_with(' ') && text.ends_with(' ') && !is_blank);
    auto room = needs_room ? " " : "";
    return fence + room + std::string(text) + room + fence;
}

// Holds the pieces by reference, so they have to outlive it. write_text makes a new writer for
// each attempt.
class TextWriter {
public:
    enum class Guard {
        None,
        Comments, // where a delimiter touches a letter, a digit or another delimiter, or a blank on its inner side
    };

    TextWriter(Pieces const& pieces, Setting setting, Guard guard)
        : pieces_(pieces)
        , setting_(setting)
        , guard_(guard)
    {
    }

    std::string write(std::string_view lead)
    {
        out_ = lead;
        // Behind a lead, or in the middle of a line, words can't begin a block, so the first line
        // is marked as having one in both cases.
        lines_ = { { 0, !lead.empty() || setting_ == Setting::WithinLine } };
        for (next_ = 0; next_ < pieces_.size(); ++next_)
            write_piece(pieces_[next_]);
        // The marks still open are closed before the lines are guarded, because guard_lines needs
        // the finished text and shifts the places noted in lines_.
        close_marks(0);
        if (!is_one_line(setting_))
            guard_lines();
        return std::move(out_);
    }

private:
    // The places are counted in out_ and hold only until something is inserted before them.
    struct Line {
        std::size_t start;
        bool has_lead = false;
        std::size_t words_at = 0;
        std::string words = {}; // the first few
        bool begins_with_code = false;
        bool is_soft = false; // it goes on with the line before it
    };

    void write_piece(Piece const& piece)
    {
        // A break decides for itself which marks it closes, so it must not go through match_marks.
        if (piece.kind == Piece::Kind::Break)
            return write_break();
        match_marks(piece);
        switch (piece.kind) {
        case Piece::Kind::Text:
            return piece.is_code() ? write_code_piece(piece.text) : write_words(piece.text);
        case Piece::Kind::Picture:
            add("![" + escape_text(piece.text) + "](" + write_address(piece.src) + ")");
            return;
        case Piece::Kind::Note:
            add(piece.text);
            return;
        case Piece::Kind::Reference:
            // The brackets of a reference are empty, but behind a "!" they would still make a
            // picture.
            guard_exclamation_mark();
            add("[](" + write_address(piece.src) + ")");
            return;
        case Piece::Kind::Break:
            return;
        }
    }

    void add(std::string_view text)
    {
        // What is written here parts a delimiter from whatever comes next. add_delimiter therefore
        // appends by itself and sets these flags.
        out_ += text;
        behind_delimiter_ = behind_closing_ = false;
    }

    // ---- Words ----

    void write_words(std::string_view text)
    {
        auto at = std::size_t { 0 };
        auto first = next_character(text, at);
        // A letter right behind a closing delimiter, or a blank right behind an opening one, would
        // keep it from being read as a delimiter.
        if (guard_ == Guard::Comments && behind_delimiter_ && (behind_closing_ ? is_part_of_word(first) : is_white_space(first)))
            out_ += empty_comment;
        // The parenthesis has to be the last character. If a mark was closed or opened in between,
        // the brace no longer touches the picture.
        auto const is_behind_picture = next_ > 0 && pieces_[next_ - 1].kind == Piece::Kind::Picture && out_.ends_with(')');
        if ((text.starts_with('~') && out_.ends_with("~~")) || (text.starts_with('{') && is_behind_picture)) // it would be an attribute's
            out_ += '\\';
        for (auto line_end = text.find('\n'); line_end != text.npos; line_end = text.find('\n')) {
            // see_words works out places from the length of out_, so it comes before add here and
            // below.
            see_words(text.substr(0, line_end));
            add(text.substr(0, line_end + 1));
            text.remove_prefix(line_end + 1);
            lines_.push_back({ .start = out_.size(), .is_soft = true });
        }
        see_words(text);
        add(text);
    }

    void write_code_piece(std::string_view text)
    {
        // Words in code stand behind a backtick and can't begin a block, whatever they look like.
        // Blanks don't settle it; the first visible words do.
        lines_.back().begins_with_code |= lines_.back().words.empty() && !trim_start(text).empty();
        see_words(text);
        // In a cell a bar takes the backslash before it along, even in code. So the two go into codes of their own.
        for (auto at = text.find("\\|"); setting_ == Setting::Cell && at != text.npos; at = text.find("\\|")) {
            // The first code ends with the backslash, and the rest begins with the bar. write_cell
            // gives that bar its own backslash later.
            add(write_code(text.substr(0, at + 1)));
            add(empty_comment);
            text.remove_prefix(at + 1);
        }
        add(write_code(text));
    }

    // Called before the words are written.
    void see_words(std::string_view text)
    {
        auto& line = lines_.back();
        auto words = line.words.empty() ? trim_start(text) : text;
        // Blanks before the first word are skipped: with 10 bytes written and the text "  ::: x"
        // the words are at 12. While a line has only blanks, the next piece sets this place anew.
        if (line.words.empty())
            line.words_at = out_.size() + text.size() - words.size();
        // Three characters are enough to know a bar or ":::", even when they come from several
        // pieces.
        if (line.words.size() < 3)
            line.words += words.substr(0, 3);
    }

    // ---- Styles and links ----

    static bool is_part_of_word(char32_t character) { return !is_white_space(character) && !is_punctuation(character); }

    // Closes and opens marks until those of the piece are open. What lasts longer is opened first.
    void match_marks(Piece const& piece)
    {
        auto has = [&](Mark const& mark) { return std::ranges::find(piece.marks, mark) != piece.marks.end(); };
        // Marks nest, so the first one that the piece lacks is closed together with all that were
        // opened after it. Those of them that the piece still has count as wanted below and are
        // opened again.
        auto first_to_close = std::ranges::find_if_not(open_, has);
        close_marks(static_cast<std::size_t>(first_to_close - open_.begin()));

        std::vector<Mark> wanted;
        for (auto const& mark : piece.marks) {
            // Code is no mark that opens and closes here; write_code_piece sets its fence around
            // each piece.
            if (mark.style != Mark::Style::Mono && std::ranges::find(open_, mark) == open_.end())
                wanted.push_back(mark);
        }
        // With bold on pieces 0 to 2 and italics on piece 0 alone, the ends are 3 and 1, so bold
        // opens first. The other way round it would have to be closed and opened again after piece
        // 0.
        if (wanted.size() > 1)
            std::ranges::stable_sort(wanted, std::greater(), [&](Mark const& mark) { return end_of(mark); });
        std::ranges::for_each(wanted, [&](Mark const& mark) { open_mark(mark); });
    }

    // Marks seldom last longer than a few pieces.
    std::size_t end_of(Mark const& mark) const
    {
        auto end = next_ + 1;
        while (end < pieces_.size() && std::ranges::find(pieces_[end].marks, mark) != pieces_[end].marks.end())
            ++end;
        return end;
    }

    void guard_exclamation_mark() // "![" would begin a picture
    {
        if (ends_with_live(out_, '!'))
            out_.insert(out_.size() - 1, 1, '\\');
    }

    void open_mark(Mark const& mark)
    {
        if (mark.style == Mark::Style::Link) {
            guard_exclamation_mark();
            add("[");
        } else
            add_delimiter(delimiter_of(mark), false);
        open_.push_back(mark);
    }

    void close_marks(std::size_t kept)
    {
        // The innermost mark goes first. A link's address is written only now, behind its words.
        while (open_.size() > kept) {
            auto mark = std::move(open_.back());
            open_.pop_back();
            if (mark.style == Mark::Style::Link)
                add("](" + write_address(mark.href) + ")");
            else
                add_delimiter(delimiter_of(mark), true);
        }
    }

    void add_delimiter(std::string_view delimiter, bool is_closing)
    {
        auto at = out_.size();
        // The start of a line counts as white space, so a delimiter there needs no comment.
        auto is_at_start = at == lines_.back().start;
        auto before = is_at_start ? U'\n' : previous_character(out_, at);
        // Touching means right behind another delimiter, a closing one behind a blank, or an
        // opening one behind a letter or digit.
        auto touches = behind_delimiter_ || (!is_at_start && (is_closing ? is_white_space(before) : is_part_of_word(before)));
        if (guard_ == Guard::Comments && touches)
            out_ += empty_comment;
        // A "~" of the words would join the delimiter into a row of three. Right behind a
        // delimiter the character belongs to that one and must stay as it is.
        if (delimiter == "~~" && ends_with_live(out_, '~') && !behind_delimiter_)
            out_.insert(out_.size() - 1, 1, '\\');
        out_ += delimiter;
        behind_delimiter_ = true;
        behind_closing_ = is_closing;
    }

    // ---- Lines ----

    // A styled run ends before the break and goes on behind it; a link runs through.
    void write_break()
    {
        // A row of a table is one line, so its break is a tag, and even links end before it. The
        // next piece opens them again.
        if (setting_ == Setting::Cell) {
            close_marks(0);
            return add("<br>");
        }
        // Between lines that begin with bars it would hide the break.
        auto is_link = [&](Mark const& mark) { return mark.style == Mark::Style::Link && !out_.starts_with('|'); };
        // Only links outside all styles stay open. One inside a styled run is closed along with
        // it, and match_marks opens both again behind the break.
        close_marks(static_cast<std::size_t>(std::ranges::find_if_not(open_, is_link) - open_.begin()));
        // Blanks alone would make an empty line, which ends the paragraph.
        auto line_is_empty = out_.find_first_not_of(blanks, lines_.back().start) == out_.npos;
        add(line_is_empty ? "\\\n" : "  \n");
        // Noted after the break is written, so the line starts behind the line end.
        lines_.push_back({ out_.size() });
    }

    void guard_lines()
    {
        // A soft line belongs to the line before it and doesn't need a bar of its own. If all the
        // others begin with one, the paragraph would be read as verse, and a single backslash
        // before the first bar prevents that.
        auto const begins_with_bar = [](Line const& line) { return line.is_soft || (!line.has_lead && !line.begins_with_code && line.words.starts_with('|')); };
        auto const reads_as_verse = std::ranges::all_of(lines_, begins_with_bar);
        // From the last line to the first, so that an inserted backslash doesn't shift the places
        // of lines still to come.
        for (auto index = lines_.size(); index-- > 0;) {
            auto const& line = lines_[index];
            if (index == 0 && reads_as_verse) {
                out_.insert(line.words_at, 1, '\\');
                return;
            }
            // The line end itself is left out; the next line starts right behind it.
            auto end = index + 1 < lines_.size() ? lines_[index + 1].start - 1 : out_.size();
            // A line of verse is written alone but follows others in the file, so even the first
            // one may underline what is above it.
            if (auto at = misread_at(std::string_view(out_).substr(line.start, end - line.start), line, index == 0 && setting_ != Setting::Verse))
                out_.insert(line.start + *at, 1, '\\');
        }
    }

    // The character that a backslash must go before, so that the line stays a part of its paragraph.
    static std::optional<std::size_t> misread_at(std::string_view text, Line const& line, bool is_first)
    {
        if (!line.has_lead && line.words.starts_with(":::") && !line.begins_with_code)
            return line.words_at - line.start;
        // The first line has nothing above it that it could underline.
        if (auto at = is_first ? std::nullopt : underlines_at(text))
            return at;
        return line.has_lead ? std::nullopt : begins_block_at(text);
    }

    // "===" makes a heading of the line before it, and "|--|" the head of a table.
    static std::optional<std::size_t> underlines_at(std::string_view text)
    {
        if (text.starts_with('=') && trim_end(text).find_first_not_of('=') == text.npos)
            return 0;
        // In "|--|" the first hyphen is at 1, and a backslash before it is enough. Any other
        // character in the line means that it is no head of a table.
        auto hyphen = text.find('-');
        return hyphen != text.npos && text.find_first_not_of("|-: \t") == text.npos ? std::optional(hyphen) : std::nullopt;
    }

    // Headings, lists and the definitions of notes.
    static std::optional<std::size_t> begins_block_at(std::string_view text)
    {
        // escape guards these marks only at the start of a piece, so one behind a soft line end
        // comes here without a backslash.
        if (!text.empty() && std::string_view("#+-").contains(text.front()))
            return 0;
        constexpr std::size_t most_digits = 9;
        // "12. May" gives 2, which puts the backslash before the period. In "3.5" no blank follows
        // the period, and a number of ten digits begins no list, so both stay.
        auto digits = std::min(text.find_first_not_of("0123456789"), text.size());
        auto behind_digits = text.substr(digits);
        auto has_mark = behind_digits.starts_with('.') || behind_digits.starts_with(')');
        if (digits > 0 && digits <= most_digits && has_mark && (behind_digits.size() == 1 || blanks.contains(behind_digits[1])))
            return digits;
        // Without a closing bracket the search gives npos, and adding 1 makes that 0, which means
        // no note. For a line that begins with "[^1]:" the place is 4, before the colon, so the
        // note itself stays live.
        auto behind_note = text.starts_with("[^") ? text.find(']') + 1 : 0;
        return behind_note > 0 && text.substr(behind_note).starts_with(':') ? std::optional(behind_note) : std::nullopt;
    }

    Pieces const& pieces_;
    Setting setting_;
    Guard guard_;
    std::string out_;
    std::vector<Line> lines_;
    std::vector<Mark> open_; // the outermost first
    std::size_t next_ = 0;
    // Whether the last thing written was a delimiter, and whether that one closed a mark.
    bool behind_delimiter_ = false, behind_closing_ = false;
};

// Whether "&" at this place would be read together with what follows it.
bool begins_character_reference(std::string_view text)
{
    constexpr std::string_view name = "#abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789";
    // Takes the name and the one character behind it. Only if that is a semicolon is the importer
    // asked; a name it doesn't know comes back unchanged and needs no backslash.
    auto end = text.find_first_not_of(name, 1);
    auto reference = text.substr(0, end == text.npos ? 0 : end + 1);
    return reference.ends_with(';') && ir::plain_text(import::markdown::read_inlines(reference)) != reference;
}

// A plain address ends at a blank and at a parenthesis without a partner, and nests them only so deep.
bool is_plain_address(std::string_view address)
{
    constexpr auto deepest = 32;
    auto depth = 0;
    for (std::size_t at = 0; at < address.size(); ++at) {
        // The character behind a backslash is guarded and doesn't count, neither as a parenthesis
        // nor as a blank.
        if (address[at] == '\\')
            ++at;
        else if (static_cast<unsigned char>(address[at]) <= ' ' || address[at] == 0x7F)
            return false;
        else if (address[at] == '(' && ++depth > deepest)
            return false;
        else if (address[at] == ')' && --depth < 0)
            return false;
    }
    return depth == 0 && !address.starts_with('<');
}

Pieces written_pieces(ir::Inlines const& inlines, Setting setting)
{
    // This is also what the text read back is compared with, so it must lose here whatever the
    // setting can't hold: the styles without markup and, except in cells, the breaks of one-line
    // texts.
    auto pieces = styled_text::flatten(inlines);
    for (auto& piece : pieces)
        std::erase_if(piece.marks, [](Mark const& mark) { return !is_written(mark); });
    if (is_one_line(setting) && setting != Setting::Cell)
        styled_text::breaks_to_spaces(pieces);
    // Neighbours that differed only in a style just dropped become one piece, so no delimiters are
    // set between them.
    styled_text::join_neighbours(pieces);
    return pieces;
}

// Marks stay as they are when they are `bare`, but not at the start of a line, where they would begin a block.
std::string escape(std::string_view text, std::string_view bare)
{
    constexpr std::string_view special = "*<>[\\]_`", special_at_start = "#+-";
    // Brackets at the start of a line may stay bare only if no "]:" is in the text, because
    // together they would define a link.
    auto const may_define = text.contains("]:");
    std::string escaped;
    escaped.reserve(text.size());
    std::size_t line_start = 0;
    for (std::size_t at = 0; at < text.size(); ++at) {
        // Blanks before the mark don't count, as it would still be the first thing in its line.
        auto is_at_start = [&] { return trim(text.substr(line_start, at - line_start)).empty(); };
        auto const is_bracket = text[at] == '[' || text[at] == ']';
        auto const stays = bare.contains(text[at]) && (!is_at_start() || text[at] == '\\' || (is_bracket && !may_define));
        // One "~" alone stays plain; of two or more in a row each gets a backslash.
        auto is_struck = text[at] == '~' && (text.substr(at + 1).starts_with('~') || (at > 0 && text[at - 1] == '~'));
        auto is_reference = text[at] == '&' && begins_character_reference(text.substr(at));
        if ((special.contains(text[at]) && !stays) || (at == 0 && special_at_start.contains(text[at])) || is_struck || is_reference)
            escaped += '\\';
        escaped += text[at];
        if (text[at] == '\n')
            line_start = at + 1;
    }
    return escaped;
}

Pieces escaped_pieces(Pieces pieces, Setting setting, styled_text::Indent indent, std::string_view bare)
{
    for (auto& piece : pieces)
        if (piece.kind == Piece::Kind::Text && !piece.is_code())
            piece.text = escape(piece.text, bare);
    styled_text::settle_white_space(pieces);
    if (!keeps_ends(setting))
        styled_text::trim(pieces, indent);
    styled_text::join_neighbours(pieces);
    // Only these two settings may hold soft line ends; in the others each becomes a blank.
    if (setting != Setting::Lines && setting != Setting::WithinLine) {
        for (auto& piece : pieces)
            std::ranges::replace(piece.text, '\n', ' ');
    }
    return pieces;
}

bool has_delimiters(Piece const& piece)
{
    return std::ranges::any_of(piece.marks, [](Mark const& mark) { return !delimiter_of(mark).empty(); });
}

}

std::string escape_address(std::string_view text)
{
    std::string escaped;
    for (std::size_t at = 0; at < text.size(); ++at) {
        // At the end of the address the parenthesis that closes it comes next, and a backslash
        // there would guard it. So that backslash is doubled, while one before a letter stays
        // single.
        auto next = at + 1 < text.size() ? text[at + 1] : ')'; // what ends it
        if ((text[at] == '\\' && is_ascii_punctuation(next)) || (text[at] == '&' && begins_character_reference(text.substr(at))))
            escaped += '\\';
        escaped += text[at];
    }
    return escaped;
}

std::string write_address(std::string_view address)
{
    // Escaped first, because is_plain_address skips what stands behind a backslash.
    auto escaped = escape_address(address);
    if (is_plain_address(escaped))
        return escaped;
    std::string written = "<";
    for (auto byte : escaped) {
        // An address in angle brackets must not hold a line end, so these two are written as
        // character references.
        if (byte == '\n' || byte == '\r')
            written += byte == '\n' ? "&#10;" : "&#13;";
        else
            written.append(byte == '<' || byte == '>' ? "\\" : "").append(1, byte);
    }
    return written + ">";
}

std::string write_text(ir::Inlines const& inlines, NoteList& notes, Setting setting, std::string_view lead)
{
    // Taken before the notes get their labels, since it shows what the reader should get back.
    auto const plain = written_pieces(inlines, setting);
    // Each note is added once, here, and all attempts below share these pieces. Adding them again
    // for each attempt would use up more numbers and write the notes twice.
    auto with_notes = plain;
    for (auto& piece : with_notes)
        if (piece.note)
            piece.text = "[^" + notes.add(*piece.note) + "]";
    auto const indent = setting == Setting::Verse ? styled_text::Indent::Keep : styled_text::Indent::Drop;
    auto const reads_back = [&](std::string_view text) {
        // The lead isn't part of the words, so it is cut off before the importer reads them.
        auto read = styled_text::flatten(import::markdown::read_inlines(text.substr(lead.size())));
        return styled_text::common_form(std::move(read), indent) == styled_text::common_form(plain, indent);
    };

    auto const guarded = escaped_pieces(with_notes, setting, indent, {});
    auto text = TextWriter(guarded, setting, TextWriter::Guard::None).write(lead);
    // Without delimiters nothing can go wrong with them, so the costly reading is left out. A text
    // that needs comments keeps all its backslashes, too.
    if (std::ranges::any_of(guarded, has_delimiters) && !reads_back(text))
        return TextWriter(guarded, setting, TextWriter::Guard::Comments).write(lead);
    // Lines of verse are written one by one, but read together.
    if (notes.guards_every_mark || keeps_ends(setting) || setting == Setting::Verse || !text.contains('\\'))
        return text;

    // One kind of mark after the other may stand as it is.
    std::string bare;
    for (std::string_view const marks : { "[]", "_", "*", "<>", "`", "\\" }) {
        if (text.find_first_of(marks) == text.npos || (setting == Setting::Cell && marks == "\\")) // it would guard the bar behind it
            continue;
        auto const pieces = escaped_pieces(with_notes, setting, indent, bare + std::string(marks));
        // "snake\_case" becomes shorter without its backslash and reads the same, so the plainer
        // text is taken. In "a \*b\* c" the bare stars would be read as italics, so they stay
        // guarded. What has passed goes into `bare`, and the next kind is tried on top of it.
        if (auto plainer = TextWriter(pieces, setting, TextWriter::Guard::None).write(lead); plainer.size() < text.size() && reads_back(plainer)) {
            text = std::move(plainer);
            bare += marks;
        }
    }
    return text;
}

// No mark may stay bare here, because the result is not read back.
std::string escape_text(std::string_view text) { return escape(text, {}); }

}
