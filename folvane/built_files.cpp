#include "folvane/built_files.hpp"

#include "base/files.hpp"
#include "base/json.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::built_files {

std::set<std::string> names_in(std::filesystem::path const& folder)
{
    // A received record may name anything, and it may lie among chapters.
    constexpr std::string_view endings[] = { ".epub", ".pdf", ".html", "cover-front.png" };
    constexpr std::string_view cover = "-cover.pdf"; // what it was made for stands beside it
    auto const record = parse_json(files::read_to_string(folder / record_name).value_or(""));
    std::set<std::string> names;
    if (!record || !record->is_object())
        return names;
    for (auto const& [name, made_from] : record->items()) {
        if (std::ranges::any_of(endings, [&](std::string_view ending) { return name.ends_with(ending); }))
            names.insert(name);
        if (name.ends_with(cover))
            names.insert(std::filesystem::path(name).replace_extension("toml").string());
    }
    return names;
}

}
