/*
 * Breaks a written book, or a piece of Markdown, into a flat list of parts, one for each block,
 * with keys by which parts can be compared. Both ways end in set_text(), which settles kind, text
 * and key together. The text is in the typography asked for and its white space is collapsed, so
 * that spacing alone doesn't change a key.
 */
#include "folvane/versions/proposals.hpp"

#include "base/hash.hpp"
#include "base/text.hpp"
#include "folvane/import/markdown.hpp"

#include <unordered_map>

namespace folvane::proposals {

namespace {

// A kind that comes without text becomes Other, so a heading with no words is no Title. The "# "
// keeps the key of a title apart from that of a paragraph with the same words.
void set_text(Part& part, Part::Kind kind, std::string text)
{
    part.kind = text.empty() ? Part::Kind::Other : kind;
    part.text = std::move(text);
    // The others are known by their kind alone: a scene break is a scene break.
    part.key = part.text.empty() ? part.block->kind.index() : fnv1a_64(kind == Part::Kind::Title ? "# " + part.text : part.text);
}

}

Parts parts_of(written_book::Shared const& book, import::typography::Typography typography)
{
    Parts parts;
    for (std::size_t number = 0; number < book->chapters.size(); ++number) {
        auto const& chapter = book->chapters[number];
        auto const& section = book->book.sections[number];
        auto const& written = book->file_of(number).blocks;
        std::unordered_map<std::uint64_t, std::size_t> counts;
        for (auto at = chapter.first; at < chapter.end; ++at) {
            auto& part = parts.emplace_back();
            part.block = { book, &written[at] };
            part.chapter = number;
            part.at = at;
            // A paragraph's text is taken from the section as already read, where it stands at -
            // chapter.body: with the body at 3, block 5 is the section's block 2. That holds only
            // for the book's own typography; for another one the written block is set anew.
            if (at == chapter.first && chapter.behind_heading > at)
                set_text(part, Part::Kind::Title, collapse_whitespace(section.title.value_or("")));
            else if (at < chapter.body || !std::holds_alternative<ir::Para>(written[at].kind))
                set_text(part, Part::Kind::Other, "");
            else if (typography == book->typography)
                set_text(part, Part::Kind::Paragraph,
                    collapse_whitespace(ir::plain_text(std::get<ir::Para>(section.blocks[at - chapter.body].kind).c)));
            else
                set_text(part, Part::Kind::Paragraph, text_of(written[at], typography));
            // Counted within the chapter: the third part with one key gets 2, and the next chapter
            // starts at 0 again.
            part.nth = counts[part.key]++;
        }
    }
    return parts;
}

Parts parts_of_text(std::string_view markdown, std::size_t chapter, import::typography::Typography typography)
{
    auto const blocks = std::make_shared<ir::Blocks const>(import::markdown::read(markdown));
    Parts parts;
    for (auto const& block : *blocks) {
        auto& part = parts.emplace_back();
        part.block = { blocks, &block };
        part.chapter = chapter;
        // A block that is neither heading nor paragraph yields no text, so it ends as Other in
        // spite of the kind passed here.
        set_text(part, std::holds_alternative<ir::Heading>(block.kind) ? Part::Kind::Title : Part::Kind::Paragraph, text_of(block, typography));
    }
    return parts;
}

std::string text_of(ir::Block const& written, import::typography::Typography typography)
{
    // The typography is applied in place, so it works on a copy.
    ir::Blocks blocks { written };
    import::typography::apply_to_blocks(blocks, typography);
    auto const& kind = blocks.front().kind;
    auto const* para = std::get_if<ir::Para>(&kind);
    auto const* heading = std::get_if<ir::Heading>(&kind);
    return para ? collapse_whitespace(ir::plain_text(para->c)) : heading ? collapse_whitespace(ir::plain_text(heading->c))
                                                                         : "";
}

std::string text_of(Parts const& parts)
{
    std::vector<std::string> lines;
    for (auto const& part : parts) {
        if (!part.text.empty())
            lines.push_back(part.text);
    }
    return join(lines, "\n");
}

}
