// Which lines of work are a book's passes. Other books can lie in the same repository, and have passes of the same names: the
// line of the second one has a number, "review/copy-edit.2".
#include "base/files.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "base/toml.hpp"
#include "folvane/versions/pass/carried.hpp"

#include <algorithm>

namespace folvane::pass {

namespace {

constexpr std::string_view lines_start = "review/";

std::string slug_of_line(std::string_view line) { return std::string(line.substr(lines_start.size(), line.find('.') - lines_start.size())); }

std::string sent_at(std::string const& record)
{
    auto const table = parse_toml(record);
    auto const* time = table ? toml_member<std::string>(*table, "sent_at") : nullptr;
    return time ? *time : "";
}

// An earlier program noted the time when the version was recorded, a little after that of the record.
bool is_noted_for(std::string const& record, NotedStart const& noted)
{
    auto const sent = read_utc_time(sent_at(record)), then = read_utc_time(noted.sent_at);
    return !sent || !then || (*then >= *sent && *then - *sent < std::chrono::minutes(1));
}

bool is_named_by_pass(std::string_view version_name, std::string_view slug)
{
    if (version_name.starts_with(copy_name_start))
        return true;
    if (!version_name.starts_with(sent_name_start) || !version_name.ends_with(sent_name_end))
        return false;
    version_name.remove_prefix(sent_name_start.size());
    version_name.remove_suffix(sent_name_end.size());
    return slug_of(version_name) == slug;
}

// Whoever sends a pass out writes a record, and the version that goes out has it.
bool is_of_this_book(vcs::Repo const& repo, std::string const& line)
{
    auto const start = first_version(repo, line);
    auto const records = start ? vcs::files_changed_by(repo, start->id, repo.book / "passes") : fail(start.error());
    if (!records) { // the author keeps them out of versions, or another book has none
        auto const record = repo.book.empty() ? files::read(record_path(repo.folder, slug_of_line(line))) : fail("");
        auto const noted = noted_start(repo, line);
        return record && (!noted || is_noted_for(*record, *noted));
    }
    return std::ranges::any_of(*records, [](vcs::ChangedFile const& record) { return sent_at(record.after) != sent_at(record.before); });
}

}

std::string line_name(std::string_view pass_name) { return std::string(lines_start) + slug_of(pass_name); }

std::string line_name(vcs::Repo const& repo, std::string_view pass_name)
{
    auto const name = line_name(pass_name);
    auto const lines = vcs::lines_of_work(repo).value_or(Texts {});
    auto const own = std::ranges::find_if(lines, [&](std::string const& line) {
        return (line == name || line.starts_with(name + ".")) && is_of_this_book(repo, line);
    });
    if (own != lines.end())
        return *own;
    auto free = name;
    for (auto number = 2; std::ranges::find(lines, free) != lines.end(); ++number)
        free = name + "." + std::to_string(number);
    return free;
}

Result<Texts> open_passes(vcs::Repo const& repo)
{
    auto const lines = TRY(vcs::lines_of_work(repo));
    Texts slugs;
    for (auto const& line : lines) {
        if (line.starts_with(lines_start) && is_of_this_book(repo, line))
            slugs.push_back(slug_of_line(line));
    }
    return slugs;
}

bool is_pass_of_another_book(vcs::Repo const& repo, std::string const& line)
{
    if (!line.starts_with(lines_start) || is_of_this_book(repo, line))
        return false;
    auto const latest = vcs::version_entry(repo, line);
    return noted_start(repo, line) || (latest && is_named_by_pass(latest->message, slug_of_line(line)));
}

Result<vcs::VersionEntry> first_version(vcs::Repo const& repo, std::string const& line)
{
    if (auto const start = noted_start(repo, line))
        return vcs::version_entry(repo, start->version);
    auto first = TRY(vcs::version_entry(repo, line));
    while (first.parent && first.message.starts_with(copy_name_start))
        first = TRY(vcs::version_entry(repo, *first.parent));
    return first;
}

}
