#include "folvane/chapter_files.hpp"

#include "base/files.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::chapter_files {

namespace {

using Names = std::vector<std::string>;

bool holds(Names const& names, std::string const& name) { return std::ranges::find(names, name) != names.end(); }

Names listed(project::Project const& project) { return manuscript_names(project).value_or(Names {}); }

// Gives the project as it is then.
Result<project::Project> set_names(project::Project const& project, FileChanges& changes, std::string const& key, Names const& names)
{
    TomlArray values;
    for (auto const& name : names)
        values.push_back({ name });
    auto const book_file = TRY(changes.remember(project.book_file));
    TRY(edit_toml_file(book_file, "build", { { key, TomlValue { std::move(values) } } }));
    return project::open(project.root, project.book_file);
}

}

std::string below(Path const& folder, Path const& file) { return file.lexically_relative(folder).generic_string(); }

Result<Names> manuscript_names(project::Project const& project)
{
    auto const files = TRY(project::manuscript_files(project));
    Names names;
    for (auto const& file : files)
        names.push_back(below(project.root, file));
    return names;
}

Result<std::string> take_out(project::Project const& project, FileChanges& changes, Path const& file)
{
    auto const name = file.filename().string();
    auto now = file;
    auto tries = 0;
    for (int number = 1; tries < 2; ++number) {
        auto const place = project.root / "removed" / (number == 1 ? name : name + "-" + std::to_string(number));
        if (files::exists(place) || files::is_link(place))
            continue;
        TRY(changes.move(now, place));
        now = place;
        if (!holds(listed(project), below(project.root, now)))
            return below(project.root, now);
        ++tries; // "**/*.md" finds it there too, but not with a number at its end
    }
    return fail(name + " would still be in the book: its chapters are all files that match " + project::manuscript_patterns(project)
        + ", and the folder “removed” holds such files. Change that in the book file, under [build].");
}

Result<void> list_in_order(project::Project const& project, FileChanges& changes, Names const& names)
{
    auto found = listed(project);
    auto patterns = project::patterns_of(project);
    auto const known_patterns = patterns.size();
    std::ranges::copy_if(names, std::back_inserter(patterns), [&](std::string const& name) { return !holds(found, name); });
    if (patterns.size() > known_patterns)
        found = listed(TRY(set_names(project, changes, "manuscript", patterns)));

    std::erase_if(found, [&](std::string const& name) { return !holds(names, name); });
    if (found != names)
        TRY(set_names(project, changes, "order", names));
    return {};
}

}
