// An ebook as a reading system gets it: unpacked and parsed, so that tests can ask for facts.
#pragma once

#include "folvane/ir.hpp"
#include "tests/temporary_folder.hpp"

#include <map>

namespace folvane::render::epub {

using Texts = std::vector<std::string>;

struct Element {
    std::string tag;
    std::map<std::string, std::string> attributes;
    std::string text = {}; // of all that is inside it
    bool is_inside_a_link = false;

    std::string operator[](std::string const& name) const { return attributes.contains(name) ? attributes.at(name) : ""; }
};

struct Markup {
    explicit Markup(std::string_view xml); // fails the test when it isn't well formed

    std::vector<Element> all(std::string_view selector) const; // "p", ".verse" or "#map"
    Texts texts(std::string_view selector) const;
    Texts attributes(std::string_view selector, std::string const& name) const;

    std::vector<Element> elements;
};

struct Ebook {
    std::string bytes;
    std::map<std::string, std::string> members; // those below OEBPS/, by their names there

    Texts names(std::string_view folder) const;
    Markup markup(std::string const& name) const { return Markup(members.at(name)); }
    Element target(std::string const& document, std::string const& address) const; // of a link in that document

    // What the shops' checker would fault: a name, an id that stands twice, an address that leads nowhere, an empty list …
    Texts faults() const;
};

// A folder with a book file, to which a test adds chapters and pictures.
struct BookFolder : TemporaryFolder {
    explicit BookFolder(std::string const& book_file = "title = \"Tides\"\nauthor = \"Ann Lee\"\n"); // what follows "[book]"

    Result<Ebook> ebook(files::Path const& book = {}) const; // of this folder, or of another book into this folder
    Markup one_page() const; // its sections
};

}
