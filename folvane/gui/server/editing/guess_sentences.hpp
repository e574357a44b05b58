// What the reader of Word documents has guessed, in the words that the author reads.
#pragma once

#include "folvane/import/docx.hpp"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::gui::server {

void merge_import_report(import::docx::ImportReport& of_book, import::docx::ImportReport of_document);

struct GuessSentence {
    std::string_view guess; // the name of its switch
    std::string said;
};
std::vector<GuessSentence> import_guesses_report(import::docx::ImportReport const& report);

// When a document gave one long chapter, or one far longer than the others. Its author seldom meant that.
std::optional<std::string> doubt_about_chapters(std::vector<ir::Section> const& sections, std::string const& document, import::docx::Guesses const& guesses);

}
