#include "folvane/versions/vcs/ignored.hpp"

#include "base/files.hpp"
#include "base/path_pattern.hpp"
#include "base/text.hpp"

#include <algorithm>
#include <span>

namespace folvane::vcs {

namespace {

// The program writes these two lines into every new book. Which folders they mean is decided elsewhere.
constexpr std::string_view programs_own[] = { "build/", "review/" };

bool fits(std::span<std::string const> parts, std::span<std::string const> names)
{
    if (parts.empty())
        return names.empty();
    if (parts.front() == "**") {
        for (std::size_t skipped = 0; skipped <= names.size(); ++skipped)
            if (fits(parts.subspan(1), names.subspan(skipped)))
                return parts.size() > 1 || skipped > 0; // "notes/**" is what lies in it
        return false;
    }
    return !names.empty() && matches_pattern(names.front(), parts.front()) && fits(parts.subspan(1), names.subspan(1));
}

}

Ignored::Ignored(std::string_view text)
{
    for (std::string_view line : lines_of(text)) {
        line = trim_end(line);
        if (line.empty() || line.starts_with('#') || std::ranges::find(programs_own, line) != std::end(programs_own))
            continue;
        Rule rule;
        rule.takes_back = line.starts_with('!');
        if (rule.takes_back || line.starts_with("\\#") || line.starts_with("\\!"))
            line.remove_prefix(1);
        rule.for_folders = line.ends_with('/');
        if (rule.for_folders)
            line.remove_suffix(1);
        rule.is_anywhere = !line.contains('/');
        if (line.starts_with('/'))
            line.remove_prefix(1);
        auto is_readable = true;
        for (auto const part : split(line, "/")) {
            rule.parts.push_back(replace_all(part, "[^", "[!"));
            is_readable = is_readable && !part.empty() && (part == "**" || check_pattern(rule.parts.back()));
        }
        if (is_readable)
            rules_.push_back(std::move(rule));
    }
}

Ignored Ignored::in(std::filesystem::path const& folder)
{
    constexpr std::uint64_t most_bytes = 1'000'000;
    auto const file = folder / ".gitignore";
    auto const is_plain = !files::is_link(file) && files::is_file(file) && files::size(file).value_or(most_bytes) < most_bytes;
    return Ignored(is_plain ? files::read(file).value_or("") : "");
}

bool Ignored::holds(std::filesystem::path const& name, bool is_folder) const
{
    std::vector<std::string> names;
    for (auto const& part : name)
        names.push_back(part.string());
    std::span const all(names);
    auto const last = std::find_if(rules_.rbegin(), rules_.rend(), [&](Rule const& rule) {
        return (is_folder || !rule.for_folders) && fits(rule.parts, rule.is_anywhere ? all.last(1) : all);
    });
    return last != rules_.rend() && !last->takes_back;
}

}
