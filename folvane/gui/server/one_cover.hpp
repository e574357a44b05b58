// One picture is the ebook's cover and the front of the printed one, until the author gives them two. So each side asks
// here what the other shows, and a picture that served both is replaced for both.
#pragma once

#include "folvane/project.hpp"

#include <optional>
#include <string>

namespace folvane::gui::server {

struct PrintedCover {
    std::string picture; // as the book file names it
    bool is_whole_sheet = false;
    bool is_ebooks = false; // the same file
};
std::optional<PrintedCover> printed_cover(project::Project const& project, ir::Metadata const& meta); // none while none is declared

// A picture that a press takes, as the book file names it; else why it takes it not.
Result<std::string> picture_for_print(project::Project const& project, std::string const& picture);

}
