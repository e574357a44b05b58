/*
 * Reads objects out of a pack and its index without the library's help. An id is looked up in the
 * index, which gives a place in the pack; from there a chain of links is followed until an object
 * that is whole or still remembered. Reading then goes back along the chain and applies one
 * difference after another. Sizes and lengths come from the files, so they are held to limits
 * before memory is spent on them. Objects that others lean on are kept for a while under a lock,
 * the only state that changes after opening.
 */
#include "folvane/versions/vcs/packs.hpp"

#include "folvane/versions/vcs/store.hpp"

#include <algorithm>
#include <array>
#include <cstring>
#include <unistd.h>
#include <zlib.h>

namespace folvane::vcs {

namespace {

constexpr std::uint64_t most_bytes_at_once = 1'200'000'000; // of an object, the one it leans on and how they differ
constexpr std::uint64_t most_bytes_in_all = 5'000'000'000; // of a whole chain of them
constexpr std::size_t longest_chain = 4'096; // git's own go no further

std::unexpected<Error> damaged() { return fail("a pack of this history is damaged"); }

bool read_exactly(std::FILE* file, std::uint64_t at, void* bytes, std::size_t count)
{
    // Reads at a place of its own and leaves the file's position alone, so several threads may
    // read one pack at once. A short read counts as a failure.
    return ::pread(::fileno(file), bytes, count, static_cast<off_t>(at)) == static_cast<ssize_t>(count);
}

template <typename Number> std::optional<Number> number_at(std::FILE* file, std::uint64_t at)
{
    std::array<unsigned char, sizeof(Number)> bytes;
    if (!read_exactly(file, at, bytes.data(), bytes.size()))
        return std::nullopt;
    // The highest byte comes first: 0, 0, 1, 2 is 258.
    Number number = 0;
    for (auto const byte : bytes)
        number = static_cast<Number>(number << 8 | byte);
    return number;
}

std::optional<unsigned> take_byte(std::string_view& bytes)
{
    if (bytes.empty())
        return std::nullopt;
    auto const byte = static_cast<unsigned char>(bytes.front());
    bytes.remove_prefix(1);
    return byte;
}

// Seven bits in each byte, the lowest first. Some of them may be known already.
std::optional<std::uint64_t> take_size(std::string_view& bytes, std::uint64_t size = 0, unsigned known_bits = 0)
{
    // The bytes 0xAC 0x02 give 44 + (2 << 7) = 300. The limit keeps the last shift at 56 or less,
    // so the result stays within 63 bits and a size that never ends is refused.
    for (unsigned bits = known_bits; bits < 57; bits += 7) {
        auto const byte = take_byte(bytes);
        if (!byte)
            return std::nullopt;
        size |= std::uint64_t { *byte & 0x7F } << bits;
        if (!(*byte & 0x80))
            return size;
    }
    return std::nullopt;
}

// How far before an object the one lies that it leans on: the highest bits come first.
std::optional<std::uint64_t> take_distance(std::string_view& bytes)
{
    std::uint64_t distance = 0;
    for (int count = 0; count < 8; ++count) {
        auto const byte = take_byte(bytes);
        if (!byte)
            return std::nullopt;
        distance = distance << 7 | (*byte & 0x7F);
        if (!(*byte & 0x80))
            return distance;
        // Each further byte adds one, so that longer forms begin where shorter ones end: 0x80 0x00
        // is 128, not another way to write 0.
        ++distance;
    }
    return std::nullopt;
}

// A difference says in turns which bytes to copy from the other object, and which are new.
std::optional<std::string> changed(std::string_view base, std::string_view difference)
{
    // The two sizes stand one behind the other, so they must be taken in this order. The first has
    // to be that of the base, or the difference was made for another object.
    auto const old_size = take_size(difference), size = take_size(difference);
    if (old_size != base.size() || !size)
        return std::nullopt;
    std::string result;
    // chain_from has already held this size to most_bytes_at_once.
    result.reserve(*size);
    while (auto const order = take_byte(difference)) {
        auto from = difference;
        // Without the high bit the order is itself the count of new bytes that follow it.
        std::size_t start = 0, count = *order;
        if (*order & 0x80) {
            std::size_t numbers[] = { 0, 0 };
            // The low four bits tell which bytes of the start follow, the next three which bytes
            // of the count; those left out are zero. So 0x91 0x05 0x03 copies 3 bytes from 5 on.
            for (unsigned bit = 0; bit < 7; ++bit)
                if (*order >> bit & 1)
                    numbers[bit / 4] |= std::size_t { take_byte(difference).value_or(0) } << 8 * (bit % 4);
            from = base;
            start = numbers[0];
            // A count of zero would be useless in a copy, so it stands for 65,536.
            count = numbers[1] == 0 ? 0x1'0000 : numbers[1];
        }
        // Compared by subtraction, in this order, so that nothing can wrap around. An order of
        // zero ends up here too and is refused.
        if (count == 0 || start > from.size() || count > from.size() - start || count > *size - result.size())
            return std::nullopt;
        result += from.substr(start, count);
        if (!(*order & 0x80))
            difference.remove_prefix(count);
    }
    return result.size() == size ? std::optional(std::move(result)) : std::nullopt;
}

// An index begins with four bytes and its version, then says for each first byte of a name how many are not behind it.
constexpr std::uint64_t counts_at = 8, names_at = counts_at + 256 * 4;

}

struct Pack::Link { // an object as it lies there
    // For a link that leans on another, this is the size of the difference, while "size" below is
    // that of the finished object. For a whole object both are the same.
    std::uint64_t data_at = 0, packed_size = 0; // the latter of the bytes that it unpacks to
    git_object_t kind = {}; // GIT_OBJECT_INVALID: it leans on another
    std::uint64_t base_at = 0, base_size = 0, size = 0;
    // Set when the object was still remembered. Nothing says then where its data lies, so it must
    // not be unpacked.
    std::shared_ptr<PackedObject const> known = {};
};

std::unique_ptr<Pack const> Pack::open(std::filesystem::path const& index)
{
    auto pack = std::make_unique<Pack>();
    pack->file = std::filesystem::path(index).replace_extension(".pack");
    pack->index_.reset(std::fopen(index.c_str(), "rbe"));
    pack->pack_.reset(std::fopen(pack->file.c_str(), "rbe"));
    char head[8];
    // The length is given because the text has zeros in it, at which it would otherwise end.
    if (!pack->index_ || !pack->pack_ || !read_exactly(pack->index_.get(), 0, head, sizeof head) || std::string_view(head, sizeof head) != std::string_view("\377tOc\0\0\0\2", 8))
        return nullptr;
    // The last of the 256 counts covers every name. If it can't be read the pack counts as empty,
    // and nothing is found in it.
    pack->count_ = number_at<std::uint32_t>(pack->index_.get(), names_at - 4).value_or(0);
    return pack;
}

std::optional<git_oid> Pack::name_of(std::uint32_t entry) const
{
    git_oid name;
    if (!read_exactly(index_.get(), names_at + std::uint64_t { entry } * GIT_OID_RAWSZ, name.id, GIT_OID_RAWSZ))
        return std::nullopt;
    return name;
}

// Behind the names stand sums of their objects, then the places; those that need more than 31 bits stand behind these.
std::optional<std::uint64_t> Pack::place_of(std::uint32_t entry) const
{
    // With 10 objects the places begin at 1032 + 10 * 24 = 1272 and the long ones at 1312. A place
    // of 0x80000001 is then read from 1320.
    auto const places_at = names_at + std::uint64_t { count_ } * (GIT_OID_RAWSZ + 4);
    auto const place = number_at<std::uint32_t>(index_.get(), places_at + std::uint64_t { entry } * 4);
    if (!place || !(*place >> 31))
        return place;
    return number_at<std::uint64_t>(index_.get(), places_at + std::uint64_t { count_ } * 4 + std::uint64_t { *place & 0x7FFF'FFFF } * 8);
}

// Gives the first entry whose name isn't less than the id, or the end of the range when there is
// none. So callers must compare the name themselves, and the entry may be count_.
std::uint32_t Pack::first_behind(git_oid const& id) const
{
    auto const count_to = [&](unsigned first_byte) { return std::min(number_at<std::uint32_t>(index_.get(), counts_at + first_byte * 4).value_or(0), count_); };
    // If 10 names begin with a byte up to 4 and 13 with one up to 5, an id that begins with 5 is
    // searched for from 10 to 13. Counts beyond count_ are cut down to it.
    auto first = id.id[0] == 0 ? 0 : count_to(id.id[0] - 1U), end = count_to(id.id[0]);
    while (first < end) {
        auto const middle = first + (end - first) / 2;
        auto const name = name_of(middle);
        // A name that can't be read counts as not less, so the search still gets narrower and
        // ends.
        if (name && git_oid_cmp(&*name, &id) < 0)
            first = middle + 1;
        else
            end = middle;
    }
    return first;
}

std::optional<std::uint64_t> Pack::find(git_oid const& id) const
{
    auto const entry = first_behind(id);
    auto const name = entry < count_ ? name_of(entry) : std::nullopt;
    return name && git_oid_equal(&*name, &id) ? place_of(entry) : std::nullopt;
}

std::vector<git_oid> Pack::find_all(git_oid const& first, std::size_t digits) const
{
    std::vector<git_oid> found;
    // The digits behind the known ones must be zero in "first", or smaller names that also fit
    // would be passed over. Two are enough to tell that the digits are ambiguous.
    for (auto entry = first_behind(first); entry < count_ && found.size() < 2; ++entry) {
        auto const name = name_of(entry);
        if (!name || git_oid_ncmp(&*name, &first, digits) != 0)
            break;
        found.push_back(*name);
    }
    return found;
}

// Unpacks the first "wanted" bytes of something that should come to "size". When both are equal,
// it must end exactly there; otherwise only the beginning is looked at, and fewer bytes may come
// back if it ends early.
Result<std::string> Pack::unpack(std::uint64_t at, std::uint64_t size, std::uint64_t wanted) const
{
    z_stream stream = {};
    if (inflateInit(&stream) != Z_OK)
        return damaged();
    Owned<z_stream, inflateEnd> const end(&stream);
    std::array<unsigned char, 16'384> packed;
    std::string bytes;
    constexpr std::uint64_t first_piece = 65'536;
    int status = Z_OK;
    while (status == Z_OK && stream.total_out < wanted + (wanted == size)) { // one more tells whether it ends there
        if (stream.avail_in == 0) {
            auto const count = ::pread(::fileno(pack_.get()), packed.data(), packed.size(), static_cast<off_t>(at));
            if (count <= 0)
                return damaged();
            at += static_cast<std::uint64_t>(count);
            stream.next_in = packed.data();
            stream.avail_in = static_cast<uInt>(count);
        }
        // The room starts at 64 KB at most and doubles when it is full. One byte more than wanted
        // is allowed, so that data which is too long shows itself.
        if (bytes.size() == stream.total_out) // a size is only believed as far as there is something
            bytes.resize(std::min(wanted + 1, std::max(first_piece, 2 * std::uint64_t { bytes.size() })));
        // Worked out anew in each round, as growing may have moved the bytes.
        stream.next_out = reinterpret_cast<Bytef*>(bytes.data()) + stream.total_out;
        stream.avail_out = static_cast<uInt>(bytes.size() - stream.total_out);
        status = inflate(&stream, Z_NO_FLUSH);
    }
    if (wanted == size ? status != Z_STREAM_END || stream.total_out != size : status != Z_OK && status != Z_STREAM_END)
        return damaged();
    bytes.resize(std::min<std::uint64_t>(stream.total_out, wanted));
    return bytes;
}

Result<Pack::Link> Pack::link_at(std::uint64_t at) const
{
    // Enough for the longest head: 9 bytes of kind and size, then a name of 20 or a distance of up
    // to 8. Near the end of the file there may be fewer.
    char bytes[64];
    auto const count = ::pread(::fileno(pack_.get()), bytes, sizeof bytes, static_cast<off_t>(at));
    std::string_view rest(bytes, static_cast<std::size_t>(std::max<ssize_t>(count, 0)));
    auto const all = rest.size();
    auto const first = take_byte(rest);
    if (!first)
        return damaged();
    // The high bit says that the size goes on, the next three are the kind, and the low four begin
    // the size. So 0x95 0x0A is a commit of 5 + (10 << 4) = 165 bytes.
    auto const size = *first & 0x80 ? take_size(rest, *first & 0x0F, 4) : *first & 0x0F;
    if (!size)
        return damaged();

    constexpr unsigned base_is_near = 6, base_is_named = 7;
    auto const kind = *first >> 4 & 7;
    Link link { .packed_size = *size, .kind = GIT_OBJECT_INVALID, .size = *size };
    if (kind >= GIT_OBJECT_COMMIT && kind <= GIT_OBJECT_TAG) {
        link.kind = static_cast<git_object_t>(kind);
        link.data_at = at + all - rest.size();
        return link;
    }
    std::optional<std::uint64_t> base;
    if (kind == base_is_near) {
        // The distance has to lead to an earlier place, so links of this kind can't run in a
        // circle.
        if (auto const distance = take_distance(rest); distance && *distance > 0 && *distance < at)
            base = at - *distance;
    } else if (kind == base_is_named && rest.size() >= GIT_OID_RAWSZ) {
        git_oid name;
        std::memcpy(name.id, rest.data(), GIT_OID_RAWSZ);
        rest.remove_prefix(GIT_OID_RAWSZ);
        // Looked for in this pack only. It may lie behind this object as well as before it, so a
        // circle is possible here; the limit on the chain's length ends it.
        base = find(name);
    }
    if (!base)
        return damaged();
    link.base_at = *base;
    link.data_at = at + all - rest.size();
    // Each size takes 9 bytes at most, so 20 hold both, and the rest of the difference needn't be
    // unpacked yet.
    constexpr std::uint64_t longest_sizes = 20;
    auto const sizes = TRY(unpack(link.data_at, link.packed_size, std::min(longest_sizes, link.packed_size)));
    std::string_view left = sizes;
    auto const base_size = take_size(left), own_size = take_size(left);
    if (!base_size || !own_size)
        return damaged();
    link.base_size = *base_size;
    link.size = *own_size;
    return link;
}

// The object itself comes first, and last the one that leans on no other or is known already.
Result<std::vector<Pack::Link>> Pack::chain_from(std::uint64_t at) const
{
    std::vector<Link> chain;
    std::uint64_t bytes = 0;
    for (;;) {
        // Asked at every step, so that a chain stops at the nearest object still in memory.
        if (auto const object = known(at)) {
            chain.push_back({ .kind = object->kind, .size = object->bytes.size(), .known = object });
            return chain;
        }
        auto const link = TRY(link_at(at));
        chain.push_back(link);
        if (link.kind != GIT_OBJECT_INVALID)
            return chain;
        // Each size is checked alone before any are added up, since sums of unchecked ones could
        // wrap around to something small.
        for (auto const size : { link.packed_size, link.base_size, link.size })
            if (size > most_bytes_at_once)
                return damaged();
        bytes += link.packed_size + link.size;
        if (link.packed_size + link.base_size + link.size > most_bytes_at_once || bytes > most_bytes_in_all || chain.size() > longest_chain)
            return damaged();
        at = link.base_at;
    }
}

Result<ObjectHead> Pack::head(std::uint64_t at) const
{
    auto const chain = TRY(chain_from(at));
    // The kind is that of the whole object at the end of the chain, as differences have none of
    // their own; the size is that of the object asked for.
    return ObjectHead { chain.back().kind, chain.front().size };
}

Result<PackedObject> Pack::read(std::uint64_t at) const
{
    auto const chain = TRY(chain_from(at));
    if (chain.back().size > largest_file || chain.front().size > largest_file)
        return damaged();
    auto const& last = chain.back();
    PackedObject object { .kind = last.kind };
    object.bytes = last.known ? last.known->bytes : TRY(unpack(last.data_at, last.packed_size, last.packed_size));
    for (auto link = chain.rbegin() + 1; link != chain.rend(); ++link) {
        // Must come before the change, while "object" is still the one this link leans on. If C
        // leans on B and B on A, then A and B are remembered, and C is only returned.
        remember(link->base_at, object);
        auto bytes = changed(object.bytes, TRY(unpack(link->data_at, link->packed_size, link->packed_size)));
        if (!bytes)
            return damaged();
        object.bytes = *std::move(bytes);
    }
    return object;
}

std::shared_ptr<PackedObject const> Pack::known(std::uint64_t at) const
{
    std::scoped_lock const lock(mutex_);
    auto const found = known_.find(at);
    // The caller gets a share, so the object outlives a clearing in remember.
    return found == known_.end() ? nullptr : found->second;
}

void Pack::remember(std::uint64_t at, PackedObject const& object) const
{
    constexpr std::uint64_t largest = 1'000'000, most_bytes = 32'000'000;
    if (object.bytes.size() > largest)
        return;
    std::scoped_lock const lock(mutex_);
    // Another thread may have put it there since it was looked for; adding it again would count
    // its bytes twice.
    if (known_.contains(at))
        return;
    // All are dropped at once when the next would go beyond the limit. As none is larger than a
    // million bytes, the new one then fits.
    if (known_bytes_ + object.bytes.size() > most_bytes) {
        known_.clear();
        known_bytes_ = 0;
    }
    known_[at] = std::make_shared<PackedObject const>(object);
    known_bytes_ += object.bytes.size();
}

}
