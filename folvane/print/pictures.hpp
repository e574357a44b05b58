// The pictures of the print edition: those of the book, and those that its design puts above openings.
#pragma once

#include "folvane/print.hpp"

namespace folvane::print {

// The deepest folder that holds the book and all its pictures. Typesetting drops a picture that lies outside its root.
Path root_of_pictures(ir::Book const& book, Theme const& design, Path const& book_folder);

}
