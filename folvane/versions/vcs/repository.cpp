#include "folvane/versions/vcs.hpp"

#include "base/files.hpp"
#include "base/left_behind.hpp"
#include "folvane/versions/vcs/place.hpp"
#include "folvane/versions/vcs/store.hpp"
#include "folvane/versions/vcs/unread_settings.hpp"

#include <algorithm>

namespace folvane::vcs {

namespace {

Path real(Path const& path) { return files::canonicalize(path).value_or(path); }

void start_git()
{
    static bool const started = [] {
        git_libgit2_init();
        // A move to another line removes files whose only other copy was recorded a moment ago.
        git_libgit2_opts(GIT_OPT_ENABLE_FSYNC_GITDIR, 1);
        return true;
    }();
    static_cast<void>(started);
}

using Repository = decltype(Repo::repository);

// What the author set for all repositories. The book's own settings may come from somebody else: see own_settings.
Result<Config> authors_settings(git_repository* repository)
{
    auto config = TRY(made<Config>(git_config_new));
    std::pair<int (*)(git_buf*), git_config_level_t> const places[] = {
        { git_config_find_system, GIT_CONFIG_LEVEL_SYSTEM },
        { git_config_find_xdg, GIT_CONFIG_LEVEL_XDG },
        { git_config_find_global, GIT_CONFIG_LEVEL_GLOBAL },
    };
    for (auto const& [find, level] : places) {
        git_buf file = {};
        auto const added = find(&file) == 0 ? git_config_add_file_ondisk(config.get(), file.ptr, level, repository, 0) : 0;
        git_buf_dispose(&file);
        TRY(checked(added));
    }
    return config;
}

// git's library reads this much of a repository alike in all its versions. None: it would misunderstand this one.
bool is_understood(Settings const& settings)
{
    auto const version = settings.find("core.repositoryformatversion");
    if (version == settings.end() || version->second == "0")
        return true;
    return version->second == "1" && std::ranges::all_of(settings, [](auto const& setting) {
        return !setting.first.starts_with("extensions.") || setting.first == "extensions.noop" || setting.first == "extensions.worktreeconfig";
    });
}

// Opened the usual way, it would take everything from the book's own settings: also where the work tree is.
Result<Repository> open_without_settings(Path const& store)
{
    UnreadSettings const unread;
    return made<Repository>(git_repository_open_bare, store.c_str());
}

Result<Repository> open_store(Place const& place)
{
    auto repository = TRY(open_without_settings(place.store));
    auto const config = TRY(authors_settings(repository.get()));
    TRY(checked(git_repository_set_config(repository.get(), config.get())));
    auto const objects = TRY(open_objects(place));
    TRY(checked(git_repository_set_odb(repository.get(), objects.get())));
    TRY(checked(git_repository_set_workdir(repository.get(), place.work_tree.c_str(), 0)));
    return repository;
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

}

void CloseRepository::operator()(git_repository* repository) const { git_repository_free(repository); }

Result<std::optional<Repo>> open_repository(Path const& folder)
{
    start_git();
    auto const place = TRY(find_place(folder));
    if (!place)
        return std::nullopt;
    if (!is_allowed(*place))
        return fail("The versions of this book are kept in " + place->elsewhere.front().string()
            + ", outside of it. Open “Versions” and say whether Folvane may use them.");
    auto const locks = TRY(check_plain(*place));
    for (auto const& lock : locks)
        if (is_left_behind(lock, place->work_tree)) // else no version could ever be recorded again
            static_cast<void>(files::remove_file(lock));
    auto const settings = TRY(own_settings(place->common_store));
    if (!is_understood(settings))
        return std::nullopt;
    if (is_on(settings, "core.bare"))
        return fail("this is a bare repository, which has no files to edit");
    auto const named = settings.find("core.worktree");
    if (auto const home = named == settings.end() ? place->work_tree : real(place->store / named->second); home != place->work_tree)
        return fail("the history in " + place->work_tree.string() + " belongs to another folder, " + home.string());
    auto repository = open_store(*place);
    if (!repository)
        return std::nullopt;
    Repo repo { .repository = *std::move(repository), .folder = place->work_tree };
    repo.book = place_in_versions(repo, folder);
    return repo;
}

Result<Repo> init_repository(Path const& folder)
{
    start_git();
    TRY(in_context("starting a history in " + folder.string(), create_repository(folder)));
    auto repo = TRY(open_repository(folder));
    return repo ? Result<Repo>(*std::move(repo)) : fail("starting a history in " + folder.string() + ": git left none there");
}

Path place_in_versions(Repo const& repo, Path const& path)
{
    auto const root = real(repo.folder);
    auto const place_of = [&](Path const& file) {
        auto const place = file.lexically_relative(root);
        return place.empty() || place == "." || *place.begin() == ".." ? Path {} : place;
    };
    // Versions hold what a link leads to where it really stands; of one that leads out they hold the link.
    auto const place = place_of(real(path));
    return place.empty() && !files::is_dir(path) ? place_of(path) : place;
}

std::filesystem::path repository_folder(Repo const& repo) { return git_repository_path(repo.repository.get()); }

}
