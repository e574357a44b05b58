#include "typst/layout/picture_cache.hpp"

#include "base/hash.hpp"

namespace folvane::typst {

Result<Picture> PictureCache::picture(std::shared_ptr<std::string const> const& file, std::function<Result<Picture>()> const& read)
{
    auto const hash = siphash_64(*file);
    {
        std::lock_guard const guard(lock_);
        auto const [begin, end] = pictures_.equal_range(hash);
        for (auto found = begin; found != end; ++found)
            if (*found->second.image->file == *file)
                return found->second;
    }
    auto picture = TRY(read());
    std::lock_guard const guard(lock_);
    return pictures_.emplace(hash, std::move(picture))->second;
}

}
