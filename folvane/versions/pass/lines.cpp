// Which lines of work are a book's passes. Other books can lie in the same repository, and have passes of the same names: the
// line of the second one has a number, "review/copy-edit.2".
#include "base/files.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "base/toml.hpp"
#include "folvane/versions/pass/carried.hpp"

#include <algorithm>
#include <set>

namespace folvane::pass {

namespace {

constexpr std::string_view lines_start = "review/";

std::string slug_of_line(std::string_view line) { return std::string(line.substr(lines_start.size(), line.find('.') - lines_start.size())); }

struct Record {
    Path book = {}; // its place in the version
    std::string sent_at = {};
    bool is_answered = false; // a copy has come back since
};

Record read_record(Path const& book, std::string const& text)
{
    auto const table = parse_toml(text);
    auto const text_of = [&](std::string const& key) {
        auto const* value = table ? toml_member<std::string>(*table, key) : nullptr;
        return value ? *value : "";
    };
    return { book, text_of("sent_at"), !text_of("answers_to").empty() };
}

// Whoever sends a pass out writes a record, and the version that goes out has it. So it may have older ones that nobody had recorded.
std::vector<Record> sent_with(vcs::Repo const& repo, std::string const& version)
{
    auto const is_record = [](Path const& file) { return file.parent_path().filename() == "passes" && file.extension() == ".toml"; };
    auto const changed = vcs::files_changed_by(repo, version, is_record).value_or(std::vector<vcs::ChangedFile> {});
    std::set<std::string> sent_before;
    for (auto const& file : changed)
        sent_before.insert(read_record({}, file.before).sent_at);
    std::vector<Record> sent;
    for (auto const& file : changed) {
        auto record = read_record(file.place.parent_path().parent_path(), file.after);
        if (!record.sent_at.empty() && !record.is_answered && !sent_before.contains(record.sent_at))
            sent.push_back(std::move(record));
    }
    return sent;
}

// An earlier program noted the time when the version was recorded, a little after that of the record.
bool is_noted_for(Record const& record, NotedStart const& noted)
{
    auto const sent = read_utc_time(record.sent_at), then = read_utc_time(noted.sent_at);
    return !sent || !then || (*then >= *sent && *then - *sent < std::chrono::minutes(1));
}

// The time of sending tells whose a pass is. Notes of earlier programs have another one, and another machine has none.
bool is_of_this_book(vcs::Repo const& repo, std::string const& line)
{
    auto const noted = noted_start(repo, line);
    auto const is_noted = [&](Record const& record) { return noted && !noted->sent_at.empty() && noted->sent_at == record.sent_at; };
    auto const start = first_version(repo, line);
    auto sent = start ? sent_with(repo, start->id) : std::vector<Record> {};
    auto const file = files::read(record_path(repo.folder / repo.book, slug_of_line(line)));
    auto const own = file ? std::optional(read_record(repo.book, *file)) : std::nullopt;
    if (std::ranges::any_of(sent, is_noted))
        std::erase_if(sent, [&](Record const& record) { return !is_noted(record); });
    else if (own && (is_noted(*own) || (sent.empty() && (!noted || is_noted_for(*own, *noted))))) // no version holds it
        return true;
    return std::ranges::any_of(sent, [&](Record const& record) {
        auto const has_record = own && own->sent_at == record.sent_at; // else the book has other passes, or stands on a line without this one
        if (has_record == (record.book == repo.book))
            return has_record;
        return vcs::place_of_book_then(repo, start->id, repo.book).value_or(repo.book) == record.book;
    });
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
