/*
 * Puts names and numbers into the form that findings show.
 */
#include "folvane/release/check/words.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::check {

std::string QuotedName::operator()(std::string_view name) const
{
    if (name.contains('\'') && !name.contains('"'))
        return filled("\"{}\"", name);
    // Backslashes are doubled first. The other way round, those just put before the quotes would
    // be doubled too.
    return filled("'{}'", replace_all(replace_all(name, "\\", "\\\\"), "'", "\\'"));
}

std::string first_three(std::vector<std::string> names)
{
    names.resize(std::min<std::size_t>(names.size(), 3));
    return join(names, ", ");
}

// The limit comes before the cast, which is undefined for a double out of range. NaN fails the
// comparison and gives 0.
static std::uint32_t held_in_range(double whole) { return whole > 0 ? static_cast<std::uint32_t>(std::min<double>(whole, UINT32_MAX)) : 0; }

std::uint32_t nearest_whole(double number) { return held_in_range(std::round(number)); }
std::uint32_t next_whole(double number) { return held_in_range(std::ceil(number)); }

}
