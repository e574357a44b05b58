#include "folvane/import/docx/guesses.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>
#include <map>
#include <set>

namespace folvane::import::docx {

namespace {

std::string title_key(std::string_view text)
{
    auto const words = collapse_whitespace(text);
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
    constexpr std::string_view in_other_languages[] = { "inhalt", "inhaltsverzeichnis", "table des matières", "sommaire", "índice", "indice", "inhoud", "inhoudsopgave",
        "innehåll", "indhold", "innhold", "spis treści", "obsah", "содержание", "оглавление" };
    auto const text = text_of_line(block);
    return text && has_at_most_words(*text, most_words)
        && (sections::canonical_kind(*text) == ir::SectionKind::Contents || std::ranges::find(in_other_languages, title_key(*text)) != std::end(in_other_languages));
}

struct Entry {
    std::string key, key_without_page; // "chapter 3" may be a title, or end with its page
    std::optional<std::uint64_t> page = {};
    std::size_t end = 0; // of its lines
};

std::optional<Entry> read_entry(std::string_view text)
{
    constexpr std::size_t most_words = 12;
    if (text.empty() || !has_at_most_words(text, most_words) || ends_with_any(text, U",:;"))
        return std::nullopt;
    auto const digits = text.find_last_not_of("0123456789") + 1;
    auto const page = read_unsigned(text.substr(digits));
    return Entry { .key = title_key(text), .key_without_page = title_key(text.substr(0, page ? digits : text.size())), .page = page };
}

// The lines behind the heading, up to the title of the first chapter: that is in the list too, or is followed by text.
std::vector<Entry> read_entries(ir::Blocks const& blocks, std::size_t first)
{
    std::vector<Entry> entries;
    std::set<std::string> seen;
    auto position = first;
    for (; position < blocks.size(); ++position) {
        auto const text = paragraph_text(blocks[position]);
        auto entry = text ? read_entry(*text) : std::nullopt;
        if (!entry || seen.contains(entry->key))
            break;
        auto const is_page_number = read_number_alone(without_number_ending(*text)).has_value();
        if (is_page_number && !entries.empty() && !entries.back().page)
            entries.back().page = entry->page.value_or(0);
        else
            entries.push_back(*std::move(entry));
        entries.back().end = position + 1;
        seen.insert({ entries.back().key, entries.back().key_without_page });
    }
    auto const stopped_at = position < blocks.size() ? paragraph_text(blocks[position]) : std::nullopt;
    if (stopped_at && !seen.contains(title_key(*stopped_at)) && entries.size() > 1 && !entries.back().page)
        entries.pop_back();
    return entries;
}

// Each entry is sought behind the list, and behind the title found last.
std::vector<std::size_t> find_titles(ir::Blocks const& blocks, std::vector<Entry> const& entries)
{
    std::map<std::string, std::set<std::size_t>> places;
    for (auto position = entries.empty() ? blocks.size() : entries.back().end; position < blocks.size(); ++position)
        if (auto const text = text_of_line(blocks[position]))
            places[title_key(*text)].insert(position);

    std::vector<std::size_t> titles;
    for (auto const& entry : entries) {
        auto const& same = places.contains(entry.key) ? places[entry.key] : places[entry.key_without_page];
        if (auto const found = titles.empty() ? same.begin() : same.upper_bound(titles.back()); found != same.end())
            titles.push_back(*found);
    }
    return titles;
}

std::size_t count_pages(std::vector<Entry> const& entries)
{
    return static_cast<std::size_t>(std::ranges::count_if(entries, [](Entry const& entry) { return entry.page.has_value(); }));
}

// Of a list that Word made, only the heading has come.
bool is_bare_heading(ir::Blocks const& blocks, std::size_t heading)
{
    constexpr std::size_t most_words = 12, running_text = 25;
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

std::optional<Found> find_under_heading(ir::Blocks const& blocks, std::size_t heading)
{
    auto const entries = read_entries(blocks, heading + 1);
    auto titles = find_titles(blocks, entries);
    if (!entries.empty() && (2 * titles.size() >= entries.size() || (entries.size() > 1 && 2 * count_pages(entries) >= entries.size())))
        return Found { heading, entries.back().end, std::move(titles) };
    return is_bare_heading(blocks, heading) ? std::optional(Found { heading, heading + 1, {} }) : std::nullopt;
}

std::optional<Found> find_without_heading(ir::Blocks const& blocks, std::size_t first)
{
    constexpr std::size_t fewest = 3;
    auto const entries = read_entries(blocks, first);
    auto titles = entries.size() >= fewest && count_pages(entries) == entries.size() ? find_titles(blocks, entries) : std::vector<std::size_t> {};
    return titles.size() >= fewest && 2 * titles.size() >= entries.size() ? std::optional(Found { first, entries.back().end, std::move(titles) }) : std::nullopt;
}

std::optional<Found> find_contents_list(ir::Blocks const& blocks)
{
    constexpr std::size_t furthest = 100; // the list stands before the text
    auto const front = std::min(blocks.size(), furthest);
    for (std::size_t i = 0; i < front; ++i)
        if (is_contents_heading(blocks[i]))
            return find_under_heading(blocks, i);
    for (std::size_t i = 0; i < front; ++i)
        if (auto found = find_without_heading(blocks, i))
            return found;
    return std::nullopt;
}

}

std::optional<ContentsList> take_contents_list(Draft& draft)
{
    auto found = find_contents_list(draft.blocks);
    if (!found)
        return std::nullopt;
    draft.take_out(found->first, found->end);
    for (auto& title : found->titles)
        title -= found->end - found->first;
    return ContentsList { std::move(found->titles) };
}

std::vector<std::string> guess_titles_in_contents(Draft& draft, ContentsList const& contents)
{
    constexpr std::size_t fewest = 3;
    std::vector<std::string> titles;
    if (contents.titles.size() < fewest)
        return titles;
    for (auto const position : contents.titles) {
        auto const text = paragraph_text(draft.blocks[position]);
        if (!text)
            continue; // it is a heading already
        titles.push_back(*text);
        make_heading(draft.blocks[position], ir::slugify(titles.back(), "chapter"));
    }
    return titles;
}

}
