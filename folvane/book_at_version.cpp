/*
 * Reads a book either as its project stands now or as it was at an earlier version. For a version,
 * the files that may hold words are written to a scratch folder, opened there as a project and
 * read by the same function as the present book. Paths that would tell where the book was read are
 * then taken out of picture sources and errors.
 */
#include "folvane/book_at_version.hpp"

#include "base/scratch_folder.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace folvane {

namespace {

using project::Path;

// Pictures and fonts are most of a book's bytes, and no word of it.
bool may_hold_words(Path const& file)
{
    // The ending is compared in lower case, so PHOTO.PNG is left out too. Anything not listed is
    // written, .docx included.
    constexpr std::string_view others[] = { ".png", ".jpg", ".jpeg", ".gif", ".webp", ".svg", ".tif", ".tiff", ".psd", ".pdf", ".ttf", ".otf" };
    return std::ranges::find(others, ascii_lower_case(file.extension().string())) == std::end(others);
}

std::optional<std::string> cover_as_written(TomlTable const& config)
{
    // The first entry found wins: cover in the book table goes before front in the cover table.
    for (auto const& [table_name, key] : { std::pair { "book", "cover" }, std::pair { "cover", "front" } }) {
        auto const* table = toml_member<TomlTable>(config, table_name);
        if (auto const* text = table ? toml_member<std::string>(*table, key) : nullptr)
            return *text;
    }
    return std::nullopt;
}

Result<ir::Book> manuscript_of(project::Project const& project)
{
    auto meta = TRY(project::read_metadata(project));
    auto sections = TRY(project::read_manuscript(project));
    return ir::Book { std::move(meta), std::move(sections) };
}

Result<ir::Book> read_in(Path const& scratch, vcs::Repo const& repo, Path const& book_file, std::string_view version, Reading reading)
{
    // The book may lie in a folder below the top of the repository, so only its own place there is
    // asked for.
    auto const place = vcs::place_in_versions(repo, book_file.parent_path());
    TRY(vcs::write_version_files(repo, version, scratch, { .place = place, .is_wanted = may_hold_words }));
    auto project = TRY(in_context("reading the book as it was at " + std::string(version), project::open(scratch, book_file)));
    return book_as_it_stands(std::move(project), reading);
}

// The author knows the files by their names in the book.
Error without_folder(Error error, Path const& scratch)
{
    // The order matters: the folder with its slash goes first, which turns scratch/one.md into
    // one.md. Replacing the bare folder first would leave "this version/one.md".
    auto const reword = [&](std::string& text) { text = replace_all(replace_all(text, (scratch / "").string(), ""), scratch.string(), "this version"); };
    reword(error.message);
    std::ranges::for_each(error.causes, reword);
    return error;
}

}

Result<ir::Book> book_as_it_stands(project::Project project, Reading reading)
{
    project.picture_sources = project::PictureSources::AsWritten;
    auto book = TRY(reading == Reading::WholeBook ? project::load_book(project) : manuscript_of(project));
    // Replaces whatever the reading put there by the text in the settings, or by nothing if they
    // name no cover.
    book.meta.cover = cover_as_written(project.config);

    // Nobody wrote a source for the pictures of a Word document: they are named by where they were unpacked.
    auto const folder = (project.root / "").string();
    for (auto& section : book.sections)
        ir::visit_pictures(section.blocks, [&](std::string& source) {
            // A picture at root/media/a.png becomes media/a.png, so the same picture has the same
            // source whichever folder the book was read from. Sections from other kinds of file
            // keep theirs.
            if (source.starts_with(folder) && ascii_lower_case(section.source.value_or("")).ends_with(".docx"))
                source.erase(0, folder.size());
        });
    return book;
}

Result<ir::Book> book_at_version(vcs::Repo const& repo, Path const& book_file, std::string_view version, Reading reading)
{
    auto const scratch = TRY(scratch_folder("version", "book"));
    auto book = read_in(scratch.path(), repo, book_file, version, reading);
    if (!book)
        return fail(without_folder(std::move(book).error(), scratch.path()));
    return book;
}

}
