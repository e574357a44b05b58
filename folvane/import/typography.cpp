/*
 * Turns typed characters into printed ones, in blocks, in styled runs and in plain strings. Blocks
 * are taken apart down to their runs of inlines; in each run the quotes are turned first, over all
 * its texts joined, and then every text goes by itself through dashes, ellipses and spaces. The
 * passes for plain strings do the real work and keep nothing between calls, apart from the scan
 * that `quotes` sets up for one text. Tying abbreviations to the next word is a separate step that
 * no setting controls.
 */
#include "folvane/import/typography.hpp"

#include "base/match.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <optional>
#include <utility>

namespace folvane::import::typography {

namespace {

using Character = std::optional<char32_t>; // none at the edge of a text

constexpr bool is_digit(Character character) { return character && *character >= U'0' && *character <= U'9'; }
bool is_blank(Character character) { return character && is_white_space(*character); }
bool is_word(Character character) { return character && is_letter_or_digit(*character); }

Character before(std::u32string_view text, std::size_t at) { return at > 0 ? Character(text[at - 1]) : std::nullopt; }
Character behind(std::u32string_view text, std::size_t at) { return at + 1 < text.size() ? Character(text[at + 1]) : std::nullopt; }

// The state of one text while its quotes are turned.
class QuoteScan {
public:
    // Keeps only a view, so the characters must outlive the scan, as `typed` does in `quotes`.
    explicit QuoteScan(std::u32string_view text)
        : text_(text)
        , last_closing_(last_closing(text))
    {
    }

    // Call it once for each position, from the first to the last: whether a quote is open, and
    // whether the last one opened, is carried from call to call.
    char32_t turned(std::size_t at)
    {
        auto typed = text_[at];
        auto written = typed == U'"' ? double_quote(at) : typed == U'\'' ? single_quote(at)
                                                                         : typed;
        // Set after the quote is turned, since `opens` still needs the answer for the character
        // before. In "'Go,' he said" typed with a double quote in front, the single quote opens
        // because the double one just did.
        opened_before_ = written != typed && (written == U'“' || written == U'‘');
        return written;
    }

private:
    char32_t double_quote(std::size_t at)
    {
        // In 6" the mark stays straight. After an opening quote the same mark closes, as behind a
        // quoted sentence that ends in 1920.
        if (is_digit(previous(at)) && !double_open_)
            return U'"'; // inches
        // Only counts the quotes; which way this one turns is for `opens` to say. It must flip
        // first, because the test for a lost vowel reads the new value.
        double_open_ = !double_open_;
        return opens(at) ? U'“' : U'”';
    }

    char32_t single_quote(std::size_t at)
    {
        // Any single quote ends the one that was open, so single quotes do not nest. A new one
        // opens only if no digit follows, which keeps '20s an apostrophe, and if a closing quote
        // still lies ahead.
        auto was_open = std::exchange(single_open_, false);
        auto next = behind(text_, at);
        if (is_digit(previous(at)) && !was_open)
            return next && is_letter(*next) ? U'’' : U'\''; // “the 1920's”, or feet
        // Without a partner it is an apostrophe, as in “’Tis”.
        single_open_ = opens(at) && !is_digit(next) && last_closing_ > at;
        return single_open_ ? U'‘' : U'’';
    }

    // Judges by the characters around the quote, mostly by the one before it. At the start of a
    // text, behind white space or behind an opening mark it opens; behind a letter or a comma it
    // closes.
    bool opens(std::size_t at) const
    {
        constexpr std::u32string_view openers = U"([{‘“¿¡", dashes = U"-–—", apostrophes = U"'’";
        auto character = previous(at);
        if (!character || opened_before_ || is_white_space(*character) || openers.contains(*character))
            return true;
        auto const next = behind(text_, at);
        // A dash may stand before a quote or end one. With a word behind the mark, as in -"Go, it
        // opens; with a blank or nothing there, it closes.
        if (dashes.contains(*character))
            return is_word(next) || (next && openers.contains(*next));
        // “l’“Unità””: an article that has lost its vowel.
        auto const is_elided = text_[at] == U'"' && apostrophes.contains(*character) && is_word(before(text_, at - 1));
        // The third test keeps a second quote of a pair from opening here: the count is odd only
        // when this quote begins a pair.
        return is_elided && is_word(next) && double_open_; // this one counts already
    }

    // Finds the last single quote that could close: no blank before it and no word character
    // behind it. In 'Go,' he said that is the one at 4, so the quote at 0 has a partner.
    static std::size_t last_closing(std::u32string_view text)
    {
        for (auto at = text.size(); at-- > 0;) {
            if (text[at] == U'\'' && !is_blank(before(text, at)) && !is_word(behind(text, at)))
                return at;
        }
        // No position is below 0, so without a candidate no single quote opens and all become
        // apostrophes or feet.
        return 0;
    }

    Character previous(std::size_t at) const { return before(text_, at); }

    std::u32string_view text_;
    std::size_t last_closing_;
    bool double_open_ = false, single_open_ = false;
    bool opened_before_ = false; // the character before was a straight quote, and it opened
};

// The texts of a run in their order. What else bears on a quote is handed over as a text that acts alike.
void visit_texts(ir::Inlines& inlines, auto const& visit)
{
    // The visitor gets a copy, so what it writes there is lost. A line break stands in for blank
    // space, behind which a quote opens; "x" stands in for a word, behind which it closes.
    auto stand_in = [&](std::string text) { visit(text); };
    auto visit_run = Match {
        [&](ir::Str& text) { visit(text.v); },
        [&](ir::Break&) { stand_in("\n"); },
        [&](ir::Mono&) { stand_in("\n"); },
        [](ir::InlineImage&) {},
        [](ir::Note&) {},
        [&](ir::Link& link) { link.c.empty() ? stand_in("x") : visit_texts(link.c, visit); }, // a cross-reference gets its words later
        [&](auto& styled) { visit_texts(styled.c, visit); },
    };
    for (auto& run : inlines)
        std::visit(visit_run, run.kind);
}

// A quote may find its partner behind an italic word, so the run is read as one text.
void turn_quotes(ir::Inlines& inlines)
{
    std::string typed;
    visit_texts(inlines, [&](std::string const& text) { typed += text; });
    auto const turned = quotes(typed);
    if (turned == typed)
        return;
    std::size_t end = 0;
    visit_texts(inlines, [&](std::string& text) {
        auto const start = end;
        // Counts characters and not bytes: a straight quote has one byte and a curly one three,
        // but each character is turned into exactly one.
        for (auto left = character_count(text); left > 0; --left)
            next_character(turned, end);
        text = turned.substr(start, end - start);
    });
}

std::string dashes_dots_and_spaces(std::string written, Typography typography)
{
    // The wider passes also turn double hyphens, so the typewriter pass runs only when neither is
    // wanted.
    if (typography.dashes || typography.guess_loose_hyphens)
        written = dashes(written, typography.guess_loose_hyphens ? LooseHyphens::Guess : LooseHyphens::Keep);
    else if (typography.typewriter_dashes)
        written = typewriter_dashes(written);
    if (typography.ellipses)
        written = ellipses(written);
    // Comes last to catch the blanks that `dashes` adds: a guessed "word-  word" gets one before
    // the dash and still has two behind it.
    if (typography.spaces)
        written = spaces(written);
    return written;
}

constexpr std::string_view abbreviations[] = {
    "Adm.", "Apr.", "Aug.", "Bros.", "Capt.", "Ch.", "Co.", "Col.", "Corp.", "Dec.", "Dept.", "Dr.", "Feb.", "Fig.",
    "Fr.", "Gen.", "Gov.", "Hon.", "Inc.", "Jan.", "Jr.", "Jul.", "Jun.", "Lt.", "Maj.", "Mar.", "Mr.", "Mrs.", "Ms.",
    "Msgr.", "Mx.", "No.", "Nos.", "Nov.", "Oct.", "Pres.", "Prof.", "Rep.", "Rev.", "Sen.", "Sep.", "Sept.", "Sgt.",
    "Sr.", "St.", "Ste.", "Univ.", "Vol.", "al.", "art.", "bk.", "ca.", "cf.", "ch.", "chap.", "chaps.", "e.g.", "ed.",
    "eds.", "fig.", "figs.", "fol.", "fols.", "i.e.", "p.", "pp.", "sec.", "viz.", "vol.", "vs."
};
// `is_abbreviation` searches by halves, which needs this order. It is by bytes: capitals come
// before small letters.
static_assert(std::ranges::is_sorted(abbreviations));

// Whether the full stop at `at` ends an abbreviation that stands as a word of its own.
bool ends_abbreviation(std::string_view text, std::size_t at)
{
    auto is_part = [](char byte) { return byte == '.' || (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z'); };
    // No entry has more than five characters before its last stop. Six steps back are enough to
    // make a longer word too long to match, so its tail cannot pass for an abbreviation.
    constexpr std::size_t longest = 6;
    auto start = at;
    while (start > 0 && at - start < longest && is_part(text[start - 1]))
        --start;
    if (!is_abbreviation(text.substr(start, at + 1 - start)))
        return false;
    // Only white space or the start of the text may come before, so one that follows a bracket
    // directly is not tied.
    return start == 0 || is_white_space(previous_character(text, start));
}

void tie_abbreviations(std::string& text)
{
    std::string tied;
    std::size_t copied = 0;
    // The search runs on the untouched text while the result grows in `tied`. For "Mr. Hill" the
    // stop is at 2: "Mr." and the no-break space are written, and copying goes on at 4.
    for (auto stop = text.find(". "); stop != text.npos; stop = text.find(". ", stop + 1)) {
        if (!ends_abbreviation(text, stop))
            continue;
        tied.append(text, copied, stop + 1 - copied).append("\u00A0");
        copied = stop + 2;
    }
    if (copied > 0)
        text = tied.append(text, copied);
}

// Two spaces are one too many also where a style ends between them. Whatever else stands between them parts them: both stay.
void apply_to_texts(ir::Inlines& inlines, Typography typography, bool& follows_space)
{
    auto apply = Match {
        [&](ir::Str& text) {
            text.v = dashes_dots_and_spaces(std::move(text.v), typography);
            // One space is all there can be at the head, since the pass above has just joined
            // them.
            if (typography.spaces && follows_space && text.v.starts_with(' '))
                text.v.erase(0, 1);
            // An empty text changes nothing: the space before it still counts for the run behind
            // it.
            if (!text.v.empty())
                follows_space = text.v.ends_with(' ');
        },
        [&](ir::Break&) { follows_space = false; },
        [&](ir::Mono&) { follows_space = false; },
        [&](ir::InlineImage&) { follows_space = false; },
        [&](ir::Link& link) {
            apply_to_texts(link.c, typography, follows_space);
            follows_space = follows_space && !link.c.empty();
        },
        [&](ir::Note& note) {
            // A note is a text of its own with its own quotes and spaces. The text behind its mark
            // starts without a space before it.
            apply_to_blocks(note.blocks, typography);
            follows_space = false;
        },
        [&](auto& styled) { apply_to_texts(styled.c, typography, follows_space); },
    };
    for (auto& run : inlines)
        std::visit(apply, run.kind);
}

// The spaces at the head of a line of verse are part of the poem.
void keep_indent(ir::Inlines& line, auto const& apply)
{
    // The indent is taken off before the passes, which would shrink it to one space, and put back
    // afterwards. A line of nothing but spaces is all indent. The pointer stays good because the
    // passes change texts but neither add nor remove runs.
    auto* const first = line.empty() ? nullptr : std::get_if<ir::Str>(&line.front().kind);
    auto const indent = first ? std::min(first->v.find_first_not_of(' '), first->v.size()) : 0;
    if (indent > 0)
        first->v.erase(0, indent);
    apply(line);
    if (indent > 0)
        first->v.insert(0, indent, ' ');
}

}

Typography settings(TomlTable const& book_file)
{
    struct Switch {
        std::string_view key;
        bool Typography::*value;
    };
    constexpr Switch switches[] = {
        { "quotes", &Typography::quotes },
        { "spaces", &Typography::spaces },
        { "typewriter_dashes", &Typography::typewriter_dashes },
        { "dashes", &Typography::dashes },
        { "ellipses", &Typography::ellipses },
        { "guess_loose_hyphens", &Typography::guess_loose_hyphens },
    };
    // Starts from the defaults, so a missing table or key leaves them in force.
    Typography typography;
    auto table = toml_member<TomlTable>(book_file, "typography");
    if (!table)
        return typography;
    for (auto const& [key, value] : switches) {
        if (auto wanted = toml_member<bool>(*table, key))
            typography.*value = *wanted;
    }
    return typography;
}

void apply_to_section(ir::Section& section, Typography typography)
{
    apply_to_blocks(section.blocks, typography);
    // A missing title stays missing. Titles are plain strings, so they take the passes without the
    // joining of runs.
    for (auto* title : { &section.title, &section.subtitle })
        if (*title)
            *title = apply_to_text(**title, typography);
}

void apply_to_blocks(ir::Blocks& blocks, Typography typography)
{
    // The two switches left out are off by default. A new switch that is on by default must be
    // turned off here, or this way out is never taken.
    constexpr Typography nothing { .quotes = false, .spaces = false, .typewriter_dashes = false, .ellipses = false };
    if (typography == nothing)
        return;
    // Each paragraph, line of verse or caption is a run by itself. A quote left open in one does
    // not reach the next, so a speech may open again in every paragraph.
    auto run = [&](ir::Inlines& inlines) { apply_to_inlines(inlines, typography); };
    auto optional_run = [&](std::optional<ir::Inlines>& inlines) {
        if (inlines)
            run(*inlines);
    };
    auto row = [&](ir::Row& cells) {
        for (auto& cell : cells)
            apply_to_blocks(cell, typography);
    };
    // There is no case for other kinds, so a new kind of block does not compile until it is
    // decided here.
    auto apply = Match {
        [&](ir::Para& para) { run(para.c); },
        [&](ir::Heading& heading) { run(heading.c); },
        [&](ir::BlockQuote& quote) {
            apply_to_blocks(quote.blocks, typography);
            optional_run(quote.attribution);
        },
        [&](ir::Verse& verse) {
            for (auto& line : verse.lines)
                keep_indent(line, run);
        },
        [&](ir::List& list) {
            for (auto& item : list.items)
                apply_to_blocks(item, typography);
        },
        [&](ir::Image& image) { optional_run(image.caption); },
        [&](ir::Plate& plate) { optional_run(plate.caption); },
        [&](ir::Table& table) {
            row(table.header);
            std::ranges::for_each(table.rows, row);
            optional_run(table.caption);
        },
        [&](ir::Written& written) { apply_to_blocks(written.blocks, typography); },
        [&](ir::Aligned& aligned) { apply_to_blocks(aligned.blocks, typography); },
        [&](ir::Aside& aside) {
            optional_run(aside.title);
            apply_to_blocks(aside.blocks, typography);
        },
        [](ir::SceneBreak&) {},
        [](ir::Code&) {},
        [](ir::Messages&) {}, // they show what was typed into a phone
        [](ir::PageBreak&) {},
    };
    for (auto& block : blocks)
        std::visit(apply, block.kind);
}

std::string apply_to_text(std::string_view text, Typography typography)
{
    return dashes_dots_and_spaces(typography.quotes ? quotes(text) : std::string(text), typography);
}

void apply_to_inlines(ir::Inlines& inlines, Typography typography)
{
    // Must see the whole run, whereas the passes behind it look at one text at a time.
    if (typography.quotes)
        turn_quotes(inlines);
    auto follows_space = false;
    apply_to_texts(inlines, typography, follows_space);
}

std::string quotes(std::string_view text)
{
    // A text without straight quotes comes back as it is; curly ones are never changed.
    if (text.find_first_of("\"'") == text.npos)
        return std::string(text);
    auto typed = characters_of(text);
    QuoteScan scan(typed);
    std::string written;
    written.reserve(text.size());
    for (std::size_t at = 0; at < typed.size(); ++at)
        append_character(written, scan.turned(at));
    return written;
}

std::string dashes(std::string_view text, LooseHyphens loose_hyphens)
{
    if (!text.contains('-'))
        return std::string(text);
    auto typed = characters_of(text);
    std::string written;
    written.reserve(text.size());
    for (std::size_t at = 0; at < typed.size(); ++at) {
        if (typed[at] != U'-') {
            append_character(written, typed[at]);
            continue;
        }
        // However many hyphens follow each other, they make one long dash.
        if (behind(typed, at) == U'-') {
            written += "—";
            while (behind(typed, at) == U'-')
                ++at;
            continue;
        }
        // At the edge of the text there is no neighbour, which is neither blank nor word, so a
        // single hyphen there stays.
        auto left = before(typed, at), right = behind(typed, at);
        auto guess = loose_hyphens == LooseHyphens::Guess;
        // "10-12" and "a - b" get the short dash. The guesses add only the missing blank: "word-
        // word" and "word -word" both become "word – word".
        if ((is_digit(left) && is_digit(right)) || (is_blank(left) && is_blank(right)))
            written += "–";
        else if (guess && is_word(left) && is_blank(right))
            written += " –";
        else if (guess && is_blank(left) && is_word(right))
            written += "– ";
        else
            written += '-';
    }
    return written;
}

std::string typewriter_dashes(std::string_view text)
{
    std::string written;
    written.reserve(text.size());
    // Going byte by byte is fine in UTF-8, where a hyphen is never part of a longer character.
    for (std::size_t at = 0; at < text.size();) {
        auto end = std::min(text.find_first_not_of('-', at), text.size());
        if (end - at >= 2) {
            written += "—";
            at = end;
        } else
            written += text[at++];
    }
    return written;
}

std::string ellipses(std::string_view text)
{
    std::string written;
    written.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        if (text[at] != '.') {
            written += text[at++];
            continue;
        }
        // The dots may stand apart by one space each.
        auto end = at + 1;
        // Counts the whole row before deciding. Exactly three dots become the one character, also
        // when typed ". . ."; two or four are copied as typed, blanks included.
        for (auto dots = 1;; ++dots) {
            auto next = text.substr(end, 2);
            if (next.starts_with('.'))
                end += 1;
            else if (next == " .")
                end += 2;
            else {
                written += dots == 3 ? "…" : text.substr(at, end - at);
                break;
            }
        }
        at = end;
    }
    return written;
}

std::string spaces(std::string_view text)
{
    std::string written;
    written.reserve(text.size());
    for (auto character : text) {
        // Only the plain space counts, so no-break spaces stay. The first of several is kept, also
        // at the head of the text.
        if (character != ' ' || !written.ends_with(' '))
            written += character;
    }
    return written;
}

std::string untie_abbreviations(std::string_view text)
{
    constexpr std::string_view no_break_space = "\u00A0";
    std::string untied;
    for (std::size_t at = 0; at < text.size();) {
        auto space = std::min(text.find(no_break_space, at), text.size());
        untied += text.substr(at, space - at);
        at = std::min(space + no_break_space.size(), text.size());
        // Looks at what is already written, where the abbreviation now ends. A no-break space
        // behind anything else is the author's own and stays.
        if (space < text.size())
            untied += untied.ends_with('.') && ends_abbreviation(untied, untied.size() - 1) ? " " : no_break_space;
    }
    return untied;
}

bool is_abbreviation(std::string_view word) { return std::ranges::binary_search(abbreviations, word); }

ir::Inlines tie_abbreviations(ir::Inlines inlines)
{
    // `kept` counts the runs of the result, which are packed at the front of the same vector.
    // Text, text, code, text leaves three: the second text joins the first, and the others move
    // down by one.
    std::size_t kept = 0;
    for (std::size_t next = 0; next < inlines.size(); ++next) {
        auto text = std::get_if<ir::Str>(&inlines[next].kind);
        auto last = kept > 0 ? std::get_if<ir::Str>(&inlines[kept - 1].kind) : nullptr;
        if (text && last)
            last->v += text->v;
        else if (kept++ != next)
            inlines[kept - 1] = std::move(inlines[next]);
    }
    inlines.resize(kept);
    // Comes after the joining, since "Mr." and the space behind it may have been in two texts.
    // Styled runs are not entered; what they hold needs a call of its own.
    for (auto& run : inlines) {
        if (auto text = std::get_if<ir::Str>(&run.kind))
            tie_abbreviations(text->v);
    }
    return inlines;
}

}
