/*
 * Goes once through the lines of a text, notes where git's marks stand, and puts each finished
 * block into words with its line numbers.
 */
#include "base/merge_marks.hpp"

#include "base/text.hpp"

#include <vector>

namespace folvane {

std::optional<std::string> choice_left_by_git(std::string_view text)
{
    auto const lines_between = [](std::size_t mark, std::size_t next_mark) {
        auto const first = std::to_string(mark + 1), last = std::to_string(next_mark - 1);
        return next_mark == mark + 1 ? "nothing" : first == last ? "line " + first
                                                                 : "lines " + first + " to " + last;
    };
    std::vector<std::string> choices;
    std::size_t start = 0, end_of_first = 0, middle = 0, number = 0; // numbers of lines; 0 is none
    for (auto const line : lines_of(text)) {
        ++number;
        if (line.starts_with("<<<<<<<")) {
            start = number;
            end_of_first = middle = 0;
        } else if (start && !end_of_first && (line.starts_with("|||||||") || line == "=======")) { // some have git show the older text, too
            end_of_first = number;
        }
        if (start && line == "=======")
            middle = number;
        // `middle` is set only after `start`, by a line that also sets `end_of_first` if that was
        // still 0, so all three are known here.
        if (middle && line.starts_with(">>>>>>>")) {
            choices.push_back(lines_between(start, end_of_first) + " and " + lines_between(middle, number));
            start = end_of_first = middle = 0;
        }
    }
    if (choices.empty())
        return std::nullopt;
    return "git has left two texts in it. Choose between " + join(choices, ", then between ")
        + ". Take out the others, and the lines that begin with “<<<<<<<”, “=======” and “>>>>>>>”.";
}

}
