// Lines that are styled, look, count or stand alike are a series. The one that parts the whole document best has the titles of
// its chapters.
#pragma once

#include "folvane/import/docx/short_lines.hpp"

namespace folvane::import::docx {

struct TitleSeries {
    std::vector<std::size_t> lines = {}; // in order
    double on_new_pages = 0, set_off = 0, counted = 0; // shares of them
    double pages_opened = 0; // the share of all pages that begin with one of them
    double points = 0;
};

// None where nothing parts the text, and no line alone begins a chapter.
std::optional<TitleSeries> find_title_series(ShortLines const& document, Guesses const& guesses, Holds holds, std::set<std::size_t> const& in_contents);

}
