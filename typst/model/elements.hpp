// The tables of elements: for each, a row for every parameter. Calling an element's function, set rules, messages about
// wrong values and asking an element for its fields all read the same table.
#pragma once

#include "typst/model/content.hpp"
#include "typst/model/settings.hpp"
#include "typst/model/value.hpp"

#include <memory>
#include <optional>
#include <span>
#include <string_view>

namespace folvane::typst {

struct ElementTable {
    std::string_view name; // in the source: "block", "table.cell"
    std::string_view noun; // in messages: "the page", "a block"
    Outcome<Value> (*call)(Arguments const& arguments) = nullptr; // null: it only has settings
    Outcome<std::shared_ptr<Change const>> (*set)(Arguments const& arguments) = nullptr; // null: there are no settings for all of them
};

ElementTable const& table_of(Node const& node);
std::span<ElementTable const* const> named_elements(); // all that the source can name
ElementTable const* find_element(std::string_view name); // null when it isn't among them

Function element_function(ElementTable const& table);

// What code reads of an element: its fields by their names, and its label.
std::optional<Value> field(Content const& content, std::string_view name);
Dictionary fields(Content const& content);
Dictionary fields(Change const& change); // the settings it makes; none for show rules

void measure_node(Node& node); // its hash and its depth, from the element and label it has

}
