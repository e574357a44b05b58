// The pictures of a borrowed page come with it. One of this book's own is never written over: the other gets a name beside it.
#pragma once

#include "folvane/reuse.hpp"

#include <map>

namespace folvane::reuse {

struct PlacedPage {
    Path book_folder, page; // the page below that folder
};

struct Brought {
    std::vector<BroughtPicture> pictures = {};
    std::map<std::string, std::string> new_sources = {}; // of pictures whose name means another one here
};

// `earlier` are those that came with the page the last time. One that nobody has touched since is replaced by its newer form.
Result<Brought> bring_pictures(ir::Blocks const& page, PlacedPage const& there, PlacedPage const& here, std::span<BroughtPicture const> earlier, FileChanges& changes);

bool is_replaced_there(Path const& lender, BroughtPicture const& picture);

}
