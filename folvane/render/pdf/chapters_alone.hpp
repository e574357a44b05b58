// How much space the opening of a short chapter needs is learnt by setting that chapter alone, on the same side of the
// spread as in the book. The whole book need then be set only once more.
#pragma once

#include "folvane/render/pdf.hpp"

namespace folvane::render::pdf {

using LinesLacking = std::map<std::string, std::size_t, std::less<>>; // by section id: what its last page lacks

// The chapters that run past their opening page and close on fewer lines than the minimum.
LinesLacking short_last_pages(std::vector<OpenerEntry> const& openers, std::size_t minimum);

struct ChapterSpace {
    std::string id;
    std::uint64_t lines = 0; // after its opening
};
Result<std::vector<ChapterSpace>> measure_chapters_alone(Setting const& setting, LinesLacking const& short_chapters, SettingInputs const& inputs, std::size_t minimum);

}
