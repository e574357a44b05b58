#include "folvane/import/docx/converter.hpp"

#include "base/text.hpp"
#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/scene_breaks.hpp"
#include "folvane/styled_text.hpp"

#include <algorithm>
#include <utility>

namespace folvane::import::docx {

namespace {

// "Source Code", "Preformatted Text", "HTML Preformatted"
bool is_code_style(std::string_view style)
{
    constexpr std::string_view names[] = { "code", "preformatted", "verbatim", "listing" };
    auto const id = ascii_lower_case(style);
    return std::ranges::any_of(names, [&](std::string_view name) { return id.contains(name); });
}

}

void Converter::convert_paragraph(WordParagraph paragraph)
{
    auto inlines = styled_inlines(std::move(paragraph.groups));
    records_.report.indents_typed += trim_inlines(inlines);
    auto const resolved = resolve(paragraph);
    auto const number = heading_number(resolved);
    if (!number.empty() && !styled_text::is_visible(inlines))
        inlines.push_back({ ir::Str { number } });
    auto const has_text = styled_text::is_visible(inlines);

    add_text(paragraph, resolved, std::move(inlines));
    for (auto const& member : paragraph.pictures_beside) {
        add(picture(member));
        if (!has_text && structure_ == Structure::Whole)
            records_.lines.push_back({ blocks_.size() - 1, resolved.standing });
    }
    auto const has_content = has_text || !paragraph.pictures_beside.empty();
    blank_lines_ = has_content ? 0 : blank_lines_ + 1;
    page_has_ended_ = paragraph.break_after || (!has_content && (page_has_ended_ || paragraph.break_before || (new_section_ > 0 && paragraph.section_opens_page)));
    if (has_content || paragraph.next_section > 0)
        new_section_ = paragraph.next_section;
}

void Converter::add_text(WordParagraph const& paragraph, Resolved const& resolved, ir::Inlines inlines)
{
    auto const& level = resolved.heading_level;
    if (resolved.numbering && !level)
        return add_item(resolved, std::move(inlines));

    flush_pending_list();
    auto const is_bare_line = (paragraph.line_below || paragraph.line_above) && !paragraph.is_boxed && !styled_text::is_visible(inlines);
    if (structure_ == Structure::Whole && (paragraph.rule || is_bare_line))
        add({ ir::SceneBreak {} });
    else if (structure_ == Structure::Whole && paragraph.break_before)
        add({ ir::PageBreak {} });

    auto const plain = ir::plain_text(inlines);
    auto const text = trim(plain);
    if (text.empty())
        return add_wordless(resolved.standing, std::move(inlines));
    if (paragraph.style && add_by_special_style(*paragraph.style, inlines))
        return;
    if (level) {
        add({ ir::Heading { .level = *level, .c = std::move(inlines), .id = ir::slugify(text, "section") } });
        return records_.lines.push_back({ blocks_.size() - 1, resolved.standing });
    }
    add_body_text(resolved.standing, std::move(inlines), text);
    if (paragraph.break_after && std::holds_alternative<ir::Para>(blocks_.back().kind) && structure_ == Structure::Whole)
        add({ ir::PageBreak {} });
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

Converter::Resolved Converter::resolve(WordParagraph const& paragraph) const
{
    constexpr std::uint32_t levels = 6, body_text = 9;
    auto const& style = context_.paragraph_styles.of(paragraph.style);
    auto level = style.heading_level;
    if (paragraph.outline_level && *paragraph.outline_level < levels)
        level = static_cast<std::uint8_t>(*paragraph.outline_level + 1);
    else if (paragraph.outline_level == body_text || structure_ == Structure::Flat)
        level.reset();
    auto const numbering = paragraph.numbering ? paragraph.numbering : style.numbering;
    auto const& [size, has_text, all_bold] = paragraph.prominence;
    return {
        .heading_level = structure_ == Structure::Whole ? level : std::nullopt,
        .numbering = numbering == "0" ? std::nullopt : numbering,
        .list_level = paragraph.list_level.value_or(style.list_level),
        .standing = {
            .size = size.value_or(style.look.size.value_or(0)),
            .is_bold = all_bold || (has_text && style.look.bold.value_or(false)),
            .is_centred = paragraph.is_centred.value_or(style.is_centred),
            .opens_page = page_has_ended_ || paragraph.break_before || paragraph.opens_page.value_or(style.opens_page),
            .opens_section = new_section_,
            .blank_lines = blank_lines_,
            .has_style = level.has_value(),
            .has_only_level = level && !style.heading_level,
            .own_heading_style = level == style.heading_level && style.inherits_heading ? paragraph.style.value_or("") : "",
            .has_title_style = style.is_title,
            .has_subtitle_style = style.is_subtitle || paragraph.style == "Subtitle",
            .is_code = paragraph.style && is_code_style(*paragraph.style),
            .line_above = paragraph.line_above && !paragraph.is_boxed,
            .line_below = paragraph.line_below && !paragraph.is_boxed,
            .space_above = paragraph.space_above,
        },
    };
}

// It is counted on whether the heading has words of its own or not.
std::string Converter::heading_number(Resolved const& resolved)
{
    auto const* kind = resolved.heading_level ? find_by_id(context_.list_kinds, resolved.numbering) : nullptr;
    if (!kind)
        return "";
    flush_pending_list();
    counted_.erase(*resolved.numbering); // items below it begin anew
    return heading_numbers_.next(*resolved.numbering, *kind, resolved.list_level);
}

void Converter::add_item(Resolved const& resolved, ir::Inlines inlines)
{
    if (!styled_text::is_visible(inlines))
        return;
    if (!list_ || list_->numbering != resolved.numbering) {
        flush();
        list_ = PendingList { *resolved.numbering, {}, resolved.standing };
    }
    list_->items.emplace_back().push_back({ ir::Para { .c = std::move(inlines) } });
}

// An empty paragraph leaves a quotation open.
void Converter::add_wordless(Standing const& standing, ir::Inlines inlines)
{
    if (!styled_text::is_visible(inlines))
        return;
    flush();
    auto const first = blocks_.size();
    keep_attachments(std::move(inlines), blocks_);
    for (auto position = first; position < blocks_.size(); ++position) {
        auto const* alone = std::get_if<ir::Image>(&blocks_[position].kind);
        if (!alone)
            continue;
        blocks_[position] = picture(alone->src);
        if (structure_ == Structure::Whole)
            records_.lines.push_back({ position, standing });
    }
}

ir::Block Converter::picture(std::string const& member) const
{
    auto const* width = structure_ == Structure::Whole ? find_by_id(records_.picture_widths, member) : nullptr;
    return { ir::Image { .src = member, .width = width ? std::optional(*width) : std::nullopt } };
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

void Converter::add_body_text(Standing const& standing, ir::Inlines inlines, std::string_view text)
{
    if (structure_ == Structure::Whole && is_scene_break(text)) {
        add({ ir::SceneBreak { std::string(scene_break_style(text)) } });
        return keep_attachments(std::move(inlines), blocks_);
    }
    add({ ir::Para { .c = std::move(inlines) } });
    if (structure_ == Structure::Whole)
        records_.lines.push_back({ blocks_.size() - 1, standing });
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
    auto& counted = counted_[list_->numbering];
    auto const start = kind.start + std::exchange(counted, counted + std::ssize(list_->items));
    blocks_.push_back({ ir::List { kind.ordered, kind.ordered ? start : kind.start, std::move(list_->items) } });
    if (!kind.ordered)
        list_->standing.list_sign = kind.levels[0].text;
    if (structure_ == Structure::Whole)
        records_.lines.push_back({ blocks_.size() - 1, list_->standing });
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
