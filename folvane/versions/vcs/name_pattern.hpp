// A line's pattern in .gitignore and .gitattributes. It fits what git's own does, but a received book may hold any: so it takes
// no longer than the name times the pattern.
#pragma once

#include <bitset>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::vcs {

class NamePattern {
public:
    static std::optional<NamePattern> read(std::string_view text); // none when it can fit nothing
    bool fits(std::span<std::string const> names, bool is_folder) const; // from the folder on in which the line stands

private:
    struct Sign {
        std::bitset<256> bytes = {};
        bool is_run = false; // "*"
    };
    struct Part {
        std::vector<Sign> signs = {};
        bool is_run = false; // "**", any number of folders
    };
    static std::optional<std::vector<Sign>> read_part(std::string_view text);

    std::vector<Part> parts_;
    bool is_anywhere_ = false, for_folders_ = false;
};

}
