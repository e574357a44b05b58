#include "base/zip.hpp"

#include <array>
#include <map>
#include <zip.h>

namespace folvane::zip {

struct Reader::Archive {
    using OpenMember = std::unique_ptr<zip_file_t, decltype(&zip_fclose)>;

    std::unique_ptr<zip_t, decltype(&zip_discard)> handle;
    std::map<std::string, zip_uint64_t> indices = {};

    Result<OpenMember> open(std::string const& name) const
    {
        auto const found = indices.find(name);
        if (found == indices.end())
            return fail("the archive has no " + name);
        OpenMember member(zip_fopen_index(handle.get(), found->second, 0), zip_fclose);
        if (!member)
            return fail(name + ": " + zip_strerror(handle.get()));
        return member;
    }
};

Result<Reader> Reader::open(std::string_view bytes)
{
    if (bytes.empty()) // libzip would take that for an archive without members
        return fail("it is empty");
    zip_error_t error;
    zip_error_init(&error);
    std::unique_ptr<zip_error_t, decltype(&zip_error_fini)> const releases_error(&error, zip_error_fini);
    auto* source = zip_source_buffer_create(bytes.data(), bytes.size(), 0, &error);
    Archive archive { { source ? zip_open_from_source(source, ZIP_RDONLY, &error) : nullptr, zip_discard } };
    if (!archive.handle) {
        zip_source_free(source);
        return fail(zip_error_strerror(&error));
    }

    auto const count = static_cast<zip_uint64_t>(zip_get_num_entries(archive.handle.get(), 0));
    for (zip_uint64_t index = 0; index < count; ++index)
        if (auto const* name = zip_get_name(archive.handle.get(), index, ZIP_FL_ENC_GUESS))
            archive.indices[name] = index;
    Reader reader;
    reader.archive_ = std::make_shared<Archive>(std::move(archive));
    return reader;
}

std::vector<std::string> Reader::names() const
{
    std::vector<std::string> names;
    for (auto const& [name, index] : archive_->indices)
        names.push_back(name);
    return names;
}

bool Reader::contains(std::string const& name) const { return archive_->indices.contains(name); }

Result<void> Reader::can_open(std::string const& name) const
{
    TRY(archive_->open(name));
    return {};
}

Result<std::string> Reader::read(std::string const& name, std::size_t most_bytes) const
{
    auto const member = TRY(archive_->open(name));
    std::string bytes;
    std::array<char, 1 << 16> piece;
    while (auto const count = zip_fread(member.get(), piece.data(), piece.size())) {
        if (count < 0)
            return fail(name + ": " + zip_file_strerror(member.get()));
        if (static_cast<std::size_t>(count) > most_bytes - bytes.size())
            return fail(Error { .message = name + " is too large", .code = std::make_error_code(std::errc::file_too_large) });
        bytes.append(piece.data(), static_cast<std::size_t>(count));
    }
    return bytes;
}

}
