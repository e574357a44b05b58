// Where the pictures of Word documents go. Those of a document that starts a book become the author's own; those of a Word
// chapter lie in a hidden folder, and are written again whenever the chapter has others.
#include "folvane/project/word_documents.hpp"

#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/unicode.hpp"
#include "folvane/project/new_book.hpp"

#include <algorithm>
#include <functional>
#include <set>

namespace folvane::project {

namespace {

using Pictures = std::map<std::string, std::string>; // bytes by name
using Places = std::map<std::string, std::string>; // paths from the book folder by name

// Each picture gets a file of its own in that folder: "map.png", or else "map-2.png" and so on.
Places places_in(Path const& folder, Pictures const& pictures, std::function<bool(Path const& file, std::string const& bytes)> const& is_free)
{
    Places places;
    std::set<Path> given;
    std::map<Path, int> last_numbers;
    for (auto const& [name, bytes] : pictures) {
        Path const plain = picture_file_name(name);
        auto file = folder / plain;
        auto& number = last_numbers.emplace(plain, 1).first->second;
        while (given.contains(file) || !is_free(file, bytes))
            file = folder / (plain.stem().string() + "-" + std::to_string(++number) + plain.extension().string());
        given.insert(file);
        places.emplace(name, file.generic_string());
    }
    return places;
}

Result<void> write_pictures(Path const& book_folder, Pictures const& pictures, Places const& places)
{
    for (auto const& [name, bytes] : pictures) {
        auto const file = TRY(files::inside(book_folder, places.at(name)));
        if (files::read(file) != bytes)
            TRY(files::write_inside(book_folder, file, bytes));
    }
    return {};
}

Path picture_folder(Path const& book_folder)
{
    for (auto const name : picture_folder_names)
        if (files::is_dir(book_folder / name))
            return name;
    return "figures";
}

// No file of the author's is replaced, and a picture that was stored before is found again.
Places places_among_the_authors(Path const& book_folder, Pictures const& pictures)
{
    auto const is_free = [&](Path const& file, std::string const& bytes) {
        return !files::exists(book_folder / file) || files::read(book_folder / file) == bytes;
    };
    return places_in(picture_folder(book_folder), pictures, is_free);
}

void point_at(Places const& places, std::vector<ir::Section>& sections)
{
    for (auto& section : sections) {
        ir::rewrite_picture_sources(section.blocks, places);
        if (auto const place = places.find(section.image.value_or("")); place != places.end())
            section.image = place->second;
    }
}

// Documents in several folders may have one name.
Path hidden_picture_folder(Path const& document, Path const& book_folder)
{
    auto const path = document.lexically_relative(book_folder);
    auto name = picture_file_name(valid_utf8(document.stem().string()));
    if (path.parent_path() != "manuscript")
        name += "-" + hex_16(fnv1a_64(path.generic_string()));
    return Path(".folvane") / "media" / name;
}

}

std::string picture_file_name(std::string_view name)
{
    std::string file_name(name.substr(name.rfind('/') + 1));
    std::ranges::replace_if(
        file_name, [](char c) { return c == ':' || c == '\\'; }, '_');
    // A name has at most 255 bytes on the disk, and others are made from it.
    constexpr std::size_t longest = 150;
    if (file_name.size() > longest) {
        auto const extension = Path(file_name).extension().string();
        std::size_t end = 80;
        while ((file_name[end] & 0xC0) == 0x80) // inside a character
            --end;
        file_name = file_name.substr(0, end) + "-" + hex_16(fnv1a_64(file_name)) + (extension.size() < 10 ? extension : "");
    }
    return file_name.empty() || file_name == "." || file_name == ".." ? "image" : file_name;
}

Result<void> store_chapter_pictures(Path const& book_folder, Path const& file, import::docx::ImportedDocument& document)
{
    auto const places = places_in(hidden_picture_folder(file, book_folder), document.media, [](auto const&, auto const&) { return true; });
    TRY(write_pictures(book_folder, document.media, places));
    ir::rewrite_picture_sources(document.blocks, places);
    return {};
}

Result<void> store_imported_pictures(Path const& book_folder, std::vector<ir::Section>& sections, Pictures const& pictures)
{
    auto const places = places_among_the_authors(book_folder, pictures);
    TRY(write_pictures(book_folder, pictures, places));
    point_at(places, sections);
    return {};
}

void point_at_stored_pictures(Path const& book_folder, std::vector<ir::Section>& sections, Pictures const& pictures)
{
    point_at(places_among_the_authors(book_folder, pictures), sections);
}

}
