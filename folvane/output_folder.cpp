/*
 * Resolves a file name inside the project's output folder, which is itself checked against the
 * project root unless its path leads out of there.
 */
#include "folvane/output_folder.hpp"

#include "base/files.hpp"

namespace folvane::project {

Result<Path> output_file(Project const& project, std::string_view name)
{
    auto const named = output_folder(project).lexically_normal().lexically_relative(project.root);
    auto const is_named_outside = *named.begin() == "..";
    auto const folder = is_named_outside ? output_folder(project) : TRY(files::inside(project.root, named));
    return files::inside(folder, name);
}

}
