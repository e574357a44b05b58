/*
 * Turns a paragraph into lines: its text is gathered and shaped, places for line ends are found
 * and measured, some of them are chosen, and each chosen one closes a line. break_paragraph hands
 * this work to the cache as a callable, while widest_word only measures and sets no lines.
 */
#include "typst/text/paragraph.hpp"

#include "typst/caches.hpp"
#include "typst/text/line_choice.hpp"
#include "typst/text/line_setting.hpp"
#include "typst/text/long_words.hpp"

namespace folvane::typst {

namespace {

BrokenParagraph make_lines(Paragraph const& paragraph, double width, World const& world)
{
    auto const text = text_of(paragraph);
    if (text.text.empty())
        return {};
    auto const shaped = shape(text, paragraph.right_to_left, world);
    auto const [places, measured] = places_for(paragraph, text, shaped, width);
    auto [ends, variants] = choose_lines(paragraph, width, places, measured);

    SetParagraph const from { paragraph, text, shaped, width };
    TextLines lines;
    lines.reserve(ends.size());
    BreakPlace const* previous = nullptr;
    // ends holds indexes into places. previous points into that same vector, which must therefore
    // stay unchanged until the last line is set.
    for (auto const end : ends) {
        lines.push_back(set_line(from, lines.size(), previous, places[end]));
        previous = &places[end];
    }
    return { std::move(lines), std::move(variants) };
}

}

std::shared_ptr<BrokenParagraph const> break_paragraph(Paragraph const& paragraph, double width, World const& world, Caches& caches)
{
    return caches.paragraphs.lines(paragraph, width, world.book(), [&] { return make_lines(paragraph, width, world); });
}

double widest_word(Paragraph const& paragraph, World const& world)
{
    auto const text = text_of(paragraph);
    auto const places = break_places(text, Hyphens::WhereAsked);
    if (places.empty())
        return 0;
    auto const measured = measure_places(paragraph, text, shape(text, paragraph.right_to_left, world), places);
    double widest = 0, begin = 0;
    for (std::size_t i = 0; i < places.size(); ++i) {
        // begin stays where it is, so the word counts undivided: with a hyphen place at 30 points
        // and the word's end at 50, the result is 50.
        if (places[i].kind == LineEnd::Hyphen)
            continue;
        widest = std::max(widest, measured[i].at_end.width - begin);
        begin = measured[i].at_begin.width;
    }
    return widest;
}

}
