/*
 * Writes a book's contents twice from one list of entries, as the XHTML navigation document and as
 * the NCX. The list is gathered from the documents in reading order and its labels are escaped
 * there, so both writers paste address and text in as they are. The navigation document also
 * carries a hidden list of landmarks, which the NCX lacks.
 */
#include "folvane/render/epub/package.hpp"

#include "base/fill.hpp"
#include "base/unicode.hpp"
#include "base/xml.hpp"
#include "folvane/render/epub/markup.hpp"

#include <set>

namespace folvane::render::epub {

namespace {

struct Entry {
    std::string address, text; // both escaped
};

// Never none: an empty list is a fault.
std::vector<Entry> contents_entries(ir::Book const& book, Design const& design, std::vector<EpubDocument> const& documents)
{
    // The address comes ready for an attribute, so only the label is escaped; escaping both would
    // spoil an address that holds an entity.
    auto const named = [&](EpubDocument::Entry const& entry) {
        auto const label = typst_gen::contents_label(book.meta.language, design, *entry.section);
        return Entry { entry.address, is_blank(label) ? "Untitled" : xml_escape(label) };
    };
    std::vector<Entry> entries;
    for (auto const& document : documents)
        for (auto const& entry : document.entries)
            if (entry.section->in_toc)
                entries.push_back(named(entry));
    // When no section is marked for the contents, the first section of the first document stands
    // in. This relies on at least one document with at least one entry.
    if (entries.empty())
        entries.push_back(named(documents.front().entries.front()));
    return entries;
}

// The first of each type: shops allow no second.
std::string write_landmarks(std::vector<EpubDocument> const& documents)
{
    std::string items;
    std::set<std::string_view> types;
    auto const add = [&](std::string_view type, EpubDocument::Entry const& entry, std::string_view text) {
        fill(items, "<li><a epub:type=\"{}\" href=\"{}\">{}</a></li>\n", type, entry.address, xml_escape(text));
    };
    EpubDocument::Entry const* start = nullptr;
    for (auto const& document : documents) {
        for (auto const& entry : document.entries) {
            auto const title = entry.section->title.value_or("");
            // insert reports true only for a type not met before, so a second dedication gets no
            // landmark. A blank title falls back to the type with its first letter raised:
            // "dedication" becomes "Dedication".
            if (auto const type = epub_type(entry.section->kind); type && types.insert(*type).second)
                add(*type, entry, is_blank(title) ? filled("{}{}", upper_case(type->substr(0, 1)), type->substr(1)) : title);
            if (!start && ir::is_body_matter(entry.section->kind))
                start = &entry;
        }
    }
    // Added after the loop, so it comes last in the list. It bypasses the set of types, as it is
    // added only once.
    if (start)
        add("bodymatter", *start, "Start Reading");
    return items.empty() ? "" : filled("<nav epub:type=\"landmarks\" id=\"landmarks\" hidden=\"hidden\"><ol>\n{}</ol></nav>\n", items);
}

}

std::string write_nav_document(ir::Book const& book, Design const& design, std::vector<EpubDocument> const& documents)
{
    auto const heading = contents_heading(book);
    auto body = filled("<body>\n<nav epub:type=\"toc\" id=\"toc\"><h1>{}</h1>\n<ol>\n", xml_escape(heading));
    for (auto const& [address, text] : contents_entries(book, design, documents))
        fill(body, "<li><a href=\"{}\">{}</a></li>\n", address, text);
    fill(body, "</ol></nav>\n{}</body>", write_landmarks(documents));
    return xhtml_document(book.meta, heading, R"(<link rel="stylesheet" type="text/css" href="style.css"/>)", body);
}

std::string write_ncx(ir::Book const& book, Design const& design, std::vector<EpubDocument> const& documents)
{
    auto out = filled("{}<ncx xmlns=\"http://www.daisy.org/z3986/2005/ncx/\" version=\"2005-1\">\n", xml_declaration);
    // The same identifier as in the package document, so that a reading system can match the two.
    // The depth is 1 because the list below is flat.
    fill(out, "<head><meta name=\"dtb:uid\" content=\"{}\"/><meta name=\"dtb:depth\" content=\"1\"/></head>\n",
        xml_escape(book_identifier(book.meta)));
    fill(out, "<docTitle><text>{}</text></docTitle>\n", xml_escape(title_of(book.meta)));
    if (auto const authors = ir::author_line(book.meta); !is_blank(authors))
        fill(out, "<docAuthor><text>{}</text></docAuthor>\n", xml_escape(authors));
    out += "<navMap>\n";
    // Counts from 1, and one number serves as both the id and the play order, so neither can
    // repeat.
    for (std::size_t number = 1; auto const& [address, text] : contents_entries(book, design, documents)) {
        fill(out, "<navPoint id=\"nav{}\" playOrder=\"{}\"><navLabel><text>{}</text></navLabel><content src=\"{}\"/></navPoint>\n",
            number, number, text, address);
        ++number;
    }
    return out + "</navMap>\n</ncx>\n";
}

}
