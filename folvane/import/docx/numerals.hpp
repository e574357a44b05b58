// The ways in which authors write the number of a chapter.
#pragma once

#include <cstdint>
#include <optional>
#include <string_view>

namespace folvane::import::docx {

struct ChapterNumber {
    std::optional<std::uint32_t> value; // none when it is too large
};

std::optional<ChapterNumber> read_chapter_number(std::string_view text); // in lower case: "12", "xii", "twenty-one"

}
