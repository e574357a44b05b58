#include "folvane/import/docx/converter.hpp"

#include "base/text.hpp"
#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/scene_breaks.hpp"
#include "folvane/styled_text.hpp"

#include <utility>

namespace folvane::import::docx {

void Converter::convert_paragraph(WordParagraph paragraph)
{
    auto inlines = styled_inlines(std::move(paragraph.groups));
    records_.report.indents_typed += trim_inlines(inlines);
    auto const level = heading_level(paragraph);
    if (paragraph.numbering && !level)
        return add_item(*paragraph.numbering, std::move(inlines));

    flush_pending_list();
    if (structure_ == Structure::Whole && paragraph.rule)
        add({ ir::SceneBreak {} });
    else if (structure_ == Structure::Whole && paragraph.break_before)
        add({ ir::PageBreak {} });

    auto const plain = ir::plain_text(inlines);
    auto const text = trim(plain);
    if (text.empty())
        return add_wordless(std::move(inlines));
    if (paragraph.style && add_by_special_style(*paragraph.style, inlines))
        return;
    if (level)
        return add({ ir::Heading { .level = *level, .c = std::move(inlines), .id = ir::slugify(text, "section") } });
    add_body_text(paragraph, std::move(inlines), text);
}

void Converter::add(ir::Block block)
{
    flush();
    blocks_.push_back(std::move(block));
}

void Converter::flush()
{
    flush_pending_list();
    flush_pending_quotation();
}

ir::Blocks Converter::finish() &&
{
    flush();
    return std::move(blocks_);
}

std::optional<std::uint8_t> Converter::heading_level(WordParagraph const& paragraph) const
{
    auto const* level = structure_ == Structure::Whole ? find_by_id(context_.heading_levels, paragraph.style) : nullptr;
    return level ? std::optional(*level) : std::nullopt;
}

void Converter::add_item(std::string const& numbering, ir::Inlines inlines)
{
    if (!styled_text::is_visible(inlines))
        return;
    if (!list_ || list_->numbering != numbering) {
        flush();
        list_ = PendingList { numbering };
    }
    list_->items.emplace_back().push_back({ ir::Para { .c = std::move(inlines) } });
}

// An empty paragraph leaves a quotation open.
void Converter::add_wordless(ir::Inlines inlines)
{
    if (!styled_text::is_visible(inlines))
        return;
    flush();
    keep_attachments(std::move(inlines), blocks_);
}

// Two of them are our own: they come back in an editor's copy.
bool Converter::add_by_special_style(std::string const& style, ir::Inlines& inlines)
{
    if (style == "FolvaneMessage")
        continued<ir::Messages>().items.push_back(markdown::split_message_line(std::move(inlines)));
    else if (style == "FolvaneWritten")
        continued<ir::Written>().blocks.push_back({ ir::Para { .c = std::move(inlines) } });
    else if (context_.quote_styles.contains(style))
        quotation_.push_back({ ir::Para { .c = std::move(inlines) } });
    else
        return false;
    return true;
}

void Converter::add_body_text(WordParagraph const& paragraph, ir::Inlines inlines, std::string_view text)
{
    if (structure_ == Structure::Whole && is_scene_break(text)) {
        add({ ir::SceneBreak { std::string(scene_break_style(text)) } });
        return keep_attachments(std::move(inlines), blocks_);
    }
    add({ ir::Para { .c = std::move(inlines) } });
    if (structure_ == Structure::Flat)
        return;
    records_.heading_entries.push_back({ blocks_.size() - 1, paragraph.prominence });
    if (paragraph.break_after)
        add({ ir::PageBreak {} });
}

// The last block, if it is of that kind; else a new one.
template <typename Kind> Kind& Converter::continued()
{
    flush();
    if (blocks_.empty() || !std::holds_alternative<Kind>(blocks_.back().kind))
        blocks_.push_back({ Kind {} });
    return std::get<Kind>(blocks_.back().kind);
}

void Converter::flush_pending_list()
{
    if (!list_)
        return;
    auto const* found = find_by_id(context_.list_kinds, list_->numbering);
    auto const kind = found ? *found : ListKind {};
    blocks_.push_back({ ir::List { kind.ordered, kind.start, std::move(list_->items) } });
    list_.reset();
}

void Converter::flush_pending_quotation()
{
    if (quotation_.empty())
        return;
    auto [blocks, attribution] = take_attribution(std::exchange(quotation_, {}));
    blocks_.push_back({ ir::BlockQuote { std::move(blocks), std::move(attribution) } });
}

}
