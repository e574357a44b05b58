/*
 * Shows the page the pictures of a book, lists them and takes in new ones. Whether a file is a
 * picture is decided by its extension, through one table that showing, listing and adding share. A
 * picture to be shown is resolved to its real place and must lie inside the book, except for the
 * cover; JPEGs are then sent as a smaller copy where one can be made. A new picture gets a cleaned
 * name and is written only if no file with the same bytes is found in the folders searched.
 */
#include "base/pictures.hpp"
#include "base/base64.hpp"
#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "base/percent.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/project/details.hpp"
#include "folvane/release/screen.hpp"

#include <algorithm>
#include <array>
#include <nlohmann/json.hpp>
#include <set>

namespace folvane::gui::server {

namespace {

constexpr std::array picture_folders { "figures", "images", "art", "media" }; // the first that exists takes new pictures

constexpr std::pair<std::string_view, std::string_view> content_types[] = {
    { ".gif", "image/gif" },
    { ".jpeg", "image/jpeg" },
    { ".jpg", "image/jpeg" },
    { ".png", "image/png" },
    { ".svg", "image/svg+xml" },
    { ".webp", "image/webp" },
};

std::optional<std::string_view> content_type(Path const& file) // none when it is no picture by its name
{
    auto const* found = std::ranges::find(content_types, dotted_extension(file), &std::pair<std::string_view, std::string_view>::first);
    return found == std::end(content_types) ? std::nullopt : std::optional(found->second);
}

Result<Picture> read_picture(Path const& file, std::string const& name)
{
    auto const type = content_type(file);
    if (!type) {
        auto const extension = dotted_extension(file);
        return fail(name + " is a ." + (extension.empty() ? "file" : extension.substr(1)) + " — Folvane shows pictures here, nothing else.");
    }
    auto bytes = TRY(in_context("reading " + file.string(), files::read(file)));
    // Only a picture that is too large is refused here. Any other failure of picture_info lets the
    // bytes through, with the type that the extension gave.
    if (auto const info = picture_info(bytes); !info && info.error().code == std::errc::file_too_large)
        return fail(in_context(name, info).error());
    return Picture { std::move(bytes), std::string(*type) };
}

// Two dozen photographs as a camera writes them would take gigabytes of the window's memory. Of other pictures the smaller copy may
// be cut.
std::optional<Picture> small_photograph(Path const& file)
{
    constexpr std::uint32_t width_of_the_text = 1100; // in the editor, where a screen has two pixels for each
    // Without a small copy the answer is nullopt, not an error, and get_media sends the file
    // through read_picture instead.
    auto copy = content_type(file) == "image/jpeg" ? screen::small_copy(file, width_of_the_text) : std::nullopt;
    auto const info = copy ? picture_info(*copy) : fail("");
    if (!info)
        return std::nullopt;
    // The type comes from the copy's own format, since the copy of a JPEG may be a PNG and the
    // file's extension would then be wrong.
    return Picture { *std::move(copy), info->format == PictureFormat::Png ? "image/png" : "image/jpeg" };
}

std::vector<Path> entries_of(Path const& folder) { return files::read_dir(folder).value_or(std::vector<Path> {}); }

// Every system can have a file of this name.
std::string safe_name(std::string_view name)
{
    // Whatever is not a letter, digit, dot, underscore, hyphen or space becomes a hyphen, one for
    // one. "?my map*.png" first becomes "-my map-.png" and, with its ends cut, "my map-.png".
    std::string safe;
    for (auto const character : characters_of(name)) {
        auto const is_kept = is_letter_or_digit(character) || std::u32string_view(U"._- ").contains(character);
        append_character(safe, is_kept ? character : U'-');
    }
    // A leading dot would hide the file on Unix, and Windows doesn't keep a dot or space at the
    // end. A name of nothing but these characters, such as "...", comes out empty, which add_media
    // refuses.
    constexpr auto ends = " -.";
    auto const first = safe.find_first_not_of(ends);
    return first == safe.npos ? "" : safe.substr(first, safe.find_last_not_of(ends) + 1 - first);
}

std::vector<Path> folders_of_pictures(Path const& root) // the root first
{
    std::vector<Path> folders { root };
    for (auto const* name : picture_folders)
        folders.push_back(root / name);
    // Runs over a copy, because the loop appends to the list and that could invalidate its
    // iterators. It goes one level down from the root and from each named folder. An existing
    // "figures" is listed twice, by name and as a subfolder of the root, so callers must bear
    // repeats.
    for (auto const& folder : std::vector(folders))
        std::ranges::copy_if(entries_of(folder), std::back_inserter(folders), files::is_dir);
    return folders;
}

std::optional<Path> picture_with(std::string_view bytes, Path const& root)
{
    for (auto const& folder : folders_of_pictures(root))
        for (auto const& entry : entries_of(folder))
            if (content_type(entry) && files::size(entry) == bytes.size() && files::read(entry) == bytes)
                return entry;
    return std::nullopt;
}

// Creates the file outright instead of first asking whether it exists, so two pictures arriving
// together can't both take one name. If "Map.PNG" is taken, the next try is "Map-2.png", with the
// extension in lower case. An error other than an existing file ends the search at once, as
// another number wouldn't help.
Result<Path> create_picture(Path const& folder, Path const& name, std::string_view bytes)
{
    constexpr int last_number = 999;
    for (int number = 1; number <= last_number; ++number) {
        auto const numbered = name.stem().string() + "-" + std::to_string(number) + dotted_extension(name);
        auto const file = folder / (number == 1 ? name : Path(numbered));
        auto const created = files::create(file, bytes);
        if (created)
            return file;
        if (created.error().code != std::errc::file_exists)
            return fail(in_context("writing " + file.string(), created).error());
    }
    return fail("There are already 999 pictures called " + name.string() + " in this book. Give this one another name.");
}

}

Result<Picture> get_media(BookContext& context, std::string_view path)
{
    auto const root = files::canonicalize(context.folder).value_or(context.folder);
    // The path is tried as it stands before it is decoded, so a file whose name really contains
    // "%20" is still found.
    auto found = find_named(root, path);
    if (!found)
        found = find_named(root, percent_decoded(path)); // as other programs write it
    auto const file = files::canonicalize(found.value_or(root / path));
    if (!file)
        return fail("there is no " + std::string(path) + " in this book");
    // Tested on the resolved path: a link inside the book that points elsewhere would pass if only
    // its own path were looked at. It has to come before either way of reading the file.
    if (!files::inside(root, *file))
        return fail(std::string(path) + " is not in this book");
    if (auto photograph = small_photograph(*file))
        return *std::move(photograph);
    return read_picture(*file, std::string(path));
}

// The one picture that may lie outside the book.
Result<Picture> get_cover(BookContext& context)
{
    auto const project = TRY(open_project(context));
    auto const cover = TRY(project::read_metadata(project)).cover;
    if (!cover)
        return fail("This book has no cover picture.");
    // Messages carry just the file name, not the whole path of a cover that may lie anywhere. The
    // extension is still tested in read_picture, and the cover is sent at full size.
    auto const name = Path(*cover).filename().string();
    auto const file = files::canonicalize(*cover);
    if (!file)
        return fail("there is no " + name + " in this book");
    return read_picture(*file, name);
}

Result<Json> list_media(BookContext& context)
{
    auto const root = TRY(open_project(context)).root;
    // A set, because folders_of_pictures can name a folder twice; it also puts the paths in order.
    std::set<std::string> pictures;
    for (auto const& folder : folders_of_pictures(root)) {
        for (auto const& entry : entries_of(folder)) {
            // Leaves out every picture whose name starts with "cover" in lower case, so
            // "cover-old.png" is missing from the list too.
            if (content_type(entry) && !entry.stem().string().starts_with("cover"))
                pictures.insert(entry.lexically_relative(root).generic_string());
        }
    }
    return Json { { "pictures", pictures } };
}

Result<Json> add_media(BookContext& context, Json const& body)
{
    auto const sent_name = text_field(body, "name"), data = text_field(body, "data");
    if (sent_name.empty() || data.empty())
        return fail("no picture was sent");
    // Only the last part of the sent name is used, so folders in it have no say in where the
    // picture goes.
    Path const name = safe_name(Path(sent_name).filename().string());
    if (name.empty())
        return fail(sent_name + " is not a name a file can have");
    if (!content_type(name))
        return fail(name.string() + " is not a picture Folvane can put in a book");
    auto const bytes = decode_base64(data);
    if (!bytes)
        return fail(Error { "reading the picture", { "it did not arrive whole" } });

    auto const root = TRY(open_project(context)).root;
    // Compared by content, not by name: the same bytes under a new name give back the path of the
    // file already there, and nothing is written.
    if (auto const same = picture_with(*bytes, root)) // taken in before, perhaps for another place
        return Json { { "path", same->lexically_relative(root).generic_string() } };
    // Picks the first of the known folders that exists; in a book with none of them "figures" is
    // made.
    auto const is_there = std::ranges::find_if(picture_folders, [&](auto const* folder) { return files::is_dir(root / folder); });
    Path const folder = is_there == picture_folders.end() ? picture_folders.front() : *is_there;
    // Comes before the folder is made or written to, since a folder of that name may be a link
    // that leads out of the book.
    TRY(files::inside(root, folder));
    TRY(in_context("making " + folder.string() + "/", files::create_dir_all(root / folder)));
    auto const file = TRY(create_picture(root / folder, name, *bytes));
    return Json { { "path", file.lexically_relative(root).generic_string() } };
}

}
