#include "folvane/project/new_book.hpp"

#include "base/files.hpp"
#include "base/number.hpp"
#include "base/unicode.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/word_documents.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::project {

namespace {

struct Content {
    ir::Blocks blocks;
    std::map<std::string, std::string> pictures = {};
};

Result<Content> read_content(std::string const& name, std::string_view bytes, ImportSettings const& settings)
{
    auto extension = lower_case(Path(name).extension().string());
    if (extension.size() < 2)
        return fail(name + " has no extension, so Folvane cannot tell what it is.");
    if (extension == ".md" || extension == ".markdown" || extension == ".txt")
        return Content { .blocks = import::markdown::read(valid_utf8(bytes)) };
    if (extension == ".docx") {
        if (!bytes.starts_with("PK"))
            return fail(name + " is not a Word document — it is not even a zip archive.");
        auto document = TRY(in_context("reading " + name, import::docx::read_docx(bytes, {}, settings)));
        return Content { .blocks = std::move(document.blocks), .pictures = std::move(document.media) };
    }
    if (extension == ".pages")
        return fail(name + " is a Pages file, which only Pages can read. In Pages, File ▸ Export To ▸ Word, and hand Folvane the .docx — comments and tracked changes come through.");
    return fail("Folvane cannot read " + extension + ". It reads .docx, .md, .markdown, .txt. Most writing programs will save as one of those.");
}

// As many digits for each as the last one needs: a manuscript is read in the order of its file names.
std::string padded(std::size_t number, std::size_t last_number)
{
    return zero_padded(number, std::max<std::size_t>(2, std::to_string(last_number).size()));
}

}

Result<ImportedSource> import_source(std::string_view name, std::string_view bytes, ImportSettings const& settings)
{
    auto content = TRY(read_content(std::string(name), bytes, settings));
    auto sections = import::sections::classify(std::move(content.blocks), 1, {}, {});
    if (std::ranges::all_of(sections, [](auto const& section) { return section.blocks.empty(); }))
        return fail("there is nothing Folvane can read in " + std::string(name) + ".");
    return ImportedSource { .sections = std::move(sections), .pictures = std::move(content.pictures) };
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
