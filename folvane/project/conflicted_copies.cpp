#include "folvane/project/conflicted_copies.hpp"

#include "base/folded_name.hpp"
#include "base/text.hpp"

#include <algorithm>

namespace folvane::project {

std::optional<std::string> original_name(std::string_view copy)
{
    // "chapter (Anna's conflicted copy 2026-12-01).md"
    auto const open = copy.rfind(" ("), close = copy.find(')', std::min(open, copy.size()));
    auto const is_in_brackets = open != copy.npos && open > 0 && close != copy.npos && ascii_lower_case(copy.substr(open, close - open)).contains("conflicted copy");
    // "chapter.sync-conflict-20261201-101500-ABCDEFG.md"
    constexpr std::string_view mark = ".sync-conflict-";
    auto const start = copy.rfind(mark);
    auto const is_behind_a_point = start != copy.npos && start > 0;
    if (is_behind_a_point && (!is_in_brackets || start > open)) { // of a copy of a copy, the last mark
        auto const end = copy.find('.', start + mark.size());
        return std::string(copy.substr(0, start)) + (end == copy.npos ? "" : std::string(copy.substr(end)));
    }
    return is_in_brackets ? std::optional(std::string(copy.substr(0, open)) + std::string(copy.substr(close + 1))) : std::nullopt;
}

bool is_conflicted_copy(std::filesystem::path const& file)
{
    for (auto original = original_name(file.filename().string()); original; original = original_name(*original))
        if (find_named(file.parent_path(), *original))
            return true;
    return false;
}

std::string conflicted_name(std::string_view original, std::string_view date)
{
    auto const end = original.rfind('.');
    auto const stem = original.substr(0, end);
    return std::string(stem) + " (conflicted copy " + std::string(date) + ")" + (end == original.npos ? "" : std::string(original.substr(end)));
}

}
