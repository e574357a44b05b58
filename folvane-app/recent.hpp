// The books that were opened last, in a small file of the program's own.
#pragma once

#include <filesystem>
#include <string>
#include <vector>

namespace folvane::app {

class RecentBooks {
public:
    explicit RecentBooks(std::filesystem::path data_folder);

    std::vector<std::string> read() const; // newest first; what is no book any more is passed over
    void add(std::string const& book_folder) const;

private:
    std::filesystem::path file_;
};

}
