// Where a query stands in the document.
#include "folvane/render/docx.hpp"

#include "base/text.hpp"

#include <algorithm>

namespace folvane::render::docx {

namespace {

struct Passage {
    Anchor anchor;
    std::string words;
};

std::vector<Passage> passages_of(std::span<ir::Section const> sections)
{
    std::vector<Passage> passages;
    for (std::size_t section = 0; section < sections.size(); ++section) {
        for (std::size_t block = 0; block < sections[section].blocks.size(); ++block) {
            if (auto const* para = std::get_if<ir::Para>(&sections[section].blocks[block].kind))
                passages.push_back({ { section, block }, collapse_whitespace(ir::plain_text(para->c)) });
        }
    }
    return passages;
}

Anchor anchor_of(DocxQuery const& query, std::span<ir::Section const> sections, std::vector<Passage> const& passages)
{
    auto const is_named = [&](ir::Section const& section) { return (section.title ? *section.title : section.id) == query.chapter; };
    auto const whole = collapse_whitespace(query.passage);
    auto const sought = trim(query.about).empty() ? whole : collapse_whitespace(query.about);

    // A few words stand in many paragraphs. The one that they were marked in goes before the others.
    std::optional<Anchor> first;
    for (auto const& [anchor, words] : passages) {
        if (sought.empty() || !(query.chapter.empty() || is_named(sections[anchor.section])) || !words.contains(sought))
            continue;
        if (words == whole)
            return anchor;
        first = first.value_or(anchor);
    }
    if (first)
        return *first;
    auto const named = std::ranges::find_if(sections, is_named);
    return { named == sections.end() ? 0 : static_cast<std::size_t>(named - sections.begin()) };
}

}

std::vector<Anchor> anchors_of(std::span<ir::Section const> sections, std::span<DocxQuery const> queries)
{
    auto const passages = queries.empty() ? std::vector<Passage> {} : passages_of(sections);
    std::vector<Anchor> anchors;
    for (auto const& query : queries)
        anchors.push_back(anchor_of(query, sections, passages));
    return anchors;
}

}
