/*
 * Collects the places at which lines may end, and adds some inside words that are too wide for a
 * line. places_for measures the ordinary places first, then turns to finer sources one after
 * another, from syllables down to single letters, and stops once nothing is too wide. Each
 * addition is followed by a new measurement, so places and measures keep matching by index.
 */
#include "typst/text/long_words.hpp"

#include "base/unicode.hpp"
#include "typst/text/hyphenation.hpp"

#include <algorithm>
#include <iterator>

namespace folvane::typst {

namespace {

struct Word { // bytes of the text
    std::uint32_t begin, end;
};

// What lies between the two bytes of a place, such as a space, counts for neither word. The words
// come out in text order, which the search in places_for needs.
std::vector<Word> words_wider_than(double width, BreakPlaces const& known)
{
    std::vector<Word> words;
    std::uint32_t begin = 0;
    double left = 0;
    for (std::size_t i = 0; i < known.places.size(); ++i) {
        if (known.measured[i].at_end.width - left > width + 0.1)
            words.push_back({ begin, known.places[i].end });
        begin = known.places[i].begin;
        left = known.measured[i].at_begin.width;
    }
    return words;
}

// As the language divides them, also where the text is set without hyphens.
std::vector<BreakPlace> between_syllables(ParagraphText const& text)
{
    auto places = break_places(text, Hyphens::Always);
    std::erase_if(places, [](BreakPlace const& place) { return place.kind != LineEnd::Hyphen; });
    return places;
}

std::vector<BreakPlace> between_letters(ParagraphText const& text)
{
    std::vector<BreakPlace> places;
    for (auto const& styled : text.styles) {
        auto at = styled.begin;
        auto after_letter = false;
        for (auto const sign : graphemes_of(std::string_view(text.text).substr(at, styled.end - at))) {
            std::size_t first = 0;
            auto const letter = is_letter(next_character(sign, first));
            // A hyphen goes only between two letters outside raw text; between “a” and “1” the
            // line ends without one.
            if (at > styled.begin)
                places.push_back({ at, at, after_letter && letter && !styled.style->raw ? LineEnd::Hyphen : LineEnd::Free, 1 });
            at += static_cast<std::uint32_t>(sign.size());
            after_letter = letter;
        }
    }
    return places;
}

// Of these, none that would leave less of a word than hyphenation does: “Sh-ips”, not “Ship-s”.
std::vector<BreakPlace> inside_words(ParagraphText const& text)
{
    auto places = between_letters(text);
    std::vector<BreakPlace> inside;
    for (auto begin = places.begin(); begin != places.end();) {
        auto const end = std::find_if(begin, places.end(), [](BreakPlace const& place) { return place.kind != LineEnd::Hyphen; });
        // A run of n hyphen places joins n + 1 letters. “Ships” has 4 places and 5 letters: if
        // shortest_start is 2 and shortest_end 3, the range from begin + 1 to end - 2 holds just
        // the second place. The check below keeps the range from turning negative.
        auto const letters = end - begin + 1;
        if (letters >= static_cast<std::ptrdiff_t>(shortest_start + shortest_end))
            inside.insert(inside.end(), begin + (shortest_start - 1), end - (shortest_end - 1));
        if (end != places.end())
            inside.push_back(*end);
        begin = end == places.end() ? end : end + 1;
    }
    return inside;
}

}

BreakPlaces places_for(Paragraph const& paragraph, ParagraphText const& text, ShapedText const& shaped, double width)
{
    auto known = BreakPlaces { break_places(text, paragraph.justify ? Hyphens::UnlessForbidden : Hyphens::WhereAsked), {} };
    known.measured = measure_places(paragraph, text, shaped, known.places);
    for (auto const more : { between_syllables, inside_words, between_letters }) {
        auto const words = words_wider_than(width, known);
        if (words.empty())
            break;
        std::ranges::copy_if(more(text), std::back_inserter(known.places), [&](BreakPlace const& place) {
            // Only the first word that ends behind the place can hold it. Both bounds are strict,
            // so a place already known is not added twice.
            auto const word = std::ranges::upper_bound(words, place.end, {}, &Word::end);
            return word != words.end() && word->begin < place.end;
        });
        std::ranges::stable_sort(known.places, {}, &BreakPlace::end);
        known.measured = measure_places(paragraph, text, shaped, known.places);
    }
    return known;
}

}
