// "folvane-app build FOLDER": exports a book or a box set as the window's Export button does, without a window.
#pragma once

#include <filesystem>
#include <iosfwd>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::app {

bool is_build_command(std::vector<std::string> const& arguments);

// Says what it wrote and what the check found. Gives the status that the program ends with.
int run_build_command(std::vector<std::string> const& arguments, std::ostream& out, std::ostream& trouble);

// As it can be typed into a terminal: "folvane-app build '/books/The Long Road'".
std::string typed_command(std::vector<std::string> const& arguments);

// A terminal obeys control characters, and a received book may have them in any name.
std::string for_a_terminal(std::string_view text);

}
