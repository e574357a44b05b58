/*
 * Turns a packed EPUB back into facts that tests can compare. BookFolder writes a book, packs it
 * with write_epub and reads the result twice, as raw bytes and as members unpacked by libzip.
 * Markup parses one member with expat into a flat list of elements in document order, each with
 * all the text inside it, and small selectors pick from that list. Ebook::faults() joins these
 * steps: it parses the package and each document and follows their links through the same address
 * helpers that target() uses.
 */
#include "tests/epub/ebook.hpp"

#include "base/text.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/project.hpp"
#include "folvane/render/epub.hpp"

#include <expat.h>
#include <set>
#include <zip.h>

namespace folvane::render::epub {

namespace {

// The open elements are kept as indexes, because pointers would dangle when the list grows.
struct Parsing {
    std::vector<Element> elements = {};
    std::vector<std::size_t> open = {};
};

void begin_element(void* data, char const* tag, char const** attributes)
{
    auto& [elements, open] = *static_cast<Parsing*>(data);
    Element element { tag, {} };
    // Expat passes names and values by turns and ends the list with a null pointer.
    for (; *attributes; attributes += 2)
        element.attributes[attributes[0]] = attributes[1];
    // This runs before the element itself is opened, so a link doesn't count as lying inside
    // itself.
    for (auto const outer : open)
        element.is_inside_a_link |= elements[outer].tag == "a";
    open.push_back(elements.size());
    elements.push_back(element);
}

void add_text(void* data, char const* text, int length)
{
    auto& [elements, open] = *static_cast<Parsing*>(data);
    // Text goes to every open element, so a paragraph also holds the words of its links. It is
    // appended because expat may deliver one run of text in several pieces.
    for (auto const outer : open)
        elements[outer].text.append(text, static_cast<std::size_t>(length));
}

std::map<std::string, std::string> unpacked(files::Path const& file)
{
    std::map<std::string, std::string> members;
    auto* archive = zip_open(file.c_str(), ZIP_RDONLY | ZIP_CHECKCONS, nullptr);
    zip_stat_t member;
    for (zip_uint64_t index = 0; zip_stat_index(archive, index, 0, &member) == 0; ++index) {
        // The prefix has six letters, which are cut from the name below. Members outside the
        // folder, such as mimetype, are left out.
        if (!std::string_view(member.name).starts_with("OEBPS/"))
            continue;
        auto& bytes = members[member.name + 6] = std::string(member.size, '\0');
        auto* packed = zip_fopen_index(archive, index, 0);
        zip_fread(packed, bytes.data(), bytes.size());
        zip_fclose(packed);
    }
    // Closes the archive without writing anything back.
    zip_discard(archive);
    return members;
}

// Borrows the server's query parser to undo percent escapes, by making the address the value of a
// parameter.
std::string decoded(std::string const& address) { return gui::server::parse_query("a=" + address).at("a"); }

// Finds the member that a link means. From text/000-keeper.xhtml the address
// ../images/001-my-map.png gives images/001-my-map.png, and one that is only a fragment gives the
// document itself.
std::string member_at(std::string const& document, std::string const& address)
{
    auto const path = decoded(address.substr(0, address.find('#')));
    return path.empty() ? document : (files::Path(document).parent_path() / path).lexically_normal().string();
}

}

Markup::Markup(std::string_view xml)
{
    Parsing parsing;
    auto* parser = XML_ParserCreate(nullptr);
    XML_SetUserData(parser, &parsing);
    XML_SetElementHandler(parser, begin_element, [](void* data, char const*) { static_cast<Parsing*>(data)->open.pop_back(); });
    XML_SetCharacterDataHandler(parser, add_text);
    // The check doesn't stop the test, so after a mistake in the markup the list holds the
    // elements up to that place.
    EXPECT_EQ(XML_Parse(parser, xml.data(), static_cast<int>(xml.size()), true), XML_STATUS_OK) << xml;
    XML_ParserFree(parser);
    elements = std::move(parsing.elements);
}

std::vector<Element> Markup::all(std::string_view selector) const
{
    std::vector<Element> found;
    for (auto const& element : elements) {
        // Each class gets a point before it and a blank behind it, so only whole names match:
        // .verse doesn't find verse-line.
        auto const classes = "." + replace_all(element["class"], " ", " .") + " ";
        if (element.tag == selector || "#" + element["id"] == selector || (selector.starts_with('.') && classes.contains(std::string(selector) + " ")))
            found.push_back(element);
    }
    return found;
}

Texts Markup::texts(std::string_view selector) const
{
    Texts found;
    for (auto const& element : all(selector))
        found.push_back(element.text);
    return found;
}

Texts Markup::attributes(std::string_view selector, std::string const& name) const
{
    Texts found;
    // An element without the attribute adds an empty text, so the list keeps one place for each
    // element found.
    for (auto const& element : all(selector))
        found.push_back(element[name]);
    return found;
}

Texts Ebook::names(std::string_view folder) const
{
    Texts found;
    for (auto const& [name, content] : members)
        if (name.starts_with(folder))
            found.push_back(name.substr(folder.size()));
    return found;
}

Element Ebook::target(std::string const& document, std::string const& address) const
{
    // The address must have a fragment and lead to a member that exists, as substr and at throw
    // otherwise. An element with an empty tag means that nothing has this id.
    auto const found = markup(member_at(document, address)).all(decoded(address.substr(address.find('#'))));
    return found.empty() ? Element {} : found.front();
}

Texts Ebook::faults() const
{
    Texts faults;
    // The package document doesn't list itself in its manifest.
    std::set<std::string> listed { "content.opf" };
    for (auto const& address : markup("content.opf").attributes("item", "href"))
        listed.insert(decoded(address));
    for (auto const& [name, content] : members) {
        auto const fault_if = [&](bool is_so, std::string const& what) { is_so ? faults.push_back(name + ": " + what) : void(); };
        fault_if(!listed.contains(name), "not in the manifest");
        auto const is_fit = [](char byte) { return std::isalnum(static_cast<unsigned char>(byte)) || std::string_view("-./").contains(byte); };
        fault_if(!std::ranges::all_of(name, is_fit) || name.contains(".."), "unfit name");
        if (!name.ends_with(".xhtml") && !name.ends_with(".opf") && !name.ends_with(".ncx"))
            continue;
        std::set<std::string> ids;
        for (auto const& element : Markup(content).elements) {
            // The insertion reports false when the id was there already. It is tried only for
            // elements that have one.
            fault_if(element.attributes.contains("id") && !ids.insert(element["id"]).second, "a second " + element["id"]);
            fault_if(element.tag == "a" && element.is_inside_a_link, "a link in a link");
            auto const needs_text = element.tag.starts_with("dc:") || element.tag == "title" || element.tag == "nav" || element.tag == "navMap";
            fault_if(needs_text && trim(element.text).empty(), "an empty " + element.tag);
            // Whichever of the two attributes is there becomes the address.
            auto const address = element["href"] + element["src"];
            fault_if(address.find_first_of(" []") != address.npos, "an unfit address " + address);
            // Web addresses aren't followed. Any other address has to be a member, so one with a
            // different scheme is reported too.
            if (address.empty() || address.starts_with("https://"))
                continue;
            // The order protects target(), which needs an existing member and a fragment.
            auto const leads_somewhere = members.contains(member_at(name, address)) && (!address.contains('#') || !target(name, address).tag.empty());
            fault_if(!leads_somewhere, address + " leads nowhere");
        }
    }
    return faults;
}

BookFolder::BookFolder(std::string const& book_file)
{
    // The front matter comes first, so that the given text continues the table of the book and can
    // open further tables. Without these pages the first chapter gets number 000.
    write("book.toml", "[frontmatter]\nhalf_title = false\ntitle_page = false\ncopyright = false\ncontents = false\n[book]\n" + book_file);
    write("manuscript/01.md", "# One\n\nIt was late.\n");
}

Result<Ebook> BookFolder::ebook(files::Path const& book) const
{
    auto const project = project::open(book.empty() ? path : book).value();
    // Only an error in the packing is handed back. A book that can't be opened or loaded is a
    // mistake in the test, and value() ends it.
    TRY(write_epub(project::load_book(project).value(), project::load_design(project).value(), project.root, path / "build/book.epub", {}));
    return Ebook { read("build/book.epub"), unpacked(path / "build/book.epub") };
}

Markup BookFolder::one_page() const
{
    auto const project = project::open(path).value();
    auto const page = write_book_html(project::load_book(project).value(), project::load_design(project).value(), project.root, { .output_folder = path / "build" });
    // Only the stage is parsed, since expat accepts a single root element. The first script has to
    // follow it, or the length would be wrong.
    auto const begin = page.find("<div class=\"vp-stage\">");
    return Markup(page.substr(begin, page.find("<script>") - begin));
}

}
