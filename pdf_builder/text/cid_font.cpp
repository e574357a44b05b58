/*
 * Collects the glyphs that a text uses from one face and writes them as a composite PDF font with
 * two-byte codes. A glyph is registered at its first use, with its code, width and box.
 * Serializing then sorts the glyphs by code, and the subset tag, the widths, the set of codes and
 * the map to text are all made from that one sorted list. The dictionaries are written directly,
 * while cutting and packing the font program is handed to the context as a task; a reference
 * reserved beforehand ties the two together. A glyph first used after serializing is in none of
 * this.
 */
#include "pdf_builder/text/cid_font.hpp"

#include "pdf_builder/serialize.hpp"
#include "pdf_builder/text/descriptor.hpp"
#include "pdf_builder/text/face.hpp"
#include "pdf_builder/text/font_program.hpp"

#include <algorithm>

namespace folvane::pdf_builder::text::cid_font {

namespace {

using chunk_container::Slot;
using object::Array;
using object::Dictionary;
using object::Name;

// [first code [widths …] …], as a PDF lists them. An old reader takes 8,191 entries in one list. A book in Chinese has
// more characters, far from each other, so there the gaps between them are filled with widths that nobody asks for.
Array widths(std::vector<UsedGlyph> const& by_code)
{
    constexpr std::size_t longest_run = 1'000;
    // Either choice keeps the outer list below the limit, at two entries a run. Up to 1,000 glyphs
    // make at most 1,000 runs, so 2,000 entries. With more glyphs, a break needs 17 unused codes
    // or a full run, so each run but the last takes up at least 18 of the 65,536 codes: some 3,641
    // runs, or 7,282 entries.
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
        // Counts the unused codes since the run's last entry, so the codes have to come in
        // ascending order. In a small font the codes 3, 4, 6 and 9 give gaps of 1 before the 6,
        // which is filled with a zero, and 2 before the 9, which starts a new run: [3 [a b 0 c] 9
        // [d]].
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

// Six letters that no other font of the file has.
std::string subset_tag(Font::Face const& face, std::vector<UsedGlyph> const& by_code, std::set<std::string>& taken)
{
    // The same face with the same glyphs starts from the same number, so the tag does not depend
    // on chance or on the time.
    std::string key;
    auto add = [&](auto value) { key.append(reinterpret_cast<char const*>(&value), sizeof value); };
    add(face.identity.low), add(face.identity.high);
    for (auto const& glyph : by_code)
        add(glyph.id);
    // The lowest digit comes first: 27 gives BBAAAA. If that is taken, 28 gives CBAAAA. This holds
    // across the fonts of a file only if they all pass the same set.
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
    // The program is cut by glyph number, not by code; the two differ where the face has its own
    // character numbers.
    std::vector<std::uint16_t> glyphs;
    for (auto const& glyph : by_code)
        glyphs.push_back(glyph.id);

    auto& piece = context.chunks.add(Slot::FontStreams);
    // The task owns a copy of the font, which keeps the face alive, and its own glyph list. The
    // piece is held by reference and has to stay in place until the task is done. On failure the
    // piece records the font and the message, and no stream is written.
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

// One bit for each code that the program holds. The oldest archive standard asks for it.
object::Ref write_cid_set(serialize::SerializeContext& context, std::vector<UsedGlyph> const& by_code)
{
    // Needs at least one glyph, and the highest code last, since that code sets the length. Codes
    // 3 and 10 take two bytes: 0x80 for the missing glyph and 0x10 for code 3 make 0x90, then 0x20
    // for code 10.
    std::string bits(by_code.back().code / 8U + 1, '\0');
    bits[0] = '\x80'; // the glyph for what is missing is always there
    for (auto const& glyph : by_code)
        bits[glyph.code / 8U] |= static_cast<char>(0x80 >> glyph.code % 8);
    auto ref = context.new_ref();
    context.write_text_stream(Slot::FontStreams, ref, {}, std::move(bits), {});
    return ref;
}

}

CidFont::CidFont(Font font, object::Ref ref)
    : font_(std::move(font))
    , ref_(ref)
    , by_glyph_(font_.face().glyph_count)
{
    for (char character = ' '; character <= '~'; ++character) {
        hb_codepoint_t glyph = 0;
        if (hb_font_get_nominal_glyph(font_.face().font.get(), static_cast<hb_codepoint_t>(character), &glyph))
            ascii_.emplace_back(glyph, character);
    }
    // Where several characters share a glyph, the stable sort keeps them in character order, so
    // the search in add finds the lowest.
    std::ranges::stable_sort(ascii_, {}, &std::pair<std::uint32_t, char>::first);
}

UsedGlyph& CidFont::add(std::uint32_t glyph)
{
    auto const& face = font_.face();
    auto id = static_cast<std::uint16_t>(glyph);
    // The advance comes in font sizes and a PDF wants thousandths: 0.5 becomes 500.
    auto width = static_cast<float>(1000 * face.advance(id));
    UsedGlyph used {
        .font = ref_,
        .code_size = CodeSize::TwoBytes,
        .id = id,
        .code = face.cids.empty() ? id : face.cids[id],
        .width = width,
        .box = face.box(id),
    };
    // A plain space is the glyph of other spaces too, and a hyphen that of soft ones. Whichever a book uses first, the
    // plain character is what the glyph stands for, or else thousands of places would have to say so one by one.
    if (auto plain = std::ranges::lower_bound(ascii_, id, {}, &std::pair<std::uint32_t, char>::first); plain != ascii_.end() && plain->first == id)
        used.text = plain->second;
    // The deque leaves its elements in place as it grows, so the pointers in by_glyph_ and the
    // references given out stay valid.
    return *(by_glyph_[glyph] = &glyphs_.emplace_back(std::move(used)));
}

void CidFont::serialize(serialize::SerializeContext& context, std::set<std::string>& taken_tags) const
{
    auto const& face = font_.face();
    std::vector by_code(glyphs_.begin(), glyphs_.end());
    // Both the width runs and the code set rely on this order.
    std::ranges::sort(by_code, {}, &UsedGlyph::code);
    bool is_cff = face.outlines == Outlines::Cff;
    auto base_font = subset_tag(face, by_code, taken_tags) + "+" + plain_name(face.name);

    // These objects name one another, so their references are reserved before the first is
    // written.
    auto descendant = context.new_ref();
    auto descriptor = context.new_ref();
    auto characters = context.new_ref();
    auto program = context.new_ref();
    auto& chunk = context.chunks.shared(Slot::Fonts);
    chunk.write(ref_,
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
    // Identity says that a code is the glyph number. That holds here because only CFF faces get
    // character numbers of their own, and it needs a program whose glyphs keep their places.
    if (!is_cff)
        cid_font.add("CIDToGIDMap", Name { "Identity" });
    chunk.write(descendant, cid_font);

    auto description = font_descriptor(face, base_font);
    description.add(is_cff ? "FontFile3" : "FontFile2", program);
    if (configure::is_pdf_a_1(context.settings().pdf_a))
        description.add("CIDSet", write_cid_set(context, by_code));
    chunk.write(descriptor, description);

    context.write_text_stream(Slot::FontStreams, characters, {}, to_unicode(by_code, CodeSize::TwoBytes), {});
    write_program(context, font_, by_code, program);
}

}
