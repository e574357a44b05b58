#include "folvane/import/docx/short_lines.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>
#include <map>

namespace folvane::import::docx {

namespace {

using title_number::Counts;

template <typename Value, typename Count> Value most_common(std::map<Value, Count> const& counts)
{
    auto const most = std::ranges::max_element(counts, {}, [](auto const& entry) { return entry.second; });
    return most == counts.end() ? Value {} : most->first;
}

constexpr std::u32string_view dashes = U"-–—−", quotation_marks = U"“”„\"«»‘’'";
constexpr std::u32string_view decoration = U"-–—=*~#_+[]<>•· \t"; // "- 12 -", "~ The Storm ~"

std::string_view without(std::u32string_view around, std::string_view text)
{
    std::size_t first = 0, end = text.size();
    for (auto at = first; at < text.size() && around.contains(next_character(text, at));)
        first = at;
    for (auto at = end; at > first && around.contains(previous_character(text, at));)
        end = at;
    return text.substr(first, end - first);
}

std::optional<ShortLine::Number> read_number(std::string_view text)
{
    constexpr std::uint32_t most_chapters = 200; // a greater number is a year
    auto const words = without(decoration, text);
    auto const number = title_number::read(words);
    if (!number)
        return std::nullopt;
    auto const has_title = !number->title.empty(), begins_with_digit = words.front() >= '0' && words.front() <= '9';
    auto const is_name = number->counts == Counts::Unsaid && has_title && !(number->is_parted && begins_with_digit); // "One Fine Day"
    auto const is_year = number->counts == Counts::Unsaid && !has_title && number->number >= most_chapters;
    auto const is_text = has_title && !number->is_parted && is_lower_case(characters_of(number->title).front()); // "Part two of it was lost"
    if (is_name || is_year || is_text || is_date(*number))
        return std::nullopt;
    return ShortLine::Number { number->counts, number->number, has_title };
}

// "Chapter 4: In Which the Lodger Paints the Fence …" may be longer than other titles.
bool is_long_title(std::string_view text)
{
    constexpr std::size_t most_words = 40;
    auto const number = has_at_most_words(text, most_words) ? title_number::read(text) : std::nullopt;
    return number && number->counts == Counts::Chapters && number->is_parted;
}

// Of "1.1 Tools" the first one.
std::optional<std::uint64_t> chapter_of_section(std::string_view text)
{
    auto const digits = [](std::string_view words) { return words.substr(0, std::min(words.find_first_not_of("0123456789"), words.size())); };
    auto const chapter = digits(text);
    auto const behind = text.substr(chapter.size());
    return behind.starts_with('.') && !digits(behind.substr(1)).empty() ? read_unsigned(chapter) : std::nullopt;
}

}

ShortLines::ShortLines(Draft const& draft)
{
    constexpr std::size_t most_words = 16, most_words_of_stanza = 120;
    measure_text(draft);
    bool is_below_text = false;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto const& block = draft.blocks[i];
        has_pages_ = has_pages_ || std::holds_alternative<ir::PageBreak>(block.kind) || (i > 0 && draft.standings[i].opens_page);
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        auto const known = lines_.size();
        if (heading)
            add(draft, i, std::string(trim(ir::plain_text(heading->c))), heading->level);
        else if (auto const text = paragraph_text(block); text && (has_at_most_words(*text, most_words) || is_long_title(*text)))
            add(draft, i, *text, 0);
        else if (auto const* item = i + 1 < draft.blocks.size() && paragraph_text(draft.blocks[i + 1]) ? lone_item(block) : nullptr; item && paragraph_text(*item))
            add(draft, i, std::to_string(std::get<ir::List>(block.kind).start) + ". " + *paragraph_text(*item), 0);
        auto const* line = lines_.size() > known ? &lines_.back() : nullptr;
        auto const may_be_title = heading || (line && line->reads_like_title() && !line->asks), is_marked = heading || (line && (line->stands_out() || line->is_set_off() || line->number));
        auto const words = ir::count_words(block);
        if (words > 0) {
            auto const is_text = !heading && (!line || !line->reads_like_title());
            scenes_behind_gaps_ += is_text && is_below_text && follows_gap(draft, i);
            is_below_text = is_text;
        }
        std::uint64_t breaks = 0;
        if (words < most_words_of_stanza)
            ir::visit_inlines({ block }, [&](ir::Inline const& run) { breaks += std::holds_alternative<ir::Break>(run.kind); });
        auto const& [all, text, sentences, pictures, lines] = before_.back();
        before_.push_back({ all + words, text + (may_be_title && is_marked ? 0 : words), sentences + (may_be_title ? 0 : words), pictures + std::holds_alternative<ir::Image>(block.kind), lines + (words > 0) + breaks });
    }
}

std::uint64_t ShortLines::words_below(std::size_t line) const
{
    auto const is_numbered_title = [](ShortLine const& other) { return other.number && other.reads_like_title(); };
    auto const next = std::find_if(lines_.begin() + static_cast<std::ptrdiff_t>(line) + 1, lines_.end(), is_numbered_title);
    return words_between(lines_[line].position + 1, next == lines_.end() ? blocks() : next->position);
}

void ShortLines::measure_text(Draft const& draft)
{
    std::map<std::uint32_t, std::uint64_t> sizes, gaps;
    std::uint64_t all = 0, centred = 0, bold = 0;
    constexpr std::uint64_t running_text = 15;
    auto const is_paragraph = [](ir::Block const& block) { return std::holds_alternative<ir::Para>(block.kind); };
    auto const is_all_in_lists = std::ranges::none_of(draft.blocks, [&](ir::Block const& block) { return is_paragraph(block) && ir::count_words(block) >= running_text; }); // but for the titles of recipes
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        if (!is_paragraph(draft.blocks[i]) && !(is_all_in_lists && std::holds_alternative<ir::List>(draft.blocks[i].kind)))
            continue;
        auto const& standing = draft.standings[i];
        auto const words = ir::count_words(draft.blocks[i]);
        sizes[standing.size] += words;
        ++gaps[standing.blank_lines];
        all += words;
        centred += standing.is_centred ? words : 0;
        bold += standing.is_bold ? words : 0;
    }
    text_size_ = most_common(sizes);
    usual_gap_ = most_common(gaps);
    text_is_centred_ = 2 * centred > all;
    text_is_bold_ = 2 * bold > all;
}

bool ShortLines::follows_gap(Draft const& draft, std::size_t position) const
{
    auto const* gap = position > 0 ? std::get_if<ir::SceneBreak>(&draft.blocks[position - 1].kind) : nullptr;
    return draft.standings[position].blank_lines > usual_gap_ || (gap && gap->style == "blank");
}

void ShortLines::add(Draft const& draft, std::size_t position, std::string text, std::uint8_t level)
{
    constexpr std::size_t most_characters = 110;
    auto const has_words = std::ranges::any_of(characters_of(text), is_letter_or_digit); // ">>" parts scenes
    auto const is_no_title = (!has_words && level == 0) || draft.standings[position].is_code || draft.standings[position].is_item || names_author(position, words(), text);
    if (is_no_title || (level == 0 && character_count(text) > most_characters && !is_long_title(text)))
        return;
    ShortLine line { .position = position, .text = std::move(text), .level = level, .standing = draft.standings[position] };
    auto& standing = line.standing;
    auto const* above = position > 0 ? &draft.blocks[position - 1] : nullptr;
    standing.opens_page = !above || standing.opens_page || std::holds_alternative<ir::PageBreak>(above->kind);
    standing.is_bold = standing.is_bold && !text_is_bold_;
    standing.is_centred = standing.is_centred && !text_is_centred_;
    line.follows_gap = follows_gap(draft, position);
    line.is_larger = text_size_ > 0 && std::uint64_t { standing.size } * 100 >= std::uint64_t { text_size_ } * 115;

    auto const first = characters_of(line.text).front();
    auto const words = without(quotation_marks, line.text);
    line.number = read_number(line.text);
    auto const is_number = line.number && !line.number->has_title; // "1."
    // What is set as titles are may stand in quotation marks, trail off, or be in lower case. What is so in two ways may end as it likes.
    auto const marks = line.is_prominent() + line.is_larger + standing.is_centred + standing.opens_page;
    auto const is_plain = level == 0 && !line.stands_out(), trails_off = words.ends_with("..") || words.ends_with("…");
    line.is_speech = !is_number && is_plain && ((quotation_marks.contains(first) && first != U'’') || dashes.contains(first)) && !ends_with_any(line.text, dashes);
    auto const asks_aloud = ends_with_any(words, U"?!") && words.size() < line.text.size(); // “Who is there?”
    line.is_sentence = !is_number && ((marks < 2 && ((ends_with_any(words, U".,;:") && !trails_off) || asks_aloud)) || (is_plain && (trails_off || ends_with_any(line.text, quotation_marks) || is_lower_case(first))));
    line.asks = ends_with_any(words, U"?!");
    auto const kind = sections::canonical_kind(line.text);
    auto const chapter_above = std::ranges::find_if(lines_.rbegin(), lines_.rend(), [](ShortLine const& other) { return other.number && !other.names_part(); });
    line.is_within_chapter = chapter_above != lines_.rend() && chapter_of_section(line.text) == chapter_above->number->value;
    line.names_page = kind != ir::SectionKind::Chapter && kind != ir::SectionKind::Part && !ends_with_any(line.text, U".,;:…");
    lines_.push_back(std::move(line));
}

}
