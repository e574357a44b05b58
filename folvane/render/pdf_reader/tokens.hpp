// The words and numbers of a PDF's text.
#pragma once

#include "folvane/render/pdf_reader.hpp"

namespace folvane::render::pdf_reader {

std::string_view take_token(std::string_view& text); // up to the next white space; empty at the end
std::string_view without_brackets(std::string_view value);
std::optional<std::uint64_t> whole_number(std::string_view token);
std::optional<ObjectNumber> object_number(std::string_view token);

}
