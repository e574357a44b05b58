// A variant whose large kinds lie behind a pointer, so that the many small ones stay small. Whoever reads it needn't know
// which are which.
#pragma once

#include <cstddef>
#include <memory>
#include <type_traits>
#include <utility>
#include <variant>

namespace folvane::typst {

template <std::size_t largest, typename... T> class BoxedVariant {
    template <typename U> static constexpr bool boxed = (sizeof(U) > largest);
    template <typename U> using Held = std::conditional_t<boxed<U>, std::shared_ptr<U const>, U>;

public:
    template <typename U> static constexpr bool has = (std::is_same_v<T, U> || ...);

    BoxedVariant() = default;
    template <typename U>
    requires has<U>
    BoxedVariant(U value)
    {
        if constexpr (boxed<U>)
            held_ = std::make_shared<U const>(std::move(value));
        else
            held_ = std::move(value);
    }

    std::size_t index() const { return held_.index(); } // the kind's place in the list

    template <typename U> bool is() const { return std::holds_alternative<Held<U>>(held_); }

    template <typename U> U const* as() const // null when it is something else
    {
        auto const* held = std::get_if<Held<U>>(&held_);
        if constexpr (boxed<U>)
            return held ? held->get() : nullptr;
        else
            return held;
    }

    template <typename U>
    requires(!boxed<U>)
        U* change() { return std::get_if<U>(&held_); }

    template <typename Visitor> decltype(auto) visit(Visitor&& visitor) const
    {
        return std::visit([&]<typename H>(H const& held) -> decltype(auto) {
            if constexpr ((std::is_same_v<H, std::shared_ptr<T const>> || ...))
                return visitor(*held);
            else
                return visitor(held); }, held_);
    }

private:
    std::variant<Held<T>...> held_;
};

}
