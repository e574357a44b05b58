// The pictures of a book, each file read once.
#pragma once

#include "base/result.hpp"
#include "typst/layout/picture_cache.hpp"
#include "typst/world.hpp"

#include <map>
#include <mutex>
#include <string>

namespace folvane::typst {

class Pictures {
public:
    Pictures(World const& world, PictureCache& cache)
        : world_(world)
        , cache_(cache)
    {
    }
    Result<Picture> read(std::string const& path); // on any thread

private:
    Result<Picture> read_anew(std::string const& path);

    World const& world_;
    PictureCache& cache_;
    std::mutex lock_; // guards the map, not the reading
    std::map<std::string, Result<Picture>> pictures_ = {};
};

}
