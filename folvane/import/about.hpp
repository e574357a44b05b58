// What a document is called and who wrote it, so that the form for a new book can be filled in. It asks a Word document for its
// properties and a Markdown document for its metadata, guesses from the first lines, and says nothing rather than something odd.
#pragma once

#include "folvane/ir.hpp"

#include <optional>
#include <string>
#include <string_view>

namespace folvane::import::about {

struct DocumentAbout {
    std::optional<std::string> title = {}, author = {};
    bool operator==(DocumentAbout const&) const = default;
};

DocumentAbout document_about(std::string_view file_name, std::string_view bytes);
DocumentAbout said_in_metadata(std::string_view markdown); // between two lines of hyphens at its head
std::string title_from_file_name(std::string_view file_name); // "my_first-novel.md": "my first novel"

DocumentAbout title_and_author(ir::Blocks const& blocks);
bool is_for_an_agent(std::string_view line); // an address, a telephone number, or how many words the manuscript has

}
