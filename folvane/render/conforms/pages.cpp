/*
 * Checks on each page that the file says where the paper is cut, and that the trim lies within the
 * bleed and the bleed within the sheet. Each problem gives its own message, so a page may have
 * several.
 */
#include "folvane/render/conforms/checks.hpp"

namespace folvane::render::conforms {

static bool pokes_out(std::string_view page, std::string_view inner_key, std::string_view outer_key)
{
    constexpr double tolerance = 0.01;
    auto const inner = key_box(page, inner_key), outer = key_box(page, outer_key);
    // A box that is not there cannot be compared, so a page without a BleedBox passes both
    // comparisons.
    if (!inner || !outer)
        return false;
    auto const [left, bottom, right, top] = *outer;
    // Boxes run left, bottom, right, top. The tolerance forgives rounding: with an inner right
    // edge of 604, an outer one of 603.995 passes and one of 603.9 does not.
    return left > (*inner)[0] + tolerance || bottom > (*inner)[1] + tolerance || right < (*inner)[2] - tolerance || top < (*inner)[3] - tolerance;
}

Messages check_page_boxes(File const& file)
{
    Messages messages;
    for (std::size_t i = 0; i < file.tail.pages.size(); ++i) {
        auto const say = [&](char const* words) { messages.push_back("page " + std::to_string(i + 1) + words); };
        auto const page = object_dictionary(file.tail, file.tail.pages[i]);
        if (!page) {
            say(" cannot be read");
            continue;
        }
        auto const has_trim = find_key(*page, "/TrimBox").has_value(), has_art = find_key(*page, "/ArtBox").has_value();
        if (!has_trim && !has_art)
            say(" says nowhere it is cut: PDF/X wants a TrimBox or an ArtBox");
        if (has_trim && has_art)
            say(" has both a TrimBox and an ArtBox, and PDF/X allows one");
        if (pokes_out(*page, "/TrimBox", "/BleedBox"))
            say("'s BleedBox does not contain its TrimBox");
        if (pokes_out(*page, "/BleedBox", "/MediaBox"))
            say("'s MediaBox does not contain its BleedBox");
    }
    return messages;
}

}
