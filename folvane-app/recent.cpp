/*
 * Keeps the paths of recent books in a text file, one to a line. Adding a book reads the list,
 * puts the book in front and writes the file anew, so lines that no longer lead to a book drop out
 * then.
 */
#include "folvane-app/recent.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/project.hpp"

#include <algorithm>

namespace folvane::app {

RecentBooks::RecentBooks(std::filesystem::path data_folder)
    : file_(std::move(data_folder) / "recent.txt")
{
}

std::vector<std::string> RecentBooks::read() const
{
    // A file that can't be read counts as an empty list.
    auto const text = files::read_to_string(file_).value_or("");
    std::vector<std::string> books;
    for (auto line : lines_of(text)) {
        if (!trim(line).empty() && (project::find_book_file(line) || files::is_file(line)))
            books.emplace_back(line);
    }
    return books;
}

// A book that can't be noted is still open, so nobody hears of it.
void RecentBooks::add(std::string const& book_folder) const
{
    constexpr std::size_t most = 8;
    auto books = read();
    std::erase(books, book_folder);
    books.insert(books.begin(), book_folder);
    // A bare resize to 8 would fill a shorter list with empty lines.
    books.resize(std::min(books.size(), most));
    (void)files::create_dir_all(file_.parent_path());
    (void)files::write(file_, join(books, "\n"));
}

}
