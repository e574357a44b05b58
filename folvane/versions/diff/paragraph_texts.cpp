/*
 * Flattens a tree of blocks into a list of texts in reading order, so that two versions can be
 * compared text by text. Blocks that hold other blocks call paragraph_texts again with the same
 * list, and a quote or an aside leaves no trace of itself there. Texts are appended and the list
 * is never emptied here, which the recursion relies on.
 */
#include "folvane/versions/diff.hpp"

#include "base/match.hpp"
#include "base/text.hpp"

namespace folvane::diff {

void paragraph_texts(ir::Blocks const& blocks, std::vector<std::string>& texts)
{
    // Inlines that are blank after trimming add nothing, not even a speaker's name. A message from
    // Ann that says "Yes" gives "Ann: Yes", so another speaker makes another text.
    auto const add_words = [&](ir::Inlines const& inlines, std::string const& speaker = {}) {
        auto const text = ir::plain_text(inlines);
        if (auto const words = trim(text); !words.empty())
            texts.push_back(speaker.empty() ? std::string(words) : speaker + ": " + std::string(words));
    };
    auto const add_cells = [&](ir::Row const& row) {
        for (auto const& cell : row)
            paragraph_texts(cell, texts);
    };
    auto const add = Match {
        [&](ir::Para const& para) { add_words(para.c); },
        [&](ir::Heading const& heading) { add_words(heading.c); },
        [&](ir::SceneBreak const&) { texts.emplace_back("[scene break]"); },
        [&](ir::BlockQuote const& quote) { paragraph_texts(quote.blocks, texts); },
        [&](ir::Verse const& verse) {
            // Each line is a text of its own, so one changed line leaves the rest of the verse
            // equal.
            for (auto const& line : verse.lines)
                add_words(line);
        },
        [&](ir::List const& list) {
            for (auto const& item : list.items)
                paragraph_texts(item, texts);
        },
        [&](ir::Image const& image) { texts.push_back("[image " + image.src + " " + image.alt + "]"); },
        [&](ir::Plate const& plate) { texts.push_back("[plate " + plate.src + " " + plate.alt + "]"); },
        [&](ir::Code const& code) { texts.push_back(code.text); },
        [&](ir::Table const& table) {
            add_cells(table.header);
            for (auto const& row : table.rows)
                add_cells(row);
        },
        [&](ir::Messages const& messages) {
            for (auto const& message : messages.items)
                add_words(message.c, message.from);
        },
        [&](ir::Written const& written) { paragraph_texts(written.blocks, texts); },
        [&](ir::Aligned const& aligned) { paragraph_texts(aligned.blocks, texts); },
        [&](ir::Aside const& aside) { paragraph_texts(aside.blocks, texts); },
        [&](ir::PageBreak const&) { texts.emplace_back("[page break]"); },
    };
    for (auto const& block : blocks)
        std::visit(add, block.kind);
}

}
