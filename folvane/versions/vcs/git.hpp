// What this module needs of libgit2: values that free themselves, and its faults as errors.
#pragma once

#include "base/owned.hpp"
#include "base/result.hpp"

#include <git2.h>
#include <git2/sys/commit.h>
#include <git2/sys/repository.h>
#include <memory>
#include <string>
#include <string_view>

namespace folvane::vcs {

using Blob = Owned<git_blob, git_blob_free>;
using Commit = Owned<git_commit, git_commit_free>;
using Conflicts = Owned<git_index_conflict_iterator, git_index_conflict_iterator_free>;
using Config = Owned<git_config, git_config_free>;
using Difference = Owned<git_diff, git_diff_free>;
using Index = Owned<git_index, git_index_free>;
using Object = Owned<git_object, git_object_free>;
using ObjectStore = Owned<git_odb, git_odb_free>;
using ObjectStream = Owned<git_odb_stream, git_odb_stream_free>;
using Reference = Owned<git_reference, git_reference_free>;
using References = Owned<git_reference_iterator, git_reference_iterator_free>;
using Signature = Owned<git_signature, git_signature_free>;
using Transaction = Owned<git_transaction, git_transaction_free>;
using Tree = Owned<git_tree, git_tree_free>;
using TreeEntry = Owned<git_tree_entry, git_tree_entry_free>;

// What the last call said. It has to be asked at once: the next call on this thread overwrites it.
inline std::unexpected<Error> git_fault()
{
    auto const* fault = git_error_last();
    return fail(fault && fault->message ? fault->message : "git gave no reason");
}

inline Result<void> checked(int code) { return code < 0 ? Result<void>(git_fault()) : Result<void> {}; }

// Calls a function that hands out its result through its first argument.
template <typename Owner, typename Function, typename... Arguments> Result<Owner> made(Function function, Arguments... arguments)
{
    typename Owner::pointer value = nullptr;
    if (function(&value, arguments...) < 0)
        return git_fault();
    return Owner(value);
}

inline std::string id_text(git_oid const& id)
{
    char digits[GIT_OID_HEXSZ + 1];
    return git_oid_tostr(digits, sizeof digits, &id);
}

inline Result<git_oid> read_id(std::string_view text)
{
    git_oid id;
    TRY(checked(git_oid_fromstrn(&id, text.data(), text.size())));
    return id;
}

}
