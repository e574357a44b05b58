#include "folvane/versions/missing_chapters.hpp"

#include "base/hash.hpp"
#include "base/text.hpp"

#include <cstdint>
#include <map>
#include <string_view>
#include <unordered_map>
#include <utility>

namespace folvane::missing_chapters {

// Two texts share many words by chance, but hardly three in a row.
static std::vector<std::uint64_t> runs_of(std::string_view text)
{
    std::vector<std::uint64_t> words, runs;
    for (auto const word : words_of(text))
        words.push_back(fnv1a_64(letters_and_digits(word)));
    for (std::size_t at = 0; at + 3 <= words.size(); ++at)
        runs.push_back((words[at] * 0x100000001b3 + words[at + 1]) * 0x100000001b3 + words[at + 2]);
    return runs;
}

std::vector<bool> find(std::vector<Paragraph> const& book, std::size_t chapters, std::vector<Paragraph> const& copy)
{
    auto const nowhere = book.size();
    std::unordered_map<std::uint64_t, std::size_t> homes; // the paragraph of each run that stands in no other
    for (std::size_t at = 0; at < book.size(); ++at) {
        for (auto const run : runs_of(book[at].text)) {
            auto& home = homes.emplace(run, at).first->second;
            home = home == at ? at : nowhere;
        }
    }
    std::vector<std::size_t> runs(book.size() + 1), found(book.size() + 1); // by paragraph, and all others
    for (auto const& [run, home] : homes)
        ++runs[home];
    std::map<std::size_t, std::size_t> said; // by chapter of the copy
    std::map<std::pair<std::size_t, std::size_t>, std::size_t> shared; // by chapter of the copy and of the book
    for (auto const& paragraph : copy) {
        for (auto const run : runs_of(paragraph.text)) {
            ++said[paragraph.chapter];
            auto const home = homes.find(run);
            if (home == homes.end() || home->second == nowhere)
                continue;
            ++shared[{ paragraph.chapter, book[home->second].chapter }];
            ++found[std::exchange(home->second, nowhere)];
        }
    }
    // Of a paragraph that was reworded, a little is left. Of a chapter, that has to be so with a quarter of its text.
    std::vector<std::size_t> all(chapters), there(chapters);
    for (std::size_t at = 0; at < book.size(); ++at) {
        all[book[at].chapter] += runs[at];
        there[book[at].chapter] += found[at] * 10 >= runs[at] ? runs[at] : 0;
    }
    std::vector<bool> missing;
    for (std::size_t chapter = 0; chapter < chapters; ++chapter)
        missing.push_back(there[chapter] * 4 < all[chapter]);
    for (auto const& [chapters_of_both, runs_of_both] : shared) {
        if (runs_of_both * 2 > said[chapters_of_both.first]) // most of it was cut, and what is left has another title
            missing[chapters_of_both.second] = false;
    }
    return missing;
}

}
