/*
 * Turns the query and body of a request into plain values, and values into replies. The query is
 * split first and decoded after, and its readers then work on the resulting map. Body readers go
 * through `member`, which gives null both for a missing key and for a body that is no object, so
 * each can fall back in one step. Replies are built on a few basic ones, and add_page_nonce is
 * applied to a finished page.
 */
#include "folvane/gui/server/requests.hpp"

#include "base/number.hpp"
#include "base/random.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

std::optional<unsigned> hex_digit(char digit)
{
    constexpr std::string_view digits = "0123456789abcdef";
    // Capitals are folded first, so the place in the list is the value: 'B' becomes 'b', found at
    // 11.
    auto const value = digits.find(digit >= 'A' && digit <= 'F' ? static_cast<char>(digit - 'A' + 'a') : digit);
    return value == digits.npos ? std::nullopt : std::optional(static_cast<unsigned>(value));
}

// The pointer leads into the body and holds as long as the body lives unchanged.
Json const* member(Json const& body, std::string_view key)
{
    if (!body.is_object())
        return nullptr;
    auto const found = body.find(key);
    return found == body.end() ? nullptr : &*found;
}

}

Query parse_query(std::string_view query)
{
    Query values;
    for (auto pair : split(query, "&")) {
        if (pair.empty())
            continue;
        // Without a "=" find gives npos, which is cut down to the size: "a" has the key "a" and an
        // empty value. "a=b=c" splits at the first sign and gives "b=c".
        auto const equals = std::min(pair.find('='), pair.size());
        // Decoding comes after splitting, so an escaped "&" or "=" stays part of its text. When a
        // key comes twice, the last value stands.
        values.insert_or_assign(percent_decode(pair.substr(0, equals)), percent_decode(pair.substr(std::min(equals + 1, pair.size()))));
    }
    return values;
}

std::string percent_decode(std::string_view text)
{
    std::string decoded;
    for (std::size_t i = 0; i < text.size(); ++i) {
        // Needs two characters after the sign. "%41" gives 4 * 16 + 1 = 65, an "A", while "%4" at
        // the end and "%zz" stay as they are written.
        auto const high = text[i] == '%' && i + 2 < text.size() ? hex_digit(text[i + 1]) : std::nullopt;
        auto const low = high ? hex_digit(text[i + 2]) : std::nullopt;
        if (low) {
            decoded += static_cast<char>(*high * 16 + *low);
            i += 2;
        } else {
            decoded += text[i] == '+' ? ' ' : text[i];
        }
    }
    // Checked as a whole, because one character may be spread over several escapes.
    return valid_utf8(decoded);
}

Json read_body(std::string_view body) { return parse_json(body).value_or(Json::object()); }

std::string text_field(Json const& body, std::string_view key, std::string_view fallback)
{
    return optional_text_field(body, key).value_or(std::string(fallback));
}

std::optional<std::string> optional_text_field(Json const& body, std::string_view key)
{
    auto const* value = member(body, key);
    return value && value->is_string() ? std::optional(value->get<std::string>()) : std::nullopt;
}

std::string trimmed_text_field(Json const& body, std::string_view key, std::string_view fallback)
{
    // The fallback is for a missing field or one that is no text. A field of blanks gives an empty
    // text.
    auto const text = optional_text_field(body, key);
    return std::string(text ? trim(*text) : fallback);
}

bool flag_field(Json const& body, std::string_view key, bool fallback)
{
    auto const* value = member(body, key);
    return value && value->is_boolean() ? value->get<bool>() : fallback;
}

std::uint64_t count_field(Json const& body, std::string_view key)
{
    auto const* value = member(body, key);
    // A negative number or one with a fraction is of another kind in the parsed JSON, so -1 and
    // 2.5 both give 0.
    return value && value->is_number_unsigned() ? value->get<std::uint64_t>() : 0;
}

std::vector<std::string> string_list_field(Json const& body, std::string_view key)
{
    std::vector<std::string> texts;
    auto const* list = member(body, key);
    if (!list || !list->is_array())
        return texts;
    // Items that are no texts are left out and the others keep their order, so the list may be
    // shorter than the one sent.
    for (auto const& item : *list) {
        if (item.is_string())
            texts.push_back(item.get<std::string>());
    }
    return texts;
}

Json value_field(Json const& body, std::string_view key, Json fallback)
{
    auto const* value = member(body, key);
    // A member that is there but null is returned as null, not as the fallback.
    return value ? *value : std::move(fallback);
}

std::optional<std::string> query_value(Query const& query, std::string_view key)
{
    auto const found = query.find(key);
    return found == query.end() ? std::nullopt : std::optional(found->second);
}

std::string query_text(Query const& query, std::string_view key) { return query_value(query, key).value_or(""); }
bool query_flag(Query const& query, std::string_view key) { return query_text(query, key) == "1"; }

std::uint64_t query_number(Query const& query, std::string_view key, std::uint64_t fallback)
{
    auto const text = query_text(query, key);
    // One leading plus is dropped, so "+5" reads as 5.
    auto const has_sign = text.starts_with('+');
    return read_unsigned(std::string_view(text).substr(has_sign ? 1 : 0)).value_or(fallback);
}

std::vector<std::string> query_list(Query const& query, std::string_view key)
{
    auto const text = query_value(query, key);
    if (!text)
        return {};
    auto const items = split(*text, ",");
    return { items.begin(), items.end() };
}

ApiReply json_reply(Json const& value, std::uint16_t status) { return { .content_type = "application/json; charset=utf-8", .body = json_text(value), .status = status }; }
ApiReply error_reply(std::string_view message, std::uint16_t status) { return json_reply({ { "error", message } }, status); }

ApiReply error_reply(Error const& error)
{
    Json reply { { "error", full_text(error) } };
    if (error.place)
        reply["place"] = { { "block", error.place->block }, { "file", error.place->file } };
    return json_reply(reply, 400);
}

ApiReply html_reply(std::string page) { return { .content_type = "text/html; charset=utf-8", .body = std::move(page) }; }
ApiReply bytes_reply(std::string bytes, std::string_view content_type) { return { .content_type = std::string(content_type), .body = std::move(bytes) }; }

ApiReply download_reply(std::string bytes, std::string_view file_name, std::string_view content_type)
{
    auto reply = bytes_reply(std::move(bytes), content_type);
    // Quotes are taken out of the name: My "Book".pdf is offered as My Book.pdf.
    reply.download_name = replace_all(file_name, "\"", "");
    return reply;
}

std::string random_nonce() { return random_text(22); }

ApiReply add_page_nonce(ApiReply reply)
{
    // The same nonce has to stand in the tags and in the policy, and each reply gets a new one.
    auto const nonce = random_nonce();
    // Matches the bare tag alone. A script tag written with attributes gets no nonce, and the
    // policy below then keeps it from running.
    reply.body = replace_all(valid_utf8(reply.body), "<script>", "<script nonce=\"" + nonce + "\">");
    reply.content_security_policy = "default-src 'none'; script-src 'nonce-" + nonce
        + "'; style-src 'unsafe-inline'; img-src 'self' data:; font-src 'self' data:; object-src 'none'; base-uri 'none'; form-action 'none'";
    return reply;
}

}
