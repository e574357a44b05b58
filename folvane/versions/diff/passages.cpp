/*
 * Finds what differs between two runs of blocks, as passages to show and as counts of paragraphs.
 * compare flattens both sides with paragraph_texts, drops the texts that both have, and seeks a
 * partner for each removed text among the added ones by the words they share. Position plays no
 * part, so a paragraph that merely moved is no change.
 */
#include "folvane/versions/diff.hpp"

#include "base/text.hpp"

#include <algorithm>
#include <unordered_map>
#include <unordered_set>

namespace folvane::diff {

namespace {

using Texts = std::vector<std::string>;

// From 0.4 on a pair is shown side by side, but only from 0.5 on is it counted as reworded. A pair
// at 0.45 can make one passage with both sides, yet count as one paragraph removed and one added.
constexpr double overlap_of_passages = 0.4;
constexpr double overlap_of_counts = 0.5;

// Which paragraphs hold a word. With it one paragraph is measured against all others at once.
class WordIndex {
public:
    explicit WordIndex(Texts const& paragraphs)
    {
        for (auto const& paragraph : paragraphs) {
            auto const number = static_cast<std::uint32_t>(lengths_.size());
            auto const words = words_of(paragraph);
            // Paragraphs come in rising number, so a look at the last holder is enough to enter
            // each once per word.
            for (auto const word : words)
                if (auto& holders = holders_[word]; holders.empty() || holders.back() != number)
                    holders.push_back(number);
            lengths_.push_back(words.size());
        }
    }

    // The words of the text that each paragraph has too, as a share of the longer of the two.
    std::vector<double> overlaps_with(std::string_view text) const
    {
        auto const words = words_of(text);
        std::vector<double> overlaps(lengths_.size());
        // A repeated word of the text counts each time: "the cat the dog" against "the dog" gives
        // 3, divided by the longer length 4, so 0.75.
        for (auto const word : words)
            if (auto const found = holders_.find(word); found != holders_.end())
                for (auto const number : found->second)
                    ++overlaps[number];
        for (std::size_t i = 0; i < overlaps.size(); ++i)
            if (overlaps[i] > 0)
                overlaps[i] /= static_cast<double>(std::max(words.size(), lengths_[i]));
        return overlaps;
    }

private:
    // The keys are views into the texts given to the constructor, which have to outlive the index.
    std::unordered_map<std::string_view, std::vector<std::uint32_t>> holders_;
    std::vector<std::size_t> lengths_;
};

// Hands out the added paragraphs, each once.
struct Pairing {
    double least_overlap;
    std::vector<bool> taken;

    // Of equally good ones the later.
    std::optional<std::size_t> take_best(std::vector<double> const& overlaps)
    {
        std::optional<std::size_t> best;
        for (std::size_t i = 0; i < overlaps.size(); ++i)
            if (overlaps[i] >= (best ? overlaps[*best] : least_overlap) && !taken[i])
                best = i;
        if (best)
            taken[*best] = true;
        return best;
    }
};

Texts missing_from(Texts const& others, Texts const& texts)
{
    std::unordered_set<std::string_view> const known(others.begin(), others.end());
    Texts missing;
    std::ranges::copy_if(texts, std::back_inserter(missing), [&](std::string const& text) { return !known.contains(text); });
    return missing;
}

// The passages and the counts of paragraphs.
Edited compare(ir::Blocks const& first, ir::Blocks const& second)
{
    Texts before, after;
    paragraph_texts(first, before);
    paragraph_texts(second, after);
    auto const removed = missing_from(after, before);
    auto const added = missing_from(before, after);

    WordIndex const index(added);
    Pairing shown { overlap_of_passages, std::vector<bool>(added.size()) };
    Pairing counted { overlap_of_counts, std::vector<bool>(added.size()) };
    Edited edit;
    std::vector<Passage> cut;
    // First come, first served: a removed text takes the best partner still free, even if a later
    // one would fit it better.
    for (auto const& text : removed) {
        auto const overlaps = index.overlaps_with(text);
        if (auto const partner = shown.take_best(overlaps))
            edit.passages.push_back({ text, added[*partner] });
        else
            cut.push_back({ .mine = text });
        if (counted.take_best(overlaps))
            ++edit.paragraphs_reworded;
    }
    std::ranges::move(cut, std::back_inserter(edit.passages));
    for (std::size_t i = 0; i < added.size(); ++i)
        if (!shown.taken[i])
            edit.passages.push_back({ .theirs = added[i] });

    // Each reworded paragraph used up one removed and one added text, so neither difference falls
    // below zero: 3 removed, 2 added and 1 reworded give 2 and 1.
    edit.paragraphs_removed = removed.size() - edit.paragraphs_reworded;
    edit.paragraphs_added = added.size() - edit.paragraphs_reworded;
    return edit;
}

}

std::vector<Passage> paragraph_changes(ir::Blocks const& first, ir::Blocks const& second) { return compare(first, second).passages; }

Edited section_edit(ir::Blocks const& before_blocks, ir::Section const& after)
{
    auto edit = compare(before_blocks, after.blocks);
    // The title after the change, or the id where the section has none.
    edit.title = after.title.value_or(after.id);
    edit.words_before = ir::count_words(before_blocks);
    edit.words_after = ir::count_words(after.blocks);
    return edit;
}

}
