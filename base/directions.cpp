/*
 * Splits a paragraph into runs of one direction with ICU, and decides separately which way a
 * paragraph as a whole runs. The runs are found in UTF-16 units and handed back as byte positions.
 */
#include "base/directions.hpp"

#include "base/internal_fault.hpp"

#include <memory>
#include <unicode/ubidi.h>
#include <unicode/uchar.h>
#include <unicode/utf8.h>

namespace folvane {

std::vector<PartByDirection> parts_by_direction(Utf16Text const& text, bool right_to_left, std::vector<std::uint8_t> known_levels)
{
    std::unique_ptr<UBiDi, decltype(&ubidi_close)> const bidi(ubidi_open(), ubidi_close);
    auto status = U_ZERO_ERROR;
    auto const length = static_cast<std::int32_t>(text.units.size());
    // ICU keeps pointers to the units and levels and may change the levels, so known_levels is a
    // copy that outlives bidi.
    ubidi_setPara(bidi.get(), text.units.data(), length, right_to_left ? 1 : 0, known_levels.empty() ? nullptr : known_levels.data(), &status);
    if (U_FAILURE(status))
        throw InternalFault("The directions of a text can't be worked out.");

    std::vector<PartByDirection> parts;
    for (std::int32_t at = 0; at < length;) {
        std::int32_t end = 0;
        UBiDiLevel level = 0;
        ubidi_getLogicalRun(bidi.get(), at, &end, &level);
        // The last end equals length, so text.bytes needs an entry behind the last unit.
        parts.push_back({ text.bytes[static_cast<std::size_t>(at)], text.bytes[static_cast<std::size_t>(end)], level });
        at = end;
    }
    return parts;
}

bool runs_from_right(std::string_view paragraph, bool book_runs_from_right)
{
    auto has_words_from_right = false, has_words_from_left = false;
    for (std::int32_t at = 0; at < static_cast<std::int32_t>(paragraph.size());) {
        UChar32 character;
        U8_NEXT_OR_FFFD(paragraph.data(), at, static_cast<std::int32_t>(paragraph.size()), character);
        auto const direction = u_charDirection(character);
        has_words_from_right |= direction == U_RIGHT_TO_LEFT || direction == U_RIGHT_TO_LEFT_ARABIC;
        has_words_from_left |= direction == U_LEFT_TO_RIGHT;
    }
    // Digits and points count for neither side. With words of both directions, or of none, the
    // book decides.
    return has_words_from_right == has_words_from_left ? book_runs_from_right : has_words_from_right;
}

}
