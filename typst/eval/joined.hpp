// What the statements of a block, or the pieces of markup, give together. Settings hold for all that comes after them.
#pragma once

#include "base/result.hpp"
#include "typst/model/content.hpp"
#include "typst/model/value.hpp"

#include <memory>
#include <vector>

namespace folvane::typst {

class Joined {
public:
    Result<void> add(Value value); // texts grow, lists grow, content follows content, none counts for nothing
    void add_piece(Content piece); // of markup: of several spaces one remains
    bool add_label(Label label); // to the piece before it; false when there is none
    void change(std::shared_ptr<Change const> change);
    Result<Value> finish();

private:
    struct Level { // what stands behind one setting
        std::shared_ptr<Change const> change = {};
        Value value = {};
        std::vector<Content> pieces = {}; // once there is content, it takes the value's place
    };
    Level& here() { return levels_.back(); }
    std::vector<Level> levels_ = std::vector<Level>(1);
};

}
