// The objects of a history, which may have come with a book from anybody. Those in packs are read by ourselves. One in a file
// of its own says how large it is unpacked, and git's library believes it: it writes beyond its memory when there is more, and
// waits for ever when there is less.
#include "base/files.hpp"
#include "folvane/versions/vcs/packs.hpp"
#include "folvane/versions/vcs/place.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <array>
#include <charconv>
#include <cstring>
#include <git2/sys/odb_backend.h>
#if __has_include(<git2/sys/errors.h>) // where newer versions have git_error_set_str
#include <git2/sys/errors.h>
#endif
#include <zlib.h>

namespace folvane::vcs {

namespace {

// ---- In files of their own ----

// What an unpacked object should come to: "blob 12" and a zero stand before its bytes.
std::optional<std::uint64_t> announced_size(std::string_view unpacked)
{
    // The zero is looked for in the first 32 bytes only, so a long text without one is turned down
    // at once.
    auto const end = unpacked.substr(0, 32).find('\0'), blank = unpacked.find(' ');
    std::uint64_t size = 0;
    // The digits have to reach right up to the zero, so "blob 12x" is no size.
    if (end == unpacked.npos || blank > end || std::from_chars(unpacked.data() + blank + 1, unpacked.data() + end, size).ptr != unpacked.data() + end)
        return std::nullopt;
    // The head counts too: in "blob 12" the zero is at 7, which makes 7 + 1 + 12 = 20 bytes in
    // all.
    return size <= largest_file ? std::optional(end + 1 + size) : std::nullopt;
}

// Unpacks the whole object into one small piece that is overwritten again and again, so memory
// doesn't grow with what the object holds. Only the count of bytes and the way the stream ends
// matter here.
bool is_as_it_says(std::string& packed)
{
    z_stream stream = {};
    stream.next_in = reinterpret_cast<Bytef*>(packed.data());
    stream.avail_in = static_cast<uInt>(packed.size());
    if (inflateInit(&stream) != Z_OK)
        return false;
    std::array<char, 65'536> piece;
    std::optional<std::uint64_t> wanted;
    int status = Z_OK;
    do {
        stream.next_out = reinterpret_cast<Bytef*>(piece.data());
        stream.avail_out = piece.size();
        status = inflate(&stream, Z_NO_FLUSH);
        // The head is only in the first piece. If it can't be read there, the loop ends with
        // nothing wanted, and the comparison below fails.
        if (!wanted)
            wanted = announced_size({ piece.data(), piece.size() - stream.avail_out });
    } while (status == Z_OK && wanted && stream.total_out <= *wanted);
    // The loop goes on while the count equals what is wanted, since zlib may fill a piece exactly
    // before it has seen the end. One more round then brings either the end or a byte too many.
    // Bytes left over behind the stream count as damage as well.
    auto const is_whole = status == Z_STREAM_END && stream.avail_in == 0 && stream.total_out == wanted;
    inflateEnd(&stream);
    return is_whole;
}

// Leaves a message for the library's caller. GIT_ERROR ends the library's search, whereas
// GIT_ENOTFOUND would send it on to the next backend.
int refuse(git_oid const& id)
{
    git_error_set_str(GIT_ERROR_ODB, ("the object " + id_text(id) + " of this history is damaged").c_str());
    return GIT_ERROR;
}

// The library's own reader of such files, and a look before each.
struct CheckedObjects : git_odb_backend {
    // Owned by this object and freed in let_go. It is never added to the store itself, so the
    // store reaches it only through the functions below.
    git_odb_backend* reader = nullptr;
    Path folder = {};

    int check(git_oid const& id) const
    {
        auto const name = id_text(id);
        // An object lies in a folder named by the first two digits of its id, in a file named by
        // the rest.
        auto packed = files::read(folder / name.substr(0, 2) / name.substr(2));
        if (!packed || is_as_it_says(*packed)) // of one that isn't there the reader tells
            return 0;
        return refuse(id);
    }
};

// The library hands back the pointer that it was given, which is the base of our own struct; so
// this may only be used in functions set on such an object.
CheckedObjects& checked_objects(git_odb_backend* backend) { return *static_cast<CheckedObjects*>(backend); }

// Calls the reader's function of the same name with the reader in place of our object. It suits
// those that take the backend as their first argument; where results come first, a function is
// written out below.
template <auto member, typename... Arguments> int pass_on(git_odb_backend* backend, Arguments... arguments)
{
    auto* reader = checked_objects(backend).reader;
    return (reader->*member)(reader, arguments...);
}

int read(void** bytes, std::size_t* size, git_object_t* kind, git_odb_backend* backend, git_oid const* id)
{
    auto const& objects = checked_objects(backend);
    auto const code = objects.check(*id);
    return code < 0 ? code : objects.reader->read(bytes, size, kind, objects.reader, id);
}

// The digits are first made into a full id, because the check needs the name of the file. Then it
// goes the same way as a read by full id.
int read_prefix(git_oid* found, void** bytes, std::size_t* size, git_object_t* kind, git_odb_backend* backend, git_oid const* id, std::size_t digits)
{
    auto* reader = checked_objects(backend).reader;
    auto const code = reader->exists_prefix(found, reader, id, digits);
    return code < 0 ? code : read(bytes, size, kind, backend, found);
}

int read_header(std::size_t* size, git_object_t* kind, git_odb_backend* backend, git_oid const* id)
{
    auto* reader = checked_objects(backend).reader;
    return reader->read_header(size, kind, reader, id);
}

int exists_prefix(git_oid* found, git_odb_backend* backend, git_oid const* id, std::size_t digits)
{
    auto* reader = checked_objects(backend).reader;
    return reader->exists_prefix(found, reader, id, digits);
}

int write_in_pieces(git_odb_stream** stream, git_odb_backend* backend, git_object_size_t size, git_object_t kind)
{
    auto* reader = checked_objects(backend).reader;
    return reader->writestream(stream, reader, size, kind);
}

// The reader goes first, as the only pointer to it is in the object. The delete needs the full
// type, since the library's struct has no virtual destructor.
void let_go(git_odb_backend* backend)
{
    auto* objects = &checked_objects(backend);
    objects->reader->free(objects->reader);
    delete objects;
}

// ---- In packs ----

struct PackedObjects : git_odb_backend {
    using Packs = std::vector<std::unique_ptr<Pack const>>;

    Path folder = {};
    std::mutex mutex = {}; // of the packs
    std::shared_ptr<Packs const> packs = {};

    // Hands out a share in the list, so whoever is reading keeps its packs open even when
    // look_again puts a new list in place meanwhile.
    std::shared_ptr<Packs const> list()
    {
        std::scoped_lock const lock(mutex);
        return packs;
    }

    // git's own tools may have put more objects into packs by now.
    void look_again()
    {
        // Files are opened without the lock, which is held just for the exchange. An index that
        // can't be opened as a pack is left out, and a folder that can't be read gives an empty
        // list.
        auto found = std::make_shared<Packs>();
        for (auto const& file : files::read_dir(folder).value_or(std::vector<Path> {}))
            if (file.extension() == ".idx")
                if (auto pack = Pack::open(file))
                    found->push_back(std::move(pack));
        std::scoped_lock const lock(mutex);
        packs = std::move(found);
    }
};

PackedObjects& packed_objects(git_odb_backend* backend) { return *static_cast<PackedObjects*>(backend); }

// Finds the object and lets the work be done on the first pack that has it. The result is 0 when
// the work succeeds, an error with a message when it fails, and GIT_ENOTFOUND when no pack has the
// object, so that the library goes on to look elsewhere. A failure isn't tried again in another
// pack.
template <typename Work> int with_packed(git_odb_backend* backend, git_oid const& id, Work const& work)
{
    auto const packs = packed_objects(backend).list();
    for (auto const& pack : *packs)
        if (auto const at = pack->find(id))
            return work(*pack, *at) ? 0 : refuse(id);
    return GIT_ENOTFOUND;
}

int read_packed(void** bytes, std::size_t* size, git_object_t* kind, git_odb_backend* backend, git_oid const* id)
{
    return with_packed(backend, *id, [&](Pack const& pack, std::uint64_t at) {
        auto const object = pack.read(at);
        *bytes = object ? git_odb_backend_data_alloc(backend, object->bytes.size() + 1) : nullptr;
        // Reached both when the object couldn't be read and when there was no memory for it. The
        // library takes over the bytes, so they must come from its own allocator.
        if (!*bytes)
            return false;
        std::memcpy(*bytes, object->bytes.c_str(), object->bytes.size() + 1); // the library counts on a zero at the end
        *size = object->bytes.size();
        *kind = object->kind;
        return true;
    });
}

// Gets the size and kind without putting the object together, which for one stored as a difference
// saves the work on its whole chain.
int read_packed_head(std::size_t* size, git_object_t* kind, git_odb_backend* backend, git_oid const* id)
{
    return with_packed(backend, *id, [&](Pack const& pack, std::uint64_t at) {
        auto const head = pack.head(at);
        if (!head)
            return false;
        *size = head->size;
        *kind = head->kind;
        return true;
    });
}

int has_packed(git_odb_backend* backend, git_oid const* id)
{
    // The library wants a truth value here, not an error code, so the 0 of success is turned into
    // 1. Only the index is asked.
    return with_packed(backend, *id, [](Pack const&, std::uint64_t) { return true; }) == 0;
}

int find_packed(git_oid* found, git_odb_backend* backend, git_oid const* first, std::size_t digits)
{
    std::optional<git_oid> only;
    auto const packs = packed_objects(backend).list();
    for (auto const& pack : *packs)
        for (auto const& id : pack->find_all(*first, digits)) {
            // The same object may lie in two packs, and that isn't ambiguous; only two different
            // ids are.
            if (only && !git_oid_equal(&*only, &id))
                return GIT_EAMBIGUOUS;
            only = id;
        }
    if (!only)
        return GIT_ENOTFOUND;
    *found = *only;
    return 0;
}

int read_packed_by_prefix(git_oid* found, void** bytes, std::size_t* size, git_object_t* kind, git_odb_backend* backend, git_oid const* first, std::size_t digits)
{
    auto const code = find_packed(found, backend, first, digits);
    return code < 0 ? code : read_packed(bytes, size, kind, backend, found);
}

// git throws away what was in no version for a while, by the time of its pack.
int keep_packed(git_odb_backend* backend, git_oid const* id)
{
    return with_packed(backend, *id, [](Pack const& pack, std::uint64_t) {
        std::error_code is_not_ours;
        // The error code keeps this from throwing, for instance when the file belongs to somebody
        // else; an exception must not pass through the library's C code.
        std::filesystem::last_write_time(pack.file, std::filesystem::file_time_type::clock::now(), is_not_ours);
        return !is_not_ours;
    });
}

Result<void> add_packs(git_odb* store, Path const& folder, int priority)
{
    auto* objects = new PackedObjects;
    // This fills in the library's whole part of the struct, so it has to come before any function
    // is set.
    git_odb_init_backend(objects, GIT_ODB_BACKEND_VERSION);
    objects->folder = folder;
    objects->look_again();
    // There is no function for writing, so the library passes these over and new objects go to the
    // files of their own.
    objects->read = read_packed;
    objects->read_prefix = read_packed_by_prefix;
    objects->read_header = read_packed_head;
    objects->exists = has_packed;
    objects->exists_prefix = find_packed;
    objects->freshen = keep_packed;
    // The library calls this after it has missed an object, and then looks once more. That is how
    // packs made since the opening are found.
    objects->refresh = [](git_odb_backend* backend) {
        packed_objects(backend).look_again();
        return 0;
    };
    // Once added, the object belongs to the store, which calls this at its end.
    objects->free = [](git_odb_backend* backend) { delete &packed_objects(backend); };
    return checked(git_odb_add_backend(store, objects, priority));
}

}

// Puts together a store from which the library reads our packs first, then the files of single
// objects behind their check, and last the other folders that the place allows.
Result<ObjectStore> open_objects(Place const& place)
{
    auto const folder = place.common_store / "objects";
    auto store = TRY(made<ObjectStore>(git_odb_new));
    git_odb_backend* reader = nullptr;
    // The usual compression, writes that are synced to disk, and the usual rights for folders and
    // files.
    TRY(checked(git_odb_backend_loose(&reader, folder.c_str(), -1, 1, 0, 0)));

    auto* objects = new CheckedObjects;
    git_odb_init_backend(objects, GIT_ODB_BACKEND_VERSION);
    objects->reader = reader;
    objects->folder = folder;
    objects->read = read;
    objects->read_prefix = read_prefix;
    objects->read_header = read_header;
    objects->write = pass_on<&git_odb_backend::write>;
    objects->writestream = write_in_pieces;
    objects->exists = pass_on<&git_odb_backend::exists>;
    objects->exists_prefix = exists_prefix;
    objects->foreach = pass_on<&git_odb_backend::foreach>;
    objects->freshen = pass_on<&git_odb_backend::freshen>;
    objects->free = let_go;
    // The library asks the backend with the higher number first.
    constexpr int after_packs = 1, first = 2; // as the library has them
    TRY(checked(git_odb_add_backend(store.get(), objects, after_packs)));
    // Adding a backend tells only that one which store it belongs to. The reader was never added,
    // so it has to be told here, after the store has set it on our object.
    reader->odb = objects->odb;

    TRY(add_packs(store.get(), folder / "pack", first));
    for (auto const& other : place.other_objects) // the author said that these may be used
        TRY(checked(git_odb_add_disk_alternate(store.get(), other.c_str())));
    return store;
}

}
