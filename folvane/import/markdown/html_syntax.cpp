/*
 * Finds where HTML written inside Markdown starts and ends, and what of it can be read as text.
 * The small readers share a position `at` and move it past what they accept; end_of_tag puts them
 * together for one tag, and HtmlScan adds comments and other bracketed pieces. The block functions
 * judge one line at a time, first for the kind that opens a block, then for its end.
 * paragraphs_of_html walks a whole block instead, taking each piece that HtmlScan recognises as a
 * unit. An HtmlScan remembers failures, so it has to be asked from the front of its text to the
 * back.
 */
#include "folvane/import/markdown/html_syntax.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/markdown/references.hpp"

#include <algorithm>
#include <utility>

namespace folvane::import::markdown {

namespace {

constexpr bool is_letter(char byte) { return (byte >= 'a' && byte <= 'z') || (byte >= 'A' && byte <= 'Z'); }
constexpr bool is_digit(char byte) { return byte >= '0' && byte <= '9'; }
constexpr bool is_space(char byte) { return byte == ' ' || byte == '\t' || byte == '\n'; }

// The place of an entry in the table below is also its place in HtmlScan::never_closes_, so a new
// entry needs a larger array there.
struct Bracketed {
    std::string_view opening, closing;
};
// The longer openings come first.
constexpr Bracketed bracketed[] = { { "<!--", "-->" }, { "<![CDATA[", "]]>" }, { "<!", ">" }, { "<?", "?>" } };

constexpr std::string_view verbatim_tags[] = { "pre", "script", "style", "textarea" };
constexpr std::string_view block_tags[] = {
    "address", "article", "aside", "base", "basefont", "blockquote", "body", "caption", "center", "col", "colgroup", "dd", "details",
    "dialog", "dir", "div", "dl", "dt", "fieldset", "figcaption", "figure", "footer", "form", "frame", "frameset", "h1", "h2", "h3",
    "h4", "h5", "h6", "head", "header", "hr", "html", "iframe", "legend", "li", "link", "main", "menu", "menuitem", "nav", "noframes",
    "ol", "optgroup", "option", "p", "param", "search", "section", "summary", "table", "tbody", "td", "tfoot", "th", "thead", "title",
    "tr", "track", "ul"
};
// Both tables are looked up by binary search, which could miss a tag if they were out of order.
static_assert(std::ranges::is_sorted(verbatim_tags) && std::ranges::is_sorted(block_tags));

void skip_spaces(std::string_view text, std::size_t& at)
{
    while (at < text.size() && is_space(text[at]))
        ++at;
}

// Gives an empty name and leaves `at` alone when no letter stands there; end_of_tag takes that for
// "no tag".
std::string_view read_tag_name(std::string_view text, std::size_t& at)
{
    auto start = at;
    if (at < text.size() && is_letter(text[at])) {
        while (at < text.size() && (is_letter(text[at]) || is_digit(text[at]) || text[at] == '-'))
            ++at;
    }
    return text.substr(start, at - start);
}

// Fails without moving `at` when a quote never closes or an unquoted value has no length, as in
// `a=>`. Quotes are skipped as part of the value, so attribute_of has to take them off.
bool skip_attribute_value(std::string_view text, std::size_t& at)
{
    if (at >= text.size())
        return false;
    if (text[at] == '"' || text[at] == '\'') {
        auto end = text.find(text[at], at + 1);
        at = end == text.npos ? at : end + 1;
        return end != text.npos;
    }
    auto end = std::min(text.find_first_of(" \t\n\"'=<>`", at), text.size());
    return std::exchange(at, end) < end;
}

// The attributes of an opening tag, each after white space.
bool skip_attributes(std::string_view text, std::size_t& at)
{
    for (;;) {
        auto next = at;
        skip_spaces(text, next);
        if (next == at || next >= text.size() || !(is_letter(text[next]) || text[next] == '_' || text[next] == ':'))
            return true;
        while (next < text.size() && (is_letter(text[next]) || is_digit(text[next]) || std::string_view("_.:-").contains(text[next])))
            ++next;
        // Stops behind the name, not behind the spaces that are looked over for a "=". In `<a b
        // c>` the space after "b" is thus still there to part it from "c".
        at = next;
        skip_spaces(text, next);
        if (next < text.size() && text[next] == '=') {
            skip_spaces(text, ++next);
            if (!skip_attribute_value(text, next))
                return false;
            at = next;
        }
    }
}

// A closing tag may hold only a name and spaces, so neither `</a b>` nor `</a/>` is a tag.
std::optional<std::size_t> end_of_tag(std::string_view text, std::size_t start)
{
    auto at = start + 1;
    auto closing = at < text.size() && text[at] == '/';
    at += closing;
    if (read_tag_name(text, at).empty() || (!closing && !skip_attributes(text, at)))
        return {};
    skip_spaces(text, at);
    if (!closing && at < text.size() && text[at] == '/')
        ++at;
    return at < text.size() && text[at] == '>' ? std::optional(at + 1) : std::nullopt;
}

}

std::optional<std::size_t> HtmlScan::end_of_bracketed(std::size_t start)
{
    auto rest = text_.substr(start);
    auto kind = std::ranges::find_if(bracketed, [&](auto const& kind) { return rest.starts_with(kind.opening); });
    auto index = static_cast<std::size_t>(kind - std::begin(bracketed));
    if (kind == std::end(bracketed) || never_closes_[index])
        return {};
    // Without a letter behind it this is no declaration, and never_closes_ is not touched.
    if (kind->opening == "<!" && (rest.size() < 3 || !is_letter(rest[2])))
        return {};
    // "<!-->" and "<!--->" are comments too.
    auto inside = start + (kind->opening == "<!--" ? 2 : kind->opening.size());
    auto end = text_.find(kind->closing, inside);
    // What does not close from here on cannot close from a later start either. For an earlier
    // start this would not hold.
    never_closes_[index] = end == text_.npos;
    return end == text_.npos ? std::nullopt : std::optional(end + kind->closing.size());
}

std::optional<std::size_t> HtmlScan::end_of(std::size_t start)
{
    auto next = start + 1 < text_.size() ? text_[start + 1] : '\0';
    return next == '!' || next == '?' ? end_of_bracketed(start) : end_of_tag(text_, start);
}

std::optional<HtmlBlockKind> html_block_start(std::string_view line)
{
    if (line.starts_with("<!--"))
        return HtmlBlockKind::Comment;
    if (line.starts_with("<?"))
        return HtmlBlockKind::Instruction;
    if (line.starts_with("<![CDATA["))
        return HtmlBlockKind::CharacterData;
    if (line.starts_with("<!"))
        return line.size() > 2 && is_letter(line[2]) ? std::optional(HtmlBlockKind::Declaration) : std::nullopt;

    auto closing = line.starts_with("</");
    // The first byte is taken for "<" without a look, and an empty line would make substr throw,
    // so the caller has to rule out both.
    std::size_t at = closing ? 2 : 1;
    auto name = ascii_lower_case(read_tag_name(line, at));
    auto rest = line.substr(at);
    // The end of the line ends a name too, so a "<div" whose attributes follow on the next line
    // opens a block.
    auto name_ends = rest.empty() || is_space(rest.front()) || rest.front() == '>';
    auto is_verbatim = std::ranges::binary_search(verbatim_tags, name);
    if (is_verbatim && !closing && name_ends)
        return HtmlBlockKind::Verbatim;
    if (std::ranges::binary_search(block_tags, name) && (name_ends || rest.starts_with("/>")))
        return HtmlBlockKind::BlockTag;
    auto end = end_of_tag(line, 0);
    // Here the tag has to be complete on its line. `</pre>` gets this far and is turned away by
    // is_verbatim, so it opens no block.
    if (end && !is_verbatim && line.find_first_not_of(" \t", *end) == line.npos)
        return HtmlBlockKind::LoneTag;
    return {};
}

bool ends_at_blank_line(HtmlBlockKind kind) { return kind == HtmlBlockKind::BlockTag || kind == HtmlBlockKind::LoneTag; }

bool ends_html_block(HtmlBlockKind kind, std::string_view line)
{
    switch (kind) {
    case HtmlBlockKind::Verbatim: {
        auto lower = ascii_lower_case(line);
        // Any of the four closing tags will do: a block begun by <script> also ends at a line with
        // </style>.
        return std::ranges::any_of(verbatim_tags, [&](auto tag) { return lower.contains("</" + std::string(tag) + ">"); });
    }
    case HtmlBlockKind::Comment:
        return line.contains("-->");
    case HtmlBlockKind::Instruction:
        return line.contains("?>");
    case HtmlBlockKind::Declaration:
        return line.contains('>');
    case HtmlBlockKind::CharacterData:
        return line.contains("]]>");
    case HtmlBlockKind::BlockTag:
    case HtmlBlockKind::LoneTag:
        return false;
    }
    return false;
}

std::string tag_name(std::string_view html)
{
    std::size_t at = html.starts_with("</") ? 2 : 1;
    return ascii_lower_case(read_tag_name(html, at));
}

// `name` has to be in lower case, since only the names in the tag are lowered. The first attribute
// of that name counts, and a value that cannot be read ends the search.
std::string attribute_of(std::string_view tag, std::string_view name)
{
    std::size_t at = 1;
    read_tag_name(tag, at);
    while (at < tag.size()) {
        skip_spaces(tag, at);
        auto const start = at;
        at = std::min(tag.find_first_of(" \t\n=/>", at), tag.size());
        auto const found = ascii_lower_case(tag.substr(start, at - start));
        skip_spaces(tag, at);
        if (at >= tag.size() || tag[at] != '=') {
            // At a "/" or ">" the name is empty and the loop would stand still, so that byte is
            // stepped over.
            if (at == start && at < tag.size()) // no name begins with this
                ++at;
            continue;
        }
        skip_spaces(tag, ++at);
        auto const value = at;
        if (!skip_attribute_value(tag, at))
            return {};
        auto const written = tag.substr(value, at - value);
        auto const is_quoted = written.starts_with('"') || written.starts_with('\'');
        if (found == name)
            return unescape(is_quoted ? written.substr(1, written.size() - 2) : written);
    }
    return {};
}

std::vector<HtmlParagraph> paragraphs_of_html(std::string_view text)
{
    constexpr std::string_view unread_tags[] = { "script", "style", "template", "title" };
    std::vector<HtmlParagraph> found;
    HtmlParagraph open;
    std::size_t line = 0;
    auto const close = [&] {
        if (!trim(open.text).empty())
            found.push_back(std::move(open));
        // Moving leaves the line numbers as they were and the string in an unspecified state, so
        // the next paragraph gets a fresh start.
        open = {};
    };
    auto const add = [&](std::string_view more) {
        if (trim(open.text).empty()) {
            open.text.clear();
            open.first_line = line;
        }
        open.text += more;
        open.end_line = line + 1;
    };

    HtmlScan scan(text);
    std::string lower; // when it is needed
    for (std::size_t at = 0; at < text.size();) {
        auto const end = text[at] == '<' ? scan.end_of(at) : std::nullopt;
        if (end) {
            auto const html = text.substr(at, *end - at);
            auto const name = tag_name(html);
            auto next = *end;
            if (is_page_break(html)) {
                close();
                found.push_back({ {}, line, line + 1, true });
            } else if (std::ranges::binary_search(unread_tags, name) && !html.starts_with("</")) {
                // This has to be asked before the block tags, as "script", "style" and "title" are
                // in those tables too. The paragraph is not closed, so text on both sides of a
                // script stays together.
                if (lower.empty())
                    lower = ascii_lower_case(text);
                auto const closing = lower.find("</" + name, next);
                // Without a closing tag only the opening one is skipped. If the closing tag lacks
                // its ">", size - 1 plus one takes `next` to the end of the text.
                next = closing == text.npos ? next : std::min(text.find('>', closing), text.size() - 1) + 1;
            } else if (std::ranges::binary_search(block_tags, name) || std::ranges::binary_search(verbatim_tags, name)) {
                close();
            } else if (!name.empty()) {
                // A comment has no name and gets past all branches: it leaves no text and parts
                // nothing.
                add(html);
            }
            // Counted only now, so that a tag over several lines was added with the line on which
            // it starts.
            line += static_cast<std::size_t>(std::ranges::count(text.substr(at, next - at), '\n'));
            open.end_line = line + 1;
            at = next;
        } else if (text[at] == '\n') {
            ++line;
            // If another line end follows the indentation, the line was blank. That line end is
            // left for the next round, which counts it.
            at = std::min(text.find_first_not_of(" \t", at + 1), text.size());
            if (at < text.size() && text[at] == '\n')
                close();
            else if (!open.text.empty())
                open.text += '\n';
        } else {
            // Searching from at + 1 lets a "<" that starts no tag pass as text; from `at` the loop
            // would never move.
            auto const stop = std::min(text.find_first_of("<\n", at + 1), text.size());
            // Blanks cannot begin a paragraph but are kept inside one, as between `<b>a</b>
            // <i>b</i>`.
            if (auto const words = text.substr(at, stop - at); !open.text.empty() || !trim(words).empty())
                add(words);
            at = stop;
        }
    }
    close();
    return found;
}

}
