/*
 * Sets the book until its inside margin suits its page count, then once more if other colours are
 * wanted. lay_out chooses between setting the book whole and through BookInPieces, and
 * settle_margin repeats setting and balancing under wider margins. The order matters: balancing in
 * pieces drops earlier fixes, so the contents and the final colours come after it and build on
 * what it found.
 */
#include "folvane/printing/print/layout.hpp"

#include "base/number.hpp"
#include "folvane/printing/print/pieces.hpp"

namespace folvane::print {

namespace pdf = render::pdf;

namespace {

std::string inches_text(double inches) { return fixed_decimals(inches, 3) + "in"; }

Result<pdf::Setting> set_and_balance(pdf::SettingInputs const& inputs, std::optional<BookInPieces>& pieces, std::string_view label)
{
    if (pieces)
        return pieces->set_and_balance(inputs);
    auto setting = TRY(pdf::set_book(inputs, {}, label));
    TRY(pdf::balance(setting, inputs, {}));
    return setting;
}

// A wider margin may add pages, and more pages may want a wider margin. Each time balancing begins anew: what was found
// for other lines would leave its gaps in the wrong places. `design` is the one that the inputs point to.
Result<Layout> settle_margin(pdf::SettingInputs const& inputs, Design& design, std::optional<BookInPieces>& pieces)
{
    constexpr int most_widenings = 3;
    auto setting = TRY(set_and_balance(inputs, pieces, "first"));
    auto const designed = theme::length(design, "page.margin_inner").inches();
    InsideMargin margin { designed, designed };
    for (int widenings = 0;; ++widenings) {
        auto const pages = setting.document.pages.size();
        // At 310 pages a margin of 0.4 inches is below the 0.625 needed, so the book is set again.
        // If it then has 320 pages, the same band holds and the loop ends. The margin is never
        // narrowed, even if the count falls.
        auto const needed = least_inside_margin(pages);
        if (margin.used >= needed)
            return Layout { std::move(setting), margin };
        if (widenings == most_widenings)
            return fail("the inside margin did not settle: at " + std::to_string(pages) + " pages this book needs " + inches_text(needed)
                + ", and widening it keeps pushing the count into the next band. Set page.margin_inner explicitly.");
        margin.used = needed;
        theme::set_at_path(design, "page.margin_inner", { inches_text(needed) });
        setting = TRY(set_and_balance(inputs, pieces, "gutter"));
    }
}

}

double least_inside_margin(std::uint64_t pages)
{
    struct Band {
        std::uint64_t most_pages;
        double inches;
    };
    constexpr Band bands[] = { { 150, 0.375 }, { 300, 0.5 }, { 500, 0.625 }, { 700, 0.75 }, { UINT64_MAX, 0.875 } };
    // Takes the first band that reaches the count: 300 pages need 0.5 inches, 301 need 0.625. The
    // last band ends at UINT64_MAX, so there is one to dereference for any count.
    return std::ranges::lower_bound(bands, pages, {}, &Band::most_pages)->inches;
}

Result<Layout> lay_out(pdf::SettingInputs inputs, std::uint64_t memory, render::Colours colours)
{
    auto design = *inputs.design;
    // settle_margin writes the wider margin into this copy, and the later settings read it through
    // the inputs. The caller's design stays as it was.
    inputs.design = &design;
    std::optional<BookInPieces> pieces;
    if (auto plan = plan_pieces(*inputs.book, memory); plan.size() > 1)
        pieces.emplace(std::move(plan));

    auto layout = TRY(settle_margin(inputs, design, pieces));
    if (pieces)
        layout.setting = TRY(pieces->settle_contents(inputs, std::move(layout.setting)));
    if (colours == inputs.colours)
        return layout;
    inputs.colours = colours;
    // Both ways reuse the fixes already found instead of balancing again, so the colours are all
    // that changes in the inputs.
    layout.setting = TRY(pieces ? pieces->set_again(inputs) : pdf::set_book(inputs, layout.setting.fixes, "ink"));
    return layout;
}

}
