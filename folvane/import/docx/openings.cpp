// How chapters open: with their number on a line of its own above their title, in one heading or two.
#include "folvane/import/docx/guesses.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/docx/attachments.hpp"
#include "folvane/import/docx/lines.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/styled_text.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <set>

namespace folvane::import::docx {

namespace {

using title_number::Counts;

ir::Heading* heading_at(ir::Blocks& blocks, std::size_t position)
{
    return position < blocks.size() ? std::get_if<ir::Heading>(&blocks[position].kind) : nullptr;
}

std::string text_of(ir::Heading const& heading) { return std::string(trim(ir::plain_text(heading.c))); }

// "One Fine Day" says no number.
std::optional<title_number::TitleNumber> number_said(std::string_view title)
{
    auto const number = title_number::read(title);
    return number && (number->title.empty() || number->is_parted || number->counts != Counts::Unsaid) ? number : std::nullopt;
}

bool counts_parts(Counts counts) { return counts == Counts::Parts || counts == Counts::Books; }

// ---- Numbers above titles ----

struct NumberLine {
    std::size_t position;
    Counts counts;
    std::uint32_t number;
    bool has_title = false; // on the line below
};

// A line drawn below a title is no text.
bool begins_with_text(ir::Blocks& blocks, std::size_t position)
{
    while (position < blocks.size() && std::holds_alternative<ir::SceneBreak>(blocks[position].kind))
        ++position;
    return position < blocks.size() && !heading_at(blocks, position) && !std::holds_alternative<ir::PageBreak>(blocks[position].kind);
}

// A deeper heading is the title only where no other follows it in the chapter.
bool is_only_one(ir::Blocks& blocks, std::size_t position)
{
    auto const level = heading_at(blocks, position)->level;
    for (auto next = position + 1; next < blocks.size(); ++next)
        if (auto const* heading = heading_at(blocks, next))
            return heading->level < level;
    return true;
}

bool is_title_heading(ir::Blocks& blocks, std::size_t position, Counts counts)
{
    auto const* heading = heading_at(blocks, position);
    if (!heading)
        return false;
    auto const text = text_of(*heading);
    auto const is_motto = text.starts_with("“") || text.starts_with('"') || text.starts_with("„") || text.starts_with("«");
    auto const names_itself = is_motto || number_said(text) || sections::canonical_kind(text) != ir::SectionKind::Chapter;
    auto behind = position + 1;
    while (behind < blocks.size() && std::holds_alternative<ir::PageBreak>(blocks[behind].kind))
        ++behind;
    auto const* next = heading_at(blocks, behind); // the title may have no text yet
    auto const next_text = next ? text_of(*next) : "";
    auto const next_number = title_number::read(next_text);
    auto const opens_chapter = begins_with_text(blocks, position + 1) || (!counts_parts(counts) && next_number && next_number->counts == counts && next_number->title.empty());
    return !names_itself && opens_chapter != counts_parts(counts)
        && (heading->level <= heading_at(blocks, position - 1)->level || is_only_one(blocks, position));
}

// Where running text has begun below this line: at once, behind one more short line, or with talk.
std::optional<std::size_t> text_below(Draft const& draft, std::size_t position)
{
    constexpr std::uint64_t longer_than_a_line = 15;
    constexpr std::size_t furthest = 12;
    std::uint64_t words = 0;
    for (auto below = position + 1; below < std::min(draft.blocks.size(), position + furthest); ++below) {
        auto const* gap = std::get_if<ir::SceneBreak>(&draft.blocks[below].kind);
        auto const may_stand_between = std::holds_alternative<ir::Para>(draft.blocks[below].kind) || std::holds_alternative<ir::Image>(draft.blocks[below].kind);
        if (!may_stand_between && !(gap && gap->style == "blank"))
            break;
        if ((words += ir::count_words(draft.blocks[below])) >= longer_than_a_line)
            return below;
    }
    return std::nullopt;
}

// A short line that ends no sentence, with running text below.
bool is_title_line(Draft& draft, std::size_t position)
{
    constexpr std::size_t most_words = 12, most_characters = 80;
    auto const text = text_below(draft, position) ? paragraph_text(draft.blocks[position]) : std::nullopt;
    if (!text || text->empty() || !has_at_most_words(*text, most_words) || character_count(*text) > most_characters || ends_with_any(*text, U".,;:…\"”’"))
        return false;
    auto const first = characters_of(*text).front();
    return (is_letter_or_digit(first) || first == U'¿') && !ascii_lower_case(*text).starts_with("by ");
}

bool stands_out(Draft const& draft, std::size_t position)
{
    auto const below = text_below(draft, position).value_or(position + 1);
    if (below >= draft.standings.size())
        return false;
    auto const &line = draft.standings[position], &text = draft.standings[below];
    return line.is_bold > text.is_bold || line.is_centred > text.is_centred || line.size > text.size;
}

styled_text::Pieces trimmed_pieces(ir::Inlines const& inlines)
{
    auto pieces = styled_text::flatten(inlines);
    styled_text::settle_white_space(pieces);
    styled_text::trim(pieces);
    return pieces;
}

// "Chapter One" and "Salt" in one heading, with a line end between them
struct TwoLines {
    std::size_t position;
    Counts counts;
    std::uint32_t number;
    ir::Inlines above, below;
};

std::optional<TwoLines> read_two_lines(ir::Blocks& blocks, std::size_t position)
{
    using styled_text::Piece;
    auto const& heading = *heading_at(blocks, position);
    auto const pieces = trimmed_pieces(heading.c);
    auto const first = std::ranges::find_if(pieces, &Piece::is_visible);
    auto const line_end = std::ranges::find(first, pieces.end(), Piece::Kind::Break, &Piece::kind);
    if (line_end == pieces.end())
        return std::nullopt;
    auto const next_end = std::ranges::find(line_end + 1, pieces.end(), Piece::Kind::Break, &Piece::kind);
    auto above = styled_text::inlines_of({ first, line_end });
    auto const text = ir::plain_text(above);
    auto const number = title_number::read(text);
    auto const goes_on = text.ends_with(','); // "Chapter One, / in Which It Rains"
    auto const is_ornament = letters_and_digits(ir::plain_text(styled_text::inlines_of({ line_end + 1, next_end }))).empty();
    if (!number || !number->title.empty() || goes_on || is_ornament)
        return std::nullopt;
    auto const may_be_chapter = sections::canonical_kind(text_of(heading)) != ir::SectionKind::Part && begins_with_text(blocks, position + 1);
    if (counts_parts(number->counts) && may_be_chapter) // "Book One / Salt"
        return std::nullopt;
    return TwoLines { position, number->counts, number->number, std::move(above), styled_text::inlines_of({ line_end + 1, pieces.end() }) };
}

// Makes two headings of each, and gives the places of the numbers.
std::set<std::size_t> part_numbers_from_titles(Draft& draft)
{
    std::vector<TwoLines> found;
    std::set<std::uint32_t> numbers; // that stand without a word such as "Chapter"
    std::size_t titles = 0;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto const* heading = heading_at(draft.blocks, i);
        if (!heading || heading->level != 1)
            continue;
        ++titles;
        auto lines = read_two_lines(draft.blocks, i);
        auto const number = title_number::read(lines ? ir::plain_text(lines->above) : text_of(*heading));
        if (number && number->title.empty() && number->counts == Counts::Unsaid)
            numbers.insert(number->number);
        if (lines)
            found.push_back(std::move(*lines));
    }
    // "Seven / Days" is one title where no other number is next to it. In a document of one chapter a numeral is enough.
    std::erase_if(found, [&](TwoLines const& lines) {
        auto const is_next_to_one = numbers.contains(lines.number - 1) || numbers.contains(lines.number + 1);
        auto const is_lone_numeral = titles == 1 && read_number_alone(without_number_ending(ir::plain_text(lines.above)));
        return lines.counts == Counts::Unsaid && !is_next_to_one && !is_lone_numeral;
    });

    std::set<std::size_t> positions;
    for (auto& lines : found) {
        auto const position = lines.position + positions.size(); // each before it has become two
        heading_at(draft.blocks, position)->c = std::move(lines.above);
        draft.insert(position + 1, { ir::Heading { .c = std::move(lines.below) } });
        positions.insert(position);
    }
    return positions;
}

std::vector<NumberLine> find_number_lines(Draft& draft)
{
    auto const parted = part_numbers_from_titles(draft);
    std::vector<NumberLine> lines;
    for (std::size_t i = 0; i < draft.blocks.size(); ++i) {
        auto const* heading = heading_at(draft.blocks, i);
        auto const text = heading ? text_of(*heading) : "";
        if (auto const number = title_number::read(text); number && number->title.empty())
            lines.push_back({ i, number->counts, number->number, parted.contains(i) });
        if (parted.contains(i))
            ++i; // its title may say a number, too
    }
    auto const is_title_below = [&](NumberLine const& line) { return !counts_parts(line.counts) && is_title_line(draft, line.position + 1); };
    auto const says_year_or_time = [&](NumberLine const& line) { return is_title_below(line) && paragraph_text(draft.blocks[line.position + 1])->find_first_of("0123456789") != std::string::npos; };
    auto const say_when = 3 * std::ranges::count_if(lines, says_year_or_time) > std::ranges::count_if(lines, is_title_below);
    auto const may_be_title = [&](NumberLine const& line) { return !say_when && is_title_below(line); };
    auto const most_have_one = lines.size() > 2 && static_cast<std::size_t>(std::ranges::count_if(lines, may_be_title)) * 3 >= lines.size() * 2;
    // Below a number that stands out, its title does too: else it says when and where, or the text begins there.
    for (auto& line : lines) {
        auto const is_plain = !draft.standings[line.position].has_style && !stands_out(draft, line.position);
        line.has_title = line.has_title || is_title_heading(draft.blocks, line.position + 1, line.counts)
            || (may_be_title(line) && ((most_have_one && is_plain) || stands_out(draft, line.position + 1)));
    }
    return lines;
}

bool is_title_of(std::vector<NumberLine> const& lines, std::size_t position)
{
    return std::ranges::any_of(lines, [&](NumberLine const& line) { return line.has_title && line.position + 1 == position; });
}

// Chapters without a number among numbered ones.
std::vector<ir::Heading*> uncounted_chapters(ir::Blocks& blocks, std::vector<NumberLine> const& lines)
{
    std::vector<ir::Heading*> found;
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        auto* heading = heading_at(blocks, i);
        auto const text = heading && heading->level == 1 && heading->classes.empty() && !is_title_of(lines, i) ? text_of(*heading) : "";
        if (!text.empty() && !number_said(text) && sections::canonical_kind(text) == ir::SectionKind::Chapter)
            found.push_back(heading);
    }
    return found;
}

// Whether the book's own count gives the same numbers, once chapters without one are left out of it.
bool run_on_from_one(ir::Blocks& blocks)
{
    std::uint32_t chapters = 0, parts = 0;
    for (std::size_t i = 0; i < blocks.size(); ++i) {
        auto const* heading = heading_at(blocks, i);
        auto const text = heading && heading->level == 1 ? text_of(*heading) : "";
        if (auto const number = number_said(text); number && number->number != ++(counts_parts(number->counts) ? parts : chapters))
            return false;
    }
    return true;
}

// Where most others are "Chapter 2", or "Chapter 2: Oak" on one line, no title goes without its number.
bool most_others_say_theirs(ir::Blocks& blocks, std::vector<NumberLine> const& lines)
{
    auto const says_number = [](ir::Block const& block) {
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        auto const number = heading && heading->level == 1 ? number_said(text_of(*heading)) : std::nullopt;
        return number && !counts_parts(number->counts);
    };
    auto const joined = std::ranges::count_if(lines, [](NumberLine const& line) { return line.has_title && !counts_parts(line.counts); });
    return joined > 0 && std::ranges::count_if(blocks, says_number) > 2 * joined;
}

void join(ir::Blocks& blocks, std::size_t position, bool keeps_number)
{
    auto& number = *heading_at(blocks, position);
    auto* below = heading_at(blocks, position + 1);
    auto title = std::move(below ? below->c : std::get<ir::Para>(blocks[position + 1].kind).c);
    if (keeps_number) {
        number.c = styled_text::inlines_of(trimmed_pieces(number.c));
        number.c.push_back({ ir::Str { ends_with_any(text_of(number), U".:)–—-") ? " " : ": " } });
    } else {
        Attachments attachments;
        take_attachments(number.c, attachments);
        number.c = std::move(attachments.notes);
        for (auto const& picture : attachments.pictures)
            number.c.push_back({ ir::InlineImage { std::get<ir::Image>(picture.kind).src, "" } });
    }
    std::ranges::move(title, std::back_inserter(number.c));
    number.id = ir::slugify(ir::plain_text(number.c), "section");
    if (sections::canonical_kind(text_of(number)) != ir::SectionKind::Chapter)
        number.classes.emplace_back("chapter"); // "Chapter 9", and below it "Conclusion"
}

}

std::vector<std::string> join_numbers_and_titles(Draft& draft, Holds holds)
{
    auto const lines = find_number_lines(draft);
    std::vector<std::string> joined;
    if (std::ranges::none_of(lines, &NumberLine::has_title))
        return joined;
    auto const only_parts_count = std::ranges::all_of(lines, [](NumberLine const& line) { return counts_parts(line.counts); });
    auto const uncounted = only_parts_count ? std::vector<ir::Heading*> {} : uncounted_chapters(draft.blocks, lines);
    constexpr std::size_t fewest_of_book = 3; // beside which another document may hold the acknowledgments
    auto const is_one_of_many = holds == Holds::OneChapter && lines.size() < fewest_of_book; // and only the first could leave its number to the book
    auto const keeps_numbers = is_one_of_many || uncounted.size() > lines.size() || !run_on_from_one(draft.blocks) || most_others_say_theirs(draft.blocks, lines);
    if (!keeps_numbers)
        for (auto* heading : uncounted)
            heading->classes.emplace_back("unnumbered");

    for (auto line = lines.rbegin(); line != lines.rend(); ++line) {
        if (!line->has_title)
            continue;
        joined.push_back(text_of(*heading_at(draft.blocks, line->position)));
        join(draft.blocks, line->position, keeps_numbers);
        if (counts_parts(line->counts))
            heading_at(draft.blocks, line->position)->classes = { "part" };
        draft.take_out(line->position + 1, line->position + 2);
    }
    std::ranges::reverse(joined);
    return joined;
}

// "THE END" below the last chapter is no chapter. Where it is a paragraph already, it only gets its place in the middle back.
std::optional<std::string> take_closing_line(Draft& draft)
{
    constexpr std::string_view closing_words[] = { "theend", "end", "ende", "fin", "finis", "fine", "fim", "einde", "slut", "koniec", "konec", "конец" };
    constexpr std::uint64_t most_words_behind = 20;
    auto const closes = [&](std::string_view text) { return std::ranges::find(closing_words, letters_and_digits(text)) != std::end(closing_words); };
    auto const put_below_text = [&](std::size_t position, ir::Inlines line) {
        draft.blocks[position] = { ir::Aligned { "center", { { ir::Para { .c = std::move(line) } } } } };
        for (; std::holds_alternative<ir::PageBreak>(draft.blocks[position - 1].kind) && position > 1; --position)
            draft.take_out(position - 1, position);
    };
    std::uint64_t words_behind = 0;
    for (auto i = draft.blocks.size(); i-- > 1;) {
        auto& block = draft.blocks[i];
        auto* heading = heading_at(draft.blocks, i);
        auto const text = heading ? text_of(*heading) : paragraph_text(block).value_or("");
        auto const is_closing_line = words_behind <= most_words_behind && closes(text);
        if (heading && is_closing_line) {
            put_below_text(i, std::move(heading->c));
            return text;
        }
        if (is_closing_line && draft.standings[i].is_centred) {
            put_below_text(i, std::move(std::get<ir::Para>(block.kind).c));
            return std::nullopt;
        }
        words_behind = heading ? 0 : words_behind + ir::count_words(block);
    }
    return std::nullopt;
}

}
