// How the details of a book stand in its book file, wherever on the page their author types them.
#pragma once

#include "base/result.hpp"
#include "base/toml.hpp"

#include <optional>
#include <string>
#include <string_view>

namespace folvane::gui::server {

bool is_book_detail(std::string_view key);
Result<std::optional<TomlValue>> book_detail(std::string_view key, std::string const& text); // none takes the key out

}
