#include "folvane/versions/vcs.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/versions/vcs/large_files.hpp"
#include "folvane/versions/vcs/store.hpp"

namespace folvane::vcs {

namespace {

// A line of work may have been fetched from anywhere, and git stores whatever names it is given.
bool may_be_written(std::string_view name)
{
    constexpr std::string_view separators = Path::preferred_separator == '/' ? "/" : "/\\:";
    auto const is_gits_own = equals_ignoring_ascii_case(name, ".git") || equals_ignoring_ascii_case(name, "git~1");
    return !name.empty() && name != "." && name != ".." && name.find_first_of(separators) == name.npos && !is_gits_own;
}

// A tree may hold the same tree many times over, each again and again: a few bytes then make more files than any disk holds.
Result<void> add_files(git_repository* repository, git_oid const& tree_id, Path const& folder, std::size_t& looked_at, TreeFiles& found)
{
    constexpr std::size_t longest_path = 4096; // as the system has it
    constexpr std::size_t most_entries = 400'000;
    auto const tree = TRY(made<Tree>(git_tree_lookup, repository, &tree_id));
    for (std::size_t i = 0; i < git_tree_entrycount(tree.get()); ++i) {
        auto const* entry = git_tree_entry_byindex(tree.get(), i);
        std::string_view const name = git_tree_entry_name(entry);
        if (!may_be_written(name) || folder.native().size() > longest_path)
            return fail("this version holds the name " + quoted(name) + ", which no file of a book may have");
        if (++looked_at > most_entries)
            return fail("this version holds more files than a book can have");
        if (git_tree_entry_type(entry) == GIT_OBJECT_TREE)
            TRY(add_files(repository, *git_tree_entry_id(entry), folder / name, looked_at, found));
        else if (git_tree_entry_type(entry) == GIT_OBJECT_BLOB)
            found.emplace(folder / name, VersionFile { *git_tree_entry_id(entry), git_tree_entry_filemode(entry) == GIT_FILEMODE_LINK });
    }
    return {};
}

// Where a link of the version leads within the version. None: out of it, to nothing, or through too many others.
std::optional<TreeEntry> behind_link(git_repository* repository, git_tree* root, Path const& link, git_oid const& bytes, int most_links)
{
    auto const target = bytes_of_file(repository, bytes);
    if (!target || most_links == 0)
        return std::nullopt;
    auto const work_tree = Path(git_repository_workdir(repository));
    auto const named = Path(*target).is_absolute() ? Path(*target).lexically_relative(work_tree) : link.parent_path() / *target;
    auto const whole = (named / ".").lexically_normal().parent_path(); // without a slash at the end
    Path place;
    for (auto name = whole.begin(); name != whole.end(); ++name) {
        place /= *name;
        auto entry = made<TreeEntry>(git_tree_entry_bypath, root, place.generic_string().c_str());
        if (!entry)
            return std::nullopt;
        if (git_tree_entry_filemode(entry->get()) == GIT_FILEMODE_LINK)
            return std::next(name) == whole.end() ? behind_link(repository, root, place, *git_tree_entry_id(entry->get()), most_links - 1) : std::nullopt;
        if (std::next(name) == whole.end())
            return std::move(*entry);
    }
    return std::nullopt;
}

// Puts in the place of each link what it leads to. Links in a folder that one leads to are left out: they may lead back.
Result<void> follow_links(git_repository* repository, git_tree* root, Path const& place, TreeFiles& files)
{
    constexpr int most_links = 10;
    TreeFiles behind;
    for (auto const& [name, file] : files) {
        auto const entry = file.is_link ? behind_link(repository, root, place / name, file.id, most_links) : std::nullopt;
        if (!entry)
            continue;
        auto const id = *git_tree_entry_id(entry->get());
        if (git_tree_entry_type(entry->get()) == GIT_OBJECT_BLOB)
            behind.emplace(name, VersionFile { id });
        if (git_tree_entry_type(entry->get()) != GIT_OBJECT_TREE)
            continue;
        for (auto const& [below, inner] : TRY(files_of_tree(repository, id)))
            if (!inner.is_link)
                behind.emplace(name / below, inner);
    }
    std::erase_if(files, [](auto const& file) { return file.second.is_link; });
    files.merge(behind);
    return {};
}

// Nobody reads pictures in a version, so they need not leave the place where git keeps them.
bool may_be_chapter(Path const& name) { return is_text(name) || equals_ignoring_ascii_case(name.extension().string(), ".docx"); }

// The folder itself stays: a scratch folder made anew would be open to everybody.
Result<void> empty_folder(Path const& folder)
{
    auto const entries = TRY(files::read_dir(folder));
    for (auto const& entry : entries) {
        std::error_code fault;
        std::filesystem::remove_all(entry, fault);
        if (fault)
            return fail(Error { .message = fault.message(), .code = fault });
    }
    return {};
}

}

Result<TreeFiles> files_of_tree(git_repository* repository, git_oid const& tree)
{
    TreeFiles found;
    std::size_t looked_at = 0;
    TRY(add_files(repository, tree, {}, looked_at, found));
    return found;
}

Result<std::uint64_t> size_of_file(git_repository* repository, git_oid const& file)
{
    auto const store = TRY(made<ObjectStore>(git_repository_odb, repository));
    std::size_t size = 0;
    git_object_t kind = {};
    TRY(checked(git_odb_read_header(&size, &kind, store.get(), &file)));
    return size;
}

Result<std::string> bytes_of_file(git_repository* repository, git_oid const& file)
{
    if (TRY(size_of_file(repository, file)) > largest_file)
        return fail({ .message = "a file of this version is too large", .code = std::make_error_code(std::errc::file_too_large) });
    auto const blob = TRY(made<Blob>(git_blob_lookup, repository, &file));
    return std::string(static_cast<char const*>(git_blob_rawcontent(blob.get())), git_blob_rawsize(blob.get()));
}

Result<std::optional<git_oid>> entry_at(git_commit const* commit, Path const& place)
{
    auto const tree = TRY(made<Tree>(git_commit_tree, commit));
    if (place.empty())
        return *git_tree_id(tree.get());
    auto const entry = made<TreeEntry>(git_tree_entry_bypath, tree.get(), place.generic_string().c_str());
    return entry ? std::optional(*git_tree_entry_id(entry->get())) : std::nullopt;
}

Result<void> write_version_files(Repo const& repo, std::string_view version, Path const& folder, PartOfVersion const& part)
{
    auto const commit = TRY(find_version(repo.repository.get(), version));
    auto const tree = TRY(in_context(std::string(version) + " does not name a version of the book", made<Tree>(git_commit_tree, commit.get())));
    auto const place = part.book ? TRY(place_of_book_then(repo, version, *part.book)) : Path {};
    if (!TRY(entry_at(commit.get(), place)))
        return fail(place.string() + " was not in the book at " + std::string(version));
    return write_tree_files(repo, id_text(*git_tree_id(tree.get())), folder, { place, part.is_wanted });
}

Result<void> write_tree_files(Repo const& repo, std::string_view tree, Path const& folder, PartOfVersion const& part)
{
    auto* repository = repo.repository.get();
    auto const id = TRY(read_id(tree));
    auto const root = TRY(made<Tree>(git_tree_lookup, repository, &id));
    auto const place = part.book.value_or("");
    auto top = id;
    if (!place.empty())
        top = *git_tree_entry_id(TRY(made<TreeEntry>(git_tree_entry_bypath, root.get(), place.generic_string().c_str())).get());
    if (files::exists(folder / ".git") || files::is_link(folder / ".git"))
        return fail(folder.string() + " is a book of its own; writing a version over it would replace it");
    auto version_files = TRY(files_of_tree(repository, top));
    TRY(follow_links(repository, root.get(), place, version_files));

    TRY(files::create_dir_all(folder));
    TRY(in_context("clearing " + folder.string(), empty_folder(folder)));
    for (auto const& [name, file] : version_files) {
        if (part.is_wanted && !part.is_wanted(name))
            continue;
        if (part.is_wanted && TRY(size_of_file(repository, file.id)) > most_bytes_of_words) {
            if (may_be_chapter(name) && *name.begin() != "imported")
                return fail(name.string() + " is too large to be read.");
            continue; // a recording, or what the book was started from
        }
        auto bytes = TRY(in_context("reading " + name.string(), bytes_of_file(repository, file.id)));
        if (auto const large = may_be_chapter(name) ? large_file_behind(repository, bytes) : std::nullopt)
            bytes = TRY(in_context("reading " + name.string(), files::read(*large)));
        TRY(files::write_inside(folder, name, bytes));
    }
    return {};
}

}
