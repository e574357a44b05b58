#include "folvane/project/new_book.hpp"

#include "base/drawing.hpp"
#include "base/files.hpp"
#include "base/number.hpp"
#include "base/percent.hpp"
#include "base/pictures.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/import/about.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/plain_text.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/import/text_language.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/word_documents.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/title_number.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::project {

namespace {

struct Content {
    ir::Blocks blocks;
    ImportedSource source = {}; // all but the sections
};

std::string extension_of(Path const& document) { return lower_case(document.extension().string()); }

bool is_text(std::string_view extension) { return extension == ".md" || extension == ".markdown" || extension == ".txt"; }

Content read_text(std::string_view bytes, std::string_view extension, ImportSettings const& guesses)
{
    auto [text, is_sure] = import::plain_text::decode(bytes);
    auto const is_plain = extension == ".txt";
    import::about::DocumentAbout said;
    if (!is_plain) {
        said = import::about::said_in_metadata(text);
        text.erase(0, import::markdown::length_of_metadata(text)); // its lines are no paragraphs
    }
    auto const typed = text;
    if (is_plain)
        text = import::plain_text::as_markdown(text);
    else if (import::plain_text::lacks_empty_lines(text))
        text = import::plain_text::with_paragraphs(text);
    Content content { .blocks = import::markdown::read(text) };
    auto of_text = guesses;
    auto const has_headings = std::ranges::any_of(content.blocks, [](ir::Block const& block) { return std::holds_alternative<ir::Heading>(block.kind); });
    if (!is_plain && has_headings) { // they say what they are; only their levels are to be understood
        of_text = import::docx::no_guesses;
        of_text.lone_title = guesses.lone_title;
    }
    title_number::InTextOf const in_text(import::text_language(content.blocks, ""));
    auto const items = is_plain ? std::vector<std::size_t> {} : import::plain_text::items_that_stay_paragraphs(content.blocks);
    import::docx::guess_structure(content.blocks, of_text, import::plain_text::paragraphs_in_groups(content.blocks, typed), items, content.source.report);
    import::plain_text::part_stanzas(content.blocks, typed);
    content.source.details.author = said.author.value_or("");
    content.source.is_encoding_sure = is_sure;
    return content;
}

Result<Content> read_content(std::string const& name, std::string_view bytes, ImportSettings const& guesses)
{
    auto const extension = extension_of(name);
    if (extension.size() < 2)
        return fail(name + " has no extension, so Folvane cannot tell what it is.");
    if (is_text(extension))
        return read_text(bytes, extension, guesses);
    if (extension == ".docx") {
        if (!bytes.starts_with("PK"))
            return fail(name + " is not a Word document — it is not even a zip archive.");
        auto document = TRY(in_context("reading " + name, import::docx::read_docx(bytes, {}, guesses)));
        Content content { std::move(document.blocks), { .pictures = std::move(document.media), .report = std::move(document.report) } };
        content.source.details.language = document.language;
        content.source.details.subtitle = document.subtitle;
        return content;
    }
    if (extension == ".pages")
        return fail(name + " is a Pages file, which only Pages can read. In Pages, File ▸ Export To ▸ Word, and hand Folvane the .docx — comments and tracked changes come through.");
    return fail("Folvane cannot read " + extension + ". It reads .docx, .md, .markdown, .txt. Most writing programs will save as one of those.");
}

// "my%20map.png" is "my map.png", unless a file bears the first name.
std::optional<Path> picture_file(Path const& folder, std::string_view source)
{
    for (auto const& file : { folder / source, folder / percent_decoded(source) })
        if (files::is_file(file))
            return file;
    return std::nullopt;
}

// Text without a heading of its own: the whole of a short book, or what stands before the first chapter.
void name_opening(std::vector<ir::Section>& sections, std::string const& book_title)
{
    if (sections.empty() || sections.front().title || sections.front().blocks.empty())
        return;
    auto& opening = sections.front();
    auto const is_whole_book = sections.size() == 1;
    if (is_whole_book && book_title.empty())
        return;
    opening.title = is_whole_book ? book_title : "Opening";
    opening.id = ir::slugify(*opening.title, "opening");
    opening.kind = is_whole_book ? ir::SectionKind::Chapter : ir::SectionKind::Untitled;
    opening.numbered = false;
    opening.in_toc = opening.show_title = is_whole_book;
}

// Each chapter has a file of its own, and begins on a new page anyway.
void drop_page_breaks_at_ends(ir::Section& section)
{
    auto const is_page_break = [](ir::Block const& block) { return std::holds_alternative<ir::PageBreak>(block.kind); };
    auto& blocks = section.blocks;
    while (!blocks.empty() && is_page_break(blocks.back()))
        blocks.pop_back();
    blocks.erase(blocks.begin(), std::ranges::find_if_not(blocks, is_page_break));
}

// Only what is a picture comes along: a document may name any file.
bool is_picture(std::string_view bytes) { return picture_format(bytes) || drawing::begins_as_svg(bytes); }

// The document names its pictures as seen from its own folder. They come into the book with it.
void take_pictures_beside(std::optional<Path> const& folder, ImportedSource& source)
{
    auto const take = [&](std::string& name) {
        if (!ir::names_a_file(name) || source.pictures.contains(name))
            return;
        auto const file = folder ? picture_file(*folder, name) : std::nullopt;
        auto bytes = file ? files::read(*file) : fail("");
        if (!bytes || !is_picture(*bytes))
            return source.missing_pictures.push_back(name);
        name = file->lexically_relative(*folder).generic_string();
        source.pictures[name] = *std::move(bytes);
    };
    for (auto& section : source.sections) {
        ir::visit_pictures(section.blocks, take);
        if (section.image)
            take(*section.image);
    }
}

// As many digits for each as the last one needs: a manuscript is read in the order of its file names.
std::string padded(std::size_t number, std::size_t last_number)
{
    return zero_padded(number, std::max<std::size_t>(2, std::to_string(last_number).size()));
}

}

Result<ImportedSource> import_source(std::string_view name, std::string_view bytes, SourceSettings const& settings)
{
    auto [blocks, source] = TRY(read_content(std::string(name), bytes, settings.guesses));
    auto details = settings.book;
    details.language = import::text_language(blocks, source.details.language.value_or(""));
    if (details.language->empty())
        details.language = "en";
    title_number::InTextOf const text(*details.language);
    if (trim(details.author).empty())
        details.author = source.details.author;
    if (details.author.empty())
        details.author = import::about::title_and_author(blocks).author.value_or("");
    if (settings.guesses.lone_title) {
        auto arranged = import::front_pages::arrange(blocks, details, source.details.subtitle.value_or(""));
        source.details = std::move(arranged.details);
        source.report.details_left_out = std::move(arranged.left_out);
        source.report.pages_in_front = std::move(arranged.pages);
    } else {
        import::front_pages::keep_as_typed(blocks, details);
        source.details = details;
    }
    source.sections = import::sections::classify(std::move(blocks), 1, {}, {});
    std::ranges::for_each(source.sections, drop_page_breaks_at_ends);
    name_opening(source.sections, details.title);
    if (std::ranges::all_of(source.sections, [](auto const& section) { return section.blocks.empty(); }))
        return fail("there is nothing Folvane can read in " + std::string(name) + ".");
    if (is_text(extension_of(name)))
        take_pictures_beside(settings.folder, source);
    return std::move(source);
}

Result<std::size_t> write_imported_chapters(Path const& book_folder, std::vector<ir::Section> const& sections, FileChanges& changes)
{
    // The old chapters go last, so that even a failure that can't be undone leaves the author with all that was there.
    Path const manuscript = "manuscript";
    auto const chapters = imported_chapter_files(sections);
    for (auto const& [name, text] : chapters)
        TRY(changes.write(manuscript / name, text));
    for (auto const& file : files::read_dir(book_folder / manuscript).value_or(std::vector<Path> {}))
        if (!files::is_dir(file) && !chapters.contains(file.filename().string()))
            TRY(changes.remove(manuscript / file.filename()));
    return chapters.size();
}

std::map<std::string, std::string> imported_chapter_files(std::vector<ir::Section> const& sections)
{
    std::map<std::string, std::string> chapters;
    for (auto const& section : sections) {
        // What was taken out of the text as a section's title, subtitle and author is part of the manuscript again.
        ir::Blocks blocks;
        if (section.title)
            blocks.push_back({ import::sections::heading_of(section) });
        if (section.subtitle)
            blocks.push_back({ ir::Heading { .level = 2, .c = { { ir::Str { *section.subtitle } } } } });
        if (section.author)
            blocks.push_back({ ir::Para { .c = { { ir::Str { "by " + *section.author } } } } });
        blocks.insert(blocks.end(), section.blocks.begin(), section.blocks.end());
        auto name = padded(chapters.size() + 1, sections.size()) + "-" + slug_for_disk(section.title.value_or("chapter"), "chapter") + ".md";
        chapters.emplace(std::move(name), render::markdown::blocks_to_markdown(blocks));
    }
    return chapters;
}

Result<void> keep_imported_source(Path const& book_folder, std::string_view name, std::string_view bytes)
{
    auto const folder = book_folder / "imported";
    auto file_name = valid_utf8(Path(name).filename().string());
    if (file_name.empty())
        file_name = "document";
    TRY(in_context("creating " + folder.string(), files::create_dir_all(folder)));
    TRY(in_context("keeping " + file_name, files::write(folder / file_name, bytes)));
    return edit_toml_file(find_book_file(book_folder).value_or(book_folder / "book.toml"), "import", { { "from", TomlValue { "imported/" + file_name } } });
}

}
