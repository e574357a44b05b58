#include "folvane/render/pdf.hpp"
#include "folvane/render/pdf/chapters_alone.hpp"

#include <algorithm>

namespace folvane::render::pdf {

namespace {

constexpr int most_rounds_of_a_piece = 4;

std::size_t last_page_lines(SettingInputs const& inputs) { return theme::count(*inputs.design, "type.last_page_lines"); }

Result<void> set_with_space(Setting& setting, decltype(LayoutFixes::chapter_lines) chapter_lines, SettingInputs const& inputs, SourceTarget const& target)
{
    auto fixes = setting.fixes;
    fixes.chapter_lines = std::move(chapter_lines);
    setting = TRY(set_book(inputs, std::move(fixes), "short pages"));
    keep_source(target, setting.source);
    return {};
}

// A piece is small, so it is simply set again until its chapters close well. Where a picture took the space and none of the last
// pages got a line for it, the chapter begins where the design puts it.
Result<void> measure_piece(Setting& setting, SettingInputs const& inputs, SourceTarget const& target, std::size_t minimum)
{
    struct Best {
        std::size_t lacking;
        std::uint64_t space;
    };
    std::map<std::string, Best> best;
    for (int round = 0; round < most_rounds_of_a_piece; ++round) {
        auto const lacking = short_last_pages(setting.measures.openers, minimum);
        if (lacking.empty())
            break;
        auto chapter_lines = setting.fixes.chapter_lines;
        for (auto const& [id, lines] : lacking) {
            best.try_emplace(id, lines, chapter_lines[id]);
            chapter_lines[id] = std::min<std::uint64_t>(chapter_lines[id] + lines, minimum - 1);
        }
        if (chapter_lines == setting.fixes.chapter_lines)
            break;
        TRY(set_with_space(setting, std::move(chapter_lines), inputs, target));
        auto const still_lacking = short_last_pages(setting.measures.openers, minimum);
        for (auto& [id, known] : best) {
            auto const found = still_lacking.find(id);
            auto const lines = found == still_lacking.end() ? 0 : found->second;
            if (lines < known.lacking)
                known = { lines, setting.fixes.chapter_lines[id] };
        }
    }
    auto chapter_lines = setting.fixes.chapter_lines;
    for (auto const& [id, known] : best)
        chapter_lines[id] = known.space;
    if (chapter_lines != setting.fixes.chapter_lines)
        TRY(set_with_space(setting, std::move(chapter_lines), inputs, target));
    return {};
}

}

std::vector<std::pair<std::string, std::size_t>> still_short_chapters(std::vector<OpenerEntry> openers, std::size_t minimum)
{
    std::vector<std::pair<std::string, std::size_t>> chapters;
    for (auto& opener : openers) {
        if (opener.last_page > opener.opener_page && opener.lines < minimum)
            chapters.emplace_back(std::move(opener.id), opener.lines);
    }
    return chapters;
}

// Every line of space after its opening moves one line of a chapter onto its last page.
Result<void> measure_short_pages(Setting& setting, SettingInputs const& inputs, SourceTarget const& target)
{
    auto const minimum = last_page_lines(inputs);
    if (minimum == 0 || !theme::flag(*inputs.design, "type.grid"))
        return {};
    if (!inputs.chapter_ids.empty())
        return measure_piece(setting, inputs, target, minimum);

    auto const lacking = short_last_pages(setting.measures.openers, minimum);
    if (lacking.empty())
        return {};
    auto chapter_lines = setting.fixes.chapter_lines;
    auto const spaces = TRY(measure_chapters_alone(setting, lacking, inputs, minimum));
    for (auto const& [id, lines] : spaces) {
        if (lines > 0)
            chapter_lines[id] = std::max(chapter_lines[id], lines);
    }
    if (chapter_lines == setting.fixes.chapter_lines)
        return {};
    return set_with_space(setting, std::move(chapter_lines), inputs, target);
}

// Filling and other settings have moved the pages since the first look.
Result<void> recheck_short_last_pages(Setting& setting, SettingInputs const& inputs, SourceTarget const& target)
{
    auto const minimum = last_page_lines(inputs);
    for (int round = 0; minimum != 0 && round < 2; ++round) {
        if (short_last_pages(setting.measures.openers, minimum).empty())
            break;
        TRY(measure_short_pages(setting, inputs, target));
        TRY(fill_short_pages(setting, inputs, target));
    }
    return {};
}

}
