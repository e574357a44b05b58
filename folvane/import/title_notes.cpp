/*
 * Hangs the notes of a title on the text below it and changes the blocks in place. Paragraphs and
 * poems at the top level are tried first, then those nested inside other blocks, and the first
 * place found takes all the notes. Only when there is none does `hang` add a paragraph for them.
 */
#include "folvane/import/title_notes.hpp"

#include "folvane/styled_text.hpp"
#include "folvane/typed_poems.hpp"

#include <algorithm>
#include <utility>

namespace folvane::import::title_notes {

namespace {

bool has_lines(ir::Block const& block)
{
    auto const* verse = std::get_if<ir::Verse>(&block.kind);
    return std::holds_alternative<ir::Para>(block.kind) || (verse && !std::ranges::all_of(verse->lines, &ir::Inlines::empty));
}

bool begins_with_typed_poem(ir::Blocks const& blocks)
{
    auto const with_verse = typed_poems::with_verse(blocks);
    if (!with_verse)
        return false;
    // A poem further down does not count: the first block with text must itself have become verse.
    auto const first = std::ranges::find_if(*with_verse, has_lines);
    return first != with_verse->end() && std::holds_alternative<ir::Verse>(first->kind);
}

void append(ir::Inlines const& notes, ir::Inlines& words) { words.insert(words.end(), notes.begin(), notes.end()); }

void append_to_first_line(ir::Inlines const& notes, ir::Inlines& stanza)
{
    // Without a break `line_end` is the end, and the notes simply close the stanza.
    auto const pieces = styled_text::flatten(stanza);
    auto const line_end = std::ranges::find(pieces, styled_text::Piece::Kind::Break, &styled_text::Piece::kind);
    auto lines = styled_text::inlines_of({ pieces.begin(), line_end });
    append(notes, lines);
    append(styled_text::inlines_of({ line_end, pieces.end() }), lines);
    stanza = std::move(lines);
}

// True once the notes hang somewhere. On false the blocks are unchanged, so `hang` can still place
// the notes.
bool hang_on_words(ir::Inlines const& notes, ir::Blocks& blocks)
{
    auto const first = std::ranges::find_if(blocks, has_lines);
    if (first == blocks.end()) // what a quotation or a letter holds comes after all
        return std::ranges::any_of(blocks, [&](ir::Block& block) {
            auto const look_inside = [&](auto& kind) {
                if constexpr (requires { kind.blocks; })
                    return hang_on_words(notes, kind.blocks);
                return false;
            };
            return std::visit(look_inside, block.kind);
        });
    // `has_lines` passes only a poem with a filled line, so this search finds one.
    if (auto* poem = std::get_if<ir::Verse>(&first->kind))
        append(notes, *std::ranges::find_if_not(poem->lines, &ir::Inlines::empty));
    else if (auto& words = std::get<ir::Para>(first->kind).c; begins_with_typed_poem(blocks))
        append_to_first_line(notes, words);
    else
        append(notes, words);
    return true;
}

}

void hang(ir::Inlines notes, ir::Blocks& below_title)
{
    if (notes.empty() || hang_on_words(notes, below_title))
        return;
    auto const is_subtitle = [](ir::Block const& block) { return std::holds_alternative<ir::Heading>(block.kind); };
    // Behind the leading headings, so that these stay next to the title.
    below_title.insert(std::ranges::find_if_not(below_title, is_subtitle), { ir::Para { .c = std::move(notes) } });
}

}
