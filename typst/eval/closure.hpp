// A function of the source, together with the values that the names in it had when it was made.
#pragma once

#include "typst/eval/scope.hpp"
#include "typst/model/value.hpp"
#include "typst/syntax/tree.hpp"

#include <memory>
#include <vector>

namespace folvane::typst {

class Closure : public Callable, public std::enable_shared_from_this<Closure> {
public:
    Closure(std::shared_ptr<syntax::Closure const> code, std::vector<Scope::Binding> taken_along, std::vector<Value> usual); // of the parameters that have one

    Outcome<Value> call(Arguments arguments, Caller caller) const override;
    std::string_view name() const override { return code_->name ? std::string_view(*code_->name) : std::string_view(); }
    std::uint64_t hash() const override { return hash_; }

private:
    Outcome<void> bind(Arguments arguments, Scope& scope) const;

    std::shared_ptr<syntax::Closure const> code_;
    std::vector<Scope::Binding> taken_along_;
    std::vector<Value> usual_;
    std::uint64_t hash_;
};

}
