#include "base/path_pattern.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <optional>
#include <string>
#include <vector>

namespace folvane {

namespace {

struct Set {
    std::u32string_view members;
    bool inverted;
    std::size_t size; // of all of it, with its brackets
};

// A closing bracket right at the start is a member. None when the set has no end.
std::optional<Set> read_set(std::u32string_view pattern)
{
    auto inverted = pattern.substr(1).starts_with(U'!');
    std::size_t start = inverted ? 2 : 1;
    auto end = pattern.find(U']', start + 1);
    if (end == std::u32string_view::npos)
        return std::nullopt;
    return Set { pattern.substr(start, end - start), inverted, end + 1 };
}

bool contains(Set const& set, char32_t character)
{
    auto members = set.members;
    bool found = false;
    while (!members.empty()) {
        auto is_range = members.size() >= 3 && members[1] == U'-';
        found |= character >= members.front() && character <= members[is_range ? 2 : 0];
        members.remove_prefix(is_range ? 3 : 1);
    }
    return found != set.inverted;
}

// How much of the pattern the character uses up; 0 when it does not match.
std::size_t match_one(std::u32string_view pattern, char32_t character)
{
    if (pattern.empty())
        return 0;
    if (pattern.front() == U'[') {
        auto set = read_set(pattern);
        return set && contains(*set, character) ? set->size : 0;
    }
    return pattern.front() == U'?' || pattern.front() == character ? 1 : 0;
}

// "*.{md,docx}" is "*.md" or "*.docx". Names may have such brackets, too: they also stand for themselves, and where the
// pattern has no other sign, for nothing else.
std::vector<std::string> choices_of(std::string_view pattern)
{
    constexpr std::size_t most_choices = 20; // a received book may have a million
    auto const start = std::min(pattern.find('{'), pattern.size()), end = pattern.find('}', start);
    auto const choices = end == pattern.npos || !has_wildcards(pattern) ? std::vector<std::string_view> {} : split(pattern.substr(start + 1, end - start - 1), ",");
    std::vector<std::string> patterns { std::string(pattern) };
    if (choices.size() > 1 && choices.size() <= most_choices)
        for (auto const choice : choices)
            patterns.push_back(std::string(pattern.substr(0, start)) + std::string(choice) + std::string(pattern.substr(end + 1)));
    return patterns;
}

bool matches_choice(std::u32string_view name, std::u32string_view pattern)
{
    // Only the last "*" can have to take one character more: what stood before it has matched already.
    std::optional<std::u32string_view> behind_star;
    std::size_t star_end = 0;
    for (std::size_t at = 0; at < name.size() || !pattern.empty();) {
        if (pattern.starts_with(U'*')) {
            pattern.remove_prefix(1);
            behind_star = pattern;
            star_end = at;
        } else if (auto used = at < name.size() ? match_one(pattern, name[at]) : 0) {
            pattern.remove_prefix(used);
            ++at;
        } else if (behind_star && star_end < name.size()) {
            pattern = *behind_star;
            at = ++star_end;
        } else {
            return false;
        }
    }
    return true;
}

}

bool has_wildcards(std::string_view pattern) { return pattern.find_first_of("?*[") != std::string_view::npos; }

bool matches_pattern(std::string_view name_text, std::string_view pattern)
{
    auto const name = characters_of(name_text);
    return std::ranges::any_of(choices_of(pattern), [&](std::string const& choice) { return matches_choice(name, characters_of(choice)); });
}

Result<void> check_pattern(std::string_view pattern_text)
{
    auto const pattern = characters_of(pattern_text);
    auto fault = [&](std::size_t at, std::string const& reason) {
        return fail("at " + quoted(text_of(std::u32string_view(pattern).substr(at))) + ": " + reason);
    };

    for (std::size_t at = 0; at < pattern.size();) {
        if (pattern[at] == U'[') {
            auto set = read_set(std::u32string_view(pattern).substr(at));
            if (!set)
                return fault(at, "this bracket needs at least one character and a closing bracket");
            at += set->size;
        } else if (pattern.compare(at, 2, U"**") == 0 && pattern != U"**") {
            return fault(at, "two asterisks stand for folders and need a place of their own between two slashes");
        } else {
            ++at;
        }
    }
    return {};
}

}
