// Requests about pages that the book borrows from other books.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "folvane/gui/server/answers.hpp"

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

struct BookContext;
using Path = std::filesystem::path;

Result<Json> get_reuse(BookContext& context);
Result<Json> get_lendable(BookContext& context, std::string_view book);
Result<Json> get_drift(BookContext& context, std::string_view page);
// Takes "book", a path from this book's folder, and "files", which may not be empty.
Result<Json> borrow(BookContext& context, Json const& body);
Result<Json> make_teaser(BookContext& context, Json const& body);
// Own edits are kept unless the body sets "over_my_edits"; it is false when absent.
Result<Json> update_borrowed(BookContext& context, Json const& body);
Result<Json> detach_borrowed(BookContext& context, Json const& body);

}
