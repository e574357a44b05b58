#include "folvane/project.hpp"

#include "base/files.hpp"
#include "base/merge_marks.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/project/conflicted_copies.hpp"

#include <algorithm>

namespace folvane::project {

Result<Project> open(Path const& path)
{
    auto place = TRY(in_context("no such path: " + path.string(), files::canonicalize(path)));
    return files::is_dir(place) ? open(place, {}) : open(place.parent_path(), place);
}

Result<Project> open(Path const& folder, Path const& wanted_file)
{
    auto root = TRY(in_context("no such path: " + folder.string(), files::canonicalize(folder)));
    auto const is_there = wanted_file.has_filename() && files::exists(root / wanted_file.filename());
    auto book_file = is_there ? root / wanted_file.filename() : find_book_file(root);
    if (!book_file)
        return fail(root.string() + " is not a Folvane book: it holds no .folvane file and no book.toml");
    if (!files::exists(*book_file))
        return fail("no book found at " + book_file->string());

    auto text = TRY(in_context("reading " + book_file->string(), files::read_to_string(*book_file)));
    auto config = parse_toml(text);
    if (auto const choice = config ? std::nullopt : choice_left_by_git(text))
        return fail("Two machines have changed " + book_file->string() + ", and " + *choice);
    if (!config)
        return in_context(book_file->string() + " is not valid TOML", Result<Project>(fail(config.error())));
    return Project { .root = std::move(root), .config = *std::move(config), .book_file = *std::move(book_file) };
}

std::optional<Path> find_book_file(Path const& folder)
{
    auto book_files = files::read_dir(folder).value_or(std::vector<Path> {});
    std::erase_if(book_files, [](Path const& file) { return file.extension() != ".folvane"; });
    auto const is_copy = [&](Path const& file) { // one must be read, so the name alone decides
        return std::ranges::any_of(book_files, [&](Path const& other) { return is_called_after(file.filename().string(), other.filename().string()); });
    };
    if (auto const found = std::ranges::find_if_not(book_files, is_copy); found != book_files.end())
        return *found;
    auto plain = folder / "book.toml";
    return files::exists(plain) ? std::optional(plain) : std::nullopt;
}

std::string theme_name(Project const& project)
{
    auto const* name = setting<std::string>(project, "build", "theme");
    return name ? *name : "athenaeum";
}

Result<Design> load_design(Project const& project, std::optional<std::string_view> name)
{
    auto wanted = name ? std::string(*name) : theme_name(project);
    auto reference = wanted;
    auto designs = theme::designs_dir();
    if (auto own = project.root / "themes" / (wanted + ".toml"); files::exists(own))
        reference = own.string();
    else if (auto shared = designs.value_or(Path {}) / (wanted + ".toml"); designs && files::exists(shared))
        reference = shared.string();

    auto overlay = project.config.find("theme");
    return theme::load(reference, overlay == project.config.end() ? nullptr : &overlay->second, project.root);
}

}
