// What a library written in C hands out, with the function that takes it back.
#pragma once

#include <memory>

namespace folvane {

template <auto release> struct Release {
    void operator()(auto* object) const { release(object); }
};
template <typename T, auto release> using Owned = std::unique_ptr<T, Release<release>>;

}
