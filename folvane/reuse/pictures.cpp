/*
 * Copies the pictures of a borrowed page from the lending book into this one and tells the caller
 * which sources must be renamed. bring_pictures gathers the sources, looks for the files in the
 * lending book, and offers what it finds to Bringing::bring_as, under the page's own name first
 * and then under made-up ones. What a name already leads to here decides whether it can serve,
 * judged by fingerprints of the lent bytes and of what came the last time. Writing goes through
 * the caller's FileChanges.
 */
#include "folvane/reuse/pictures.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/reuse/paths.hpp"

#include <algorithm>

namespace folvane::reuse {

namespace {

struct Picture {
    std::string source; // as the page writes it
    bool may_lie_beside_page; // that of a heading is sought from the book folder only
    bool operator==(Picture const&) const = default;
};

std::vector<Picture> pictures_of(ir::Blocks const& blocks)
{
    std::vector<std::string> sources;
    ir::collect_picture_sources(blocks, sources);
    std::vector<Picture> pictures;
    auto const add = [&](Picture const& picture) {
        // A source used twice is brought once. The flag is compared too, so a heading and a text
        // that name the same source stay two entries, as they are sought in different places.
        if (!std::ranges::count(pictures, picture))
            pictures.push_back(picture);
    };
    for (auto const& source : sources)
        add({ source, true });
    for (auto const& block : blocks)
        if (auto const* heading = std::get_if<ir::Heading>(&block.kind); heading && heading->attrs.contains("image"))
            add({ heading->attrs.at("image"), false });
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
    // For the page "manuscript/02.md", "images/map.png" is sought as "manuscript/images/map.png"
    // and then as "images/map.png", both below the book folder.
    return { page.page.parent_path() / picture.source, picture.source };
}

std::optional<Path> found_at(Picture const& picture, PlacedPage const& page)
{
    for (auto const& place : places_of(picture, page))
        if (files::exists(page.book_folder / place))
            return place;
    return std::nullopt;
}

enum class Counted {
    FromPage,
    FromBookFolder
};

// As in the lending book, if this one has such a place: beside the page, or from the book folder.
std::optional<Path> free_place(Picture const& picture, Counted counted, PlacedPage const& here)
{
    auto places = places_of(picture, here);
    // Without this, a picture from the lending book's folder would land beside the page here
    // whenever that place is free.
    if (counted == Counted::FromBookFolder)
        std::ranges::reverse(places);
    for (auto const& place : places)
        if (file_in_book(here.book_folder, place) && !is_taken(here.book_folder / place))
            return place;
    return std::nullopt;
}

struct Bringing {
    PlacedPage const& here;
    std::span<BroughtPicture const> earlier;
    FileChanges& changes;

    // Under this name, if it is free, means that picture already, or still means what came from there.
    Result<std::optional<BroughtPicture>> bring_as(Picture const& named, BroughtPicture brought, Counted counted, std::string const& bytes)
    {
        auto const own = found_at(named, here);
        if (!own) {
            auto const place = free_place(named, counted, here);
            if (!place)
                return std::nullopt;
            TRY(changes.create(*place, bytes));
            brought.into = place->generic_string();
            return brought;
        }
        auto const file = file_in_book(here.book_folder, *own);
        if (!file)
            return std::nullopt;
        auto const hash_here = fingerprint(files::read(*file).value_or(""));
        auto const came = std::ranges::find(earlier, own->generic_string(), &BroughtPicture::into);
        // Keeping the noted place marks the file as one that was brought. Otherwise an unchanged
        // picture would now be recorded as this book's own, and its next newer form could not
        // replace it.
        if (came != earlier.end() && came->from == brought.from)
            brought.into = came->into;
        if (hash_here == brought.hash)
            return brought;
        // The empty place is tested first, because only a match above lets `came` be read. If the
        // file was noted with hash A and still has A while the source now has B, it is rewritten;
        // if it has C, it was changed here and the newer form needs another name.
        if (brought.into.empty() || hash_here != came->hash)
            return std::nullopt;
        TRY(changes.rewrite(*own, bytes));
        return brought;
    }
};

// "images/map.png" is "images/map-next-book.png", then "images/map-next-book-2.png".
std::string own_name(std::string const& source, Path const& lender, int number)
{
    Path const picture = source;
    auto const stem = picture.stem().string() + "-" + ir::slugify(valid_utf8(lender.filename().string()), "borrowed");
    return (picture.parent_path() / (stem + (number > 1 ? "-" + std::to_string(number) : "") + picture.extension().string())).generic_string();
}

}

Result<Brought> bring_pictures(ir::Blocks const& page, PlacedPage const& there, PlacedPage const& here, std::span<BroughtPicture const> earlier, FileChanges& changes)
{
    constexpr int most_names = 100;
    Bringing bringing { here, earlier, changes };
    Brought brought;
    for (auto const& picture : pictures_of(page)) {
        auto const lent_place = names_picture_file(picture.source) ? found_at(picture, there) : std::nullopt;
        auto const lent = lent_place ? file_in_book(there.book_folder, *lent_place) : std::nullopt;
        // A source that is no picture file, or is not found in the lending book, is passed over.
        // One that is found but cannot be read fails the whole call.
        if (!lent)
            continue;
        auto const context = "bringing " + picture.source + " across";
        auto const bytes = TRY(in_context(context, files::read(*lent)));
        BroughtPicture const lent_picture { .from = lent_place->generic_string(), .hash = fingerprint(bytes) };
        auto const counted = *lent_place == picture.source ? Counted::FromBookFolder : Counted::FromPage;
        auto named = picture;
        // Number 0 is the page's own name, 1 adds the lender's slug, and 2 to 99 add the number as
        // well. The `continue` below still runs the step that makes the next name. If none of the
        // hundred fits, the picture is left out of the result.
        for (int number = 0; number < most_names; named.source = own_name(picture.source, there.book_folder, ++number)) {
            auto const here_as = TRY(in_context(context, bringing.bring_as(named, lent_picture, counted, bytes)));
            if (!here_as)
                continue;
            brought.pictures.push_back(*here_as);
            if (number > 0)
                brought.new_sources[picture.source] = named.source;
            break;
        }
    }
    return brought;
}

bool is_replaced_there(Path const& lender, BroughtPicture const& picture)
{
    // Only a file that can be read and has another fingerprint counts as replaced; a missing or
    // unreadable one does not.
    auto const file = file_in_book(lender, picture.from);
    auto const bytes = file ? files::read(*file) : Result<std::string>(fail(""));
    return bytes && fingerprint(*bytes) != picture.hash;
}

}
