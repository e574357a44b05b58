#include "base/zip.hpp"

#include <memory>
#include <zip.h>

namespace folvane::zip {

namespace {

using Source = std::unique_ptr<zip_source_t, decltype(&zip_source_free)>;
using OpenArchive = std::unique_ptr<zip_t, decltype(&zip_discard)>;

std::unexpected<Error> not_packed(std::string reason) { return fail({ .message = "The archive could not be put together.", .causes = { std::move(reason) } }); }

// libzip reads the member's bytes only when the archive is closed.
bool add(zip_t* archive, Member const& member)
{
    constexpr zip_uint16_t first_of_january_1980 = 0x21;
    constexpr zip_uint32_t level = 6;

    Source source(zip_source_buffer(archive, member.bytes.data(), member.bytes.size(), 0), zip_source_free);
    auto const added = source ? zip_file_add(archive, member.name.c_str(), source.get(), ZIP_FL_ENC_UTF_8) : -1;
    if (added < 0)
        return false;
    static_cast<void>(source.release()); // the archive's now
    auto const index = static_cast<zip_uint64_t>(added);
    return zip_set_file_compression(archive, index, member.method == Method::Stored ? ZIP_CM_STORE : ZIP_CM_DEFLATE, level) == 0
        && zip_file_set_dostime(archive, index, 0, first_of_january_1980, 0) == 0;
}

Result<std::string> bytes_of(zip_source_t* buffer)
{
    zip_stat_t facts;
    if (zip_source_stat(buffer, &facts) < 0 || zip_source_open(buffer) < 0)
        return not_packed(zip_error_strerror(zip_source_error(buffer)));
    std::string bytes(facts.size, '\0');
    auto const length = zip_source_read(buffer, bytes.data(), bytes.size());
    zip_source_close(buffer);
    if (length != static_cast<zip_int64_t>(bytes.size()))
        return not_packed(zip_error_strerror(zip_source_error(buffer)));
    return bytes;
}

}

Result<std::string> write(std::span<Member const> members)
{
    Source const buffer(zip_source_buffer_create(nullptr, 0, 0, nullptr), zip_source_free);
    OpenArchive archive(buffer ? zip_open_from_source(buffer.get(), ZIP_TRUNCATE, nullptr) : nullptr, zip_discard);
    if (!archive)
        return not_packed("there is no memory for it");
    zip_source_keep(buffer.get()); // closing the archive would take its bytes along

    for (auto const& member : members)
        if (!add(archive.get(), member))
            return not_packed(member.name + ": " + zip_strerror(archive.get()));
    if (zip_close(archive.get()) < 0)
        return not_packed(zip_strerror(archive.get()));
    static_cast<void>(archive.release());
    return bytes_of(buffer.get());
}

}
