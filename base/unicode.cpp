#include "base/unicode.hpp"

#include "base/internal_fault.hpp"

#include <unicode/bytestream.h>
#include <unicode/casemap.h>
#include <unicode/stringoptions.h>
#include <unicode/ubrk.h>
#include <unicode/uchar.h>
#include <unicode/utext.h>
#include <unicode/utf16.h>
#include <unicode/utf8.h>

#include <cstdint>
#include <memory>

namespace folvane {

namespace {

constexpr char32_t replacement = U'\uFFFD';

constexpr bool is_ascii(char byte) { return static_cast<unsigned char>(byte) < 0x80; }

// The root locale: a null one would be the author's, and a Turkish one makes “TITLE” a “tıtle”.
using MapCase = void (*)(char const*, std::uint32_t, icu::StringPiece, icu::ByteSink&, icu::Edits*, UErrorCode&);

std::string map_case(std::string_view text, MapCase map, std::string const& language = "")
{
    // ICU counts bytes in 32 bits.
    if (text.size() > static_cast<std::size_t>(INT32_MAX))
        throw InternalFault("a text of more than two gigabytes");
    std::string mapped;
    mapped.reserve(text.size());
    icu::StringByteSink<std::string> sink(&mapped);
    auto status = U_ZERO_ERROR;
    map(language.c_str(), 0, icu::StringPiece(text.data(), static_cast<std::int32_t>(text.size())), sink, nullptr, status);
    if (U_FAILURE(status))
        throw InternalFault(std::string("the case of a text: ") + u_errorName(status));
    return mapped;
}

std::uint32_t category_bit(char32_t character) { return U_MASK(u_charType(static_cast<UChar32>(character))); }

}

char32_t next_character(std::string_view text, std::size_t& at)
{
    if (is_ascii(text[at]))
        return static_cast<char32_t>(text[at++]);
    UChar32 character;
    U8_NEXT_OR_FFFD(text.data(), at, text.size(), character);
    return static_cast<char32_t>(character);
}

char32_t previous_character(std::string_view text, std::size_t& at)
{
    if (is_ascii(text[at - 1]))
        return static_cast<char32_t>(text[--at]);
    // A character has at most four bytes, so what stands further before plays no part.
    auto start = at > 4 ? at - 4 : 0;
    auto place = static_cast<std::int32_t>(at - start);
    UChar32 character;
    U8_PREV_OR_FFFD(text.data() + start, 0, place, character);
    at = start + static_cast<std::size_t>(place);
    return static_cast<char32_t>(character);
}

void append_character(std::string& text, char32_t character)
{
    if (character > 0x10FFFF || U_IS_SURROGATE(character))
        character = replacement;
    char bytes[U8_MAX_LENGTH];
    std::size_t length = 0;
    U8_APPEND_UNSAFE(bytes, length, character);
    text.append(bytes, length);
}

std::u32string characters_of(std::string_view text)
{
    std::u32string characters;
    characters.reserve(text.size());
    for (std::size_t at = 0; at < text.size();)
        characters.push_back(next_character(text, at));
    return characters;
}

std::string text_of(std::u32string_view characters)
{
    std::string text;
    text.reserve(characters.size());
    for (auto character : characters)
        append_character(text, character);
    return text;
}

std::size_t character_count(std::string_view text)
{
    std::size_t count = 0;
    for (std::size_t at = 0; at < text.size(); ++count)
        next_character(text, at);
    return count;
}

bool is_utf8(std::string_view text)
{
    for (std::size_t at = 0; at < text.size();) {
        if (is_ascii(text[at])) {
            ++at;
            continue;
        }
        UChar32 character;
        U8_NEXT(text.data(), at, text.size(), character);
        if (character < 0)
            return false;
    }
    return true;
}

std::string valid_utf8(std::string_view text)
{
    if (is_utf8(text))
        return std::string(text);
    std::string valid;
    valid.reserve(text.size());
    for (std::size_t at = 0; at < text.size();)
        append_character(valid, next_character(text, at));
    return valid;
}

std::u16string utf16_of(std::string_view text)
{
    std::u16string units;
    units.reserve(text.size());
    for (std::size_t at = 0; at < text.size();) {
        auto character = next_character(text, at);
        if (character > 0xFFFF) {
            units.push_back(U16_LEAD(character));
            units.push_back(U16_TRAIL(character));
        } else
            units.push_back(static_cast<char16_t>(character));
    }
    return units;
}

// ICU's u_isspace also takes U+001C to U+001F, and u_isWhitespace leaves out the no-break space.
bool is_white_space(char32_t character) { return u_isUWhiteSpace(static_cast<UChar32>(character)); }
bool is_letter(char32_t character) { return u_isUAlphabetic(static_cast<UChar32>(character)); }
bool is_number(char32_t character) { return category_bit(character) & U_GC_N_MASK; }
bool is_letter_or_digit(char32_t character) { return is_letter(character) || is_number(character); }
bool is_upper_case(char32_t character) { return u_isUUppercase(static_cast<UChar32>(character)); }
bool is_lower_case(char32_t character) { return u_isULowercase(static_cast<UChar32>(character)); }
bool is_punctuation(char32_t character) { return category_bit(character) & (U_GC_P_MASK | U_GC_S_MASK); }
bool is_control(char32_t character) { return category_bit(character) & U_GC_CC_MASK; }

std::string lower_case(std::string_view text) { return map_case(text, icu::CaseMap::utf8ToLower); }
std::string upper_case(std::string_view text, std::string_view language) { return map_case(text, icu::CaseMap::utf8ToUpper, std::string(language)); }

std::string fold_case(std::string_view text)
{
    return map_case(text, [](char const*, std::uint32_t options, icu::StringPiece piece, icu::ByteSink& sink, icu::Edits* edits, UErrorCode& status) {
        icu::CaseMap::utf8Fold(options, piece, sink, edits, status);
    });
}

std::vector<std::string_view> graphemes_of(std::string_view text)
{
    auto status = U_ZERO_ERROR;
    std::unique_ptr<UText, decltype(&utext_close)> reader(utext_openUTF8(nullptr, text.data(), static_cast<std::int64_t>(text.size()), &status), utext_close);
    std::unique_ptr<UBreakIterator, decltype(&ubrk_close)> breaks(ubrk_open(UBRK_CHARACTER, "", nullptr, 0, &status), ubrk_close);
    ubrk_setUText(breaks.get(), reader.get(), &status);
    if (U_FAILURE(status))
        throw InternalFault(std::string("the characters of a text: ") + u_errorName(status));

    std::vector<std::string_view> graphemes;
    auto start = ubrk_first(breaks.get());
    for (auto end = ubrk_next(breaks.get()); end != UBRK_DONE; start = end, end = ubrk_next(breaks.get()))
        graphemes.push_back(text.substr(static_cast<std::size_t>(start), static_cast<std::size_t>(end - start)));
    return graphemes;
}

}
