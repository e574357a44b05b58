// The findings of a book, in the seven groups that the publish screen lists.
#pragma once

#include "base/json.hpp"
#include "folvane/release/check.hpp"

namespace folvane::gui::server {

struct NotKnownYet { // a group that depends on one of these is not called done
    bool page_count, ebook_size;
};

Json readiness_groups(check::Findings const& findings, NotKnownYet not_known); // each finding stands in exactly one

}
