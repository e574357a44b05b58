// Which files of a folder make up a version.
#include "base/files.hpp"
#include "base/percent.hpp"
#include "base/text.hpp"
#include "folvane/built_files.hpp"
#include "folvane/versions/vcs.hpp"
#include "folvane/versions/vcs/ignored.hpp"
#include "folvane/versions/vcs/large_files.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <algorithm>
#include <cstdlib>
#include <deque>
#include <set>
#include <utility>

namespace folvane::vcs {

namespace {

bool may_be_left_out(Error const& fault)
{
    return fault.code == std::errc::permission_denied || fault.code == std::errc::no_such_file_or_directory;
}

// A pipe might never answer, and a file can claim to hold more than the disk.
bool may_be_recorded(Path const& file) { return files::is_file(file) && files::size(file).value_or(0) <= largest_file; }

// Editors and synchronisers keep hidden files and folders of their own, by names that nobody can list. Some programs keep an author's
// pictures in one: a picture is the book's where a chapter or the book file names it. Other files may hold secrets, and a text about them
// names them too.
bool is_hidden_from_versions(std::string const& name)
{
    constexpr std::string_view books_own[] = { ".folvane", ".gitignore", ".gitattributes" };
    auto const is_title = name.starts_with("..."); // "...or Not.md"
    return name.starts_with('.') && !is_title && std::ranges::find(books_own, name) == std::end(books_own);
}

bool is_picture(Path const& file)
{
    constexpr std::string_view extensions[] = { ".png", ".jpg", ".jpeg", ".gif", ".webp", ".svg", ".pdf" };
    return std::ranges::find(extensions, ascii_lower_case(file.extension().string())) != std::end(extensions);
}

// What the current version holds of one folder. It is looked up when something there would be left out, and mostly nothing is.
class RecordedFolder {
public:
    explicit RecordedFolder(Tree top)
        : tree_(std::move(top))
    {
    }
    RecordedFolder(RecordedFolder& above, std::string name)
        : above_(&above)
        , name_(std::move(name))
    {
    }

    bool holds(std::string const& name) { return tree() && git_tree_entry_byname(tree(), name.c_str()); }

private:
    git_tree const* tree()
    {
        if (above_) {
            auto const* around = std::exchange(above_, nullptr)->tree();
            auto const* entry = around ? git_tree_entry_byname(around, name_.c_str()) : nullptr;
            if (entry && git_tree_entry_type(entry) == GIT_OBJECT_TREE)
                tree_ = made<Tree>(git_tree_lookup, git_tree_owner(around), git_tree_entry_id(entry)).value_or(nullptr);
        }
        return tree_.get();
    }

    RecordedFolder* above_ = nullptr; // until it is looked up
    std::string name_;
    Tree tree_;
};

// “git rm --cached” takes a file out of git's index, and out of the next version. An index that tells nothing is not asked. It is read
// from the disk: in memory, the one for another line of work may lie ready.
class Forgotten {
public:
    explicit Forgotten(git_repository* repository)
        : repository_(repository)
    {
    }

    bool holds(Path const& name, bool is_folder)
    {
        if (auto* repository = std::exchange(repository_, nullptr))
            index_ = made<Index>(git_index_open, index_file(repository).c_str()).value_or(nullptr);
        if (!index_ || git_index_entrycount(index_.get()) == 0)
            return false;
        auto const place = name.generic_string();
        return (is_folder ? git_index_find_prefix(nullptr, index_.get(), (place + "/").c_str()) : git_index_find(nullptr, index_.get(), place.c_str())) != 0;
    }

private:
    git_repository* repository_; // until it is asked
    Index index_;
};

// As with git, what was recorded once goes on being recorded, whoever keeps it out since: a version without it would take it away
// from the other machine.
class Walk {
public:
    Walk(Path const& root, std::vector<Path>& found, git_repository* repository = nullptr)
        : root_(root)
        , found_(found)
        , forgotten_(repository)
    {
    }

    enum class Takes {
        Writing,
        Text, // beside exported files, or an editor's copies
        WhatIsRecorded,
    };

    Result<void> go_through(Path const& folder, Takes takes, Ignored const& ignored_above, RecordedFolder& recorded)
    {
        constexpr std::size_t most_files = 200'000;
        auto const entries = files::read_dir(folder);
        if (!entries)
            return may_be_left_out(entries.error()) ? Result<void> {} : fail(entries.error());
        auto const has = [&](std::string_view name) { return std::ranges::find(*entries, name, &Path::filename) != entries->end(); };
        auto const is_book = std::ranges::any_of(*entries, is_book_file);
        auto const built = has(built_files::record_name) ? built_files::names_in(folder) : std::set<std::string> {};
        auto const lines = has(".gitignore") && !files::is_link(folder / ".gitignore") ? lines_in(folder / ".gitignore") : "";
        auto const& ignored = ignored_.emplace_back(is_book ? without_programs_lines(lines) : lines, names_.size(), &ignored_above);

        for (auto const& entry : *entries) {
            auto const name = entry.filename().string();
            if (name == ".git") // a file where the folder is a work tree of a repository elsewhere
                continue;
            names_.push_back(name);
            auto const is_link = files::is_link(entry);
            auto const is_folder = !is_link && files::is_dir(entry);
            auto const is_ours = is_our_folder(name, is_book);
            auto const is_hidden = is_hidden_from_versions(name);
            auto const is_kept_out = takes == Takes::WhatIsRecorded || is_nobodys_writing(name) || built.contains(name) || ignored.holds(names_, is_folder)
                || (is_ours && is_link && files::is_dir(entry)) || (takes == Takes::Text && !is_folder && !is_text(entry));
            if (is_hidden && !is_kept_out && !is_link)
                hidden_.push_back({ entry, names_, &ignored });
            auto const is_left_out = is_kept_out || is_hidden;
            auto const is_kept = !is_left_out || (recorded.holds(name) && !forgotten_.holds(entry.lexically_relative(root_), is_folder));
            if (is_kept && is_folder) {
                RecordedFolder inner(recorded, name);
                TRY(go_through(entry, is_left_out ? Takes::WhatIsRecorded : is_ours ? Takes::Text
                                                                                    : takes,
                    ignored, inner));
            } else if (is_kept && (is_link || may_be_recorded(entry))) {
                found_.push_back(entry.lexically_relative(root_));
            } else if (is_kept && files::is_file(entry)) {
                too_large_.push_back(entry.lexically_relative(root_));
            }
            if (found_.size() > most_files)
                return fail("There are more than 200,000 files in " + root_.string() + ", too many for versions.");
            names_.pop_back();
        }
        return {};
    }

    // Of what is hidden, the pictures that a chapter or a book file names: "![The coast](../.attachments/map%20of%20the%20coast.png)".
    void add_hidden_ones_that_are_shown()
    {
        auto const shown_by = hidden_.empty() ? 0 : found_.size();
        for (std::size_t at = 0; at < shown_by; ++at) {
            if (!is_text(found_[at]) && !is_book_file(found_[at]))
                continue;
            auto text = files::read(root_ / found_[at]).value_or("");
            if (text.find_first_of("%\\") != text.npos)
                text = replace_all(percent_decoded(text), "\\", "");
            for (auto const& hidden : hidden_)
                add_if_named(hidden, hidden.names.back(), text);
        }
    }

    std::vector<Path> const& too_large() const { return too_large_; }

private:
    struct Hidden {
        Path place;
        std::vector<std::string> names;
        Ignored const* ignored;
    };

    void add_if_named(Hidden const& hidden, std::string const& name, std::string const& text)
    {
        if (!text.contains(name) || files::is_link(hidden.place))
            return;
        auto const is_folder = files::is_dir(hidden.place);
        if (hidden.ignored->holds(hidden.names, is_folder))
            return;
        if (auto const file = hidden.place.lexically_relative(root_); !is_folder && is_picture(file) && may_be_recorded(hidden.place) && std::ranges::find(found_, file) == found_.end())
            found_.push_back(file);
        for (auto const& entry : is_folder ? files::read_dir(hidden.place).value_or(std::vector<Path> {}) : std::vector<Path> {}) {
            Hidden inner { entry, hidden.names, hidden.ignored };
            inner.names.push_back(entry.filename().string());
            add_if_named(inner, name + "/" + inner.names.back(), text);
        }
    }

    Path const& root_;
    std::vector<Path>& found_;
    std::vector<Path> too_large_;
    Forgotten forgotten_;
    std::vector<std::string> names_; // of the folders on the way, and of the entry that is looked at
    std::deque<Ignored> ignored_; // of each folder on the way so far
    std::vector<Hidden> hidden_;
};

// git reads patterns of the author's for all their repositories, and some that a repository keeps to itself.
std::string lines_for_all(git_repository* repository)
{
    auto const config = made<Config>(git_repository_config_snapshot, repository);
    git_buf named = {};
    auto const is_named = config && git_config_get_path(&named, config->get(), "core.excludesfile") == 0;
    auto const* own_settings = std::getenv("XDG_CONFIG_HOME");
    auto const* home = std::getenv("HOME");
    auto const usual = own_settings && *own_settings ? Path(own_settings) / "git/ignore" : Path(home ? home : "") / ".config/git/ignore";
    auto const lines = lines_in(is_named ? Path(named.ptr) : usual);
    git_buf_dispose(&named);
    return lines;
}

}

Result<FilesInBook> find_files(Repo const& repo)
{
    auto* repository = repo.repository.get();
    Ignored const everywhere(lines_for_all(repository));
    Ignored const here(lines_in(Path(git_repository_commondir(repository)) / "info/exclude"), 0, &everywhere);
    auto const current = find_version(repository, "HEAD");
    RecordedFolder recorded(current ? TRY(made<Tree>(git_commit_tree, current->get())) : Tree {});
    std::vector<Path> found;
    Walk walk(repo.folder, found, repository);
    TRY(walk.go_through(repo.folder, Walk::Takes::Writing, here, recorded));
    walk.add_hidden_ones_that_are_shown();
    std::ranges::sort(found);
    return FilesInBook { std::move(found), walk.too_large() };
}

bool is_hidden_picture(Path const& name)
{
    return is_picture(name) && std::ranges::any_of(name, [](Path const& part) { return is_hidden_from_versions(part.string()); });
}

bool is_nobodys_writing(std::string const& name)
{
    constexpr std::string_view names[] = { ".git", ".DS_Store", "node_modules" };
    return name.ends_with('~') || std::ranges::find(names, name) != std::end(names);
}

// They stand right beside the book file. Chapters may lie there too.
bool is_our_folder(std::string const& name, bool stands_beside_book_file) { return stands_beside_book_file && (name == "build" || name == "review"); }

bool is_text(Path const& file)
{
    constexpr std::string_view extensions[] = { ".md", ".markdown", ".mdown", ".txt" };
    return std::ranges::find(extensions, file.extension().string()) != std::end(extensions);
}

bool is_book_file(Path const& file) { return file.extension() == ".folvane" || file.filename() == "book.toml"; }

Result<std::vector<Path>> files_too_large(Repo const& repo)
{
    auto found = TRY(find_files(repo)).too_large;
    auto const current = find_version(repo.repository.get(), "HEAD");
    std::erase_if(found, [&](Path const& name) { // git may have put it there
        auto const last = current ? entry_at(current->get(), name).value_or(std::nullopt) : std::nullopt;
        auto const size = files::size(repo.folder / name).value_or(0);
        return last
            && (size_of_file(repo.repository.get(), *last) == size
                || text_for_large_file(repo.repository.get(), *last).contains("\nsize " + std::to_string(size) + "\n"));
    });
    return found;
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
    RecordedFolder nothing(Tree {});
    return Walk(root, found).go_through(folder, Walk::Takes::Writing, Ignored(""), nothing);
}

}
