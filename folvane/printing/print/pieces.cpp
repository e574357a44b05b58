/*
 * Sets a long book as a row of pieces and treats the joined pages as one setting. plan_pieces
 * shares out the sections by their word counts, and BookInPieces keeps the plan and one set of
 * fixes for each piece. set_and_balance has to run first, because it fills the fixes that
 * settle_contents and set_again work from. Measures are taken from the joined document, so scores
 * and page numbers are those of the whole book.
 */
#include "folvane/printing/print/pieces.hpp"

#include "folvane/render/page_marks.hpp"

#include <algorithm>

namespace folvane::print {

namespace pdf = render::pdf;

namespace {

using ContentsPages = decltype(render::LayoutFixes::contents_pages);

ContentsPages printed_folios(pdf::Marks marks)
{
    std::map<std::size_t, std::string> folios;
    for (auto const& [page, folio] : pdf::query_marks(marks, render::page_marks::folio))
        folios[page] = folio;
    ContentsPages contents;
    for (auto const& [page, id] : pdf::query_marks(marks, render::page_marks::starts)) {
        // A page that prints no folio leaves its chapters out of the contents. The lookup by []
        // gives an empty text for such a page.
        if (!folios[page].empty())
            contents[id] = folios[page];
    }
    return contents;
}

}

std::vector<pdf::Piece> plan_pieces(ir::Book const& book, std::uint64_t memory)
{
    constexpr std::uint64_t bytes_for_a_word = 24'000;
    // 2,400,000,000 bytes allow 100,000 words. Chapters of 60,000, 30,000 and 20,000 words then
    // make two pieces: the third would bring the sum to 110,000 and starts the second.
    auto const most_words = memory / bytes_for_a_word;

    std::vector<pdf::Piece> plan(1);
    std::uint64_t words_in_piece = 0;
    auto has_body = false;
    for (auto const& section : book.sections) {
        if (!section.in_print)
            continue;
        // A section without words, of pictures for one, still counts as 1.
        auto const words = std::max<std::uint64_t>(ir::count_words(section.blocks), 1);
        auto const is_body = !ir::is_front_matter_kind(section.kind);
        // Sections are never split, so a chapter above the limit makes a piece that is too large.
        // has_body needs no reset: a new piece begins with the body section that caused it.
        if (is_body && has_body && words_in_piece + words > most_words) {
            plan.emplace_back();
            words_in_piece = 0;
        }
        plan.back().push_back(section.id);
        words_in_piece += words;
        has_body = has_body || is_body;
    }
    return plan;
}

BookInPieces::BookInPieces(std::vector<pdf::Piece> plan)
    : plan_(std::move(plan))
{
}

Result<pdf::Setting> BookInPieces::set_and_balance(Inputs const& inputs)
{
    fixes_.clear();
    auto best = TRY(set(inputs, fixes_, true));
    auto const weights = pdf::balance_weights(*inputs.design);
    for (auto const& costs : pdf::candidate_costs(best.measures.counts, *inputs.design)) {
        // Each piece starts from the same costs. The trial has its own vector, so a candidate that
        // loses leaves fixes_ alone.
        std::vector fixes(plan_.size(), costs);
        auto candidate = TRY(set(inputs, fixes, true));
        // On a tie the earlier setting stays. Setting and fixes must be replaced together, or
        // set_again would produce other pages than those returned here.
        if (pdf::score(candidate.measures.counts, weights) < pdf::score(best.measures.counts, weights)) {
            best = std::move(candidate);
            fixes_ = std::move(fixes);
        }
    }
    return best;
}

Result<pdf::Setting> BookInPieces::settle_contents(Inputs const& inputs, Setting setting)
{
    constexpr int most_rounds = 3;
    for (int round = 0; round < most_rounds; ++round) {
        auto const contents = printed_folios(setting.measures.marks);
        // Settled means that the folios now printed are the ones this setting was made with.
        // Looking at the first piece is enough, since the loop below gives all of them the same
        // contents. Without any folios there is nothing to write in.
        if (contents.empty() || contents == fixes_.front().contents_pages)
            return setting;
        for (auto& fixes : fixes_)
            fixes.contents_pages = contents;
        setting = TRY(set_again(inputs));
    }
    return fail("the contents did not settle: writing its page numbers in keeps moving the pages they name. One of this book's titles is "
                "long enough that the number beside it pushes the line over. This is a fault in Folvane rather than in the book.");
}

Result<pdf::Setting> BookInPieces::set_again(Inputs const& inputs) { return set(inputs, fixes_, false); }

Result<pdf::Setting> BookInPieces::set(Inputs const& inputs, std::vector<render::LayoutFixes>& fixes, bool balancing) const
{
    auto document = TRY(pdf::set_in_pieces(inputs, plan_, fixes, balancing, std::nullopt));
    auto measures = pdf::measure(document, inputs.book->sections, *inputs.design);
    return Setting { std::move(document), pdf::merge_piece_fixes({}, fixes), {}, std::move(measures) };
}

}
