/*
 * Reads a book either from a project that is already open or from a version in its history, and
 * both ways end in book_as_it_stands. For a version, visit_version writes the wanted files to a
 * scratch folder, opens the project there and hands it to a visitor; book_at_version is one such
 * visitor. Paths of the scratch folder are taken out of errors, and the cover is given as the
 * settings write it.
 */
#include "folvane/versions/book_at_version.hpp"

#include "base/scratch_folder.hpp"
#include "base/text.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/word_documents.hpp"

#include <algorithm>

namespace folvane {

namespace {

using project::Path;

// Pictures and fonts are most of a book's bytes, and no word of it.
bool may_hold_words(Path const& file)
{
    // Compared in lower case with the dot, so "Plate.PNG" is left out, while a file without an
    // extension is kept.
    constexpr std::string_view others[] = { ".png", ".jpg", ".jpeg", ".gif", ".webp", ".svg", ".tif", ".tiff", ".psd", ".pdf", ".ttf", ".otf" };
    return std::ranges::find(others, ascii_lower_case(file.extension().string())) == std::end(others);
}

std::optional<std::string> cover_as_written(TomlTable const& config)
{
    // The order decides: when both are set, cover in [book] wins over front in [cover].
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
    auto sections = TRY(project::read_manuscript(project, project::Unreadable::Explained));
    return ir::Book { std::move(meta), std::move(sections) };
}

Result<project::Project> open_in(Path const& scratch, vcs::Repo const& repo, Path const& book_file, std::string_view version)
{
    auto const place = vcs::place_in_versions(repo, book_file.parent_path());
    TRY(vcs::write_version_files(repo, version, scratch, { .book = place, .is_wanted = may_hold_words }));
    return in_context("reading the book as it was at " + std::string(version), project::open(scratch, book_file));
}

// The author knows the files by their names in the book.
Error without_folder(Error error, Path const& scratch)
{
    // The form with the slash has to go first: "/tmp/v/one.md" becomes "one.md", and only a bare
    // "/tmp/v" becomes "this version". The other way round would leave "this version/one.md".
    auto const reword = [&](std::string& text) { text = replace_all(replace_all(text, (scratch / "").string(), ""), scratch.string(), "this version"); };
    reword(error.message);
    std::ranges::for_each(error.causes, reword);
    return error;
}

}

Result<ir::Book> book_as_it_stands(project::Project project, Reading reading)
{
    // The project came by value, so this setting does not reach the caller's own.
    project.picture_sources = project::PictureSources::AsWritten;
    auto book = TRY(reading == Reading::WholeBook ? project::load_readable_book(project) : manuscript_of(project));
    book.meta.cover = cover_as_written(project.config);

    for (auto& section : book.sections) {
        if (project::is_word_document(section.source.value_or("")))
            name_pictures_from(project.root, section.blocks);
    }
    return book;
}

Result<ir::Book> book_at_version(vcs::Repo const& repo, Path const& book_file, std::string_view version, Reading reading)
{
    ir::Book book;
    TRY(visit_version(repo, book_file, version, [&](project::Project const& then) -> Result<void> {
        book = TRY(book_as_it_stands(then, reading));
        return {};
    }));
    return book;
}

Result<void> visit_version(vcs::Repo const& repo, Path const& book_file, std::string_view version, VersionVisitor const& visit)
{
    auto const scratch = TRY(scratch_folder("version", "book"));
    auto const project = open_in(scratch.path(), repo, book_file, version);
    // A failed opening and a failed visit both pass through here, so neither names the scratch
    // folder. The project ends with this function, so a visitor must not keep a reference to it.
    if (auto const visited = project ? visit(*project) : fail(project.error()); !visited)
        return fail(without_folder(visited.error(), scratch.path()));
    return {};
}

void name_pictures_from(Path const& book_folder, ir::Blocks& blocks)
{
    // The slash at the end keeps "/a/book" from matching "/a/book2/x.png". A source outside the
    // folder loses 0 characters and stays as it is.
    auto const folder = (book_folder / "").string();
    ir::visit_pictures(blocks, [&](std::string& source) { source.erase(0, source.starts_with(folder) ? folder.size() : 0); });
}

}
