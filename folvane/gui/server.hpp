// The interface server answers the requests of one book window. It knows no window system: whoever has a BookContext
// can ask, the desktop shell as well as a test.
#pragma once

#include "base/result.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/tomledit.hpp"

#include <filesystem>
#include <functional>
#include <memory>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

struct BookContext; // what the server keeps of a window's book between two requests

// Makes the state of a new window, with its folder watcher and its first typeset under way.
Result<std::shared_ptr<BookContext>> open_book_context(std::filesystem::path const& book_folder);
void close_book_context(BookContext& context); // the window is gone: its watcher ends, waiting requests wake up

std::filesystem::path const& folder_of(BookContext const& context); // canonical
std::string const& window_token(BookContext const& context); // goes into the window's page and nowhere else

Result<ApiReply> route_api_request(ApiRequest const& request);
ApiReply answer_api_request(ApiRequest const& request); // the same, with refusals and faults turned into replies

// The shell knows the desktop and says once, at start-up, how a file or folder is shown to the author.
void set_file_manager(std::function<Result<void>(std::filesystem::path const&)> show);

// Every change of the book file goes through this one. The loaded book is forgotten, so the next request reads it anew.
Result<std::filesystem::path> book_toml_path(BookContext const& context);
Result<std::vector<std::string>> edit_book_toml(BookContext& context, std::string_view table, TomlEdits const& edits); // gives the keys
void forget_loaded(BookContext& context);
Result<void> use_theme(BookContext& context, std::string_view name);

}
