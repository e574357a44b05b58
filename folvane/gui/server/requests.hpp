// What comes in from the page and what goes out to it. Reading a field never fails: one that is missing or of another
// kind gives its default, and the handler that needs it refuses in its own words.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"

#include <cstdint>
#include <map>
#include <memory>
#include <nlohmann/json.hpp>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

struct BookContext;
using Query = std::map<std::string, std::string, std::less<>>;

struct ApiRequest {
    bool is_post = false;
    std::string path; // up to the "?", as the page wrote it
    Query query = {};
    std::optional<std::string> token = {}; // of the header X-Folvane-Token
    std::shared_ptr<BookContext> context = {};
    Json body = Json::object();
};

struct ApiReply {
    std::string content_type;
    std::string body;
    std::optional<std::string> download_name = {}; // the body is offered as a file of this name
    std::optional<std::string> content_security_policy = {};
    std::uint16_t status = 200;
};

Query parse_query(std::string_view query); // what stands behind the "?"
std::string percent_decode(std::string_view text);
Json read_body(std::string_view body); // an empty object when it is no JSON

// Members of the body.
std::string text_field(Json const& body, std::string_view key, std::string_view fallback = "");
std::optional<std::string> optional_text_field(Json const& body, std::string_view key);
std::string trimmed_text_field(Json const& body, std::string_view key, std::string_view fallback = "");
bool flag_field(Json const& body, std::string_view key, bool fallback);
std::uint64_t count_field(Json const& body, std::string_view key); // a whole number, else 0
std::vector<std::string> string_list_field(Json const& body, std::string_view key);
Json value_field(Json const& body, std::string_view key, Json fallback = nullptr);

// Values of the query.
std::optional<std::string> query_value(Query const& query, std::string_view key);
std::string query_text(Query const& query, std::string_view key);
bool query_flag(Query const& query, std::string_view key); // "1" and nothing else
std::uint64_t query_number(Query const& query, std::string_view key, std::uint64_t fallback);
std::vector<std::string> query_list(Query const& query, std::string_view key); // split at commas

ApiReply json_reply(Json const& value, std::uint16_t status = 200);
ApiReply error_reply(std::string_view message, std::uint16_t status);
ApiReply error_reply(Error const& error); // with its causes, and the place in the book
ApiReply html_reply(std::string page);
ApiReply bytes_reply(std::string bytes, std::string_view content_type);
ApiReply download_reply(std::string bytes, std::string_view file_name, std::string_view content_type);

std::string random_nonce();

// Lets the scripts of a page run that we wrote into it, and nothing else.
ApiReply add_page_nonce(ApiReply reply);

}
