// What the writers of markup share while one book is written: which sections, pictures and anchors this output holds,
// and the notes and captions that have been counted so far.
#pragma once

#include "base/pictures.hpp"
#include "folvane/render/typst_gen.hpp"

namespace folvane::render::epub {

enum class Output {
    Ebook, // a document for each section
    OnePage
};

struct ShownPicture {
    std::string address; // as a document names it, ready for an attribute
    std::optional<PixelSize> size = {}; // known only of those that are packed
    std::optional<Size> seen = {}; // in points; its proportions count
    std::string width_attribute = {}; // ` width="200"` of a drawing that became pixels
};
using ShownPictures = std::map<std::string, ShownPicture, std::less<>>; // by their sources; one that isn't here is left out

struct WrittenNote {
    std::size_t number;
    std::string id, mark_id, markup = {};
};

typst_gen::SectionList sections_of(ir::Book const& book, Output output);
bool shows_its_blocks(ir::Section const& section); // half title, title page and contents are made from the book's details
std::vector<std::string> pictures_in_the_text(typst_gen::SectionList const& sections);

// It refers to the book and the design and must not outlive them.
class XhtmlWriter {
public:
    XhtmlWriter(ir::Book const& book, Design const& design, Output output, ShownPictures pictures, std::size_t first_number = 0);

    ir::Book const& book;
    Design const& design;
    Output const output;
    typst_gen::SectionList const sections;
    typst_gen::TextsById const reference_texts;

    std::vector<WrittenNote> notes = {}; // those that are still to be listed
    std::size_t note_count = 0; // so far in this document, or in the book when print gathers them at its back
    std::uint64_t figures = 0, tables = 0; // in the whole book

    ShownPicture const* picture(std::string_view source) const;

    bool begins_document(std::size_t position) const; // else the section follows the one before on the same screen
    std::string document_name(std::size_t position) const; // of a section: "003-the-storm.xhtml"
    std::string section_address(std::size_t position) const;
    std::optional<std::string> anchor_address(std::string_view id) const; // nothing when this output doesn't hold it

    // No id stands twice in a document.
    void begin_document();
    std::string id_attribute(std::string_view id); // for an id of the book's: ` id="map"`, or nothing for a second "map"
    std::string own_id(std::string const& wanted); // for one of the program's, which gives way to those of the book
    void reserve_id(std::string const& id); // for one of the program's that stands before the book

private:
    void collect_anchors(std::size_t position);

    ShownPictures pictures_;
    std::size_t first_number_; // of the first section's document: 1 behind a cover
    std::map<std::string, std::size_t> anchors_; // the position of the first section that holds each
    std::set<std::string> ids_; // of this document
};

// The book's details as every document says them.
bool is_blank(std::string_view text);
std::string_view title_of(ir::Metadata const& meta); // never blank, nor with a blank at its end
std::string language_of(ir::Metadata const& meta); // never blank; "en_GB" is "en-GB"
std::string_view direction_attribute(ir::Metadata const& meta); // ` dir="rtl"` or nothing
std::string_view direction_of_paragraph(ir::Metadata const& meta, ir::Inlines const& words); // nothing where it runs as the book does
std::string_view direction_of_code(ir::Metadata const& meta); // which never turns: ` dir="ltr"` where all else does

}
