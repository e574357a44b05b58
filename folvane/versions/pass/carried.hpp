// How a query travels in a document, and is known again when it comes back; and how a copy is known among the versions.
#pragma once

#include "folvane/import/typography.hpp"
#include "folvane/render/docx.hpp"
#include "folvane/versions/pass.hpp"

namespace folvane::pass {

inline constexpr std::string_view sent_name_start = "Before the ", sent_name_end = " pass"; // of the version that goes out
inline constexpr std::string_view copy_name_start = "Read in the "; // of the version that holds a copy
inline constexpr std::string_view still_open = "Still open — "; // leads a question that the author has not answered

// Of a pass's line: with the book as it went out. Copies follow, and versions of the author's.
Result<vcs::VersionEntry> first_version(vcs::Repo const& repo, std::string const& line);
std::optional<NotedStart> noted_start(vcs::Repo const& repo, std::string const& line); // none: it went out on another machine

// Without its turns. The page sends a note's words as they were typed; the document has them as they are printed.
inline render::docx::DocxQuery place_of(Query const& query, import::typography::Typography typography)
{
    using import::typography::apply_to_text;
    return { query.chapter, apply_to_text(query.about, typography), apply_to_text(query.passage, typography) };
}

}
