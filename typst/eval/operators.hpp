// What + - * / and the comparisons make of two values.
#pragma once

#include "base/result.hpp"
#include "typst/model/value.hpp"
#include "typst/syntax/tree.hpp"

#include <compare>

namespace folvane::typst {

Result<Value> operate(syntax::Operator operation, Value const& left, Value const& right);
Result<Value> negate(Value const& value);
Result<std::partial_ordering> compare(Value const& left, Value const& right);

}
