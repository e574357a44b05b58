// Where the comments of a document stand in its text.
#pragma once

#include "folvane/import/docx/allowance.hpp"
#include "folvane/import/docx/package.hpp"

#include <cstdint>
#include <set>
#include <string>
#include <string_view>

namespace folvane::import::docx {

struct CommentAnchor {
    std::string range_text = {}; // all that stands between its start and its end
    std::string paragraph = {}; // the first with words that it is anchored in
    std::string chapter = {};
    std::uint64_t order = 0; // counts from 1
};

class CommentAnchors {
public:
    void make(std::string const& id) { anchors_.emplace(id, CommentAnchor { .order = anchors_.size() + 1 }); }
    void open_range(std::string const& id) { open_.insert(&anchors_.at(id)); }
    void close_range(std::string const& id);
    void add_to_open_ranges(std::string_view text, Allowance& allowance);
    void place(std::set<std::string> const& ids, std::string_view paragraph, std::string const& chapter, Allowance& allowance);

    CommentAnchor const* find(std::string_view id) const { return find_by_id(anchors_, id); }

private:
    ById<CommentAnchor> anchors_;
    std::set<CommentAnchor*> open_;
};

}
