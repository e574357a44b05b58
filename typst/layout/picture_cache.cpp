/*
 * Looks a picture up by its file's identity and reads it outside the lock if missing; of two
 * threads reading alike, the first to store wins.
 */
#include "typst/layout/picture_cache.hpp"

namespace folvane::typst {

Result<Picture> PictureCache::picture(PictureFile const& file, std::function<Result<Picture>()> const& read)
{
    {
        std::lock_guard const guard(lock_);
        if (auto const found = pictures_.find(file.identity()); found != pictures_.end())
            return found->second;
    }
    auto picture = TRY(read());
    std::lock_guard const guard(lock_);
    return pictures_.try_emplace(file.identity(), std::move(picture)).first->second;
}

}
