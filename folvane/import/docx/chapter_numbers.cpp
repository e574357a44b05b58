#include "folvane/import/docx/guesses.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>

namespace folvane::import::docx {

namespace {

// A numbered line that nothing but the next one follows is an entry in a contents list.
template <typename Number> struct Candidate {
    std::size_t position;
    Number number;
    bool is_followed = false; // by something else, before the next candidate
};

template <typename Number>
std::vector<Candidate<Number>> find_candidates(ir::Blocks const& blocks, auto const& words_that_count, auto const& read_number)
{
    std::vector<Candidate<Number>> candidates;
    for (std::size_t position = 0; position < blocks.size(); ++position) {
        auto const text = paragraph_text(blocks[position]);
        if (text && words_that_count(*text).empty())
            continue;
        if (auto const number = text ? read_number(words_that_count(*text)) : std::nullopt)
            candidates.push_back({ position, *number });
        else if (!candidates.empty())
            candidates.back().is_followed = true;
    }
    return candidates;
}

bool every_long_word_has_a_capital(std::u32string_view text)
{
    constexpr std::ptrdiff_t long_word = 4;
    auto const is_in_word = [](char32_t character) { return is_letter_or_digit(character) || character == U'\'' || character == U'’'; };
    bool has_long_word = false;
    for (auto word = std::ranges::find_if(text, is_in_word); word != text.end();) {
        auto const end = std::find_if_not(word, text.end(), is_in_word);
        if (end - word >= long_word && !is_upper_case(*word))
            return false;
        has_long_word = has_long_word || end - word >= long_word;
        word = std::find_if(end, text.end(), is_in_word);
    }
    return has_long_word;
}

// What follows the number is short, or written like a title: else it is a sentence that happens to begin with "Part two".
bool may_be_a_title(std::u32string_view text)
{
    constexpr std::size_t short_title = 50, longest_title = 120;
    if (text.size() <= short_title || text.size() > longest_title)
        return text.size() <= short_title;
    return (std::ranges::any_of(text, is_letter) && std::ranges::none_of(text, is_lower_case)) || every_long_word_has_a_capital(text);
}

// A sentence may begin like a chapter: "Part I understood." It has words in lower case, and no mark before them.
bool may_be_a_title(title_number::TitleNumber const& number)
{
    auto const words = characters_of(number.title);
    auto const is_sentence = !number.is_parted || number.title.ends_with('.');
    return words.empty() || (may_be_a_title(words) && (!is_sentence || every_long_word_has_a_capital(words)));
}

using title_number::Counts;
using ChapterKey = std::pair<Counts, std::uint32_t>;

std::optional<ChapterKey> read_chapter_line(std::string_view text)
{
    constexpr std::size_t most_bytes = 400; // of 120 characters and the number before them
    auto const number = text.size() <= most_bytes ? title_number::read(text) : std::nullopt;
    if (!number || number->counts == Counts::Unsaid || !may_be_a_title(*number))
        return std::nullopt;
    return ChapterKey { number->counts, number->number };
}

using ChapterCandidates = std::vector<Candidate<ChapterKey>>;

// The last line of a contents list is followed by something too. It gives itself away by coming again, with few words between.
std::vector<std::size_t> keep_chapter_candidates(ChapterCandidates const& candidates, ir::Blocks const& blocks)
{
    constexpr std::size_t words_of_a_chapter = 200;
    std::map<ChapterKey, std::size_t> last_with_key;
    for (std::size_t i = 0; i < candidates.size(); ++i)
        last_with_key[candidates[i].number] = i;

    std::vector<std::size_t> positions;
    for (std::size_t i = 0; i < candidates.size(); ++i) {
        auto const& [position, key, is_followed] = candidates[i];
        auto const comes_again = last_with_key[key] > i;
        std::size_t words = 0;
        for (auto behind = position + 1; comes_again && behind < candidates[i + 1].position; ++behind)
            words += sections::paragraph_words(blocks[behind]).value_or(0);
        if (!comes_again || words >= words_of_a_chapter)
            positions.push_back(position);
    }
    return positions;
}

std::vector<std::size_t> chapter_number_paragraphs(ir::Blocks const& blocks)
{
    auto const all = find_candidates<ChapterKey>(
        blocks, [](std::string_view text) { return text; }, read_chapter_line);
    ChapterCandidates surviving;
    for (std::size_t i = 0; i < all.size(); ++i) {
        auto const is_alone_at_the_end = i + 1 == all.size() && (i == 0 || all[i - 1].is_followed);
        auto const opens_the_next = i + 1 < all.size() && all[i].number.first != Counts::Chapters && all[i + 1].number.first == Counts::Chapters;
        if (all[i].is_followed || is_alone_at_the_end || opens_the_next)
            surviving.push_back(all[i]);
    }
    return keep_chapter_candidates(surviving, blocks);
}

}

std::vector<std::string> guess_chapter_numbers(Draft& draft)
{
    auto& blocks = draft.blocks;
    std::vector<std::string> lines;
    for (auto const position : chapter_number_paragraphs(blocks)) {
        lines.push_back(*paragraph_text(blocks[position]));
        make_heading(blocks[position], ir::slugify(lines.back(), "section"));
    }
    return lines;
}

std::vector<std::string> guess_numbers_alone(Draft& draft)
{
    auto& blocks = draft.blocks;
    auto candidates = find_candidates<NumberAlone>(blocks, without_number_ending, read_number_alone);
    std::erase_if(candidates, [](auto const& candidate) { return !candidate.is_followed; });
    if (candidates.size() < 3)
        return {};
    for (std::size_t i = 0; i < candidates.size(); ++i)
        if (candidates[i].number != NumberAlone { i + 1, candidates.front().number.kind })
            return {};

    std::vector<std::string> lines;
    for (auto const& candidate : candidates) {
        auto& block = blocks[candidate.position];
        lines.emplace_back(without_number_ending(*paragraph_text(block)));
        make_heading(block, ir::slugify(lines.back(), "chapter"));
    }
    return lines;
}

}
