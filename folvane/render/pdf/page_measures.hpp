// What balancing knows of laid-out pages: where their lines stand, how deep the text reaches, where paragraphs and
// chapters begin, and how many widows, orphans and uneven spreads there are. All of it is read from the pages and the
// marks on them, never from the book. Lengths are points, measured downwards from the top of the page.
#pragma once

#include "folvane/ir.hpp"
#include "folvane/spreads.hpp"
#include "folvane/theme.hpp"
#include "typst/document.hpp"

#include <cstddef>
#include <cstdint>
#include <limits>
#include <map>
#include <optional>
#include <set>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::render::pdf {

// The design's lengths.
double body_size(Design const& design);
double line_step(Design const& design); // from baseline to baseline

struct Band { // the text block, with a little room for lines that overhang it
    double top = std::numeric_limits<double>::lowest(), bottom = std::numeric_limits<double>::max();
};
Band page_margins(Design const& design, double page_height);

struct TextRun { // one stretch of a line with one face and size; its text belongs to the document
    std::string_view text;
    double baseline = 0, x = 0, size = 0;
};
struct PageLines {
    std::vector<TextRun> runs; // by baseline, then by x
    std::vector<double> baselines; // each line once
};
std::vector<TextRun> frame_text_runs(typst::Frame const& frame, Point offset = {});
std::vector<PageLines> page_baselines(std::span<typst::Page const> pages, Band band = {});

// The marks that the source puts on the pages. `marks` are those of typst::find_marks, asked for once.
using Marks = std::span<typst::Found const>;
struct PageMark {
    std::size_t page = 1;
    std::string value;
};
std::vector<PageMark> query_marks(Marks marks, std::string_view label); // by page
std::map<std::size_t, double> query_foot_marks(Marks marks); // the top of the notes of each page that has some

struct ParagraphStart {
    std::size_t page = 1;
    double y = 0;
    std::size_t number = 0; // as the source counts paragraphs, from 1; 0 for a page that shows something else
    bool follows_paragraph = false; // only there may space be opened
};
std::vector<ParagraphStart> paragraph_positions(Marks marks); // by page, from the top down

struct OpenerEntry { // one chapter
    std::string id;
    std::size_t opener_page = 0, last_page = 0, lines = 0; // lines: on its last page
    bool operator==(OpenerEntry const&) const = default;
};
std::vector<OpenerEntry> query_openers(std::span<ir::Section const> sections, Marks marks, std::span<PageLines const> lines);
std::set<std::size_t> front_matter_pages(std::span<ir::Section const> sections, Marks marks, std::size_t page_count);

struct TextDepths { // the last baseline of each page, 0 without text
    std::vector<double> all, body; // with the notes at the foot, and above them
};
TextDepths text_depths(std::span<PageLines const> runs, std::map<std::size_t, double> const& foot_marks, double band_bottom);

// How much deeper the pages with notes reach than the others.
double notes_depth_difference(std::span<double const> all, std::map<std::size_t, double> const& foot_marks);

// One number tells how good a layout is; lower is better.
struct BalanceWeights {
    double widow = 2, orphan = 0, uneven = 1;
};
BalanceWeights balance_weights(Design const& design);
struct SpreadCounts {
    std::size_t widows = 0, orphans = 0, uneven = 0, pages = 0;
    bool operator==(SpreadCounts const&) const = default;
};
double score(SpreadCounts const& counts, BalanceWeights const& weights);

// What is wrong around titles. It weighs nothing: no other setting of the book would mend it.
struct TitleFaults {
    std::size_t low_texts = 0; // chapters whose text begins over a line lower below its title than usual
    std::size_t bare = 0; // titles of chapters that are alone on their page
    std::size_t at_foot = 0; // other titles with less than two lines below them
    bool operator==(TitleFaults const&) const = default;
};

// Everything above for one document, measured once for all the steps that ask. It points into the document's frames.
struct Measures {
    Band band;
    std::vector<PageLines> lines; // within the band
    std::vector<typst::Found> marks;
    std::map<std::size_t, double> foot_marks;
    std::vector<ParagraphStart> paragraphs;
    std::vector<OpenerEntry> openers;
    std::set<std::size_t> front_matter;
    TextDepths depths;
    spreads::SpreadReport spreads;
    SpreadCounts counts;
    TitleFaults titles;
};
Measures measure(typst::Document const& document, std::span<ir::Section const> sections, Design const& design);

}
