// Writing down how a book is printed, and what it sells for.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "folvane/printing/press.hpp"

namespace folvane::gui::server {

struct BookContext;

// The list price, or one of the choices that the book's press offers. An empty price takes it out.
Result<Json> set_production_value(BookContext& context, std::string_view key, std::string_view value);

struct ProductionValue {
    std::string key;
    std::string value; // what the book is priced with
    std::vector<press::Choice> choices;
    bool assumed; // the book didn't choose it
};
// Provider, market, binding and paper, as far as there is anything to choose.
std::vector<ProductionValue> production_values(press::Production const& production, bool has_colour);

}
