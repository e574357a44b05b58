/*
 * Writes the package document of an EPUB: the book's details, the manifest of its files and the
 * spine that orders its documents. It also makes the book's identifier and the frame around XHTML
 * documents, which the writers of the contents use too. The manifest and the spine each derive a
 * document's id from its position, so both must go through the documents in the same order. Fonts,
 * pictures and descriptions are read from the package here and have to be in it by then.
 */
#include "folvane/render/epub/package.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/language.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "base/xml.hpp"
#include "folvane/contributors.hpp"
#include "folvane/render/epub.hpp"
#include "folvane/render/epub/addresses.hpp"

namespace folvane::render::epub {

namespace {

// A year, a month, a day or a moment: each is the beginning of the last.
bool is_epub_date(std::string_view text)
{
    constexpr std::string_view beginning_of_a_year = "0000-01-01T00:00:00Z";
    if (text.size() != 4 && text.size() != 7 && text.size() != 10 && text.size() != beginning_of_a_year.size())
        return false;
    // What the text lacks is taken from the end of the pattern: "2021-03" is 7 characters long, so
    // it gains "-01T00:00:00Z".
    auto const moment = filled("{}{}", text, beginning_of_a_year.substr(text.size()));
    auto const time = read_utc_time(moment);
    // Writing the time out again must give the same text. This turns down a date that reading
    // would shift to another day, or one that is spelled differently.
    return time && utc_time_text(*time) == moment;
}

// The type and the place refer to the title by its id, so each title in the document needs an id
// of its own.
void write_title(std::string& out, std::string_view id, std::string_view type, int place, std::string_view text)
{
    fill(out, "<dc:title id=\"{}\">{}</dc:title>\n", id, xml_escape(text));
    fill(out, "<meta refines=\"#{}\" property=\"title-type\">{}</meta>\n", id, type);
    fill(out, "<meta refines=\"#{}\" property=\"display-seq\">{}</meta>\n", id, place);
}

void write_person(std::string& out, std::string_view tag, std::string const& id, std::string_view name, std::optional<std::string_view> role)
{
    // A blank name writes nothing, yet the caller has already spent its number: the authors "" and
    // "Ann" give just creator1.
    if (is_blank(name))
        return;
    fill(out, "<dc:{} id=\"{}\">{}</dc:{}>\n", tag, id, xml_escape(name), tag);
    if (role)
        fill(out, "<meta refines=\"#{}\" property=\"role\" scheme=\"marc:relators\">{}</meta>\n", id, *role);
}

void write_people(std::string& out, ir::Metadata const& meta)
{
    // The single author counts only when the list is empty; otherwise the list is used alone.
    auto const authors = meta.authors.empty() ? std::vector { meta.author } : meta.authors;
    for (std::size_t number = 0; auto const& name : authors)
        write_person(out, "creator", filled("creator{}", number++), name, "aut");
    // A role without a code leaves the contributor in, with no role line.
    for (std::size_t number = 0; auto const& [name, role] : meta.contributors)
        write_person(out, "contributor", filled("contrib{}", number++), name, contributors::relator_code(role));
}

// The checker of the shops faults an element without text.
void write_detail(std::string& out, std::string_view tag, std::optional<std::string> const& text, std::string_view prefix = "")
{
    // The prefix goes in unescaped, so it has to be plain text such as "urn:isbn:".
    if (text && !is_blank(*text))
        fill(out, "<dc:{}>{}{}</dc:{}>\n", tag, prefix, xml_escape(trim_end(*text)), tag);
}

// Each picture of an animation says before it how long it stays.
bool is_moving_gif(std::string_view file)
{
    using namespace std::literals;
    // The second pattern begins with a 0 ahead of the mark, so a search from the first mark can't
    // find that one again; a file with a single mark counts as still. The sv suffix keeps the
    // length, without which the leading 0 would end the pattern at once.
    auto const first = file.find("\x21\xF9\x04"sv);
    return first != file.npos && file.find("\0\x21\xF9\x04"sv, first) != file.npos; // what lies before the second ends with a 0
}

// Shops show it to those who can't see, or read with their ears or fingers. Ornaments and the cover tell them nothing.
std::string write_accessibility(Package const& package)
{
    // The type is tested first, so only GIFs are read from disk. One that can't be read counts as
    // still.
    auto const is_moving = [](PackedPicture const& picture) {
        return picture.media_type == "image/gif" && is_moving_gif(files::read(picture.file).value_or(""));
    };
    std::string out;
    auto const add = [&](std::string_view property, std::string_view value) { fill(out, "<meta property=\"schema:{}\">{}</meta>\n", property, value); };
    add("accessMode", "textual");
    if (!package.descriptions.empty())
        add("accessMode", "visual");
    // A single blank description means that text alone isn't enough. With no pictures in the text
    // any_of is false, and "textual" is right.
    add("accessModeSufficient", std::ranges::any_of(package.descriptions, is_blank) ? "textual,visual" : "textual");
    add("accessibilityFeature", "tableOfContents");
    add("accessibilityFeature", "structuralNavigation");
    // Movement is found here, but not whether it flashes, so a moving picture makes the hazard
    // unknown rather than certain.
    add("accessibilityHazard", std::ranges::any_of(package.pictures, is_moving) ? "unknown" : "none");
    return out;
}

std::string write_metadata(ir::Metadata const& meta, Package const& package, std::chrono::sys_seconds modified)
{
    // The package element names this id as its unique identifier; the two must stay the same.
    auto out = filled("<dc:identifier id=\"bookid\">{}</dc:identifier>\n", xml_escape(book_identifier(meta)));
    write_title(out, "title", "main", 1, title_of(meta));
    if (!is_blank(meta.subtitle.value_or("")))
        write_title(out, "subtitle", "subtitle", 2, trim_end(*meta.subtitle));
    write_detail(out, "language", language_of(meta));
    fill(out, "<meta property=\"dcterms:modified\">{}</meta>\n", utc_time_text(modified));
    write_people(out, meta);
    write_detail(out, "publisher", meta.publisher);
    write_detail(out, "description", meta.description);
    // A date in another form is left out, and the rest of the details are still written.
    if (meta.published && is_epub_date(*meta.published))
        write_detail(out, "date", meta.published);
    // A second identifier without an id, so the one above remains the book's unique identifier
    // even when there is an ISBN.
    write_detail(out, "identifier", meta.isbn, "urn:isbn:");
    for (auto const& keyword : meta.keywords)
        write_detail(out, "subject", keyword);
    if (!is_blank(meta.series.value_or(""))) {
        fill(out, "<meta property=\"belongs-to-collection\" id=\"series\">{}</meta>\n", xml_escape(*meta.series));
        out += "<meta refines=\"#series\" property=\"collection-type\">series</meta>\n";
        if (meta.series_index)
            fill(out, "<meta refines=\"#series\" property=\"group-position\">{}</meta>\n", *meta.series_index);
    }
    // The older way to name a cover. It points to an id in the manifest, so it must match the one
    // that write_manifest gives the cover.
    if (std::ranges::any_of(package.pictures, &PackedPicture::is_cover))
        out += "<meta name=\"cover\" content=\"cover-image\"/>\n";
    return out + write_accessibility(package);
}

std::string document_id(std::size_t position) { return "s" + three_digits(position); }

std::string_view font_media_type(std::string_view file)
{
    if (file.ends_with(".otf"))
        return "font/otf";
    return file.ends_with(".woff2") ? "font/woff2" : "font/ttf";
}

std::string write_manifest(Package const& package)
{
    std::string out;
    std::set<std::string> ids;
    auto const add_item = [&](std::string const& wanted_id, std::string_view name, std::string_view media_type, std::string_view properties = "") {
        // Two files can ask for one id: "a.b.ttf" and "a-b.ttf" both want "font-a-b-ttf", and
        // free_name finds another for the second. The reference stays good because a set doesn't
        // move its elements.
        auto const& id = *ids.insert(free_name(wanted_id, [&](std::string const& other) { return ids.contains(other); })).first;
        fill(out, "<item id=\"{}\" href=\"{}\" media-type=\"{}\"{}/>\n", id, name, media_type,
            properties.empty() ? "" : filled(R"( properties="{}")", properties));
    };
    add_item("nav", "nav.xhtml", "application/xhtml+xml", "nav");
    add_item("ncx", "toc.ncx", "application/x-dtbncx+xml");
    add_item("css", "style.css", "text/css");
    // Added while only the three fixed ids are taken. The spine uses document_id without asking
    // free_name, so these ids have to come through unchanged.
    for (std::size_t position = 0; auto const& document : package.documents)
        add_item(document_id(position++), document.name, "application/xhtml+xml");
    for (auto const& font : package.fonts)
        for (auto const& face : font.faces)
            add_item("font-" + replace_all(face.file, ".", "-"), "fonts/" + face.file, font_media_type(face.file));
    // The position counts the cover too, although its number goes unused, so the other ids may
    // skip one.
    for (std::size_t position = 0; auto const& picture : package.pictures) {
        auto const id = "img" + three_digits(position++);
        add_item(picture.is_cover ? "cover-image" : id, picture.name, picture.media_type, picture.is_cover ? "cover-image" : "");
    }
    return out;
}

}

std::string book_identifier(ir::Metadata const& meta)
{
    // A uid wins, without the space around it. Otherwise the identifier follows from title and
    // author, so a change to either makes it another book to a reading system.
    if (!is_blank(meta.uid.value_or("")))
        return std::string(trim(*meta.uid));
    return filled("urn:folvane:{}-{}", ir::slugify(meta.title, "book"), ir::slugify(meta.author, "author"));
}

std::string write_package_document(ir::Metadata const& meta, Package const& package, std::chrono::sys_seconds modified)
{
    auto const language = language_of(meta);
    std::string out(xml_declaration);
    fill(out, "<package xmlns=\"http://www.idpf.org/2007/opf\" version=\"3.0\" unique-identifier=\"bookid\" xml:lang=\"{}\">\n", xml_escape(language));
    fill(out, "<metadata xmlns:dc=\"http://purl.org/dc/elements/1.1/\">\n{}</metadata>\n", write_metadata(meta, package, modified));
    fill(out, "<manifest>\n{}</manifest>\n", write_manifest(package));
    fill(out, "<spine toc=\"ncx\"{}>\n", is_right_to_left(language) ? R"( page-progression-direction="rtl")" : "");
    for (std::size_t position = 0; position < package.documents.size(); ++position)
        fill(out, "<itemref idref=\"{}\" linear=\"yes\"/>\n", document_id(position));
    return out + "</spine>\n</package>\n";
}

std::string xhtml_document(ir::Metadata const& meta, std::string_view title, std::string_view head, std::string_view body)
{
    auto const language = xml_escape(language_of(meta));
    // The title is escaped here, but head and body are pasted in as markup: the caller escapes
    // what they hold, and the body brings its own body element. The language stands twice, once
    // for XML and once for HTML.
    return filled("{}<!DOCTYPE html>\n"
                  "<html xmlns=\"http://www.w3.org/1999/xhtml\" xmlns:epub=\"http://www.idpf.org/2007/ops\" xml:lang=\"{}\" lang=\"{}\"{}>\n"
                  "<head>\n<meta charset=\"utf-8\"/>\n<title>{}</title>\n{}\n</head>\n{}\n</html>\n",
        xml_declaration, language, language, direction_attribute(meta), xml_escape(title), head, body);
}

}
