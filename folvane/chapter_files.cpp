/*
 * Changes which files a book is made of, and their order, by editing the lists "manuscript" and
 * "order" in the book file and by moving files. take_out moves a file until the project no longer
 * lists it, then has forget clear its name from both lists. list_in_order first adds patterns for
 * files that aren't found, and writes an order only if the result still differs. The functions
 * that change something work through the caller's FileChanges, and names are compared as paths
 * relative to the project's root.
 */
#include "folvane/chapter_files.hpp"

#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "folvane/project/conflicted_copies.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/manuscript_stamps.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::chapter_files {

namespace {

using Names = std::vector<std::string>;

bool holds(Names const& names, std::string const& name) { return std::ranges::find(names, name) != names.end(); }

// A manuscript that can't be listed counts as empty here, while manuscript_names passes the
// failure on.
Names listed(project::Project const& project) { return manuscript_names(project).value_or(Names {}); }

// Gives the project as it is then.
Result<project::Project> set_names(project::Project const& project, FileChanges& changes, std::string const& key, Names const& names)
{
    TomlArray values;
    for (auto const& name : names)
        values.push_back({ name });
    auto const book_file = TRY(changes.remember(project.book_file));
    // An empty list is handed over as no value at all, not as an empty array.
    TRY(edit_toml_file(book_file, "build", { { key, names.empty() ? std::nullopt : std::optional(TomlValue { std::move(values) }) } }));
    return project::open(project.root, project.book_file);
}

}

// Works on the paths alone, so the file needn't exist, and gives forward slashes on every
// platform.
std::string below(Path const& folder, Path const& file) { return file.lexically_relative(folder).generic_string(); }

Result<Names> manuscript_names(project::Project const& project)
{
    auto const files = TRY(project::manuscript_files(project));
    Names names;
    for (auto const& file : files)
        names.push_back(below(project.root, file));
    return names;
}

bool is_awaited(project::Project const& project, std::string_view name)
{
    auto const expected = project::stamped_manuscript(project).value_or(std::vector<project::StampedFile> {});
    return std::ranges::any_of(expected, [&](auto const& file) { return !file.is_there && below(project.root, file.path) == name; });
}

Names with_awaited(project::Project const& project, Names names)
{
    // With names a, c and a stamped order a, b, c where b isn't there, place moves behind a, b is
    // inserted, and the result is a, b, c. An awaited file before any known one goes to the front.
    // insert may move the strings, so place is always taken from its result.
    auto place = names.begin();
    for (auto const& file : project::stamped_manuscript(project).value_or(std::vector<project::StampedFile> {}))
        if (auto const found = std::ranges::find(names, below(project.root, file.path)); found != names.end())
            place = std::next(found);
        else if (!file.is_there)
            place = std::next(names.insert(place, below(project.root, file.path)));
    return names;
}

Result<void> forget(project::Project const& project, FileChanges& changes, std::string const& name)
{
    auto now = TRY(project::open(project.root, project.book_file));
    auto const left = listed(now);
    auto const file_name = Path(name).filename().string();
    auto const is_needed = std::ranges::any_of(left, [&](std::string const& other) { return Path(other).filename() == file_name; }); // by another file of that name
    // Taking out "text/one.md" also drops an entry "one.md", unless another listed file, such as
    // "extra/one.md", has that name.
    auto const names_it = [&](std::string const& entry) { return folded_name(entry) == folded_name(name) || (!is_needed && folded_name(entry) == folded_name(file_name)); };
    auto order = project::order_of(now), patterns = project::patterns_of(now);
    if (std::erase_if(order, names_it) > 0)
        now = TRY(set_names(now, changes, "order", order));
    // Here the name must match exactly, as an entry may be a pattern. If it was the only one, the
    // list is left as it stands.
    if (std::erase(patterns, name) > 0 && !patterns.empty())
        TRY(set_names(now, changes, "manuscript", patterns));
    return {};
}

// Without the chapter, their names must say what they are.
static Result<void> name_copies_of(project::Project const& project, FileChanges& changes, Path const& file)
{
    for (auto const& [copy, original] : project::conflicted_copies(project)) {
        if (original != file || project::is_conflicted_name(copy.filename().string()))
            continue;
        auto place = copy;
        // place starts as the copy itself, which exists, so the loop gives it at least number 1
        // and goes on to the first free name in the same folder.
        for (int number = 1; files::exists(place); ++number)
            place.replace_filename(project::conflicted_name(file.filename().string(), std::to_string(number)));
        TRY(changes.move(copy, place));
    }
    return {};
}

Result<std::string> take_out(project::Project const& project, FileChanges& changes, Path const& file)
{
    // Comes first, while the chapter that the copies belong to is still in its place.
    TRY(name_copies_of(project, changes, file));
    auto const name = file.filename().string();
    auto now = file;
    auto tries = 0;
    for (int number = 1; tries < 2; ++number) {
        auto const place = project.root / "removed" / (number == 1 ? name : name + "-" + std::to_string(number));
        // A link may take up a name even if its target is gone. Names in use don't count as tries.
        if (files::exists(place) || files::is_link(place))
            continue;
        // A second try moves the file on from its first place in "removed", not from where the
        // chapter was.
        TRY(changes.move(now, place));
        now = place;
        if (!holds(listed(project), below(project.root, now))) {
            TRY(forget(project, changes, below(project.root, file)));
            return below(project.root, now);
        }
        ++tries; // "**/*.md" finds it there too, but not with a number at its end
    }
    return fail(name + " would still be in the book: its chapters are all files that match " + project::manuscript_patterns(project)
        + ", and the folder “removed” holds such files. Change that in the book file, under [build].");
}

Result<void> list_in_order(project::Project const& book, FileChanges& changes, Names const& names)
{
    auto const project = TRY(project::open(book.root, book.book_file)); // files may have left it
    auto found = listed(project);
    auto patterns = project::patterns_of(project);
    auto const known_patterns = patterns.size();
    // A file that no pattern finds becomes a pattern by its own name.
    std::ranges::copy_if(names, std::back_inserter(patterns), [&](std::string const& name) { return !holds(found, name); });
    if (patterns.size() > known_patterns)
        found = listed(TRY(set_names(project, changes, "manuscript", patterns)));

    // Other files that the patterns find don't call for an order: a, x, b becomes a, b, and if
    // that is what was asked for, nothing is written.
    std::erase_if(found, [&](std::string const& name) { return !holds(names, name); });
    if (found != names)
        TRY(set_names(project, changes, "order", with_awaited(project, names)));
    return {};
}

}
