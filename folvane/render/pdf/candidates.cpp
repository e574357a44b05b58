/*
 * Lays the book out again with cheaper widows and orphans and takes the result if it scores better
 * than the present setting. The candidates are set in parallel, then those that can still win have
 * their short pages filled one after another, and last the best of all replaces the setting.
 */
#include "folvane/render/pdf/candidates.hpp"

#include "folvane/render/pdf/parallel.hpp"

#include <cmath>

namespace folvane::render::pdf {

namespace {

Result<Setting> lay_out_candidate(SettingInputs const& inputs, double notes_lift, LayoutFixes costs)
{
    costs.notes_lift = notes_lift;
    auto setting = TRY(set_book(inputs, std::move(costs), "candidate"));
    TRY(measure_short_pages(setting, inputs, {}));
    return setting;
}

// The score a candidate would have if filling levelled every spread; try_candidates takes it as
// the best it can hope for.
double score_of_lonely_lines(SpreadCounts counts, BalanceWeights const& weights)
{
    counts.uneven = 0;
    return score(counts, weights);
}

}

bool is_better(SpreadCounts const& candidate, SpreadCounts const& best, BalanceWeights const& weights)
{
    // Scores this close count as equal, so that rounding does not decide. On a full tie the
    // present best stays.
    constexpr double equal = 1e-9;
    auto const difference = score(candidate, weights) - score(best, weights);
    return difference < -equal || (std::abs(difference) <= equal && candidate.pages < best.pages);
}

// Free widows and orphans sometimes let the spreads come out level. Such a setting costs whole layouts, so it is tried
// only when spreads stay uneven.
std::vector<LayoutFixes> candidate_costs(SpreadCounts const& counts, Design const& design)
{
    if (counts.uneven == 0 || !theme::flag(design, "type.widow_control") || theme::text(design, "type.balance") != "spreads")
        return {};
    // The first candidate frees orphans alone and keeps the design's price for widows, the second
    // frees both.
    return { { .widow_cost = theme::count(design, "type.widow_cost"), .orphan_cost = 0 }, { .widow_cost = 0, .orphan_cost = 0 } };
}

// The short pages of a candidate are filled only while it can still win.
Result<void> try_candidates(Setting& setting, SettingInputs const& inputs, SourceTarget const& target)
{
    auto const& design = *inputs.design;
    auto candidates = TRY(in_parallel<Setting>(candidate_costs(setting.measures.counts, design),
        [&](LayoutFixes const& costs) { return lay_out_candidate(inputs, setting.fixes.notes_lift, costs); }));

    auto const weights = balance_weights(design);
    auto best_score = score(setting.measures.counts, weights);
    for (auto& candidate : candidates) {
        // If the best score is 10 and a candidate has 12, but 8 without its uneven spreads, it is
        // worth filling; with 10 or more left it is not.
        if (best_score > score_of_lonely_lines(candidate.measures.counts, weights)) {
            TRY(fill_short_pages(candidate, inputs, {}));
            best_score = std::min(best_score, score(candidate.measures.counts, weights));
        }
    }

    auto* winner = &setting;
    for (auto& candidate : candidates) {
        if (is_better(candidate.measures.counts, winner->measures.counts, weights))
            winner = &candidate;
    }
    if (winner != &setting) {
        setting = std::move(*winner);
        keep_source(target, setting.source);
    }
    return {};
}

}
