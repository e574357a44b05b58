// The roles in which people have a share in a book.
#pragma once

#include <string_view>

namespace folvane::render::epub {

std::string_view contributor_label(std::string_view role); // as the title page says it

}
