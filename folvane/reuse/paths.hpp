// Which files borrowing may read and write. All these give the real path, or nothing for one that is not to be touched.
#pragma once

#include "folvane/reuse.hpp"

namespace folvane::reuse {

// A relative path that stays in its book and out of the book's history. What is there, if anything, is a plain file.
std::optional<Path> file_in_book(Path const& book_folder, Path const& path);
std::optional<Path> page_in_book(Path const& book_folder, Path const& path); // and has no ".."
std::optional<Path> place_for_page(Path const& book_folder, Path const& path); // and is a text: never the book file or a record

Path kept_copy_path(std::string_view into); // of the page as it was taken, below the book folder
std::optional<Path> lender_of(Path const& book_folder, Element const& element);

bool is_taken(Path const& path); // also by a link that leads nowhere

}
