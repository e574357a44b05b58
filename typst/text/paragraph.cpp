#include "typst/text/paragraph.hpp"

#include "typst/caches.hpp"
#include "typst/text/line_setting.hpp"

namespace folvane::typst {

namespace {

TextLines make_lines(Paragraph const& paragraph, double width, World const& world)
{
    TextLines lines;
    auto const text = text_of(paragraph);
    if (text.text.empty())
        return lines;
    auto const shaped = shape(text, paragraph.right_to_left, world);
    auto const places = break_places(text, paragraph.justify);
    auto const measured = measure_places(paragraph, text, shaped, places);
    auto const ends = choose_lines(paragraph, width, places, measured);

    SetParagraph const from { paragraph, text, shaped, width };
    lines.reserve(ends.size());
    BreakPlace const* previous = nullptr;
    for (auto const end : ends) {
        lines.push_back(set_line(from, previous, places[end]));
        previous = &places[end];
    }
    return lines;
}

}

std::shared_ptr<TextLines const> break_paragraph(Paragraph const& paragraph, double width, World const& world, Caches& caches)
{
    return caches.paragraphs.lines(paragraph, width, world.book(), [&] { return make_lines(paragraph, width, world); });
}

double widest_word(Paragraph const& paragraph, World const& world, Caches& caches)
{
    auto words = paragraph;
    words.justify = false;
    words.hyphenation_cost = std::numeric_limits<double>::infinity();
    double widest = 0;
    for (auto const& line : *break_paragraph(words, 0, world, caches))
        widest = std::max(widest, line.width);
    return widest;
}

}
