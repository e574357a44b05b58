// Things that stand side by side: stacks, grids and tables. A row is one frame, so that pages end between rows.
#include "typst/layout/asker.hpp"
#include "typst/layout/composer.hpp"
#include "typst/layout/frames.hpp"

#include <algorithm>
#include <cmath>
#include <utility>

namespace folvane::typst {

struct Composer::Cells {
    struct Line { // above a row, or below the last
        std::size_t row = 0;
        Stroke stroke = {};
    };
    std::vector<element::Track> columns = {}, rows = {}; // none stated: automatic
    double column_gap = 0, row_gap = 0;
    std::vector<std::pair<Content, Styles>> cells = {}; // row by row
    double left = 0, top = 0, right = 0, bottom = 0; // room inside of each
    std::vector<Line> lines = {};
    std::size_t head_rows = 0; // these are shown again on each page on which the table goes on
    std::optional<Stroke> border = {}; // round each

    // A line at this height of a frame, midway between the words of two rows.
    Item rule(Line const& line, double width, double y) const
    {
        return { { 0, y + (top - bottom) / 2 }, ShapeItem { .shape = typst::Line { { width, 0 } }, .stroke = line.stroke } };
    }
};

namespace {

constexpr int deepest_tables = 8;
constexpr double largest_whole = 1.0 / 3; // of a page: a larger table goes on overleaf rather than leave the page empty

bool holds_only_pictures(Frame const& frame)
{
    auto const is_picture = [](Item const& placed) {
        auto const* group = std::get_if<Group>(&placed.kind);
        return group ? holds_only_pictures(*group->frame) : std::holds_alternative<ImageItem>(placed.kind);
    };
    return !frame.items.empty() && std::ranges::all_of(frame.items, is_picture);
}

// The column that holds these children wants at least this much: its longest word. Pictures shrink with it.
double narrowest(Children const& children, Workshop& workshop)
{
    auto widest = 0.0, around = 0.0;
    std::vector<double> sides;
    for (auto const& child : children) {
        if (auto const* open = std::get_if<OpenChild>(&child.kind)) {
            sides.push_back(open->left + open->right);
            around += sides.back();
            widest = std::max(widest, open->width.value_or(0));
        } else if (std::holds_alternative<CloseChild>(child.kind)) {
            around -= sides.back();
            sides.pop_back();
        } else if (auto const* text = std::get_if<TextChild>(&child.kind)) {
            widest = std::max(widest, around + widest_word(*text->paragraph, workshop.world));
        } else if (auto const* frame = std::get_if<FrameChild>(&child.kind); frame && !holds_only_pictures(*frame->frame)) {
            widest = std::max(widest, around + frame->frame->size.width);
        }
    }
    return widest;
}

double sum(std::vector<double> const& lengths, double gap)
{
    auto total = gap * static_cast<double>(std::max<std::size_t>(lengths.size(), 1) - 1);
    for (auto const length : lengths)
        total += length;
    return total;
}

// Where not all columns get what they want, the modest ones do: only the wide ones give way, down to one width for all of
// them, or to their longest word.
std::vector<double> fair_widths(std::vector<double> const& least, std::vector<double> const& natural, double room)
{
    if (sum(natural, 0) <= room)
        return natural;
    if (sum(least, 0) > room && room > 0) // long words have to break, for off the paper they would be lost
        return fair_widths(std::vector<double>(least.size()), least, room);
    auto widths = natural;
    auto limit_to = [&](double limit) {
        for (std::size_t i = 0; i < widths.size(); ++i)
            widths[i] = std::max(least[i], std::min(natural[i], limit));
    };
    auto low = 0.0, high = std::ranges::max(natural);
    for (auto step = 0; step < 50; ++step) {
        auto const limit = (low + high) / 2;
        limit_to(limit);
        (sum(widths, 0) > room ? high : low) = limit;
    }
    limit_to(low);
    return widths;
}

// How many lines all rows have together in columns of these widths.
double count_lines(std::vector<double> const& words, std::vector<double> const& widths, std::vector<double> const& around)
{
    constexpr double filled = 0.95; // of a ragged line
    constexpr double rounding = 0.001;
    auto const short_text = sum(widths, 0) / 4; // a date or a name, which had better stay in one line
    auto total = 0.0;
    for (std::size_t row = 0; row < words.size(); row += widths.size()) {
        auto lines = 1.0;
        for (auto i = row; i < std::min(row + widths.size(), words.size()); ++i)
            if (auto const width = widths[i - row] - around[i - row]; words[i] > width + rounding && width > 0)
                lines = std::max(lines, std::ceil(words[i] / (filled * width)) + (words[i] < short_text ? 1 : 0));
        total += lines;
    }
    return total;
}

// Columns share the room so that the table gets short: long texts may take from names and headings, which then have two lines.
std::vector<double> shared_widths(std::vector<double> least, std::vector<double> const& words, std::vector<double> const& around, double room)
{
    auto natural = around;
    for (std::size_t i = 0; i < words.size(); ++i)
        natural[i % natural.size()] = std::max(natural[i % natural.size()], words[i] + around[i % natural.size()]);
    for (std::size_t i = 0; i < least.size(); ++i)
        least[i] += around[i];
    auto const fair = fair_widths(least, natural, room);
    auto const free = room - sum(least, 0), wanted = sum(natural, 0) - sum(least, 0);
    if (free <= 0 || wanted <= free)
        return fair;
    auto best = fair;
    auto fewest = count_lines(words, fair, around);
    for (auto const part : { 0.25, 0.5, 0.75, 1.0 }) {
        auto widths = fair;
        for (std::size_t i = 0; i < widths.size(); ++i)
            widths[i] += part * (least[i] + (natural[i] - least[i]) * free / wanted - fair[i]);
        if (auto const lines = count_lines(words, widths, around); lines < fewest) {
            fewest = lines;
            best = std::move(widths);
        }
    }
    return best;
}

// Gives tracks that count in shares what the others have left.
void share_out(std::vector<element::Track> const& tracks, std::vector<double>& lengths, double room)
{
    auto total = 0.0;
    for (auto const& track : tracks)
        if (auto const* share = std::get_if<Fraction>(&track))
            total += share->value;
    for (std::size_t i = 0; i < lengths.size() && i < tracks.size(); ++i)
        if (auto const* share = std::get_if<Fraction>(&tracks[i]))
            lengths[i] = total > 0 ? std::max(0.0, room) * share->value / total : 0;
}

}

// Columns that state no width are as wide as their widest cell, as far as there is room.
std::vector<double> Composer::column_widths(Cells& cells)
{
    auto const count = cells.columns.size();
    auto words = std::vector<double>(cells.cells.size()); // of each cell, in one line
    auto longest_word = std::vector<double>(count), widths = longest_word, around = longest_word;
    Trial trial(stage_);
    for (std::size_t i = 0; i < cells.cells.size(); ++i) {
        auto const column = i % count;
        if (!std::holds_alternative<Auto>(cells.columns[column]))
            continue;
        auto const& [content, styles] = cells.cells[i];
        auto const children = trial.set(content, styles, { endless, region_.height });
        words[i] = natural_size(children).width;
        longest_word[column] = std::max(longest_word[column], narrowest(children, stage_.workshop));
        around[column] = cells.left + cells.right;
    }
    for (std::size_t i = 0; i < count; ++i)
        if (auto const* length = std::get_if<Relative>(&cells.columns[i]))
            widths[i] = in_width(*length);

    // Columns draw together before any word has to break.
    auto const room = region_.width - sum(widths, cells.column_gap);
    if (auto const left_over = room - sum(longest_word, 0), beside = sum(around, 0); left_over < beside) {
        auto const share = std::max(left_over / beside, 0.25);
        cells.left *= share;
        cells.right *= share;
        std::ranges::for_each(around, [&](double& sides) { sides *= share; });
    }
    auto const shared = shared_widths(longest_word, words, around, room);
    for (std::size_t i = 0; i < count; ++i)
        if (std::holds_alternative<Auto>(cells.columns[i]))
            widths[i] = shared[i];
    if (std::isfinite(region_.width))
        share_out(cells.columns, widths, region_.width - sum(widths, cells.column_gap));
    return widths;
}

// Only rows of stated height or share are settled here; the others are as high as their highest cell (0 until then).
std::vector<double> Composer::row_heights(Cells const& cells, std::vector<double> const& widths)
{
    auto const count = cells.columns.size();
    auto heights = std::vector<double>((cells.cells.size() + count - 1) / count);
    auto const shares = std::ranges::any_of(cells.rows, [](auto const& row) { return std::holds_alternative<Fraction>(row); });
    auto taken = heights;
    for (std::size_t row = 0; row < heights.size() && row < cells.rows.size(); ++row) {
        if (auto const* length = std::get_if<Relative>(&cells.rows[row])) {
            taken[row] = heights[row] = in_height(*length);
        } else if (shares && std::holds_alternative<Auto>(cells.rows[row])) {
            for (auto i = row * count; i < std::min((row + 1) * count, cells.cells.size()); ++i) {
                auto const inner = Region { widths[i % count] - cells.left - cells.right, region_.height };
                auto const& [content, styles] = cells.cells[i];
                taken[row] = std::max(taken[row], natural_size(try_out(stage_, content, styles, inner)).height + cells.top + cells.bottom);
            }
        }
    }
    if (shares && std::isfinite(region_.height)) {
        share_out(cells.rows, taken, region_.height - sum(taken, cells.row_gap));
        for (std::size_t row = 0; row < heights.size() && row < cells.rows.size(); ++row)
            if (std::holds_alternative<Fraction>(cells.rows[row]))
                heights[row] = taken[row];
    }
    return heights;
}

StackedFrame Composer::row_frame(Cells const& cells, std::size_t row, std::vector<double> const& widths, double height)
{
    auto const count = cells.columns.size();
    auto const begin = row * count, end = std::min(begin + count, cells.cells.size());
    auto const stated = height > 0;
    auto const around = cells.top + cells.bottom;
    std::vector<Children> contents;
    for (auto i = begin; i < end; ++i) {
        auto const inner = Region { widths[i - begin] - cells.left - cells.right, stated ? height - around : region_.height };
        contents.push_back(children_of(cells.cells[i].first, cells.cells[i].second, inner));
        break_lines(contents.back(), stage_.workshop);
        if (!stated)
            height = std::max(height, natural_size(contents.back()).height + around);
    }

    auto frame = Frame { { sum(widths, cells.column_gap), height } };
    StackedFrame result;
    auto x = 0.0;
    for (std::size_t i = 0; i < contents.size(); ++i) {
        auto const left = right_to_left() ? frame.size.width - x - widths[i] : x;
        auto cell = stacked(contents[i], widths[i] - cells.left - cells.right, height - around);
        auto const at = Point { left + cells.left, cells.top };
        if (cells.border)
            frame.items.push_back({ { left, 0 }, ShapeItem { .shape = typst::Rect { { widths[i], height } }, .stroke = cells.border } });
        frame.items.push_back({ at, Group { std::move(cell.frame) } });
        for (auto& rider : cell.riders)
            result.riders.push_back({ std::move(rider.rider), { rider.at.x + at.x, rider.at.y + at.y } });
        x += widths[i] + cells.column_gap;
    }
    auto const is_last = end == cells.cells.size();
    for (auto const& line : cells.lines)
        if (line.row == row || (is_last && line.row > row))
            frame.items.push_back(cells.rule(line, frame.size.width, line.row == row ? 0 : height));
    result.frame = std::make_shared<Frame const>(std::move(frame));
    return result;
}

// The head as later pages show it, with the rule below it.
std::shared_ptr<Frame const> Composer::page_head(Cells const& cells, Children const& rows)
{
    auto head = Frame {};
    for (auto const& row : rows) {
        auto const& frame = std::get<FrameChild>(row.kind).frame;
        head.items.push_back({ { 0, head.size.height }, Group { without_marks(frame) } });
        head.size = { frame->size.width, head.size.height + frame->size.height };
    }
    for (auto const& line : cells.lines)
        if (line.row == rows.size())
            head.items.push_back(cells.rule(line, head.size.width, head.size.height));
    return std::make_shared<Frame const>(std::move(head));
}

void Composer::set_cells(Cells cells)
{
    // Each is measured before it is set, and so are those inside of it: the work doubles with every level.
    if (stage_.too_deep(stage_.tables, deepest_tables, content_->span, "More than 8 tables lie one in another here."))
        return;
    ++stage_.tables;
    begin_block();
    auto const widths = column_widths(cells);
    auto const heights = row_heights(cells, widths);
    auto const between = SoftSpace { SoftSpace::Kind::Own, cells.row_gap };
    Children rows;
    auto height = 0.0;
    std::shared_ptr<Frame const> head;
    for (std::size_t row = 0; row < heights.size(); ++row) {
        if (row > 0 && row == cells.head_rows)
            head = page_head(cells, rows);
        auto [frame, riders] = row_frame(cells, row, widths, heights[row]);
        height += frame->size.height + cells.row_gap;
        auto const has_room = head && head->size.height + frame->size.height <= region_.height;
        // A head and its first two rows stand together, and so do the last two: no page holds “Total” alone.
        auto const holds = row + 1 < heights.size() && (row < 2 || row + 2 == heights.size());
        auto const has_rule = row == 0 || cells.border || std::ranges::count(cells.lines, row, &Cells::Line::row) > 0;
        auto child = FrameChild { std::move(frame), share_of_width(), between, between, std::move(riders), holds, has_rule ? 0 : cells.top };
        if (has_room)
            child.page_head = head;
        rows.push_back({ std::move(child), stage_.record.last_element });
    }
    auto const is_small = height <= largest_whole * region_.height;
    add_container({ .above = paragraph_space(), .below = paragraph_space(), .breakable = !is_small }, std::move(rows));
    --stage_.tables;
}

void Composer::set(element::Grid const& grid)
{
    auto cells = Cells {
        .columns = grid.columns,
        .rows = grid.rows,
        .column_gap = in_width(grid.column_gutter),
        .row_gap = in_height(grid.row_gutter),
    };
    if (cells.columns.empty())
        cells.columns = { Fraction { 1 } };
    for (auto const& child : grid.children)
        cells.cells.push_back({ child, styles_ });
    set_cells(cells);
}

void Composer::set(element::Table const& table)
{
    auto cells = Cells { .columns = table.columns, .border = shape_stroke(table.stroke, false) };
    if (cells.columns.empty())
        cells.columns = { Auto {} };
    auto side = [&](std::optional<Relative> const& length) { return length ? in_width(*length) : 5; };
    cells.left = side(table.inset.left);
    cells.right = side(table.inset.right);
    cells.top = side(table.inset.top);
    cells.bottom = side(table.inset.bottom);
    auto const count = cells.columns.size();
    auto add_cell = [&](Content const& cell) {
        auto const column = cells.cells.size() % count;
        auto const& align = table.align;
        auto const styles = align.empty() ? styles_ : aligned(align[std::min(column, align.size() - 1)]);
        auto const* stated = cell->as<element::TableCell>();
        cells.cells.push_back({ stated ? stated->body : cell, styles });
    };
    for (auto const& child : table.children) {
        if (auto const* line = child->as<element::TableLine>()) {
            auto const next_row = (cells.cells.size() + count - 1) / count;
            auto const row = line->y ? static_cast<std::size_t>(std::max<std::int64_t>(*line->y, 0)) : next_row;
            cells.lines.push_back({ row, *shape_stroke(line->stroke.value_or(StrokeSetting {}), false) });
        } else if (auto const* header = child->as<element::TableHeader>()) {
            std::ranges::for_each(header->cells, add_cell);
            cells.head_rows = (cells.cells.size() + count - 1) / count;
        } else {
            add_cell(child);
        }
    }
    set_cells(cells);
}

void Composer::set(element::TableCell const& cell)
{
    enter(cell.body, styles_);
}

void Composer::set(element::TableHeader const& header)
{
    enter(make_sequence(header.cells), styles_);
}

void Composer::set(element::Stack const& stack)
{
    auto const across = stack.direction == Direction::LeftToRight || stack.direction == Direction::RightToLeft;
    auto const spacing = stack.spacing.value_or(Relative {});
    auto children = stack.children;
    if (stack.direction == Direction::RightToLeft || stack.direction == Direction::BottomToTop)
        std::ranges::reverse(children);

    // Every child counts its shares of the whole width, and stands where its alignment puts it beside the largest.
    std::vector<Children> contents;
    auto largest = Size {};
    auto sizes = std::vector<Size>();
    for (auto const& child : children) {
        contents.push_back(children_of(child, styles_, region_));
        break_lines(contents.back(), stage_.workshop);
        sizes.push_back(natural_size(contents.back()));
        largest = { std::max(largest.width, sizes.back().width), std::max(largest.height, sizes.back().height) };
    }
    auto frame = Frame {};
    auto result = StackedFrame {};
    auto at = Point {};
    for (std::size_t i = 0; i < contents.size(); ++i) {
        auto child = across ? stacked(contents[i], sizes[i].width, largest.height) : stacked(contents[i], largest.width);
        frame.size = { at.x + child.frame->size.width, at.y + child.frame->size.height };
        for (auto& rider : child.riders)
            result.riders.push_back({ std::move(rider.rider), { rider.at.x + at.x, rider.at.y + at.y } });
        frame.items.push_back({ at, Group { std::move(child.frame) } });
        (across ? at.x : at.y) += across ? sizes[i].width + in_width(spacing) : sizes[i].height + in_height(spacing);
    }
    result.frame = std::make_shared<Frame const>(std::move(frame));
    add_frame(std::move(result));
}

}
