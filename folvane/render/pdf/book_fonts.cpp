/*
 * Finds the fonts in a book's own "fonts" folder and joins their faces with the shared ones into
 * one numbered list. On each call book_fonts lists the files and hashes their paths and stamps,
 * and it reads the fonts again only when that fingerprint differs from the kept one. Kept sets are
 * shared by all threads behind one mutex, which is free while files are read.
 */
#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "folvane/render/carried_fonts.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/render/pdf/shared_fonts.hpp"

#include <algorithm>
#include <map>
#include <set>

namespace folvane::render::pdf {

namespace {

struct KeptFonts {
    std::uint64_t fingerprint = 0;
    std::shared_ptr<BookFonts const> fonts;
};
std::mutex kept_mutex; // of kept_fonts
std::map<Path, KeptFonts> kept_fonts; // by book folder

// A folder that a link leads back to is entered once, and one outside of the book not at all: it may be the whole disk.
void list_below(Path const& book_folder, Path const& folder, std::set<Path>& entered, std::vector<Path>& found)
{
    auto const real = files::inside(book_folder, folder.lexically_relative(book_folder));
    auto const entries = files::read_dir(folder);
    // The real path is what counts as entered, so two links to one folder yield its files once. A
    // folder that cannot be read, or a book without one, adds nothing and is no error.
    if (!entries || !real || !entered.insert(*real).second)
        return;
    for (auto const& entry : *entries) {
        auto const extension = ascii_lower_case(entry.extension().string());
        if (files::is_dir(entry))
            list_below(book_folder, entry, entered, found);
        else if (extension == ".ttf" || extension == ".otf" || extension == ".ttc" || extension == ".otc")
            found.push_back(entry);
    }
}

std::vector<Path> sorted_font_files(Path const& book_folder)
{
    std::vector<Path> found;
    std::set<Path> entered;
    list_below(book_folder, book_folder / "fonts", entered, found);
    // The walk checks only folders, so a font file that is itself a link out of the book is
    // dropped here.
    std::erase_if(found, [&](Path const& file) { return !files::inside(book_folder, file.lexically_relative(book_folder)); });
    // A directory is read in no fixed order, yet the fingerprint and the numbers of the faces both
    // hang on it.
    std::ranges::sort(found);
    return found;
}

// Each hash seeds the next, so order counts. The zero bytes keep a path and its stamp from running
// together. No font is opened for this.
std::uint64_t fingerprint_of(std::vector<Path> const& font_files)
{
    auto fingerprint = fnv1a_64("");
    for (auto const& file : font_files)
        fingerprint = fnv1a_64(file.string() + '\0' + std::to_string(files::stamp(file)) + '\0', fingerprint);
    return fingerprint;
}

}

BookFonts::BookFonts(std::vector<std::shared_ptr<typst::Font const>> own)
    : own_(std::move(own))
{
    if (own_.empty())
        return;
    std::vector<typst::FontInfo> faces;
    for (auto const& font : own_)
        faces.push_back(font->info);
    // The shared faces follow in their own order; font() relies on it when it subtracts the number
    // of own faces.
    auto const& shared = shared_fonts().book.faces();
    faces.insert(faces.end(), shared.begin(), shared.end());
    book_.emplace(std::move(faces));
}

typst::FontBook const& BookFonts::book() const { return book_ ? *book_ : shared_fonts().book; }

std::shared_ptr<typst::Font const> BookFonts::font(std::size_t index) const
{
    if (index < own_.size())
        return own_[index];
    // With 3 own faces, index 5 is shared face 2.
    index -= own_.size();
    auto const& shared = shared_fonts().faces;
    return index < shared.size() ? shared[index]->font() : nullptr;
}

Result<std::vector<FontFile>> read_book_font_files(Path const& book_folder)
{
    std::vector<FontFile> read;
    for (auto const& path : sorted_font_files(book_folder)) {
        auto bytes = TRY(in_context("reading font " + path.string(), files::read(path)));
        TRY(check_font_file_embeddable(bytes, path));
        read.push_back({ path, std::make_shared<std::string const>(std::move(bytes)) });
    }
    return read;
}

Result<std::shared_ptr<BookFonts const>> book_fonts(Path const& book_folder)
{
    // Taken before the files are read: if one changes in between, the set is kept under the old
    // fingerprint and the next call reads again.
    auto const fingerprint = fingerprint_of(sorted_font_files(book_folder));
    {
        std::lock_guard const lock(kept_mutex);
        auto const kept = kept_fonts.find(book_folder);
        if (kept != kept_fonts.end() && kept->second.fingerprint == fingerprint)
            return kept->second.fonts;
    }

    std::vector<std::shared_ptr<typst::Font const>> own;
    auto const files = TRY(read_book_font_files(book_folder));
    for (auto const& file : files)
        std::ranges::move(faces_of(file.bytes), std::back_inserter(own));
    auto fonts = std::make_shared<BookFonts const>(std::move(own));

    // Two threads may both have found nothing and read the same fonts. The later one overwrites
    // the entry, while the first caller's set lives on through its shared pointer.
    std::lock_guard const lock(kept_mutex);
    kept_fonts[book_folder] = { fingerprint, fonts };
    return fonts;
}

}
