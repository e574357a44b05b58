/*
 * Measures a column in one go and then answers questions about its lines without setting it again.
 * A first pass turns the strips with ink into rows and gathers these into passages; a second hands
 * the notes of tied rows to the last of them and sums their heights. Lookups then go by Spot,
 * which also covers paragraphs set a line shorter or longer. Passages are searched by the address
 * of their child, so the strips must come in the order in which their children lie in memory.
 */
#include "typst/layout/galley.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

namespace folvane::typst {

namespace {

// For a line more of white around quotations, headings and scene breaks, and between paragraphs that stand apart anyway.
constexpr double around_block_charge = 60, between_paragraphs_charge = 300;

bool holds(Frame const& frame, bool (*is_wanted)(Item const&))
{
    return std::ranges::any_of(frame.items, [&](Item const& item) {
        auto const* group = std::get_if<Group>(&item.kind);
        return group ? holds(*group->frame, is_wanted) : is_wanted(item);
    });
}

bool is_read(Item const& item) { return std::holds_alternative<TextItem>(item.kind) || std::holds_alternative<ImageItem>(item.kind); }

bool has_letters(Item const& item)
{
    auto const* text = std::get_if<TextItem>(&item.kind);
    return text && std::ranges::any_of(characters_of(text->text), is_letter);
}

// What the containers around a strip mean for a page that begins with it.
void look_around(Column const& column, std::size_t index, std::optional<std::size_t> ink_before, Progress& progress, Galley::Row& row)
{
    // Climbs from the innermost container to the outermost. One that already held the ink before
    // would be cut by a page break here, so its lead counts as lost; one that begins after that
    // ink can set after_break instead.
    auto const& strip = column.strips[index];
    if (strip.container == 0)
        return;
    for (auto id = strip.container; id != 0; id = column.containers[id].parent) {
        auto const& container = column.containers[id];
        if (ink_before && container.first <= *ink_before)
            row.lead += container.lead;
        else
            row.after_break |= container.last > 0;
    }
    progress.page_begin = with_space_above(column, 0, index);
    row.head = stacked_height(column, *progress.page_begin, index + 1, progress) - strip.height;
    row.padding = column.containers[strip.container].bottoms;
}

// Names stand above the speeches. There the white is everywhere the same, and more of it would be seen at once.
bool is_play(Column const& column)
{
    constexpr int fewest_names = 3;
    return std::ranges::count_if(column.containers, [&](Container const& container) {
        return container.depth == 1 && container.open->sticky && !container.open->height && column.strips[container.first].text_line;
    }) >= fewest_names;
}

bool stands_in(Column const& column, Strip const& strip, bool (*is_wanted)(OpenChild const&))
{
    for (auto id = strip.container; id != 0; id = column.containers[id].parent)
        if (is_wanted(*column.containers[id].open))
            return true;
    return false;
}

bool is_centred(Strip const& strip) // as marks between scenes are
{
    auto const* text = std::get_if<TextChild>(&strip.child->kind);
    return text && text->paragraph->alignment == Side::Center;
}

bool fills_its_line(Strip const& strip)
{
    constexpr double nearly = 0.98;
    return strip.text_line && strip.text_line->width > nearly * std::get<TextChild>(strip.child->kind).width;
}

bool begins_unseen(Strip const& strip) // overleaf, when the page before ends in a full line
{
    auto const* text = std::get_if<TextChild>(&strip.child->kind);
    return text && strip.line == 0 && text->paragraph->first_line_indent == 0 && text->paragraph->begins_at_start();
}

bool is_verse(Strip const& strip)
{
    auto const* text = std::get_if<TextChild>(&strip.child->kind);
    return text && text->paragraph->hanging_indent > 0;
}

// In a poem of which each line is a paragraph, more white would begin a stanza.
bool is_single_line(Strip const& strip)
{
    auto const* text = std::get_if<TextChild>(&strip.child->kind);
    return text && text->lines->size() == 1 && !fills_its_line(strip);
}

// What happens on the stage, set in the middle between two speeches. The next one stands just as far from its neighbours.
bool is_direction(Column const& column, std::size_t index)
{
    auto const& strip = column.strips[index];
    auto const is_caption = column.strips[index - strip.line].tie != Tie::Loose;
    return is_centred(strip) && !is_caption && holds(*ink_frame(strip), has_letters);
}

// The order of the cases matters. Two strips of verse give 0 even across a scene break; then
// different outermost containers, or a scene break, give 60. What is left shares one outermost
// container, which gives 0, or stands in none, which gives 300 unless both are single lines.
double charge_for_white(Column const& column, std::size_t above, std::size_t below, bool ends_scene)
{
    auto const outermost = [&](std::size_t strip) {
        auto id = column.strips[strip].container;
        while (column.containers[id].depth > 1)
            id = column.containers[id].parent;
        return id;
    };
    if (is_verse(column.strips[above]) && is_verse(column.strips[below]))
        return 0; // the stanzas of a poem keep their distance
    auto const upper = outermost(above), lower = outermost(below);
    if (upper != lower || ends_scene)
        return around_block_charge;
    auto const are_lines_of_poem = is_single_line(column.strips[above]) && is_single_line(column.strips[below]);
    return upper == 0 && !are_lines_of_poem ? between_paragraphs_charge : 0;
}

void measure_notes(Galley::Row& row, TextArea const& area)
{
    if (row.called.empty())
        return;
    Foot foot(area);
    // The space around the notes is taken off both heights, so that adding up rows doesn't count
    // it again for each. The least height is asked while the foot is still empty; the infinite
    // room then lets it take the notes in full.
    row.least_notes = foot.least(row.called) - foot.around_notes();
    foot.take_new(row.called, std::numeric_limits<double>::infinity());
    row.notes = foot.height() - foot.around_notes();
}

}

Galley::Galley(Column const& column, NoteColumns& notes, TextArea const& area)
    : line_(area.grid->line)
{
    auto const line = line_;
    auto progress = Progress { .broken = std::vector<char>(column.containers.size()) };
    // Copied before look_around writes a page begin into progress, so that the pen goes on
    // measuring an unbroken column.
    auto const unbroken = progress;
    Measuring measuring { column, unbroken };
    Pen pen(column, measuring);
    rows_.reserve(column.strips.size());
    Row const nothing;
    auto lines = 0.0;
    auto white = false;
    auto const white_may_grow = !is_play(column);
    std::size_t ink_before = 0;
    for (std::size_t i = 0; i < column.strips.size(); ++i) {
        auto const& strip = column.strips[i];
        pen.reach(i);
        auto const top = pen.y;
        pen.pass(strip, strip.height);
        white |= strip.kind == Strip::Kind::Space && strip.container == 0;
        if (!strip.ink())
            continue;

        if (strip.line == 0)
            passages_.push_back({ strip.child, static_cast<std::uint32_t>(rows_.size()) });
        auto const reads = holds(*ink_frame(strip), is_read);
        auto const* above = rows_.empty() ? &nothing : &rows_.back();
        auto row = Row {
            .top = top,
            .bottom = pen.y,
            .reading_bottom = reads ? pen.y : above->reading_bottom,
            .lines_before = lines,
            .called = notes.called_by(strip),
            .reads = reads,
            .loose = strip.tie == Tie::Loose,
            .divided = strip.text_line && strip.text_line->divided,
            .full = fills_its_line(strip),
            .begins_unseen = begins_unseen(strip),
            .after_white = white,
            .after_break = white,
            .in_opening = stands_in(column, strip, is_opening),
            .is_figure = strip.height > 2 * line || stands_in(column, strip, is_title) || (white_may_grow && is_verse(strip)),
        };
        look_around(column, i, rows_.empty() ? std::nullopt : std::optional(ink_before), progress, row);
        if (above != &nothing && top - above->bottom > line) {
            // A play uses this charge too, for begins_anew and after_break; white_charge alone is
            // held back there, as it is beside stage directions and ornaments.
            auto const charge = charge_for_white(column, ink_before, i, white);
            row.begins_anew = charge == around_block_charge && !is_centred(strip);
            row.after_break |= charge == around_block_charge && column.strips[ink_before].container != 0 && !is_centred(column.strips[ink_before]);
            auto const beside_direction = is_direction(column, ink_before) || is_direction(column, i);
            if (white_may_grow && !beside_direction && row.loose && reads && above->reads) // a heading stays close to its text
                row.white_charge = charge;
        }
        rows_.push_back(std::move(row));
        auto& passage = passages_.back();
        ++passage.rows;
        // Waits for the last line, as variants_of takes the rows from first_row to the end for the
        // whole passage.
        if (strip.text_line && passage.rows == std::get<TextChild>(strip.child->kind).lines->size())
            passage.variants = variants_of(passage, column, strip.container);
        // With a grid line of 14, a picture 100 high counts as 7 lines and words 9 high as 1; an
        // ornament adds none.
        lines += reads ? std::max(1.0, std::floor(strip.height / line)) : 0;
        white = false;
        ink_before = i;
    }

    // Lines that hold together take their notes together, at the last of them.
    for (std::size_t i = 0; i < rows_.size(); ++i) {
        auto& row = rows_[i];
        if (i + 1 < rows_.size() && !rows_[i + 1].loose) {
            // Inserted in front, the notes stay in reading order, and going downwards lets them
            // travel on: if rows 5 and 6 are tied, those of row 4 end at row 6. Variants had to be
            // settled before this, while calls were still in their own rows.
            auto& below = rows_[i + 1].called;
            below.insert(below.begin(), row.called.begin(), row.called.end());
            row.called.clear();
        }
        measure_notes(row, area);
        if (i > 0)
            row.notes_before = rows_[i - 1].notes_before + rows_[i - 1].notes;
    }
}

// A line more or less must move what follows by just one line of the grid, and nothing else.
Variants const* Galley::variants_of(Passage const& passage, Column const& column, std::uint32_t container) const
{
    auto const& text = std::get<TextChild>(passage.child->kind);
    if (!text.variants || (!text.variants->shorter && !text.variants->longer))
        return nullptr;
    for (; container != 0; container = column.containers[container].parent)
        if (auto const& open = *column.containers[container].open; open.height || !open.breakable)
            return nullptr;
    // With a grid line of 14 and a leading of 4.5, a row must be 9.5 high. A row that calls a note
    // rules variants out, since another setting could move the call to a different line.
    auto const is_plain = [&](Row const& row) { return row.called.empty() && std::abs(row.bottom - row.top + text.leading - line_) < 0.001; };
    return std::all_of(rows_.begin() + passage.first_row, rows_.end(), is_plain) ? text.variants : nullptr;
}

Spot Galley::spot_of(Strip const& ink) const
{
    // The result isn't checked against the child, so the strip must be ink of the column measured
    // here. The spot is one in the ordinary setting.
    auto const passage = std::ranges::lower_bound(passages_, ink.child, {}, &Passage::child);
    return { static_cast<std::uint32_t>(passage - passages_.begin()), ink.line };
}

Galley::Row const& Galley::row(Spot spot) const
{
    auto const& passage = passages_[spot.passage];
    return rows_[passage.first_row + std::min(spot.line, passage.rows - 1)];
}

bool Galley::may_begin_page(Spot spot) const
{
    auto const below_heading = spot.line == 1 && !row(spot).loose; // which has two lines below it, however long the paragraph
    if (spot.more_lines == 0 || spot.line == 0 || below_heading)
        return row(spot).loose;
    // The rows know the ties of the ordinary setting. Another setting has a different count of
    // lines, so the rule is asked again: 5 rows with more_lines -1 are judged as 4 lines.
    return !holds_to_line_above(std::get<TextChild>(passages_[spot.passage].child->kind), spot.line, lines(spot));
}

bool Galley::ends_divided(Spot spot) const
{
    if (spot.more_lines == 0)
        return row(spot).divided;
    // The search needs divided_lines in ascending order, and a spot with more_lines other than 0
    // must belong to a passage whose variants aren't null.
    return std::ranges::binary_search(passages_[spot.passage].variants->with(spot.more_lines)->divided_lines, spot.line);
}

}
