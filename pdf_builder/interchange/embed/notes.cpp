#include "pdf_builder/interchange/embed/notes.hpp"

#include "base/drawing.hpp"
#include "base/pdf_pages.hpp"
#include "pdf_builder/interchange/embed/needs.hpp"

#include <qpdf/QPDFAcroFormDocumentHelper.hh>
#include <qpdf/QPDFAnnotationObjectHelper.hh>
#include <qpdf/QPDFPageDocumentHelper.hh>
#include <qpdf/QPDFPageObjectHelper.hh>
#include <string>
#include <vector>

namespace folvane::pdf_builder::interchange::embed {

namespace {

constexpr int unseen = an_hidden | an_no_view;

QPDFPageObjectHelper page_at(QPDF& pdf, std::size_t index) { return QPDFPageDocumentHelper(pdf).getAllPages().at(index); }

// Many programs keep only what a note is, and leave it to each viewer how it looks. Which layers are switched off is theirs to
// work out, too.
bool is_left_to_viewers(QPDFAnnotationObjectHelper note)
{
    auto const kind = note.getSubtype();
    if (kind == "/Link" || kind == "/Popup" || (note.getFlags() & unseen) != 0)
        return false;
    if (!note.getAppearanceStream("/N").isStream())
        return kind != "/Text" && kind != "/FileAttachment"; // nobody drew the icon of a comment
    return note.getObjectHandle().hasKey("/OC");
}

// A file that holds these notes on an empty page, and what viewers need to draw them.
std::string with_notes_alone(QPDF& pdf, QPDFObjectHandle::Rectangle const& page_box, std::vector<QPDFObjectHandle> const& notes)
{
    QPDF alone;
    alone.emptyPDF();
    auto const copied = [&](QPDFObjectHandle object) { return alone.copyForeignObject(object.isIndirect() ? object : pdf.makeIndirectObject(object)); };
    for (auto const* about_notes : { "/AcroForm", "/OCProperties" }) {
        if (auto value = pdf.getRoot().getKey(about_notes); !value.isNull())
            alone.getRoot().replaceKey(about_notes, copied(value));
    }
    auto on_page = QPDFObjectHandle::newArray();
    for (auto const& note : notes) {
        auto copy = copied(note);
        copy.replaceKey("/F", QPDFObjectHandle::newInteger(an_print));
        on_page.appendItem(copy);
    }
    auto page = QPDFObjectHandle::parse("<</Type/Page>>");
    page.replaceKey("/MediaBox", QPDFObjectHandle::newFromRectangle(page_box));
    page.replaceKey("/Annots", on_page);
    alone.addPage(page, true);
    return write_pdf(alone);
}

// These notes as a viewer shows them, in one.
QPDFObjectHandle drawn_as_one(QPDF& pdf, QPDFObjectHandle::Rectangle const& page_box, std::vector<QPDFObjectHandle> const& notes)
{
    auto const drawn = drawing::redraw_pdf(with_notes_alone(pdf, page_box, notes));
    if (!drawn)
        return QPDFObjectHandle::newNull();
    QPDF looks;
    looks.setImmediateCopyFrom(true);
    looks.processMemoryFile("looks", drawn->data(), drawn->size());
    auto look = pdf.copyForeignObject(page_at(looks, 0).getFormXObjectForPage());
    look.getDict().removeKey("/Group"); // a highlight mixes with what lies below it
    auto note = QPDFObjectHandle::parse("<</Type/Annot/Subtype/Stamp/AP<<>>>>");
    note.replaceKey("/Rect", QPDFObjectHandle::newFromRectangle(page_box));
    note.getKey("/AP").replaceKey("/N", look);
    return note;
}

void draw_what_is_left_to_viewers(QPDF& pdf, std::size_t page_index)
{
    auto page = page_at(pdf, page_index);
    auto drawn = QPDFObjectHandle::newArray();
    std::vector<QPDFObjectHandle> left; // since the last that comes with its look: later ones lie above earlier ones
    auto const draw_left = [&] {
        if (!left.empty())
            drawn.appendItem(drawn_as_one(pdf, page.getCropBox().getArrayAsRectangle(), left));
        left.clear();
    };
    auto notes = page.getObjectHandle().getKey("/Annots");
    for (auto index = 0; notes.isArray() && index < notes.getArrayNItems(); ++index) {
        auto note = notes.getArrayItem(index);
        if (note.isDictionary() && is_left_to_viewers(note)) {
            left.push_back(note);
            continue;
        }
        draw_left();
        drawn.appendItem(note);
    }
    draw_left();
    page.getObjectHandle().replaceKey("/Annots", drawn);
}

}

void draw_notes_on_pages(QPDF& pdf, std::span<std::size_t const> pages)
{
    for (auto const page : pages)
        draw_what_is_left_to_viewers(pdf, page);
    QPDFAcroFormDocumentHelper(pdf).generateAppearancesIfNeeded(); // the looks that are left may be older than the words
    QPDFPageDocumentHelper(pdf).flattenAnnotations(0, unseen);
}

}
