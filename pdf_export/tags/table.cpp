// A table as a screen reader needs it: rows of cells, each of which names the headers that explain it.
#include "pdf_export/paint.hpp"
#include "pdf_export/tags/cells.hpp"

#include <algorithm>
#include <map>

namespace folvane::pdf_export::tags {

namespace {

namespace attribute = tagging::attribute;
using structure::CellKind;
using structure::TableCell;
using tagging::Rgb;
using tagging::Sides;
using Role = CellKind::Role;
using Scope = CellKind::Scope;

struct Border {
    tagging::LineStyle style = tagging::LineStyle::None;
    float thickness = 0;
    std::optional<Rgb> color = {};

    // Judged by style alone, so a stroke of thickness 0 still counts as a border.
    bool is_there() const { return style != tagging::LineStyle::None; }
};

Sides<Border> borders_of(TableCell const& cell)
{
    auto const border = [](std::optional<typst::Stroke> const& stroke) -> Border {
        if (!stroke)
            return {};
        auto const style = stroke->dash.empty() ? tagging::LineStyle::Solid : tagging::LineStyle::Dashed;
        return { style, static_cast<float>(stroke->thickness), rgb_of(stroke->paint) };
    };
    return { border(cell.borders.top), border(cell.borders.bottom), border(cell.borders.left), border(cell.borders.right) };
}

// value_of may be a pointer to a member as well as a lambda, since the algorithm invokes it as a
// projection. Value has to be named by the caller, as it can't be deduced from the borders.
template <typename Value> Sides<Value> each_side(Sides<Border> const& borders, auto value_of)
{
    Sides<Value> sides;
    std::ranges::transform(borders, sides.begin(), value_of);
    return sides;
}

// Works on one table and for one call of finish. It keeps references to the groups and slots, so
// both must outlive it.
class TableCtx {
public:
    TableCtx(Groups& groups, GroupId id, GridCtx const& slots, std::size_t number)
        : groups_(groups)
        , id_(id)
        , table_(groups[id].as<structure::Table>())
        , slots_(slots)
        , number_(number)
    {
    }

    void finish()
    {
        // This and the two header walks come before the cell tags, which read their results.
        // Columns are walked before rows, so in a cell's list the headers found along its columns
        // precede those found along its rows.
        find_shared_borders();
        for (std::uint32_t x = 0; x < table_.columns; ++x)
            find_headers(Scope::Column, table_.rows, [&](std::uint32_t y) { return slots_.at(x, y); });
        for (std::uint32_t y = 0; y < table_.rows; ++y)
            find_headers(Scope::Row, table_.columns, [&](std::uint32_t x) { return slots_.at(x, y); });
        // Replaces the TD that each cell was opened with, as only now its role, headers and
        // borders are settled.
        for (auto const cell : slots_.cells())
            groups_[cell].tag = cell_tag(cell);
        groups_[id_].tag = table_tag();
        add_rows();
    }

private:
    TableCell const& cell_of(GroupId id) const { return groups_[id].as<TableCell>(); }
    // A kind set on the cell itself wins; otherwise that of the row in which the cell begins
    // decides, also for a cell that spans several rows.
    CellKind kind_of(TableCell const& cell) const { return cell.kind.value_or(row_kind(cell.place.y)); }

    CellKind row_kind(std::uint32_t y) const
    {
        // The end is exclusive: with a header over rows 0 to 2, row 1 belongs to it and row 2 does
        // not.
        auto const holds_it = [&](structure::Rows const& rows) { return rows.begin <= y && y < rows.end; };
        auto const header = std::ranges::find_if(table_.headers, holds_it, &structure::Table::Header::rows);
        if (header != table_.headers.end())
            return { Role::Header, Scope::Column, header->level };
        return { table_.footer && holds_it(*table_.footer) ? Role::Footer : Role::Body };
    }

    tagging::TagId header_cell_id(TableCell const& cell) const
    {
        // In table 2, the cell in column 0 and row 3 gets U2x0y3. The table's number keeps ids
        // apart between tables, and the letters keep column 1, row 12 apart from column 11, row 2.
        return { "U" + std::to_string(number_) + "x" + std::to_string(cell.place.x) + "y" + std::to_string(cell.place.y) };
    }

    // What all borders have in common is said once, for the table.
    void find_shared_borders()
    {
        bool is_first = true;
        for (auto const cell : slots_.cells())
            for (auto const& border : borders_of(cell_of(cell))) {
                if (!border.is_there())
                    continue;
                // Once two borders differ, the value stays empty, because an empty optional equals
                // no thickness: 1, 2, 2 ends with nothing shared.
                shared_thickness_ = is_first || shared_thickness_ == border.thickness ? std::optional(border.thickness) : std::nullopt;
                // Empty here can mean that colors differ or that no border has one. add_borders
                // tells the two apart by looking at the sides again.
                shared_color_ = is_first || shared_color_ == border.color ? border.color : std::nullopt;
                is_first = false;
            }
    }

    // Goes along one column or one row. A cell takes, of each level, the last header that was passed.
    void find_headers(Scope scope, std::uint32_t length, auto slot_at)
    {
        // Sorted by level, so that within one walk a cell's headers are listed from the lowest
        // level number upwards.
        std::map<std::uint32_t, tagging::TagId> passed;
        for (std::uint32_t i = 0; i < length; ++i) {
            auto const slot = slot_at(i);
            // Neighbouring slots with the same cell belong to one spanning cell, which is handled
            // at its first slot only. The test for i keeps the lookup from going below 0.
            if (slot.state == GridEntry::State::Missing || (i > 0 && slot_at(i - 1).cell == slot.cell))
                continue;
            auto& headers = headers_[slot.cell];
            // A cell two columns wide is met again in the walk along its second column, so ids
            // that it already has are skipped.
            for (auto const& [level, id] : passed)
                if (std::ranges::count(headers, id) == 0)
                    headers.push_back(id);
            // Looked at only after the cell has its own list, so a header does not name itself.
            // One with scope Column counts on the walks along columns, one with Both on either
            // kind of walk.
            auto const kind = kind_of(cell_of(slot.cell));
            if (kind.role == Role::Header && (kind.scope == scope || kind.scope == Scope::Both))
                passed[kind.level] = header_cell_id(cell_of(slot.cell));
        }
    }

    tagging::Tag cell_tag(GroupId id)
    {
        using enum tagging::TableHeaderScope;
        // Indexed by the value of CellKind::Scope, so the order must match that enum.
        constexpr tagging::TableHeaderScope scopes[] = { Column, Row, Both };
        auto const& cell = cell_of(id);
        auto const kind = kind_of(cell);
        tagging::Tag tag { kind.role == Role::Header ? TagKind::TH : TagKind::TD };
        if (kind.role == Role::Header) {
            tag.attributes.insert(attribute::scope, scopes[static_cast<std::size_t>(kind.scope)]);
            tag.attributes.insert(attribute::id, header_cell_id(cell));
        }
        tag.attributes.insert(attribute::headers, headers_[id]);
        // A span of 1 is what PDF assumes when the attribute is absent, so only larger ones are
        // written.
        if (cell.place.rowspan > 1)
            tag.attributes.insert(attribute::row_span, cell.place.rowspan);
        if (cell.place.colspan > 1)
            tag.attributes.insert(attribute::col_span, cell.place.colspan);
        if (cell.fill)
            tag.attributes.set(attribute::background_color, rgb_of(*cell.fill));
        add_borders(tag.attributes, borders_of(cell));
        return tag;
    }

    void add_borders(tagging::AttributeList& attributes, Sides<Border> const& borders) const
    {
        if (std::ranges::none_of(borders, &Border::is_there))
            return;
        attributes.insert(attribute::border_style, each_side<tagging::LineStyle>(borders, &Border::style));
        // Left out when the table's own tag already states the thickness for all borders.
        if (!shared_thickness_)
            attributes.insert(attribute::border_thickness, each_side<float>(borders, &Border::thickness));
        // Written only if some side has a color. The attribute needs a value for each side, so
        // sides without one get a default Rgb.
        if (!shared_color_ && std::ranges::any_of(borders, [](Border const& border) { return border.color.has_value(); }))
            attributes.insert(attribute::border_color, each_side<Rgb>(borders, [](Border const& border) { return border.color.value_or(Rgb {}); }));
    }

    tagging::Tag table_tag() const
    {
        tagging::Tag tag { TagKind::Table };
        tag.attributes.set(attribute::summary, table_.summary);
        // The attribute holds one value per side, hence the same one four times.
        if (auto const thickness = shared_thickness_)
            tag.attributes.insert(attribute::border_thickness, { *thickness, *thickness, *thickness, *thickness });
        if (auto const color = shared_color_)
            tag.attributes.insert(attribute::border_color, { *color, *color, *color, *color });
        return tag;
    }

    std::vector<TagKind> parts_of_rows() const
    {
        std::vector<TagKind> parts;
        for (std::uint32_t y = 0; y < table_.rows; ++y) {
            auto const role = row_kind(y).role;
            // Only header rows without a gap from the top form the THead. Header, header, body,
            // header, footer gives THead twice, TBody twice, then TFoot. The test for row 0 also
            // keeps back() from being called on an empty list.
            auto const leads = role == Role::Header && (y == 0 || parts.back() == TagKind::THead);
            parts.push_back(leads ? TagKind::THead : (role == Role::Footer ? TagKind::TFoot : TagKind::TBody));
        }
        return parts;
    }

    void add_rows()
    {
        auto const parts = parts_of_rows();
        // If all rows are body rows, they hang directly in the table, without a TBody around them.
        auto const has_parts = std::ranges::any_of(parts, [](TagKind part) { return part != TagKind::TBody; });
        auto holder = id_;
        for (std::uint32_t y = 0; y < table_.rows; ++y) {
            // A part is opened whenever the kind changes from one row to the next, so neighbouring
            // rows of one kind share it.
            if (has_parts && (y == 0 || parts[y] != parts[y - 1]))
                holder = groups_.generate(parts[y], id_);
            auto const row = groups_.generate(TagKind::TR, holder);
            for (std::uint32_t x = 0; x < table_.columns; ++x) {
                // A cell is hung in only where its slot has the state Cell, so a spanning cell
                // appears once. A missing slot gets an empty TD, which keeps the cells after it in
                // their columns.
                if (auto const& slot = slots_.at(x, y); slot.state == GridEntry::State::Cell)
                    groups_.push_child(row, slot.cell);
                else if (slot.state == GridEntry::State::Missing)
                    groups_.generate(TagKind::TD, row);
            }
        }
    }

    Groups& groups_;
    GroupId id_;
    structure::Table const& table_;
    GridCtx const& slots_;
    std::size_t number_;
    // Both stay empty if the table has no borders.
    std::optional<float> shared_thickness_;
    std::optional<Rgb> shared_color_;
    std::map<GroupId, std::vector<tagging::TagId>> headers_; // by cell
};

}

void finish_table(Groups& groups, GroupId table, GridCtx const& slots, std::size_t number) { TableCtx(groups, table, slots, number).finish(); }

}
