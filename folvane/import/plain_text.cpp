#include "folvane/import/plain_text.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/scene_breaks.hpp"
#include "folvane/import/text_language.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <memory>
#include <set>
#include <span>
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

// Every other byte is 0, wherever the letters are Latin; elsewhere it is so of the spaces. Other texts have one by accident.
char const* utf_16_without_mark(std::string_view bytes)
{
    std::size_t zeros[2] = {};
    for (std::size_t i = 0; i < bytes.size(); ++i)
        zeros[i % 2] += bytes[i] == '\0';
    constexpr std::size_t letters_for_each_space = 25, bytes_of_letter = 2;
    if (std::max(zeros[0], zeros[1]) * letters_for_each_space * bytes_of_letter <= bytes.size())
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

// What stands between two empty lines.
using Passage = std::span<std::string_view const>;

std::vector<Passage> passages_of(std::span<std::string_view const> lines)
{
    auto const is_empty = [](std::string_view line) { return trim(line).empty(); };
    std::vector<Passage> passages;
    for (auto first = std::ranges::find_if_not(lines, is_empty); first != lines.end();) {
        auto const end = std::find_if(first, lines.end(), is_empty);
        passages.emplace_back(first, end);
        first = std::find_if_not(end, lines.end(), is_empty);
    }
    return passages;
}

std::size_t width_of(Passage passage)
{
    std::vector<std::size_t> lengths;
    for (auto const line : passage)
        lengths.push_back(character_count(trim_end(line)));
    std::ranges::sort(lengths);
    return lengths[lengths.size() * 95 / 100];
}

// The usual one, above or below: some texts are cut at two widths.
std::size_t width_around(std::span<Passage const> passages, std::size_t position)
{
    constexpr std::size_t near = 10;
    auto const usual_width = [](std::span<Passage const> others) {
        std::vector<std::size_t> widths;
        for (auto const other : others)
            if (other.size() > 1)
                widths.push_back(width_of(other));
        std::ranges::sort(widths);
        return widths.empty() ? 0 : widths[widths.size() / 2];
    };
    auto const above = passages.first(position), below = passages.subspan(position + 1);
    auto const [least, most] = std::minmax({ usual_width(above.last(std::min(near, above.size()))), usual_width(below.first(std::min(near, below.size()))) });
    return least > 0 ? least : most; // the text begins or ends there
}

bool would_have_fitted(std::string_view below, std::string_view above, std::size_t width)
{
    return character_count(trim_end(above)) + 1 + character_count(words_of(below).front()) < width;
}

constexpr std::size_t narrowest = 50; // of what an editor cuts; shorter lines are verse

// Then a song or a timeline only looks as if it had been cut.
bool most_stands_in_longer_lines(std::span<Passage const> passages)
{
    std::vector<std::size_t> widths;
    for (auto const passage : passages)
        if (auto const width = width_of(passage); passage.size() > 1 && width >= narrowest)
            widths.push_back(width);
    if (widths.empty())
        return false;
    std::ranges::sort(widths);
    auto const longest = widths[widths.size() / 2] * 3 / 2; // some texts are cut at two widths
    std::size_t in_longer = 0, in_others = 0;
    for (auto const passage : passages)
        for (auto const line : passage)
            if (auto const length = character_count(trim_end(line)); length > longest)
                in_longer += length;
            else if (passage.size() > 1)
                in_others += length;
    return in_longer > in_others;
}

// An editor or a mail program has cut the paragraphs if most lines go on below because the next word had no room, and break
// off in mid-sentence. Otherwise each line is a paragraph; those of verse begin with capitals.
bool lines_are_cut(std::span<Passage const> passages)
{
    if (most_stands_in_longer_lines(passages))
        return false;
    std::size_t pairs = 0, full = 0, unfinished = 0, capitals = 0;
    for (std::size_t position = 0; position < passages.size(); ++position) {
        auto const passage = passages[position];
        if (width_of(passage) < narrowest)
            continue;
        auto const width = std::max(width_of(passage), width_around(passages, position));
        for (std::size_t i = 1; i < passage.size(); ++i) {
            auto const above = trim_end(passage[i - 1]);
            auto end = above.size();
            auto const last = previous_character(above, end);
            ++pairs;
            full += !would_have_fitted(passage[i], above, width);
            unfinished += is_letter_or_digit(last) || std::u32string_view(U",;-–—").contains(last);
            capitals += is_upper_case(characters_of(words_of(passage[i]).front()).front());
        }
    }
    return pairs > 0 && 2 * full >= pairs && 2 * unfinished > pairs && 5 * capitals <= 4 * pairs;
}

// Two lines of one construct of Markdown: a table, verse, a quotation; a title and the line below it.
bool belong_together(std::string_view above, std::string_view below)
{
    auto const both_begin_with = [&](char mark) { return above.starts_with(mark) && below.starts_with(mark); };
    return both_begin_with('|') || both_begin_with('>') || (!below.empty() && below.find_first_not_of('=') == below.npos);
}

// "3. Add the milk.", "4)"
std::optional<std::uint64_t> number_of_item(std::string_view line)
{
    auto const digits = line.substr(0, line.find_first_not_of("0123456789")), rest = line.substr(digits.size());
    auto const is_parted = rest == "." || rest == ")" || rest.starts_with(". ") || rest.starts_with(") ");
    return is_parted ? read_unsigned(digits) : std::nullopt;
}

bool begins_item(std::string_view line) { return (number_of_item(line) && line.contains(' ')) || line.starts_with("- ") || line.starts_with("* ") || line.starts_with("+ "); }

// A line of a list, a table, verse or a quotation
bool begins_construct(std::string_view line) { return begins_item(line) || line.starts_with('|') || line.starts_with('>'); }

bool ends_like_sentence(std::string_view line)
{
    auto const words = characters_of(line);
    auto const last = std::u32string_view(words).find_last_not_of(U" \u00A0\u202F\"'”’»“");
    return last != std::u32string_view::npos && std::u32string_view(U".?!…").contains(words[last]);
}

bool begins_with_dash(std::string_view line) { return line.starts_with("- ") || line.starts_with("– ") || line.starts_with("— "); }

bool may_end_paragraph(std::string_view above, std::string_view below, std::size_t width)
{
    return indent_of(below) > indent_of(above) || would_have_fitted(below, above, width);
}

// Then a line that is shorter than the others has only lost some words since it was cut.
bool empty_lines_part(std::span<Passage const> passages)
{
    std::size_t paragraphs = 0, ends_within = 0;
    for (auto const passage : passages) {
        auto const width = width_of(passage);
        paragraphs += width >= narrowest;
        for (std::size_t i = 1; i < passage.size(); ++i)
            ends_within += ends_like_sentence(passage[i - 1]) && may_end_paragraph(passage[i - 1], passage[i], width);
    }
    return paragraphs > ends_within;
}

// Verse, a letter's head and a list of ingredients end their lines sooner than the paragraphs above and below them do.
bool has_lines_of_its_own(std::span<Passage const> passages, std::size_t position)
{
    constexpr std::size_t fewest = 4; // a changed line makes two short ones
    auto const passage = passages[position];
    auto const width = width_around(passages, position);
    for (std::size_t i = 1; i < passage.size(); ++i)
        if (!would_have_fitted(passage[i], passage[i - 1], width))
            return false;
    return passage.size() >= fewest;
}

// Whether the next word had no room, and begins in lower case as it rarely does in verse.
bool goes_on_below(Passage passage, std::size_t width)
{
    std::size_t full = 0, lower = 0;
    for (std::size_t i = 1; i < passage.size(); ++i) {
        full += !would_have_fitted(passage[i], passage[i - 1], width);
        lower += is_lower_case(characters_of(words_of(passage[i]).front()).front());
    }
    auto const pairs = passage.size() - 1;
    return 5 * full >= 4 * pairs && (2 * lower >= pairs || pairs == 1);
}

// Among paragraphs with a line each, some may have come from a mail or an old file. 0 where most groups of lines are something else.
// Verse in lower case has full lines, too, but its last ones are as long as the others.
std::size_t width_of_cut_ones(std::span<Passage const> passages)
{
    std::vector<std::size_t> widths;
    std::size_t others = 0, short_ends = 0;
    for (auto const passage : passages)
        if (auto const width = width_of(passage); passage.size() > 2 && width >= narrowest) {
            if (goes_on_below(passage, width)) {
                widths.push_back(width);
                short_ends += 4 * character_count(trim_end(passage.back())) < 3 * width;
            } else
                ++others;
        }
    std::ranges::sort(widths);
    return widths.size() > others && 4 * short_ends >= widths.size() ? widths[widths.size() / 2] : 0;
}

// The places among the lines where a paragraph begins right below another line.
std::set<std::size_t> paragraphs_without_empty_lines(std::span<std::string_view const> lines)
{
    auto const passages = passages_of(lines);
    auto const are_cut = lines_are_cut(passages);
    auto const width_of_some = !are_cut && most_stands_in_longer_lines(passages) ? width_of_cut_ones(passages) : 0;
    auto const are_parted = width_of_some > 0 || (are_cut && empty_lines_part(passages));
    auto const is_cut = [&](Passage passage, std::size_t width) {
        constexpr std::size_t few_letters = 3;
        return width_of_some > 0 && width <= width_of_some + few_letters && goes_on_below(passage, width_of_some);
    };
    std::set<std::size_t> places;
    for (std::size_t position = 0; position < passages.size(); ++position) {
        auto const passage = passages[position];
        auto const width = width_of(passage);
        auto const keeps_lines = are_cut ? width < narrowest || (are_parted && has_lines_of_its_own(passages, position)) : !is_cut(passage, width);
        for (std::size_t i = 1; i < passage.size(); ++i) {
            auto const above = passage[i - 1], below = passage[i];
            auto const is_title = i == 1 && 2 * character_count(trim(above)) < width, is_speech = begins_with_dash(trim(below)) && ends_like_sentence(above);
            auto const is_item = begins_item(trim(passage.front())) && begins_item(trim(below));
            auto const is_parted = keeps_lines || is_item || is_scene_break(trim(above)) || is_scene_break(trim(below)) || (are_parted ? is_title || is_speech : may_end_paragraph(above, below, width));
            if (is_parted && !belong_together(trim(above), trim(below)))
                places.insert(static_cast<std::size_t>(passage.begin() - lines.begin()) + i);
        }
    }
    return places;
}

// Somebody asks, shouts or trails off now and then. What is listed may be sentences, too, but not such.
bool are_spoken(std::vector<std::string_view> const& lines)
{
    std::size_t dashes = 0, sentences = 0, lively = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (!trim(lines[i]).starts_with("- "))
            continue;
        auto const end = std::find_if(lines.begin() + static_cast<std::ptrdiff_t>(i), lines.end(), [](std::string_view line) { return trim(line).empty(); });
        ++dashes;
        sentences += std::string_view(".?!,:;\"").contains(trim(*(end - 1)).back());
        lively += trim(*(end - 1)).find_first_of("?!\"") != std::string_view::npos;
    }
    return 2 * sentences > dashes && 10 * lively >= dashes;
}

bool is_day(std::string_view line)
{
    auto const number = title_number::read(line);
    return number && docx::is_date(*number);
}

// "1. The Ferry" and far below "2. Snow": then the book counts its chapters itself.
bool is_title_that_counts(std::vector<std::string_view> const& lines, std::set<std::size_t> const& alone, std::set<std::size_t>::const_iterator place)
{
    auto const title = title_number::read(lines[*place]);
    if (!title || title->counts != title_number::Counts::Unsaid || title->title.empty() || is_day(lines[*place]))
        return false;
    auto const number = *number_of_item(lines[*place]);
    auto const next = std::next(place);
    return (place != alone.begin() && number_of_item(lines[*std::prev(place)]) == number - 1) || (next != alone.end() && number_of_item(lines[*next]) == number + 1);
}

std::string language_of(std::string_view text)
{
    constexpr std::size_t enough = 30'000;
    auto const beginning = text.substr(0, text.find('\n', enough));
    return text_language({ { ir::Para { .c = { { ir::Str { std::string(beginning) } } } } } }, "");
}

// "12. Mai 1944", "1. Kapitel", and "3." above a chapter: as a list of one line each would lose its number.
std::set<std::size_t> numbered_without_list(std::vector<std::string_view> const& lines)
{
    std::set<std::size_t> alone;
    std::optional<std::uint64_t> before; // in the list that may go on
    std::size_t last = 0, empty = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        auto const number = number_of_item(lines[i]);
        auto const may_be_item = number && !is_day(lines[i]);
        if (may_be_item && before && (number == *before + 1 || number == *before) && empty < 2) // some type "1." above each
            alone.erase(last);
        else if (number)
            alone.insert(i);
        if (number)
            last = i;
        if (number || (!lines[i].empty() && empty > 0)) // a paragraph ends the list
            before = may_be_item ? number : std::nullopt;
        empty = lines[i].empty() ? empty + 1 : 0;
    }
    auto without_list = alone;
    for (auto place = alone.begin(); place != alone.end(); ++place)
        if (is_title_that_counts(lines, alone, place))
            without_list.erase(*place);
    return without_list;
}

// "*", "~~~" or ">>", however long, as Markdown reads it too: else it would be an empty list, program code or an empty quotation.
std::optional<std::string> typed_scene_break(std::vector<std::string_view> const& lines, std::size_t i)
{
    constexpr std::size_t longest = 20, most_words_of_title = 8;
    auto const is_touched = i > 0 && !lines[i - 1].empty(), touches = i + 1 < lines.size() && !lines[i + 1].empty();
    if (!is_touched && !touches && lines[i].starts_with('>') && lines[i].find_first_not_of("<> ") == std::string_view::npos)
        return "\\" + std::string(lines[i]) + "\n";
    auto const signs = characters_of(lines[i]);
    auto const first = signs.substr(0, longest);
    auto const written = text_of(first);
    if (!is_scene_break(written) || signs.find_first_not_of(first) != signs.npos || (is_touched && written.starts_with('=')))
        return std::nullopt;
    auto const next = std::find_if(lines.begin() + static_cast<std::ptrdiff_t>(i) + 1, lines.end(), [](std::string_view line) { return !line.empty(); });
    auto const is_above_title = written.starts_with('=') && next != lines.end() && docx::has_at_most_words(*next, most_words_of_title) && !docx::ends_with_any(*next, U".,;:…”’\"'»");
    if (signs.size() > longest && (is_above_title || signs.find_first_not_of(U".… ") == signs.npos)) // else to be filled in
        return std::nullopt;
    auto const is_understood = std::holds_alternative<ir::SceneBreak>(markdown::read(written).front().kind);
    return (is_touched ? "\n" : "") + std::string(is_understood ? "" : "\\") + written + (touches ? "\n\n" : "\n");
}

// "[Narrator]: Silence." would say where a link leads, and "[^1]: …" is a note only where something calls it.
bool begins_definition(std::string_view words, std::string_view text)
{
    auto const label = words.substr(0, words.find(']') + 1);
    auto const is_note = label.starts_with("[^") && text.find(label) != text.rfind(label);
    return words.starts_with('[') && !is_note && !words.contains("](");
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
    auto const begin_paragraph = paragraphs_without_empty_lines(lines);
    std::string written;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (begin_paragraph.contains(i))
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
    title_number::InTextOf const in_text(language_of(text));
    auto const paragraphs = with_paragraphs(text);
    auto const lines = lines_of(paragraphs);
    auto const dashes_are_speech = are_spoken(lines);
    auto const without_list = numbered_without_list(lines);
    auto const begins_code = [](std::string_view line) { return line.starts_with("```"); };
    auto const has_code = std::ranges::count_if(lines, begins_code) % 2 == 0; // else it would have no end
    std::string written;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        auto const line = lines[i];
        if (auto const scene_break = typed_scene_break(lines, i)) {
            written += *scene_break;
            continue;
        }
        if (without_list.contains(i)) {
            auto const mark = line.find_first_of(".)");
            written += std::string(line.substr(0, mark)) + "\\" + replace_all(line.substr(mark), "<", "\\<") + "\n";
            continue;
        }
        auto const is_sign = line.starts_with(":::") || (dashes_are_speech && line.starts_with("- ")) || (begins_code(line) && !has_code);
        auto const first_word = line.substr(0, line.find_first_not_of(" >-*+0123456789.)"));
        auto const is_definition = !is_sign && begins_definition(line.substr(first_word.size()), paragraphs);
        written += (is_sign ? "\\" : "") + std::string(first_word) + (is_definition ? "\\" : "") + replace_all(line.substr(first_word.size()), "<", "\\<") + "\n";
    }
    return written;
}

std::vector<std::size_t> paragraphs_in_groups(ir::Blocks const& blocks, std::string_view text)
{
    constexpr std::size_t fewest = 3; // a title may stand right above the text
    auto const lines = lines_of(text);
    std::set<std::pair<std::string, std::string>> neighbours;
    for (auto const passage : passages_of(lines))
        for (std::size_t i = 1; i < passage.size(); ++i)
            neighbours.emplace(letters_and_digits(passage[i - 1]), letters_and_digits(passage[i]));
    std::vector<std::size_t> found;
    std::string above;
    for (std::size_t i = 0, first = 0; i <= blocks.size(); ++i) {
        auto words = i < blocks.size() ? letters_and_digits(docx::paragraph_text(blocks[i]).value_or("")) : "";
        auto const goes_on = !words.empty() && neighbours.contains({ above, words });
        above = std::move(words);
        if (goes_on)
            continue;
        for (auto line = first; i - first >= fewest && line < i; ++line)
            found.push_back(line);
        first = i;
    }
    return 2 * found.size() < blocks.size() ? found : std::vector<std::size_t> {};
}

std::vector<std::size_t> items_that_stay_paragraphs(ir::Blocks const& blocks)
{
    auto const is_numbered = [](ir::Block const& block) { return number_of_item(docx::paragraph_text(block).value_or("")).has_value(); };
    std::vector<std::size_t> found;
    for (std::size_t i = 1; i < blocks.size(); ++i)
        if (is_numbered(blocks[i - 1]) && is_numbered(blocks[i]))
            found.push_back(i);
    return found;
}

void part_stanzas(ir::Blocks& blocks, std::string_view text)
{
    auto const lines = lines_of(text);
    auto const passages = passages_of(lines);
    std::set<std::pair<std::string, std::string>> gaps; // the lines above and below
    auto const is_stanza = [](Passage passage) { return passage.size() > 1 && width_of(passage) < narrowest; };
    for (std::size_t i = 1; i < passages.size(); ++i)
        if (is_stanza(passages[i - 1]) && is_stanza(passages[i]))
            gaps.emplace(letters_and_digits(passages[i - 1].back()), letters_and_digits(passages[i].front()));

    ir::Blocks parted;
    auto is_verse = docx::is_verse(blocks, 0);
    std::string above;
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        auto below = letters_and_digits(docx::paragraph_text(blocks[i]).value_or(""));
        if (is_verse && !above.empty() && gaps.contains({ above, below }))
            parted.push_back({ ir::SceneBreak { "blank" } });
        if (std::holds_alternative<ir::Heading>(blocks[i].kind))
            is_verse = docx::is_verse(blocks, i + 1);
        above = std::move(below);
        parted.push_back(std::move(blocks[i]));
    }
    blocks = std::move(parted);
}

bool lacks_empty_lines(std::string_view text)
{
    auto const lines = lines_of(text);
    std::size_t empty_between_text = 0, touching = 0, indented = 0, written = 0;
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (trim(lines[i]).starts_with("```") || trim(lines[i]).starts_with("~~~"))
            return false;
        auto const is_text = [&](std::size_t at) { return at < lines.size() && !trim(lines[at]).empty() && !lines[at].starts_with('#') && !begins_construct(trim(lines[at])); };
        auto const is_broken_by_hand = lines[i].ends_with('\\') || lines[i].ends_with("  "); // as verse is
        if (i > 0 && trim(lines[i]).empty() && is_text(i - 1) && is_text(i + 1))
            ++empty_between_text;
        written += !trim(lines[i]).empty() && !lines[i].starts_with('#');
        if (!is_text(i))
            continue;
        indented += (lines[i].starts_with('\t') || lines[i].starts_with("    ")) && ends_like_sentence(lines[i]);
        touching += is_text(i + 1) && !is_broken_by_hand;
    }
    return (touching > 1 && empty_between_text == 0 && !lines_are_cut(passages_of(lines))) || 2 * indented > written;
}

}
