// The file of a picture on a page. Pages are laid out by its size alone, and a book's photographs may weigh more than the
// machine has memory: so a large one is read by whoever shows the page, and only then.
#pragma once

#include "base/hash.hpp"
#include "base/picture_head.hpp"
#include "base/result.hpp"

#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace folvane::typst {

class PictureFile {
public:
    using Bytes = std::shared_ptr<std::string const>;
    enum class Use {
        Print,
        Screen // a smaller copy will do
    };
    using Read = std::function<Result<Bytes>(Use use)>;

    PictureFile(Bytes at_hand)
        : identity_(siphash_128(*at_hand))
        , read_([bytes = std::move(at_hand)](Use) { return bytes; })
    {
    }
    PictureFile(PictureHead head, Hash128 identity, Read read)
        : head_(head)
        , identity_(identity)
        , read_(std::move(read))
    {
    }

    std::optional<PictureHead> const& head() const { return head_; } // of one that isn't at hand
    Hash128 identity() const { return identity_; } // the same for the same file
    Result<Bytes> read(Use use = Use::Print) const { return read_(use); }

private:
    std::optional<PictureHead> head_ = {};
    Hash128 identity_;
    Read read_;
};

}
