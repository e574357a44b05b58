#include "folvane/import/docx/paragraph.hpp"

#include "base/text.hpp"

#include <algorithm>
#include <ranges>
#include <utility>

namespace folvane::import::docx {

namespace {

void append_merging_texts(ir::Inlines& inlines, ir::Inline run)
{
    auto* last = inlines.empty() ? nullptr : std::get_if<ir::Str>(&inlines.back().kind);
    if (auto const* text = std::get_if<ir::Str>(&run.kind); last && text)
        last->v += text->v;
    else
        inlines.push_back(std::move(run));
}

// For what follows, groups that differ only in size are one.
void append_whatever_the_size(std::vector<FormatGroup>& groups, RunFormat const& format, ir::Inline run)
{
    if (groups.empty() || groups.back().format.on != format.on)
        groups.push_back({ format });
    groups.back().format.size = std::max(groups.back().format.size, format.size);
    append_merging_texts(groups.back().inlines, std::move(run));
}

std::vector<std::vector<FormatGroup>> pieces_between_blank_lines(std::vector<FormatGroup> groups)
{
    std::vector<std::vector<FormatGroup>> pieces(1);
    std::size_t breaks = 0;
    auto const keep_breaks = [&] { pieces.back().push_back({ {}, ir::Inlines(breaks, { ir::Break {} }) }); };
    for (auto& group : groups) {
        for (auto& run : group.inlines) {
            if (std::holds_alternative<ir::Break>(run.kind)) {
                ++breaks;
                continue;
            }
            if (breaks >= 2 && !pieces.back().empty())
                pieces.emplace_back();
            else if (breaks > 0)
                keep_breaks();
            breaks = 0;
            append_whatever_the_size(pieces.back(), group.format, std::move(run));
        }
    }
    if (breaks == 1)
        keep_breaks();
    return pieces;
}

template <typename Style> void wrap_if(bool is_on, ir::Inlines& inlines)
{
    if (!is_on)
        return;
    ir::Inline wrapped { Style { std::move(inlines) } };
    inlines.clear();
    inlines.push_back(std::move(wrapped));
}

// Empties the texts at one end that are all white space, and trims the first that isn't.
bool trim_one_end(auto&& from_that_end, std::string_view (*trimmed)(std::string_view))
{
    bool has_changed = false;
    for (ir::Inline& run : from_that_end) {
        auto* text = std::get_if<ir::Str>(&run.kind);
        if (!text)
            break;
        if (auto const rest = trimmed(text->v); rest.size() != text->v.size()) {
            text->v = std::string(rest);
            has_changed = true;
        }
        if (!text->v.empty())
            break;
    }
    return has_changed;
}

}

void Prominence::count(std::string_view text, RunFormat const& format)
{
    if (trim_start(text).empty())
        return;
    size = std::max(size, format.size);
    all_bold = format.on.bold && (all_bold || !has_text);
    has_text = true;
}

void push_inline(std::vector<FormatGroup>& groups, RunFormat const& format, ir::Inline run)
{
    if (groups.empty() || groups.back().format.on != format.on || (format.size && format.size != groups.back().format.size))
        groups.push_back({ format });
    append_merging_texts(groups.back().inlines, std::move(run));
}

std::vector<WordParagraph> cut_at_blank_lines(WordParagraph paragraph)
{
    auto pieces = pieces_between_blank_lines(std::exchange(paragraph.groups, {}));
    std::vector<WordParagraph> paragraphs(pieces.size(), paragraph);
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        auto& piece = paragraphs[i];
        piece.groups = std::move(pieces[i]);
        piece.rule = paragraph.rule && i == 0;
        piece.break_before = paragraph.break_before && i == 0;
        piece.break_after = paragraph.break_after && i + 1 == pieces.size();
        piece.opens_page = i == 0 ? paragraph.opens_page : std::nullopt;
        if (i + 1 < pieces.size()) {
            piece.next_section = 0;
            piece.pictures_beside.clear();
        }
        if (pieces.size() == 1)
            break;
        piece.prominence = {};
        for (auto const& group : piece.groups)
            piece.prominence.count(ir::plain_text(group.inlines), group.format);
    }
    return paragraphs;
}

ir::Inlines styled_inlines(std::vector<FormatGroup> groups)
{
    ir::Inlines all;
    for (auto& [format, inlines] : groups) {
        wrap_if<ir::SmallCaps>(format.on.small_capitals, inlines);
        wrap_if<ir::Emph>(format.on.italic, inlines);
        wrap_if<ir::Strong>(format.on.bold, inlines);
        wrap_if<ir::Strike>(format.on.strike, inlines);
        wrap_if<ir::Underline>(format.on.underline, inlines);
        wrap_if<ir::Sup>(format.on.superscript, inlines);
        wrap_if<ir::Sub>(format.on.subscript, inlines);
        for (auto& run : inlines)
            append_merging_texts(all, std::move(run));
    }
    return all;
}

bool trim_inlines(ir::Inlines& inlines)
{
    auto const at_start = trim_one_end(inlines, trim_start);
    auto const at_end = trim_one_end(inlines | std::views::reverse, trim_end);
    std::erase(inlines, ir::Inline { ir::Str {} });
    return at_start || at_end;
}

}
