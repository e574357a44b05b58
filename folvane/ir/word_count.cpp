/*
 * Counts the words of the running text by going down through the blocks to their inlines. The
 * count for a list of blocks and the count for a single block call each other, so nesting may be
 * of any depth.
 */
#include "folvane/ir.hpp"

#include "base/match.hpp"
#include "base/text.hpp"

namespace folvane::ir {

namespace {

// An empty list gives 0.
std::uint64_t count_in_all(auto const& lists, auto const& count)
{
    std::uint64_t words = 0;
    for (auto const& list : lists)
        words += count(list);
    return words;
}

std::uint64_t count_if_there(std::optional<Inlines> const& text) { return text ? count_words_in_text(*text) : 0; }

std::uint64_t count_in_cells(Row const& row)
{
    return count_in_all(row, [](Blocks const& cell) { return count_words(cell); });
}

}

std::uint64_t count_words_in_text(Inlines const& inlines)
{
    // The runs become one text before it is split, so that a word with one syllable in italics
    // isn't counted run by run.
    auto const text = plain_text(inlines);
    return words_of(text).size();
}

std::uint64_t count_words(Blocks const& blocks)
{
    return count_in_all(blocks, [](Block const& block) { return count_words(block); });
}

std::uint64_t count_words(Block const& block)
{
    // Every kind of block needs an entry, or std::visit won't compile. The zeros are spelled with
    // their type because all entries must return the same one. Captions of pictures and
    // attributions of quotes aren't counted, but captions of tables are: 2 words in the header, 6
    // in the rows and 3 in the caption make 11.
    auto count = Match {
        [](Para const& para) { return count_words_in_text(para.c); },
        [](Heading const& heading) { return count_words_in_text(heading.c); },
        [](BlockQuote const& quote) { return count_words(quote.blocks); },
        [](Verse const& verse) { return count_in_all(verse.lines, count_words_in_text); },
        [](List const& list) { return count_in_cells(list.items); },
        [](Table const& table) { return count_in_cells(table.header) + count_in_all(table.rows, count_in_cells) + count_if_there(table.caption); },
        [](Messages const& messages) { return count_in_all(messages.items, [](Message const& message) { return count_words_in_text(message.c); }); },
        [](Written const& written) { return count_words(written.blocks); },
        [](Aligned const& aligned) { return count_words(aligned.blocks); },
        [](Aside const& aside) { return count_if_there(aside.title) + count_words(aside.blocks); },
        [](SceneBreak const&) { return std::uint64_t { 0 }; },
        [](Image const&) { return std::uint64_t { 0 }; },
        [](Plate const&) { return std::uint64_t { 0 }; },
        [](Code const&) { return std::uint64_t { 0 }; },
        [](PageBreak const&) { return std::uint64_t { 0 }; },
    };
    return std::visit(count, block.kind);
}

}
