/*
 * Turns running text into events in two steps, because a "[" or "*" gets its meaning only from
 * what comes behind it. read() cuts the text into tokens from front to back and keeps lists of
 * open brackets and of runs of marks. When a bracket closes as a link or picture, and once more at
 * the end, match_delimiters pairs the runs noted since and hangs spans on their tokens. report()
 * then walks the tokens once and calls the handler. Tokens are mostly views and pointers, so the
 * text, the references and the reader must outlive that walk.
 */
#include "folvane/import/markdown/inlines.hpp"

#include "base/unicode.hpp"
#include "folvane/import/markdown/attributes.hpp"
#include "folvane/import/markdown/character_references.hpp"
#include "folvane/import/markdown/html_syntax.hpp"

#include <algorithm>
#include <array>
#include <cstdint>
#include <deque>
#include <utility>

namespace folvane::import::markdown {

namespace {

// Deeper marks are text, so that no text overflows the stack of what walks through it.
constexpr std::size_t deepest_span = 8;
using Index = std::uint32_t; // a text may have as many tokens as bytes, so they are kept small
// Ends the chains of spans and also stands for "no closing backticks".
constexpr Index none = static_cast<Index>(-1);

// Spans and events refer to these three, so they have to outlive each reader.
Container const emphasis = Emphasis {}, strong_emphasis = StrongEmphasis {}, strikethrough = Strikethrough {};

struct Token {
    enum class Kind {
        Text,
        Literal,
        Code,
        Html,
        Note,
        SoftBreak,
        HardBreak,
        Delimiters,
        SpanStart,
        SpanEnd,
    };
    Kind kind;
    std::string_view text;
    Container const* span = nullptr; // of a link or picture

    // A run of "*", "_" or "~". Its text is what no styled run has used up; runs end before it and start behind it.
    Index length = 0; // as written. Of a line end: the number of the next line
    bool can_open = false, can_close = false;
    Index first_end = none, last_end = none; // of its `Span`s, the innermost first
    Index last_start = none; // the outermost first
};
// One matched pair, which lies in two chains at once: next_start leads on from its opening token,
// next_end from its closing one. `mark` is what was typed on either side, for a span too deep to
// be reported.
struct Span {
    Container const* style;
    std::string_view mark;
    Index next_end = none, next_start = none;
};

struct Bracket {
    std::size_t token; // "[" or "!["
    std::size_t start; // of what stands behind it
    std::size_t delimiters; // how many there were
    bool is_picture;
    // Set when another bracket opens inside. The text between the two can then not serve as its
    // own label.
    bool holds_bracket = false;
};

// Has to list the same bytes as the cases in read_next(). A byte listed without a case would make
// the default branch add empty tokens forever; a case not listed would be swallowed by plain text
// before it.
constexpr auto special_bytes = [] {
    std::array<bool, 256> special {};
    for (auto byte : std::string_view("\n\\`&<[]!*_~"))
        special[static_cast<unsigned char>(byte)] = true;
    return special;
}();

class InlineReader {
public:
    InlineReader(std::string_view text, References const& references)
        : text_(text)
        , references_(references)
        , html_(text)
    {
    }

    void read()
    {
        while (at_ < text_.size())
            read_next();
        // Pairs the runs that no link or picture has settled already.
        match_delimiters(0);
    }

    void report(Handler const& handle) const
    {
        Report report(handle);
        for (auto const& token : tokens_) {
            switch (token.kind) {
            case Token::Kind::Text:
                report.add_text(token.text);
                break;
            case Token::Kind::Literal:
                report.add(Text { token.text, true });
                break;
            case Token::Kind::Code:
                report.add(InlineCode { token.text });
                break;
            case Token::Kind::Html:
                report.add(Html { token.text });
                break;
            case Token::Kind::Note:
                report.add(NoteReference { token.text });
                break;
            case Token::Kind::SoftBreak:
                report.add(SoftBreak { token.length });
                break;
            case Token::Kind::HardBreak:
                report.add(HardBreak {});
                break;
            case Token::Kind::SpanStart:
                report.start(*token.span, token.text);
                break;
            case Token::Kind::SpanEnd:
                report.end(*token.span, token.text);
                break;
            case Token::Kind::Delimiters:
                // A run closes what lies before it and opens what lies behind it, so ends come
                // first, unused marks next, starts last. In `**a*` the first run has one star to
                // spare: it is reported as text, and then the emphasis starts.
                for (auto span = token.first_end; span != none; span = spans_[span].next_end)
                    report.end(*spans_[span].style, spans_[span].mark);
                report.add_text(token.text);
                for (auto span = token.last_start; span != none; span = spans_[span].next_start)
                    report.start(*spans_[span].style, spans_[span].mark);
                break;
            }
        }
        report.finish();
    }

private:
    // Reports neighbouring texts as one. Of styled runs, links and pictures beyond the deepest that there may be, it
    // reports what is typed for them.
    class Report {
    public:
        explicit Report(Handler const& handle)
            : handle_(handle)
        {
        }
        void add_text(std::string_view text)
        {
            // Texts are joined without a copy: the view grows if the new text begins in memory
            // where the last one ended. Otherwise the last one is handed over first.
            if (text_.data() + text_.size() != text.data())
                finish();
            text_ = text_.empty() ? text : std::string_view(text_.data(), text_.size() + text.size());
        }
        void add(Event const& event)
        {
            finish();
            handle_(event);
        }
        // start() compares before it counts up and end() after it counts down, so both sides of a
        // span see the same depth. The ninth span open at once sees 8 both times and is typed out
        // at both ends.
        void start(Container const& span, std::string_view typed) { depth_++ < deepest_span ? add(Start { span }) : add_text(typed); }
        void end(Container const& span, std::string_view typed) { --depth_ < deepest_span ? add(End { span }) : add_text(typed); }
        void finish()
        {
            if (!text_.empty())
                handle_(Text { std::exchange(text_, {}) });
        }

    private:
        Handler const& handle_;
        std::string_view text_;
        std::size_t depth_ = 0;
    };

    // Each branch has to move at_ on by at least one byte, or read() would not end.
    void read_next()
    {
        switch (text_[at_]) {
        case '\n':
            return read_line_end();
        case '\\':
            return read_backslash();
        case '`':
            return read_code();
        case '&':
            return read_character_reference();
        case '<':
            return read_angle();
        case '[':
        case '!':
            return read_opening_bracket();
        case ']':
            return read_closing_bracket();
        case '*':
        case '_':
        case '~':
            return read_delimiters();
        default: {
            auto end = at_;
            while (end < text_.size() && !special_bytes[static_cast<unsigned char>(text_[end])])
                ++end;
            add(Token::Kind::Text, end - at_);
        }
        }
    }

    // The reference holds only until the next token is added, as tokens_ may move when it grows.
    Token& add(Token::Kind kind, std::size_t length)
    {
        auto& token = tokens_.emplace_back(Token { kind, text_.substr(at_, length) });
        at_ += length;
        return token;
    }

    void read_line_end()
    {
        auto is_hard = false;
        if (!tokens_.empty() && tokens_.back().kind == Token::Kind::Text) {
            auto& text = tokens_.back().text;
            // Has to be asked before the blanks are cut off. Only a Text token is trimmed, so code
            // in front of the line end keeps its blanks.
            is_hard = text.ends_with("  ");
            text = text.substr(0, text.find_last_not_of(" \t") + 1);
        }
        // Line ends within code, tags and link targets get no token, so all since the last count
        // are counted here. With one line end inside a piece of code and one behind it, the first
        // break reported has the number 2.
        auto from = text_.begin() + static_cast<std::ptrdiff_t>(std::exchange(counted_, at_ + 1));
        line_ += static_cast<Index>(std::count(from, text_.begin() + static_cast<std::ptrdiff_t>(counted_), '\n'));
        add(is_hard ? Token::Kind::HardBreak : Token::Kind::SoftBreak, 1).length = line_;
    }

    void read_backslash()
    {
        auto next = at_ + 1 < text_.size() ? text_[at_ + 1] : '\0';
        if (next == '\n')
            add(Token::Kind::HardBreak, 2);
        else if (is_ascii_punctuation(next)) {
            // Leaves the backslash out of the token: `\*` becomes a Literal "*" that
            // read_delimiters() never sees.
            ++at_;
            add(Token::Kind::Literal, 1);
        } else
            add(Token::Kind::Text, 1);
    }

    void read_character_reference()
    {
        auto reference = character_reference(text_.substr(at_));
        if (!reference)
            return void(add(Token::Kind::Text, 1));
        // The character itself does not stand in the text, so made_ keeps it, while at_ moves on
        // by the length of the reference as typed.
        add(Token::Kind::Literal, reference->length).text = made_.emplace_back(std::move(reference->text));
    }

    // ---- Code ----

    std::size_t backtick_run(std::size_t at) const { return std::min(text_.find_first_not_of('`', at), text_.size()) - at; }

    void read_code()
    {
        auto length = backtick_run(at_);
        auto end = closing_backticks(at_ + length, length);
        // The whole run becomes text at once. Otherwise its rest would be tried again as a shorter
        // run.
        if (end == none)
            return void(add(Token::Kind::Text, length));
        at_ += length;
        auto& token = add(Token::Kind::Code, end - at_);
        at_ += length;

        auto& code = token.text;
        if (code.contains('\n')) {
            auto& joined = made_.emplace_back(code);
            std::ranges::replace(joined, '\n', ' ');
            code = joined;
        }
        // One space goes from each side, so that code can begin or end with a backtick: "`` `a`
        // ``" gives "`a`". Code of nothing but spaces stays as it is.
        if (code.starts_with(' ') && code.ends_with(' ') && code.find_first_not_of(' ') != code.npos)
            code = code.substr(1, code.size() - 2);
    }

    // Remembers the last run of each length, so that runs without a partner are searched for only once.
    std::size_t closing_backticks(std::size_t from, std::size_t length)
    {
        // Filled at the first call. A length that does not occur keeps 0, which reads as "none"
        // because `from` lies behind an opening run and so is never 0.
        if (last_backticks_.empty()) {
            for (auto at = text_.find('`'); at != text_.npos;) {
                auto run = backtick_run(at);
                last_backticks_.resize(std::max(last_backticks_.size(), run + 1), 0);
                last_backticks_[run] = at;
                at = text_.find('`', at + run);
            }
        }
        if (last_backticks_[length] < from)
            return none;
        // Needs no test for the end of the text: the check above has shown that a run of this
        // length starts at `from` or later.
        for (auto at = text_.find('`', from);; at = text_.find('`', at)) {
            auto run = backtick_run(at);
            if (run == length)
                return at;
            at += run;
        }
    }

    // ---- What stands in angles ----

    void read_angle()
    {
        if (read_autolink())
            return;
        auto end = html_.end_of(at_);
        add(end ? Token::Kind::Html : Token::Kind::Text, end ? *end - at_ : 1);
    }

    bool read_autolink()
    {
        // The first of these bytes has to be the ">", so an address holds no blank and no "<".
        auto end = text_.find_first_of("<> \t\n", at_ + 1);
        if (end == text_.npos || text_[end] != '>')
            return false;
        auto address = text_.substr(at_ + 1, end - at_ - 1);
        auto is_web = is_web_address(address);
        if (!is_web && !is_mail_address(address))
            return false;
        // "mailto:" goes into the target only. The address is shown as typed, and as a Literal its
        // "_" or "*" starts no styled run.
        auto& link = links_.emplace_back(Link { (is_web ? "" : "mailto:") + std::string(address), {} });
        add(Token::Kind::SpanStart, 1).span = &link;
        add(Token::Kind::Literal, address.size());
        add(Token::Kind::SpanEnd, 1).span = &link;
        return true;
    }

    static bool is_letter(char byte) { return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z'); }
    static bool is_letter_or_digit(char byte) { return is_letter(byte) || (byte >= '0' && byte <= '9'); }

    static bool is_web_address(std::string_view text)
    {
        auto scheme = text.substr(0, text.find(':'));
        // Equal sizes mean that there is no colon. Any scheme of 2 to 32 bytes will do, not only
        // those of the web: "tel:1" passes, "c:1" does not.
        if (scheme.size() == text.size() || scheme.size() < 2 || scheme.size() > 32 || !is_letter(scheme.front()))
            return false;
        auto is_control = [](char byte) { return static_cast<unsigned char>(byte) < ' ' || byte == 0x7F; };
        auto fits_scheme = [](char byte) { return is_letter_or_digit(byte) || std::string_view("+.-").contains(byte); };
        return std::ranges::all_of(scheme, fits_scheme) && std::ranges::none_of(text, is_control);
    }

    static bool is_mail_address(std::string_view text)
    {
        auto at_sign = text.find('@');
        if (at_sign == text.npos || at_sign == 0)
            return false;
        auto fits_name = [](char byte) { return is_letter_or_digit(byte) || std::string_view(".!#$%&'*+/=?^_`{|}~-").contains(byte); };
        if (!std::ranges::all_of(text.substr(0, at_sign), fits_name))
            return false;
        for (auto rest = text.substr(at_sign + 1);;) {
            auto dot = std::min(rest.find('.'), rest.size());
            auto label = rest.substr(0, dot);
            auto fits_label = [](char byte) { return is_letter_or_digit(byte) || byte == '-'; };
            // A dot at the end leaves an empty last label and fails, while a domain without a dot
            // passes.
            if (label.empty() || label.size() > 63 || label.front() == '-' || label.back() == '-' || !std::ranges::all_of(label, fits_label))
                return false;
            if (dot == rest.size())
                return true;
            rest.remove_prefix(dot + 1);
        }
    }

    // ---- Links, pictures and notes ----

    bool is_note(std::size_t at) const { return note_at(at).first; }
    // An unknown label gives null, and its bracket is then read like any other. `at` is a copy;
    // the place behind the label goes back in the pair.
    std::pair<std::string const*, std::size_t> note_at(std::size_t at) const
    {
        if (!references_.has_notes())
            return {};
        auto label = read_note_label(text_, at);
        return { label ? references_.note(*label) : nullptr, at };
    }

    void read_opening_bracket()
    {
        if (auto [label, end] = note_at(at_); label)
            return void(add(Token::Kind::Note, end - at_).text = *label);
        auto is_picture = text_[at_] == '!';
        // In front of a note only the "!" is taken, and the next step reads the note.
        if (is_picture && (!text_.substr(at_ + 1).starts_with('[') || is_note(at_ + 1)))
            return void(add(Token::Kind::Text, 1));

        if (!brackets_.empty())
            brackets_.back().holds_bracket = true;
        // Text for now; read_closing_bracket() changes the kind once a target is found. The place
        // and the number of delimiters are noted after this, so they tell what stands inside.
        add(Token::Kind::Text, is_picture ? 2 : 1);
        brackets_.push_back({ tokens_.size() - 1, at_, delimiters_.size(), is_picture });
    }

    void read_closing_bracket()
    {
        if (brackets_.empty())
            return void(add(Token::Kind::Text, 1));
        auto bracket = brackets_.back();
        brackets_.pop_back();
        // With the bracket popped, the size is its own place in the stack. In `[a [b](c)](d)` the
        // inner link at place 1 sets before_last_link_ to 1, so the outer bracket at place 0 stays
        // text. Taking the minimum then frees places for brackets that open later.
        auto holds_link = !bracket.is_picture && brackets_.size() < before_last_link_;
        before_last_link_ = std::min(before_last_link_, brackets_.size());
        auto end = at_ + 1;
        auto target = holds_link ? std::nullopt : read_target(bracket, end);
        if (!target)
            return void(add(Token::Kind::Text, 1));

        // Settled before the text goes on, so that no styled run crosses the border of a link: in
        // `*[a*](b)` the two stars do not pair.
        match_delimiters(bracket.delimiters);
        auto& span = links_.emplace_back(Link { std::move(target->address), std::move(target->title) });
        if (bracket.is_picture) {
            // Assigning a Picture destroys the Link that `span` holds, so its strings are taken
            // out first.
            auto link = std::get<Link>(std::move(span));
            auto attributes = read_picture_attributes(text_, end).value_or(Attributes {});
            span = Picture { std::move(link.address), std::move(link.title), std::move(attributes) };
        } else
            before_last_link_ = brackets_.size(); // no link holds another
        tokens_[bracket.token].kind = Token::Kind::SpanStart;
        tokens_[bracket.token].span = &span;
        // The token covers everything from "]" to behind the target, so that a link too deep to
        // report comes out as typed.
        add(Token::Kind::SpanEnd, end - at_).span = &span;
    }

    // What the closing bracket is followed by: "(address "title")", "[label]", or nothing when the text is the label.
    std::optional<LinkTarget> read_target(Bracket const& bracket, std::size_t& end) const
    {
        if (auto target = read_target_in_parentheses(end))
            return target;
        if (auto target = bracket.is_picture ? read_picture_file(text_, end) : std::nullopt)
            return target;
        // A note right behind the bracket stays a note and is not taken for its label.
        auto label = is_note(end) ? std::nullopt : read_link_label(text_, end);
        if (label && label->empty())
            label.reset();
        // A label that is given but unknown is not replaced by the text: without a target for "b",
        // `[a][b]` is no link, even if "a" has one.
        if (!label && !bracket.holds_bracket)
            label = text_.substr(bracket.start, at_ - bracket.start);
        auto target = label ? references_.link(*label) : nullptr;
        return target ? std::optional(*target) : std::nullopt;
    }

    std::optional<LinkTarget> read_target_in_parentheses(std::size_t& end) const
    {
        if (!text_.substr(end).starts_with('('))
            return {};
        // `end` moves only when everything up to the ")" has matched, so read_target() can try the
        // other forms from the same place.
        auto at = end + 1;
        skip_blanks(text_, at);
        auto address = read_address(text_, at);
        if (!address)
            return {};
        auto behind_address = at;
        skip_blanks(text_, at);
        std::optional<std::string> title;
        if (at > behind_address && (title = read_title(text_, at)))
            skip_blanks(text_, at);
        if (at >= text_.size() || text_[at] != ')')
            return {};
        end = at + 1;
        return LinkTarget { std::move(*address), std::move(title).value_or("") };
    }

    // ---- Styled runs ----

    void read_delimiters()
    {
        auto mark = text_[at_];
        auto length = std::min(text_.find_first_not_of(mark, at_), text_.size()) - at_;
        // Only "~~" strikes out; one tilde, or three, are text.
        if (mark == '~' && length != 2)
            return void(add(Token::Kind::Text, length));

        auto before_at = at_, behind_at = at_ + length;
        // Both ends of the text count as white space, so a run at the very start can open and one
        // at the very end can close.
        auto before = before_at > 0 ? previous_character(text_, before_at) : U'\n';
        auto behind = behind_at < text_.size() ? next_character(text_, behind_at) : U'\n';
        // A run leans towards the text it touches. Punctuation on that side counts only if the
        // other side is blank or punctuation as well: the first star in `a*"b"*` does not lean
        // right and cannot open.
        auto leans_right = !is_white_space(behind) && (!is_punctuation(behind) || is_white_space(before) || is_punctuation(before));
        auto leans_left = !is_white_space(before) && (!is_punctuation(before) || is_white_space(behind) || is_punctuation(behind));

        auto& token = add(Token::Kind::Delimiters, length);
        token.length = static_cast<Index>(length);
        // Underscores inside a word are a part of it.
        token.can_open = leans_right && (mark != '_' || !leans_left || is_punctuation(before));
        token.can_close = leans_left && (mark != '_' || !leans_right || is_punctuation(behind));
        // The underscores in `a_b_c` can do neither and stay out of the list, but their tokens
        // still report them as text.
        if (token.can_open || token.can_close)
            delimiters_.push_back(tokens_.size() - 1);
    }

    // Pairs the delimiters from this one on, the inner ones first, and forgets them.
    void match_delimiters(std::size_t first)
    {
        std::vector<std::size_t> openers;
        // For each kind of closing run: no opener up to this token fits.
        std::array<std::size_t, 18> searched {};
        for (auto index = first; index < delimiters_.size(); ++index) {
            auto closing = delimiters_[index];
            auto& closer = tokens_[closing];
            // Mark, ability to open and length modulo 3 make 18 kinds: four underscores that can
            // also open give 6 + 3 + 1 = 10. fits() asks nothing else of a closer, so a search in
            // vain holds for the whole kind and is not repeated.
            auto kind = (closer.text.front() == '*' ? 0 : closer.text.front() == '_' ? 6
                                                                                     : 12)
                + closer.can_open * 3 + closer.length % 3;
            // One run may close several: `***a***` pairs two marks from each side first, then the
            // one that is left.
            while (closer.can_close && !closer.text.empty()) {
                auto found = openers.size();
                while (found > 0 && openers[found - 1] >= searched[kind] && !fits(tokens_[openers[found - 1]], closer))
                    --found;
                if (found == 0 || openers[found - 1] < searched[kind]) {
                    searched[kind] = closing;
                    break;
                }
                auto& opener = tokens_[openers[found - 1]];
                pair(opener, closer);
                // Openers behind the matched one are dropped, as their pairs would cross this one.
                // The matched one stays while it has marks left.
                openers.resize(opener.text.empty() ? found - 1 : found);
            }
            // What was not used up for closing may still open something further on.
            if (closer.can_open && !closer.text.empty())
                openers.push_back(closing);
        }
        // Runs without a partner go too, so that one inside a link cannot pair with one behind it.
        delimiters_.resize(first);
    }

    static bool fits(Token const& opener, Token const& closer)
    {
        if (opener.text.front() != closer.text.front())
            return false;
        // The "**" in `*a**b*` could both open and close. Lengths that add up to a multiple of three keep it out of the way.
        auto may_be_either = opener.can_close || closer.can_open;
        // Lengths are those written, not what is left. When the sum is a multiple of three and the
        // closer's length is too, so is the opener's, and such runs do pair.
        return !may_be_either || closer.text.front() == '~' || closer.length % 3 == 0 || (opener.length + closer.length) % 3 != 0;
    }

    void pair(Token& opener, Token& closer)
    {
        auto length = opener.text.size() >= 2 && closer.text.size() >= 2 ? 2u : 1u;
        auto style = closer.text.front() == '~' ? &strikethrough : length == 2 ? &strong_emphasis
                                                                               : &emphasis;
        auto span = static_cast<Index>(spans_.size());
        // Pairs are found from the inside out, so a new span goes to the front of the opener's
        // chain and to the back of the closer's. In `***a***` span 0 is strong and span 1 is
        // emphasis: the opener starts 1, 0 and the closer ends 0, 1.
        spans_.push_back({ style, closer.text.substr(0, length), none, std::exchange(opener.last_start, span) });
        (closer.first_end == none ? closer.first_end : spans_[closer.last_end].next_end) = span;
        closer.last_end = span;
        // Marks are used up from the side that faces the styled text, so what remains lies outside
        // it.
        opener.text.remove_suffix(length);
        closer.text.remove_prefix(length);
    }

    std::string_view text_;
    References const& references_;
    std::size_t at_ = 0;
    Index line_ = 0; // line ends so far
    std::size_t counted_ = 0; // up to where
    std::vector<Token> tokens_;
    std::vector<Span> spans_;
    std::vector<std::size_t> delimiters_; // tokens that may start or end a styled run
    std::vector<Bracket> brackets_;
    std::size_t before_last_link_ = 0; // brackets that hold a link already
    std::vector<std::size_t> last_backticks_; // where the last run of each length starts
    HtmlScan html_;
    // A deque, because tokens hold views of these strings, and a vector would move short ones as
    // it grows.
    std::deque<std::string> made_; // texts that differ from what is typed
    // Tokens point to these, so they may not move either.
    std::deque<Container> links_;
};

}

// The handler is first called when the whole text has been read. Links and pictures in its events
// belong to the reader and end with this call.
void parse_inlines(std::string_view text, References const& references, Handler const& handle)
{
    InlineReader reader(text, references);
    reader.read();
    reader.report(handle);
}

}
