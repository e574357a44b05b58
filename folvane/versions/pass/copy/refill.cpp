/*
 * Puts new paragraphs into an old block and keeps the kind and settings of that block. The lines
 * are first sorted by the address of the words, or of the block, that they stand for; then the
 * block is walked from the outside in, and its parts look up their lines by their own addresses.
 * So the walk must go over the very block that the lines were sorted for, not over a copy. What
 * gets no lines falls away, and so does a container left with nothing in it, but a table stays.
 */
#include "folvane/versions/pass/copy/refill.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/render/docx.hpp"

#include <algorithm>

namespace folvane::pass::copy {

namespace {

using Lines = std::vector<ir::Inlines>;

bool is_blank(ir::Row const& row) { return std::ranges::all_of(row, &ir::Cell::empty); }

class Refill {
public:
    Refill(ir::Block const& block, Fillings const& fillings)
    {
        // A filling's number is an index into this list, so fillings have to be numbered as
        // paragraphs_of numbers this same block.
        auto const paragraphs = render::docx::paragraphs_of(block);
        for (auto const& [number, lines] : fillings) {
            auto const& paragraph = paragraphs[number];
            // A lead is no part of the author's words, so it comes off a line that still begins
            // with it; a line without it is taken whole. A message keeps its lead here, because
            // message_of looks for the speaker.
            auto const is_ours = paragraph.words && paragraph.role != render::docx::Paragraph::Role::Message; // a speaker is the author's
            // Several numbers may share one block. Fillings is sorted, so their lines follow each
            // other by number.
            auto& here = paragraph.words ? lines_[paragraph.words] : lines_[paragraph.block];
            for (auto const& line : lines)
                here.push_back(is_ours && !paragraph.lead.empty() ? import::markdown::after_prefix(line, paragraph.lead).value_or(line) : line);
        }
    }

    void add(ir::Block const& block, ir::Blocks& blocks)
    {
        auto const add_unless_empty = [&](auto kind, bool is_empty) {
            if (!is_empty)
                blocks.push_back({ std::move(kind) });
        };
        // The copy keeps the settings, but it is filled from the old blocks: lines_ knows only
        // their addresses.
        auto const add_division = [&](auto const& old) {
            auto division = old;
            division.blocks = of(old.blocks);
            add_unless_empty(division, division.blocks.empty());
        };
        auto const add_kind = Match {
            [&](ir::Para const& para) { add_paragraphs(lines_[&para.c], blocks); },
            [&](ir::Heading const& heading) { add_heading(heading, blocks); },
            [&](ir::SceneBreak const&) { blocks.insert(blocks.end(), lines_[&block].size(), block); },
            [&](ir::PageBreak const&) { blocks.insert(blocks.end(), lines_[&block].size(), block); },
            [&](ir::BlockQuote const& old) {
                // An attribution alone is enough to keep the quotation.
                ir::BlockQuote const quote { of(old.blocks), of(old.attribution) };
                add_unless_empty(quote, quote.blocks.empty() && !quote.attribution);
            },
            [&](ir::Verse const& old) {
                ir::Verse verse;
                for (auto const& line : old.lines)
                    std::ranges::copy(lines_[&line], std::back_inserter(verse.lines));
                add_unless_empty(verse, verse.lines.empty());
            },
            [&](ir::List const& old) {
                ir::List const list { old.ordered, old.start, items_of(old) };
                add_unless_empty(list, list.items.empty());
            },
            [&](ir::Image const& image) { add_picture(image, block, blocks); },
            [&](ir::Plate const& plate) { add_picture(plate, block, blocks); },
            [&](ir::Code const& old) {
                // Code holds bare text, so any styling of the lines is dropped here.
                std::vector<std::string> lines;
                std::ranges::transform(lines_[&block], std::back_inserter(lines), [](auto const& line) { return ir::plain_text(line); });
                add_unless_empty(ir::Code { join(lines, "\n"), old.lang }, lines.empty());
            },
            [&](ir::Table const& old) {
                ir::Table table { of(old.header), {}, old.align, of(old.caption), old.id };
                for (auto const& old_row : old.rows) {
                    // A row that has lost all its words goes, but one that was blank before is the
                    // author's and stays.
                    if (auto row = of(old_row); !is_blank(row) || is_blank(old_row))
                        table.rows.push_back(std::move(row));
                }
                blocks.push_back({ std::move(table) });
            },
            [&](ir::Messages const& old) {
                ir::Messages messages;
                for (auto const& message : old.items)
                    for (auto const& line : lines_[&message.c])
                        messages.items.push_back(message_of(line, message.from));
                add_unless_empty(messages, messages.items.empty());
            },
            [&](ir::Written const& old) { add_division(old); },
            [&](ir::Aligned const& old) { add_division(old); },
            [&](ir::Aside const& old) {
                ir::Aside const aside { old.kind, of(old.title), of(old.blocks) };
                add_unless_empty(aside, aside.blocks.empty() && !aside.title);
            },
        };
        std::visit(add_kind, block.kind);
    }

private:
    // Who speaks keeps a name that would be taken for words: "Mr. Smith".
    static ir::Message message_of(ir::Inlines const& line, std::string const& speaker)
    {
        // With the speaker “Mr. Smith”, the line “Mr. Smith: Yes.” stays his and gives “Yes.”. If
        // the known name no longer opens the line, split_message_line finds the speaker.
        auto const said = speaker.empty() ? std::nullopt : import::markdown::after_prefix(line, speaker + ":");
        return said ? ir::Message { speaker, *said } : import::markdown::split_message_line(line);
    }

    static void add_paragraphs(std::span<ir::Inlines const> lines, ir::Blocks& blocks)
    {
        for (auto const& line : lines)
            blocks.push_back({ ir::Para { .c = line } });
    }

    void add_heading(ir::Heading const& old, ir::Blocks& blocks)
    {
        // Words that got no lines give an empty list here. A std::map does not move its values
        // when others are added, so the span stays good. Of two lines the first is the heading,
        // with the old level and id, and the second becomes a paragraph after it.
        std::span const lines = lines_[&old.c];
        if (lines.empty())
            return;
        blocks.push_back({ ir::Heading { old.level, lines.front(), old.id, old.classes, old.attrs } });
        add_paragraphs(lines.subspan(1), blocks);
    }

    // Markdown has one text for a picture's description and its caption.
    void add_picture(auto const& old, ir::Block const& block, ir::Blocks& blocks)
    {
        auto picture = old;
        picture.caption = of(old.caption);
        // An unchanged caption leaves the author's description alone; a changed one replaces it,
        // and a removed one empties it.
        if (picture.caption != old.caption)
            picture.alt = ir::plain_text(picture.caption.value_or(ir::Inlines {}));
        // The picture stands only if a line was filled in for the block itself. If just the
        // caption is left, it goes on as a paragraph.
        if (!lines_[&block].empty())
            blocks.push_back({ std::move(picture) });
        else if (picture.caption)
            add_paragraphs({ &*picture.caption, 1 }, blocks);
    }

    // Where an item was one paragraph, each that stands in its place is an item.
    std::vector<ir::Blocks> items_of(ir::List const& list)
    {
        std::vector<ir::Blocks> items;
        for (auto const& old : list.items) {
            auto const item = of(old);
            // An item of one paragraph that got three lines becomes three items, and with no lines
            // it is gone. An item of several blocks stays one item as long as anything is left in
            // it, and one that was empty from the start is kept.
            if (old.size() == 1)
                std::ranges::transform(item, std::back_inserter(items), [](ir::Block const& block) { return ir::Blocks { block }; });
            else if (!item.empty() || old.empty())
                items.push_back(item);
        }
        return items;
    }

    ir::Blocks of(ir::Blocks const& old)
    {
        ir::Blocks blocks;
        for (auto const& block : old)
            add(block, blocks);
        return blocks;
    }

    ir::Row of(ir::Row const& old)
    {
        // Empty cells are kept, so that the others stay in their columns.
        ir::Row row;
        for (auto const& cell : old)
            row.push_back(of(cell));
        return row;
    }

    std::optional<ir::Inlines> of(std::optional<ir::Inlines> const& old)
    {
        if (!old || lines_[&*old].empty())
            return std::nullopt;
        // There is room for one run of text only, so several lines are joined with spaces.
        ir::Inlines joined;
        for (auto const& line : lines_[&*old]) {
            if (!joined.empty())
                joined.push_back({ ir::Str { " " } });
            joined.insert(joined.end(), line.begin(), line.end());
        }
        return joined;
    }

    // By the words of a paragraph, or by the block of one that has none.
    std::map<std::variant<ir::Inlines const*, ir::Block const*>, Lines> lines_;
};

}

// Gives more than one block where a paragraph was parted, and none where nothing stands in its
// place.
ir::Blocks refilled(ir::Block const& block, Fillings const& fillings)
{
    ir::Blocks blocks;
    Refill(block, fillings).add(block, blocks);
    return blocks;
}

}
