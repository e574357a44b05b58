// Which paragraphs each block becomes.
#include "base/match.hpp"
#include "base/text.hpp"
#include "folvane/render/docx/writer.hpp"

namespace folvane::render::docx {

namespace {

using Role = Paragraph::Role;

struct Walk {
    std::function<void(Paragraph)> const& paragraph;
    std::function<void(TableMark, ir::Block const&)> const& table_mark;

    void add(ir::Block const& block) const
    {
        auto const optional = [&](Role role, std::optional<ir::Inlines> const& words, std::string lead = {}) {
            if (words)
                paragraph({ role, &block, &*words, std::move(lead) });
        };
        auto const add_kind = Match {
            [&](ir::Para const& para) { paragraph({ Role::Body, &block, &para.c }); },
            [&](ir::Heading const& heading) { paragraph({ Role::Heading, &block, &heading.c }); },
            [&](ir::SceneBreak const&) { paragraph({ Role::SceneBreak, &block, nullptr, "* * *" }); },
            [&](ir::BlockQuote const& quote) {
                add_children(quote.blocks, Role::Quote, block);
                optional(Role::Attribution, quote.attribution, "— ");
            },
            [&](ir::Verse const& verse) {
                for (auto const& line : verse.lines)
                    paragraph({ Role::VerseLine, &block, &line });
            },
            [&](ir::List const& list) {
                for (auto const& item : list.items)
                    add_children(item, Role::Item, block);
            },
            [&](ir::Image const& image) {
                paragraph({ Role::Picture, &block });
                optional(Role::Caption, image.caption);
            },
            [&](ir::Plate const& plate) {
                paragraph({ Role::Plate, &block });
                optional(Role::Caption, plate.caption);
            },
            [&](ir::Code const& code) {
                for (auto const line : lines_of(code.text))
                    paragraph({ Role::CodeLine, &block, nullptr, std::string(line) });
            },
            [&](ir::Table const& table) { add_table(table, block); },
            [&](ir::Messages const& messages) {
                for (auto const& message : messages.items)
                    paragraph({ Role::Message, &block, &message.c, message.from.empty() ? "" : message.from + ": " });
            },
            [&](ir::Written const& written) { add_children(written.blocks, Role::Written, block); },
            [&](ir::Aligned const& aligned) { add_children(aligned.blocks, Role::Aligned, block); },
            [&](ir::Aside const& aside) {
                optional(Role::AsideTitle, aside.title);
                add_children(aside.blocks, Role::Aside, block);
            },
            [&](ir::PageBreak const&) { paragraph({ Role::PageBreak, &block }); },
        };
        std::visit(add_kind, block.kind);
    }

    void add_children(ir::Blocks const& children, Role role, ir::Block const& parent) const
    {
        for (auto const& child : children) {
            if (auto const* para = std::get_if<ir::Para>(&child.kind))
                paragraph({ role, &parent, &para->c });
            else
                add(child);
        }
    }

    void add_table(ir::Table const& table, ir::Block const& block) const
    {
        table_mark(TableMark::TableStart, block);
        if (!table.header.empty())
            add_row(table.header, Role::HeaderCell, block);
        for (auto const& row : table.rows)
            add_row(row, Role::Cell, block);
        table_mark(TableMark::TableEnd, block);
        // Without a paragraph behind it, a table would run into the next one.
        paragraph({ Role::TableCaption, &block, table.caption ? &*table.caption : nullptr, table.caption ? "Table: " : "" });
    }

    void add_row(ir::Row const& row, Role role, ir::Block const& table) const
    {
        table_mark(role == Role::HeaderCell ? TableMark::HeadStart : TableMark::RowStart, table);
        for (auto const& cell : row) {
            table_mark(TableMark::CellStart, table);
            add_children(cell, role, table);
            table_mark(TableMark::CellEnd, table);
        }
        table_mark(TableMark::RowEnd, table);
    }
};

void add_written_text(ir::Inlines const& inlines, ReferenceWords const& words, std::string& text)
{
    auto const add = Match {
        [&](ir::Str const& str) { text += str.v; },
        [&](ir::Break const&) { text += ' '; },
        [](ir::InlineImage const&) {},
        [&](ir::Note const& note) {
            text += note_opens;
            for (auto const* paragraph : paragraphs_of(note))
                add_written_text(*paragraph, words, text);
            text += note_closes;
        },
        [&](ir::Link const& link) {
            if (link.c.empty())
                text += shown_words(link, words);
            else
                add_written_text(link.c, words, text);
        },
        [&](auto const& styled) { add_written_text(styled.c, words, text); },
    };
    for (auto const& run : inlines)
        std::visit(add, run.kind);
}

}

void walk(ir::Block const& block, std::function<void(Paragraph)> const& paragraph, std::function<void(TableMark, ir::Block const&)> const& table_mark)
{
    Walk { paragraph, table_mark }.add(block);
}

std::vector<Paragraph> paragraphs_of(ir::Block const& block)
{
    std::vector<Paragraph> paragraphs;
    auto const collect = [&](Paragraph paragraph) { paragraphs.push_back(std::move(paragraph)); };
    walk(block, collect, [](TableMark, ir::Block const&) {});
    return paragraphs;
}

std::vector<ir::Inlines const*> paragraphs_of(ir::Note const& note)
{
    std::vector<ir::Inlines const*> paragraphs;
    for (auto const& block : note.blocks) {
        if (auto const* para = std::get_if<ir::Para>(&block.kind))
            paragraphs.push_back(&para->c);
    }
    return paragraphs;
}

ReferenceWords reference_words(std::span<ir::Section const> sections)
{
    ReferenceWords words;
    for (auto const& section : sections) {
        if (section.title)
            words.try_emplace(section.id, *section.title);
        ir::visit_blocks(section.blocks, [&](ir::Block const& block) {
            if (auto const* name = ir::name_of(block))
                words.try_emplace(*name, ir::words_for(block));
        });
    }
    return words;
}

std::string shown_words(ir::Link const& reference, ReferenceWords const& words)
{
    auto const found = reference.href.starts_with('#') ? words.find(reference.href.substr(1)) : words.end();
    return found == words.end() ? "" : found->second;
}

std::string written_text(ir::Inlines const& text, ReferenceWords const& words)
{
    std::string written;
    add_written_text(text, words, written);
    return written;
}

}
