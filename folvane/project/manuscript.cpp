#include "folvane/project.hpp"

#include "base/files.hpp"
#include "base/unicode.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/import/typography.hpp"
#include "folvane/project/book_file.hpp"

#include <algorithm>
#include <tbb/parallel_for.h>

namespace folvane::project {

namespace {

using Sections = std::vector<ir::Section>;

std::string extension_of(Path const& file)
{
    auto extension = lower_case(file.extension().string());
    return extension.empty() ? extension : extension.substr(1);
}

bool is_markdown(std::string_view extension)
{
    return extension == "md" || extension == "markdown" || extension == "mdown" || extension == "txt";
}

struct ReadingSettings {
    std::uint8_t split_level;
    ImportSettings import;
    import::typography::Typography typography;
    PictureSources picture_sources;
};

ReadingSettings reading_settings(Project const& project)
{
    auto const* split_level = setting<std::int64_t>(project, "build", "split_level");
    return {
        .split_level = static_cast<std::uint8_t>(std::clamp<std::int64_t>(split_level ? *split_level : 1, 0, 255)),
        .import = import_settings(project),
        .typography = import::typography::settings(project.config),
        .picture_sources = project.picture_sources,
    };
}

Result<Sections> read_file(Path const& file, ReadingSettings const& settings, Path const& book_folder)
{
    auto blocks = TRY(import_manuscript_file(file, settings.import, book_folder));
    if (is_word_document(file))
        import::docx::move_attachments_out_of_titles(blocks, settings.split_level);

    auto sections = import::sections::classify(std::move(blocks), settings.split_level, valid_utf8(file.filename().string()), import::sections::title_from_file_name(file));
    if (settings.picture_sources == PictureSources::Found)
        import::sections::resolve_picture_sources(sections, file.parent_path());
    for (auto& section : sections) {
        import::typography::apply_to_blocks(section.blocks, settings.typography);
        for (auto* title : { &section.title, &section.subtitle })
            if (*title)
                *title = import::typography::apply_to_text(**title, settings.typography);
    }
    return sections;
}

}

Result<Sections> read_manuscript_file(Project const& project, Path const& file) { return read_file(file, reading_settings(project), project.root); }

Result<Sections> read_manuscript(Project const& project)
{
    auto const settings = reading_settings(project);
    auto const files = TRY(manuscript_files(project));

    // Chapters know nothing of each other until their ids are compared.
    std::vector<Result<Sections>> read(files.size());
    tbb::parallel_for(std::size_t { 0 }, files.size(), [&](std::size_t i) { read[i] = read_file(files[i], settings, project.root); });

    std::vector<std::span<ir::Section>> groups;
    for (auto& sections : read) {
        if (!sections)
            return fail(std::move(sections).error());
        groups.emplace_back(*sections);
    }
    ir::make_section_ids_unique(groups);

    Sections all;
    for (auto& sections : read)
        std::ranges::move(*sections, std::back_inserter(all));
    return all;
}

Result<ir::Blocks> import_manuscript_file(Path const& file, ImportSettings const& settings, Path const& book_folder)
{
    auto extension = extension_of(file);
    if (is_markdown(extension)) {
        auto text = TRY(in_context("reading " + file.string(), files::read_to_string(file)));
        return import::markdown::read(text);
    }
    if (is_word_document(file)) {
        auto document = TRY(read_word_document(file, settings));
        TRY(store_chapter_pictures(book_folder, file, document));
        return std::move(document.blocks);
    }
    return fail("unsupported manuscript format " + extension + " (" + file.string() + ")");
}

bool is_word_document(Path const& file) { return extension_of(file) == "docx"; }

Result<import::docx::ImportedDocument> read_word_document(Path const& file, ImportSettings const& settings)
{
    auto const bytes = TRY(in_context("reading " + file.string(), files::read(file)));
    return in_context("reading " + file.string(), import::docx::read_docx(bytes, {}, settings));
}

}
