#include "folvane/project/output_folder.hpp"

#include "base/files.hpp"
#include "folvane/project/book_file.hpp"

namespace folvane::project {

Path output_folder(Project const& project)
{
    auto const* output = setting<std::string>(project, "build", "output");
    return project.root / (output ? *output : "build");
}

Result<Path> real_output_folder(Project const& project)
{
    auto const named = output_folder(project).lexically_normal().lexically_relative(project.root);
    auto const is_named_outside = *named.begin() == "..";
    return is_named_outside ? files::inside(output_folder(project), ".") : files::inside(project.root, named);
}

Result<Path> output_file(Project const& project, std::string_view name)
{
    auto const folder = TRY(real_output_folder(project));
    return files::inside(folder, name);
}

}
