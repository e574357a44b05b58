/*
 * Decides whether a face's small capitals can serve a language by shaping its index alphabet
 * twice, plain and with small capitals, and comparing glyph ids position by position. Languages
 * whose capitals need special care face further tests on accents and the dotted i. Answers are
 * kept per style and font book, behind a lock.
 */
#include "typst/text/small_capitals.hpp"

#include "base/unicode.hpp"
#include "typst/text/shaping.hpp"

#include <algorithm>
#include <memory>
#include <unicode/ulocdata.h>
#include <unicode/uniset.h>

namespace folvane::typst {

namespace {

ShapedText shape(std::string const& text, TextStyle const& style, World const& world)
{
    ParagraphText paragraph;
    paragraph.text = text;
    paragraph.styles = { { 0, static_cast<std::uint32_t>(text.size()), &style } };
    paragraph.simple = false;
    return typst::shape(paragraph, false, world);
}

// The letters under which a dictionary lists its words, small and with spaces between them.
std::string alphabet_of(std::string const& language)
{
    auto status = U_ZERO_ERROR;
    // A failed open leaves its error in the status, so the next call does nothing and the alphabet
    // stays empty.
    std::unique_ptr<ULocaleData, decltype(&ulocdata_close)> const data(ulocdata_open(language.c_str(), &status), ulocdata_close);
    icu::UnicodeSet letters;
    ulocdata_getExemplarSet(data.get(), letters.toUSet(), 0, ULOCDATA_ES_INDEX, &status);
    std::string alphabet;
    for (std::int32_t i = 0; U_SUCCESS(status) && letters.charAt(i) != -1; ++i) {
        append_character(alphabet, static_cast<char32_t>(u_tolower(letters.charAt(i))));
        alphabet += ' ';
    }
    return alphabet;
}

double height_of(std::string const& letter, TextStyle const& style, World const& world)
{
    auto const shaped = shape(letter, style, world);
    hb_glyph_extents_t extents = {};
    if (!shaped.runs.empty() && !shaped.glyphs.empty())
        hb_font_get_glyph_extents(shaped.runs[0].font->shaper.get(), shaped.glyphs[0].id, &extents);
    // The top of the first glyph above the baseline, or 0 when nothing was shaped.
    return extents.y_bearing;
}

bool do_suit(TextStyle const& usual, World const& world)
{
    auto small = usual;
    small.small_caps = true;
    auto const& language = usual.language;
    auto const alphabet = alphabet_of(language);
    auto const letters = shape(alphabet, usual, world).glyphs, capitals = shape(alphabet, small, world).glyphs;
    std::size_t made = 0, missing = 0;
    for (std::size_t i = 0; i < std::min(letters.size(), capitals.size()); ++i)
        if (alphabet[letters[i].begin] != ' ')
            ++(letters[i].id == capitals[i].id ? missing : made);
    // With 26 letters, 0 made and 26 missing suit; 20 made and 6 missing go on and fail below.
    if (made < missing) // a face without any keeps its letters, even where one with some steps in for a few
        return true;
    if (missing > 0 || upper_case("Ά", language) != "Ά") // Greek capitals lose their accents, and small ones those of the first letter too
        return false;
    // In Turkish "i" becomes "İ", so its small capital must stand taller than that of "ı", which
    // has no dot.
    return upper_case("i", language) == "I" || height_of("i", small, world) > height_of("ı", small, world);
}

}

bool SmallCapitals::suit(TextStyle const* style, World const& world)
{
    if (style->language == "en")
        return true;
    std::pair const key { style, world.book().number() };
    {
        std::lock_guard const guard(lock_);
        if (auto const found = known_.find(key); found != known_.end())
            return found->second;
    }
    // Shaping runs outside the lock; if two threads work out the same key, emplace keeps the first
    // answer and both return it.
    auto const answer = do_suit(*style, world);
    std::lock_guard const guard(lock_);
    return known_.emplace(key, answer).first->second;
}

}
