#include "folvane/versions/vcs.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <algorithm>

namespace folvane::vcs {

namespace {

Path real(Path const& path) { return files::canonicalize(path).value_or(path); }

void start_git()
{
    static bool const started = [] {
        git_libgit2_init();
        // A book on a shared disk belongs to somebody else, and a folder of git's own may use this extension. Refused,
        // either would look like a book without history.
        git_libgit2_opts(GIT_OPT_SET_OWNER_VALIDATION, 0);
        char const* extensions[] = { "worktreeconfig" };
        git_libgit2_opts(GIT_OPT_SET_EXTENSIONS, extensions, std::size(extensions));
        // A move to another line removes files whose only other copy was recorded a moment ago.
        git_libgit2_opts(GIT_OPT_ENABLE_FSYNC_GITDIR, 1);
        return true;
    }();
    static_cast<void>(started);
}

using Repository = decltype(Repo::repository);

// A history may come with a book from anybody. git writes to its files wherever they lead, and whoever made its settings
// chooses the words: through a link to the file that the shell starts with, a version would run them.
Result<void> check_plain(Path const& store, Path const& folder)
{
    constexpr std::string_view never_opened[] = { "hooks", "modules", "fsmonitor--daemon.ipc" };
    std::error_code fault;
    std::filesystem::directory_iterator entry(folder, fault);
    for (std::filesystem::directory_iterator const end; !fault && entry != end; entry.increment(fault)) {
        if (folder == store && std::ranges::find(never_opened, entry->path().filename()) != std::end(never_opened))
            continue;
        std::error_code gone; // by now: git's own tools may be tidying up
        if (!entry->is_symlink(gone) && entry->is_directory(gone))
            TRY(check_plain(store, entry->path()));
        else if ((entry->is_symlink(gone) || !entry->is_regular_file(gone)) && !gone)
            return fail("The history in " + store.string() + " can't be used: " + quoted(entry->path().lexically_relative(store).string())
                + " there is neither a plain file nor a folder. Move that history away, and the book can start one of its own.");
    }
    if (fault && fault != std::errc::no_such_file_or_directory)
        return fail("The history in " + store.string() + " can't be looked through: " + fault.message());
    return {};
}

Result<Repository> create_repository(Path const& folder)
{
    // git would complete a half-written one without a word.
    if (files::exists(folder / ".git") || files::is_link(folder / ".git"))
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
    auto real_folder = real(folder);
    if (std::ranges::find(way, real_folder) != way.end())
        return {};

    way.push_back(real_folder);
    for (auto const& entry : *entries) {
        auto is_folder = files::is_dir(entry);
        if (is_outside_history(entry.filename().string(), is_folder))
            continue;
        if (!is_folder && !files::is_file(entry) && files::exists(entry)) // a pipe, a socket, a device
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

// The folder in which git's search for a history ended.
Path found_in(Repo const& repo, Path const& start)
{
    auto const store = real(git_repository_path(repo.repository.get()));
    auto folder = real(start);
    while (folder != store && !files::is_file(folder / ".git") && !files::exists(folder / ".git/HEAD") && folder.has_relative_path())
        folder = folder.parent_path();
    return folder;
}

}

bool is_outside_history(std::string const& name, bool is_folder)
{
    // .git is a file where the folder is a work tree of a repository elsewhere.
    constexpr std::string_view always[] = { ".git", ".DS_Store" };
    constexpr std::string_view folders[] = { "build", "review", "target", "node_modules" };
    auto is_one_of = [&](auto const& names) { return std::ranges::find(names, name) != std::end(names); };
    return is_one_of(always) || (is_folder ? is_one_of(folders) : name.ends_with('~'));
}

void CloseRepository::operator()(git_repository* repository) const { git_repository_free(repository); }

Result<std::optional<Repo>> open_repository(Path const& folder)
{
    start_git();
    auto repository = made<Repository>(git_repository_open_ext, folder.c_str(), 0u, nullptr);
    if (!repository)
        return std::nullopt;
    for (auto const* name : { git_repository_path(repository->get()), git_repository_commondir(repository->get()) }) {
        auto const store = Path(name).parent_path(); // git ends it with a slash
        TRY(check_plain(store, store));
    }
    if (git_repository_is_bare(repository->get()))
        return fail("this is a bare repository, which has no files to edit");
    auto repo = opened(std::move(*repository));
    // The settings of a book from somebody else can name any folder. A version would record it, and a move empty it.
    if (auto const home = found_in(repo, folder); home != real(repo.folder))
        return fail("the history in " + home.string() + " belongs to another folder, " + repo.folder.string());
    return repo;
}

Result<Repo> init_repository(Path const& folder)
{
    start_git();
    auto repository = TRY(in_context("starting a history in " + folder.string(), create_repository(folder)));
    return opened(std::move(repository));
}

Path place_in_versions(Repo const& repo, Path const& path)
{
    // A chapter that is a link was recorded under its own name.
    auto const whole = files::is_dir(path) ? real(path) : path;
    auto const place = whole.lexically_relative(real(repo.folder));
    return place.empty() || place == "." || *place.begin() == ".." ? Path {} : place;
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

std::filesystem::path repository_folder(Repo const& repo) { return git_repository_path(repo.repository.get()); }

}
