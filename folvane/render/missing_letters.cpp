/*
 * Letters that no face in the book's list covers are set on trial pages, and those whose text
 * comes out with glyph 0 are returned. When the fonts or the layout fail, the result is empty,
 * just as when nothing is missing.
 */
#include "folvane/render/missing_letters.hpp"

#include "base/unicode.hpp"
#include "folvane/render/pdf.hpp"
#include "folvane/render/typst_gen.hpp"

#include <algorithm>

namespace folvane::render {

namespace {

void gather_boxes(typst::Frame const& frame, std::u32string& letters)
{
    // One glyph 0, a font's sign for a letter it lacks, is enough to take the item's whole text.
    for (auto const& item : frame.items) {
        if (auto const* group = std::get_if<typst::Group>(&item.kind))
            gather_boxes(*group->frame, letters);
        else if (auto const* text = std::get_if<typst::TextItem>(&item.kind); text && std::ranges::count(text->glyphs, 0U, &typst::Glyph::id) > 0)
            letters += characters_of(text->text);
    }
}

}

// A letter that no face lists may still be put together from others, or show nothing at all. Only a page tells.
std::u32string missing_letters(std::set<char32_t> const& letters, std::filesystem::path const& book_folder)
{
    auto const fonts = pdf::book_fonts(book_folder);
    std::string source;
    // Each goes into a paragraph of its own, so that neighbours aren't shaped together.
    for (auto const letter : letters)
        if (fonts && !(*fonts)->book().find_for(letter, {}))
            source += "#" + typst_gen::typst_string(text_of({ &letter, 1 })) + "\n\n";
    auto const page = source.empty() ? Result<typst::Document>() : pdf::compile_book(source, book_folder, book_folder, "letters without a face");
    std::u32string boxes;
    if (page)
        for (auto const& each : page->pages)
            gather_boxes(*each.frame, boxes);
    return boxes;
}

}
