#include "folvane/import/plain_text.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/scene_breaks.hpp"

#include <algorithm>
#include <memory>
#include <optional>
#include <unicode/ucnv.h>
#include <unicode/ucsdet.h>
#include <unicode/unistr.h>
#include <vector>

namespace folvane::import::plain_text {

namespace {

// ---- Encodings ----

std::string converted(std::string_view bytes, char const* encoding)
{
    std::string text;
    icu::UnicodeString(bytes.data(), static_cast<std::int32_t>(bytes.size()), encoding).toUTF8String(text);
    return text;
}

// Half of its bytes are 0, wherever the letters are Latin. No other text has any.
char const* utf_16_without_mark(std::string_view bytes)
{
    std::size_t zeros[2] = {};
    for (std::size_t i = 0; i < bytes.size(); ++i)
        zeros[i % 2] += bytes[i] == '\0';
    if (zeros[0] + zeros[1] == 0)
        return nullptr;
    return zeros[0] > zeros[1] ? "UTF-16BE" : "UTF-16LE";
}

// A few damaged bytes make no other encoding of it.
bool is_nearly_utf8(std::string_view bytes)
{
    auto const text = characters_of(bytes);
    auto const bad = std::ranges::count(text, U'\uFFFD'), good = std::ranges::count_if(text, [](char32_t c) { return c > 0x7F && c != U'\uFFFD'; });
    return good > 4 * bad;
}

std::string likeliest_encoding(std::string_view bytes)
{
    auto status = U_ZERO_ERROR;
    std::unique_ptr<UCharsetDetector, decltype(&ucsdet_close)> const detector(ucsdet_open(&status), ucsdet_close);
    ucsdet_setText(detector.get(), bytes.data(), static_cast<std::int32_t>(bytes.size()), &status);
    auto const* match = ucsdet_detect(detector.get(), &status);
    return U_FAILURE(status) || !match ? "" : ucsdet_getName(match, &status);
}

// Letters beyond ASCII are few in the languages of the West.
bool is_western(std::string_view text)
{
    auto const characters = characters_of(text);
    auto const letters = std::ranges::count_if(characters, is_letter);
    auto const special = std::ranges::count_if(characters, [](char32_t character) { return character >= 0x80 && is_letter(character); });
    return 3 * special <= letters;
}

// In a wrong encoding, capitals and signs turn up within words, and alone behind a comma: "donÕt go,Ó", "d‚j…".
bool has_odd_words(std::string_view text)
{
    constexpr std::u32string_view behind_words = U"’‘”»›…–—·°®™";
    auto const characters = characters_of(text);
    std::size_t special = 0, odd = 0;
    for (std::size_t i = 0; i < characters.size(); ++i) {
        if (characters[i] < 0x80)
            continue;
        auto const before = i > 0 ? characters[i - 1] : U' ', behind = i + 1 < characters.size() ? characters[i + 1] : U' ';
        auto const begins_word = is_white_space(before) && !is_upper_case(behind);
        auto const is_among_capitals = (is_upper_case(before) && !is_lower_case(behind)) || (is_upper_case(behind) && i + 2 < characters.size() && !is_lower_case(characters[i + 2]));
        auto const is_sign_in_word = !is_letter(characters[i]) && is_lower_case(before) && !behind_words.contains(characters[i]) && !is_white_space(characters[i]);
        ++special;
        auto const is_capital_in_word = is_upper_case(characters[i]) && !begins_word && !is_among_capitals;
        if (is_control(characters[i]) || is_sign_in_word || is_capital_in_word)
            ++odd;
    }
    return 5 * odd > special;
}

// ---- Paragraphs ----

std::size_t indent_of(std::string_view line) { return line.size() - trim_start(line).size(); }

bool would_have_fitted(std::string_view below, std::string_view above, std::size_t margin)
{
    return character_count(trim_end(above)) + 1 + character_count(words_of(below).front()) < margin;
}

// An editor has cut the lines at this column if most of them go on below because the next word had no room. Otherwise each line
// is a paragraph.
std::optional<std::size_t> margin_of(std::vector<std::string_view> const& lines)
{
    constexpr std::size_t narrowest = 50, widest = 120; // shorter lines are verse
    std::vector<std::size_t> lengths;
    for (auto const line : lines)
        if (!trim(line).empty())
            lengths.push_back(character_count(trim_end(line)));
    if (lengths.empty())
        return std::nullopt;
    std::ranges::sort(lengths);
    auto const margin = lengths[lengths.size() * 95 / 100];
    std::size_t pairs = 0, full = 0;
    for (std::size_t i = 1; i < lines.size(); ++i) {
        if (trim(lines[i - 1]).empty() || trim(lines[i]).empty())
            continue;
        ++pairs;
        if (!would_have_fitted(lines[i], lines[i - 1], margin))
            ++full;
    }
    return margin >= narrowest && margin <= widest && 2 * full >= pairs ? std::optional(margin) : std::nullopt;
}

// Two lines of one construct of Markdown: a table, verse, a quotation; a title and the line below it.
bool belong_together(std::string_view above, std::string_view below)
{
    auto const both_begin_with = [&](char mark) { return above.starts_with(mark) && below.starts_with(mark); };
    return both_begin_with('|') || both_begin_with('>') || (!below.empty() && below.find_first_not_of('=') == below.npos);
}

bool is_parted(std::string_view above, std::string_view below, std::optional<std::size_t> margin)
{
    auto const first = trim(above), second = trim(below);
    if (first.empty() || second.empty() || belong_together(first, second))
        return false;
    if (!margin || indent_of(below) > indent_of(above) || is_scene_break(first) || is_scene_break(second))
        return true;
    return would_have_fitted(below, above, *margin);
}

// What is said ends like a sentence; what is listed mostly doesn't.
bool are_spoken(std::vector<std::string_view> const& lines)
{
    std::size_t dashes = 0, sentences = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (!trim(lines[i]).starts_with("- "))
            continue;
        auto const end = std::find_if(lines.begin() + static_cast<std::ptrdiff_t>(i), lines.end(), [](std::string_view line) { return trim(line).empty(); });
        ++dashes;
        sentences += std::string_view(".?!,:;\"").contains(trim(*(end - 1)).back());
    }
    return 2 * sentences > dashes;
}

}

Decoded decode(std::string_view bytes)
{
    constexpr std::string_view utf_8 = "\xEF\xBB\xBF", little = "\xFF\xFE", big = "\xFE\xFF";
    if (bytes.starts_with(utf_8))
        bytes.remove_prefix(utf_8.size());
    if (bytes.starts_with(little) || bytes.starts_with(big))
        return { converted(bytes.substr(2), bytes.starts_with(little) ? "UTF-16LE" : "UTF-16BE") };
    if (auto const* encoding = utf_16_without_mark(bytes))
        return { converted(bytes, encoding) };
    if (is_utf8(bytes))
        return { std::string(bytes) };
    if (is_nearly_utf8(bytes))
        return { valid_utf8(bytes), false };

    for (auto const* encoding : { "windows-1252", "macintosh" })
        if (auto text = converted(bytes, encoding); is_western(text) && !has_odd_words(text))
            return { std::move(text) };
    auto const encoding = likeliest_encoding(bytes);
    auto text = converted(bytes, encoding.empty() ? "windows-1252" : encoding.c_str());
    auto const is_sure = !is_western(text) && !has_odd_words(text);
    return { std::move(text), is_sure };
}

std::string with_paragraphs(std::string_view text)
{
    auto const lines = lines_of(text);
    auto const margin = margin_of(lines);
    std::string written;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (i > 0 && is_parted(lines[i - 1], lines[i], margin))
            written += '\n';
        auto const line = trim(lines[i]);
        if (is_scene_break(line) && line.starts_with('#'))
            written += '\\'; // it would be a heading without words
        written += std::string(line) + "\n";
    }
    return written;
}

std::string as_markdown(std::string_view text)
{
    auto const paragraphs = with_paragraphs(text);
    auto const lines = lines_of(paragraphs);
    auto const dashes_are_speech = are_spoken(lines);
    std::string written;
    for (auto const line : lines) {
        auto const words = trim_start(line);
        auto const is_sign = words.starts_with(":::") || (dashes_are_speech && words.starts_with("- "));
        written += std::string(line.substr(0, line.size() - words.size())) + (is_sign ? "\\" : "") + replace_all(words, "<", "\\<") + "\n";
    }
    return written;
}

bool lacks_empty_lines(std::string_view text)
{
    auto const lines = lines_of(text);
    auto const margin = margin_of(lines);
    std::size_t empty_between_text = 0, touching = 0, indented = 0, written = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        auto const is_text = [&](std::size_t at) { return at < lines.size() && !trim(lines[at]).empty() && !lines[at].starts_with('#'); };
        if (i > 0 && trim(lines[i]).empty() && is_text(i - 1) && is_text(i + 1))
            ++empty_between_text;
        if (!is_text(i))
            continue;
        ++written;
        if (lines[i].starts_with('\t') || lines[i].starts_with("    "))
            ++indented;
        if (is_text(i + 1))
            ++touching;
    }
    return (!margin && touching > 1 && empty_between_text == 0) || 2 * indented > written;
}

}
