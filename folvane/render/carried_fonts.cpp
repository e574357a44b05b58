/*
 * Answers questions about font files, given as bytes, and keeps the table of the families that the
 * program carries. The questions go through first_face, which refuses what is no font, and then
 * through table_of, whose views point into the caller's bytes; those must therefore stay alive
 * while a face or a view is in use. The carried families are listed once and then searched by
 * name. The two embedding checks build on the same steps and wrap a failure in the name of the
 * font.
 */
#include "folvane/render/carried_fonts.hpp"

#include "base/carried.hpp"
#include "base/font_table.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/render/font_trial.hpp"

#include <algorithm>
#include <hb-ot.h>
#include <memory>
#include <unicode/unistr.h>

namespace folvane::render {

namespace {

using font_table::may_be_embedded;
using font_table::number_at;
using Blob = std::unique_ptr<hb_blob_t, decltype(&hb_blob_destroy)>;
using Face = std::unique_ptr<hb_face_t, decltype(&hb_face_destroy)>;

// Read-only mode with no destroy function makes HarfBuzz borrow the bytes, neither copying nor
// freeing them.
Blob blob_of(std::string_view bytes)
{
    return { hb_blob_create(bytes.data(), static_cast<unsigned>(bytes.size()), HB_MEMORY_MODE_READONLY, nullptr, nullptr), hb_blob_destroy };
}

// HarfBuzz fills a tag of fewer than four letters up with spaces.
hb_tag_t tag_of(std::string_view text) { return hb_tag_from_string(text.data(), static_cast<int>(text.size())); }

std::string_view table_of(hb_face_t* face, std::string_view tag)
{
    // The blob only points into the font, which outlives it.
    Blob table(hb_face_reference_table(face, tag_of(tag)), hb_blob_destroy);
    // HarfBuzz answers a missing table with an empty blob, so the view is empty too; first_face
    // depends on this to tell which tables are there.
    unsigned length = 0;
    auto const* bytes = hb_blob_get_data(table.get(), &length);
    return { bytes, length };
}

// The first face of a font file. HarfBuzz takes whatever it is given; these tables tell a font from other files.
Result<Face> first_face(std::string_view font)
{
    auto blob = blob_of(font);
    if (hb_face_count(blob.get()) == 0)
        return fail("it does not begin like a font file");
    // The face holds its own reference to the blob, so it outlives the local one when it is
    // returned.
    Face face(hb_face_create(blob.get(), 0), hb_face_destroy);
    for (std::string_view tag : { "head", "hhea", "maxp" })
        if (table_of(face.get(), tag).empty())
            return fail("it has no table “" + std::string(tag) + "”");
    return face;
}

// The first entry of the naming table with this number that is written in Unicode.
std::optional<std::string> unicode_name(std::string_view names, unsigned wanted)
{
    constexpr std::size_t head_size = 6, entry_size = 12;
    constexpr unsigned unicode = 0, windows = 3;
    for (std::size_t entry = 0; entry < number_at(names, 2); ++entry) {
        // An entry is six numbers of two bytes: platform, encoding, language, name, length and
        // offset. Field 3 of entry 2 thus stands at 6 + 2 * 12 + 3 * 2 = 36. The language is not
        // read, so the first entry that fits wins, whatever its language.
        auto const field = [&](std::size_t number) { return number_at(names, head_size + entry * entry_size + number * 2); };
        // The offset in an entry counts from the text area, whose own place in the table is the
        // number at 4. The sum is a position in the whole table.
        auto const platform = field(0), encoding = field(1), name = field(3), length = field(4), start = number_at(names, 4) + field(5);
        // Of the Windows encodings only 0 and 1 pass. An entry with no text, or with text that
        // would run past the table's end, is passed over, and a later one may still answer.
        if (name != wanted || (platform != unicode && (platform != windows || encoding > 1)) || length == 0 || start + length > names.size())
            continue;
        std::string text;
        return icu::UnicodeString(names.data() + start, static_cast<std::int32_t>(length), "UTF-16BE").toUTF8String(text);
    }
    return {};
}

}

std::optional<std::string> font_family_name(std::string_view font)
{
    // Name 1 groups four styles at most, so a light cut may call itself "Foo Light" there and
    // plain "Foo" under 16. That is why 16 is asked first, and 1 only when it gives nothing.
    constexpr unsigned typographic_family = 16, family = 1;
    auto const face = first_face(font);
    auto const names = face ? table_of(face->get(), "name") : "";
    auto const name = unicode_name(names, typographic_family);
    return name ? name : unicode_name(names, family);
}

WeightAndStyle font_weight_and_style(std::string_view font)
{
    constexpr unsigned italic = 1, bold = 32, semibold_weight = 600;
    auto const face = first_face(font);
    if (!face)
        return {};
    auto const os2 = table_of(face->get(), "OS/2"), post = table_of(face->get(), "post");
    // The selection flags of the OS/2 table: bit 0 (1) is italic and bit 5 (32) is bold. The
    // weight class stands at 4 in the same table, and 600 or more counts as bold even where the
    // flag is not set.
    auto const selection = number_at(os2, 62);
    // The italic angle is a fixed-point number in two halves, whole degrees and then the fraction.
    // An angle of 0.5 has a zero first half, so both are looked at.
    auto const is_slanted = number_at(post, 4) != 0 || number_at(post, 6) != 0;
    return { (selection & bold) != 0 || number_at(os2, 4) >= semibold_weight, (selection & italic) != 0 || is_slanted };
}

namespace {

std::vector<std::string_view> files_of(std::string const& stem, std::string_view ending)
{
    std::vector<std::string_view> files;
    // The stem "fonts/jost/Jost-" with ".ttf" asks for "fonts/jost/Jost-Regular.ttf" and so on. A
    // style that is not carried is left out and the later ones move up, so a place in the list
    // does not tell the style.
    for (auto style : { "Regular", "Italic", "Bold", "BoldItalic" })
        if (auto file = carried_file(stem + style + std::string(ending)))
            files.push_back(*file);
    return files;
}

std::vector<CarriedFamily> list_families()
{
    constexpr std::string_view ofl = "SIL Open Font License 1.1";
    return {
        { "TeX Gyre Pagella", "GUST Font License 1.0", "https://www.gust.org.pl/projects/e-foundry/tex-gyre", files_of("fonts/tex-gyre-pagella/TeXGyrePagella-", ".otf") },
        { "EB Garamond", ofl, "https://github.com/octaviopardo/EBGaramond12", files_of("fonts/eb-garamond/EBGaramond-", ".otf") },
        { "Baskervville", ofl, "https://github.com/anrt-type/ANRT-Baskervville", files_of("fonts/baskervville/Baskervville-", ".ttf") },
        { "Vollkorn", ofl, "https://github.com/FAlthausen/Vollkorn-Typeface", files_of("fonts/vollkorn/Vollkorn-", ".ttf") },
        { "Zilla Slab", ofl, "https://github.com/mozilla/zilla-slab", files_of("fonts/zilla-slab/ZillaSlab-", ".ttf") },
        { "XCharter", "Bitstream Charter grant", "https://www.ctan.org/pkg/xcharter", files_of("fonts/xcharter/XCharter-", ".otf") },
        { "Jost*", ofl, "https://github.com/indestructible-type/Jost", files_of("fonts/jost/Jost-", ".ttf") },
        { "Crimson Pro", ofl, "https://github.com/Fonthausen/CrimsonPro", files_of("fonts/crimson-pro/CrimsonPro-", ".ttf") },
        { "Cinzel", ofl, "https://github.com/NDISCOVER/Cinzel", files_of("fonts/cinzel/Cinzel-", ".ttf") },
        { "Source Serif 4", ofl, "https://github.com/adobe-fonts/source-serif", files_of("fonts/source-serif-4/SourceSerif4-", ".otf") },
        { "Source Sans 3", ofl, "https://github.com/adobe-fonts/source-sans", files_of("fonts/source-sans-3/SourceSans3-", ".otf") },
    };
}

bool has_feature(hb_face_t* face, hb_tag_t table, hb_tag_t feature)
{
    // Without a buffer the call just returns how many features there are. The second call needs
    // that count to know how much it may write.
    auto count = hb_ot_layout_table_get_feature_tags(face, table, 0, nullptr, nullptr);
    std::vector<hb_tag_t> features(count);
    hb_ot_layout_table_get_feature_tags(face, table, 0, &count, features.data());
    return std::ranges::find(features, feature) != features.end();
}

}

std::span<CarriedFamily const> carried_families()
{
    // Built at the first call and kept until the program ends, so the spans, and the pointers that
    // carried_font gives out, stay valid.
    static auto const families = list_families();
    return families;
}

CarriedFamily const* carried_font(std::string_view family)
{
    for (auto const& row : carried_families())
        if (equals_ignoring_ascii_case(row.family, family))
            return &row;
    return nullptr;
}

std::optional<bool> carried_font_has_feature(std::string_view family, std::string_view tag)
{
    auto const* row = carried_font(family);
    if (!row || row->files.empty())
        return std::nullopt;
    // One file speaks for the whole family: the first that was found, which is Regular when it is
    // carried.
    auto face = first_face(row->files.front());
    if (!face)
        return std::nullopt;
    auto feature = tag_of(tag);
    // A feature may replace glyphs, as "smcp" does, or move them, as "kern" does, and these stand
    // in different tables.
    return has_feature(face->get(), HB_OT_TAG_GSUB, feature) || has_feature(face->get(), HB_OT_TAG_GPOS, feature);
}

Result<void> check_font_embeddable(std::string_view font, std::string_view name)
{
    auto face = TRY(in_context(std::string(name), in_context("not a font this build can read", first_face(font))));
    auto os2 = table_of(face.get(), "OS/2");
    if (!may_be_embedded(os2))
        return fail(std::string(name) + " forbids embedding: its license bits say so, and putting it inside a book would breach the foundry's terms");
    return {};
}

Result<void> check_font_file_embeddable(std::string_view font, std::filesystem::path const& path)
{
    auto const name = valid_utf8(path.string());
    // The trial comes before the question of the license, so a file that fails it is reported for
    // that alone.
    TRY(in_context(name, in_context("not a font this build can read", try_font(font))));
    return check_font_embeddable(font, name);
}

}
