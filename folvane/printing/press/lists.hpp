// A catalogue is lists of records, each known by one of its texts.
#pragma once

#include <algorithm>
#include <functional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::press {

bool holds(auto const& words, std::string_view word) { return std::ranges::find(words, word) != words.end(); }

auto const* first_with(auto const& records, auto field, std::string_view value) // null when there is none
{
    auto const found = std::ranges::find(records, value, field);
    return found == records.end() ? nullptr : &*found;
}

std::vector<std::string> each_of(auto const& records, auto field)
{
    std::vector<std::string> values;
    for (auto const& record : records)
        values.push_back(std::invoke(field, record));
    return values;
}

}
