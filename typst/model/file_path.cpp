/*
 * Joins a mentioned path to its mentioner's folder, then folds the whole piece by piece.
 */
#include "typst/model/file_path.hpp"

#include "base/text.hpp"

#include <vector>

namespace folvane::typst {

std::string file_path(std::string_view from, std::string_view path)
{
    if (path.starts_with('@')) // a package; the world has its own words about those
        return std::string(path);
    // Without a slash, npos + 1 wraps to 0 and the folder is empty.
    auto const folder = from.substr(0, from.rfind('/') + 1);
    auto const whole = path.starts_with('/') ? std::string(path) : std::string(folder) + std::string(path);
    std::vector<std::string> parts;
    for (auto part : split(whole, "/")) {
        // With nothing to fold, ".." is kept: "/a.typ" and "../b.typ" give "/../b.typ".
        if (part == ".." && !parts.empty() && parts.back() != "..")
            parts.pop_back();
        else if (!part.empty() && part != ".")
            parts.emplace_back(part);
    }
    return "/" + join(parts, "/");
}

}
