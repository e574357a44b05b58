// Pictures that a run has already read. A large drawing takes a tenth of a second, and balancing sets its book many times.
#pragma once

#include "base/result.hpp"
#include "typst/document.hpp"

#include <functional>
#include <map>
#include <memory>
#include <mutex>

namespace folvane::typst {

struct Picture {
    std::shared_ptr<Image const> image;
    Size size = {}; // its own, in points; of a picture turned in its file, as it is seen
};

class PictureCache {
public:
    // What an equal file gave, or what `read` gives. No lock is held meanwhile.
    Result<Picture> picture(PictureFile const& file, std::function<Result<Picture>()> const& read);

private:
    std::mutex lock_; // guards the map
    std::map<Hash128, Picture> pictures_ = {}; // by the identity of the file
};

}
