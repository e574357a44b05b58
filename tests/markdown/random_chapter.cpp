/*
 * Builds random chapters as ir blocks and makes random small edits to them. Blocks draw further
 * blocks and inlines, and inlines draw styled runs and notes, with a depth that shrinks on the way
 * down and a place that says which kinds may stand there. Every choice draws from the one
 * generator set up with the seed, so an added, removed or reordered draw changes all that follows
 * for that seed. The flag for being inside a note is shared by all these methods and keeps notes
 * from nesting.
 */
#include "tests/markdown/random_chapter.hpp"

#include "base/match.hpp"

#include <algorithm>
#include <iterator>
#include <utility>

namespace folvane::chapter {

// Joins one to four pieces without anything between them, so that marks can meet by chance: "[",
// "a" and "]" give "[a]", which a writer has to keep as plain text.
std::string RandomChapter::text()
{
    static std::vector<std::string> const pieces {
        "a", "b", "word", "The old grey mare", " ", " ", "  ", "\n", "\n\n", "\t", "\u00A0", "Mr. ", "Dr.", "No. 5", ".", ",", "—", "-", "--", "–", "…", "“", "”",
        "*", "**", "_", "~", "~~", "`", "``", "<", ">", "[", "]", "(", ")", "{", "}", "!", "&", "&copy;", "&amp", "\\", "|", ":", ":::", "::: aside", "#", "## ", "+ ", "- ",
        "1.", "12) ", "1984. ", "=", "===", "---", "| --- |", "{#x}", "{.plate}", "{width=9%}", "Table: ", "Anna: ", "<!-- ", "-->", "http://x.y", "é", "e\u0301", "漢字", "😀", "\u3000", "§", "***", "3"
    };
    std::string text;
    for (auto count = number(4) + 1; count > 0; --count)
        text += any_of(pieces);
    return text;
}

ir::Inline RandomChapter::run(std::size_t depth)
{
    // CommonMark reads a line end inside a code span as a space, so a newline here could not come
    // back as it was.
    auto code = [&] {
        auto code = text();
        std::ranges::replace(code, '\n', ' ');
        return code;
    };
    static std::vector<std::string> const addresses { "a.png", "my map.png", "http://x.y/?a=b&copy=1", "a(b)", "a(b", "a)b", "<x>", "", "a\\*b", "a|b", "&amp;", "é ö" };
    // Kinds 8 to 12 go one level down with depth - 1. At depth 0 the draw ends at 7, which keeps
    // that unsigned subtraction from wrapping round.
    auto kind = number(depth > 0 ? 16 : 8);
    switch (kind) {
    case 5:
        return { ir::InlineImage { any_of(addresses), chance(2) ? "" : "a *map* [x]" } };
    case 6:
        return { ir::Mono { { { ir::Str { code() } } } } };
    case 7:
        // A note's paragraphs draw their inlines at full depth again, so this flag and not the
        // depth is what ends the recursion. A note drawn inside another becomes plain text, and
        // the outer one clears the flag when its blocks are done.
        if (std::exchange(is_in_note_, true))
            return { ir::Str { text() } };
        else {
            ir::Note note { blocks(Place::Note, 1, 2) };
            is_in_note_ = false;
            return { std::move(note) };
        }
    case 8:
    case 9:
        return { ir::Emph { inlines(depth - 1) } };
    case 10:
    case 11:
        return { ir::Strong { inlines(depth - 1) } };
    case 12:
        return { ir::Strike { inlines(depth - 1) } };
    case 13:
        return { ir::Mono { { { ir::Emph { { { ir::Str { code() } } } } } } } };
    case 14:
        return { ir::Link { any_of(addresses), { { ir::Str { text() } }, { ir::Emph { { { ir::Str { text() } } } } } } } };
    case 15:
        return { ir::Break {} };
    default:
        return { ir::Str { text() } };
    }
}

ir::Inlines RandomChapter::inlines(std::size_t depth)
{
    ir::Inlines inlines;
    // Zero to three runs, so headings, captions and paragraphs may come out empty.
    for (auto count = number(4); count > 0; --count)
        inlines.push_back(run(depth));
    return inlines;
}

namespace {

// Removes breaks at this level, then goes into each styled run through its c. Notes are left
// alone, so the paragraphs within them may still hold breaks. A new kind of inline without a c
// needs its own empty case here to compile.
void drop_breaks(ir::Inlines& inlines)
{
    std::erase_if(inlines, [](ir::Inline const& run) { return std::holds_alternative<ir::Break>(run.kind); });
    auto drop = Match {
        [](ir::Str&) {},
        [](ir::Break&) {},
        [](ir::InlineImage&) {},
        [](ir::Note&) {},
        [](auto& styled) { drop_breaks(styled.c); },
    };
    for (auto& run : inlines)
        std::visit(drop, run.kind);
}

}

ir::Inlines RandomChapter::one_line(std::size_t depth)
{
    auto line = inlines(depth);
    drop_breaks(line);
    return line;
}

ir::Block RandomChapter::picture(Place place)
{
    // The caption repeats the description as one plain string, so its stars are characters and not
    // emphasis. Without a description there is no caption either.
    auto alt = chance(2) ? std::string("A quiet *harbour*") : std::string();
    auto caption = alt.empty() ? std::nullopt : std::optional(ir::Inlines { { ir::Str { alt } } });
    // Names and plates are drawn at the top level of a chapter only.
    auto name = place == Place::Chapter && chance(2) ? std::optional<std::string>("fig-1") : std::nullopt;
    if (place == Place::Chapter && chance(3))
        return { ir::Plate { "plate (1).png", alt, caption, name } };
    return { ir::Image { "harbour.png", alt, name, caption } };
}

ir::Row RandomChapter::row(std::size_t columns)
{
    ir::Row row(columns);
    // About one cell in four stays empty; the others hold one paragraph without breaks.
    for (auto& cell : row) {
        if (!chance(4))
            cell.push_back({ ir::Para { .c = one_line() } });
    }
    return row;
}

ir::Block RandomChapter::table(Place place)
{
    // One to three columns and one to three rows. The head is an empty Row in about one table of
    // four, but the rows below always have the full number of cells.
    auto columns = number(3) + 1;
    ir::Table table { chance(4) ? ir::Row {} : row(columns), {} };
    for (auto rows = number(3) + 1; rows > 0; --rows)
        table.rows.push_back(row(columns));
    // One alignment is drawn and repeated for all columns. any_of returns a reference into the
    // temporary list, so its result has to be copied within the same expression, as it is here.
    if (chance(2))
        table.align = std::vector<std::string>(columns, any_of<std::string>({ "left", "center", "right" }));
    if (place == Place::Chapter && chance(2))
        table.caption = inlines();
    if (place == Place::Chapter && chance(2))
        table.id = "ships_2";
    return { std::move(table) };
}

// Draws one of 22 kinds; those without a case of their own, 0 to 3 and 15, give a paragraph.
ir::Block RandomChapter::block(Place place, std::size_t depth)
{
    auto is_division = [](std::size_t kind) { return kind >= 18; };
    auto is_verse = [](std::size_t kind) { return kind >= 16; };
    auto kind = number(22);
    auto holds_others = (kind >= 6 && kind <= 9) || is_division(kind);
    // What may not stand here turns into a paragraph. This also guards the depth - 1 below, as
    // every kind that uses it is ruled out at depth 0. Divisions belong to the top level, and
    // verse to the top level or a division: kind 16 inside a quotation becomes 0.
    if ((holds_others && depth == 0) || (is_division(kind) && place != Place::Chapter) || (is_verse(kind) && place != Place::Chapter && place != Place::Division))
        kind = 0;
    switch (kind) {
    case 4:
        // Levels run from 0 to 6. The attribute values hold braces, quotes or nothing, which a
        // writer must quote or escape.
        return { ir::Heading { static_cast<std::uint8_t>(number(7)), one_line(), chance(2) ? "storm" : "", chance(3) ? std::vector<std::string> { "part", "x" } : std::vector<std::string> {}, chance(3) ? std::map<std::string, std::string> { { "image", "my {map}.png" }, { "k", "" }, { "q", "say \"hi\"" } } : std::map<std::string, std::string> {} } };
    case 5:
        // "blank" stands twice, so it comes up in half of the draws.
        return { ir::SceneBreak { any_of<std::optional<std::string>>({ std::nullopt, "blank", "blank", "asterism" }) } };
    case 6:
    case 7:
        return { ir::BlockQuote { blocks(Place::Inside, depth - 1, 4), chance(3) ? std::optional(inlines()) : std::nullopt } };
    case 8:
    case 9: {
        // The first number lies between 0 and 11. A list may have no items, and an item no blocks.
        ir::List list { chance(2), static_cast<std::int64_t>(number(12)) };
        for (auto items = number(4); items > 0; --items)
            list.items.push_back(blocks(Place::Inside, depth - 1, 3));
        return { std::move(list) };
    }
    case 10:
        // These texts and infos strain the fence: a text with its own ``` needs a longer or
        // different one, and CommonMark allows no backtick in the info of a backtick fence.
        return { ir::Code { any_of<std::string>({ "", "x\n", "```\nx\n```", "  a\n\n\tb\n", "# no heading" }), any_of<std::optional<std::string>>({ std::nullopt, "toml", "c`", "c++ numbered", "" }) } };
    case 11:
        return { ir::PageBreak {} };
    case 12:
    case 13:
        return table(place);
    case 14:
        return picture(place);
    case 16:
    case 17: {
        ir::Verse verse;
        for (auto lines = number(4) + 1; lines > 0; --lines)
            verse.lines.push_back(inlines(1));
        return { std::move(verse) };
    }
    case 18: {
        ir::Messages messages;
        for (auto items = number(4); items > 0; --items)
            messages.items.push_back({ any_of<std::string>({ "", "Anna", "Dr. Watson", "J_D", "*Bob*" }), inlines(2) });
        return { std::move(messages) };
    }
    case 19:
        return { ir::Written { blocks(Place::Division, depth - 1, 4) } };
    case 20:
        return { ir::Aligned { any_of<std::string>({ "left", "center", "right" }), blocks(Place::Division, depth - 1, 4) } };
    case 21:
        return { ir::Aside { any_of<std::string>({ "note", "tip" }), chance(2) ? std::optional(inlines()) : std::nullopt, blocks(Place::Division, depth - 1, 4) } };
    default:
        return { ir::Para { .c = inlines() } };
    }
}

ir::Blocks RandomChapter::blocks(Place place, std::size_t depth, std::size_t most)
{
    ir::Blocks blocks;
    // most is included: number(most + 1) yields 0 to most.
    for (auto count = number(most + 1); count > 0; --count)
        blocks.push_back(block(place, depth));
    return blocks;
}

ir::Blocks RandomChapter::blocks() { return blocks(Place::Chapter, 3, 6); }

void RandomChapter::edit(ir::Blocks& blocks)
{
    // The chapter's own list stands three times, so edits at the top level stay frequent however
    // many nested lists are found. All pointers are gathered before the single change below, which
    // could make them invalid.
    std::vector<ir::Blocks*> places { &blocks, &blocks, &blocks };
    ir::visit_blocks(blocks, [&](ir::Block& block) {
        if (auto quote = std::get_if<ir::BlockQuote>(&block.kind))
            places.push_back(&quote->blocks);
        else if (auto written = std::get_if<ir::Written>(&block.kind))
            places.push_back(&written->blocks);
        else if (auto list = std::get_if<ir::List>(&block.kind))
            std::ranges::transform(list->items, std::back_inserter(places), [](ir::Blocks& item) { return &item; });
    });
    auto& edited = *any_of(places);
    // The position may be the end. That suits the three kinds that insert; for the others the edit
    // then does nothing.
    auto at = edited.begin() + static_cast<std::ptrdiff_t>(number(edited.size() + 1));
    auto paragraph = [](ir::Inlines c) { return ir::Block { ir::Para { .c = std::move(c) } }; };
    // Kinds 5 and 6 depend on the block they meet: 5 adds an item to a list, both add a run to a
    // paragraph, and other blocks stay as they are. Swapping the first block with itself changes
    // nothing either, so a caller cannot count on a difference.
    auto kind = number(7);
    if (kind == 0)
        edited.insert(at, paragraph(inlines()));
    else if (kind == 1)
        edited.insert(at, { ir::SceneBreak { "blank" } });
    else if (kind == 2)
        edited.insert(at, &edited == &blocks ? block(Place::Chapter, 2) : block(Place::Inside, 2));
    else if (at == edited.end())
        return;
    else if (kind == 3)
        edited.erase(at);
    else if (kind == 4)
        std::iter_swap(at, edited.begin());
    else if (auto list = std::get_if<ir::List>(&at->kind); list && kind == 5)
        list->items.insert(list->items.begin() + static_cast<std::ptrdiff_t>(number(list->items.size() + 1)), { paragraph(inlines()) });
    else if (auto words = std::get_if<ir::Para>(&at->kind))
        words->c.push_back(run(2));
}

}
