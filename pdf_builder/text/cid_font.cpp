#include "pdf_builder/text/cid_font.hpp"

#include "pdf_builder/serialize.hpp"
#include "pdf_builder/text/face.hpp"
#include "pdf_builder/text/font_program.hpp"

#include <algorithm>
#include <cmath>
#include <hb-ot.h>
#include <ranges>
#include <set>

namespace folvane::pdf_builder::text::cid_font {

namespace {

using chunk_container::Slot;
using object::Array;
using object::Dictionary;
using object::Name;

// Everything the descriptor says is in thousandths of the font size.
class Descriptor {
public:
    explicit Descriptor(Font::Face const& face)
        : face_(face)
    {
    }

    Dictionary written(std::string const& base_font) const
    {
        constexpr int symbolic = 4, fixed_pitch = 1, italic = 64;
        auto slant = hb_style_get_value(face_.font.get(), HB_STYLE_TAG_SLANT_ANGLE);
        bool is_fixed = face_.number_at(HB_TAG('p', 'o', 's', 't'), 12, 4) != 0;
        bool is_italic = slant != 0 || hb_style_get_value(face_.font.get(), HB_STYLE_TAG_ITALIC) != 0;

        auto ascent = metric(HB_OT_METRICS_TAG_HORIZONTAL_ASCENDER, 800);
        auto weight = hb_style_get_value(face_.font.get(), HB_STYLE_TAG_WEIGHT);
        return {
            { "Type", Name { "FontDescriptor" } },
            { "FontName", Name { base_font } },
            { "Flags", symbolic + (is_fixed ? fixed_pitch : 0) + (is_italic ? italic : 0) },
            { "FontBBox", Array { head_number(36), head_number(38), head_number(40), head_number(42) } },
            { "ItalicAngle", slant },
            { "Ascent", ascent },
            { "Descent", metric(HB_OT_METRICS_TAG_HORIZONTAL_DESCENDER, -200) },
            { "CapHeight", metric(HB_OT_METRICS_TAG_CAP_HEIGHT, ascent) },
            { "StemV", std::round(10 + 220 * (weight - 50) / 900) }, // no face states it
        };
    }

private:
    double thousandths(double units) const { return std::round(units * 1000 / face_.units_per_em); }

    double head_number(std::size_t at) const
    {
        return thousandths(static_cast<std::int16_t>(face_.number_at(HB_TAG('h', 'e', 'a', 'd'), at, 2)));
    }

    double metric(hb_ot_metrics_tag_t tag, double otherwise) const
    {
        hb_position_t units = 0;
        return hb_ot_metrics_get_position(face_.font.get(), tag, &units) ? thousandths(units) : otherwise;
    }

    Font::Face const& face_;
};

// [first code [widths …] …], as a PDF lists them. An old reader takes 8,191 entries in one list. A book in Chinese has
// more characters, far from each other, so there the gaps between them are filled with widths that nobody asks for.
Array widths(std::vector<UsedGlyph> const& by_code)
{
    constexpr std::size_t longest_run = 1'000;
    std::size_t const widest_gap = by_code.size() > 1'000 ? 16 : 1;
    Array runs, run;
    std::size_t first = 0;
    auto finish_run = [&] {
        if (!run.empty()) {
            runs.push_back(first);
            runs.push_back(std::exchange(run, {}));
        }
    };
    for (auto const& glyph : by_code) {
        auto gap = glyph.code - (first + run.size());
        if (gap > widest_gap || run.size() >= longest_run)
            finish_run();
        if (run.empty())
            first = glyph.code;
        else
            run.resize(run.size() + gap, 0);
        run.push_back(glyph.width);
    }
    finish_run();
    return runs;
}

std::string hex(std::string_view bytes)
{
    std::string text = "<";
    object::append_hex(text, bytes);
    return text + ">";
}

std::string code_bytes(std::uint16_t code) { return { static_cast<char>(code >> 8), static_cast<char>(code) }; }

std::string to_unicode(std::vector<UsedGlyph> const& by_code)
{
    constexpr std::size_t longest_block = 100;
    std::string map = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
                      "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
                      "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
                      "1 begincodespacerange\n<0000> <FFFF>\nendcodespacerange\n";
    std::vector<std::string> lines;
    for (auto const& glyph : by_code)
        if (!glyph.text.empty())
            lines.push_back(hex(code_bytes(glyph.code)) + " " + hex(object::utf16_big_endian(glyph.text)) + "\n");
    for (std::size_t at = 0; at < lines.size(); at += longest_block) {
        auto block = lines | std::views::drop(at) | std::views::take(longest_block);
        map += std::to_string(block.size()) + " beginbfchar\n";
        for (auto const& line : block)
            map += line;
        map += "endbfchar\n";
    }
    return map + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend";
}

std::string plain_name(std::string_view name)
{
    constexpr std::size_t longest = 100; // with what stands before and behind it, no name passes 127 bytes
    std::string plain;
    for (char letter : name)
        if ((letter >= 'a' && letter <= 'z') || (letter >= 'A' && letter <= 'Z') || (letter >= '0' && letter <= '9') || letter == '-')
            plain += letter;
    return plain.empty() ? "Font" : plain.substr(0, longest);
}

// Six letters that no other font of the file has.
std::string subset_tag(Font::Face const& face, std::vector<UsedGlyph> const& by_code, std::set<std::string>& taken)
{
    std::string key;
    auto add = [&](auto value) { key.append(reinterpret_cast<char const*>(&value), sizeof value); };
    add(face.identity.low), add(face.identity.high);
    for (auto const& glyph : by_code)
        add(glyph.id);
    for (auto number = siphash_64(key);; ++number) {
        std::string tag;
        for (auto rest = number; tag.size() < 6; rest /= 26)
            tag += static_cast<char>('A' + rest % 26);
        if (taken.insert(tag).second)
            return tag;
    }
}

void write_program(serialize::SerializeContext& context, Font const& font, std::vector<UsedGlyph> const& by_code, object::Ref ref)
{
    std::vector<std::uint16_t> glyphs;
    for (auto const& glyph : by_code)
        glyphs.push_back(glyph.id);

    auto& piece = context.chunks.add(Slot::FontStreams);
    context.start([&piece, font, glyphs = std::move(glyphs), ref, settings = context.shared_settings()] {
        auto program = subset_program(font.face(), glyphs);
        if (!program) {
            piece.failure = document::FontFailure { font, program.error().message };
            return;
        }
        auto data = stream::encoded_bytes(stream::deflate(*program), stream::Filter::Flate, *settings);
        Dictionary dictionary;
        stream::add_filters(dictionary, data);
        if (font.face().outlines == Outlines::TrueType)
            dictionary.add("Length1", program->size());
        else
            dictionary.add("Subtype", Name { "CIDFontType0C" });
        piece.chunk.write_stream(ref, dictionary, data.bytes);
    });
}

void write_font(serialize::SerializeContext& context, CidFont const& font, std::set<std::string>& taken_tags)
{
    auto const& face = font.font().face();
    auto by_code = font.glyphs();
    std::ranges::sort(by_code, {}, &UsedGlyph::code);
    bool is_cff = face.outlines == Outlines::Cff;
    auto base_font = subset_tag(face, by_code, taken_tags) + "+" + plain_name(face.name);

    auto descendant = context.new_ref();
    auto descriptor = context.new_ref();
    auto characters = context.new_ref();
    auto program = context.new_ref();
    auto& chunk = context.chunks.shared(Slot::Fonts);
    chunk.write(font.ref(),
        Dictionary {
            { "Type", Name { "Font" } },
            { "Subtype", Name { "Type0" } },
            { "BaseFont", Name { is_cff ? base_font + "-Identity-H" : base_font } },
            { "Encoding", Name { "Identity-H" } },
            { "DescendantFonts", Array { descendant } },
            { "ToUnicode", characters },
        });

    Dictionary cid_font {
        { "Type", Name { "Font" } },
        { "Subtype", Name { is_cff ? "CIDFontType0" : "CIDFontType2" } },
        { "BaseFont", Name { base_font } },
        { "CIDSystemInfo", Dictionary { { "Registry", object::ByteString { "Adobe" } }, { "Ordering", object::ByteString { "Identity" } }, { "Supplement", 0 } } },
        { "FontDescriptor", descriptor },
        { "W", widths(by_code) },
    };
    if (!is_cff)
        cid_font.add("CIDToGIDMap", Name { "Identity" });
    chunk.write(descendant, cid_font);

    auto description = Descriptor(face).written(base_font);
    description.add(is_cff ? "FontFile3" : "FontFile2", program);
    chunk.write(descriptor, description);

    context.write_text_stream(Slot::FontStreams, characters, {}, to_unicode(by_code), {});
    write_program(context, font.font(), by_code, program);
}

}

CidFont::CidFont(Font font, object::Ref ref)
    : font_(std::move(font))
    , ref_(ref)
    , places_(font_.face().glyph_count)
{
    for (char character = ' '; character <= '~'; ++character) {
        hb_codepoint_t glyph = 0;
        if (hb_font_get_nominal_glyph(font_.face().font.get(), static_cast<hb_codepoint_t>(character), &glyph))
            ascii_.emplace_back(glyph, character);
    }
    std::ranges::stable_sort(ascii_, {}, &std::pair<std::uint32_t, char>::first);
}

UsedGlyph& CidFont::use(std::uint32_t glyph)
{
    auto const& face = font_.face();
    auto id = static_cast<std::uint16_t>(glyph < places_.size() ? glyph : 0);
    if (places_[id] != 0)
        return glyphs_[places_[id] - 1U];

    auto width = static_cast<float>(1000 * face.advance(id));
    UsedGlyph used { .id = id, .code = face.cids.empty() ? id : face.cids[id], .width = width, .box = face.box(id) };
    // A plain space is the glyph of other spaces too, and a hyphen that of soft ones. Whichever a book uses first, the
    // plain character is what the glyph stands for, or else thousands of places would have to say so one by one.
    if (auto plain = std::ranges::lower_bound(ascii_, id, {}, &std::pair<std::uint32_t, char>::first); plain != ascii_.end() && plain->first == id)
        used.text = plain->second;
    glyphs_.push_back(std::move(used));
    places_[id] = static_cast<std::uint16_t>(glyphs_.size());
    return glyphs_.back();
}

CidFont& FontMap::font(serialize::SerializeContext& context, Font const& font)
{
    auto known = std::ranges::find(fonts_, font, &CidFont::font);
    return known != fonts_.end() ? *known : fonts_.emplace_back(font, context.new_ref());
}

void FontMap::write(serialize::SerializeContext& context)
{
    std::set<std::string> taken_tags;
    for (auto const& font : fonts_)
        write_font(context, font, taken_tags);
}

}
