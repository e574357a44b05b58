// Objects that git has put together into packs. A pack may have come with a book from anybody: a few bytes in it can stand for
// gigabytes, and an object can be told by how it differs from another, which is told so too, without end. git's library would
// go along with all of that, so packs are read here, within bounds.
#pragma once

#include "folvane/versions/vcs/git.hpp"

#include <cstdint>
#include <cstdio>
#include <filesystem>
#include <map>
#include <mutex>
#include <optional>
#include <vector>

namespace folvane::vcs {

struct PackedObject {
    git_object_t kind = {};
    std::string bytes = {};
};

struct ObjectHead {
    git_object_t kind = {};
    std::uint64_t size = 0;
};

class Pack { // all threads may read from one
public:
    static std::unique_ptr<Pack const> open(std::filesystem::path const& index); // null: there is none, or none of git's

    std::optional<std::uint64_t> find(git_oid const& id) const; // where the object lies
    std::vector<git_oid> find_all(git_oid const& first, std::size_t digits) const; // two at most, which begin alike
    Result<ObjectHead> head(std::uint64_t at) const;
    Result<PackedObject> read(std::uint64_t at) const;

    std::filesystem::path file;

private:
    struct Link;
    using File = Owned<std::FILE, std::fclose>;

    std::uint32_t first_behind(git_oid const& id) const; // the first entry that isn't smaller
    std::optional<git_oid> name_of(std::uint32_t entry) const;
    std::optional<std::uint64_t> place_of(std::uint32_t entry) const;
    Result<Link> link_at(std::uint64_t at) const;
    Result<std::vector<Link>> chain_from(std::uint64_t at) const;
    Result<std::string> unpack(std::uint64_t at, std::uint64_t size, std::uint64_t wanted) const;
    std::shared_ptr<PackedObject const> known(std::uint64_t at) const;
    void remember(std::uint64_t at, PackedObject const& object) const;

    File index_ = {}, pack_ = {};
    std::uint32_t count_ = 0;

    // Files and folders of older versions lean on those of newer ones, which would be unpacked again for each.
    mutable std::mutex mutex_; // of the two below
    mutable std::map<std::uint64_t, std::shared_ptr<PackedObject const>> known_ = {};
    mutable std::uint64_t known_bytes_ = 0;
};

}
