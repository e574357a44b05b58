// The frame around every route, and the list of what is served. Both are here for the tests.
#pragma once

#include "folvane/gui/server/requests.hpp"

namespace folvane::gui::server {

enum class Method {
    Get,
    Post
};
std::vector<std::string_view> served_paths(Method method);

// A fault of ours ends the one request it happens in; the window lives on.
ApiReply answer_through(Result<ApiReply> (*route)(ApiRequest const&), ApiRequest const& request);

}
