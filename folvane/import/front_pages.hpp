// What authors type before their first chapter: a title page, a copyright page, a dedication, a motto. The book makes such pages
// from its details, so what only repeats those stays out, and what they don't have yet goes there. Whatever else there is gets
// pages of its own, none of them a chapter.
#pragma once

#include "folvane/ir.hpp"

#include <optional>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::import::front_pages {

struct BookDetails {
    std::string title = {}, author = {};
    std::optional<std::string> language = {}, subtitle = {}, isbn = {}, copyright_year = {}, copyright_holder = {};
    std::optional<std::string> dedication = {}, rights_statement = {}, disclaimer = {}, colophon = {}; // as the book file calls them
    bool operator==(BookDetails const&) const = default;
};

struct Arranged {
    BookDetails details = {}; // with what the pages say besides title and author
    std::vector<std::string> left_out = {}; // lines
    std::vector<std::string> pages = {}; // the first words of each page that was made
};

Arranged arrange(ir::Blocks& blocks, BookDetails const& book, std::string_view subtitle = ""); // as a style of the document says

void keep_as_typed(ir::Blocks& blocks, BookDetails const& book); // the same pages with all their lines

// A document that holds one chapter may have lines above its title. "The Long Way", "Anna Lee" and "Draft 3" stay out, and are given
// back; what else there is, such as "London, 1944", begins the chapter's text. "Lisbon" above "Monday" stays where the file is called so, too.
std::vector<std::string> clear_title_of_chapter(ir::Blocks& blocks, BookDetails const& book, std::string_view file_title);

}
