/*
 * Finds the root folder for typesetting by starting at the book's folder and widening it for the
 * pictures that the sections and the design name.
 */
#include "folvane/print/pictures.hpp"

#include "base/files.hpp"
#include "folvane/book_pictures.hpp"
#include "folvane/render/pdf.hpp"

#include <algorithm>

namespace folvane::print {

namespace {

constexpr std::string_view design_keys[] = { "chapter.image", "part.image", "book.image" };

std::vector<std::string> sources_of(ir::Book const& book, Theme const& design)
{
    auto sources = book_pictures::sources_of(book.sections);
    for (auto const key : design_keys) {
        // A key that is not set gives an empty source, which is no picture.
        auto const source = theme::string_or(design, key, "");
        if (!source.empty() && std::ranges::count(sources, source) == 0)
            sources.emplace_back(source);
    }
    return sources;
}

}

Path root_of_pictures(ir::Book const& book, Theme const& design, Path const& book_folder)
{
    auto root = render::pdf::common_root(book_folder, book_folder);
    for (auto const& source : sources_of(book, design)) {
        // A source that cannot be resolved leaves the root as it is, so a missing picture does not
        // stop the layout here.
        if (auto const picture = files::canonicalize(book_folder / source))
            root = render::pdf::common_root(root, picture->parent_path());
    }
    return root;
}

}
