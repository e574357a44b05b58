// The pictures of the print edition: those of the book, and those that its design puts above openings.
#pragma once

#include "folvane/printing/print.hpp"

namespace folvane::print {

struct Edition {
    ir::Book book;
    Theme design;
};

// Grey, then flat, then in inks, as far as design and options ask for it. The copies are written below the folder.
Result<Edition> with_prepared_pictures(Edition edition, Path const& book_folder, Path const& folder, PrintOptions const& options);

// The deepest folder that holds the book and all its pictures. Typesetting drops a picture that lies outside its root.
Path root_of_pictures(ir::Book const& book, Theme const& design, Path const& book_folder);

}
