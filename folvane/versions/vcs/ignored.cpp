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

bool fits_parts(std::span<std::string const> parts, std::span<std::string const> names)
{
    if (parts.empty())
        return names.empty();
    if (parts.front() == "**") {
        for (std::size_t skipped = 0; skipped <= names.size(); ++skipped)
            if (fits_parts(parts.subspan(1), names.subspan(skipped)))
                return parts.size() > 1 || skipped > 0; // "notes/**" is what lies in it
        return false;
    }
    return !names.empty() && matches_pattern(names.front(), parts.front()) && fits_parts(parts.subspan(1), names.subspan(1));
}

std::string own_lines(std::filesystem::path const& file)
{
    constexpr std::uint64_t most_bytes = 1'000'000;
    auto const is_plain = !files::is_link(file) && files::is_file(file) && files::size(file).value_or(most_bytes) < most_bytes;
    return is_plain ? files::read(file).value_or("") : "";
}

}

std::optional<NamePattern> NamePattern::read(std::string_view text)
{
    NamePattern pattern;
    pattern.for_folders_ = text.ends_with('/');
    if (pattern.for_folders_)
        text.remove_suffix(1);
    pattern.is_anywhere_ = !text.contains('/');
    if (text.starts_with('/'))
        text.remove_prefix(1);
    for (auto const part : split(text, "/")) {
        pattern.parts_.push_back(replace_all(part, "[^", "[!"));
        if (part.empty() || (part != "**" && !check_pattern(pattern.parts_.back())))
            return std::nullopt;
    }
    return pattern;
}

bool NamePattern::fits(std::filesystem::path const& name, bool is_folder) const
{
    std::vector<std::string> names;
    for (auto const& part : name)
        names.push_back(part.string());
    std::span const all(names);
    return (is_folder || !for_folders_) && fits_parts(parts_, is_anywhere_ ? all.last(1) : all);
}

Ignored::Ignored(std::string_view text)
{
    for (std::string_view line : lines_of(text)) {
        line = trim_end(line);
        if (line.empty() || line.starts_with('#') || std::ranges::find(programs_own, line) != std::end(programs_own))
            continue;
        auto const takes_back = line.starts_with('!');
        if (takes_back || line.starts_with("\\#") || line.starts_with("\\!"))
            line.remove_prefix(1);
        if (auto pattern = NamePattern::read(line))
            rules_.push_back({ *std::move(pattern), takes_back });
    }
}

Ignored Ignored::in(std::filesystem::path const& folder) { return Ignored(own_lines(folder / ".gitignore")); }

bool Ignored::holds(std::filesystem::path const& name, bool is_folder) const
{
    auto const last = std::find_if(rules_.rbegin(), rules_.rend(), [&](Rule const& rule) { return rule.pattern.fits(name, is_folder); });
    return last != rules_.rend() && !last->takes_back;
}

// "*.psd filter=lfs diff=lfs -text", or "raw/*.jpg -filter".
void Filtered::add(std::string_view attributes)
{
    for (auto const line : lines_of(attributes)) {
        auto const is_quoted = line.starts_with('"');
        auto const start = is_quoted ? std::size_t { 1 } : 0;
        auto const end = is_quoted ? line.find('"', start) : line.find_first_of(" \t");
        if (end == line.npos || line.starts_with('#'))
            continue;
        auto const words = words_of(line.substr(end + start));
        auto const about_filters = std::ranges::find_if(words, [](std::string_view word) { return word.starts_with("filter=") || word == "-filter" || word == "!filter"; });
        auto pattern = NamePattern::read(line.substr(start, end - start));
        if (pattern && about_filters != words.end())
            rules_.push_back({ *std::move(pattern), about_filters->starts_with('f') });
    }
}

Filtered Filtered::in(std::filesystem::path const& folder)
{
    Filtered filtered;
    filtered.add(own_lines(folder / ".gitattributes"));
    return filtered;
}

bool Filtered::holds(std::filesystem::path const& name) const
{
    auto const last = std::find_if(rules_.rbegin(), rules_.rend(), [&](Rule const& rule) { return rule.pattern.fits(name, false); });
    return last != rules_.rend() && last->is_on;
}

}
