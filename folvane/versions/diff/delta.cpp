/*
 * Compares two books and lists what changed in their metadata and sections. It first builds one
 * list of pairs that ties earlier sections to later ones, by id and then by shared paragraphs. The
 * rest is read off that list: sections in no pair were removed or added, paired ones are checked
 * for a new title or new words, and the order of the pairs shows what moved. A pair holds places
 * in the two lists, so neither list may change while pairs are in use.
 */
#include "folvane/versions/diff.hpp"

#include <algorithm>
#include <map>
#include <unordered_set>

namespace folvane::diff {

namespace {

using Sections = std::span<ir::Section const>;
using Pairs = std::vector<SectionPair>;
using Texts = std::vector<std::string>;

// With no title the id stands in, so two untitled sections that were paired by content but have
// different ids are reported as retitled.
std::string label(ir::Section const& section) { return section.title.value_or(section.id); }

std::uint64_t words_in(Sections sections)
{
    std::uint64_t words = 0;
    for (auto const& section : sections)
        words += ir::count_words(section.blocks);
    return words;
}

std::vector<FieldChange> field_changes(ir::Metadata const& before, ir::Metadata const& after)
{
    std::vector<FieldChange> changes;
    // A missing value and an empty one give the same text, so going from one to the other is no
    // change.
    auto const note = [&](std::string_view field, auto member) {
        auto const text = [](std::optional<std::string> const& value) { return value.value_or(""); };
        note_field_change(changes, field, text(before.*member), text(after.*member));
    };
    note("title", &ir::Metadata::title);
    note("author", &ir::Metadata::author);
    note("subtitle", &ir::Metadata::subtitle);
    note("series", &ir::Metadata::series);
    note("publisher", &ir::Metadata::publisher);
    note("isbn", &ir::Metadata::isbn);
    note("language", &ir::Metadata::language);
    note("cover", &ir::Metadata::cover);
    return changes;
}

// The places of one side that no pair has.
std::vector<std::size_t> unpaired(Sections sections, Pairs const& pairs, std::size_t SectionPair::*side)
{
    std::vector<bool> paired(sections.size());
    for (auto const& pair : pairs)
        paired[pair.*side] = true;
    std::vector<std::size_t> places;
    for (std::size_t i = 0; i < sections.size(); ++i)
        if (!paired[i])
            places.push_back(i);
    return places;
}

// Each id can be used once, because extract takes it out of the map. If later sections repeat an
// id, the last of them holds it; the others, and earlier sections that find their id gone, are
// left to the pairing by content.
Pairs pair_by_id(Sections before, Sections after)
{
    std::map<std::string_view, std::size_t> places;
    for (std::size_t i = 0; i < after.size(); ++i)
        places[after[i].id] = i;
    Pairs pairs;
    for (std::size_t i = 0; i < before.size(); ++i)
        if (auto const found = places.extract(before[i].id))
            pairs.push_back({ i, found.mapped() });
    return pairs;
}

Texts texts_of(ir::Section const& section)
{
    Texts texts;
    paragraph_texts(section.blocks, texts);
    return texts;
}

// The number of paragraphs is kept beside the set because the set drops repeated texts.
struct Candidate {
    std::size_t place, paragraphs;
    std::unordered_set<std::string> texts;

    double share_of(Texts const& earlier) const
    {
        // Dividing by the longer side keeps a short section from matching a long one that merely
        // contains it: 3 shared paragraphs of 4 earlier and 10 later ones give 0.3, not 0.75.
        auto const longer = std::max(earlier.size(), paragraphs);
        auto const shared = std::ranges::count_if(earlier, [&](std::string const& text) { return texts.contains(text); });
        // Two sections without any texts count as equal, which also avoids dividing zero by zero.
        return longer == 0 ? 1 : static_cast<double>(shared) / static_cast<double>(longer);
    }
};

void note_edits(ir::Section const& before, ir::Section const& after, std::vector<SectionChange>& changes)
{
    if (label(before) != label(after))
        changes.push_back({ Retitled { label(before), label(after) } });
    if (before.blocks == after.blocks)
        return;
    // Blocks can differ while their texts agree, and then there are no passages and no edit to
    // report.
    if (auto edit = section_edit(before.blocks, after); !edit.passages.empty())
        changes.push_back({ std::move(edit) });
}

std::vector<SectionChange> section_changes(Sections before, Sections after)
{
    auto pairs = pair_by_id(before, after);
    // Must come second, since it only looks at sections that have no pair yet.
    pair_by_content(before, after, pairs);

    std::vector<SectionChange> changes;
    for (auto const i : unpaired(before, pairs, &SectionPair::before))
        changes.push_back({ Removed { label(before[i]), before[i].kind, ir::count_words(before[i].blocks) } });
    for (auto const i : unpaired(after, pairs, &SectionPair::after))
        changes.push_back({ Added { label(after[i]), after[i].kind, ir::count_words(after[i].blocks) } });
    for (auto const& pair : pairs)
        note_edits(before[pair.before], after[pair.after], changes);
    for (auto const& pair : moved_among(pairs))
        changes.push_back({ Moved { label(after[pair.after]), pair.before, pair.after } });
    return changes;
}

}

// The longest run of sections that kept their order stayed where it was. All others moved.
Pairs moved_among(Pairs pairs)
{
    // Below, max_element needs at least one entry to point at.
    if (pairs.empty())
        return pairs;
    std::ranges::sort(pairs, {}, &SectionPair::before);
    // For each pair, the length of the longest rising run of later places that ends there. Later
    // places 1, 2, 0 give lengths 1, 2, 1: the first two stay and the third has moved. When two
    // sections swap, both lengths are 1 and the first maximum wins, so the second is the one that
    // moved.
    std::vector<std::size_t> length(pairs.size(), 1);
    std::vector<std::optional<std::size_t>> previous(pairs.size());
    for (std::size_t i = 0; i < pairs.size(); ++i)
        for (std::size_t j = 0; j < i; ++j)
            if (pairs[j].after < pairs[i].after && length[j] + 1 > length[i]) {
                length[i] = length[j] + 1;
                previous[i] = j;
            }
    // Backwards, so that the places before it hold.
    for (std::optional<std::size_t> on_run = std::ranges::max_element(length) - length.begin(); on_run; on_run = previous[*on_run])
        pairs.erase(pairs.begin() + static_cast<std::ptrdiff_t>(*on_run));
    return pairs;
}

void pair_by_content(Sections before, Sections after, Pairs& pairs)
{
    constexpr double least_share = 0.5;
    std::vector<Candidate> candidates;
    for (auto const place : unpaired(after, pairs, &SectionPair::after)) {
        auto const texts = texts_of(after[place]);
        candidates.push_back({ place, texts.size(), { texts.begin(), texts.end() } });
    }
    // The list of places is made once, before the loop, so adding to the pairs inside it is
    // harmless.
    for (auto const place : unpaired(before, pairs, &SectionPair::before)) {
        auto const texts = texts_of(before[place]);
        auto const share = [&](Candidate const& candidate) { return candidate.share_of(texts); };
        if (auto const best = std::ranges::max_element(candidates, {}, share); best != candidates.end() && share(*best) >= least_share) {
            pairs.push_back({ place, best->place });
            // A later section can be matched only once.
            candidates.erase(best);
        }
    }
}

void note_field_change(std::vector<FieldChange>& changes, std::string_view field, std::string before, std::string after)
{
    if (before != after)
        changes.push_back({ std::string(field), std::move(before), std::move(after) });
}

Delta delta(ir::Book const& before, ir::Book const& after)
{
    // The word totals are filled in even when nothing changed; Delta::empty() doesn't look at
    // them.
    return {
        .metadata = field_changes(before.meta, after.meta),
        .sections = section_changes(before.sections, after.sections),
        .words_before = words_in(before.sections),
        .words_after = words_in(after.sections),
    };
}

}
