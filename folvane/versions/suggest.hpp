// An editor's changes, paragraph by paragraph. They are never stored: each time they are worked out from the book as it went
// out and as it came back, and looked for in the book as it is now. Only the author's decisions are kept, by their ids.
#pragma once

#include "base/result.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/project.hpp"
#include "folvane/versions/vcs.hpp"
#include "folvane/versions/written_book.hpp"

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::suggest {

// What makes the author's file say one side of a suggestion. With nothing to remove or to put, it says so already.
struct Splice {
    std::shared_ptr<written_book::File const> file;
    std::size_t at = 0; // among its blocks
    bool removes = false;
    std::vector<std::shared_ptr<ir::Block const>> puts = {};
};

struct Suggestion {
    std::string id, pass, editor;
    std::string chapter; // the title that it went out with, or its id
    std::string source; // the name of the chapter's file
    std::string before, after; // empty for a paragraph that was added, or cut
    std::string follows; // the last paragraph before it that the editor left alone
    std::optional<bool> taken = {}; // none while it is open
    std::optional<Splice> forward = {}, backward = {}; // none where the author has rewritten the place

    bool is_anchored() const { return forward.has_value(); }
    bool is_waiting() const { return !taken && is_anchored(); }
};

// Of all open passes; of one manuscript file, if it is named.
Result<std::vector<Suggestion>> editor_suggestions(
    project::Project const& project, vcs::Repo const& repo, std::optional<std::string> const& source = {});

// Several passes can make the same one. Never none.
Result<std::vector<Suggestion>> find_suggestion(project::Project const& project, vcs::Repo const& repo, std::string_view id);

Result<void> apply_suggestion(Splice const& splice, FileChanges& changes); // all other lines of the file stay

}
