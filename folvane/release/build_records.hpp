// What each built file was made from. A folder of exports keeps one record, ".made.json", with a text for each file's
// name. A file is current as long as it would get the same text again, so nothing is built to find that out.
#pragma once

#include "base/json.hpp"
#include "folvane/ir.hpp"
#include "folvane/release/formats.hpp"
#include "folvane/theme.hpp"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::build_records {

// Of the whole book, and of the settings that the format depends on. 16 hexadecimal digits.
std::string made_fingerprint(formats::Format format, ir::Book const& book, Design const& design);

// The same in parts: the text, the book's details, the design. Kept beside it, they tell what has changed since.
std::string made_from(formats::Format format, ir::Book const& book, Design const& design);
std::vector<std::string> changed_since(Json const& record, std::string_view file_name, std::string_view made_from_now); // "the text"; none when unknown

Json read_made_record(std::filesystem::path const& folder); // an object; an empty one when there is no record to be read

// Keeps its failures to itself: the file is built, and merely counts as out of date.
void made_record(std::filesystem::path const& folder, std::string_view file_name, std::string_view text, std::string_view made_from = "");

}
