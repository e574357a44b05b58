// The pictures of a borrowed page come with it. One that this book has already is never written over.
#pragma once

#include "folvane/reuse.hpp"

namespace folvane::reuse {

struct PlacedPage {
    Path book_folder, page; // the page below that folder
};

// Gives the sources for which this book has another picture.
Result<std::vector<std::string>> bring_pictures(std::string_view text, PlacedPage const& there, PlacedPage const& here, FileChanges& changes);

}
