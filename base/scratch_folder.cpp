/*
 * Makes a temporary folder with mkdtemp and hands its path to a ScratchFolder, whose destructor
 * removes it with everything inside.
 */
#include "base/scratch_folder.hpp"

#include <cerrno>
#include <cstdlib>

namespace folvane {

namespace {

std::unexpected<Error> no_scratch_folder(std::error_code code)
{
    return fail({ .message = "making a folder for temporary files", .causes = { code.message() }, .code = code });
}

}

ScratchFolder::ScratchFolder(std::filesystem::path path)
    : path_(std::move(path))
{
}

// The other's path must end up empty, which a plain move doesn't promise, or both destructors
// would remove the folder.
ScratchFolder::ScratchFolder(ScratchFolder&& other) noexcept
    : path_(std::exchange(other.path_, {}))
{
}

ScratchFolder::~ScratchFolder()
{
    std::error_code ignored;
    if (!path_.empty())
        std::filesystem::remove_all(path_, ignored);
}

Result<ScratchFolder> scratch_folder(std::string_view purpose, std::string_view label)
{
    std::error_code fault;
    auto parent = std::filesystem::temp_directory_path(fault);
    if (!fault)
        parent = std::filesystem::canonical(parent, fault);
    if (fault)
        return no_scratch_folder(fault);

    // mkdtemp overwrites the six X in place, so name must be a string of its own that can change.
    auto name = (parent / ("folvane-" + std::string(purpose) + "-" + std::string(label) + "-XXXXXX")).string();
    if (!::mkdtemp(name.data()))
        return no_scratch_folder({ errno, std::system_category() });
    return ScratchFolder(name);
}

}
