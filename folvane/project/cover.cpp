#include "folvane/project/details.hpp"

#include "base/files.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/project/output_folder.hpp"

namespace folvane::project {

std::optional<CoverKind> cover_kind(TomlTable const& cover)
{
    if (auto const* wrap = toml_member<std::string>(cover, "wrap"))
        return CoverKind { *wrap, "wraparound" };
    if (auto const* jacket = toml_member<std::string>(cover, "jacket"))
        return CoverKind { *jacket, "jacket" };
    return std::nullopt;
}

std::optional<Path> cover_front(Project const& project)
{
    auto const* cover = toml_member<TomlTable>(project.config, "cover");
    if (!cover || !cover_kind(*cover))
        return std::nullopt;
    if (auto const* front = toml_member<std::string>(*cover, "front"); front && files::is_file(project.root / *front))
        return project.root / *front;
    auto cut_from_sheet = output_folder(project) / "cover-front.png";
    return files::is_file(cut_from_sheet) ? std::optional(cut_from_sheet) : std::nullopt;
}

}
