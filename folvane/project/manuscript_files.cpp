#include "folvane/project/manuscript.hpp"

#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "base/path_pattern.hpp"
#include "base/text.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/project/conflicted_copies.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/manuscript_stamps.hpp"

#include <algorithm>
#include <deque>
#include <functional>
#include <map>
#include <set>
#include <sys/stat.h>

namespace folvane::project {

namespace {

using Texts = std::vector<std::string>;

// One text, or the texts of an array. None when the book file has neither.
std::optional<Texts> build_texts(Project const& project, std::string_view key)
{
    if (auto const* text = setting<std::string>(project, "build", key))
        return Texts { *text };
    auto const* array = setting<TomlArray>(project, "build", key);
    if (!array)
        return std::nullopt;
    Texts texts;
    for (auto const& item : *array)
        if (auto const* text = std::get_if<std::string>(&item.kind))
            texts.push_back(*text);
    return texts;
}

// ---- Patterns ----

// Book files travel between systems, so a backslash separates too.
Texts parts_of(std::string_view pattern)
{
    auto const slashes_only = replace_all(pattern, "\\", "/");
    Texts parts;
    for (auto part : split(slashes_only, "/"))
        if (!part.empty() && part != "." && (part != "**" || parts.empty() || parts.back() != "**"))
            parts.emplace_back(part);
    return parts;
}

bool leads_outside(std::string_view pattern)
{
    auto parts = parts_of(pattern);
    auto begins_at_root = pattern.starts_with('/') || pattern.starts_with('\\');
    auto begins_with_drive = !parts.empty() && parts.front().size() == 2 && parts.front()[1] == ':';
    return begins_at_root || begins_with_drive || std::ranges::find(parts, "..") != parts.end();
}

// Word keeps a "~$" file beside an open document. What is hidden was left by a program too: Emacs' ".#" links to nowhere, a Mac's
// "._" files, a synchronising program's ".trashed-" ones. But a title may begin with dots: "...or Not.md".
bool is_left_behind(std::string_view name) { return name.starts_with("~$") || (name.starts_with('.') && !name.starts_with("...")); }

// What the program keeps there is no chapter, whatever its name ends in.
bool is_our_own(Path const& folder) { return folder.filename() == ".folvane"; }

class Search {
public:
    explicit Search(Path root)
        : root_(std::move(root))
    {
    }

    std::set<Path> found;

    void look(Path const& folder, std::span<std::string const> parts)
    {
        if (is_our_own(folder))
            return;
        if (parts.empty()) {
            found.insert(folder);
            return;
        }
        auto const& part = parts.front();
        auto rest = parts.subspan(1);
        if (part == "**") {
            look_below(folder, parts);
        } else if (!has_wildcards(part)) {
            if (files::exists(folder / part))
                look(folder / part, rest);
        } else if (enters(folder, parts)) {
            auto matching = entries(folder);
            std::erase_if(matching, [&](Path const& entry) { return is_left_behind(entry.filename().string()) || !matches_pattern(entry.filename().string(), part); });
            if (!rest.empty())
                std::ranges::stable_partition(matching, [](Path const& entry) { return !files::is_link(entry); });
            for (auto const& entry : matching)
                if (rest.empty() || files::is_dir(entry))
                    look(entry, rest);
        }
    }

private:
    static std::vector<Path> entries(Path const& folder) { return files::read_dir(folder).value_or(std::vector<Path> {}); }

    // Links may lead to one folder by more ways than could ever be walked: so it is entered once, and its own name counts before theirs.
    bool enters(Path const& folder, std::span<std::string const> parts) { return entered_.emplace(files::canonicalize(folder).value_or(folder), parts.size()).second; }

    void look_below(Path const& folder, std::span<std::string const> parts)
    {
        std::deque<Path> waiting { folder };
        for (; !waiting.empty(); waiting.pop_front()) {
            auto const here = waiting.front();
            if (is_our_own(here) || !enters(here, parts))
                continue;
            look(here, parts.subspan(1));
            if (!files::inside(root_, here)) // perhaps the whole disk: a chapter there is refused, and one is enough for that
                continue;
            for (auto const& entry : entries(here))
                if (files::is_dir(entry))
                    waiting.insert(files::is_link(entry) ? waiting.end() : waiting.begin() + 1, entry);
        }
    }

    Path root_;
    std::set<std::pair<Path, std::size_t>> entered_; // real folders, each with how much of the pattern was left
};

Result<std::vector<Path>> files_of_pattern(Path const& root, std::string const& pattern)
{
    if (leads_outside(pattern))
        return fail("the manuscript pattern " + pattern + " reaches outside this book. A book's chapters live in its own folder; copy the file in, or gather the two books as a set.");
    // "notes[1].md" may be the name of a file.
    if (auto literal = root / join(parts_of(pattern), "/"); files::is_file(literal))
        return std::vector { literal };
    return in_context("bad manuscript pattern " + pattern, expand_manuscript_pattern(root, pattern));
}

// ---- The list ----

// The window looks for changes all the time, so only links are followed, and each folder once.
class Places {
public:
    explicit Places(Path const& root)
        : root_(root)
    {
    }

    Result<void> check_inside(Path const& file, bool is_link)
    {
        auto const folder = file.parent_path();
        auto known = folders_.find(folder);
        if (known == folders_.end())
            known = folders_.emplace(folder, files::inside(root_, folder).has_value()).first;
        if (known->second && (!is_link || files::inside(root_, file)))
            return {};
        return fail(file.string() + " is outside this book, so it is not one of its chapters. Copy the file into " + root_.string() + ", or gather the two books as a set.");
    }

private:
    Path const& root_;
    std::map<Path, bool> folders_;
};

// An entry takes the first file that it names, by its path or by its name alone; what no entry names follows. An entry that
// names none may still have one to come.
std::vector<StampedFile> in_order(Path const& root, std::vector<StampedFile> listed, Texts const& order, std::function<std::optional<Path>(std::string const&)> const& awaited_file)
{
    if (order.empty())
        return listed;
    std::map<std::string, std::size_t, std::less<>> places;
    for (std::size_t at = 0; at < listed.size(); ++at)
        places.emplace(listed[at].path.lexically_relative(root).string(), at);
    for (std::size_t at = 0; at < listed.size(); ++at)
        places.emplace(listed[at].path.filename().string(), at);
    for (std::size_t at = 0; at < listed.size(); ++at)
        places.emplace(folded_name(listed[at].path.lexically_relative(root).string()), at);
    for (std::size_t at = 0; at < listed.size(); ++at)
        places.emplace(folded_name(listed[at].path.filename().string()), at);

    std::vector<StampedFile> ordered;
    std::vector<bool> is_placed(listed.size());
    auto place = [&](std::size_t at) {
        if (!is_placed[at])
            ordered.push_back(std::move(listed[at]));
        is_placed[at] = true;
    };
    for (auto const& entry : order) {
        auto found = places.find(entry);
        if (found == places.end())
            found = places.find(folded_name(entry));
        if (found != places.end())
            place(found->second);
        else if (auto const file = awaited_file(entry))
            ordered.push_back({ .path = *file, .is_there = false });
    }
    for (std::size_t at = 0; at < listed.size(); ++at)
        place(at);
    return ordered;
}

struct Look {
    bool is_link;
    std::uint64_t stamp; // 0 when nothing is there
};
Look look_at(Path const& file)
{
    struct stat found;
    if (::lstat(file.c_str(), &found) != 0)
        return {};
    auto const [seconds, nanoseconds] = found.st_mtim;
    return S_ISLNK(found.st_mode) ? Look { true, files::stamp(file) } : Look { false, static_cast<std::uint64_t>(seconds) * 1'000'000'000 + static_cast<std::uint64_t>(nanoseconds) };
}

struct Listing {
    std::vector<StampedFile> files;
    std::vector<Path> lost; // links to nowhere
    std::vector<ConflictedCopy> copies;
};
Result<Listing> list_files(Project const& project)
{
    Listing listing;
    std::set<Path> seen;
    Places places(project.root);
    for (auto const& pattern : patterns_of(project)) {
        auto const matches = TRY(files_of_pattern(project.root, pattern));
        for (auto const& file : matches) {
            if (!seen.insert(file).second)
                continue;
            auto const [is_link, stamp] = look_at(file);
            if (is_link && !stamp && !files::exists(file)) {
                listing.lost.push_back(file);
                continue;
            }
            TRY(places.check_inside(file, is_link));
            listing.files.push_back({ file, stamp });
        }
    }
    listing.copies = copies_among(listing.files);
    std::set<Path> copies;
    for (auto const& copy : listing.copies)
        copies.insert(copy.file);
    std::erase_if(listing.files, [&](StampedFile const& file) { return copies.contains(file.path); });
    return listing;
}

// ---- What is not there ----

bool finds(std::span<std::string const> pattern, std::span<std::string const> path)
{
    std::vector<bool> is_found(path.size() + 1); // so much of the path, by the pattern so far
    is_found[0] = true;
    for (auto const& part : pattern) {
        if (part == "**") {
            std::fill(std::ranges::find(is_found, true), is_found.end(), true);
            continue;
        }
        for (auto end = path.size(); end > 0; --end)
            is_found[end] = is_found[end - 1] && matches_pattern(path[end - 1], part);
        is_found[0] = false;
    }
    return is_found.back();
}

// Chapters that the order names and that are still on their way from another machine, or were freed from the disk.
class AwaitedFiles {
public:
    AwaitedFiles(Project const& project, Listing const& listing)
        : root_(project.root)
    {
        for (auto const& pattern : patterns_of(project))
            patterns_.push_back(parts_of(pattern));
        for (auto const& copy : listing.copies)
            others_.insert(folded_name(copy.file.filename().string()));
        if (are_in_one_folder(patterns_)) // else the name alone doesn't say which chapter was taken out
            others_.merge(names_taken_out(root_));
    }

    // None for an entry that no chapter could have, for what the author took out, and the second time.
    std::optional<Path> file_of(std::string const& entry)
    {
        auto const parts = parts_of(entry);
        auto const would_find = [&](Texts const& pattern) {
            auto const is_name_alone = parts.size() == 1 && !pattern.empty() && matches_pattern(parts.front(), pattern.back());
            return is_name_alone || finds(pattern, parts);
        };
        if (parts.empty() || others_.contains(folded_name(parts.back())) || std::ranges::none_of(patterns_, would_find))
            return std::nullopt;
        auto const file = root_ / join(parts, "/");
        return is_there(file) || !found_.insert(file).second ? std::nullopt : std::optional(file);
    }

private:
    static bool are_in_one_folder(std::span<Texts const> patterns)
    {
        auto const folder_of = [](Texts const& pattern) { return std::span(pattern).first(pattern.empty() ? 0 : pattern.size() - 1); };
        return std::ranges::all_of(patterns, [&](Texts const& pattern) {
            return std::ranges::equal(folder_of(pattern), folder_of(patterns.front())) && std::ranges::none_of(folder_of(pattern), has_wildcards);
        });
    }

    // Under this name or another way to write it.
    bool is_there(Path const& file)
    {
        auto const [names, is_new] = names_in_.try_emplace(file.parent_path());
        if (is_new)
            for (auto const& entry : files::read_dir(find_named(root_, file.parent_path().lexically_relative(root_)).value_or("")).value_or(std::vector<Path> {}))
                names->second.insert(folded_name(entry.filename().string()));
        return names->second.contains(folded_name(file.filename().string()));
    }

    Path root_;
    std::vector<Texts> patterns_;
    std::set<std::string> others_; // names of what lies elsewhere, and is no chapter
    std::map<Path, std::set<std::string>> names_in_;
    std::set<Path> found_;
};

}

Result<std::vector<StampedFile>> stamped_manuscript(Project const& project)
{
    auto listing = TRY(list_files(project));
    if (listing.files.empty())
        return fail("no manuscript files matched " + manuscript_patterns(project) + " under " + project.root.string());
    std::optional<AwaitedFiles> awaited; // hardly ever
    auto const awaited_file = [&](std::string const& entry) {
        if (!awaited)
            awaited.emplace(project, listing);
        return awaited->file_of(entry);
    };
    return in_order(project.root, std::move(listing.files), order_of(project), awaited_file);
}

Result<std::vector<Path>> expected_files(Project const& project)
{
    std::vector<Path> files;
    for (auto& file : TRY(stamped_manuscript(project)))
        files.push_back(std::move(file.path));
    return files;
}

Result<std::vector<Path>> manuscript_files(Project const& project)
{
    std::vector<Path> files;
    for (auto& file : TRY(stamped_manuscript(project)))
        if (file.is_there)
            files.push_back(std::move(file.path));
    return files;
}

std::vector<Path> lost_manuscript_files(Project const& project)
{
    auto listing = list_files(project);
    return listing ? std::move(listing->lost) : std::vector<Path> {};
}

std::vector<ConflictedCopy> conflicted_copies(Project const& project)
{
    auto listing = list_files(project);
    return listing ? std::move(listing->copies) : std::vector<ConflictedCopy> {};
}

Texts patterns_of(Project const& project)
{
    return build_texts(project, "manuscript").value_or(Texts { "manuscript/*.md", "manuscript/*.markdown", "manuscript/*.docx" });
}

std::string manuscript_patterns(Project const& project)
{
    auto patterns = patterns_of(project);
    std::ranges::transform(patterns, patterns.begin(), quoted);
    return "[" + join(patterns, ", ") + "]";
}

Texts order_of(Project const& project) { return build_texts(project, "order").value_or(Texts {}); }

bool has_build_order(Project const& project)
{
    auto const* text = setting<std::string>(project, "build", "order");
    auto const* array = setting<TomlArray>(project, "build", "order");
    return (text && !text->empty()) || (array && !array->empty());
}

Result<std::vector<Path>> expand_manuscript_pattern(Path const& folder, std::string_view pattern)
{
    auto parts = parts_of(pattern);
    for (auto const& part : parts)
        TRY(check_pattern(part));
    Search search(folder);
    search.look(folder, parts);
    return std::vector(search.found.begin(), search.found.end());
}

}
