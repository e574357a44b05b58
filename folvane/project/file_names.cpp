#include "folvane/project/file_names.hpp"

#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "base/number.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <limits>

namespace folvane::project {

std::vector<std::uint32_t> file_number_prefix(std::vector<Path> const& files)
{
    std::vector<std::uint32_t> numbers;
    for (auto const& file : files) {
        auto name = file.filename().string();
        std::string_view digits = std::string_view(name).substr(0, name.find_first_of("-_"));
        if (digits.starts_with('+'))
            digits.remove_prefix(1);
        if (auto number = read_unsigned(digits); number && *number <= std::numeric_limits<std::uint32_t>::max())
            numbers.push_back(static_cast<std::uint32_t>(*number));
    }
    return numbers;
}

std::string default_title(ir::SectionKind const& kind)
{
    auto const title = ir::row_of(kind).title;
    return std::string(title.empty() ? kind.name() : title);
}

std::string slug_for_disk(std::string_view title, std::string_view fallback)
{
    constexpr std::size_t longest = 112; // bytes, with room for a number and an extension
    auto slug = ir::slugify(title, fallback);
    while (slug.size() > longest || slug.ends_with('-')) {
        auto end = slug.size();
        previous_character(slug, end);
        slug.resize(end);
    }
    return slug;
}

std::string chapter_file_name(Path const& folder, std::string_view prefix, std::string_view title, std::string_view fallback, std::set<std::string> const& given)
{
    auto const stem = std::string(prefix) + slug_for_disk(title, fallback);
    auto name = stem + ".md";
    for (int count = 2; files::exists(folder / name) || given.contains(folded_name(name)); ++count)
        name = stem + "-" + std::to_string(count) + ".md";
    return name;
}

std::set<std::string> names_taken_out(Path const& root)
{
    std::set<std::string> names;
    for (auto const& file : files::read_dir(root / "removed").value_or(std::vector<Path> {})) {
        auto const name = file.filename().string(); // "storm.md-2" was "storm.md"
        names.insert(folded_name(name.substr(0, name.find('-', std::min(name.rfind('.'), name.size())))));
    }
    return names;
}

}
