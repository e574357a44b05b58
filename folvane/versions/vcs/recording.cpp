/*
 * Turns the files of a book into git objects and versions. names_in_book sorts the files by how
 * they are to be stored, read_files makes a blob of each in parallel, write_tree nests them into
 * trees, and store_commit writes the commit and moves a reference to it under a lock. A BookFiles
 * or Snapshot carries ids along with stamps, so a later reading can skip unchanged files and
 * is_as_in can compare without opening any. With Objects::Forget ids are worked out without
 * storing blobs or trees; a version needs Objects::Store throughout.
 */
#include "folvane/versions/vcs.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/versions/vcs/ignored.hpp"
#include "folvane/versions/vcs/large_files.hpp"
#include "folvane/versions/vcs/place.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <cstdlib>
#include <fstream>
#include <functional>
#include <map>
#include <mutex>
#include <sys/stat.h>
#include <tbb/parallel_for.h>

namespace folvane::vcs {

namespace {

// ---- Trees ----

// An object's id is the same whether it is stored or not.
Result<git_oid> put(git_odb* store, git_object_t kind, std::string_view bytes, Objects objects)
{
    git_oid id;
    // Forget only hashes, which answers what id the bytes would have and leaves the store as it
    // was.
    auto code = objects == Objects::Store ? git_odb_write(&id, store, bytes.data(), bytes.size(), kind)
                                          : git_odb_hash(&id, bytes.data(), bytes.size(), kind);
    TRY(checked(code));
    return id;
}

// One level of a tree while it is put together in memory; write_tree_node turns it into a git
// tree.
struct Folder {
    // Folders end in "/" here: that is also how git sorts the entries of a tree.
    std::map<std::string, VersionFile> files = {};
    std::map<std::string, Folder> folders = {};
};

void add_file(Folder& top, Path const& name, VersionFile const& file)
{
    // "part/one.md" ends up as "one.md" in the files of the folder "part/". A name without a
    // parent goes straight into `top`.
    auto* folder = &top;
    for (auto const& part : name.parent_path())
        folder = &folder->folders[part.string() + "/"];
    folder->files.emplace(name.filename().string(), file);
}

Result<git_oid> write_tree_node(git_odb* store, Folder const& folder, Objects objects)
{
    // Files and folders go into one map so that they come out in git's order: "a.md", "a/", "a0".
    // Without the slash, "a" would come before "a.md", and git would find the tree wrongly sorted.
    auto entries = folder.files;
    for (auto const& [name, below] : folder.folders) {
        // What lies below is written first, since a tree holds the ids of its entries.
        auto id = TRY(write_tree_node(store, below, objects));
        entries.emplace(name, VersionFile { id });
    }

    std::string tree;
    for (auto const& [name, file] : entries) {
        // The slash tells folders from files here, and is not part of the name that git stores.
        if (name.ends_with('/'))
            tree += "40000 " + name.substr(0, name.size() - 1);
        else
            tree += (file.is_link ? "120000 " : "100644 ") + name;
        // An entry is mode, space, name, a zero byte and then the raw bytes of the id, not its hex
        // digits. Plain files get 100644 even when they are executable.
        tree += '\0';
        tree.append(reinterpret_cast<char const*>(file.id.id), GIT_OID_RAWSZ);
    }
    return put(store, GIT_OBJECT_TREE, tree, objects);
}

// ---- The folder as it is ----

using ReadFiles = std::map<Path, ReadFile>;

Result<git_oid> put_large_file(git_odb* store, Path const& file, Objects objects)
{
    git_oid id;
    // Hashing goes through the file without holding it whole in memory, and spares the writing
    // where the store has the object already.
    TRY(checked(git_odb_hashfile(&id, file.c_str(), GIT_OBJECT_BLOB)));
    if (objects == Objects::Forget || git_odb_exists(store, &id))
        return id;
    // The stream is told the size beforehand. If the file grows or shrinks meanwhile, git refuses
    // the write instead of storing a cut object.
    auto const size = TRY(files::size(file));
    auto const stream = TRY(made<ObjectStream>(git_odb_open_wstream, store, size, GIT_OBJECT_BLOB));
    std::ifstream bytes(file, std::ios::binary);
    std::vector<char> piece(1 << 20);
    // The last read usually comes up short and counts as failed, though it did bring bytes; gcount
    // lets them through. A file of 2,500,000 bytes goes out as two pieces of 1,048,576 and one of
    // 402,848.
    while (bytes.read(piece.data(), std::ssize(piece)) || bytes.gcount() > 0)
        TRY(checked(git_odb_stream_write(stream.get(), piece.data(), static_cast<std::size_t>(bytes.gcount()))));
    TRY(checked(git_odb_stream_finalize_write(&id, stream.get())));
    return id;
}

using Put = std::function<Result<VersionFile>(Path const& file)>;

Result<VersionFile> put_file(git_odb* store, Path const& file, Objects objects)
{
    // Reading the link fails for anything that is no link, so the error itself is the test. Of a
    // link its target is stored as text, as git does, and not what it leads to.
    std::error_code is_no_link;
    auto const target = std::filesystem::read_symlink(file, is_no_link);
    constexpr std::uint64_t large = 20'000'000; // several are read at once
    // A size that can't be told counts as 0, so that files::read meets the trouble and reports it.
    auto const id = TRY(!is_no_link                 ? put(store, GIT_OBJECT_BLOB, target.native(), objects)
            : files::size(file).value_or(0) > large ? put_large_file(store, file, objects)
                                                    : put(store, GIT_OBJECT_BLOB, TRY(files::read(file)), objects));
    return VersionFile { id, !is_no_link };
}

// Reads those that are not as they were when they were read `before`.
Result<ReadFiles> read_files(Path const& root, std::vector<Path> const& names, Put const& put, ReadFiles const& before = {})
{
    // Every name has a slot of its own, so the threads need no lock among themselves; `before` is
    // only read. The Put that is handed in is called from several threads at once and has to bear
    // that.
    std::vector<Result<ReadFile>> read(names.size());
    tbb::parallel_for(std::size_t { 0 }, names.size(), [&](std::size_t i) {
        auto const file = root / names[i];
        // The stamp is taken before the reading. If the file changes during it, the stored stamp
        // is the older one, and the next round reads the file again.
        auto const stamp = stamp_of(file);
        auto const old = before.find(names[i]);
        if (old != before.end() && old->second.stamp == stamp)
            read[i] = old->second;
        else if (auto const read_now = in_context("reading " + names[i].string(), put(file)))
            read[i] = ReadFile { stamp, *read_now };
        else
            read[i] = fail(read_now.error());
    });
    // Results are gathered in the order of the names, so of several failures the first by name is
    // reported, whichever thread was faster.
    ReadFiles all;
    for (std::size_t i = 0; i < names.size(); ++i) {
        auto const file = TRY(read[i]);
        all.emplace(names[i], file);
    }
    return all;
}

Result<ReadFiles> read_files(git_odb* store, Path const& root, std::vector<Path> const& names, Objects objects, ReadFiles const& before = {})
{
    return read_files(
        root, names, [&](Path const& file) { return put_file(store, file, objects); }, before);
}

Result<git_oid> write_tree(git_odb* store, ReadFiles const& files, Objects objects)
{
    Folder top;
    for (auto const& [name, read] : files)
        add_file(top, name, read.file);
    return write_tree_node(store, top, objects);
}

// Of those that are filtered a version holds what git has put there. The others are read from the folder.
struct NamesInBook {
    // Names that are neither in `to_read` nor in `large` are not read at all; read_book takes over
    // their former entries.
    std::vector<Path> to_read = {};
    std::vector<Path> large = {}; // read too, but a short text stands for each
    std::vector<Path> too_large = {}; // for us, not for git
    Filtered filtered = {};
};

// Where nobody has set Git LFS up, git records its files as they are, and another machine could not fetch them by the short text.
bool has_large_filter(git_repository* repository)
{
    // Either sign is enough: the setting in the configuration that git's library puts together, or
    // the section in the repository's own config file. The command itself is neither used nor run
    // here.
    char const* command = nullptr;
    auto const config = made<Config>(git_repository_config_snapshot, repository);
    return (config && git_config_get_string(&command, config->get(), "filter.lfs.clean") == 0)
        || files::read(Path(git_repository_commondir(repository)) / "config").value_or("").contains("[filter \"lfs\"]");
}

Result<NamesInBook> names_in_book(Repo const& repo)
{
    auto* repository = repo.repository.get();
    NamesInBook names;
    auto [all, too_large] = TRY(find_files(repo));
    names.too_large = std::move(too_large);
    names.filtered.add_those_in(repo.folder, all);
    // The last version matters to filtered files alone, so without any of them it isn't looked up.
    // The empty failure then stands for "no version".
    auto const current = names.filtered.holds_any() ? find_version(repository, "HEAD") : fail("");
    auto const has_filter = names.filtered.holds_any() && has_large_filter(repository);
    for (auto const& name : all) {
        if (!names.filtered.holds(name)) {
            names.to_read.push_back(name);
            continue;
        }
        // Files under other filters, and links, are skipped here and keep what the last version
        // has for them.
        if (!names.filtered.holds_large(name) || files::is_link(repo.folder / name))
            continue;
        auto const last = current ? entry_at(current->get(), name).value_or(std::nullopt) : std::nullopt;
        // An empty text means that the last version holds no short text for this file. Then it is
        // read as it is, or as a large one if the filter is set up. Where there is a text, the
        // file counts as large only if its content is at hand; otherwise it is left out and the
        // former entry stays.
        auto const text = last ? text_for_large_file(repository, *last) : "";
        if (text.empty() && !has_filter)
            names.to_read.push_back(name);
        // One whose last version is not on this machine can't have come from it: the folder still has that of another line of work.
        else if (text.empty() || large_file_behind(repository, text))
            names.large.push_back(name);
    }
    return names;
}

Result<ReadFiles> kept_by_git(git_repository* repository)
{
    ReadFiles kept;
    if (auto const current = find_version(repository, "HEAD"))
        for (auto const& [name, file] : TRY(files_of_tree(repository, *git_commit_tree_id(current->get()))))
            kept.emplace(name, ReadFile { {}, file });
    // The empty stamp marks an entry as taken from git and not read from the folder. is_as_in and
    // holds rely on that. Without a current version the result is empty.
    return kept;
}

Result<VersionFile> put_text_for(Repo const& repo, git_odb* store, Path const& file, Objects objects)
{
    // The blob holds the short text alone. `objects` goes to both steps, so that Forget reaches
    // the large content as well as the blob.
    auto const text = TRY(text_for_large_file(repo.repository.get(), file, objects));
    auto const id = TRY(put(store, GIT_OBJECT_BLOB, text, objects));
    return VersionFile { id };
}

// ---- Who records ----

Result<Signature> signature(git_repository* repository, std::string const& role)
{
    auto const config = TRY(made<Config>(git_repository_config_snapshot, repository));
    auto const own = TRY(own_settings(Path(git_repository_commondir(repository))));
    // For the author's name the order is GIT_AUTHOR_NAME, then author.name, then user.name, and
    // for either of the last two the repository's own settings come before the rest of the
    // configuration. Empty values are passed over like missing ones.
    auto look_up = [&](std::string const& key) -> std::string {
        auto variable = "GIT_" + upper_case(role) + "_" + upper_case(key);
        if (auto const* value = std::getenv(variable.c_str()); value && *value)
            return value;
        for (auto const& name : { role + "." + key, "user." + key }) {
            if (auto const found = own.find(name); found != own.end() && !found->second.empty())
                return found->second;
            char const* value = nullptr;
            if (git_config_get_string(&value, config.get(), name.c_str()) == 0 && *value)
                return value;
        }
        return {};
    };
    auto name = look_up("name");
    auto email = look_up("email");
    if (name.empty() || email.empty())
        return fail("git does not know who you are. Set user.name and user.email.");
    return made<Signature>(git_signature_now, name.c_str(), email.c_str());
}

// ---- Commits ----

// HEAD names a line, whose version moves. One that another tool left on a commit moves itself.
std::string reference_to_move(git_repository* repository, std::string name)
{
    constexpr int most_steps = 5; // as git counts
    // HEAD usually leads to a name such as "refs/heads/main", which isn't symbolic, and there it
    // ends. A line without a version yet can't be looked up, but its name is kept, so the first
    // version can create it. With HEAD right on a commit the answer is "HEAD".
    for (int step = 0; step < most_steps; ++step) {
        auto reference = made<Reference>(git_reference_lookup, repository, name.c_str());
        auto const* next = reference ? git_reference_symbolic_target(reference->get()) : nullptr;
        if (!next)
            break;
        // The name is copied here, before the reference that `next` points into is let go.
        name = next;
    }
    return name;
}

std::string log_message(git_commit* commit)
{
    // Gives lines such as "commit (initial): First draft", in the form that git's own log of a
    // reference has.
    auto parents = git_commit_parentcount(commit);
    auto const* summary = git_commit_summary(commit);
    return std::string("commit") + (parents == 0 ? " (initial)" : parents > 1 ? " (merge)"
                                                                              : "")
        + ": " + std::string(trim(summary ? summary : ""));
}

// Moves a reference from the version that the new one follows. Between two recordings at once only one finds it there.
Result<void> move_reference(git_repository* repository, std::string_view asked_for, git_commit* commit, git_signature const* committer)
{
    auto name = reference_to_move(repository, std::string(asked_for));
    auto transaction = TRY(made<Transaction>(git_transaction_new, repository));
    // The lock comes before the look at where the reference stands, or another program could move
    // it between the look and the change. Returning early frees the transaction, and the lock with
    // it.
    TRY(checked(git_transaction_lock_ref(transaction.get(), name.c_str())));

    git_oid now;
    auto exists = git_reference_name_to_id(&now, repository, name.c_str()) == 0;
    auto const* parent = git_commit_parent_id(commit, 0);
    // An existing reference has to stand on the commit's first parent. If two recordings both
    // follow A, the first moves it to B, and the second finds B and fails. A missing reference may
    // be created by a commit without a parent. A commit with one may create it too, unless HEAD
    // was asked for: a new line may branch off, but HEAD must not have lost its version.
    auto follows = exists ? parent && git_oid_equal(parent, &now) : !parent || asked_for != "HEAD";
    if (!follows)
        return fail("another version was recorded meanwhile");

    // This only notes the new target and the log entry; the commit of the transaction below writes
    // them.
    TRY(checked(git_transaction_set_target(transaction.get(), name.c_str(), git_commit_id(commit), committer, log_message(commit).c_str())));
    return checked(git_transaction_commit(transaction.get()));
}

Result<Commit> store_commit(git_repository* repository, std::string_view reference, std::string const& message, git_oid const& tree, std::vector<git_oid> const& parents)
{
    auto author = TRY(signature(repository, "author"));
    auto committer = TRY(signature(repository, "committer"));

    // These point into `parents`, which has to stay unchanged until the commit is made.
    std::vector<git_oid const*> parent_ids;
    for (auto const& parent : parents)
        parent_ids.push_back(&parent);
    git_oid id;
    // The first nullptr keeps git from moving any reference. move_reference does that afterwards
    // with its own check, so if it refuses, the commit object is left in the store but no line
    // leads to it.
    TRY(checked(git_commit_create_from_ids(&id, repository, nullptr, author.get(), committer.get(), nullptr, message.c_str(), &tree, parent_ids.size(), parent_ids.data())));

    auto commit = TRY(made<Commit>(git_commit_lookup, repository, &id));
    TRY(move_reference(repository, reference, commit.get(), committer.get()));
    return commit;
}

Result<std::vector<Path>> all_files_in(Path const& folder)
{
    std::vector<Path> files;
    std::error_code fault;
    std::filesystem::recursive_directory_iterator entry(folder, fault);
    // Links to folders are not entered. A link to a plain file is listed, and put_file later
    // stores it as a link.
    for (std::filesystem::recursive_directory_iterator const end; !fault && entry != end; entry.increment(fault))
        if (entry->is_regular_file(fault))
            files.push_back(entry->path().lexically_relative(folder));
    if (fault)
        return fail("reading " + folder.string() + ": " + fault.message());
    return files;
}

Result<std::vector<std::string>> commit_ids(git_repository* repository, std::vector<std::string> const& revisions)
{
    // The order is kept, because the first parent is the one that move_reference compares with the
    // reference.
    std::vector<std::string> ids;
    for (auto const& revision : revisions) {
        auto commit = TRY(find_version(repository, revision));
        ids.push_back(id_text(*git_commit_id(commit.get())));
    }
    return ids;
}

}

Path index_file(git_repository* repository)
{
    git_buf path = {};
    auto const is_known = git_repository_item_path(&path, repository, GIT_REPOSITORY_ITEM_INDEX) == 0;
    // Copied into a Path before the buffer is given back. The path is empty if git doesn't know
    // the place.
    Path const file = is_known ? path.ptr : "";
    git_buf_dispose(&path);
    return file;
}

Result<Index> index_of(git_repository* repository, git_oid const& tree_id)
{
    auto const tree = TRY(made<Tree>(git_tree_lookup, repository, &tree_id));
    auto index = made<Index>(git_repository_index, repository);
    if (!index) { // written by a newer git, in parts
        // Nothing in the old index is needed, since it is filled from the tree below, so one that
        // can't be read may go.
        static_cast<void>(files::remove_file(index_file(repository)));
        index = made<Index>(git_repository_index, repository);
    }
    if (!index)
        return fail(index.error());
    // This changes the index in memory. The file stays as it is until write_index.
    TRY(checked(git_index_clear(index->get())));
    TRY(checked(git_index_read_tree(index->get(), tree.get())));
    return index;
}

Result<void> write_index(Index const& index)
{
    auto const written = git_index_write(index.get());
    if (written == GIT_ELOCKED)
        return fail("Another program is changing this book's history just now: git's index.lock is there. Try again when it is done.");
    return checked(written);
}

Result<void> update_index(git_repository* repository, git_oid const& tree_id) { return write_index(TRY(index_of(repository, tree_id))); }

Stamp stamp_of(Path const& file)
{
    struct stat found;
    // lstat looks at a link itself, not at its target. The change time also moves when a tool sets
    // the modification time back, and the inode tells a file that was replaced by another. A file
    // that can't be looked at gets the empty stamp.
    if (::lstat(file.c_str(), &found) != 0)
        return {};
    return { found.st_ctim.tv_sec, found.st_ctim.tv_nsec, found.st_ino, static_cast<std::uint64_t>(found.st_size) };
}

Result<BookFiles> read_book(Repo const& repo, Objects objects, BookFiles const& before)
{
    auto const store = TRY(made<ObjectStore>(git_repository_odb, repo.repository.get()));
    auto const [names, large, too_large, filtered] = TRY(names_in_book(repo));
    BookFiles book;
    book.files = TRY(read_files(store.get(), repo.folder, names, objects, before.files));
    // The two lists share no name, so merging loses nothing. Both readings may reuse entries of
    // `before`.
    book.files.merge(TRY(read_files(
        repo.folder, large, [&](Path const& file) { return put_text_for(repo, store.get(), file, objects); }, before.files)));
    // Puts back the entries of files that were passed over, so that a version doesn't seem to
    // delete them. They come from `before` if it holds any files, or else from the current
    // version. emplace leaves alone what was just read.
    if (filtered.holds_any() || !too_large.empty())
        for (auto const& [name, file] : before.files.empty() ? TRY(kept_by_git(repo.repository.get())) : before.files)
            if (filtered.holds(name) || std::ranges::find(too_large, name) != too_large.end())
                book.files.emplace(name, file);
    return book;
}

Result<BookFiles> read_these(Repo const& repo, std::vector<Path> const& names)
{
    auto const store = TRY(made<ObjectStore>(git_repository_odb, repo.repository.get()));
    return BookFiles { TRY(read_files(store.get(), repo.folder, names, Objects::Forget)) };
}

Result<std::string> write_tree(Repo const& repo, BookFiles const& book, Objects objects)
{
    // A book without any file is refused, so an emptied folder doesn't become a version with an
    // empty tree.
    if (book.files.empty())
        return fail("there is nothing here to record");
    auto const store = TRY(made<ObjectStore>(git_repository_odb, repo.repository.get()));
    return id_text(TRY(write_tree(store.get(), book.files, objects)));
}

bool is_as_in(Repo const& repo, BookFiles const& book)
{
    auto const names = names_in_book(repo);
    auto const is_same = [&](Path const& name) {
        auto const read = book.files.find(name);
        return read != book.files.end() && read->second.stamp == stamp_of(repo.folder / name);
    };
    // Counts what was read from the folder, leaving out entries that came from git. The count is
    // what shows a deleted file: with three read and one gone since, the two names left both
    // match, but 2 is not 3.
    auto const count = std::ranges::count_if(book.files, [](auto const& file) { return file.second.stamp != Stamp {}; });
    return names && std::ssize(names->to_read) + std::ssize(names->large) == count && std::ranges::all_of(names->to_read, is_same)
        && std::ranges::all_of(names->large, is_same);
}

Result<void> name_the_mover(git_repository* repository)
{
    // git's library puts this name into the logs of references that it moves by itself. Not
    // knowing the author is no failure at this point.
    auto const committer = signature(repository, "committer");
    return committer ? checked(git_repository_set_ident(repository, (*committer)->name, (*committer)->email)) : Result<void> {};
}

Result<std::string> build_tree(Repo const& repo, Path const& root, std::vector<Path> const& files, Objects objects)
{
    // `files` are relative to `root`, which may be a folder outside the book; the objects still go
    // into the book's store.
    auto const store = TRY(made<ObjectStore>(git_repository_odb, repo.repository.get()));
    auto const read = TRY(read_files(store.get(), root, files, objects));
    return id_text(TRY(write_tree(store.get(), read, objects)));
}

Result<std::string> write_book_tree(Repo const& repo, Objects objects)
{
    return write_tree(repo, TRY(read_book(repo, objects)), objects);
}

Result<VersionEntry> commit_tree(Repo const& repo, std::string_view reference, std::string_view message, std::string_view tree, std::vector<std::string> const& parents)
{
    auto tree_id = TRY(read_id(tree));
    std::vector<git_oid> parent_ids;
    for (auto const& parent : parents) {
        auto id = TRY(read_id(parent));
        parent_ids.push_back(id);
    }

    auto* repository = repo.repository.get();
    // Comes before the index is touched, so a refusal here changes nothing.
    TRY(check_nothing_is_unfinished(repo));
    auto const context = "recording onto " + std::string(reference);
    // The index is written ahead of the commit: if another program has it locked, the recording
    // fails before any reference has moved.
    TRY(in_context(context, update_index(repository, tree_id)));
    auto const commit = store_commit(repository, reference, std::string(message), tree_id, parent_ids);
    if (commit)
        return version_of_commit(commit->get());
    // The index already shows the tree that was not recorded. Left so, git would list its
    // differences from the current version as staged changes. Should this fail as well, the first
    // error is still the one reported.
    if (auto const now = current_version(repository)) // the index goes back to it
        if (auto const version = made<Commit>(git_commit_lookup, repository, &*now))
            static_cast<void>(update_index(repository, *git_commit_tree_id(version->get())));
    return in_context(context, Result<VersionEntry>(fail(commit.error())));
}

bool knows_the_author(Repo const& repo)
{
    return signature(repo.repository.get(), "author") && signature(repo.repository.get(), "committer");
}

Result<Snapshot> take_snapshot(Repo const& repo, Snapshot const& before)
{
    // Without an earlier snapshot every file that belongs in a version is read.
    return std::make_shared<BookFiles const>(TRY(read_book(repo, Objects::Store, before ? *before : BookFiles {})));
}

Result<Snapshot> take_snapshot(Repo const& repo, std::mutex& editing)
{
    TRY(undo_cut_move(repo, editing));
    // The long reading happens without the lock. The second one, under it, reads only the files
    // whose stamps have changed since, so editing is held up briefly. The caller must not hold
    // `editing` already, as it is locked here.
    auto const first = TRY(take_snapshot(repo));
    std::lock_guard const lock(editing);
    return take_snapshot(repo, first);
}

Result<Snapshot> with_files_of_today(Repo const& repo, Snapshot const& snapshot, std::vector<Path> const& wanted)
{
    auto const store = TRY(made<ObjectStore>(git_repository_odb, repo.repository.get()));
    auto names = TRY(names_in_book(repo)).to_read;
    // Wanted files that are filtered or large don't stand in `to_read`, so they stay as the
    // snapshot has them.
    std::erase_if(names, [&](Path const& name) { return std::ranges::find(wanted, name) == wanted.end(); });
    BookFiles book;
    book.files = TRY(read_files(store.get(), repo.folder, names, Objects::Store));
    // Today's files are in first and emplace replaces none of them. The snapshot fills in the
    // rest, including a wanted file that is gone from the folder by now.
    for (auto const& [name, file] : snapshot->files)
        book.files.emplace(name, file);
    return std::make_shared<BookFiles const>(std::move(book));
}

Result<Snapshot> with_these(Repo const& repo, Snapshot const& snapshot, std::vector<Path> const& files)
{
    std::vector<Path> names;
    // Here the snapshot wins, the other way round from with_files_of_today: a file that it holds
    // is not read again.
    for (auto const& file : files)
        if (auto const place = place_in_versions(repo, file); !snapshot->files.contains(place))
            names.push_back(place);
    auto const store = TRY(made<ObjectStore>(git_repository_odb, repo.repository.get()));
    BookFiles book { TRY(read_files(store.get(), repo.folder, names, Objects::Store)) };
    book.files.insert(snapshot->files.begin(), snapshot->files.end());
    return std::make_shared<BookFiles const>(std::move(book));
}

bool is_as_in(Repo const& repo, Snapshot const& snapshot) { return is_as_in(repo, *snapshot); }

bool holds(Snapshot const& snapshot, Path const& place)
{
    auto const& files = snapshot->files; // those in a folder follow its own name
    // Paths are ordered part by part, so "part/one.md" comes right after "part" and before "part
    // one.md", though as plain text the space would sort before the slash. All that lies in a
    // folder is thus in one run, and the loop may stop at the first path that doesn't begin with
    // `place`.
    for (auto file = files.lower_bound(place); file != files.end() && std::ranges::mismatch(place, file->first).in1 == place.end(); ++file)
        if (file->second.stamp != Stamp {} && !file->second.file.is_link)
            return true;
    return false;
}

Result<std::optional<VersionEntry>> record_version(Repo const& repo, std::string_view name, Snapshot files)
{
    if (trim(name).empty())
        return fail("a version needs a name, or there is no finding it again");
    // A lock that nobody else knows, for callers without an editor. They still go through the same
    // steps, with the cut move undone first.
    std::mutex nobody_is_editing;
    if (!files)
        files = TRY(take_snapshot(repo, nobody_is_editing));
    auto const tree = TRY(write_tree(repo, *files, Objects::Store));

    std::vector<std::string> parents;
    if (auto current = current_version(repo.repository.get())) {
        auto commit = TRY(made<Commit>(git_commit_lookup, repo.repository.get(), &*current));
        // The same tree means that nothing has changed, so no version is made; the empty optional
        // tells this from a failure.
        if (id_text(*git_commit_tree_id(commit.get())) == tree)
            return std::nullopt;
        parents.push_back(id_text(*current));
    }
    TRY(check_nothing_is_unfinished(repo));
    // Has to come before commit_tree, which follows HEAD to the line that it moves. If HEAD no
    // longer stands on the parent found above, move_reference refuses.
    TRY(stand_on_own_line(repo));
    return commit_tree(repo, "HEAD", name, tree, parents);
}

Result<VersionEntry> record_version_onto(
    Repo const& repo, std::string_view line, std::string_view message, std::vector<std::string> const& parents, Snapshot files)
{
    if (!files)
        files = TRY(take_snapshot(repo));
    auto tree = TRY(write_tree(repo, *files, Objects::Store));
    // Revisions are turned into ids before anything moves, so a name such as "HEAD" means what it
    // meant at the start.
    auto parent_ids = TRY(commit_ids(repo.repository.get(), parents));
    TRY(check_line_is_free(repo, line));
    auto version = TRY(commit_tree(repo, reference_of_line(line), message, tree, parent_ids));
    // HEAD follows only once the version is there. If the recording fails, the book still stands
    // on its former line.
    if (current_line(repo) != line)
        TRY(point_head_at_line(repo, line));
    return version;
}

Result<VersionEntry> record_folder_onto(Repo const& repo, std::string_view line, std::string_view message, Path const& folder)
{
    auto const files = TRY(all_files_in(folder));
    if (files.empty())
        return fail("there is nothing in " + folder.string() + " to record");
    auto const tree = TRY(read_id(TRY(build_tree(repo, folder, files, Objects::Store))));
    auto* repository = repo.repository.get();
    auto const reference = reference_of_line(line);
    std::vector<git_oid> parents;
    // An existing line is continued from its tip; a new one begins with a version that has no
    // parent. If the tip moves in the meantime, move_reference refuses.
    if (git_oid tip; git_reference_name_to_id(&tip, repository, reference.c_str()) == 0)
        parents.push_back(tip);
    // git's index stays: it belongs to the line that the book stands on.
    auto const commit = TRY(in_context("recording onto " + std::string(line), store_commit(repository, reference, std::string(message), tree, parents)));
    return version_of_commit(commit.get());
}

void record_after_import(Path const& book_folder, std::string_view message, std::mutex* editing)
{
    auto found = open_repository(book_folder);
    if (!found || !*found)
        return;
    auto const& repo = **found;
    auto history_folder = files::canonicalize(repo.folder);
    auto own_folder = files::canonicalize(book_folder);
    // A version takes in the whole folder of the repository. For a book that lies deeper in a
    // larger one, that would record files that have nothing to do with the import, so nothing is
    // done.
    if (!history_folder || !own_folder || *history_folder != *own_folder)
        return;
    // Failures go no further than this: the import stands even if no version could be made of it.
    if (auto const files = editing ? take_snapshot(repo, *editing) : take_snapshot(repo))
        static_cast<void>(record_version(repo, message, *files));
}

VersionEntry version_of_commit(git_commit const* commit)
{
    auto message = valid_utf8(git_commit_message_raw(commit));
    auto const* parent = git_commit_parent_id(commit, 0);
    // Of "Draft two\n\nNew ending" just "Draft two" is kept; a message without a line break is
    // taken whole. A merge shows its first parent alone.
    return {
        .id = id_text(*git_commit_id(commit)),
        .message = std::string(trim(std::string_view(message).substr(0, message.find('\n')))),
        .parent = parent ? std::optional(id_text(*parent)) : std::nullopt,
        .time = git_commit_time(commit),
    };
}

// An id of fewer than seven characters is given back whole.
std::string short_id(std::string_view id) { return std::string(id.substr(0, 7)); }

}
