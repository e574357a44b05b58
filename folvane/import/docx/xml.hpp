// The XML of a document as a stream of events. Names count as they are written, prefix and all. No entity is expanded and
// nothing is fetched.
#pragma once

#include "base/result.hpp"

#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::import::docx {

struct Element { // lives as long as the call that is given it
    std::string_view name;
    char const* const* attributes; // names and values in turn, then null
    std::size_t place; // in the text: two readings know an element by it

    std::optional<std::string_view> attribute(std::string_view attribute_name) const;
    std::string text(std::string_view attribute_name) const { return std::string(attribute(attribute_name).value_or("")); }
    std::optional<std::string_view> value() const { return attribute("w:val"); }
};

struct XmlEvents { // an empty element is a start and an end
    std::function<void(Element const&)> start;
    std::function<void(std::string_view name)> end = {};
    std::function<void(std::string_view text)> text = {}; // a text may come in several pieces
    std::function<bool()> is_enough = {}; // asked after every event
};

// The events before a fault have been told. The error is the description of that fault.
Result<void> read_xml(std::string_view xml, XmlEvents const& events);

bool on_off_value(Element const& property);
std::optional<std::int64_t> whole_number(std::optional<std::string_view> text); // may begin with a sign
std::optional<std::uint32_t> number_up_to(std::uint32_t most, std::optional<std::string_view> text);

}
