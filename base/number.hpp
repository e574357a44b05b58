// Numbers as texts, and texts as numbers. The locale plays no part: a decimal point is always a point.
#pragma once

#include <cstdint>
#include <optional>
#include <string>
#include <string_view>

namespace folvane {

std::string fixed_decimals(double value, int decimals); // 1.4600
std::string shortest_decimal(double value); // the fewest digits that read back as the same number, never an exponent
std::string shortest_decimal(float value);
std::string zero_padded(std::uint64_t number, std::size_t width); // 007; more digits when it needs them
std::string json_number(double value); // as JSON writes it: 2.0, 0.00001, 1e30

// Whole texts or nothing: no white space, no "+", no "nan", nothing behind the number.
std::optional<std::int64_t> read_integer(std::string_view text);
std::optional<std::uint64_t> read_unsigned(std::string_view text);
std::optional<double> read_decimal(std::string_view text);

}
