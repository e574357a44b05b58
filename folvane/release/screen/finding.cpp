/*
 * Turns the picture sources of a book into a list with one Picture for each original file. Each
 * source is resolved inside the book's folder, swapped for the file that screens get, and typed by
 * that file's first bytes, so the ending of its name plays no part. A source that names no file,
 * cannot be resolved or has a type unknown here is dropped without a message.
 */
#include "folvane/release/screen.hpp"

#include "base/drawing.hpp"
#include "base/files.hpp"
#include "folvane/ir.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/release/screen/types.hpp"

#include <fstream>
#include <set>

namespace folvane::screen {

namespace {

// The preview asks after every save, so it must not read every photograph of the book.
std::string first_bytes(Path const& file)
{
    std::string bytes(16 * 1024, '\0');
    std::ifstream stream(file, std::ios::binary);
    stream.read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    // A file shorter than 16 KiB would otherwise keep a tail of zero bytes.
    bytes.resize(static_cast<std::size_t>(stream.gcount()));
    return bytes;
}

std::optional<PictureType> type_of_file(Path const& file)
{
    auto const bytes = files::is_file(file) ? first_bytes(file) : "";
    if (auto const format = picture_format(bytes))
        return type_of(*format);
    // The mark need not be the first thing in the file: some PDFs carry other bytes before it.
    if (bytes.substr(0, 1024).contains("%PDF-"))
        return pdf_type;
    return drawing::begins_as_svg(bytes) ? std::optional(svg_type) : std::nullopt;
}

}

std::vector<Picture> find_pictures(std::span<std::string const> sources, Path const& book_folder)
{
    std::vector<Picture> pictures;
    std::set<std::string_view> met;
    for (auto const& source : sources) {
        if (!ir::names_a_file(source) || !met.insert(source).second)
            continue;
        auto const original = files::canonicalize(book_folder / source);
        if (!original)
            continue;
        auto const file = book_pictures::file_for_screens(*original, book_folder);
        // Two spellings of one file, such as "a.png" and "./a.png", pass the check above as
        // different texts but meet here, and share one Picture.
        if (auto const known = std::ranges::find(pictures, *original, &Picture::original); known != pictures.end())
            known->sources.push_back(source);
        else if (auto const type = type_of_file(file))
            pictures.push_back({ { source }, *original, file, *type });
    }
    return pictures;
}

}
