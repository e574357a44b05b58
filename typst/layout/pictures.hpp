// The pictures of a book, each file read once.
#pragma once

#include "folvane/base/result.hpp"
#include "typst/document.hpp"
#include "typst/world.hpp"

#include <map>
#include <memory>
#include <mutex>
#include <string>

namespace folvane::typst {

struct Picture {
    std::shared_ptr<Image const> image;
    Size size = {}; // its own, in points; of a picture turned in its file, as it is seen
};

class Pictures {
public:
    explicit Pictures(World const& world)
        : world_(world)
    {
    }
    Result<Picture> read(std::string const& path); // on any thread

private:
    World const& world_;
    std::mutex lock_; // guards the map, not the reading
    std::map<std::string, Result<Picture>> pictures_ = {};
};

}
