#include "folvane/project/part_pages.hpp"

#include <algorithm>
#include <map>
#include <string_view>

namespace folvane::project {

namespace {

using Lines = std::vector<PartLine>;

struct Run { // of chapters that stand together
    std::string_view part;
    Path first;
    ir::Inlines const& notes;
};

bool repeat_their_part(Lines const& lines)
{
    return std::ranges::any_of(lines, [&](PartLine const& line) { return line.has_chapter && std::ranges::count(lines, line.part, &PartLine::part) > 1; });
}

std::vector<Run> runs_of(Lines const& lines)
{
    std::map<std::string_view, Path> first_by_name;
    for (auto const& line : lines)
        if (auto& first = first_by_name[line.part]; first.empty() || line.file < first)
            first = line.file;

    std::vector<Run> runs;
    for (std::size_t at = 0; at < lines.size(); ++at) {
        auto const& [file, part, has_chapter, notes] = lines[at];
        auto const is_same_part = !runs.empty() && runs.back().part == part;
        auto const goes_on = is_same_part && (notes.empty() || notes == runs.back().notes);
        auto const is_among_others = !is_same_part && !runs.empty() && at + 1 < lines.size() && lines[at + 1].part == runs.back().part;
        auto const begins_part = file == first_by_name[part] && std::ranges::find(runs, part, &Run::part) == runs.end(); // which moves with it
        if (is_among_others && !begins_part)
            continue;
        if (!goes_on)
            runs.push_back({ part, file, notes });
    }
    return runs;
}

}

std::set<Path> files_behind_part_pages(Lines const& lines)
{
    std::set<Path> files;
    auto const runs = repeat_their_part(lines) ? runs_of(lines) : std::vector<Run> {};
    for (auto const& run : runs)
        files.insert(run.first);
    return files;
}

}
