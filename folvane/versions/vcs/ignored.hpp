// What the author and git keep out of versions, by the lines of the book's own .gitignore and .gitattributes.
#pragma once

#include <filesystem>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::vcs {

// One line's pattern, as both files write them. Names count from their folder.
class NamePattern {
public:
    static std::optional<NamePattern> read(std::string_view text); // none when it is at fault
    bool fits(std::filesystem::path const& name, bool is_folder) const;

private:
    std::vector<std::string> parts_; // "**" stands for any number of folders
    bool is_anywhere_ = false, for_folders_ = false;
};

class Ignored {
public:
    explicit Ignored(std::string_view text);
    static Ignored in(std::filesystem::path const& folder); // by the file there

    bool holds(std::filesystem::path const& name, bool is_folder) const;

private:
    struct Rule {
        NamePattern pattern;
        bool takes_back = false;
    };
    std::vector<Rule> rules_;
};

// Files that git keeps in another form: large ones elsewhere, with a short text in their place, or secret ones in cipher. Only
// git can turn one form into the other, by commands that are not ours to run.
class Filtered {
public:
    void add(std::string_view attributes); // the text of a .gitattributes
    static Filtered in(std::filesystem::path const& folder);

    bool holds_any() const { return !rules_.empty(); }
    bool holds(std::filesystem::path const& name) const;

private:
    struct Rule {
        NamePattern pattern;
        bool is_on = false;
    };
    std::vector<Rule> rules_;
};

}
