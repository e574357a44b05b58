// Looks over a book before it is published. So far it knows the size of pictures, and of Word documents.
#pragma once

#include "base/pictures.hpp"

#include <filesystem>
#include <optional>

namespace folvane::project {
struct Project;
}

namespace folvane::check {

// In pixels, of a PNG or JPEG file. A file is read again only when it has changed: covers are large, and asked for
// after every save.
std::optional<PixelSize> picture_size(std::filesystem::path const& picture);

bool has_word_chapter(project::Project const& project);
std::optional<std::filesystem::path> import_from(project::Project const& project); // the document that the book was started from
bool reads_word_document(project::Project const& project); // as a chapter, or it has kept the one that it was started from

}
