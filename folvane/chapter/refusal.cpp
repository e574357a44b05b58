/*
 * Builds the error for an edit that Markdown cannot hold, in words that the author can follow.
 * refusal_of asks lost_from what goes missing from the block and find_block where the block is,
 * then joins both into one sentence. Both take their nouns from the two kind_name overloads. For
 * the loss, the block is written by itself with rewrite and read back, so the answer comes from a
 * real round trip.
 */
#include "folvane/chapter/refusal.hpp"

#include "base/match.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"

#include <algorithm>
#include <set>

namespace folvane::chapter {

namespace {

std::string kind_name(ir::Block const& block)
{
    auto name = Match {
        [](ir::Para const&) { return "paragraph"; },
        [](ir::Heading const&) { return "heading"; },
        [](ir::SceneBreak const&) { return "scene break"; },
        [](ir::BlockQuote const&) { return "quotation"; },
        [](ir::Verse const&) { return "verse"; },
        [](ir::List const&) { return "list"; },
        [](ir::Image const&) { return "picture"; },
        [](ir::Plate const&) { return "plate"; },
        [](ir::Code const&) { return "code"; },
        [](ir::Table const&) { return "table"; },
        [](ir::Messages const&) { return "conversation"; },
        [](ir::Written const&) { return "letter"; },
        [](ir::Aligned const&) { return "aligned text"; },
        [](ir::Aside const&) { return "aside"; },
        [](ir::PageBreak const&) { return "page break"; },
    };
    return std::visit(name, block.kind);
}

// contents_of compares these names, so two kinds with one name would hide a change from one to the
// other.
std::string kind_name(ir::Inline const& run)
{
    auto name = Match {
        [](ir::Str const&) { return "words"; },
        [](ir::Break const&) { return "line break"; },
        [](ir::Emph const&) { return "italics"; },
        [](ir::Strong const&) { return "bold"; },
        [](ir::SmallCaps const&) { return "small capitals"; },
        [](ir::Underline const&) { return "underline"; },
        [](ir::Strike const&) { return "strikethrough"; },
        [](ir::Sup const&) { return "raised letters"; },
        [](ir::Sub const&) { return "lowered letters"; },
        [](ir::Mono const&) { return "code"; },
        [](ir::Link const&) { return "link"; },
        [](ir::InlineImage const&) { return "picture"; },
        [](ir::Note const&) { return "footnote"; },
    };
    return std::visit(name, run.kind);
}

// Empty for a block without words.
std::string first_words(ir::Block const& block)
{
    // At most five words; the smaller of both numbers keeps the range inside a shorter text. A
    // break counts as a space, or “mare” and “ran” on two lines would become one word.
    constexpr std::size_t enough = 5;
    std::string text;
    ir::visit_inlines({ block }, [&](ir::Inline const& run) {
        if (auto const* str = std::get_if<ir::Str>(&run.kind))
            text += str->v;
        else if (std::holds_alternative<ir::Break>(run.kind))
            text += ' ';
    });
    auto const words = words_of(text);
    std::vector<std::string> const first(words.begin(), words.begin() + static_cast<std::ptrdiff_t>(std::min(enough, words.size())));
    return join(first, " ");
}

// A block without words is found by the last one that has some.
struct Found {
    std::string in_words; // "the paragraph that begins “The old grey mare”"
    BookPlace place = {};
};
Found find_block(ir::Blocks const& blocks, std::size_t refused)
{
    auto const what = "the " + kind_name(blocks[refused]);
    // Runs from the refused block back to the first one; the test comes before the step down, so
    // index 0 is still looked at. A scene break behind a paragraph gives “the scene break after
    // the paragraph that begins “The old grey mare””.
    for (auto at = refused + 1; at-- > 0;) {
        if (auto const words = first_words(blocks[at]); !words.empty())
            return { (at == refused ? what : what + " after the " + kind_name(blocks[at])) + " that begins “" + words + "”", { .block = words } };
    }
    return { what + " at the top of the chapter" };
}

std::set<std::string> contents_of(ir::Blocks const& blocks)
{
    // A kind is in the set once, however often the block has it, so a loss shows only when the
    // last of its kind is gone.
    std::set<std::string> names;
    ir::visit_inlines(blocks, [&](ir::Inline const& run) { names.insert("the " + kind_name(run)); });
    return names;
}

// What the block has, and has no longer once it is written and read again.
std::vector<std::string> lost_from(ir::Block const& block)
{
    std::vector<std::string> lost;
    // set_difference needs sorted ranges, which the sets are.
    std::ranges::set_difference(contents_of({ block }), contents_of(import::markdown::read(rewrite("", { block }))), std::back_inserter(lost));
    return lost;
}

}

Error refusal_of(ir::Blocks const& blocks, std::size_t refused)
{
    Error refusal { "Markdown cannot hold this edit without changing it, so nothing was written" };
    // An index behind the last block names none, so the general message goes out without cause or
    // place.
    if (refused >= blocks.size())
        return refusal;
    auto const lost = lost_from(blocks[refused]);
    auto const found = find_block(blocks, refused);
    // With a lost footnote and link this reads “It is the footnote and the link in the table that
    // begins …”.
    refusal.causes.push_back("It is " + (lost.empty() ? "" : join(lost, " and ") + " in ") + found.in_words + ".");
    refusal.place = found.place;
    return refusal;
}

}
