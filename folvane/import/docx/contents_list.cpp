#include "folvane/import/docx/guesses.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <map>
#include <numeric>
#include <ranges>
#include <set>

namespace folvane::import::docx {

namespace {

// "CHAPTER I.", with its title on the next line. "Chapter 5 69" names a page behind the number.
bool is_number_line(std::string_view text)
{
    auto const is_number = [](std::string_view words) {
        auto const number = title_number::read(words);
        return number && number->counts != title_number::Counts::Unsaid && number->title.empty();
    };
    auto const before_digits = text.substr(0, text.find_last_not_of("0123456789") + 1);
    return is_number(text) && (before_digits.size() == text.size() || !is_number(before_digits));
}

// The list may say "I. The Ferry" where the text says "Chapter 1: The Ferry".
std::string title_key(std::string_view text)
{
    auto const number = title_number::read(text);
    auto const has_title = number && !number->title.empty() && !is_date(*number) && (number->is_parted || number->counts != title_number::Counts::Unsaid);
    auto const words = collapse_whitespace(has_title ? number->title : text);
    auto const first = words.find_first_not_of(". ");
    return first == words.npos ? "" : lower_case(words.substr(first, words.find_last_not_of(". ") + 1 - first));
}

std::optional<std::string> text_of_line(ir::Block const& block)
{
    auto const* heading = std::get_if<ir::Heading>(&block.kind);
    return heading ? std::optional(std::string(trim(ir::plain_text(heading->c)))) : paragraph_text(block);
}

bool is_contents_heading(ir::Block const& block)
{
    constexpr std::size_t most_words = 3;
    auto const text = text_of_line(block);
    return text && has_at_most_words(*text, most_words) && sections::canonical_kind(title_key(*text)) == ir::SectionKind::Contents;
}

// A list with automatic numbers is one block, and between its items lie line breaks.
std::vector<std::string> lines_in(ir::Block const& block)
{
    std::string text;
    auto const add = [&](ir::Block const& paragraph) {
        ir::visit_inlines({ paragraph }, [&](ir::Inline const& run) {
            auto const* words = std::get_if<ir::Str>(&run.kind);
            text += words ? words->v : std::holds_alternative<ir::Break>(run.kind) ? "\n"
                                                                                   : "";
        });
        text += "\n";
    };
    if (std::holds_alternative<ir::Para>(block.kind))
        add(block);
    else if (auto const* list = std::get_if<ir::List>(&block.kind))
        for (auto const& item : list->items)
            std::ranges::for_each(item, add);
    std::vector<std::string> lines;
    for (auto const line : lines_of(text))
        if (!trim(line).empty())
            lines.emplace_back(trim(line));
    return lines;
}

constexpr std::size_t longest_line = 12, longest_item = 20; // of a list

struct Entry {
    std::string key, key_without_page; // "chapter 3" may be a title, or end with its page
    std::optional<std::uint64_t> page = {};
    bool is_number = false; // "Chapter 3" alone
    std::size_t first = 0, end = 0; // of its lines
};

std::optional<Entry> read_entry(std::string_view text, std::size_t most_words)
{
    if (text.empty() || !has_at_most_words(text, most_words) || ends_with_any(text, U",:;"))
        return std::nullopt;
    auto const digits = text.find_last_not_of("0123456789") + 1;
    auto const page = read_unsigned(text.substr(digits));
    return Entry { .key = title_key(text), .key_without_page = title_key(text.substr(0, page ? digits : text.size())), .page = page, .is_number = is_number_line(text) };
}

// In empty lines. In a text file none may part the lines of a list.
std::uint32_t gap_above(Draft const& draft, std::size_t position, std::size_t line_of_list)
{
    auto const& standing = draft.standings[position];
    return standing.blank_lines + (draft.standings[line_of_list].is_in_group && !standing.is_in_group);
}

// "Anna" and "Ben" may tell a novel by turns, and so the list has them. Then only a gap or a new page ends it. Gives that place, or the
// first one where the text hasn't got those names again.
std::size_t end_of_names_by_turns(Draft const& draft, std::size_t first)
{
    auto const& [blocks, standings] = draft;
    std::map<std::string, std::size_t> names;
    auto end = first;
    for (; end < blocks.size(); ++end) {
        auto const text = paragraph_text(blocks[end]);
        auto const is_behind_gap = end > first + 1 && gap_above(draft, end, first + 1) > standings[first + 1].blank_lines;
        if (!text || is_behind_gap || (end > first && standings[end].opens_page))
            break;
        auto const entry = read_entry(*text, longest_line);
        if (!entry || entry->page || text->ends_with('.'))
            return first;
        ++names[entry->key];
    }
    std::erase_if(names, [](auto const& name) { return name.second < 2; });
    if (names.empty())
        return first;
    for (auto const& block : std::span(blocks).subspan(end))
        if (auto const text = text_of_line(block); text && has_at_most_words(*text, longest_line))
            names.erase(title_key(*text));
    return names.empty() ? end : first;
}

// The lines behind the heading, up to the title of the first chapter: that is in the list too, or is followed by text.
std::vector<Entry> read_entries(Draft const& draft, std::size_t first)
{
    auto const& blocks = draft.blocks;
    auto const end_of_names = end_of_names_by_turns(draft, first);
    std::vector<Entry> entries;
    std::set<std::string> seen;
    auto position = first;
    for (; position < blocks.size(); ++position) {
        auto const lines = lines_in(blocks[position]);
        auto const most_words = std::holds_alternative<ir::List>(blocks[position].kind) ? longest_item : longest_line;
        auto const is_entry = [&](std::string const& line) {
            auto const entry = read_entry(line, most_words);
            return entry && (position < end_of_names || !seen.contains(entry->key));
        };
        if (lines.empty() || !std::ranges::all_of(lines, is_entry))
            break;
        for (auto const& line : lines) {
            auto entry = *read_entry(line, most_words);
            auto const is_page_number = read_number_alone(without_number_ending(line)) && title_number::read(line); // "Midi" has Roman letters, too
            if (is_page_number && !entries.empty() && !entries.back().page)
                entries.back().page = entry.page.value_or(0);
            else {
                entry.first = position;
                entries.push_back(std::move(entry));
            }
            entries.back().end = position + 1;
            seen.insert({ entries.back().key, entries.back().key_without_page });
        }
    }
    auto const stopped_at = position < blocks.size() ? paragraph_text(blocks[position]) : std::nullopt;
    if (!stopped_at || entries.size() < 2 || (entries.back().page && !entries.back().is_number))
        return entries;
    auto const is_title = seen.contains(title_key(*stopped_at));
    auto const are_numbers_listed = entries[entries.size() - 2].is_number; // "Chapter 5", "Chapter 6", and then the prologue
    auto const has_number_above = is_title && !are_numbers_listed && !is_number_line(*stopped_at) && is_number_line(paragraph_text(blocks[position - 1]).value_or(""));
    if (!is_title || has_number_above)
        entries.pop_back();
    return entries;
}

// "The Blue Door", "The blue doors"
bool are_nearly_alike(std::string_view first, std::string_view second)
{
    constexpr std::size_t letters_for_slip = 5, longest = 100;
    auto const shorter = std::min(first.size(), second.size()), longer = std::max(first.size(), second.size());
    auto const most_slips = shorter / letters_for_slip;
    if (longer - shorter > most_slips || longer > longest || most_slips == 0)
        return false;
    std::vector<std::size_t> row(second.size() + 1);
    std::iota(row.begin(), row.end(), 0);
    for (std::size_t i = 0; i < first.size(); ++i) {
        auto diagonal = std::exchange(row[0], i + 1);
        for (std::size_t j = 0; j < second.size(); ++j) {
            auto const changed = diagonal + (first[i] != second[j]);
            diagonal = row[j + 1];
            row[j + 1] = std::min({ changed, row[j] + 1, diagonal + 1 });
        }
    }
    return row.back() <= most_slips;
}

// One place for each entry, in order, and as many as can be.
std::vector<std::size_t> longest_row(std::vector<std::set<std::size_t>> const& places)
{
    struct Step {
        std::size_t position, length = 1;
        std::optional<std::size_t> before = {};
    };
    std::vector<Step> steps;
    for (auto const& same : places) {
        auto const known = steps.size();
        for (auto const position : same) {
            Step step { position };
            for (std::size_t i = 0; i < known; ++i)
                if (steps[i].position < position && steps[i].length >= step.length) {
                    step.length = steps[i].length + 1;
                    step.before = i;
                }
            steps.push_back(step);
        }
    }
    std::vector<std::size_t> row;
    auto const last = std::ranges::max_element(steps, {}, &Step::length);
    for (auto at = last == steps.end() ? std::nullopt : std::optional(static_cast<std::size_t>(last - steps.begin())); at; at = steps[*at].before)
        row.push_back(steps[*at].position);
    std::ranges::reverse(row);
    return row;
}

using Places = std::map<std::string, std::set<std::size_t>>; // of short lines, by what they say

// "Anna" may be a chapter, and also sign a letter.
void keep_those_set_as_titles(Draft const& draft, std::uint32_t text_size, std::set<std::size_t>& same)
{
    auto const is_plain = [&](std::size_t position) {
        auto const& standing = draft.standings[position];
        return !std::holds_alternative<ir::Heading>(draft.blocks[position].kind) && standing.size <= text_size && !standing.is_bold && !standing.is_centred && !standing.opens_page && standing.blank_lines == 0;
    };
    if (!std::ranges::all_of(same, is_plain))
        std::erase_if(same, is_plain);
}

Places places_behind(Draft const& draft, std::vector<Entry> const& entries)
{
    auto const& blocks = draft.blocks;
    constexpr std::size_t most_words = 16;
    Places places;
    for (auto position = entries.empty() ? blocks.size() : entries.back().end; position < blocks.size(); ++position) {
        auto const text = text_of_line(blocks[position]);
        if (!text || !has_at_most_words(*text, most_words))
            continue;
        auto const above = position > 0 ? text_of_line(blocks[position - 1]) : std::nullopt;
        places[title_key(*text)].insert(position - (above && is_number_line(*above) && !is_number_line(*text)));
    }
    auto const text_size = draft.size_of_text();
    for (auto& same : places | std::views::values)
        keep_those_set_as_titles(draft, text_size, same);
    return places;
}

Places::const_iterator find_title(Places const& places, Entry const& entry)
{
    auto same = places.find(entry.key);
    if (same == places.end())
        same = places.find(entry.key_without_page);
    if (same == places.end())
        same = std::ranges::find_if(places, [&](auto const& place) { return are_nearly_alike(place.first, entry.key_without_page); });
    return same;
}

// Each entry is sought behind the list.
std::vector<std::size_t> find_titles(Draft const& draft, std::vector<Entry> const& entries)
{
    auto const places = places_behind(draft, entries);
    std::vector<std::set<std::size_t>> found;
    for (auto const& entry : entries)
        if (auto const same = find_title(places, entry); same != places.end())
            found.push_back(same->second);
    return longest_row(found);
}

// Behind empty lines may stand a dedication, a motto, or the first chapter. Only what the text has again, or a page number, is an entry there.
void drop_what_follows(Draft const& draft, std::vector<Entry>& entries)
{
    auto const places = places_behind(draft, entries);
    auto const is_in_list = [&](Entry const& entry) { return (entry.page && !entry.is_number) || find_title(places, entry) != places.end(); };
    auto const last = std::ranges::find_if(entries.rbegin(), entries.rend(), is_in_list);
    auto end = static_cast<std::size_t>(entries.rend() - last);
    std::uint32_t widest = 0;
    for (std::size_t i = 1; i < entries.size(); ++i) {
        auto const gap = entries[i].first == entries[i - 1].first ? 0 : gap_above(draft, entries[i].first, entries[1].first);
        if (i >= std::max<std::size_t>(end, 2) && gap > widest)
            return entries.resize(i);
        widest = std::max(widest, gap);
    }
}

std::size_t count_pages(std::vector<Entry> const& entries)
{
    return static_cast<std::size_t>(std::ranges::count_if(entries, [](Entry const& entry) { return entry.page.has_value(); }));
}

// Of a list that Word made, only the heading has come.
bool is_bare_heading(ir::Blocks const& blocks, std::size_t heading)
{
    constexpr std::size_t most_words = 12, running_text = 25;
    auto const behind = std::find_if_not(blocks.begin() + static_cast<std::ptrdiff_t>(heading) + 1, blocks.end(), [](ir::Block const& block) { return std::holds_alternative<ir::PageBreak>(block.kind); });
    if (behind != blocks.end() && std::holds_alternative<ir::Heading>(behind->kind))
        return true;
    auto const is_text = [](ir::Block const& block) { return ir::count_words(block) >= running_text; };
    if (std::ranges::any_of(std::span(blocks).first(heading), is_text))
        return false;
    auto const next = heading + 1 < blocks.size() ? paragraph_text(blocks[heading + 1]) : std::nullopt;
    return !next || (std::holds_alternative<ir::Para>(blocks[heading].kind) && has_at_most_words(*next, most_words));
}

struct Found {
    std::size_t first, end;
    std::vector<std::size_t> titles; // the places of its entries in the text
};

std::optional<Found> find_under_heading(Draft const& draft, std::size_t heading)
{
    auto const& blocks = draft.blocks;
    auto entries = read_entries(draft, heading + 1);
    drop_what_follows(draft, entries);
    auto titles = find_titles(draft, entries);
    if (!entries.empty() && (2 * titles.size() >= entries.size() || (entries.size() > 1 && 2 * count_pages(entries) >= entries.size())))
        return Found { heading, entries.back().end, std::move(titles) };
    return is_bare_heading(blocks, heading) ? std::optional(Found { heading, heading + 1, {} }) : std::nullopt;
}

// Below its picture, or above its table. The book makes no list of these.
bool is_caption(Draft const& draft, std::size_t position)
{
    auto const is_below_picture = std::holds_alternative<ir::Image>(draft.blocks[position - 1].kind) && !draft.standings[position].opens_page;
    return is_below_picture || (position + 1 < draft.blocks.size() && std::holds_alternative<ir::Table>(draft.blocks[position + 1].kind));
}

std::optional<Found> find_without_heading(Draft const& draft, std::size_t first)
{
    constexpr std::size_t fewest = 3;
    auto const entries = read_entries(draft, first);
    auto titles = entries.size() >= fewest && count_pages(entries) == entries.size() ? find_titles(draft, entries) : std::vector<std::size_t> {};
    auto const captions = std::ranges::count_if(titles, [&](std::size_t title) { return is_caption(draft, title); });
    if (titles.size() < fewest || 2 * titles.size() < entries.size() || 2 * captions > std::ssize(titles))
        return std::nullopt;
    return Found { first, entries.back().end, std::move(titles) };
}

std::optional<Found> find_contents_list(Draft const& draft)
{
    auto const& blocks = draft.blocks;
    constexpr std::size_t furthest = 100; // the list stands before the text
    auto const front = std::min(blocks.size(), furthest);
    for (std::size_t i = 0; i < front; ++i)
        if (is_contents_heading(blocks[i]))
            return find_under_heading(draft, i);
    for (std::size_t i = 0; i < front; ++i)
        if (auto found = find_without_heading(draft, i))
            return found;
    return std::nullopt;
}

}

std::optional<ContentsList> take_contents_list(Draft& draft)
{
    auto found = find_contents_list(draft);
    if (!found)
        return std::nullopt;
    draft.take_out(found->first, found->end);
    for (auto& title : found->titles)
        title -= found->end - found->first;
    return ContentsList { std::move(found->titles) };
}

}
