/*
 * Adds up widths and stretch along the shaped text and notes the running sum at the two bytes of a
 * place, so that a line's extent is one sum minus another. Measurer walks runs and placed pieces
 * together in text order. Before anything is added, reach notes the places up to its beginning,
 * and cut notes those inside a cluster. Both go through note, which takes a place's end first and
 * its begin second.
 */
#include "typst/text/measured_places.hpp"

#include "typst/text/line_choice.hpp"

#include <algorithm>

namespace folvane::typst {

namespace {

// Signs of Chinese and Japanese stand without spaces; the distances between them give instead.
constexpr double ideograph_stretch = 0.15;

// Good for one pass, as measure moves the result out. The places must be sorted, and there must be
// at least one: waits_for_begin_ starts at the last of them, which takes the hanging part of the
// first line.
class Measurer {
public:
    Measurer(Paragraph const& paragraph, ParagraphText const& text, ShapedText const& shaped, std::vector<BreakPlace> const& places)
        : paragraph_(paragraph)
        , text_(text)
        , shaped_(shaped)
        , places_(places)
        , result_(places.size())
        , waits_for_begin_(places.size() - 1)
    {
    }

    std::vector<MeasuredPlace> measure()
    {
        auto placed = text_.placed.begin();
        for (std::size_t i = 0; i < shaped_.runs.size(); ++i) {
            auto const& run = shaped_.runs[i];
            for (; placed != text_.placed.end() && placed->at < run.begin; ++placed)
                add_placed(*placed);
            add_run(run, i + 1 < shaped_.runs.size() ? &shaped_.runs[i + 1] : nullptr);
        }
        for (; placed != text_.placed.end(); ++placed)
            add_placed(*placed);
        reach(static_cast<std::uint32_t>(text_.text.size()));
        return std::move(result_);
    }

private:
    void add_placed(PlacedPiece const& placed)
    {
        auto const& piece = paragraph_.pieces[placed.piece];
        reach(placed.at);
        // Tracking and hanging belong to characters. Without this reset, a line that ends behind
        // an inset would lose the tracking of the letter before it.
        last_ = {};
        if (auto const* inset = std::get_if<Inset>(&piece))
            sum_.width += inset->frame->size.width;
        else if (auto const* gap = std::get_if<Gap>(&piece))
            sum_ += { .width = gap->width, .shares = gap->share };
    }

    void add_run(ShapedRun const& run, ShapedRun const* next)
    {
        run_ = &run;
        hyphen_ = -1;
        auto const tracking = run.tracking();
        // Tracking stands between clusters, so the last one of a run gets it only if the next run
        // follows directly with the same tracking.
        auto const goes_on = next && next->begin == run.end && next->tracking() == tracking;
        auto const text = std::string_view(text_.text);
        for_each_cluster(shaped_.glyphs, run.first_glyph, run.last_glyph, run.end, [&](Cluster const& cluster) {
            reach(cluster.begin);
            auto const characters = text.substr(cluster.begin, cluster.end - cluster.begin);
            auto const extent = extent_of(run, shaped_.glyphs, cluster, characters);
            if (next_byte() < cluster.end)
                cut(cluster, extent);
            last_ = { characters, extent.width, cluster.end < run.end || goes_on ? tracking : 0 };
            if (waits_for_begin_) {
                result_[*waits_for_begin_].hangs_at_begin = paragraph_.justify ? hanging_part(characters) * extent.width : 0;
                waits_for_begin_.reset();
            }
            sum_ += extent;
            sum_.width += last_.tracking;
        });
    }

    // The next byte that a place names. Places are in order, and so are their two bytes.
    std::uint32_t next_byte() const
    {
        if (place_ == places_.size())
            return UINT32_MAX;
        return at_begin_ ? places_[place_].begin : places_[place_].end;
    }

    // Notes the sums for all places up to a byte.
    void reach(std::uint32_t byte)
    {
        // In “a b”, with a place that ends at 1 and begins at 2, the end is noted before the space
        // is added and the begin after it, so the space widens neither line.
        while (next_byte() <= byte)
            note(sum_);
    }

    // A ligature that a line's end would cut: each of its letters counts for an equal part.
    void cut(Cluster const& cluster, Extent const& extent)
    {
        while (next_byte() < cluster.end) {
            auto sum = sum_;
            // The parts go by bytes: if “ffi” takes bytes 10 to 13 and is 9 points wide, a place
            // at 11 gets 9 * 1 / 3 = 3 points on top of sum_.
            sum.width += extent.width * (next_byte() - cluster.begin) / (cluster.end - cluster.begin);
            note(sum);
        }
    }

    void note(Extent const& sum)
    {
        auto& measured = result_[place_];
        if (at_begin_) {
            measured.at_begin = sum;
            // The hyphen stands again on the new line, and moving the begin back by its width
            // makes that line wider by as much. The same sign hangs at both edges, so its value is
            // copied, which works because the end was noted before.
            if (places_[place_].kind == LineEnd::RepeatedHyphen) {
                measured.at_begin.width -= last_.width + last_.tracking;
                measured.hangs_at_begin = measured.hangs_at_end;
            } else
                waits_for_begin_ = place_;
            ++place_;
        } else {
            measured.at_end = sum;
            // sum_ already holds the tracking behind the last character, which has no neighbour at
            // the end of a line.
            measured.at_end.width -= last_.tracking;
            if (places_[place_].kind == LineEnd::Hyphen)
                measured.hyphen = hyphen_width();
            if (paragraph_.justify)
                measured.hangs_at_end = places_[place_].kind == LineEnd::Hyphen ? hanging_part("-") * measured.hyphen : hanging_part(last_.characters) * last_.width;
        }
        at_begin_ = !at_begin_;
    }

    double hyphen_width()
    {
        // The hyphen is shaped at most once per run, since add_run sets hyphen_ back to -1.
        if (hyphen_ < 0) {
            hyphen_ = 0;
            for (auto const& glyph : shape_part(*run_, "-"))
                hyphen_ += glyph.x_advance * run_->size;
        }
        return hyphen_;
    }

    Paragraph const& paragraph_;
    ParagraphText const& text_;
    ShapedText const& shaped_;
    std::vector<BreakPlace> const& places_;
    std::vector<MeasuredPlace> result_;

    Extent sum_;
    struct {
        std::string_view characters;
        double width = 0, tracking = 0;
    } last_;
    ShapedRun const* run_ = nullptr;
    double hyphen_ = -1; // its width in this run, once it is known
    std::size_t place_ = 0; // the next one …
    bool at_begin_ = false; // … and which of its bytes
    std::optional<std::size_t> waits_for_begin_; // a place whose next line begins with the coming characters
};

}

std::vector<MeasuredPlace> measure_places(Paragraph const& paragraph, ParagraphText const& text, ShapedText const& shaped, std::vector<BreakPlace> const& places)
{
    return Measurer(paragraph, text, shaped, places).measure();
}

// Advances are fractions of the font size. There must be at least one character, as the first byte
// is read. Raw text returns early, so its spaces have nothing to stretch or give up.
Extent extent_of(ShapedRun const& run, std::vector<ShapedGlyph> const& glyphs, Cluster const& cluster, std::string_view characters)
{
    double width = 0;
    for (auto i = cluster.first; i < cluster.last; ++i)
        width += glyphs[i].x_advance;
    width *= run.size;
    Extent extent { .width = width, .letters = run.spaced ? run.size : 0 };
    if (run.style->raw)
        return extent;
    auto const first = static_cast<unsigned char>(characters.front());
    // A space gives up at most the share space_shrink of its width, less if it would fall below
    // narrowest_space times the font size, and nothing if it is that narrow already. An ideograph
    // of 10 points counts 0.15 * 10 = 1.5 points as spaces instead, and keeps its letters.
    if (first == ' ' || (first == 0xC2 && characters == "\u00A0"))
        return { .width = width, .spaces = width, .excess = std::clamp(width - narrowest_space * run.size, 0.0, space_shrink * width) };
    else if (first >= 0xE3 && first <= 0xE9) // U+3000 to U+9FFF
        extent.spaces = ideograph_stretch * run.size, extent.excess = space_shrink * extent.spaces;
    return extent;
}

// Expects one character. An empty view or a ligature matches no sign and gives 0, which note
// relies on for a line that ends behind an inset.
double hanging_part(std::string_view character)
{
    constexpr double half = 0.5, most = 0.6;
    if (character.size() == 1)
        return character[0] == '.' || character[0] == ',' ? most : character[0] == '-' || character[0] == '"' || character[0] == '\'' ? half
                                                                                                                                      : 0;
    constexpr std::string_view signs[] = { "\u2010", "\u2018", "\u2019", "\u201A", "\u201C", "\u201D", "\u201E", "«", "»", "‹", "›" };
    return std::ranges::count(signs, character) ? half : 0;
}

}
