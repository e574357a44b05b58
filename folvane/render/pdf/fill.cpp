/*
 * Levels spreads by putting space between paragraphs on their shorter pages. Each round of
 * fill_short_pages chooses gaps from the measures of the last accepted setting, adds them to those
 * already there and sets the whole book anew. The rounds end when nothing is left to choose or a
 * trial is not good enough, and then gaps that bought nothing are withdrawn.
 */
#include "folvane/render/pdf.hpp"
#include "folvane/render/pdf/gaps.hpp"

#include <algorithm>
#include <cmath>
#include <numeric>

namespace folvane::render::pdf {

namespace {

bool balances_spreads(Design const& design) { return theme::text(design, "type.balance") == "spreads"; }

double total(Gaps const& gaps)
{
    return std::accumulate(gaps.begin(), gaps.end(), 0.0, [](double sum, auto const& gap) { return sum + gap.second; });
}

// The new gaps replace the old ones whole; the other fixes of the setting stay.
Result<Setting> set_with_gaps(Setting const& setting, Gaps gaps, SettingInputs const& inputs, std::string_view label)
{
    auto fixes = setting.fixes;
    fixes.fills = std::move(gaps);
    return set_book(inputs, std::move(fixes), label);
}

void take(Setting& setting, Setting better, SourceTarget const& target)
{
    setting = std::move(better);
    // Must follow the move, so that the source kept is that of the new setting.
    keep_source(target, setting.source);
}

// A gap whose page is still the shorter one of its spread has bought nothing.
Result<void> withdraw_idle_gaps(Setting& setting, SettingInputs const& inputs, SourceTarget const& target)
{
    auto const weights = balance_weights(*inputs.design);
    auto remaining = without_idle_gaps(setting.fixes.fills, setting.measures);
    // Nothing is idle, so a whole layout is saved.
    if (remaining == setting.fixes.fills)
        return {};
    auto trial = TRY(set_with_gaps(setting, std::move(remaining), inputs, "withdraw"));
    auto const old_score = score(setting.measures.counts, weights), new_score = score(trial.measures.counts, weights);
    // With equal scores the trial wins only if it needs less space in all.
    if (new_score < old_score || (new_score == old_score && total(setting.fixes.fills) > total(trial.fixes.fills)))
        take(setting, std::move(trial), target);
    return {};
}

}

Result<void> fill_short_pages(Setting& setting, SettingInputs const& inputs, SourceTarget const& target)
{
    auto const& design = *inputs.design;
    if (!theme::flag(design, "type.fill_short_pages") || !balances_spreads(design))
        return {};

    auto const weights = balance_weights(design);
    auto const rounds = theme::count(design, "type.fill_rounds");
    for (std::size_t round = 1; round <= rounds; ++round) {
        auto const chosen = choose_gaps(setting.measures, design, setting.fixes.fills);
        if (chosen.empty())
            break;
        auto trial = TRY(set_with_gaps(setting, with_gaps(setting.fixes.fills, chosen, paragraph_gap(design)), inputs, "fill"));
        // With 4 rounds an equal score is accepted in rounds 1 to 3, provided uneven spreads carry
        // weight, and refused in round 4. A worse score ends the rounds at once.
        auto const old_score = score(setting.measures.counts, weights), new_score = score(trial.measures.counts, weights);
        // An equal layout may be a step on the way, but there is no way after the last round.
        if (!(new_score < old_score || (new_score == old_score && weights.uneven > 0 && round < rounds)))
            break;
        take(setting, std::move(trial), target);
    }
    if (setting.fixes.fills.empty())
        return {};
    // Rounds accepted on an equal score may have left gaps without effect, so this runs however
    // the loop ended.
    return withdraw_idle_gaps(setting, inputs, target);
}

}
