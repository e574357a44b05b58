// Another book beside the open one, empty or from a document that the page has sent.
#include "folvane/gui/server/editing.hpp"

#include "base/base64.hpp"
#include "base/files.hpp"
#include "base/unicode.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/import/about.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/new_book.hpp"

namespace folvane::gui::server {

namespace {

Result<std::string> document_bytes(std::string_view base64)
{
    auto bytes = decode_base64(base64);
    if (!bytes)
        return fail("that document did not arrive in one piece");
    return *std::move(bytes);
}

std::string document_name(Json const& body) { return text_field(body, "name", "that file"); }

// Tries the plain name, then numbers from 2 to 99: with "sea" and "sea-2" there, the answer is
// "sea-3". It only looks and makes no folder, so the name is not reserved.
Result<std::string> free_folder_name(Path const& place, std::string const& slug)
{
    constexpr int most_books = 99;
    for (int number = 1; number <= most_books; ++number)
        if (auto name = number == 1 ? slug : slug + "-" + std::to_string(number); !files::exists(place / name))
            return name;
    return fail("there are already 99 books called " + slug
        + " beside this one, which is enough of them. Move some, or make this one somewhere else.");
}

// No "from" in the request means an empty book and gives nullopt, which is a success. A document
// that was sent but can't be decoded or read is a failure, and new_book stops there.
Result<std::optional<project::StartingDocument>> starting_document(Json const& body, import::front_pages::BookDetails const& book)
{
    auto const from = text_field(body, "from");
    if (from.empty())
        return std::nullopt;
    auto bytes = TRY(document_bytes(from));
    // Reading comes before the bytes are moved into the result; the other way round there would be
    // nothing left to read.
    auto content = TRY(project::import_source(document_name(body), bytes, { .book = book }));
    return project::StartingDocument { document_name(body), std::move(bytes), std::move(content) };
}

}

// Suggests a title and author for the page and writes nothing. A document that names no title gets
// one made from its file name; an unknown author is null rather than an empty string.
Result<Json> import_about(Json const& body)
{
    auto const bytes = TRY(document_bytes(text_field(body, "data")));
    auto const name = document_name(body);
    auto const about = import::about::document_about(name, bytes);
    auto const title = about.title.value_or(import::about::title_from_file_name(name));
    return Json { { "title", title }, { "author", about.author ? Json(*about.author) : Json() } };
}

// The document is read first: one that can't be read leaves no folder behind.
Result<Json> new_book(BookContext& context, Json const& body)
{
    // Trimmed before the test, so a title of nothing but spaces is refused as well.
    auto const title = trimmed_text_field(body, "title");
    if (title.empty())
        return fail("give the book a title");
    auto const author = trimmed_text_field(body, "author");
    auto const slug = project::slug_for_disk(title, "book");
    // The new book goes into the folder that holds the open one, so the two lie side by side.
    auto const place = context.folder.parent_path();
    auto const name = TRY(free_folder_name(place, slug));
    auto document = TRY(starting_document(body, { .title = title, .author = author }));
    // The first step that may write to the disk. Title, free name and document have all been
    // settled by now, and a failure in any of them has already returned.
    auto const chapters = TRY(project::start_book(place / name, title, author, std::move(document), project::KeepDocument::Yes));
    // "renamed" is true when the folder had to take a number, as with "sea-2" for the slug "sea",
    // so the page can tell the author.
    return Json {
        { "chapters", chapters },
        { "folder", name },
        { "path", valid_utf8((place / name).string()) },
        { "renamed", name != slug },
        { "title", title },
        { "url", nullptr },
    };
}

}
