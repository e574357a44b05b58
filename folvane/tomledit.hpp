// Changes single settings in TOML files that their author keeps by hand: comments, order and spacing stay.
#pragma once

#include "base/toml.hpp"

#include <filesystem>
#include <map>
#include <optional>
#include <string>
#include <string_view>

namespace folvane {

using TomlEdits = std::map<std::string, std::optional<TomlValue>>; // none removes the key

// The text with its edits, by rules about lines alone. It takes any text, so its result must be read before it is used;
// edit_toml_file does that.
std::string apply_toml_edits(std::string_view text, std::string_view table, TomlEdits const& edits);

// The only way in which the program changes such a file. Afterwards the file reads as its old
// table plus the edits; when that cannot be had, it is left as it was.
Result<void> edit_toml_file(std::filesystem::path const& file, std::string_view table, TomlEdits const& edits);

std::string toml_text(TomlValue const& value); // on one line
std::string toml_key(std::string const& key); // in quotes where it needs them

}
