/*
 * Turns one line into a pattern and fits that pattern to the names of a path. The reading side
 * splits the line at its slashes into parts and each part into signs; a piece that can't be read
 * leaves no pattern at all. The fitting side uses one matcher on two levels: parts against the
 * names of the path, and within each of these, signs against the bytes of one name.
 */
#include "folvane/versions/vcs/name_pattern.hpp"

#include "base/text.hpp"

#include <cctype>
#include <utility>

namespace folvane::vcs {

namespace {

using Bytes = std::bitset<256>;

// A plain char may be negative, and a byte such as 0xE9 would then become a huge index into the
// 256 bits.
std::size_t number(char byte) { return static_cast<unsigned char>(byte); }

// Signs that are a run stand for any number of things. When it goes wrong behind one of them, that one takes a thing more; those
// before it need not be tried again.
template <typename Things, typename Signs> bool all_fit(Things const& things, Signs const& signs, auto const& fits)
{
    std::size_t thing = 0, sign = 0, end_of_run = 0;
    std::optional<std::size_t> behind_run;
    while (thing < things.size()) {
        if (sign < signs.size() && signs[sign].is_run) {
            // The run first takes nothing. With "*ab" on "aab" the second "a" fails against "b",
            // so the run takes the first "a" and "ab" is tried again from there.
            behind_run = ++sign;
            end_of_run = thing;
        } else if (sign < signs.size() && fits(things[thing], signs[sign])) {
            ++sign;
            ++thing;
        } else if (behind_run) {
            sign = *behind_run;
            thing = ++end_of_run;
        } else {
            return false;
        }
    }
    // Runs that are left over may stand for nothing, so "a*" fits "a".
    while (sign < signs.size() && signs[sign].is_run)
        ++sign;
    return sign == signs.size();
}

std::optional<Bytes> bytes_of_class(std::string_view name)
{
    using Test = int (*)(int);
    constexpr std::pair<std::string_view, Test> classes[] = {
        { "alnum", std::isalnum },
        { "alpha", std::isalpha },
        { "blank", std::isblank },
        { "cntrl", std::iscntrl },
        { "digit", std::isdigit },
        { "graph", std::isgraph },
        { "lower", std::islower },
        { "print", std::isprint },
        { "punct", std::ispunct },
        { "space", std::isspace },
        { "upper", std::isupper },
        { "xdigit", std::isxdigit },
    };
    for (auto const& [known, test] : classes)
        if (known == name) {
            Bytes bytes;
            // Bytes from 128 up are in no class.
            for (int byte = 0; byte < 128; ++byte)
                bytes[static_cast<std::size_t>(byte)] = test(byte) != 0;
            return bytes;
        }
    return std::nullopt;
}

// "[a-z_]", "[!0-9]" or "[[:alpha:]]". Starts behind the bracket, and ends on the closing one.
std::optional<Bytes> read_set(std::string_view text, std::size_t& at)
{
    Bytes bytes;
    auto const is_negated = at < text.size() && (text[at] == '!' || text[at] == '^');
    if (is_negated)
        ++at;
    // Zero means that no range can begin here, as at the start, behind a class or behind a
    // finished range.
    std::size_t before = 0; // which a range may begin with
    // A "]" that comes first is an ordinary byte: "[]a]" holds "]" and "a".
    for (auto const first = at; at < text.size() && (text[at] != ']' || at == first); ++at) {
        auto const rest = text.substr(at);
        // In "[:alpha:]" the end is 8, so the name is the 5 bytes from 2 on. An end of 2, as in
        // "[:]", would make that length wrap around.
        if (auto const end = rest.find(']'); rest.starts_with("[:") && end != rest.npos && end > 2 && rest[end - 1] == ':') {
            auto const known = bytes_of_class(rest.substr(2, end - 3));
            if (!known)
                return std::nullopt;
            bytes |= *known;
            before = 0;
            at += end;
            continue;
        }
        // A "-" that comes first or last stands for itself.
        auto const is_range = rest[0] == '-' && before != 0 && rest.size() > 1 && rest[1] != ']';
        if (is_range)
            ++at;
        if (text[at] == '\\' && ++at == text.size())
            return std::nullopt;
        // A single byte is a range from itself to itself; one that runs backwards, like "z-a",
        // adds nothing.
        for (auto byte = is_range ? before : number(text[at]); byte <= number(text[at]); ++byte)
            bytes.set(byte);
        before = is_range ? 0 : number(text[at]);
    }
    if (at >= text.size())
        return std::nullopt;
    return is_negated ? ~bytes : bytes;
}

}

std::optional<std::vector<NamePattern::Sign>> NamePattern::read_part(std::string_view text)
{
    std::vector<Sign> signs;
    for (std::size_t at = 0; at < text.size(); ++at) {
        Sign sign;
        if (text[at] == '*') {
            sign.is_run = true;
        } else if (text[at] == '?') {
            sign.bytes.set();
        } else if (text[at] == '[') {
            // This leaves the place on the closing bracket, which the loop then steps over.
            auto const set = read_set(text, ++at);
            if (!set)
                return std::nullopt;
            sign.bytes = *set;
        } else {
            if (text[at] == '\\' && ++at == text.size())
                return std::nullopt;
            sign.bytes.set(number(text[at]));
        }
        signs.push_back(sign);
    }
    return signs;
}

std::optional<NamePattern> NamePattern::read(std::string_view text)
{
    NamePattern pattern;
    pattern.for_folders_ = text.ends_with('/');
    if (pattern.for_folders_)
        text.remove_suffix(1);
    // Asked after the last slash is gone but before the first one is: "build/" fits at any depth,
    // "/build" only in the line's own folder.
    pattern.is_anywhere_ = !text.contains('/');
    if (text.starts_with('/'))
        text.remove_prefix(1);
    for (auto const part : split(text, "/")) {
        auto signs = read_part(part);
        if (!signs || part.empty())
            return std::nullopt;
        pattern.parts_.push_back({ *std::move(signs), part == "**" });
    }
    // A run of folders may be empty, so the part added here demands at least one more name.
    if (pattern.parts_.back().is_run) // "notes/**" is what lies in it
        pattern.parts_.push_back({ { { .is_run = true } } });
    return pattern;
}

bool NamePattern::fits(std::span<std::string const> names, bool is_folder) const
{
    auto const fits_sign = [](char byte, Sign const& sign) { return sign.bytes[number(byte)]; };
    auto const fits_part = [&](std::string const& name, Part const& part) { return all_fit(name, part.signs, fits_sign); };
    // A pattern for anywhere looks at the last name alone, so there must be at least one name.
    return (is_folder || !for_folders_) && all_fit(is_anywhere_ ? names.last(1) : names, parts_, fits_part);
}

}
