// What the author keeps out of versions: the lines of the book's own .gitignore.
#pragma once

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::vcs {

class Ignored {
public:
    explicit Ignored(std::string_view text);
    static Ignored in(std::filesystem::path const& folder); // by the file there

    bool holds(std::filesystem::path const& name, bool is_folder) const; // the name counts from that folder

private:
    struct Rule {
        std::vector<std::string> parts; // "**" stands for any number of folders
        bool is_anywhere = false, for_folders = false, takes_back = false;
    };
    std::vector<Rule> rules_;
};

}
