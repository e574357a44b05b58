// A file as the author is told of it.
#pragma once

#include <filesystem>
#include <string>

namespace folvane {

// From the book's folder when it lies in it, else whole.
inline std::string shown_path(std::filesystem::path const& book_folder, std::filesystem::path const& file)
{
    auto const below = file.lexically_normal().lexically_relative(book_folder.lexically_normal());
    return (below.empty() || *below.begin() == ".." ? file.lexically_normal() : below).generic_string();
}

}
