#include "folvane/project/conflicted_copies.hpp"

#include "base/files.hpp"
#include "base/text.hpp"

namespace folvane::project {

std::optional<std::string> original_name(std::string_view copy)
{
    // "chapter (Anna's conflicted copy 2026-12-01).md"
    auto const open = copy.rfind(" ("), close = copy.rfind(')');
    if (open != copy.npos && open > 0 && close != copy.npos && open < close && ascii_lower_case(copy.substr(open, close - open)).contains("conflicted copy"))
        return std::string(copy.substr(0, open)) + std::string(copy.substr(close + 1));
    // "chapter.sync-conflict-20261201-101500-ABCDEFG.md"
    constexpr std::string_view mark = ".sync-conflict-";
    auto const start = copy.find(mark);
    if (start == copy.npos || start == 0)
        return std::nullopt;
    auto const end = copy.find('.', start + mark.size());
    return std::string(copy.substr(0, start)) + (end == copy.npos ? "" : std::string(copy.substr(end)));
}

bool is_conflicted_copy(std::filesystem::path const& file)
{
    auto const original = original_name(file.filename().string());
    return original && files::exists(file.parent_path() / *original);
}

std::string conflicted_name(std::string_view original, std::string_view date)
{
    auto const end = original.rfind('.');
    auto const stem = original.substr(0, end);
    return std::string(stem) + " (conflicted copy " + std::string(date) + ")" + (end == original.npos ? "" : std::string(original.substr(end)));
}

}
