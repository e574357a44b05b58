// The names that are known at one place, with their values.
#pragma once

#include "typst/model/value.hpp"
#include "typst/syntax/tree.hpp"

#include <cstddef>
#include <utility>
#include <vector>

namespace folvane::typst {

class Scope {
public:
    struct Binding {
        syntax::Name name; // one object for each name of a source
        Value value;
    };
    // What a function has taken along can't be changed in it.
    explicit Scope(std::vector<Binding> taken_along = {})
        : bindings_(std::move(taken_along))
        , fixed_(bindings_.size())
    {
    }
    void define(syntax::Name name, Value value) { bindings_.push_back({ std::move(name), std::move(value) }); }
    Binding* find(syntax::Name const& name) // the newest; null when there is none
    {
        for (auto i = bindings_.size(); i > 0; --i)
            if (bindings_[i - 1].name == name)
                return &bindings_[i - 1];
        return nullptr;
    }
    bool is_fixed(Binding const& binding) const { return &binding < bindings_.data() + fixed_; }

    std::size_t size() const { return bindings_.size(); }
    void shrink(std::size_t size) { bindings_.resize(size); }
    std::vector<Binding> const& bindings() const { return bindings_; }

private:
    std::vector<Binding> bindings_;
    std::size_t fixed_;
};

}
