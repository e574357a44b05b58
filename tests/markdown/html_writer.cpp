/*
 * Turns the parser's stream of events into one string of HTML: html_of runs the parser, and each
 * event goes to a writer that appends to its html. Containers arrive as a start and an end with
 * their content in between, so the tags nest as the events do and the writer needs no stack.
 * Between events it relies on the text so far, the tag name for the current table cells and the
 * count of open pictures, which switches inline tags off. Text and addresses are escaped as they
 * are added, while raw HTML is copied as it is.
 */
#include "tests/markdown/html_writer.hpp"

#include "base/match.hpp"
#include "folvane/import/markdown/parser.hpp"

#include <array>
#include <charconv>

namespace folvane::import::markdown {

namespace {

// Looks at each input byte once, so the ampersands it writes are not escaped again. Bytes of
// longer UTF-8 sequences fall to the default and stay whole.
std::string escaped(std::string_view text)
{
    std::string html;
    for (auto byte : text) {
        switch (byte) {
        case '&':
            html += "&amp;";
            break;
        case '<':
            html += "&lt;";
            break;
        case '>':
            html += "&gt;";
            break;
        case '"':
            html += "&quot;";
            break;
        default:
            html += byte;
        }
    }
    return html;
}

// '%' counts as plain, so an address that already holds %20 keeps it. Bytes outside the set become
// % and two hex digits: é is C3 A9 in UTF-8 and comes out as %C3%A9. HTML escaping comes last, so
// a plain & ends as &amp;.
std::string escaped_address(std::string_view address)
{
    constexpr std::string_view plain = "abcdefghijklmnopqrstuvwxyzABCDEFGHIJKLMNOPQRSTUVWXYZ0123456789;/?:@&=+$,-_.!~*'()#%";
    constexpr std::string_view digits = "0123456789ABCDEF";
    std::string encoded;
    for (auto byte : address) {
        // Where char is signed, a byte such as C3 is negative; without the casts it would index
        // outside digits.
        if (plain.contains(byte))
            encoded += byte;
        else
            encoded.append({ '%', digits[static_cast<unsigned char>(byte) / 16], digits[static_cast<unsigned char>(byte) % 16] });
    }
    return escaped(encoded);
}

class HtmlWriter {
public:
    void handle_event(Event const& event)
    {
        auto write = Match {
            [&](Start const& start) { open(start.container); },
            [&](End const& end) { close(end.container); },
            [&](Text const& text) { html += escaped(text.text); },
            [&](InlineCode const& code) { add(tag("code"), escaped(code.text), tag("/code")); },
            [&](Html const& raw) { add(raw.text); },
            [&](NoteReference const& note) { add("<sup>", escaped(note.label), "</sup>"); },
            [&](SoftBreak const&) { html += '\n'; },
            [&](HardBreak const&) { add(tag("br /"), "\n"); },
            [&](ThematicBreak const&) { line("<hr />"); },
        };
        std::visit(write, event);
    }

    std::string html;

private:
    template <typename... Texts> void add(Texts const&... texts) { (html.append(texts), ...); }
    // The description of a picture is plain text.
    std::string tag(std::string_view name) const { return pictures > 0 ? "" : "<" + std::string(name) + ">"; }
    void start_line()
    {
        // Adds nothing at the very start or right after a line end, so two neighbouring blocks can
        // both ask for a new line without leaving an empty one between them.
        if (!html.empty() && !html.ends_with('\n'))
            html += '\n';
    }
    void line(std::string_view text)
    {
        start_line();
        add(text, "\n");
    }

    static std::string title(std::string_view text) { return text.empty() ? "" : " title=\"" + escaped(text) + "\""; }

    void open(Container const& container)
    {
        auto write = Match {
            [&](Paragraph const& paragraph) {
                // A tight paragraph writes no tag, so the text of a list item follows <li> on the
                // same line.
                if (!paragraph.is_tight)
                    start_line(), add("<p>");
            },
            [&](Heading const& heading) { start_line(), add("<h", std::to_string(heading.level), ">"); },
            [&](Quote const&) { line("<blockquote>"); },
            [&](List const& list) { line(!list.start ? "<ul>" : *list.start == 1 ? "<ol>"
                                                                                 : "<ol start=\"" + std::to_string(*list.start) + "\">"); },
            [&](Item const&) { add("<li>"); },
            [&](CodeBlock const& code) {
                // The first word of the info string names the language: "toml numbered" gives
                // toml. Without a space find returns npos and substr keeps the whole string.
                auto language = code.info.value_or("");
                language = language.substr(0, language.find(' '));
                start_line(), add("<pre><code", language.empty() ? "" : " class=\"language-" + escaped(language) + "\"", ">");
            },
            [&](HtmlBlock const&) { start_line(); },
            [&](NoteDefinition const& note) { line("<aside id=\"" + escaped(note.label) + "\">"); },
            [&](Table const& table) { line("<table>"), columns = table.columns; },
            [&](TableHead const&) { line("<thead>"), cell = "th"; },
            [&](TableRow const&) { line("<tr>"), cell = "td"; },
            [&](TableCell const&) { start_line(), add("<", cell, ">"); },
            [&](Emphasis const&) { add(tag("em")); },
            [&](StrongEmphasis const&) { add(tag("strong")); },
            [&](Strikethrough const&) { add(tag("del")); },
            [&](Link const& link) { add(tag("a href=\"" + escaped_address(link.address) + "\"" + title(link.title))); },
            [&](Picture const& picture) {
                // The outermost picture alone writes a tag. One inside its description adds just
                // its text to the alt attribute that is still open.
                if (pictures++ == 0)
                    add("<img src=\"", escaped_address(picture.address), "\" alt=\"");
            },
        };
        std::visit(write, container);
    }

    void close(Container const& container)
    {
        auto write = Match {
            [&](Paragraph const& paragraph) { add(paragraph.is_tight ? "" : "</p>\n"); },
            [&](Heading const& heading) { add("</h", std::to_string(heading.level), ">\n"); },
            [&](Quote const&) { line("</blockquote>"); },
            [&](List const& list) { line(list.start ? "</ol>" : "</ul>"); },
            [&](Item const&) { add("</li>\n"); },
            [&](CodeBlock const&) { add("</code></pre>\n"); },
            [&](HtmlBlock const&) { start_line(); },
            [&](NoteDefinition const&) { line("</aside>"); },
            [&](Table const&) { line("</table>"); },
            [&](TableHead const&) { line("</thead>"); },
            [&](TableRow const&) { line("</tr>"); },
            [&](TableCell const&) { add("</", cell, ">\n"); },
            [&](Emphasis const&) { add(tag("/em")); },
            [&](StrongEmphasis const&) { add(tag("/strong")); },
            [&](Strikethrough const&) { add(tag("/del")); },
            [&](Link const&) { add(tag("/a")); },
            [&](Picture const& picture) {
                // Counting down before the test closes the alt attribute once, at the end of the
                // outermost picture. The title has to wait until here because it goes behind the
                // alt text.
                if (--pictures == 0)
                    add("\"", title(picture.title), " />");
            },
        };
        std::visit(write, container);
    }

    int pictures = 0; // open ones
    // th or td, as set by the last head or row to open. Cells use it for both their tags, so a
    // head's cells must come before the first row opens.
    std::string cell;
    std::vector<Alignment> columns;
};

}

std::string html_of(std::string_view text)
{
    HtmlWriter writer;
    parse(text, [&](Event const& event) { writer.handle_event(event); });
    // A member of a local variable is not moved on return by itself; without std::move the whole
    // text would be copied.
    return std::move(writer.html);
}

}
