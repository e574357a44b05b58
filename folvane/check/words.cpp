/*
 * Quotes names, shortens paths and lists, and rounds numbers into 32 bits.
 */
#include "folvane/check/words.hpp"

#include <algorithm>
#include <cmath>

namespace folvane::check {

std::string QuotedName::operator()(std::string_view name) const
{
    if (name.contains('\'') && !name.contains('"'))
        return filled("\"{}\"", name);
    // Backslashes are doubled first, or those put before the quotes would be doubled too.
    return filled("'{}'", replace_all(replace_all(name, "\\", "\\\\"), "'", "\\'"));
}

std::string shown_path(std::filesystem::path const& book_folder, std::string_view path)
{
    auto const from_folder = std::filesystem::path(path).lexically_normal().lexically_relative(book_folder.lexically_normal());
    // A path outside the folder is shown as it was given.
    return from_folder.empty() || *from_folder.begin() == ".." ? std::string(path) : from_folder.string();
}

std::string first_three(std::vector<std::string> names)
{
    names.resize(std::min<std::size_t>(names.size(), 3));
    return join(names, ", ");
}

// NaN fails the comparison and gives 0; the upper bound matters because converting a double that
// doesn't fit is undefined.
static std::uint32_t held_in_range(double whole) { return whole > 0 ? static_cast<std::uint32_t>(std::min<double>(whole, UINT32_MAX)) : 0; }

std::uint32_t nearest_whole(double number) { return held_in_range(std::round(number)); }
std::uint32_t next_whole(double number) { return held_in_range(std::ceil(number)); }

}
