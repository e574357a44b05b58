#include "folvane/render/pdf.hpp"

namespace folvane::render::pdf {

// Notes end at the very foot of the text area, a little below the last line of other pages. Raising the foot of all
// pages brings them level; it is tried whole, then in halves.
Result<void> lift_notes(Setting& setting, SettingInputs const& inputs, SourceTarget const& target)
{
    if (!theme::flag(*inputs.design, "type.lift_notes"))
        return {};
    auto const weights = balance_weights(*inputs.design);
    auto const smallest = line_step(*inputs.design) / 8;
    auto lift = notes_depth_difference(setting.measures.depths.all, setting.measures.foot_marks);
    for (int trial = 0; trial < 3 && lift > smallest; ++trial, lift /= 2) {
        auto fixes = setting.fixes;
        fixes.notes_lift = lift;
        auto lifted = TRY(set_book(inputs, std::move(fixes), "notes"));
        auto const &old_counts = setting.measures.counts, &new_counts = lifted.measures.counts;
        if (new_counts.pages == old_counts.pages && score(new_counts, weights) < score(old_counts, weights)) {
            setting = std::move(lifted);
            keep_source(target, setting.source);
            break;
        }
    }
    return {};
}

Result<void> balance(Setting& setting, SettingInputs const& inputs, SourceTarget const& target)
{
    TRY(measure_short_pages(setting, inputs, target));
    TRY(lift_notes(setting, inputs, target));
    TRY(fill_short_pages(setting, inputs, target));
    if (inputs.chapter_ids.empty())
        TRY(try_candidates(setting, inputs, target));
    return recheck_short_last_pages(setting, inputs, target);
}

}
