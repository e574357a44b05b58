#include "folvane/render/pdf/chapters_alone.hpp"

#include "folvane/render/pdf/parallel.hpp"
#include "folvane/render/pdf/setting.hpp"

#include <algorithm>
#include <iostream>

namespace folvane::render::pdf {

namespace {

constexpr int most_attempts = 4;
constexpr std::size_t fewest_opening_lines = 3; // its title included: a title alone at the foot of a page is worse than a short last page

// Then the last page begins where its author asked for it, and holds what the author put there.
bool ends_on_a_page_of_its_own(std::vector<ir::Section> const& sections, std::string_view id)
{
    auto const section = std::ranges::find(sections, id, &ir::Section::id);
    if (section == sections.end())
        return false;
    auto const is_page_break = [](ir::Block const& block) { return std::holds_alternative<ir::PageBreak>(block.kind); };
    return std::ranges::any_of(section->blocks, is_page_break) && !is_page_break(section->blocks.back());
}

Result<ChapterMeasure> measure_chapter(SettingInputs const& inputs, LayoutFixes const& fixes, std::string_view id)
{
    auto source = write_source(inputs, fixes);
    if (auto const known = inputs.measure_cache->find(source)) {
        if (timing_enabled())
            std::cerr << "  already measured [short pages, one chapter]\n";
        return *known;
    }
    auto setting = TRY(set_source(inputs, fixes, std::move(source), "short pages, one chapter"));
    ChapterMeasure measure;
    auto const opener = std::ranges::find(setting.measures.openers, id, &OpenerEntry::id);
    if (opener != setting.measures.openers.end())
        measure = { true, opener->lines, opener->opener_page, setting.measures.lines[opener->opener_page - 1].baselines.size() };
    inputs.measure_cache->store(std::move(setting.source), measure);
    return measure;
}

struct ShortChapter {
    std::string id;
    std::size_t lacking = 0; // lines on its last page
    std::size_t opening_page = 0; // in the book; 0 when its opening was not found
};

// Each line of space moves a line of text. What asks for more is a picture or a long note, and for its sake no chapter begins
// lower than the others.
Result<ChapterSpace> find_space(ShortChapter const& chapter, SettingInputs const& inputs, LayoutFixes fixes, std::size_t minimum)
{
    auto& lines = fixes.chapter_lines[chapter.id];
    ChapterSpace best { chapter.id, lines };
    lines += chapter.lacking;
    if (chapter.opening_page == 0)
        return ChapterSpace { chapter.id, lines };
    if (ends_on_a_page_of_its_own(inputs.book->sections, chapter.id))
        return best;

    fixes.fills.clear(); // their paragraphs are counted through the whole book
    auto alone = inputs;
    alone.chapter_ids = { chapter.id };
    alone.first_page = chapter.opening_page;
    auto const expected_page = chapter.opening_page % 2 == 1 ? 1u : 2u;
    auto most_lines = minimum - chapter.lacking;
    for (int attempt = 0; attempt < most_attempts && lines < minimum; ++attempt) {
        auto const measure = TRY(measure_chapter(alone, fixes, chapter.id));
        if (!measure.found || measure.opener_page != expected_page || measure.opening_lines < fewest_opening_lines)
            break;
        if (measure.lines > most_lines) {
            most_lines = measure.lines;
            best.lines = lines;
        }
        if (measure.lines >= minimum)
            break;
        lines += minimum - measure.lines;
    }
    return best;
}

}

std::optional<ChapterMeasure> ChapterMeasureCache::find(std::string const& source) const
{
    std::lock_guard const lock(mutex_);
    auto const found = measures_.find(source);
    return found == measures_.end() ? std::nullopt : std::optional(found->second);
}

void ChapterMeasureCache::store(std::string source, ChapterMeasure measure)
{
    std::lock_guard const lock(mutex_);
    measures_.insert_or_assign(std::move(source), measure);
}

LinesLacking short_last_pages(std::vector<OpenerEntry> const& openers, std::size_t minimum)
{
    LinesLacking lacking;
    for (auto const& [id, lines] : still_short_chapters(openers, minimum))
        lacking[id] = minimum - lines;
    return lacking;
}

Result<std::vector<ChapterSpace>> measure_chapters_alone(Setting const& setting, LinesLacking const& short_chapters, SettingInputs const& inputs, std::size_t minimum)
{
    std::map<std::string_view, std::size_t> opening_pages;
    for (auto const& opener : setting.measures.openers)
        opening_pages[opener.id] = opener.opener_page;

    std::vector<ShortChapter> chapters;
    for (auto const& [id, lacking] : short_chapters)
        chapters.push_back({ id, lacking, opening_pages[id] });
    return in_parallel<ChapterSpace>(chapters, [&](ShortChapter const& chapter) { return find_space(chapter, inputs, setting.fixes, minimum); });
}

}
