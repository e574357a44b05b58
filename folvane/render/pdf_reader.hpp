// Reads back a PDF that we wrote ourselves. It is no parser: the tables at the end of the file say where each object
// begins, and from there keys and values are found by searching the text. The builder keeps an author's words from looking
// like structure. All views point into the file.
#pragma once

#include "base/result.hpp"

#include <array>
#include <cstdint>
#include <initializer_list>
#include <map>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::render::pdf_reader {

using ObjectNumber = std::uint32_t;

struct PdfTail {
    std::string_view bytes; // the whole file
    std::map<ObjectNumber, std::uint64_t> objects = {}; // where each begins, as the newest table has it
    std::vector<ObjectNumber> pages = {}; // in their order
    ObjectNumber root = 0;
    std::optional<ObjectNumber> info = {};
    std::optional<std::string_view> id = {}; // without its brackets
    ObjectNumber size = 0;
    std::uint64_t startxref = 0; // where the newest table begins
};
Result<PdfTail> read_pdf_tail(std::string_view bytes);

// — Objects —

Result<std::string_view> object_dictionary(PdfTail const& tail, ObjectNumber number); // between "<<" and ">>"
std::optional<std::string_view> object_text(PdfTail const& tail, ObjectNumber number); // up to its stream, or its end
std::optional<std::string> stream_data(PdfTail const& tail, ObjectNumber number); // inflated

// — The text of a dictionary —

std::optional<std::string_view> first_dictionary(std::string_view text); // without its marks; unclosed, it runs to the end
std::optional<std::size_t> find_key(std::string_view text, std::string_view key); // whole: "/FontFile" is not in "/FontFile2"
std::optional<std::string_view> key_value(std::string_view text, std::string_view key); // with the white space around it
std::string strip_keys(std::string_view text, std::initializer_list<std::string_view> keys);

bool key_is(std::string_view text, std::string_view key, std::string_view name); // anywhere: "/Type" "/Page"
std::optional<std::uint64_t> key_number(std::string_view text, std::string_view key);
std::optional<ObjectNumber> key_reference(std::string_view text, std::string_view key);
std::optional<std::array<double, 4>> key_box(std::string_view text, std::string_view key);
std::vector<ObjectNumber> references(std::string_view text); // every "12 0 R"
std::optional<ObjectNumber> first_reference(std::string_view text);

}
