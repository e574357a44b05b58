// How findings write names and numbers. The words are exact: fixes are chosen by them, and the review compares them.
#pragma once

#include "base/fill.hpp"
#include "base/number.hpp"
#include "base/text.hpp"

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::check {

// A name in single quotes, or in double ones when that spares an escape. Keys and patterns take folvane::quoted.
// An object and no function: a call with a std::string would reach std::quoted instead.
struct QuotedName {
    std::string operator()(std::string_view name) const;
};
inline constexpr QuotedName quoted;

std::string first_three(std::vector<std::string> names); // joined by commas

// Pixels, or pixels to the inch. Whatever a book's lengths come to, these are whole numbers.
std::uint32_t nearest_whole(double number);
std::uint32_t next_whole(double number);

}
