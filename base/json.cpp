/*
 * Reads JSON texts into values and prints values as compact text. Reading checks the depth first,
 * then parses without exceptions, and goes over the text a second time only after a failure, to
 * learn where and why. Printing appends to one string and calls itself for each level, so the
 * depth limit also bounds it for values that were read here. Keys and string values share one way
 * of escaping, which replaces broken UTF-8 and doesn't refuse it.
 */
#include "base/json.hpp"

#include "base/number.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>
#include <optional>

namespace folvane {

namespace {

constexpr int deepest = 128;

std::string place_of(std::string_view text, std::size_t at)
{
    auto before = text.substr(0, at);
    auto line_start = before.rfind('\n') + 1; // npos wraps to 0
    return "line " + std::to_string(std::ranges::count(before, '\n') + 1) + ", column " + std::to_string(character_count(before.substr(line_start)) + 1);
}

// Where the first bracket stands that opens one level too many. The parser itself would take any depth; what walks the
// value afterwards calls itself for each level.
std::optional<std::size_t> too_deep(std::string_view text)
{
    int depth = 0;
    bool in_string = false;
    for (std::size_t at = 0; at < text.size(); ++at) {
        auto byte = text[at];
        if (in_string) {
            // Skips the escaped byte, so that \" doesn't end the string. `byte` is still the
            // backslash below, and the string goes on.
            if (byte == '\\')
                ++at;
            in_string = byte != '"';
        } else if (byte == '"')
            in_string = true;
        else if (byte == '[' || byte == '{') {
            // 128 open brackets pass, and the 129th is reported. A closing bracket too many takes
            // the depth below zero, but such a text is refused by the parser afterwards.
            if (++depth > deepest)
                return at;
        } else if (byte == ']' || byte == '}')
            --depth;
    }
    return std::nullopt;
}

// Reads a text only for its first fault.
struct FaultFinder : nlohmann::json_sax<Json> {
    std::size_t behind = 0;
    std::string reason = {};

    // The values are dropped; true tells the parser to go on.
    bool null() override { return true; }
    bool boolean(bool) override { return true; }
    bool number_integer(number_integer_t) override { return true; }
    bool number_unsigned(number_unsigned_t) override { return true; }
    bool number_float(number_float_t, string_t const&) override { return true; }
    bool string(string_t&) override { return true; }
    bool binary(binary_t&) override { return true; }
    bool start_object(std::size_t) override { return true; }
    bool key(string_t&) override { return true; }
    bool end_object() override { return true; }
    bool start_array(std::size_t) override { return true; }
    bool end_array() override { return true; }

    bool parse_error(std::size_t position, std::string const&, nlohmann::detail::exception const& fault) override
    {
        behind = position;
        // "[json.exception.parse_error.101] parse error at line 1, column 2: syntax error while …"
        std::string_view what = fault.what();
        // Keeps only the words behind the position, since parse_json names the place itself: of
        // the example, "syntax error while …". A message without a column is cut behind its "] ",
        // and one without either mark stays whole.
        auto mark = what.find(what.find(", column ") == what.npos ? "] " : ": ");
        // The message may quote bytes of the text, and those need not be UTF-8.
        reason = valid_utf8(what.substr(mark == what.npos ? 0 : mark + 2));
        return false;
    }
};

void append(std::string& out, Json const& value);

void append_object(std::string& out, Json const& object)
{
    out += '{';
    for (auto const& [key, value] : object.items()) {
        // No printed value ends in an opening bracket, so one at the end of `out` means that this
        // is the first member.
        if (out.back() != '{')
            out += ',';
        append_json_string(out, key);
        out += ':';
        append(out, value);
    }
    out += '}';
}

void append_array(std::string& out, Json const& array)
{
    out += '[';
    for (auto const& value : array) {
        if (out.back() != '[')
            out += ',';
        append(out, value);
    }
    out += ']';
}

void append(std::string& out, Json const& value)
{
    switch (value.type()) {
    case Json::value_t::object:
        return append_object(out, value);
    case Json::value_t::array:
        return append_array(out, value);
    case Json::value_t::string:
        return append_json_string(out, value.get_ref<std::string const&>());
    case Json::value_t::boolean:
        out += value.get<bool>() ? "true" : "false";
        return;
    case Json::value_t::number_integer:
        out += std::to_string(value.get<std::int64_t>());
        return;
    case Json::value_t::number_unsigned:
        out += std::to_string(value.get<std::uint64_t>());
        return;
    case Json::value_t::number_float:
        out += json_number(value.get<double>());
        return;
    // Null, and also binary and discarded values, which have no form in JSON.
    default:
        out += "null";
    }
}

void append_escaped(std::string& out, char byte)
{
    // Read in pairs, so a new entry needs both characters.
    constexpr std::string_view short_forms = "\"\"\\\\\bb\tt\nn\ff\rr"; // the character and what stands for it
    out += '\\';
    for (std::size_t i = 0; i < short_forms.size(); i += 2)
        if (short_forms[i] == byte) {
            out += short_forms[i + 1];
            return;
        }
    constexpr std::string_view digits = "0123456789abcdef";
    out += "u00";
    out += digits[static_cast<std::size_t>(byte) >> 4];
    out += digits[byte & 15];
}

}

Result<Json> parse_json(std::string_view text)
{
    if (auto at = too_deep(text))
        return fail(place_of(text, *at) + ": more than " + std::to_string(deepest) + " levels inside each other");
    // With false as its last argument the parser gives back a discarded value where it would
    // otherwise throw.
    auto value = Json::parse(text, nullptr, false);
    if (!value.is_discarded())
        return value;
    FaultFinder finder;
    Json::sax_parse(text, &finder);
    // The position counts the bytes read, the faulty one included, so its index is one less: 3
    // becomes 2. A position of 0 stays at 0, and one behind the end is held to the length of the
    // text.
    return fail(place_of(text, std::min(std::max<std::size_t>(finder.behind, 1) - 1, text.size())) + ": " + finder.reason);
}

std::string json_text(Json const& value)
{
    std::string text;
    append(text, value);
    return text;
}

void append_json_string(std::string& out, std::string_view text)
{
    out += '"';
    std::size_t kept = 0; // what stands before `at` and behind this place goes out as it is
    for (std::size_t at = 0; at < text.size();) {
        auto byte = static_cast<unsigned char>(text[at]);
        if (byte >= 0x20 && byte < 0x80 && byte != '"' && byte != '\\') {
            ++at;
            continue;
        }
        auto start = at;
        // A broken byte reads as U+FFFD, but so does a U+FFFD that really stands in the text.
        // Comparing the bytes tells them apart, and the real one is kept like any other character.
        if (byte >= 0x80 && (next_character(text, at) != U'\uFFFD' || text.substr(start, at - start) == "\uFFFD"))
            continue;
        out += text.substr(kept, start - kept);
        if (byte >= 0x80)
            out += "\uFFFD";
        else
            append_escaped(out, text[at++]);
        kept = at;
    }
    out += text.substr(kept);
    out += '"';
}

}
