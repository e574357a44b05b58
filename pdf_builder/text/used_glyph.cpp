/*
 * Writes glyph codes as hexadecimal digits and, through the same function, the CMap that turns
 * those codes back into text, so that both agree on the number of digits.
 */
#include "pdf_builder/text/used_glyph.hpp"

#include "pdf_builder/object.hpp"

#include <ranges>

namespace folvane::pdf_builder::text {

namespace {

std::string hex(std::string_view bytes)
{
    std::string text = "<";
    object::append_hex(text, bytes);
    return text + ">";
}

std::string hex(std::uint16_t code, CodeSize size)
{
    std::string text = "<";
    append_code(text, code, size);
    return text + ">";
}

}

void append_code(std::string& text, std::uint16_t code, CodeSize size)
{
    // Starts at the highest digit: code 0x41 gives “41” in one byte and “0041” in two. Higher bits
    // of a one-byte code are dropped, which lets 0xFFFF end the code range for both sizes.
    for (int shift = size == CodeSize::OneByte ? 4 : 12; shift >= 0; shift -= 4)
        text += "0123456789ABCDEF"[code >> shift & 15];
}

std::string to_unicode(std::vector<UsedGlyph> const& by_code, CodeSize size)
{
    // A CMap takes at most 100 entries between beginbfchar and endbfchar, so 250 lines become
    // blocks of 100, 100 and 50.
    constexpr std::size_t longest_block = 100;
    std::string map = "/CIDInit /ProcSet findresource begin\n12 dict begin\nbegincmap\n"
                      "/CIDSystemInfo << /Registry (Adobe) /Ordering (UCS) /Supplement 0 >> def\n"
                      "/CMapName /Adobe-Identity-UCS def\n/CMapType 2 def\n"
                      "1 begincodespacerange\n";
    map += hex(0, size) + " " + hex(0xFFFF, size) + "\nendcodespacerange\n";
    std::vector<std::string> lines;
    for (auto const& glyph : by_code)
        if (!glyph.text.empty())
            lines.push_back(hex(glyph.code, size) + " " + hex(object::utf16_big_endian(glyph.text)) + "\n");
    for (std::size_t at = 0; at < lines.size(); at += longest_block) {
        auto block = lines | std::views::drop(at) | std::views::take(longest_block);
        map += std::to_string(block.size()) + " beginbfchar\n";
        for (auto const& line : block)
            map += line;
        map += "endbfchar\n";
    }
    return map + "endcmap\nCMapName currentdict /CMap defineresource pop\nend\nend";
}

}
