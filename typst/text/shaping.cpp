#include "typst/text/shaping.hpp"

#include "base/language.hpp"
#include "base/unicode.hpp"
#include "typst/text/coverage.hpp"
#include "typst/text/directions.hpp"
#include "typst/text/faces.hpp"

#include <algorithm>
#include <cmath>
#include <unicode/uchar.h>
#include <unicode/uscript.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

namespace folvane::typst {

namespace {

// Raised and lowered text where the face has no glyphs for it.
constexpr double script_size = 0.6;
constexpr float raise_of_super = 0.5F, raise_of_sub = -0.2F; // in its own size
constexpr double loose_tracking = 0.03; // in font sizes; from here on a ligature would stand out among its neighbours

constexpr std::uint32_t longest_stretch = 4000; // bytes. No real paragraph is cut, and heaps of accents take no hours

constexpr hb_script_t joined_scripts[] = { HB_SCRIPT_ARABIC, HB_SCRIPT_BENGALI, HB_SCRIPT_DEVANAGARI, HB_SCRIPT_GURMUKHI, HB_SCRIPT_HANIFI_ROHINGYA,
    HB_SCRIPT_MANDAIC, HB_SCRIPT_MONGOLIAN, HB_SCRIPT_NKO, HB_SCRIPT_PHAGS_PA, HB_SCRIPT_SYRIAC };

// One for each thread: making a buffer costs more than shaping a word in it.
hb_buffer_t* empty_buffer()
{
    thread_local std::unique_ptr<hb_buffer_t, decltype(&hb_buffer_destroy)> const buffer(hb_buffer_create(), hb_buffer_destroy);
    hb_buffer_clear_contents(buffer.get());
    return buffer.get();
}

// A letter that each face for a script has, or 0 for points and figures.
char32_t sample_letter(hb_script_t script)
{
    char name[5] = {};
    hb_tag_to_string(hb_script_to_iso15924_tag(script), name);
    UChar sample[U16_MAX_LENGTH] = {};
    auto status = U_ZERO_ERROR;
    auto const length = uscript_getSampleString(static_cast<UScriptCode>(u_getPropertyValueEnum(UCHAR_SCRIPT, name)), sample, std::size(sample), &status);
    UChar32 letter = 0;
    if (length > 0)
        U16_GET(sample, 0, 0, length, letter);
    return static_cast<char32_t>(letter);
}

bool may_be_spaced(hb_script_t script) { return !std::ranges::count(joined_scripts, script); }

class Features {
public:
    Features(TextStyle const& style, bool own_script_glyphs, bool spaced)
    {
        if (style.small_caps)
            set("smcp");
        if (style.number_type != NumberType::Automatic)
            set(style.number_type == NumberType::Lining ? "lnum" : "onum");
        if (style.number_width != NumberWidth::Automatic)
            set(style.number_width == NumberWidth::Tabular ? "tnum" : "pnum");
        if (own_script_glyphs)
            set(style.script == Script::Super ? "sups" : "subs");
        if (spaced && std::abs(style.tracking.at(style.size)) >= loose_tracking * style.size) {
            set("liga", 0);
            set("clig", 0);
        }
    }
    hb_feature_t const* data() const { return features_; }
    unsigned count() const { return count_; }

private:
    void set(char const (&tag)[5], std::uint32_t value = 1)
    {
        features_[count_++] = { HB_TAG(tag[0], tag[1], tag[2], tag[3]), value, HB_FEATURE_GLOBAL_START, HB_FEATURE_GLOBAL_END };
    }
    hb_feature_t features_[6];
    unsigned count_ = 0;
};

// A letter that not all faces with the script of a text have, though the text needs it; 0 where any of them will do.
char32_t telling_letter(std::string_view text, TextStyle const& style, hb_script_t script, std::uint8_t level)
{
    if (level % 2 == 1) // Latin points look foreign around Hebrew words
        return sample_letter(script);
    if (script == HB_SCRIPT_GREEK && (style.language == "el" || style.language == "grc")) // with one accent, or with the many of older books
        return std::ranges::any_of(characters_of(text), [](char32_t letter) { return letter >= 0x1F00 && letter < 0x2000; }) ? U'ᾶ' : U'Ά';
    return 0;
}

hb_language_t language_of(TextStyle const& style)
{
    if (style.small_caps && style.language == "de") // some faces have an “f” for German, and no small capital of that
        return hb_language_from_string("en", -1);
    if (style.region.empty())
        return hb_language_from_string(style.language.data(), static_cast<int>(style.language.size()));
    auto const tag = style.language + "-" + style.region;
    return hb_language_from_string(tag.data(), static_cast<int>(tag.size()));
}

// The small letters of Cinzel are capitals, which leaves “i” without its dot. Turkish then needs the large ones.
void keep_dots(hb_buffer_t* buffer, TextStyle const& style, Font const& font)
{
    if (style.language != "tr" && style.language != "az")
        return;
    auto const top_of = [&](hb_codepoint_t letter) {
        hb_codepoint_t glyph = 0;
        hb_glyph_extents_t extents = {};
        if (hb_font_get_nominal_glyph(font.shaper.get(), letter, &glyph))
            hb_font_get_glyph_extents(font.shaper.get(), glyph, &extents);
        return extents.y_bearing;
    };
    if (top_of(U'ı') == 0 || top_of(U'i') > top_of(U'ı'))
        return;
    unsigned count = 0;
    auto* const infos = hb_buffer_get_glyph_infos(buffer, &count);
    for (auto& info : std::span(infos, count))
        info.codepoint = info.codepoint == U'i' ? U'İ' : static_cast<hb_codepoint_t>(u_toupper(static_cast<UChar32>(info.codepoint)));
}

// Some faces give the dot of “col·legi” more room than a letter.
void narrow_dots(hb_buffer_t* buffer, TextStyle const& style, Font const& font, std::string_view text)
{
    if (style.language != "ca")
        return;
    unsigned count = 0;
    auto const* const infos = hb_buffer_get_glyph_infos(buffer, &count);
    auto* const positions = hb_buffer_get_glyph_positions(buffer, nullptr);
    for (unsigned i = 0; i < count; ++i) {
        auto const excess = positions[i].x_advance - static_cast<hb_position_t>(0.25 * font.units_per_em);
        if (excess > 0.15 * font.units_per_em && text.substr(infos[i].cluster).starts_with("·")) {
            positions[i].x_advance -= excess;
            positions[i].x_offset -= excess / 2;
        }
    }
}

struct Stretch { // of one style, script and direction
    std::uint32_t begin, end;
    TextStyle const* style;
    hb_script_t script;
    std::uint8_t level;
};

// Shapes part of a text into the thread's buffer. Its glyphs then follow the order of the text.
std::span<hb_glyph_info_t const> shape_into_buffer(hb_buffer_t* buffer, std::string_view text, Stretch const& stretch, Font const& font, bool own_script_glyphs)
{
    auto const right_to_left = stretch.level % 2 == 1;
    hb_buffer_set_direction(buffer, right_to_left ? HB_DIRECTION_RTL : HB_DIRECTION_LTR);
    hb_buffer_set_script(buffer, stretch.script);
    hb_buffer_set_language(buffer, language_of(*stretch.style));
    hb_buffer_set_flags(buffer, HB_BUFFER_FLAG_REMOVE_DEFAULT_IGNORABLES);
    hb_buffer_add_utf8(buffer, text.data(), static_cast<int>(text.size()), stretch.begin, static_cast<int>(stretch.end - stretch.begin));
    keep_dots(buffer, *stretch.style, font);
    Features const features(*stretch.style, own_script_glyphs, may_be_spaced(stretch.script));
    hb_shape(font.shaper.get(), buffer, features.data(), features.count());
    narrow_dots(buffer, *stretch.style, font, text);
    if (right_to_left)
        hb_buffer_reverse_clusters(buffer);
    unsigned count = 0;
    auto const* infos = hb_buffer_get_glyph_infos(buffer, &count);
    return { infos, count };
}

void add_glyphs(hb_buffer_t* buffer, std::size_t first, std::size_t last, Font const& font, std::vector<ShapedGlyph>& glyphs)
{
    auto const* infos = hb_buffer_get_glyph_infos(buffer, nullptr);
    auto const* positions = hb_buffer_get_glyph_positions(buffer, nullptr);
    auto const scale = static_cast<float>(1 / font.units_per_em);
    for (auto i = first; i < last; ++i)
        glyphs.push_back({
            .id = infos[i].codepoint,
            .begin = infos[i].cluster,
            .x_advance = static_cast<float>(positions[i].x_advance) * scale,
            .x_offset = static_cast<float>(positions[i].x_offset) * scale,
            .y_offset = static_cast<float>(positions[i].y_offset) * scale,
            .cut_changes_it = (hb_glyph_info_get_glyph_flags(&infos[i]) & HB_GLYPH_FLAG_UNSAFE_TO_BREAK) != 0,
        });
}

// Of the sign that begins a text. What stands behind its first character may ask for the other way, or give it a skin.
Presentation presentation_of(std::string_view text)
{
    constexpr UChar32 as_text = 0xFE0E, as_emoji = 0xFE0F;
    auto const end = static_cast<std::int32_t>(text.size());
    std::int32_t at = 0;
    UChar32 first = 0, second = 0;
    for (auto* character : { &first, &second })
        if (at < end)
            U8_NEXT_OR_FFFD(text.data(), at, end, *character);
    auto const is_asked_for = u_hasBinaryProperty(first, UCHAR_EMOJI) && (second == as_emoji || u_hasBinaryProperty(second, UCHAR_EMOJI_MODIFIER));
    return is_asked_for || (u_hasBinaryProperty(first, UCHAR_EMOJI_PRESENTATION) && second != as_text) ? Presentation::Emoji : Presentation::Text;
}

class TextShaper {
public:
    TextShaper(ParagraphText const& text, World const& world)
        : text_(text.text)
        , world_(world)
    {
        result_.glyphs.reserve(text_.size());
    }

    void add(Stretch stretch)
    {
        Faces faces(world_, *stretch.style);
        if (auto const letter = telling_letter(text_.substr(stretch.begin, stretch.end - stretch.begin), *stretch.style, stretch.script, stretch.level))
            faces.prefer(letter);
        while (stretch.end - stretch.begin > longest_stretch) {
            auto const cut = cut_before(stretch.begin + longest_stretch, stretch.begin);
            add({ stretch.begin, cut, stretch.style, stretch.script, stretch.level }, faces, 0, false);
            stretch.begin = cut;
        }
        add(stretch, faces, 0, false);
    }

    ShapedText take() { return std::move(result_); }

private:
    // Behind a space, or else between two characters.
    std::uint32_t cut_before(std::uint32_t end, std::uint32_t begin) const
    {
        if (auto const space = text_.substr(begin, end - begin).rfind(' '); space != std::string_view::npos)
            return static_cast<std::uint32_t>(begin + space + 1);
        while ((text_[end] & 0xC0) == 0x80)
            --end;
        return end;
    }

    void add(Stretch const& stretch, Faces& faces, std::size_t tried, bool nobody_has_it)
    {
        auto const character = tried == 0 ? U' ' : telling_character(stretch);
        auto const presentation = tried == 0 ? Presentation::Text : presentation_of(text_.substr(stretch.begin));
        auto font = nobody_has_it ? nullptr : faces.next(tried, character, presentation);
        nobody_has_it |= !font;
        if (nobody_has_it)
            font = faces.next(0, character); // it shows its empty box
        if (!font)
            return; // a world without any face

        auto const own_script_glyphs = stretch.style->script != Script::Normal && has_script_glyphs(stretch, *font);
        auto* const buffer = empty_buffer();
        auto const infos = shape_into_buffer(buffer, text_, stretch, *font, own_script_glyphs);
        auto const missing = [](hb_glyph_info_t const& info) { return info.codepoint == 0; };
        if (nobody_has_it || std::ranges::none_of(infos, missing)) {
            add_run(stretch, std::move(font), own_script_glyphs, buffer, 0, infos.size());
            return;
        }

        if (is_right_to_left(stretch.style->language) && stretch.level % 2 == 1 && add_verses(stretch, faces, *font))
            return;

        // What this face has stays as it was shaped; the rest goes to the next one.
        std::vector<ShapedGlyph> glyphs;
        add_glyphs(buffer, 0, infos.size(), *font, glyphs);
        for (auto const& part : parts_of(glyphs, stretch)) {
            Stretch const rest { part.begin, part.end, stretch.style, stretch.script, stretch.level };
            if (part.missing) {
                // A face that was chosen for the first character has it, unless its list of characters is wrong.
                add(rest, faces, tried + 1, !faces.is_named(tried) && part.begin == stretch.begin);
                continue;
            }
            auto const first_glyph = result_.glyphs.size();
            result_.glyphs.insert(result_.glyphs.end(), glyphs.begin() + static_cast<std::ptrdiff_t>(part.first), glyphs.begin() + static_cast<std::ptrdiff_t>(part.last));
            result_.runs.push_back(run_of(rest, font, own_script_glyphs, first_glyph));
        }
    }

    // The accents of Hebrew verses are in few faces. In a Hebrew book the words of such a verse, which have points too, come from
    // one of these as a whole. False where there is no verse.
    bool add_verses(Stretch const& stretch, Faces& faces, Font const& font)
    {
        struct Words {
            std::uint32_t begin, end;
            bool pointed;
            std::shared_ptr<Font const> face = {}; // null: the one that they have
        };
        std::vector<Words> parts;
        for (auto at = stretch.begin; at < stretch.end;) {
            auto const end = static_cast<std::uint32_t>(std::min<std::size_t>(text_.find(' ', at), stretch.end - 1) + 1);
            auto const pointed = std::ranges::any_of(characters_of(text_.substr(at, end - at)), [](char32_t character) { return u_charType(static_cast<UChar32>(character)) == U_NON_SPACING_MARK; });
            if (parts.empty() || parts.back().pointed != pointed)
                parts.push_back({ at, end, pointed });
            parts.back().end = at = end;
        }
        for (auto& part : parts)
            if (part.pointed)
                part.face = other_face_for(text_.substr(part.begin, part.end - part.begin), font, stretch.style->face);
        if (std::ranges::none_of(parts, [](Words const& part) { return part.face != nullptr; }))
            return false;
        for (auto const& part : parts) {
            Faces whole(world_, *stretch.style, part.face);
            add({ part.begin, part.end, stretch.style, stretch.script, stretch.level }, part.face ? whole : faces, 0, false);
        }
        return true;
    }

    // One that has all of these words, where this face lacks something.
    std::shared_ptr<Font const> other_face_for(std::string_view words, Font const& font, FontStyle style) const
    {
        auto const characters = characters_of(words);
        auto const lacks = [&](FontInfo const& info) {
            return std::ranges::find_if(characters, [&](char32_t character) { return !covers(info, character) && !u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT); });
        };
        auto const lacking = lacks(font.info);
        auto const index = lacking == characters.end() ? std::nullopt : world_.book().find_for(*lacking, style);
        return index && lacks(world_.book().faces()[*index]) == characters.end() ? world_.font(*index) : nullptr;
    }

    // What a face must have to show the first sign of a stretch: the last character that joins in it, for an accent or the
    // colour of a thumb is rarer than the letter and the thumb.
    char32_t telling_character(Stretch const& stretch) const
    {
        auto const end = static_cast<std::int32_t>(stretch.end);
        auto at = static_cast<std::int32_t>(stretch.begin);
        UChar32 telling = 0, last = 0;
        while (at < end) {
            UChar32 character;
            U8_NEXT_OR_FFFD(text_.data(), at, end, character);
            constexpr UChar32 joiner = 0x200D;
            if (last != 0 && last != joiner && u_getIntPropertyValue(character, UCHAR_GRAPHEME_CLUSTER_BREAK) != U_GCB_EXTEND && character != joiner)
                break;
            last = character;
            if (!u_hasBinaryProperty(character, UCHAR_DEFAULT_IGNORABLE_CODE_POINT))
                telling = character;
        }
        return telling ? telling : last;
    }

    struct Part { // glyphs and bytes, the last ones one too far
        std::size_t first, last;
        std::uint32_t begin, end;
        bool missing;
        bool is_emoji; // and missing
    };

    // Stretches that a face has and hasn't, in turns. Emoji stand apart from all else that it hasn't: their face sets
    // spaces and figures as wide as they are.
    std::vector<Part> parts_of(std::vector<ShapedGlyph> const& glyphs, Stretch const& stretch) const
    {
        std::vector<Part> parts;
        for_each_cluster(glyphs, 0, glyphs.size(), stretch.end, [&](Cluster const& cluster) {
            auto const shown = std::span(glyphs).subspan(cluster.first, cluster.last - cluster.first);
            auto const missing = std::ranges::count(shown, 0U, &ShapedGlyph::id) > 0;
            auto const is_emoji = missing && presentation_of(text_.substr(cluster.begin)) == Presentation::Emoji;
            // Between two words of another script, spaces and points go with the words.
            if (missing && !is_emoji && parts.size() > 1 && !parts.back().missing && !parts.end()[-2].is_emoji && is_neutral(parts.back()))
                parts.pop_back();
            if (parts.empty())
                parts.push_back({ cluster.first, cluster.last, stretch.begin, cluster.end, missing, is_emoji });
            else if (parts.back().missing != missing || parts.back().is_emoji != is_emoji)
                parts.push_back({ cluster.first, cluster.last, cluster.begin, cluster.end, missing, is_emoji });
            parts.back().last = cluster.last;
            parts.back().end = cluster.end;
        });
        return parts;
    }

    bool is_neutral(Part const& part) const
    {
        for (auto at = static_cast<std::int32_t>(part.begin); at < static_cast<std::int32_t>(part.end);) {
            UChar32 character;
            U8_NEXT_OR_FFFD(text_.data(), at, static_cast<std::int32_t>(part.end), character);
            if (character > 0x2060 || !(u_isUWhiteSpace(character) || u_ispunct(character)))
                return false;
        }
        return true;
    }

    void add_run(Stretch const& stretch, std::shared_ptr<Font const> font, bool own_script_glyphs, hb_buffer_t* buffer, std::size_t first, std::size_t last)
    {
        auto const first_glyph = result_.glyphs.size();
        add_glyphs(buffer, first, last, *font, result_.glyphs);
        result_.runs.push_back(run_of(stretch, std::move(font), own_script_glyphs, first_glyph));
    }

    ShapedRun run_of(Stretch const& stretch, std::shared_ptr<Font const> font, bool own_script_glyphs, std::size_t first_glyph) const
    {
        auto const& style = *stretch.style;
        auto const made_script = style.script != Script::Normal && !own_script_glyphs;
        return {
            .begin = stretch.begin,
            .end = stretch.end,
            .first_glyph = first_glyph,
            .last_glyph = result_.glyphs.size(),
            .style = &style,
            .font = std::move(font),
            .size = made_script ? style.size * script_size : style.size,
            .raise = !made_script ? 0 : style.script == Script::Super ? raise_of_super
                                                                      : raise_of_sub,
            .own_script_glyphs = own_script_glyphs,
            .spaced = may_be_spaced(stretch.script),
            .script = stretch.script,
            .level = stretch.level,
        };
    }

    // The face's own raised or lowered glyphs are used only when it has them for every character.
    bool has_script_glyphs(Stretch const& stretch, Font const& font) const
    {
        std::vector<hb_codepoint_t> usual;
        for (auto const& info : shape_into_buffer(empty_buffer(), text_, stretch, font, false))
            usual.push_back(info.codepoint);
        auto const raised = shape_into_buffer(empty_buffer(), text_, stretch, font, true);
        if (raised.size() != usual.size())
            return false;
        for (std::size_t i = 0; i < usual.size(); ++i)
            if (raised[i].codepoint == usual[i])
                return false;
        return true;
    }

    std::string_view text_;
    World const& world_;
    ShapedText result_;
};

}

ShapedText shape(ParagraphText const& text, bool right_to_left, World const& world)
{
    TextShaper shaper(text, world);
    auto const directions = directions_of(text, right_to_left);
    auto direction = directions.begin();
    for (auto const& styled : text.styles) {
        while (direction != directions.end() && direction->end <= styled.begin)
            ++direction;
        for (auto at = direction; at != directions.end() && at->begin < styled.end; ++at)
            shaper.add({ std::max(styled.begin, at->begin), std::min(styled.end, at->end), styled.style, at->script, at->level });
    }
    return shaper.take();
}

std::vector<ShapedGlyph> shape_part(ShapedRun const& run, std::string_view text)
{
    std::vector<ShapedGlyph> glyphs;
    if (text.empty())
        return glyphs;
    auto* const buffer = empty_buffer();
    auto const infos = shape_into_buffer(buffer, text, { 0, static_cast<std::uint32_t>(text.size()), run.style, run.script, run.level }, *run.font, run.own_script_glyphs);
    add_glyphs(buffer, 0, infos.size(), *run.font, glyphs);
    return glyphs;
}

}
