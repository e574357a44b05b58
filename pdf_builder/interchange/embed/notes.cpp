#include "pdf_builder/interchange/embed/notes.hpp"

#include "base/pdf_pages.hpp"
#include "pdf_builder/interchange/embed/needs.hpp"

#include <qpdf/QPDFAcroFormDocumentHelper.hh>
#include <qpdf/QPDFAnnotationObjectHelper.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFPageObjectHelper.hh>
#include <qpdf/QPDFWriter.hh>
#include <set>
#include <string>

namespace folvane::pdf_builder::interchange::embed {

namespace {

constexpr int unseen = an_hidden | an_no_view;

// Many programs keep only what a note is, and leave it to each viewer how it looks. Which layers are switched off is theirs to
// work out, too.
bool is_left_to_viewers(QPDFAnnotationObjectHelper note, bool fields_lack_looks)
{
    auto const kind = note.getSubtype();
    if (kind == "/Link" || kind == "/Popup" || (note.getFlags() & unseen) != 0)
        return false;
    if (!note.getAppearanceStream("/N").isStream())
        return kind != "/Text" && kind != "/FileAttachment"; // nobody drew the icon of a comment
    return note.getObjectHandle().hasKey("/OC") || (kind == "/Widget" && fields_lack_looks);
}

QPDFPageObjectHelper page_at(QPDF& pdf, std::size_t index) { return QPDFPageDocumentHelper(pdf).getAllPages().at(index); }

// The file with these notes on an otherwise empty page, and no other page.
std::string with_notes_alone(std::string_view file, std::size_t page_index, std::set<int> const& notes)
{
    QPDF pdf;
    pdf.setSuppressWarnings(true);
    pdf.processMemoryFile("notes", file.data(), file.size());
    QPDFPageDocumentHelper document(pdf);
    auto const pages = document.getAllPages();
    for (std::size_t index = 0; index < pages.size(); ++index) {
        if (index != page_index)
            document.removePage(pages[index]);
    }
    auto page = page_at(pdf, 0);
    auto object = page.getObjectHandle();
    object.replaceKey("/MediaBox", page.getCropBox());
    object.replaceKey("/Rotate", QPDFObjectHandle::newInteger(0));
    object.removeKey("/CropBox");
    object.removeKey("/Contents");
    auto wanted = QPDFObjectHandle::newArray();
    for (auto const index : notes) {
        auto note = object.getKey("/Annots").getArrayItem(index);
        note.replaceKey("/F", QPDFObjectHandle::newInteger(an_print));
        wanted.appendItem(note);
    }
    object.replaceKey("/Annots", wanted);
    QPDFWriter writer(pdf);
    writer.setOutputMemory();
    writer.write();
    auto const written = writer.getBufferSharedPointer();
    return { reinterpret_cast<char const*>(written->getBuffer()), written->getSize() };
}

// These notes as a viewer shows them, in one.
QPDFObjectHandle drawn_as_one(QPDF& pdf, std::string_view file, std::size_t page_index, std::set<int> const& notes)
{
    auto const drawn = redraw_pdf(with_notes_alone(file, page_index, notes));
    if (!drawn)
        return QPDFObjectHandle::newNull();
    QPDF looks;
    looks.setImmediateCopyFrom(true);
    looks.processMemoryFile("looks", drawn->data(), drawn->size());
    auto look = pdf.copyForeignObject(page_at(looks, 0).getFormXObjectForPage());
    look.getDict().removeKey("/Group"); // a highlight mixes with what lies below it
    auto note = QPDFObjectHandle::parse("<</Type/Annot/Subtype/Stamp/AP<<>>>>");
    note.replaceKey("/Rect", page_at(pdf, page_index).getCropBox());
    note.getKey("/AP").replaceKey("/N", look);
    return note;
}

void draw_what_is_left_to_viewers(QPDF& pdf, std::string_view file, std::size_t page_index)
{
    auto page = page_at(pdf, page_index).getObjectHandle();
    auto const fields_lack_looks = QPDFAcroFormDocumentHelper(pdf).getNeedAppearances();
    auto drawn = QPDFObjectHandle::newArray();
    std::set<int> left; // since the last that comes with its look: later ones lie above earlier ones
    auto const draw_left = [&] {
        if (!left.empty())
            drawn.appendItem(drawn_as_one(pdf, file, page_index, left));
        left.clear();
    };
    auto notes = page.getKey("/Annots");
    for (auto index = 0; notes.isArray() && index < notes.getArrayNItems(); ++index) {
        auto note = notes.getArrayItem(index);
        if (note.isDictionary() && is_left_to_viewers(note, fields_lack_looks)) {
            left.insert(index);
            continue;
        }
        draw_left();
        drawn.appendItem(note);
    }
    draw_left();
    page.replaceKey("/Annots", drawn);
}

}

void draw_notes_on_pages(QPDF& pdf, std::string_view file, std::span<std::size_t const> pages)
{
    for (auto const page : pages)
        draw_what_is_left_to_viewers(pdf, file, page);
    QPDFPageDocumentHelper(pdf).flattenAnnotations(0, unseen);
}

}
