// ZIP archives in memory: ebooks and Word documents are such.
#pragma once

#include "base/result.hpp"

#include <memory>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::zip {

// ---- Writing ----

enum class Method {
    Deflated,
    Stored
};

struct Member {
    std::string name, bytes;
    Method method = Method::Deflated;
};

// The members in the given order, all dated 1 January 1980: the same members give the same bytes. Two of one name are refused.
Result<std::string> write(std::span<Member const> members);

// ---- Reading ----

class Reader { // for one thread at a time
public:
    static Result<Reader> open(std::string_view bytes); // they must outlive the reader

    std::vector<std::string> names() const; // sorted; of two members with one name the later one counts
    bool contains(std::string const& name) const;
    Result<void> can_open(std::string const& name) const; // not one that is encrypted, or packed in an unknown way

    // Whole, with its checksum verified. The size that a member declares is not believed: beyond `most_bytes` the code is
    // std::errc::file_too_large.
    Result<std::string> read(std::string const& name, std::size_t most_bytes) const;

private:
    struct Archive;
    std::shared_ptr<Archive const> archive_;
};

}
