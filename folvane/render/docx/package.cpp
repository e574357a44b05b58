// The archive: its members, what type each has, and how they find each other.
#include "base/files.hpp"
#include "base/xml.hpp"
#include "base/zip.hpp"
#include "folvane/printing/book_pictures.hpp"
#include "folvane/release/screen.hpp"
#include "folvane/render/docx/writer.hpp"

#include <set>

namespace folvane::render::docx {

namespace {

std::string const standard_relationship = "http://schemas.openxmlformats.org/officeDocument/2006/relationships/";

struct CommentPart {
    std::string name, relationship_type;
    std::string (*write)(DocxWriter const&);
};
CommentPart const comment_parts[] = {
    { "comments", standard_relationship + "comments", write_comments },
    { "commentsExtended", "http://schemas.microsoft.com/office/2011/relationships/commentsExtended", write_comments_extended },
    { "commentsIds", "http://schemas.microsoft.com/office/2016/09/relationships/commentsIds", write_comment_ids },
};

std::span<CommentPart const> comment_parts_of(DocxWriter const& writer)
{
    return { comment_parts, writer.comments.empty() ? 0 : std::size(comment_parts) };
}

std::string picture_type(std::string const& extension)
{
    if (extension == "png" || extension == "gif" || extension == "webp")
        return "image/" + extension;
    return extension == "svg" ? "image/svg+xml" : "image/jpeg";
}

std::string content_types(DocxWriter const& writer)
{
    auto xml = std::string(declaration) + R"(<Types xmlns="http://schemas.openxmlformats.org/package/2006/content-types">)";
    auto const add_default = [&](std::string const& extension, std::string const& type) {
        xml += "<Default Extension=\"" + extension + "\" ContentType=\"" + type + "\"/>";
    };
    auto const add_part = [&](std::string const& name, std::string const& type) {
        xml += "<Override PartName=\"/word/" + name + ".xml\"";
        xml += " ContentType=\"application/vnd.openxmlformats-officedocument.wordprocessingml." + type + "+xml\"/>";
    };
    add_default("rels", "application/vnd.openxmlformats-package.relationships+xml");
    add_default("xml", "application/xml");
    std::set<std::string> extensions;
    for (auto const& media : writer.media)
        extensions.insert(media.name.substr(media.name.rfind('.') + 1));
    for (auto const& extension : extensions)
        add_default(extension, picture_type(extension));
    add_part("document", "document.main");
    add_part("styles", "styles");
    add_part("numbering", "numbering");
    add_part("settings", "settings");
    for (auto const& part : comment_parts_of(writer))
        add_part(part.name, part.name);
    return xml + "</Types>\n";
}

std::string relationship(std::string const& id, std::string const& type, std::string const& target, std::string const& mode = {})
{
    return "<Relationship Id=\"" + id + "\" Type=\"" + type + "\" Target=\"" + xml_escape(target) + "\"" + mode + "/>";
}

std::string relationships(std::string const& all)
{
    return std::string(declaration) + R"(<Relationships xmlns="http://schemas.openxmlformats.org/package/2006/relationships">)" + all
        + "</Relationships>\n";
}

std::string write_docx_relationships(DocxWriter& writer)
{
    auto all = relationship("rId1", standard_relationship + "styles", "styles.xml");
    all += relationship("rId2", standard_relationship + "numbering", "numbering.xml");
    all += relationship("rId3", standard_relationship + "settings", "settings.xml");
    auto const before_comments = all.size();
    for (auto const& part : comment_parts_of(writer))
        all.insert(before_comments, relationship(writer.take_relationship(), part.relationship_type, part.name + ".xml"));
    for (auto const& media : writer.media)
        all += relationship(media.relationship, standard_relationship + "image", media.name);
    for (auto const& link : writer.hyperlinks)
        all += relationship(link.relationship, standard_relationship + "hyperlink", link.target, " TargetMode=\"External\"");
    return relationships(all);
}

// An editor reads words. A book of photographs as cameras make them would go through no mail.
std::map<std::filesystem::path, std::string> small_copies(std::span<ir::Section const> sections, std::filesystem::path const& book_root)
{
    auto const sources = book_pictures::sources_of(sections);
    std::vector<std::pair<std::filesystem::path, std::optional<std::string>>> copies(sources.size());
    book_pictures::side_by_side(sources.size(), [&](std::size_t i) {
        if (auto const file = files::inside(book_root, sources[i]); file && files::is_file(*file))
            copies[i] = { *file, book_pictures::is_made_of_lines(*file) ? screen::drawn_as_png(*file, book_root) : screen::small_copy(*file) };
    });
    std::map<std::filesystem::path, std::string> found;
    for (auto& [file, copy] : copies)
        if (copy)
            found.try_emplace(std::move(file), *std::move(copy));
    return found;
}

}

Result<std::filesystem::path> write_pass_docx(std::span<ir::Section const> sections, std::filesystem::path const& out_path,
    std::filesystem::path const& book_root, std::span<DocxQuery const> queries, std::string_view language)
{
    DocxWriter writer { .book_folder = book_root, .language = std::string(language), .small_copies = small_copies(sections, book_root) };
    writer.reference_words = reference_words(sections);
    auto body = write_docx_body(writer, sections, queries);
    std::vector<zip::Member> members {
        { "[Content_Types].xml", content_types(writer) },
        { "_rels/.rels", relationships(relationship("rId1", standard_relationship + "officeDocument", "word/document.xml")) },
        { "word/document.xml", std::move(body) },
        { "word/styles.xml", write_docx_styles(writer.language) },
        { "word/numbering.xml", write_docx_numbering(writer.numbered_lists) },
        { "word/settings.xml", write_docx_settings() },
        { "word/_rels/document.xml.rels", write_docx_relationships(writer) },
    };
    for (auto const& part : comment_parts_of(writer))
        members.push_back({ "word/" + part.name + ".xml", part.write(writer) });
    for (auto const& media : writer.media) {
        auto const copy = writer.small_copies.find(media.source);
        auto bytes = copy == writer.small_copies.end() ? in_context("reading " + media.source.string(), files::read(media.source)) : std::move(copy->second);
        members.push_back({ "word/" + media.name, TRY(std::move(bytes)) });
    }
    auto const archive = TRY(zip::write(members));
    TRY(files::write_inside(book_root, out_path, archive));
    return out_path;
}

}
