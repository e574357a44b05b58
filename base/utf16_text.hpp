// A text for ICU, which counts in UTF-16, with the way back to the bytes that everything else counts in.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

namespace folvane {

struct Utf16Text {
    explicit Utf16Text(std::string_view text); // valid UTF-8
    std::u16string units;
    std::vector<std::uint32_t> bytes; // of each unit, and of the end
};

}
