/*
 * Lists font families by name, for the shared fonts, for those without a file and for a book's
 * own, and finds the files of an installed family. A face has the same number in the font book and
 * in the list of faces, and the filters here rest on that.
 */
#include "folvane/render/pdf.hpp"

#include "base/unicode.hpp"
#include "folvane/render/pdf/shared_fonts.hpp"

#include <set>

namespace folvane::render::pdf {

namespace {

// The set joins the faces of one family and sorts the names.
Families families_of(typst::FontBook const& book, std::function<bool(std::size_t face)> const& counts)
{
    std::set<std::string> families;
    for (std::size_t face = 0; face < book.faces().size(); ++face) {
        if (counts(face))
            families.insert(book.faces()[face].family);
    }
    return { families.begin(), families.end() };
}

}

Families shared_families()
{
    return families_of(shared_fonts().book, [](std::size_t) { return true; });
}

Families bundled_families()
{
    return families_of(shared_fonts().book, [](std::size_t face) { return shared_fonts().faces[face]->file().empty(); });
}

Result<Families> families_in_book(Path const& book_folder)
{
    auto const fonts = TRY(book_fonts(book_folder));
    // A book's own faces come before the shared ones, so the number alone tells them apart.
    return families_of(fonts->book(), [&](std::size_t face) { return face < fonts->own_faces(); });
}

std::vector<Path> installed_files(std::string_view family)
{
    auto const& [faces, book] = shared_fonts();
    auto const wanted = lower_case(family);
    std::set<Path> found;
    for (std::size_t face = 0; face < faces.size(); ++face) {
        // Upper and lower case do not matter. A collection that holds several faces of the family
        // is listed once.
        if (!faces[face]->file().empty() && lower_case(book.faces()[face].family) == wanted)
            found.insert(faces[face]->file());
    }
    return { found.begin(), found.end() };
}

}
