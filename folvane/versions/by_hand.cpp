#include "folvane/versions/by_hand.hpp"

#include "base/text.hpp"
#include "folvane/render/markdown.hpp"

#include <algorithm>
#include <map>

namespace folvane::by_hand {

namespace {

using written_book::WrittenBook;

std::string written(ir::Block const& block) { return std::string(trim(render::markdown::blocks_to_markdown({ block }))); }

struct Place {
    std::size_t chapter; // that went out
    std::string text;
    std::size_t kind; // of its block
    std::string running_words; // of a paragraph whose changes stand in the margin
};
using Counts = std::map<std::string, std::size_t>;

// In the order of the book, without as many as the other side has of each. The chapters are told by those that went out.
std::vector<Place> places_of(WrittenBook const& book, WrittenBook const& sent, std::vector<std::optional<std::size_t>> const& chapters, Counts others)
{
    std::vector<Place> places;
    for (std::size_t number = 0; number < book.chapters.size(); ++number) {
        if (!chapters[number])
            continue;
        auto const& chapter = book.chapters[number];
        auto const& blocks = book.file_of(number).blocks;
        for (auto at = chapter.first; at < chapter.end; ++at) {
            auto text = written(blocks[at]);
            if (auto const other = others.find(text); other != others.end() && other->second > 0) {
                --other->second;
                continue;
            }
            auto const is_in_word = !sent.file_of(*chapters[number]).text;
            auto const* para = at < chapter.body || is_in_word ? nullptr : std::get_if<ir::Para>(&blocks[at].kind);
            places.push_back({ *chapters[number], std::move(text), blocks[at].kind.index(), para ? collapse_whitespace(ir::plain_text(para->c)) : "" });
        }
    }
    return places;
}

Counts counts_of(WrittenBook const& book)
{
    Counts counts;
    for (auto const& file : book.files) {
        for (auto const& block : file.blocks)
            ++counts[written(block)];
    }
    return counts;
}

}

std::vector<Correction> corrections(WrittenBook const& sent, WrittenBook const& copy, WrittenBook const& mine)
{
    // Whole chapters that come or leave are settled when the pass lands. The title that splits one stands in the margin.
    auto const paths = written_book::trace_chapters(sent, copy);
    std::vector<std::optional<std::size_t>> own(sent.chapters.size());
    for (auto const& [before, after] : paths.pairs)
        own[before] = before;
    auto known = counts_of(sent);
    for (std::size_t number = 0; number < copy.chapters.size(); ++number)
        if (auto const& chapter = copy.chapters[number]; paths.came_from[number] && !paths.is_paired_after(number) && chapter.first < chapter.end)
            ++known[written(copy.file_of(number).blocks[chapter.first])];
    auto const was = places_of(sent, sent, own, counts_of(copy));
    auto now = places_of(copy, sent, paths.came_from, known);
    auto const in_mine = counts_of(mine);

    std::vector<Correction> corrections;
    auto const add = [&](std::size_t chapter, std::string const& before, std::string const& after) {
        if (after.empty() ? in_mine.contains(before) : !in_mine.contains(after))
            corrections.push_back({ sent.name_of(chapter), before, after });
    };
    for (auto const& place : was) {
        // Of running text that reads the same, notes or italics were changed. What reads otherwise is in the margin.
        auto const is_it = [&](Place const& other) {
            return other.chapter == place.chapter && other.kind == place.kind && other.running_words == place.running_words;
        };
        auto const found = std::ranges::find_if(now, is_it);
        if (found != now.end())
            add(place.chapter, place.text, found->text);
        else if (place.running_words.empty())
            add(place.chapter, place.text, "");
        if (found != now.end())
            now.erase(found);
    }
    for (auto const& place : now) {
        if (place.running_words.empty())
            add(place.chapter, "", place.text);
    }
    return corrections;
}

}
