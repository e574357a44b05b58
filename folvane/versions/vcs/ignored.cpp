/*
 * Tells from the lines of .gitignore and .gitattributes which names stay out of versions and which
 * ones pass through a filter. Both classes keep their patterns in reading order and search from
 * the back, so the last one that fits decides. Ignored holds one file's rules and passes on what
 * they leave open to the object above, which has to outlive it. Filtered gathers the rules of many
 * folders in a single list, sorted by depth.
 */
#include "folvane/versions/vcs/ignored.hpp"

#include "base/files.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace folvane::vcs {

namespace {

std::vector<std::string> names_of(std::filesystem::path const& path)
{
    std::vector<std::string> names;
    for (auto const& name : path)
        names.push_back(name.string());
    return names;
}

// Blanks at the end don't count, but for one behind a backslash.
std::string_view without_end(std::string_view line)
{
    auto end = line.size();
    while (end > 0 && line[end - 1] == ' ')
        --end;
    // One backslash before the blanks keeps the first blank: "a\" and two blanks become "a\" and
    // one. Two backslashes are a pair that escapes itself, so there all blanks go.
    auto const backslashes = end - (line.substr(0, end).find_last_not_of('\\') + 1);
    return line.substr(0, end + (end < line.size() ? backslashes % 2 : 0));
}

}

std::string lines_in(std::filesystem::path const& file)
{
    // A file whose size can't be told counts as having this many bytes, and so gives no lines.
    constexpr std::uint64_t most_bytes = 1'000'000;
    return files::is_file(file) && files::size(file).value_or(most_bytes) < most_bytes ? files::read(file).value_or("") : "";
}

Ignored::Ignored(std::string_view text, std::size_t folders_above, Ignored const* above)
    : folders_above_(folders_above)
    , above_(above)
{
    constexpr std::string_view byte_order_mark = "\xEF\xBB\xBF";
    if (text.starts_with(byte_order_mark))
        text.remove_prefix(byte_order_mark.size());
    for (auto line : lines_of(text)) {
        line = without_end(line);
        // The "!" is taken off before the look for "#", so "!#x" takes back "#x", while "#x" alone
        // is a comment.
        auto const takes_back = line.starts_with('!');
        if (takes_back)
            line.remove_prefix(1);
        if (line.empty() || (line.starts_with('#') && !takes_back))
            continue;
        if (auto pattern = NamePattern::read(line))
            rules_.push_back({ *std::move(pattern), takes_back });
    }
}

bool Ignored::holds(std::span<std::string const> names, bool is_folder) const
{
    // With "*.log" before "!keep.log", the second rule is met first and keep.log is not held. The
    // names must include the folders above, as that many are cut off here; the object above gets
    // them uncut and cuts its own number.
    auto const last = std::find_if(rules_.rbegin(), rules_.rend(), [&](Rule const& rule) { return rule.pattern.fits(names.subspan(folders_above_), is_folder); });
    if (last != rules_.rend())
        return !last->takes_back;
    return above_ && above_->holds(names, is_folder);
}

std::string without_programs_lines(std::string_view text)
{
    std::string others;
    for (auto const line : lines_of(text))
        if (line != "build/" && line != "review/")
            others += std::string(line) + "\n";
    return others;
}

// "*.psd filter=lfs diff=lfs -text", or "raw/*.jpg -filter".
void Filtered::add(std::string_view attributes, std::filesystem::path const& folder)
{
    auto const names = names_of(folder);
    for (auto const line : lines_of(attributes)) {
        auto const is_quoted = line.starts_with('"');
        auto const start = is_quoted ? std::size_t { 1 } : 0;
        auto const end = is_quoted ? line.find('"', start) : line.find_first_of(" \t");
        if (end == line.npos || line.starts_with('#'))
            continue;
        // For a quoted name, start is 1 and also skips the closing quote: in "a b" with its
        // quotes, end is 4 and the words begin at 5.
        auto const words = words_of(line.substr(end + start));
        auto const about_filters = std::ranges::find_if(words, [](std::string_view word) { return word.starts_with("filter=") || word == "-filter" || word == "!filter"; });
        auto pattern = NamePattern::read(line.substr(start, end - start));
        // "filter=lfs" has its "=" at 6, so the text from 7 on is kept: "lfs". "-filter" has none,
        // and the cut falls at its end, leaving an empty filter. That rule is kept too, because it
        // has to override earlier ones.
        if (pattern && about_filters != words.end())
            rules_.push_back({ names, *std::move(pattern), std::string(about_filters->substr(std::min(about_filters->find('='), about_filters->size() - 1) + 1)) });
    }
    // Being stable, the sort keeps the order of lines within one file, and add may be called for
    // the folders in any order.
    std::ranges::stable_sort(rules_, {}, [](Rule const& rule) { return rule.folder.size(); });
}

void Filtered::add_those_in(std::filesystem::path const& root, std::vector<std::filesystem::path> const& names)
{
    for (auto const& name : names)
        if (name.filename() == ".gitattributes" && !files::is_link(root / name))
            add(lines_in(root / name), name.parent_path());
}

std::string Filtered::filter_of(std::filesystem::path const& name) const
{
    if (rules_.empty())
        return "";
    auto const names = names_of(name);
    auto const last = std::find_if(rules_.rbegin(), rules_.rend(), [&](Rule const& rule) {
        // For a rule from "a" and the name "a/b/x.psd", the pattern sees "b/x.psd". A name outside
        // the rule's folder stops the comparison early and doesn't fit.
        auto const [rest, here] = std::ranges::mismatch(rule.folder, names);
        return rest == rule.folder.end() && here != names.end() && rule.pattern.fits({ here, names.end() }, false);
    });
    return last == rules_.rend() ? "" : last->filter;
}

}
