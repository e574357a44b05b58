/*
 * Turns the attributes of a tag into entries of its structure element's dictionary.
 * write_attributes puts those the element owns straight into that dictionary and gathers the rest
 * by owner in the array under A. Both go through add_owned, which drops what the version of the
 * file doesn't know and has Written turn each value into an object. The entries keep the order of
 * the tag's own list.
 */
#include "base/internal_fault.hpp"
#include "pdf_builder/interchange/tagging/structure_tree.hpp"
#include "pdf_builder/serialize.hpp"

#include <algorithm>

namespace folvane::pdf_builder::interchange::tagging {

namespace {

using object::Array;
using object::Dictionary;
using object::Name;
using object::Value;

// The enumerator's number is the index into the names, unchecked, so each list below must keep the
// order of its enum and cover it: ListNumbering::Decimal is 4 and gives the fifth name.
Value name_of(auto value, std::initializer_list<char const*> names) { return Name { names.begin()[static_cast<std::size_t>(value)] }; }

struct Written { // each kind of value as the file has it
    serialize::SerializeContext const& context;

    Value operator()(std::string const& text) const { return object::TextString { text }; }
    Value operator()(std::uint32_t number) const { return number; }
    Value operator()(float number) const { return number; }
    Value operator()(TagId const& id) const { return object::ByteString { id.bytes }; }
    Value operator()(Rgb color) const { return list(graphics::color::components(color)); }
    Value operator()(ListNumbering value) const
    {
        return name_of(value, { "None", "Disc", "Circle", "Square", "Decimal", "LowerRoman", "UpperRoman", "LowerAlpha", "UpperAlpha" });
    }
    Value operator()(TableHeaderScope value) const { return name_of(value, { "Row", "Column", "Both" }); }
    Value operator()(Placement value) const { return name_of(value, { "Block", "Inline", "Before", "Start", "End" }); }
    Value operator()(WritingMode value) const { return name_of(value, { "LrTb", "RlTb", "TbRl" }); }
    Value operator()(LineStyle value) const
    {
        return name_of(value, { "None", "Hidden", "Solid", "Dashed", "Dotted", "Double", "Groove", "Ridge", "Inset", "Outset" });
    }
    Value operator()(TextAlign value) const { return name_of(value, { "Start", "Center", "End", "Justify" }); }
    Value operator()(BlockAlign value) const { return name_of(value, { "Before", "Middle", "After", "Justify" }); }
    Value operator()(InlineAlign value) const { return name_of(value, { "Start", "Center", "End" }); }
    Value operator()(NamedLineHeight value) const { return name_of(value, { "Normal", "Auto" }); }
    Value operator()(TextDecorationType value) const { return name_of(value, { "None", "Underline", "Overline", "LineThrough" }); }

    Value operator()(GlyphOrientationVertical angle) const
    {
        return angle == GlyphOrientationVertical::Auto ? Value(Name { "Auto" }) : Value(static_cast<int>(angle));
    }

    Value operator()(BBox const& box) const
    {
        if (box.page_index >= context.pages.size())
            throw InternalFault("The tag tree has a box on page " + std::to_string(box.page_index + 1) + ", which the document doesn't have.");
        // The box counts down from the top of the page, the file up from the bottom: an edge 100
        // below the top of a page 800 high lands at 700.
        auto rect = geom::mapped(box.rect, geom::flip(context.pages[box.page_index].settings.surface_size.height));
        return Array { rect.left, rect.top, rect.right, rect.bottom };
    }

    // Four equal sides shrink to one value: a padding of 2, 2, 2, 2 becomes 2, while 2, 2, 4, 4
    // stays an array in the order of Sides.
    template <typename Side> Value operator()(Sides<Side> const& sides) const
    {
        return std::ranges::count(sides, sides[0]) == 4 ? (*this)(sides[0]) : list(sides);
    }
    template <typename Entry> Value operator()(std::vector<Entry> const& entries) const { return list(entries); }
    // The whole AttributeValue enters here too, so one that holds a LineHeight or ColumnLengths
    // passes through twice.
    template <typename... Kinds> Value operator()(std::variant<Kinds...> const& either) const { return std::visit(*this, either); }

    Value list(auto const& entries) const
    {
        Array values;
        for (auto const& entry : entries)
            values.push_back((*this)(entry));
        return values;
    }
};

void add_owned(Dictionary& dictionary, Owner owner, Tag const& tag, serialize::SerializeContext const& context)
{
    for (auto const& [key, value] : tag.attributes.all()) {
        // Keys are compared by address. The tree writer puts the id under ID and the level into
        // the role's name, so neither may be written again here.
        bool stands_elsewhere = key == &attribute::id.key || key == &attribute::heading_level.key;
        if (key->owner == owner && !stands_elsewhere && !context.is_before(key->since))
            dictionary.add(key->name, Written { context }(value));
    }
}

}

void write_attributes(Dictionary& element, Tag const& tag, serialize::SerializeContext& context)
{
    if (tag.attributes.all().empty())
        return;
    // Without its scope a header is taken for that of its column.
    auto const* scope = tag.attributes.get(attribute::scope);
    // add_owned leaves the scope out of such a file without a word, so the loss is registered
    // here; the writing goes on.
    if (scope && *scope == TableHeaderScope::Row && context.is_before(attribute::scope.key.since))
        context.register_validation_error({ configure::Problem::VersionTooLow, tag.location, configure::VersionFeature::TableHeaderScope });

    add_owned(element, Owner::Element, tag, context);
    Array owners;
    for (auto [owner, name] : { std::pair(Owner::List, "List"), { Owner::Table, "Table" }, { Owner::Layout, "Layout" } }) {
        Dictionary owned { { "O", Name { name } } };
        add_owned(owned, owner, tag, context);
        // O is there from the start, so a size of 1 means that nothing of this owner was left. A
        // header cell with only a scope gets no Table dictionary in a PDF 1.4 file.
        if (owned.entries().size() > 1)
            owners.push_back(std::move(owned));
    }
    if (!owners.empty())
        element.add("A", std::move(owners));
}

}
