/*
 * Tells whether a book has to do with Word documents, either through a file of its manuscript or
 * through the one named as its import.
 */
#include "folvane/release/check.hpp"

#include "base/files.hpp"
#include "folvane/project.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/word_documents.hpp"

#include <algorithm>

namespace folvane::check {

bool has_word_chapter(project::Project const& project)
{
    auto const files = project::manuscript_files(project);
    // A manuscript whose files can't be listed counts as having no Word chapter.
    return files && std::ranges::any_of(*files, project::is_word_document);
}

std::optional<std::filesystem::path> import_from(project::Project const& project)
{
    auto const* table = toml_member<TomlTable>(project.config, "import");
    auto const* from = table ? toml_member<std::string>(*table, "from") : nullptr;
    // The path is taken below the project's root, unless it is absolute, and isn't checked for
    // existence here.
    return from ? std::optional(project.root / *from) : std::nullopt;
}

bool reads_word_document(project::Project const& project)
{
    auto const kept = import_from(project);
    return has_word_chapter(project) || (kept && files::is_file(*kept));
}

}
