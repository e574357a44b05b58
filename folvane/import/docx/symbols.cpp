#include "folvane/import/docx/symbols.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <charconv>

namespace folvane::import::docx {

namespace {

// Perl's encoding AdobeSymbol from code 32 on. Its private characters have given way to those that Unicode has now, and its gaps
// are bullets.
constexpr unsigned first_code = 32;
constexpr std::u32string_view symbol_font = {
    U" !∀#∃%&∋()∗+,−./0123456789:;<=>?"
    U"≅ΑΒΧΔΕΦΓΗΙϑΚΛΜΝΟΠΘΡΣΤΥςΩΞΨΖ[∴]⊥_"
    U"‾αβχδεφγηιϕκλµνοπθρστυϖωξψζ{|}∼•"
    U"••••••••••••••••••••••••••••••••"
    U"€ϒ′≤⁄∞ƒ♣♦♥♠↔←↑→↓°±″≥×∝∂•÷≠≡≈…⏐⎯↵"
    U"ℵℑℜ℘⊗⊕∅∩∪⊃⊇⊄⊂⊆∈∉∠∇®©™∏√⋅¬∧∨⇔⇐⇑⇒⇓"
    U"◊⟨®©™∑⎛⎜⎝⎡⎢⎣⎧⎨⎩⎪•⟩∫⌠⎮⌡⎞⎟⎠⎤⎥⎦⎫⎬⎭•"
};
static_assert(first_code + symbol_font.size() == 256);

}

std::string symbol_text(std::string_view font, std::string_view hexadecimal_code)
{
    constexpr unsigned added_by_word = 0xF000;
    unsigned code = 0;
    std::from_chars(hexadecimal_code.data(), hexadecimal_code.data() + hexadecimal_code.size(), code, 16);
    if (code >= added_by_word)
        code -= added_by_word;
    if (!equals_ignoring_ascii_case(font, "Symbol") || code < first_code || code >= first_code + symbol_font.size())
        return "•";
    return text_of(symbol_font.substr(code - first_code, 1));
}

}
