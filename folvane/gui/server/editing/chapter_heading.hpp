// The heading of a chapter file as its author wrote it.
#pragma once

#include <cstddef>
#include <optional>
#include <string>
#include <string_view>

namespace folvane::gui::server {

struct ChapterHeading {
    std::string title;
    std::size_t line = 0; // counted from 0
    std::optional<std::string> kind = {}; // when a class names one: {.part}
    bool operator==(ChapterHeading const&) const = default;
};
std::optional<ChapterHeading> chapter_heading(std::string_view text);

}
