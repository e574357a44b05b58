// An author who makes the corrections that don't land, each where the list says that it stands.
#pragma once

#include "folvane/import/typography.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/versions/diff.hpp"
#include "tests/server/review/book_with_editor.hpp"

#include <set>

namespace folvane::gui::server {

// Follows the plan's list of corrections that are to be made by hand and changes the Markdown
// files as an author would. A correction names its chapter and the words it stands behind. Equal
// texts before and after mean that a section moves, an empty "before" adds, an empty "after"
// removes, and anything else replaces.
class CorrectedByHand : public BookWithEditor {
protected:
    Json by_hand(std::string const& pass = "") const { return get("/api/review/plan", pass.empty() ? "" : "pass=" + pass).at("plan").at("by_hand"); }

    // "chapter, behind what: before → after"
    Texts told(std::string const& pass = "") const
    {
        Texts told;
        for (auto const& one : by_hand(pass))
            told.push_back(one.value("chapter", "") + ", " + one.value("follows", "") + ": " + one.value("before", "") + " → " + one.value("after", ""));
        return told;
    }

    // The list is fetched once, while the files are read and written for each correction, so each
    // one works on the result of those before. What must be remembered between them is kept in
    // "made".
    void make_all_by_hand(std::string const& pass = "") const
    {
        Made made;
        for (auto const& correction : by_hand(pass))
            make(correction, made);
    }

private:
    struct Made {
        std::map<std::string, std::ptrdiff_t> added = {}; // so many behind each words
        std::set<std::string> cut = {}; // behind which, and what
    };

    static std::string written(ir::Block const& block) { return std::string(trim(render::markdown::blocks_to_markdown({ block }))); }
    // Applies the same typography as an import, so that straight quotes in the file match the
    // words in the plan. Pictures and scene breaks give an empty text and can't be mistaken for
    // words to stand behind.
    static std::string words_of(ir::Block block)
    {
        ir::Blocks blocks { std::move(block) };
        import::typography::apply_to_blocks(blocks, {});
        Texts texts;
        diff::paragraph_texts(blocks, texts);
        return texts.empty() || texts.back().starts_with("[scene") || texts.back().starts_with("[image") ? "" : collapse_whitespace(texts.back());
    }
    // Anything but a heading gets 7, one below the deepest Markdown heading, so a paragraph never
    // ends a section.
    static int level_of(ir::Block const& block)
    {
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        return heading ? heading->level : 7;
    }

    void make(Json const& correction, Made& made) const
    {
        auto const chapter = correction.value("chapter", ""), follows = correction.value("follows", "");
        auto const before = correction.value("before", ""), after = correction.value("after", "");
        auto const files = run("grep -rl . manuscript | sort");
        for (auto const name : lines_of(std::string_view(files))) {
            auto blocks = import::markdown::read(read(std::string(name)));
            auto const is_title = [&](ir::Block const& block) { return level_of(block) == 1 && words_of(block) == chapter; };
            auto place = std::ranges::find_if(blocks, is_title);
            if (place == blocks.end())
                continue;
            // Starts at the chapter's title, so the same words in an earlier chapter of the file
            // are not taken. With nothing to follow, the place is the title itself.
            if (!follows.empty())
                place = std::find_if(place, blocks.end(), [&](ir::Block const& block) { return words_of(block) == follows; });
            // A failed assertion leaves only this method; the corrections after it are still
            // tried.
            ASSERT_NE(place, blocks.end()) << correction;
            auto const is_it = [&](ir::Block const& block) { return collapse_whitespace(written(block)) == collapse_whitespace(before); };
            if (before == after) { // a whole section
                // Searched from the top of the file, as the section may stand before the place it
                // moves to.
                auto const first = std::ranges::find_if(blocks, is_it);
                ASSERT_NE(first, blocks.end()) << correction;
                // A section reaches to the next heading of its own level or a higher one, or to
                // the end of the file.
                auto const end = std::find_if(first + 1, blocks.end(), [&](ir::Block const& block) { return level_of(block) <= level_of(*first); });
                // Both ways end with the section right behind "place". With P A B S, where S is to
                // follow P, turning A B S so that S leads gives P S A B; when S stands first, it
                // is turned past P instead.
                if (place < first)
                    std::rotate(place + 1, first, end);
                else
                    std::rotate(first, end, place + 1);
            } else if (before.empty()) {
                auto const added = import::markdown::read(after);
                // Additions behind the same words keep their order: the first goes one block
                // behind them, the second two. Each is counted as one block.
                place += 1 + made.added[chapter + follows]++;
                // The same text was cut behind the same words before, so only blocks without words
                // lay between its old place and the new one. It goes in front of the next block
                // that has words.
                if (made.cut.contains(chapter + follows + after)) // it was moved past pictures or breaks
                    place = std::find_if(place, blocks.end(), [&](ir::Block const& block) { return !words_of(block).empty(); });
                blocks.insert(place, added.begin(), added.end());
            } else {
                auto const old = std::find_if(place, blocks.end(), is_it);
                ASSERT_NE(old, blocks.end()) << correction;
                // Remembered for an addition of the same text later in the list.
                if (after.empty())
                    made.cut.insert(chapter + follows + before);
                auto const now = import::markdown::read(after);
                // Erasing gives the place where the new blocks go in. An empty "after" yields
                // none, which leaves a plain removal.
                blocks.insert(blocks.erase(old), now.begin(), now.end());
            }
            // The whole file is written anew from its blocks, and the first file with the
            // chapter's title is the only one changed.
            book.write(std::string(name), render::markdown::blocks_to_markdown(blocks));
            return;
        }
        FAIL() << "no such chapter: " << correction;
    }
};

}
