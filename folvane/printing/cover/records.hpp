// What lies beside a cover: the front that was cut from it, and the figures that it was made for.
#pragma once

#include "folvane/printing/cover.hpp"

namespace folvane::cover {

void cut_ebook_front(CoverSheet const& sheet, Path const& cover_file, Path const& book_folder); // of a whole sheet; a failure goes to the error stream
Result<CoverMadeFor> record_made_for(CoverSheet const& sheet, Path const& cover_file);

}
