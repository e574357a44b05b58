// Names of files in a source. They count from the world's root, or from the file that mentions them.
#pragma once

#include <string>
#include <string_view>

namespace folvane::typst {

constexpr std::string_view main_file = "/book.typ";

// The way to a file from the one that names it, with "." and ".." folded: "/lib/a.typ" and "../b.typ" give "/b.typ".
std::string file_path(std::string_view from, std::string_view path);

}
