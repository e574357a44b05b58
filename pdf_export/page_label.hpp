// What a viewer calls a page: the number that is printed on it.
#pragma once

#include "pdf_builder/page.hpp"

#include <cstdint>
#include <string_view>

namespace folvane::pdf_export {

pdf_builder::page::PageLabel page_label(std::string_view numbering, std::uint64_t number);

}
