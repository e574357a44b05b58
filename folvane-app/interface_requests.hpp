// Answers what the page of a book window asks for: the page itself, the editor's script, and everything below /api/,
// which the interface server of that book answers. It knows no window system, only values.
#pragma once

#include "folvane/gui/server.hpp"

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace folvane::app {

struct PageRequest {
    std::string window; // its label
    std::string method;
    std::string address; // path and query, as the page sent them
    std::optional<std::string> token = {}; // of the header X-Folvane-Token
    std::string body = {};
};

struct PageAnswer {
    std::uint16_t status = 200;
    std::vector<std::pair<std::string, std::string>> headers = {};
    std::string body = {};
};

// May be called from any thread, and takes as long as the request does: the change feed holds one for 20 seconds.
// A window without a book has no context.
PageAnswer serve_interface_request(std::shared_ptr<gui::server::BookContext> const& context, PageRequest const& request);

PageAnswer to_answer(gui::server::ApiReply reply);
PageAnswer json_error_response(std::uint16_t status, std::string_view sentence);

}
