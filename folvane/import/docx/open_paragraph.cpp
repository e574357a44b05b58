#include "folvane/import/docx/open_paragraph.hpp"

#include "base/text.hpp"

#include <limits>
#include <utility>

namespace folvane::import::docx {

namespace {

constexpr auto memory_of_run = sizeof(FormatGroup) + sizeof(ir::Inline);

bool ends_in_white_space(std::string_view text) { return trim_end(text).size() != text.size(); }

}

void OpenParagraph::take_property(Element const& property)
{
    auto& paragraph = read.standing;
    if (property.name == "w:pStyle")
        paragraph.style = property.value();
    else if (property.name == "w:numId")
        paragraph.numbering = property.value();
    else if (property.name == "w:ilvl")
        paragraph.list_level = number_up_to(8, property.value());
    else if (property.name == "w:outlineLvl")
        paragraph.outline_level = number_up_to(9, property.value());
    else if (property.name == "w:spacing" && property.attribute("w:before"))
        paragraph.space_above = number_up_to(10'000, property.attribute("w:before")).value_or(0);
    else if (property.name == "w:jc")
        paragraph.is_centred = property.value() == "center";
    else if (property.name == "w:pageBreakBefore")
        paragraph.opens_page = on_off_value(property);
    else if (property.name == "w:framePr")
        read.is_drop_capital = property.attribute("w:dropCap") == "drop" || property.attribute("w:dropCap") == "margin";
}

void OpenParagraph::begin_run()
{
    is_in_run_ = true;
    format_ = {};
    of_run_ = of_style_ = {};
    language_.clear();
}

void OpenParagraph::take_run_property(Element const& property, ById<Look> const& run_styles)
{
    auto const name = property.name;
    auto& on = format_.on;
    if (name == "w:b")
        of_run_.bold = on_off_value(property);
    else if (name == "w:i")
        of_run_.italic = on_off_value(property);
    else if (name == "w:lang")
        language_ = property.text("w:val");
    else if (name == "w:vanish")
        of_run_.hidden = on_off_value(property);
    else if (auto const* style = name == "w:rStyle" ? find_by_id(run_styles, property.value()) : nullptr)
        of_style_ = *style;
    else if (name == "w:smallCaps")
        on.small_capitals = on_off_value(property);
    else if (name == "w:u")
        on.underline = on_off_value(property);
    else if (name == "w:strike")
        on.strike = on_off_value(property);
    else if (name == "w:vertAlign") {
        on.superscript = on.superscript || property.value() == "superscript";
        on.subscript = on.subscript || property.value() == "subscript";
    } else if (name == "w:sz")
        format_.size = number_up_to(std::numeric_limits<std::uint32_t>::max(), property.value());

    auto const emphasis = of_run_.over(of_style_);
    on.bold = emphasis.bold.value_or(false);
    on.italic = emphasis.italic.value_or(false);
}

void OpenParagraph::end_run()
{
    is_in_run_ = false;
    format_.on = {};
}

void OpenParagraph::begin_link(std::string target)
{
    link_target_ = std::move(target);
    link_goes_on_ = false;
}

void OpenParagraph::end_link() { link_target_.reset(); }

// Word cuts a text into runs anywhere. Where they differ in no change, they are one piece.
std::size_t OpenParagraph::add_piece(std::string_view text, std::vector<ChangeMark> const& changes)
{
    std::size_t memory = 0;
    for (auto const& change : changes)
        memory += sizeof change + change.id.size() + change.author.size() + text.size();
    if (read.pieces.empty() || read.pieces.back().changes != changes) {
        read.pieces.push_back({ {}, changes });
        memory += sizeof(ReviewParagraph::Run);
    }
    read.pieces.back().text += text;
    return memory + text.size();
}

std::size_t OpenParagraph::add_text(std::string_view text)
{
    auto& groups = read.standing.groups;
    read.standing.prominence.count(text, format_);
    if (link_target_)
        return add_to_link(text);
    auto const groups_before = groups.size();
    push_inline(groups, format_, { ir::Str { std::string(text) } });
    return text.size() + (groups.size() - groups_before) * memory_of_run;
}

// The words of a link are plain.
std::size_t OpenParagraph::add_to_link(std::string_view text)
{
    auto& groups = read.standing.groups;
    if (std::exchange(link_goes_on_, true)) {
        std::get<ir::Str>(std::get<ir::Link>(groups.back().inlines.back().kind).c.front().kind).v += text;
        return text.size();
    }
    push_inline(groups, { .size = format_.size }, { ir::Link { *link_target_, { { ir::Str { std::string(text) } } } } });
    return text.size() + link_target_->size() + 2 * memory_of_run;
}

// In a link it stands between two halves of that link.
std::size_t OpenParagraph::add(ir::Inline run)
{
    auto format = format_;
    if (std::holds_alternative<ir::Note>(run.kind))
        format.on.superscript = false; // the book raises the marks of notes itself
    link_goes_on_ = false;
    push_inline(read.standing.groups, format, std::move(run));
    return 2 * memory_of_run;
}

void OpenParagraph::break_page()
{
    auto& paragraph = read.standing;
    follows_page_break_ = !paragraph.groups.empty();
    (follows_page_break_ ? paragraph.break_after : paragraph.break_before) = true;
}

bool OpenParagraph::needs_space_before(std::string_view text)
{
    if (!std::exchange(follows_page_break_, false) || read.pieces.empty())
        return false;
    return !ends_in_white_space(read.pieces.back().text) && trim_start(text).size() == text.size();
}

}
