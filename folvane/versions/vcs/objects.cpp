// The objects of a history, which may have come with a book from anybody. A file among them says how large it is unpacked,
// and git's library believes it: it writes beyond its memory when there is more, and waits for ever when there is less.
#include "base/files.hpp"
#include "folvane/versions/vcs/place.hpp"
#include "folvane/versions/vcs/store.hpp"

#include <array>
#include <charconv>
#include <git2/sys/odb_backend.h>
#include <zlib.h>

namespace folvane::vcs {

namespace {

// What an unpacked object should come to: "blob 12" and a zero stand before its bytes.
std::optional<std::uint64_t> announced_size(std::string_view unpacked)
{
    auto const end = unpacked.substr(0, 32).find('\0'), blank = unpacked.find(' ');
    std::uint64_t size = 0;
    if (end == unpacked.npos || blank > end || std::from_chars(unpacked.data() + blank + 1, unpacked.data() + end, size).ptr != unpacked.data() + end)
        return std::nullopt;
    return size <= largest_file ? std::optional(end + 1 + size) : std::nullopt;
}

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
        if (!wanted)
            wanted = announced_size({ piece.data(), piece.size() - stream.avail_out });
    } while (status == Z_OK && wanted && stream.total_out <= *wanted);
    auto const is_whole = status == Z_STREAM_END && stream.avail_in == 0 && stream.total_out == wanted;
    inflateEnd(&stream);
    return is_whole;
}

// The library's own reader of such files, and a look before each.
struct CheckedObjects : git_odb_backend {
    git_odb_backend* reader = nullptr;
    Path folder = {};

    int check(git_oid const& id) const
    {
        auto const name = id_text(id);
        auto packed = files::read(folder / name.substr(0, 2) / name.substr(2));
        if (!packed || is_as_it_says(*packed)) // of one that isn't there the reader tells
            return 0;
        git_error_set_str(GIT_ERROR_ODB, ("the object " + name + " of this history is damaged").c_str());
        return GIT_ERROR;
    }
};

CheckedObjects& checked_objects(git_odb_backend* backend) { return *static_cast<CheckedObjects*>(backend); }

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

void let_go(git_odb_backend* backend)
{
    auto* objects = &checked_objects(backend);
    objects->reader->free(objects->reader);
    delete objects;
}

}

Result<ObjectStore> open_objects(Place const& place)
{
    auto const folder = place.common_store / "objects";
    auto store = TRY(made<ObjectStore>(git_odb_new));
    git_odb_backend *reader = nullptr, *packs = nullptr;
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
    constexpr int after_packs = 1, first = 2; // as the library has them
    TRY(checked(git_odb_add_backend(store.get(), objects, after_packs)));
    reader->odb = objects->odb;

    TRY(checked(git_odb_backend_pack(&packs, folder.c_str())));
    TRY(checked(git_odb_add_backend(store.get(), packs, first)));
    for (auto const& other : place.other_objects) // the author said that these may be used
        TRY(checked(git_odb_add_disk_alternate(store.get(), other.c_str())));
    return store;
}

}
