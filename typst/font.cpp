/*
 * Opens font faces with HarfBuzz, reads the facts needed to choose between them, and makes that
 * choice. read_font and read_font_info both go through open_face, so they agree on which faces are
 * usable; the first keeps the shaper and the file, the second only the facts. A FontBook is built
 * from a list of such facts and answers with an index into that list.
 */
#include "typst/font.hpp"

#include "typst/text/coverage.hpp"

#include <algorithm>
#include <atomic>
#include <cmath>
#include <hb-ot.h>
#include <hb.h>
#include <tuple>

namespace folvane::typst {

namespace {

using Blob = std::unique_ptr<hb_blob_t, decltype(&hb_blob_destroy)>;

// Changes ASCII letters only and leaves the bytes of other characters alone. Names are stored and
// looked up through this, so both sides fold alike.
std::string lower_case(std::string_view name)
{
    std::string lower(name);
    for (auto& c : lower)
        if (c >= 'A' && c <= 'Z')
            c = static_cast<char>(c - 'A' + 'a');
    return lower;
}

std::string name_of(hb_face_t* face, hb_ot_name_id_t id)
{
    auto const language = hb_language_from_string("en", -1);
    // Without a buffer HarfBuzz only tells the length, not counting the final zero. The second
    // call needs room for that zero, hence one more; a missing name gives an empty string.
    auto length = hb_ot_name_get_utf8(face, id, language, nullptr, nullptr);
    std::string name(length, '\0');
    auto size = length + 1;
    hb_ot_name_get_utf8(face, id, language, &size, name.data());
    return name;
}

std::string family_of(hb_face_t* face)
{
    // The typographic family holds all weights together; the older name splits off what has no place among four styles.
    auto family = name_of(face, HB_OT_NAME_ID_TYPOGRAPHIC_FAMILY);
    return family.empty() ? name_of(face, HB_OT_NAME_ID_FONT_FAMILY) : family;
}

FontStyle style_of(hb_font_t* font)
{
    auto const slanted = hb_style_get_value(font, HB_STYLE_TAG_ITALIC) > 0 || hb_style_get_value(font, HB_STYLE_TAG_SLANT_ANGLE) != 0;
    // HarfBuzz gives the width in percent, FontStyle holds a share: 75 becomes 0.75.
    return {
        .italic = slanted,
        .weight = static_cast<int>(std::lround(hb_style_get_value(font, HB_STYLE_TAG_WEIGHT))),
        .stretch = hb_style_get_value(font, HB_STYLE_TAG_WIDTH) / 100.0,
    };
}

bool is_monospaced(hb_face_t* face)
{
    Blob const post(hb_face_reference_table(face, HB_TAG('p', 'o', 's', 't')), hb_blob_destroy);
    constexpr std::size_t fixed_pitch = 12; // four bytes, all 0 when each letter has its own width
    unsigned length = 0;
    auto const* bytes = hb_blob_get_data(post.get(), &length);
    // A missing or short table counts as not monospaced. The length 4 must be given, as a literal
    // that starts with a zero byte would otherwise make an empty view.
    return length >= fixed_pitch + 4 && std::string_view(bytes + fixed_pitch, 4) != std::string_view("\0\0\0\0", 4);
}

std::vector<std::pair<char32_t, char32_t>> coverage_of(hb_face_t* face)
{
    std::unique_ptr<hb_set_t, decltype(&hb_set_destroy)> const characters(hb_set_create(), hb_set_destroy);
    hb_face_collect_unicodes(face, characters.get());
    std::vector<std::pair<char32_t, char32_t>> runs;
    // The invalid value makes HarfBuzz start at the beginning. The runs come in ascending order:
    // 65, 66, 67 and 97 give (65, 67) and (97, 97).
    hb_codepoint_t first = HB_SET_VALUE_INVALID, last = HB_SET_VALUE_INVALID;
    while (hb_set_next_range(characters.get(), &first, &last))
        runs.emplace_back(first, last);
    return runs;
}

struct OpenedFace {
    std::shared_ptr<hb_font_t> shaper;
    FontInfo info;
};

std::optional<OpenedFace> open_face(Blob const& file, std::uint32_t number)
{
    if (number >= hb_face_count(file.get()))
        return std::nullopt;
    std::unique_ptr<hb_face_t, decltype(&hb_face_destroy)> const face(hb_face_create(file.get(), number), hb_face_destroy);
    auto coverage = coverage_of(face.get());
    // HarfBuzz hands out an empty face, not null, for data it can't read, so the glyphs are what
    // tells.
    if (hb_face_get_glyph_count(face.get()) == 0 || coverage.empty())
        return std::nullopt;

    auto const units = static_cast<int>(hb_face_get_upem(face.get()));
    auto const shaper = std::shared_ptr<hb_font_t>(hb_font_create(face.get()), hb_font_destroy);
    // With this scale the shaper measures in the font's own units. It has to be set before the
    // font becomes immutable, since later changes are ignored.
    hb_font_set_scale(shaper.get(), units, units);
    hb_face_make_immutable(face.get());
    hb_font_make_immutable(shaper.get());
    return OpenedFace {
        .shaper = shaper,
        .info = { .family = family_of(face.get()), .style = style_of(shaper.get()), .coverage = std::move(coverage), .monospaced = is_monospaced(face.get()) },
    };
}

// How far a face is from what is wanted; the smallest is the nearest.
auto distance(FontStyle const& face, FontStyle const& wanted)
{
    // Tuples compare from the left, so weight only decides between equal slant and stretch. If
    // upright 400 is wanted, upright 900 is nearer than italic 400.
    return std::tuple(face.italic != wanted.italic, std::abs(face.stretch - wanted.stretch), std::abs(face.weight - wanted.weight));
}

}

std::shared_ptr<Font const> read_font(std::shared_ptr<std::string const> file, std::uint32_t face)
{
    if (!file)
        return nullptr;
    // The blob holds the file too, so the shaper may outlive the font.
    auto* keeper = new std::shared_ptr<std::string const>(file);
    // The bytes aren't copied. HarfBuzz calls the deleter once the last user of the blob is gone,
    // and that gives up the keeper's share of the file.
    Blob const blob(hb_blob_create(file->data(), static_cast<unsigned>(file->size()), HB_MEMORY_MODE_READONLY, keeper,
                        [](void* data) { delete static_cast<std::shared_ptr<std::string const>*>(data); }),
        hb_blob_destroy);
    auto opened = open_face(blob, face);
    if (!opened)
        return nullptr;
    return std::make_shared<Font const>(Font {
        .file = std::move(file),
        .face = face,
        .info = std::move(opened->info),
        .units_per_em = static_cast<double>(hb_face_get_upem(hb_font_get_face(opened->shaper.get()))),
        .shaper = opened->shaper,
    });
}

std::optional<FontInfo> read_font_info(std::string_view file, std::uint32_t face)
{
    // Only borrows the bytes, which need to last just for this call: the shaper is dropped on
    // return and the facts own their data.
    Blob const blob(hb_blob_create(file.data(), static_cast<unsigned>(file.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr), hb_blob_destroy);
    auto opened = open_face(blob, face);
    return opened ? std::optional(std::move(opened->info)) : std::nullopt;
}

FontBook::FontBook(std::vector<FontInfo> faces)
    : faces_(std::move(faces))
{
    // Atomic, so that books made in different threads get different numbers as well.
    static std::atomic<std::uint64_t> last_number = 0;
    number_ = ++last_number;
    for (std::size_t i = 0; i < faces_.size(); ++i)
        families_[lower_case(faces_[i].family)].push_back(i);
}

std::optional<std::size_t> FontBook::find(std::string_view family, FontStyle style) const
{
    auto const found = families_.find(lower_case(family));
    if (found == families_.end())
        return std::nullopt;
    // A family is entered together with its first face, so the list isn't empty. Indices were
    // added in ascending order and min_element takes the first of equals, so the earlier face
    // wins.
    return *std::ranges::min_element(found->second, {}, [&](std::size_t i) { return distance(faces_[i].style, style); });
}

std::optional<std::size_t> FontBook::find_for(char32_t character, FontStyle style) const
{
    // Running text looks wrong in letters of one width, however near their style.
    auto const rank = [&](std::size_t i) { return std::tuple(faces_[i].monospaced, distance(faces_[i].style, style)); };
    std::optional<std::size_t> nearest;
    for (std::size_t i = 0; i < faces_.size(); ++i) {
        if (!covers(faces_[i], character))
            continue;
        // Only a strictly better rank replaces the choice, so the first of equals stays.
        if (!nearest || rank(i) < rank(*nearest))
            nearest = i;
    }
    return nearest;
}

}
