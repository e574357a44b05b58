// What a reader finds on a page: words, each run with its place and size.
#pragma once

#include "typst/document.hpp"

#include <string>
#include <string_view>
#include <vector>

namespace folvane::typst {

// One run of text as it was set, which may hold several words or part of one.
struct WordRun {
    std::string text;
    double x = 0, y = 0, size = 0, right = 0; // y is the baseline
};

// Walks groups depth first, adding up offsets, so runs come in the order of the frame's items. A
// group's transform is not applied, and shapes and pictures are passed over.
inline void collect_words(Frame const& frame, Point at, std::vector<WordRun>& words)
{
    for (auto const& item : frame.items) {
        auto const place = Point { at.x + item.at.x, at.y + item.at.y };
        if (auto const* group = std::get_if<Group>(&item.kind)) {
            collect_words(*group->frame, place, words);
        } else if (auto const* text = std::get_if<TextItem>(&item.kind)) {
            auto right = place.x;
            // Advances are shares of the size: 0.7 at size 10 moves the right edge by 7.
            for (auto const& glyph : text->glyphs)
                right += static_cast<double>(glyph.x_advance) * text->size;
            words.push_back({ text->text, place.x, place.y, text->size, right });
        }
    }
}

inline std::vector<WordRun> words_on(Page const& page)
{
    std::vector<WordRun> words;
    collect_words(*page.frame, {}, words);
    return words;
}

}
