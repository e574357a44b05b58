#include "folvane/import/docx/guesses.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/sections.hpp"

#include <algorithm>

namespace folvane::import::docx {

namespace {

std::string title_key(std::string_view text)
{
    auto const words = collapse_whitespace(text);
    auto const first = words.find_first_not_of(". ");
    return first == words.npos ? "" : lower_case(words.substr(first, words.find_last_not_of(". ") + 1 - first));
}

bool is_contents_heading(ir::Block const& block)
{
    constexpr std::size_t most_words = 3;
    auto const* heading = std::get_if<ir::Heading>(&block.kind);
    auto const text = heading ? ir::plain_text(heading->c) : paragraph_text(block);
    return text && has_at_most_words(*text, most_words) && sections::canonical_kind(*text) == ir::SectionKind::Contents;
}

struct Entry {
    std::size_t position;
    std::string key;
};

std::vector<Entry> contents_entries(ir::Blocks const& blocks, std::size_t first)
{
    constexpr std::size_t most_words = 12;
    std::vector<Entry> entries;
    for (auto position = first; position < blocks.size(); ++position) {
        auto const text = paragraph_text(blocks[position]);
        if (!text || !has_at_most_words(*text, most_words) || ends_with_any(*text, U",:;"))
            break;
        auto const is_page_number = read_number_alone(without_number_ending(*text)).has_value();
        if (!text->empty() && !is_page_number)
            entries.push_back({ position, title_key(*text) });
    }
    return entries;
}

// Each entry is sought behind itself, and behind the title found last.
std::vector<std::size_t> find_titles(ir::Blocks const& blocks, std::vector<Entry> const& entries)
{
    std::map<std::string, std::set<std::size_t>> places;
    for (std::size_t position = 0; position < blocks.size(); ++position)
        if (auto const text = paragraph_text(blocks[position]))
            places[title_key(*text)].insert(position);

    std::vector<std::size_t> titles;
    for (auto const& entry : entries) {
        auto const& same = places[entry.key];
        if (auto const found = same.upper_bound(std::max(entry.position, titles.empty() ? 0 : titles.back())); found != same.end())
            titles.push_back(*found);
    }
    return titles;
}

}

std::vector<std::string> guess_titles_in_contents(ir::Blocks& blocks)
{
    auto const heading = std::ranges::find_if(blocks, is_contents_heading);
    if (heading == blocks.end())
        return {};
    auto const positions = find_titles(blocks, contents_entries(blocks, static_cast<std::size_t>(heading - blocks.begin()) + 1));
    if (positions.size() < 3)
        return {};

    std::vector<std::string> titles;
    for (auto const position : positions) {
        titles.push_back(*paragraph_text(blocks[position]));
        make_heading(blocks[position], ir::slugify(titles.back(), "chapter"));
    }
    return titles;
}

}
