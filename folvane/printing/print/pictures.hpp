// The pictures of the print edition: those of the book, and those that its design puts above openings.
#pragma once

#include "folvane/printing/print.hpp"

namespace folvane::print {

struct Edition {
    ir::Book book;
    Design design;
};

// Grey, then flat, then in inks, as far as design and options ask for it. The copies are written below the folder.
Result<Edition> with_prepared_pictures(Edition edition, Path const& book_folder, Path const& folder, PrintOptions const& options);

}
