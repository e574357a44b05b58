// Failures are values: an operation gives its result, or an error whose message the author of the book can read.
#pragma once

#include <expected>
#include <optional>
#include <string>
#include <system_error>
#include <type_traits>
#include <utility>
#include <vector>

namespace folvane {

// Where in the book the author has to look.
struct BookPlace {
    std::string file = {}; // of the manuscript, relative to the book folder
    std::string block = {}; // the words that the paragraph begins with; empty for the top of the file
    bool operator==(BookPlace const&) const = default;
};

struct Error {
    std::string message; // whole sentences, shown to the author of the book as they stand
    std::vector<std::string> causes = {}; // what lay behind it, outermost first
    std::error_code code = {}; // what the system reported, for callers that tell a missing file from a forbidden one
    std::optional<BookPlace> place = {};
};

template <typename T> using Result = std::expected<T, Error>;

inline std::unexpected<Error> fail(std::string message) { return std::unexpected(Error { std::move(message) }); }
inline std::unexpected<Error> fail(Error error) { return std::unexpected(std::move(error)); }

// Puts a message before the others: what was being done when the error came.
template <typename T> Result<T> in_context(std::string context, Result<T> result)
{
    if (!result) {
        auto& error = result.error();
        error.causes.insert(error.causes.begin(), std::move(error.message));
        error.message = std::move(context);
    }
    return result;
}

// The message and its causes on one line, joined by ": ".
std::string full_text(Error const& error);

}

// Gives the value, or leaves the function around it with the error. It stands alone, as in
// "auto x = TRY(f());". Inside { } GCC 12 would forget to destroy the members built before it.
#define TRY(expression)                                            \
    __extension__({                                                \
        auto try_result = (expression);                            \
        if (!try_result)                                           \
            return std::unexpected(std::move(try_result).error()); \
        *std::move(try_result);                                    \
    })
