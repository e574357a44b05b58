/*
 * Judges whether pictures carry colour, and from them whether a book does. The survey collects the
 * sources of the sections and looks at their printed files side by side; each verdict comes from
 * the cache or is worked out from the file. Drawings are searched for written hex colours, other
 * pictures by their pixels, and both are held to the same limit for grey.
 */
#include "folvane/printing/ink.hpp"

#include "base/cache.hpp"
#include "base/files.hpp"
#include "base/pictures.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/theme.hpp"

#include <algorithm>

namespace folvane::ink {

namespace {

constexpr int widest_grey = 8;

bool is_colour(std::uint8_t red, std::uint8_t green, std::uint8_t blue)
{
    // 120, 124, 128 differ by 8 and are grey; 120, 124, 129 differ by 9 and are a colour.
    return std::max({ red, green, blue }) - std::min({ red, green, blue }) > widest_grey;
}

bool names_a_colour(std::string_view drawing)
{
    for (auto at = drawing.find('#'); at != drawing.npos; at = drawing.find('#', at + 1)) {
        // Takes the "#" and the hex digits after it: "#1a2b3c;" gives "#1a2b3c", with 6 digits.
        // When the digits run to the end of the text, the length is far too large and substr cuts
        // it there.
        auto const written = drawing.substr(at, drawing.find_first_not_of("0123456789abcdefABCDEF", at + 1) - at);
        auto const digits = written.size() - 1;
        auto const colour = digits == 3 || digits == 6 || digits == 8 ? theme::parse_hex_colour(written) : std::nullopt;
        if (colour && std::apply(is_colour, *colour))
            return true;
    }
    return false;
}

// Looking at the photographs of a book takes seconds, and the publish view asks every second.
bool verdict_on(files::Path const& picture)
{
    constexpr std::string_view yes = "colour", no = "grey";
    // The number in the key belongs to the way of judging. Raise it when the limit or the search
    // changes, or remembered verdicts of the old way stay in use.
    auto const verdict = cache::about(picture, "has colour, 1", [&] {
        auto const file = files::read(picture).value_or("");
        auto const found = book_pictures::is_drawing(picture) ? names_a_colour(file) : has_colour(file, widest_grey);
        return cache::Answer { std::string(found.value_or(false) ? yes : no), found.has_value() };
    });
    return verdict == yes;
}

}

std::vector<PictureInk> survey_pictures(std::span<ir::Section const> sections, std::filesystem::path const& book_folder)
{
    auto const sources = book_pictures::sources_of(sections);
    std::vector<PictureInk> survey(sources.size());
    // The survey has its full size beforehand and each call writes only its own element, so the
    // order of the book holds whichever call ends first.
    book_pictures::side_by_side(sources.size(), [&](std::size_t i) {
        survey[i] = { sources[i], verdict_on(book_pictures::printed_file(book_folder, sources[i])) };
    });
    return survey;
}

std::optional<Pixels> open_picture(std::filesystem::path const& picture)
{
    auto pixels = read_upright_pixels(files::read(picture).value_or(""));
    return pixels ? std::optional(to_8_bits(*std::move(pixels))) : std::nullopt;
}

bool carries_colour(Pixels const& pixels) { return has_colour(pixels, widest_grey); }

bool book_has_colour(ir::Book const& book, std::filesystem::path const& book_folder)
{
    return std::ranges::any_of(survey_pictures(book.sections, book_folder), &PictureInk::carries_colour);
}

}
