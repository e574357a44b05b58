/*
 * Turns a book and its design into one EPUB archive and writes it to disk. write_epub gathers the
 * parts in a Package: fonts, then pictures, then the documents that refer to those pictures, then
 * ornaments. pack_pictures yields a map from picture sources to addresses in the archive, and both
 * the descriptions and the pages depend on it. archive_of lays the finished package out as zip
 * members and adds the style sheet, the package document and the tables of contents. Errors travel
 * up through TRY, and the output file is written last.
 */
#include "folvane/render/epub.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "base/picture_head.hpp"
#include "base/xml.hpp"
#include "base/zip.hpp"
#include "folvane/printing/picture_faults.hpp"
#include "folvane/release/screen.hpp"
#include "folvane/render/epub/addresses.hpp"
#include "folvane/render/epub/markup.hpp"
#include "folvane/render/epub/package.hpp"
#include "folvane/render/epub/style_sheet.hpp"

#include <cmath>

namespace folvane::render::epub {

namespace {

// It has no XML declaration of its own; archive_of puts one in front. The path in it must stay
// equal to the name archive_of gives the package document, or a reader would not find the book.
constexpr std::string_view container = R"(<container version="1.0" xmlns="urn:oasis:names:tc:opendocument:xmlns:container">
<rootfiles><rootfile full-path="OEBPS/content.opf" media-type="application/oebps-package+xml"/></rootfiles>
</container>
)";

// Some reading systems use a book's fonts only when this file tells them to.
constexpr std::string_view display_options = R"(<?xml version="1.0" encoding="UTF-8"?>
<display_options>
  <platform name="*">
    <option name="specified-fonts">true</option>
  </platform>
</display_options>
)";

// A reader that scrolls makes the frame as high as what is in it, which is nothing at first. The condition stands
// apart, as old readers may drop a sheet that has one.
constexpr std::string_view cover_style = R"(<style>
html, body, section { margin: 0; padding: 0; height: 100%; }
body { text-align: center; }
img { max-width: 100%; max-height: 100%; object-fit: contain; vertical-align: top; }
</style>
<style>@media (max-height: 1px) { section { min-height: 500px; } }</style>)";

// In the order of their numbers: the cover, those above chapters, those in the text.
std::vector<std::string> picture_sources(ir::Book const& book, Design const& design)
{
    auto const sections = sections_of(book, Output::Ebook);
    // The first slot is the cover's even when the book has none; it then holds an empty source.
    std::vector<std::string> sources { book.meta.cover.value_or("") };
    for (auto const* section : sections)
        sources.emplace_back(opening_picture(design, *section));
    std::ranges::move(pictures_in_the_text(sections), std::back_inserter(sources));
    return sources;
}

// A file is packed once, however often and by whatever path the book names it.
ShownPictures pack_pictures(ir::Metadata const& meta, std::vector<screen::Picture> const& pictures, std::vector<PackedPicture>& packed)
{
    ShownPictures shown;
    for (auto const& picture : pictures) {
        // The running number in front keeps two pictures apart whose originals share a stem, such
        // as a/map.png and b/map.png.
        auto const stem = member_name(filled("{}-{}", three_digits(packed.size() + 1), picture.original.stem().string()));
        auto const name = filled("images/{}.{}", stem, picture.type.extension);
        // The last field marks the cover. If the book has none, the empty optional equals no
        // source and the mark stays false.
        packed.push_back({ name, picture.file, picture.type.media_type, std::ranges::count(picture.sources, meta.cover) > 0 });
        auto const& stated = picture.stated_size;
        // The width is given only when both the stated size and the size in pixels are known, and
        // never exceeds the latter: a stated width of 150 becomes 200, but 120 if the picture is
        // only 120 pixels wide.
        auto const width = stated && picture.size ? filled(R"( width="{}")", std::min<long>(std::lround(stated->width / 0.75), picture.size->width)) : "";
        // Every source that leads to this file gets the same entry. The address climbs out of
        // "text/", where the documents lie, to reach "images/".
        for (auto const& source : picture.sources)
            shown[source] = { "../" + name, picture.size, stated ? stated : size_on_screen(picture.file), width };
    }
    return shown;
}

// Gives one text for each place where a packed picture is shown, so a picture used twice counts
// twice. Within a section, images and plates that are blocks come before those in running text.
std::vector<std::string> picture_descriptions(ir::Book const& book, ShownPictures const& shown)
{
    std::vector<std::string> descriptions;
    auto const add = [&](auto const* picture) {
        // The pointer is null when a block or run is of another kind; such calls pass without
        // effect.
        if (picture && shown.contains(picture->src))
            descriptions.push_back(picture->alt);
    };
    for (auto const* section : sections_of(book, Output::Ebook)) {
        if (!shows_its_blocks(*section))
            continue;
        ir::visit_blocks(section->blocks, [&](ir::Block const& block) { add(std::get_if<ir::Image>(&block.kind)), add(std::get_if<ir::Plate>(&block.kind)); });
        ir::visit_inlines(section->blocks, [&](ir::Inline const& run) { add(std::get_if<ir::InlineImage>(&run.kind)); });
    }
    return descriptions;
}

EpubDocument cover_page(ir::Metadata const& meta, std::string_view address)
{
    // The document's entry keeps a pointer to this section, which is read after the function has
    // returned, so it has to be static.
    static ir::Section const section { .id = "cover", .kind = ir::SectionKind("cover"), .title = "Cover", .numbered = false, .in_toc = false };
    auto const body = filled("<body class=\"cover\">\n<section epub:type=\"cover\">\n<img src=\"{}\" alt=\"Cover of {}\"/>\n</section>\n</body>",
        address, xml_escape(title_of(meta)));
    return { "text/000-cover.xhtml", xhtml_document(meta, "Cover", cover_style, body), { { &section, "text/000-cover.xhtml" } } };
}

std::vector<EpubDocument> write_documents(ir::Book const& book, Design const& design, ShownPictures pictures)
{
    std::vector<EpubDocument> documents;
    // The cover's address has to be read here, before the map is moved into the writer.
    if (auto const cover = pictures.find(book.meta.cover.value_or("")); cover != pictures.end())
        documents.push_back(cover_page(book.meta, cover->second.address));

    // The last argument counts the documents that come before the writer's own: one with a cover
    // page, otherwise none.
    XhtmlWriter writer(book, design, Output::Ebook, std::move(pictures), documents.size());
    // The inner loop moves the position on, and as it runs at least once, each document takes at
    // least one section. With four sections and a new document beginning at position 2, the first
    // document holds 0 and 1, the second 2 and 3.
    for (std::size_t position = 0; position < writer.sections.size();) {
        auto const& first = *writer.sections[position];
        writer.begin_document();
        EpubDocument document { "text/" + writer.document_name(position), {}, {} };
        std::string sections;
        Pieces lines(sections, "\n");
        do {
            lines.add(write_section(writer, *writer.sections[position]));
            document.entries.push_back({ writer.sections[position], "text/" + writer.section_address(position) });
        } while (++position < writer.sections.size() && !writer.begins_document(position));

        // The first section gives the whole document its title; a missing or blank one is replaced
        // by the book's.
        auto const title = is_blank(first.title.value_or("")) ? title_of(book.meta) : *first.title;
        auto const body = filled("<body class=\"{}\">\n{}\n</body>", xml_escape(first.kind.name()), sections);
        document.content = xhtml_document(book.meta, title, R"(<link rel="stylesheet" type="text/css" href="../style.css"/>)", body);
        documents.push_back(std::move(document));
    }
    return documents;
}

// Reading systems know a book by its identifier. Those of books with several authors ended in "anonymous" once, and one that
// is out under such a name keeps it.
std::optional<std::string> identifier_to_keep(ir::Metadata const& meta, Path const& earlier_file)
{
    // The search is for this exact text: an identifier element written with other attributes or
    // spacing is not found, and the book then keeps its own identifier.
    constexpr std::string_view opening = "<dc:identifier id=\"bookid\">", ending = "-anonymous";
    constexpr std::size_t most_bytes = 10'000'000;
    // A first export has no earlier file. The failed read becomes empty bytes, and a failure to
    // open the archive or to find the package document in it ends in no identifier, not in an
    // error.
    auto const bytes = files::read(earlier_file).value_or("");
    auto const archive = zip::Reader::open(bytes);
    auto const package = archive ? archive->read("OEBPS/content.opf", most_bytes) : fail("");
    auto const at = package ? package->find(opening) : std::string::npos;
    if (at == std::string::npos)
        return std::nullopt;
    auto const begin = at + opening.size();
    auto const earlier = package->substr(begin, package->find('<', begin) - begin);
    // The compared part keeps the hyphen before "anonymous". An earlier "red-hill-anonymous" is
    // cut to "red-hill-", which fits a present "red-hill-jones" but not "red-hills-jones".
    auto const is_of_this_book = earlier.ends_with(ending) && meta.uid && meta.uid->starts_with(earlier.substr(0, earlier.size() - ending.size() + 1));
    // Only a book that has authors now takes the old name; without them its present identifier
    // stands.
    return is_of_this_book && !meta.authors.empty() ? std::optional(earlier) : std::nullopt;
}

Result<std::string> archive_of(ir::Book const& book, Design const& design, Package const& package, std::chrono::sys_seconds modified)
{
    // The members are passed to zip::write in the order of this list, so new ones belong behind
    // "mimetype".
    std::vector<zip::Member> members {
        { "mimetype", "application/epub+zip", zip::Method::Stored }, // at a fixed place, where programs look for it
        { "META-INF/container.xml", filled("{}{}", xml_declaration, container) },
        { "OEBPS/style.css", theme_css(design, package.fonts, language_of(book.meta), Output::Ebook) },
    };
    for (auto const& font : package.fonts)
        for (auto const& face : font.faces)
            members.push_back({ "OEBPS/fonts/" + face.file, face.bytes });
    if (!package.fonts.empty())
        members.push_back({ "META-INF/com.apple.ibooks.display-options.xml", std::string(display_options) });
    for (auto const& document : package.documents)
        members.push_back({ "OEBPS/" + document.name, document.content });
    for (auto const& picture : package.pictures) {
        // Pictures without a file carry their bytes in the package. The others are read only now,
        // and one that cannot be read ends the whole export with its path in the message.
        auto bytes = picture.file.empty() ? picture.bytes : TRY(in_context("reading image " + picture.file.string(), files::read(picture.file)));
        // This has to look at the bytes before the next line moves them away.
        auto const packing = picture_format(bytes) ? zip::Method::Stored : zip::Method::Deflated; // pixels are packed already
        members.push_back({ "OEBPS/" + picture.name, std::move(bytes), packing });
    }
    members.push_back({ "OEBPS/content.opf", write_package_document(book.meta, package, modified) });
    members.push_back({ "OEBPS/nav.xhtml", write_nav_document(book, design, package.documents) });
    // Both tables of contents are made from the same documents, so their entries rest on the same
    // sections and addresses.
    members.push_back({ "OEBPS/toc.ncx", write_ncx(book, design, package.documents) });
    return zip::write(members);
}

}

Result<void> write_epub(ir::Book const& given, Design const& design, Path const& book_folder, Path const& file, std::chrono::sys_seconds modified)
{
    auto book = given;
    // The earlier file has to be read before it is replaced at the end, and the identifier set
    // before any part of the book is written with it.
    if (auto earlier = identifier_to_keep(book.meta, file))
        book.meta.uid = std::move(earlier);
    // Faulty pictures stop the export here, before the output folder is created.
    TRY(picture_faults::refuse_faults(book, design, book_folder, picture_faults::Edition::Screen));
    // A bare file name has no parent path, so the current folder stands in for it.
    auto const folder = file.has_parent_path() ? file.parent_path() : ".";
    TRY(in_context("writing " + file.string(), files::create_dir_all(folder)));

    Package package;
    package.fonts = TRY(embedded_fonts(design, book_folder));
    auto const pictures = screen::screen_pictures(picture_sources(book, design), book_folder, design, folder, book.meta.language, screen::Medium::Ebook);
    // The map is read for the descriptions first and then moved into write_documents; the other
    // way round the descriptions would be taken from a map already given away.
    auto shown = pack_pictures(book.meta, pictures, package.pictures);
    package.descriptions = picture_descriptions(book, shown);
    package.documents = write_documents(book, design, std::move(shown));
    // A cover page counts as a document, so a book with a packed cover passes even if none of its
    // sections belongs in the ebook.
    if (package.documents.empty())
        return fail("This book has no page that belongs in the ebook.");
    TRY(pack_ornaments(package, design));

    auto const archive = TRY(archive_of(book, design, package, modified));
    return files::write_inside(folder, file.filename(), archive);
}

}
