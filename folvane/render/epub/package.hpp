// What tells a reading system about the rest of an ebook: its details, its files, their order and its contents.
#pragma once

#include "folvane/render/epub/fonts.hpp"
#include "folvane/render/epub/writer.hpp"

#include <chrono>

namespace folvane::render::epub {

inline constexpr std::string_view xml_declaration = "<?xml version=\"1.0\" encoding=\"utf-8\"?>\n";

// Names count from the package document.
struct EpubDocument {
    struct Entry {
        ir::Section const* section;
        std::string address; // "text/003-the-storm.xhtml", or behind "#" a place in it; ready for an attribute
    };
    std::string name, content;
    std::vector<Entry> entries; // the sections that it holds; at least one
};

struct PackedPicture {
    std::string name;
    std::filesystem::path file = {};
    std::string_view media_type;
    bool is_cover = false;
    std::string bytes = {}; // of one that has no file
};

struct Package {
    std::vector<EpubDocument> documents = {}; // in reading order; at least one
    std::vector<EbookFont> fonts = {};
    std::vector<PackedPicture> pictures = {};
    std::vector<std::string> descriptions = {}; // of the pictures in the text, each time that one is shown; may be blank
};

// Those that the documents show. They are pixels: a Kindle sets a book less well that has more than 25 drawings.
Result<void> pack_ornaments(Package& package, Design const& design);

std::string book_identifier(ir::Metadata const& meta);
std::string write_package_document(ir::Metadata const& meta, Package const& package, std::chrono::sys_seconds modified);

// The contents, twice: the NCX is for reading systems that know only EPUB 2.
std::string write_nav_document(ir::Book const& book, Design const& design, std::vector<EpubDocument> const& documents);
std::string write_ncx(ir::Book const& book, Design const& design, std::vector<EpubDocument> const& documents);

// The frame around every document. `head` is what follows the title there.
std::string xhtml_document(ir::Metadata const& meta, std::string_view title, std::string_view head, std::string_view body);

}
