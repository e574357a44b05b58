/*
 * Decides which paths borrowing may use, by tests that build on one another: inside the book and
 * out of .git, then without "..", then a Markdown file. It also finds the lending book's folder
 * from a record and tells whether a name is taken.
 */
#include "folvane/reuse/paths.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/project.hpp"
#include "folvane/project/manuscript.hpp"

#include <algorithm>

namespace folvane::reuse {

namespace {

bool passes_history(Path const& path)
{
    // Whole parts are compared, so ".Git/config" is caught and ".gitignore" is not.
    return std::ranges::any_of(path, [](Path const& part) { return equals_ignoring_ascii_case(part.native(), ".git"); });
}

}

std::optional<Path> file_in_book(Path const& book_folder, Path const& path)
{
    if (path.is_absolute() || passes_history(path))
        return std::nullopt;
    auto const root = files::canonicalize(book_folder), real = files::inside(book_folder, path);
    // The history is tested again on the real path, since a link may lead there. Only the part
    // below the book counts, so a book that itself lies under such a folder is not refused. A file
    // that does not exist yet passes, as a new page needs that.
    if (!root || !real || passes_history(real->lexically_relative(*root)) || (files::exists(*real) && !files::is_file(*real)))
        return std::nullopt;
    return *real;
}

std::optional<Path> page_in_book(Path const& book_folder, Path const& path)
{
    // This refuses "a/../b.md" too, although it stays inside the book.
    return std::ranges::count(path, Path("..")) ? std::nullopt : file_in_book(book_folder, path);
}

std::optional<Path> place_for_page(Path const& book_folder, Path const& path)
{
    auto const file = page_in_book(book_folder, path);
    return file && project::is_markdown_file(*file) ? file : std::nullopt;
}

Path kept_copy_path(std::string_view into) { return Path(".folvane/reuse") / (ir::slugify(into, "page") + ".md"); }

std::optional<Path> lender_of(Path const& book_folder, Element const& element)
{
    auto const folder = lending_folder(book_folder / element.from);
    return folder && check_is_book(*folder) ? std::optional(*folder) : std::nullopt;
}

bool is_taken(Path const& path) { return files::exists(path) || files::is_link(path); }

Result<Path> lending_folder(Path const& named)
{
    auto const refusal = "no book at " + named.string();
    // System calls end a path at a null character, so they would open a shorter one than was
    // named.
    if (named.native().contains('\0'))
        return fail(refusal);
    return in_context(refusal, files::canonicalize(named));
}

Result<void> check_is_book(Path const& folder)
{
    if (!project::find_book_file(folder))
        return fail(folder.string() + " is not a Folvane book — nothing in it says what the book is");
    return {};
}

}
