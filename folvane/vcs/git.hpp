// What this module needs of libgit2: values that free themselves, and its faults as errors.
#pragma once

#include "base/result.hpp"

#include <git2.h>
#include <git2/sys/commit.h>
#include <memory>
#include <string>
#include <string_view>

namespace folvane::vcs {

template <auto free> struct Free {
    template <typename T> void operator()(T* value) const { free(value); }
};
using Blob = std::unique_ptr<git_blob, Free<git_blob_free>>;
using Commit = std::unique_ptr<git_commit, Free<git_commit_free>>;
using Config = std::unique_ptr<git_config, Free<git_config_free>>;
using Index = std::unique_ptr<git_index, Free<git_index_free>>;
using Object = std::unique_ptr<git_object, Free<git_object_free>>;
using ObjectStore = std::unique_ptr<git_odb, Free<git_odb_free>>;
using Reference = std::unique_ptr<git_reference, Free<git_reference_free>>;
using References = std::unique_ptr<git_reference_iterator, Free<git_reference_iterator_free>>;
using Signature = std::unique_ptr<git_signature, Free<git_signature_free>>;
using Transaction = std::unique_ptr<git_transaction, Free<git_transaction_free>>;
using Tree = std::unique_ptr<git_tree, Free<git_tree_free>>;
using TreeEntry = std::unique_ptr<git_tree_entry, Free<git_tree_entry_free>>;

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
