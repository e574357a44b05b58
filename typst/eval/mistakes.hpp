// Errors of running code, each with the place in the source.
#pragma once

#include "base/result.hpp"
#include "typst/model/value.hpp"

#include <string>
#include <type_traits>
#include <utility>

namespace folvane::typst {

inline std::unexpected<Diagnostic> fail_at(Span span, std::string message) { return std::unexpected(Diagnostic { span, std::move(message) }); }

// What knew nothing of the source failed here.
template <typename T> Outcome<T> placed(Span span, Result<T>&& result)
{
    if (!result)
        return fail_at(span, std::move(result).error().message);
    if constexpr (std::is_void_v<T>)
        return {};
    else
        return *std::move(result);
}

}
