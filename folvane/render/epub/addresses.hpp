// Ids, file names and addresses come from the author's text and disk, and may hold anything. These make them fit for an ebook.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::render::epub {

std::string three_digits(std::size_t number); // "007"; more when it needs them

// ASCII letters, digits and hyphens, for some readers find no file of another name: "4-die-küche" becomes "4-die-kuche", and
// "4-кухня" becomes "4". Short enough for any file system; nothing may be left.
std::string member_name(std::string_view text);

std::string element_id(std::string_view id); // without blanks

// The name itself, or "name-2", "name-3" …: the first that isn't taken.
template <typename IsTaken> std::string free_name(std::string const& name, IsTaken const& is_taken)
{
    auto free = name;
    for (int number = 2; is_taken(free); ++number)
        free = name + "-" + std::to_string(number);
    return free;
}

// "#the-storm", as an address. Some readers look for the id as it is written here, so letters of all scripts and colons stay.
std::string anchor_of(std::string_view element_id);

// A path as an address. Nothing is left that XML or CSS would need escaped.
std::string percent_encoded(std::string_view path);

// The target of a link that leaves the book; nothing when a reader couldn't or shouldn't follow it.
std::optional<std::string> outside_address(std::string_view target);

}
