#include "folvane/import/docx/guesses.hpp"

#include "base/unicode.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

namespace folvane::import::docx {

namespace {

// The size that most characters have; of two, the larger.
std::uint32_t body_size(Draft const& draft)
{
    std::map<std::uint32_t, std::size_t, std::greater<>> characters;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i)
        if (auto const text = draft.standings[i].size > 0 ? paragraph_text(draft.blocks[i]) : std::nullopt)
            characters[draft.standings[i].size] += character_count(*text);
    auto const most = std::ranges::max_element(characters, {}, [](auto const& entry) { return entry.second; });
    return most == characters.end() ? 0 : most->first;
}

struct Candidates {
    std::vector<std::size_t> larger, all; // positions; all are larger or bold
};

Candidates find_candidates(Draft const& draft)
{
    constexpr std::size_t most_words = 12, most_characters = 80;
    auto const usual_size = std::uint64_t { body_size(draft) };
    Candidates found;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto const& standing = draft.standings[i];
        auto const is_larger = usual_size > 0 && std::uint64_t { standing.size } * 100 >= usual_size * 115;
        auto const text = is_larger || standing.is_bold ? paragraph_text(draft.blocks[i]) : std::nullopt;
        if (!text || !has_at_most_words(*text, most_words) || character_count(*text) > most_characters || ends_with_any(*text, is_larger ? U",:;" : U",:;.!?"))
            continue;
        found.all.push_back(i);
        if (is_larger)
            found.larger.push_back(i);
    }
    return found;
}

auto look_of(Standing const& standing) { return std::tuple(standing.size, standing.is_bold, standing.is_centred); }

// Where some lines open a page, they and those that look like them are the titles; the others may be headings within a chapter.
std::vector<std::size_t> alike_those_that_open_pages(Draft const& draft, std::vector<std::size_t> const& lines)
{
    std::set<std::tuple<std::uint32_t, bool, bool>> looks;
    for (auto const line : lines)
        if (draft.standings[line].opens_page)
            looks.insert(look_of(draft.standings[line]));
    auto alike = lines;
    std::erase_if(alike, [&](std::size_t line) { return !looks.contains(look_of(draft.standings[line])); });
    return alike;
}

bool are_all_parts(Draft const& draft, std::vector<std::size_t> const& lines)
{
    return std::ranges::all_of(lines, [&](std::size_t line) {
        auto const number = title_number::read(*paragraph_text(draft.blocks[line]));
        return number && (number->counts == title_number::Counts::Parts || number->counts == title_number::Counts::Books);
    });
}

}

bool has_prominent_lines(Draft const& draft) { return !find_candidates(draft).all.empty(); }

std::uint64_t guess_prominent_titles(Draft& draft, MayBegin may_begin)
{
    auto const candidates = find_candidates(draft);
    std::vector<std::vector<std::size_t>> const choices = {
        alike_those_that_open_pages(draft, candidates.larger),
        candidates.larger,
        alike_those_that_open_pages(draft, candidates.all),
    };
    auto const chosen = std::ranges::find_if(choices, [&](auto const& lines) { return !are_all_parts(draft, lines) && part_the_text(draft, lines); });
    auto titles = chosen == choices.end() ? candidates.all : *chosen;
    if (may_begin == MayBegin::OnNewPages)
        std::erase_if(titles, [&](std::size_t line) { return !draft.standings[line].opens_page; });
    for (auto const line : titles)
        make_heading(draft.blocks[line], ir::slugify(*paragraph_text(draft.blocks[line]), "section"));
    return titles.size();
}

}
