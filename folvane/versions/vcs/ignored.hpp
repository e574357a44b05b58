// What the author and git keep out of versions, by the lines of .gitignore and .gitattributes.
#pragma once

#include "folvane/versions/vcs/name_pattern.hpp"

#include <filesystem>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::vcs {

std::string lines_in(std::filesystem::path const& file); // none of a file that is too large for this, or no plain one

// The lines of one .gitignore. Of what they don't tell, those of the folders above do.
class Ignored {
public:
    explicit Ignored(std::string_view text, std::size_t folders_above = 0, Ignored const* above = nullptr);

    // The names of all folders from the top, and its own.
    bool holds(std::span<std::string const> names, bool is_folder) const;

private:
    struct Rule {
        NamePattern pattern;
        bool takes_back = false;
    };
    std::vector<Rule> rules_;
    std::size_t folders_above_;
    Ignored const* above_;
};

// The program writes two lines into the .gitignore of every new book. Which folders they mean is decided elsewhere: chapters may
// lie in one of that name.
std::string without_programs_lines(std::string_view text);

// Files that git keeps in another form: large ones elsewhere, with a short text in their place, or secret ones in cipher. Git
// turns one form into the other by commands that are not ours to run.
class Filtered {
public:
    void add(std::string_view attributes, std::filesystem::path const& folder); // the text of a .gitattributes, and where it stands
    void add_those_in(std::filesystem::path const& root, std::vector<std::filesystem::path> const& names);

    bool holds_any() const { return !rules_.empty(); }
    bool holds(std::filesystem::path const& name) const { return !filter_of(name).empty(); }
    bool holds_large(std::filesystem::path const& name) const { return filter_of(name) == "lfs"; } // whose form is known: see large_files

private:
    std::string filter_of(std::filesystem::path const& name) const;

    struct Rule {
        std::vector<std::string> folder;
        NamePattern pattern;
        std::string filter; // empty where there is none again
    };
    std::vector<Rule> rules_; // those of a deeper folder later: they count first
};

}
