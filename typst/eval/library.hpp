// The functions, constants and methods that every source knows.
#pragma once

#include "typst/model/value.hpp"

#include <string_view>

namespace folvane::typst {

Value const* library_value(std::string_view name); // null when nothing has that name

// Calls a type as a function: str(5), counter(page).
Outcome<Value> make_of_type(Type type, Arguments arguments, Caller caller);

// Calls a method: `names.first()`. Methods that change their value take it as it stands in its variable.
Outcome<Value> call_method(Value const& value, std::string_view name, Arguments arguments, Caller caller);
bool changes_its_value(std::string_view method);
Outcome<Value> call_changing_method(Value& value, std::string_view name, Arguments arguments, Caller caller);

// `width` in size.width: of a dictionary, content, a function …
Outcome<Value> field_of(Value const& value, std::string_view name, Span span, Caller caller);

}
