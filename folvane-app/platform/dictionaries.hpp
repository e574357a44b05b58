// The dictionaries that spelling is checked with. A book says "en", and they are called "en_GB" or "en_US".
#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::app {

std::vector<std::string> installed_dictionaries(); // sorted

// Of the same language; best with the country that is named, else with the desktop's, else with the language's own.
std::optional<std::string> best_dictionary(std::string_view language, std::vector<std::string> const& installed, std::string_view desktop_language);

}
