// The pages that the program writes for a book, before and behind its text, and how the page editor shows them.
#pragma once

#include "folvane/project.hpp"

#include <span>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace folvane::project {

void front_matter(Project const& project, ir::Book& book); // puts them before the book's own sections

// The list of the author's other titles: a page among the back matter, or the end of the one that the author wrote for it.
void list_of_titles(Project const& project, ir::Book& book);

struct Placement {
    bool in_print = true, in_ebook = true;
    bool operator==(Placement const&) const = default;
};
Placement page_placement(TomlValue const* value); // null when the book file says nothing

// These take the [frontmatter] table, or null when there is none.
std::string_view disclaimer_kind(TomlTable const* frontmatter); // "none", "fiction", "nonfiction" or "custom"
std::string disclaimer_text(std::string_view language, TomlTable const* frontmatter);

std::vector<std::string> split_paragraphs(std::string_view text);
ir::Block noindent_paragraph(std::string_view text);

// How the page editor shows a generated page.
struct PageField {
    std::string_view key, label, control; // "text", "lines" or "choice"
    std::string_view help = {};
    std::span<std::pair<std::string_view, std::string_view> const> choices = {}; // stored value and label
    bool in_frontmatter = false; // else the key stands in [book]
};
struct GeneratedPage {
    ir::SectionKind::Known kind;
    std::string_view label, description;
    std::span<PageField const> fields;
    std::string_view frontmatter_key; // says which editions have the page; empty for the dedication
    bool may_be_written = false; // the author may write the page too; then the program only adds to it
};
std::span<GeneratedPage const> generated_pages(); // in their usual order
GeneratedPage const* generated_page_kind(ir::SectionKind const& kind); // null for every other page

}
