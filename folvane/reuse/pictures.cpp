#include "folvane/reuse/pictures.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/reuse/paths.hpp"

#include <algorithm>

namespace folvane::reuse {

namespace {

struct Picture {
    std::string source; // as the page writes it
    bool may_lie_beside_page; // that of a heading is sought from the book folder only
};

std::vector<Picture> pictures_of(std::string_view text)
{
    auto const blocks = import::markdown::read(text);
    std::vector<std::string> sources;
    ir::collect_picture_sources(blocks, sources);
    std::vector<Picture> pictures;
    for (auto const& source : sources)
        pictures.push_back({ source, true });
    for (auto const& block : blocks)
        if (auto const* heading = std::get_if<ir::Heading>(&block.kind); heading && heading->attrs.contains("image"))
            pictures.push_back({ heading->attrs.at("image"), false });
    return pictures;
}

// A page may call any file a picture, also one that would then be this book's book file.
bool names_picture_file(std::string const& source)
{
    constexpr std::string_view extensions[] = { ".png", ".jpg", ".jpeg", ".gif", ".webp", ".svg", ".pdf" };
    return ir::names_a_file(source) && std::ranges::count(extensions, ascii_lower_case(Path(source).extension().string()));
}

// Where a book looks for the picture, in turn.
std::vector<Path> places_of(Picture const& picture, PlacedPage const& page)
{
    if (!picture.may_lie_beside_page)
        return { picture.source };
    return { page.page.parent_path() / picture.source, picture.source };
}

std::optional<Path> found_at(Picture const& picture, PlacedPage const& page)
{
    for (auto const& place : places_of(picture, page))
        if (files::exists(page.book_folder / place))
            return place;
    return std::nullopt;
}

// As in the lending book, if this one has such a place: beside the page, or from the book folder.
std::optional<Path> free_place(Picture const& picture, Path const& lent_place, PlacedPage const& here)
{
    auto places = places_of(picture, here);
    if (lent_place == picture.source)
        std::ranges::reverse(places);
    for (auto const& place : places)
        if (file_in_book(here.book_folder, place) && !is_taken(here.book_folder / place))
            return place;
    return std::nullopt;
}

Result<void> copy_picture(Path const& file, Path const& place, FileChanges& changes)
{
    auto const bytes = TRY(files::read(file));
    return changes.create(place, bytes);
}

bool have_same_bytes(Path const& one, std::optional<Path> const& other)
{
    return other && files::read(one).value_or("") == files::read(*other).value_or("");
}

}

Result<std::vector<std::string>> bring_pictures(std::string_view text, PlacedPage const& there, PlacedPage const& here, FileChanges& changes)
{
    std::vector<std::string> other_pictures;
    for (auto const& picture : pictures_of(text)) {
        auto const lent_place = names_picture_file(picture.source) ? found_at(picture, there) : std::nullopt;
        auto const lent = lent_place ? file_in_book(there.book_folder, *lent_place) : std::nullopt;
        if (!lent)
            continue;
        if (auto const own = found_at(picture, here)) {
            if (!have_same_bytes(*lent, file_in_book(here.book_folder, *own)))
                other_pictures.push_back(picture.source);
        } else if (auto const place = free_place(picture, *lent_place, here)) {
            TRY(in_context("bringing " + picture.source + " across", copy_picture(*lent, *place, changes)));
        }
    }
    return other_pictures;
}

}
