#include "folvane/vcs.hpp"

#include "base/files.hpp"
#include "folvane/vcs/git.hpp"

#include <algorithm>

namespace folvane::vcs {

namespace {

using Path = std::filesystem::path;

void start_git()
{
    static bool const started = [] {
        git_libgit2_init();
        // A book on a shared disk belongs to somebody else, and a folder of git's own may use this extension. Refused,
        // either would look like a book without history.
        git_libgit2_opts(GIT_OPT_SET_OWNER_VALIDATION, 0);
        char const* extensions[] = { "worktreeconfig" };
        git_libgit2_opts(GIT_OPT_SET_EXTENSIONS, extensions, std::size(extensions));
        return true;
    }();
    static_cast<void>(started);
}

using Repository = decltype(Repo::repository);

Result<Repository> create_repository(Path const& folder)
{
    // git would complete a half-written one without a word.
    if (files::exists(folder / ".git"))
        return fail("there is a .git in this folder already");

    git_buf configured = {};
    auto config = made<Config>(git_config_open_default);
    auto has_branch = config && git_config_get_string_buf(&configured, config->get(), "init.defaultBranch") == 0 && configured.size > 0;
    std::string const first_line = has_branch ? configured.ptr : "main";
    git_buf_dispose(&configured);

    git_repository_init_options options = GIT_REPOSITORY_INIT_OPTIONS_INIT;
    options.initial_head = first_line.c_str();
    return made<Repository>(git_repository_init_ext, folder.c_str(), &options);
}

bool is_outside_history(std::string const& name, bool is_folder)
{
    // .git is a file where the folder is a work tree of a repository elsewhere.
    constexpr std::string_view always[] = { ".git", ".DS_Store" };
    constexpr std::string_view folders[] = { "build", "review", "target", "node_modules" };
    auto is_one_of = [&](auto const& names) { return std::ranges::find(names, name) != std::end(names); };
    return is_one_of(always) || (is_folder ? is_one_of(folders) : name.ends_with('~'));
}

bool may_be_left_out(Error const& fault)
{
    return fault.code == std::errc::permission_denied || fault.code == std::errc::no_such_file_or_directory;
}

// `way` holds the folders that led here. One that is on it already was reached through a link, and would never end.
Result<void> walk(Path const& root, Path const& folder, std::vector<Path>& way, std::vector<Path>& found)
{
    auto entries = files::read_dir(folder);
    if (!entries)
        return may_be_left_out(entries.error()) ? Result<void> {} : fail(entries.error());
    auto real_folder = files::canonicalize(folder).value_or(folder);
    if (std::ranges::find(way, real_folder) != way.end())
        return {};

    way.push_back(real_folder);
    for (auto const& entry : *entries) {
        auto is_folder = files::is_dir(entry);
        if (is_outside_history(entry.filename().string(), is_folder))
            continue;
        if (is_folder)
            TRY(walk(root, entry, way, found));
        else if (auto name = entry.lexically_relative(root); !name.empty() && *name.begin() != "..")
            found.push_back(std::move(name));
    }
    way.pop_back();
    return {};
}

Repo opened(Repository repository)
{
    auto work_tree = Path(git_repository_workdir(repository.get())).parent_path(); // git ends it with a slash
    return { .repository = std::move(repository), .folder = std::move(work_tree) };
}

}

void CloseRepository::operator()(git_repository* repository) const { git_repository_free(repository); }

Result<std::optional<Repo>> open_repository(Path const& folder)
{
    start_git();
    auto repository = made<Repository>(git_repository_open_ext, folder.c_str(), 0u, nullptr);
    if (!repository)
        return std::nullopt;
    if (git_repository_is_bare(repository->get()))
        return fail("this is a bare repository, which has no files to edit");
    return opened(std::move(*repository));
}

Result<Repo> init_repository(Path const& folder)
{
    start_git();
    auto repository = TRY(in_context("starting a history in " + folder.string(), create_repository(folder)));
    return opened(std::move(repository));
}

Result<std::vector<Path>> book_files(Path const& folder)
{
    std::vector<Path> found;
    TRY(walk_book_files(folder, folder, found));
    std::ranges::sort(found);
    return found;
}

Result<void> walk_book_files(Path const& root, Path const& folder, std::vector<Path>& found)
{
    std::vector<Path> way;
    return walk(root, folder, way, found);
}

}
