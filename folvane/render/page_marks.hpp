// The marks that a book's source puts on its pages, so that typesetting finds its way about them again. Nobody sees them.
#pragma once

#include <string_view>

namespace folvane::render::page_marks {

inline constexpr std::string_view starts = "vn-starts"; // a section, by its id
inline constexpr std::string_view opener = "vn-opener"; // a page that opens one, by its id
inline constexpr std::string_view ink = "vn-ink"; // something on a page that is no paragraph
inline constexpr std::string_view foot = "vn-foot"; // the notes at the foot of a page
inline constexpr std::string_view folio = "vn-folio-at"; // where a section starts: the page number as it is printed

}
