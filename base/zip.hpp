// ZIP archives in memory: ebooks and Word documents are such.
#pragma once

#include "base/result.hpp"

#include <span>
#include <string>

namespace folvane::zip {

// ---- Writing ----

enum class Method { Deflated,
    Stored };

struct Member {
    std::string name, bytes;
    Method method = Method::Deflated;
};

// The members in the given order, all dated 1 January 1980: the same members give the same bytes. Two of one name are refused.
Result<std::string> write(std::span<Member const> members);

}
