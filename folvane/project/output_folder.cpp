#include "folvane/project/output_folder.hpp"

#include "base/files.hpp"
#include "base/json.hpp"
#include "base/unicode.hpp"
#include "folvane/project/book_file.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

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

bool may_replace(Path const& book_folder, Path const& file)
{
    if (!files::exists(file) || files::inside(book_folder, file))
        return true;
    auto const record = parse_json(files::read_to_string(file.parent_path() / made_record_name).value_or(""));
    return record && record->is_object() && record->contains(valid_utf8(file.filename().string()));
}

Result<Path> output_file(Project const& project, std::string_view name)
{
    auto const folder = TRY(real_output_folder(project));
    auto file = TRY(files::inside(folder, name));
    auto const stem = file.stem().string(), extension = file.extension().string();
    for (int number = 2; !may_replace(project.root, file); ++number)
        file = TRY(files::inside(folder, stem + "-" + std::to_string(number) + extension));
    return file;
}

}
