/*
 * Reads the text into a tree of blocks and then walks that tree from the top, sending a Start and
 * an End for each container with its contents between them. Inlines are parsed during the walk,
 * when the tree's definitions are complete, so a link can stand before its definition. The
 * Reporter keeps references to them and to the handler, so both have to outlive it.
 */
#include "folvane/import/markdown/parser.hpp"

#include "base/match.hpp"
#include "folvane/import/markdown/blocks.hpp"
#include "folvane/import/markdown/numbered_paragraphs.hpp"
#include "folvane/import/markdown/table_rows.hpp"

#include <algorithm>

namespace folvane::import::markdown {

namespace {

class Reporter {
public:
    Reporter(References const& references, Handler const& handle)
        : references_(references)
        , handle_(handle)
    {
    }

    void report_children(Block const& parent, bool is_tight = false)
    {
        // The walker holds on to the address of a Start's container until the End, so the tight
        // paragraphs share one that stays alive.
        static Container const tight_paragraph = Paragraph { true };
        for (auto const& child : parent.children) {
            if (!is_tight || !child->as<Paragraph>()) {
                report(*child, is_tight);
                continue;
            }
            handle_(Start { tight_paragraph, child->place });
            report_text(child->text);
            handle_(End { tight_paragraph, child->place });
        }
    }

private:
    // Tightness matters to an item alone. A quote in a tight item hands false to its own children,
    // and a nested list goes by its own is_tight.
    void report(Block const& block, bool is_in_tight_list)
    {
        if (std::holds_alternative<Block::Rule>(block.kind))
            return handle_(ThematicBreak { block.place });
        if (block.as<HtmlBlock>())
            return report_html(block);
        auto const& container = std::get<Container>(block.kind);
        handle_(Start { container, block.place });
        if (block.as<Paragraph>() || block.as<Heading>())
            report_text(block.text);
        else if (block.as<CodeBlock>())
            handle_(Text { block.text });
        else if (auto table = block.as<Table>())
            report_rows(block, *table);
        else if (block.as<List>())
            report_items(block);
        else
            report_children(block, block.as<Item>() && is_in_tight_list);
        handle_(End { container, block.place });
    }

    void report_items(Block const& list)
    {
        for (auto const& item : list.children)
            report(*item, list.is_tight);
    }

    // For nothing but blanks find_last_not_of gives npos, and adding 1 wraps to 0, which leaves an
    // empty text.
    void report_text(std::string_view text) { parse_inlines(text.substr(0, text.find_last_not_of(" \t\n") + 1), references_, handle_); }

    void report_html(Block const& block)
    {
        Container const html = HtmlBlock { block.text, &references_ };
        handle_(Start { html, block.place });
        for (auto text = std::string_view(block.text); !text.empty();) {
            // Each piece keeps its line end. In "<p>\nx" the first is 4 bytes long, and the last,
            // which has no line end, takes the rest.
            auto end = std::min(text.find('\n'), text.size() - 1) + 1;
            handle_(Html { text.substr(0, end) });
            text.remove_prefix(end);
        }
        handle_(End { html, block.place });
    }

    void report_rows(Block const& block, Table const& table)
    {
        static Container const head = TableHead {}, row = TableRow {};
        auto rest = std::string_view(block.text);
        for (auto const* group = &head; !rest.empty(); group = &row) {
            // A row has to end in a line end, since npos + 1 would be 0 and take nothing off the
            // rest.
            auto end = rest.find('\n');
            auto cells = cells_of(rest.substr(0, end));
            rest.remove_prefix(end + 1);
            // With 3 columns a row of 2 cells gains an empty one, and a row of 4 loses its last.
            cells.resize(table.columns.size());
            handle_(Start { *group });
            std::ranges::for_each(cells, [&](auto const& cell) { report_cell(cell); });
            handle_(End { *group });
        }
    }

    void report_cell(std::string_view text)
    {
        static Container const cell = TableCell {};
        handle_(Start { cell });
        report_text(text);
        handle_(End { cell });
    }

    References const& references_;
    Handler const& handle_;
};

}

void parse(std::string_view text, Handler const& handle, Numbers numbers)
{
    auto tree = read_block_tree(text);
    if (numbers == Numbers::AsWritten)
        free_numbered_paragraphs(*tree.document);
    Reporter(tree.references, handle).report_children(*tree.document);
}

}
