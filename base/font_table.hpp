// Reading the tables of a font file.
#pragma once

#include <cstddef>
#include <string_view>

namespace folvane::font_table {

unsigned number_at(std::string_view table, std::size_t at); // of two bytes; 0 beyond the end
bool may_be_embedded(std::string_view os2); // by its table "OS/2"; a font without one may

}
