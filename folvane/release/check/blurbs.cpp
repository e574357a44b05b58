// Pages of praise: each blurb is a quotation, with the name of who said it.
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"

namespace folvane::check {

// Warns of pages of praise that hold prose without a quotation, and notes quotations without a
// source. The entry point goes through the book's sections and hands those of the Blurbs kind to
// the page check. That one counts the blocks that stand directly in the section and judges by the
// counts alone.
static void check_page_of_praise(ir::Section const& section, Findings& found)
{
    std::size_t paragraphs = 0, quotations = 0, nameless = 0;
    for (auto const& block : section.blocks) {
        if (std::holds_alternative<ir::Para>(block.kind))
            ++paragraphs;
        if (auto const* quote = std::get_if<ir::BlockQuote>(&block.kind)) {
            ++quotations;
            if (!quote->attribution)
                ++nameless;
        }
    }

    auto const name = quoted(section.title.value_or("Praise"));
    // One quotation is enough to keep this quiet, so a page with an introduction of two paragraphs
    // and one quotation passes. An empty page gives no finding either.
    if (paragraphs > 0 && quotations == 0)
        found.push_back({ Level::Warn, "blurbs", name + " is set as prose, not as quotations.",
            "Write each one as a block quotation with its source on a line of its own after it — `> …` then `> — The Fen Review`. "
            "It will be set as praise, and a reader who cannot see the page will be told who said it.",
            section.source });
    // Both findings can't come from one page: this one needs a quotation, and the one above needs
    // there to be none.
    if (nameless > 0)
        found.push_back({ Level::Note, "blurbs", filled("{} of the quotations in {} do not say who said them.", nameless, name),
            "Praise from nobody in particular is worth less than praise from somebody. "
            "Add `— The Fen Review` as the last line of the quotation.",
            section.source });
}

void check_blurbs(ir::Book const& book, Findings& found)
{
    for (auto const& section : book.sections)
        if (section.kind == ir::SectionKind::Blurbs)
            check_page_of_praise(section, found);
}

}
