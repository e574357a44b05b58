#include "folvane/import/docx/attachments.hpp"

#include <algorithm>
#include <utility>

namespace folvane::import::docx {

ir::Inlines* content_of(ir::Inline& run)
{
    auto const content = [](auto& kind) -> ir::Inlines* {
        if constexpr (requires { kind.c; })
            return &kind.c;
        return nullptr;
    };
    return std::visit(content, run.kind);
}

void drop_empty_inlines(ir::Inlines& inlines)
{
    for (auto& run : inlines) {
        if (auto* content = content_of(run)) {
            drop_empty_inlines(*content);
            if (content->empty())
                run.kind = ir::Str {};
        }
    }
    std::erase(inlines, ir::Inline { ir::Str {} });
}

void take_attachments(ir::Inlines& inlines, Attachments& taken)
{
    for (auto& run : inlines) {
        if (auto* content = content_of(run))
            take_attachments(*content, taken);
        else if (std::holds_alternative<ir::Note>(run.kind))
            taken.notes.push_back(std::exchange(run, {}));
        else if (auto* picture = std::get_if<ir::InlineImage>(&run.kind)) {
            taken.pictures.push_back({ ir::Image { std::move(picture->src), std::move(picture->alt) } });
            run = {};
        }
    }
    drop_empty_inlines(inlines);
}

void keep_attachments(ir::Inlines inlines, ir::Blocks& blocks)
{
    Attachments taken;
    take_attachments(inlines, taken);
    std::ranges::move(taken.pictures, std::back_inserter(blocks));
    if (!taken.notes.empty())
        blocks.push_back({ ir::Para { .c = std::move(taken.notes) } });
}

std::size_t memory_of(ir::Blocks const& blocks)
{
    std::size_t bytes = 0;
    ir::visit_blocks(blocks, [&](ir::Block const& block) {
        bytes += sizeof block;
        if (auto const* picture = std::get_if<ir::Image>(&block.kind))
            bytes += picture->src.size();
        else if (auto const* table = std::get_if<ir::Table>(&block.kind)) {
            bytes += table->header.size() * sizeof(ir::Cell);
            for (auto const& row : table->rows)
                bytes += sizeof row + row.size() * sizeof(ir::Cell);
        }
    });
    ir::visit_inlines(blocks, [&](ir::Inline const& run) {
        bytes += sizeof run;
        if (auto const* text = std::get_if<ir::Str>(&run.kind))
            bytes += text->v.size();
        else if (auto const* link = std::get_if<ir::Link>(&run.kind))
            bytes += link->href.size();
        else if (auto const* picture = std::get_if<ir::InlineImage>(&run.kind))
            bytes += picture->src.size();
    });
    return bytes;
}

}
