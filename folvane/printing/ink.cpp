#include "folvane/printing/ink.hpp"

#include "base/files.hpp"
#include "base/picture_room.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/theme.hpp"

#include <algorithm>
#include <map>
#include <mutex>

namespace folvane::ink {

namespace {

bool is_colour(std::uint8_t red, std::uint8_t green, std::uint8_t blue)
{
    constexpr int widest_grey = 8;
    return std::max({ red, green, blue }) - std::min({ red, green, blue }) > widest_grey;
}

bool names_a_colour(std::string_view drawing)
{
    for (auto at = drawing.find('#'); at != drawing.npos; at = drawing.find('#', at + 1)) {
        auto const written = drawing.substr(at, drawing.find_first_not_of("0123456789abcdefABCDEF", at + 1) - at);
        auto const digits = written.size() - 1;
        auto const colour = digits == 3 || digits == 6 || digits == 8 ? theme::parse_hex_colour(written) : std::nullopt;
        if (colour && std::apply(is_colour, *colour))
            return true;
    }
    return false;
}

bool inspect(files::Path const& picture)
{
    if (book_pictures::is_drawing(picture))
        return names_a_colour(files::read_to_string(picture).value_or(""));
    auto const file = files::read(picture).value_or("");
    PictureRoom const room(file);
    auto pixels = read_upright_pixels(file);
    return pixels && carries_colour(to_8_bits(*std::move(pixels)));
}

struct Verdict {
    std::uint64_t stamp = 0;
    bool carries_colour = false;
};
std::mutex verdicts_mutex; // of verdicts
std::map<files::Path, Verdict> verdicts;

// The publish view asks every second, and decoding the photographs of a book takes longer than that.
bool verdict_on(files::Path const& picture)
{
    auto const stamp = files::stamp(picture);
    {
        std::lock_guard const lock(verdicts_mutex);
        if (auto const known = verdicts.find(picture); known != verdicts.end() && known->second.stamp == stamp)
            return known->second.carries_colour;
    }
    auto const has_colour = inspect(picture);
    std::lock_guard const lock(verdicts_mutex);
    verdicts[picture] = { stamp, has_colour };
    return has_colour;
}

}

std::vector<PictureInk> survey_pictures(std::span<ir::Section const> sections, std::filesystem::path const& book_folder)
{
    auto const sources = book_pictures::sources_of(sections);
    std::vector<PictureInk> survey(sources.size());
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

bool carries_colour(Pixels const& pixels)
{
    if (pixels.channels < 3)
        return false;
    auto const& samples = pixels.samples;
    for (std::size_t at = 0; at < samples.size(); at += static_cast<std::size_t>(pixels.channels)) {
        if (is_colour(samples[at], samples[at + 1], samples[at + 2]))
            return true;
    }
    return false;
}

bool book_has_colour(ir::Book const& book, std::filesystem::path const& book_folder)
{
    return std::ranges::any_of(survey_pictures(book.sections, book_folder), &PictureInk::carries_colour);
}

}
