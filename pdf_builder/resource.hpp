// The objects that one content stream uses, under the names it calls them by. Names are local to their stream:
// a picture may be x0 on one page and x3 on the next.
#pragma once

#include "pdf_builder/object.hpp"

#include <array>
#include <cstddef>
#include <string>
#include <unordered_map>
#include <vector>

namespace folvane::pdf_builder::serialize {
class SerializeContext;
}

namespace folvane::pdf_builder::resource {

enum class Kind : std::size_t {
    ColorSpace,
    ExtGState,
    Pattern,
    XObject,
    Shading,
    Font
};
constexpr std::size_t kind_count = 6;

struct ResourceDictionary {
    std::array<std::vector<object::Ref>, kind_count> objects; // each list in the order of first use

    // What stands under "Resources" in the object that owns the stream.
    object::Value written(serialize::SerializeContext& context) const;
};

class ResourceDictionaryBuilder {
public:
    std::string name(Kind kind, object::Ref object); // "g0"
    ResourceDictionary finish() { return std::move(dictionary_); }

private:
    ResourceDictionary dictionary_;
    std::array<std::unordered_map<std::int32_t, std::size_t>, kind_count> places_;
};

}
