// One visitor out of several lambdas: std::visit(Match { [](A) { … }, [](B) { … } }, variant).
#pragma once

namespace folvane {

template <typename... Cases> struct Match : Cases... {
    using Cases::operator()...;
};

}
