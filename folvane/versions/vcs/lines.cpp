/*
 * Keeps lines of work as git branches, and tells whether the folder differs from the version at
 * HEAD. Names pass through line_of_reference and reference_of_line, so callers deal in "main" and
 * git in "refs/heads/main". Changing a line here touches only its reference, not the book's files.
 */
#include "folvane/versions/vcs.hpp"

#include "folvane/versions/vcs/store.hpp"

#include <algorithm>

namespace folvane::vcs {

constexpr std::string_view lines_folder = "refs/heads/";

std::optional<std::string> line_of_reference(std::string_view name)
{
    // Tags and remote branches give none, which is how lines_of_work leaves them out.
    return name.starts_with(lines_folder) ? std::optional(std::string(name.substr(lines_folder.size()))) : std::nullopt;
}

// git stops reading at a NUL, and would take "main\0x" for "main". With a blank in its place git refuses the name.
std::string reference_of_line(std::string_view line)
{
    auto name = std::string(lines_folder) + std::string(line);
    std::ranges::replace(name, '\0', ' ');
    return name;
}

Result<Reference> find_line(git_repository* repository, std::string_view line)
{
    return made<Reference>(git_reference_lookup, repository, reference_of_line(line).c_str());
}

Result<std::vector<std::string>> lines_of_work(Repo const& repo)
{
    auto const references = TRY(made<References>(git_reference_iterator_new, repo.repository.get()));
    std::vector<std::string> lines;
    // The name belongs to the iterator, so line_of_reference copies it before the next step.
    for (char const* name = nullptr; git_reference_next_name(&name, references.get()) == 0;)
        if (auto line = line_of_reference(name))
            lines.push_back(*std::move(line));
    std::ranges::sort(lines);
    return lines;
}

// Any failed lookup counts as no such line, also for a name that git refuses.
bool has_line_of_work(Repo const& repo, std::string_view line) { return find_line(repo.repository.get(), line).has_value(); }

Result<void> create_line_of_work(Repo const& repo, std::string_view line, std::optional<std::string_view> from)
{
    auto* repository = repo.repository.get();
    auto const start = TRY(from ? find_version(repository, *from)
                                : in_context("a book with no history yet cannot be branched; record it first", find_version(repository, "HEAD")));
    auto const log = "branch: created " + std::string(line) + (from ? " at " + std::string(*from) : "");
    TRY(name_the_mover(repository));
    // The 0 forbids overwriting: a line that already exists makes this fail and stays where it
    // was.
    auto const created = made<Reference>(git_reference_create, repository, reference_of_line(line).c_str(), git_commit_id(start.get()), 0, log.c_str());
    return created ? Result<void> {} : fail(created.error());
}

Result<void> remove_line_of_work(Repo const& repo, std::string_view line)
{
    auto const reference = TRY(find_line(repo.repository.get(), line));
    return in_context("removing " + std::string(line), checked(git_reference_delete(reference.get())));
}

Result<bool> has_unrecorded_writing(Repo const& repo) { return has_unrecorded_writing(repo, TRY(read_book(repo, Objects::Forget))); }

Result<bool> has_unrecorded_writing(Repo const& repo, BookFiles const& book)
{
    auto const current = find_version(repo.repository.get(), "HEAD");
    // Without a version nothing is recorded yet, so even an empty folder gives true. The order of
    // these two checks matters: once there is a version, an empty folder has nothing to lose and
    // gives false.
    if (!current)
        return true;
    if (book.files.empty())
        return false;
    auto known = book; // a hidden picture that this version lacks stays in the folder, wherever the book goes
    // A failed lookup counts as a picture that the version lacks.
    std::erase_if(known.files, [&](auto const& file) { return is_hidden_picture(file.first) && !entry_at(current->get(), file.first).value_or(std::nullopt); });
    auto const tree = TRY(write_tree(repo, known, Objects::Forget));
    // A tree's id follows from its names and contents, so comparing two ids compares all files at
    // once. A file missing from the folder changes the id as well, and counts as unrecorded.
    return tree != id_text(*git_commit_tree_id(current->get()));
}

}
