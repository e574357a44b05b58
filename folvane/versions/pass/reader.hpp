// Whose copy it is that comes back. One document can go to several readers, and the copy of each lacks what the others wrote:
// so each reader has a pass of their own, and a copy is only laid beside earlier ones of the same reader.
#pragma once

#include "folvane/versions/pass.hpp"

namespace folvane::pass {

struct ReturnedCopy {
    std::string saved_as; // the name of its file, where somebody saved it in the folder "review"; one that was dropped may be called anything
    std::string held; // see held_by
    std::string start; // the version that went out
    written_book::Shared sent = {}, theirs = {};
    Texts unmarked = {}; // its paragraphs without the tracked changes: as they went out, where all are tracked
    Texts signatures = {}; // of those who marked it, but for the author
};

struct Reader {
    std::string pass; // a new one's name is free
    bool is_new = false;
    std::optional<Doubt> doubt = {}; // then the author has to say
};
Result<Reader> reader_of(project::Project const& project, vcs::Repo const& repo, Pass const& asked, ReturnedCopy const& copy, WhoseCopy whose);

// Before its first copy is recorded: the same document went out to somebody else.
Pass record_for_new_reader(Pass const& other, Reader const& reader, Texts const& signatures);
Result<void> open_for_new_reader(vcs::Repo const& repo, Pass const& other, Reader const& reader, std::string const& start);

}
