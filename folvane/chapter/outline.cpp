/*
 * Turns a tree of blocks into indented plain text, with one or more lines for each block and what
 * it contains one or two levels further in. Outline walks the blocks and calls itself for nested
 * ones, while inline_text and inlines_text flatten the runs inside a block into one string. A note
 * holds blocks again, so inline_text leads back to outline and starts a new Outline for them. The
 * only state is the text that one Outline object gathers during one call.
 */
#include "folvane/chapter.hpp"

#include "base/match.hpp"
#include "base/text.hpp"

#include <string>

namespace folvane::chapter {

namespace {

// Declared ahead because inline_text and inlines_text call each other for styles within styles.
std::string inlines_text(ir::Inlines const& inlines);

std::string inline_text(ir::Inline const& run)
{
    auto styled = [](std::string_view style, ir::Inlines const& c) { return std::string(style) + "(" + inlines_text(c) + ")"; };
    // A style wraps its content by name, so bold around italic “a” gives strong(em(a)). Line ends
    // inside words become ␊ and real breaks ⏎, which keeps a block's words on one line and the two
    // apart. A note's outline loses its last line end and joins the others with “; ”: two
    // paragraphs give note(paragraph “a”; paragraph “b”). There is no case for other kinds, so a
    // new kind of run does not compile until it gets one.
    auto text = Match {
        [](ir::Str const& str) { return replace_all(str.v, "\n", "␊"); },
        [](ir::Break const&) { return std::string("⏎"); },
        [&](ir::Emph const& run) { return styled("em", run.c); },
        [&](ir::Strong const& run) { return styled("strong", run.c); },
        [&](ir::SmallCaps const& run) { return styled("smallcaps", run.c); },
        [&](ir::Underline const& run) { return styled("underline", run.c); },
        [&](ir::Strike const& run) { return styled("strike", run.c); },
        [&](ir::Sup const& run) { return styled("sup", run.c); },
        [&](ir::Sub const& run) { return styled("sub", run.c); },
        [&](ir::Mono const& run) { return styled("code", run.c); },
        [&](ir::Link const& link) { return styled("link[" + link.href + "]", link.c); },
        [](ir::InlineImage const& picture) { return "picture[" + picture.src + "](" + picture.alt + ")"; },
        [](ir::Note const& note) { return "note(" + replace_all(trim(outline(note.blocks)), "\n", "; ") + ")"; },
    };
    return std::visit(text, run.kind);
}

std::string inlines_text(ir::Inlines const& inlines)
{
    std::string text;
    for (auto const& run : inlines)
        text += inline_text(run);
    return text;
}

class Outline {
public:
    std::string text;

    void add(ir::Blocks const& blocks, std::size_t depth)
    {
        for (auto const& block : blocks)
            add(block, depth);
    }

private:
    // Two spaces for each level: depth 2 starts with four.
    void line(std::size_t depth, std::string const& words) { text += std::string(depth * 2, ' ') + words + "\n"; }

    // These three helpers bring their own leading space and give nothing for a missing value, so
    // callers can append them without a check. An attribution “Anna” becomes ` by “Anna”`.
    static std::string quoted(ir::Inlines const& inlines) { return " “" + inlines_text(inlines) + "”"; }
    static std::string quoted(std::optional<ir::Inlines> const& inlines, std::string_view what) { return inlines ? " " + std::string(what) + quoted(*inlines) : ""; }
    static std::string named(std::optional<std::string> const& name) { return name ? " #" + *name : ""; }

    void add(ir::Block const& block, std::size_t depth)
    {
        auto add_block = Match {
            [&](ir::Para const& para) { line(depth, "paragraph" + (para.role == "body" ? "" : " " + para.role) + quoted(para.c)); },
            [&](ir::Heading const& heading) {
                // Level 2 with the words “One” and the id one gives `heading 2 “One” #one`;
                // classes and attributes follow on the same line.
                auto words = "heading " + std::to_string(heading.level) + quoted(heading.c);
                words += heading.id.empty() ? "" : " #" + heading.id;
                for (auto const& name : heading.classes)
                    words += " ." + name;
                for (auto const& [key, value] : heading.attrs)
                    words += " " + key + "=" + value;
                line(depth, words);
            },
            [&](ir::SceneBreak const& scene_break) { line(depth, "scene break" + (scene_break.style ? " " + *scene_break.style : "")); },
            [&](ir::BlockQuote const& quote) {
                line(depth, "quotation" + quoted(quote.attribution, "by"));
                add(quote.blocks, depth + 1);
            },
            [&](ir::Verse const& verse) {
                line(depth, "verse");
                for (auto const& words : verse.lines)
                    line(depth + 1, "line" + quoted(words));
            },
            [&](ir::List const& list) {
                // The start number is only told for an ordered list, since it says nothing about
                // the other kind.
                line(depth, list.ordered ? "list from " + std::to_string(list.start) : "list");
                for (auto const& item : list.items) {
                    line(depth + 1, "item");
                    // An item holds blocks of its own, so they stand two levels below the list,
                    // under their “item” line.
                    add(item, depth + 2);
                }
            },
            [&](ir::Image const& image) {
                line(depth, "picture " + image.src + " “" + image.alt + "”" + quoted(image.caption, "caption") + named(image.label) + (image.full_page ? " full page" : "") + (image.width ? " " + std::to_string(*image.width) + "% wide" : ""));
            },
            [&](ir::Plate const& plate) { line(depth, "plate " + plate.src + " “" + plate.alt + "”" + quoted(plate.caption, "caption") + named(plate.label)); },
            [&](ir::Code const& code) { line(depth, "code" + (code.lang ? " " + *code.lang : "") + " “" + replace_all(code.text, "\n", "␊") + "”"); },
            [&](ir::Table const& table) {
                line(depth, "table" + (table.align ? " " + join(*table.align, " ") : "") + quoted(table.caption, "caption") + named(table.id));
                add_row(table.header, "header", depth + 1);
                for (auto const& row : table.rows)
                    add_row(row, "row", depth + 1);
            },
            [&](ir::Messages const& messages) {
                line(depth, "conversation");
                for (auto const& message : messages.items)
                    line(depth + 1, "message" + (message.from.empty() ? "" : " from " + message.from) + quoted(message.c));
            },
            [&](ir::Written const& written) {
                line(depth, "written");
                add(written.blocks, depth + 1);
            },
            [&](ir::Aligned const& aligned) {
                line(depth, "aligned " + aligned.how);
                add(aligned.blocks, depth + 1);
            },
            [&](ir::Aside const& aside) {
                line(depth, "aside " + aside.kind + quoted(aside.title, "title"));
                add(aside.blocks, depth + 1);
            },
            [&](ir::PageBreak const&) { line(depth, "page break"); },
        };
        std::visit(add_block, block.kind);
    }

    void add_row(ir::Row const& row, std::string const& name, std::size_t depth)
    {
        // A table without a header has an empty header row, which must not leave a “header” line.
        if (row.empty())
            return;
        line(depth, name);
        for (auto const& cell : row) {
            // An empty cell still gets its line, so the columns can be counted.
            line(depth + 1, "cell");
            add(cell, depth + 2);
        }
    }
};

}

std::string outline(std::vector<ir::Block> const& blocks)
{
    Outline outline;
    outline.add(blocks, 0);
    // The text is a member of a local object, which a plain return would copy.
    return std::move(outline.text);
}

}
