// The areas of the two checks, each in the order in which it runs. An area adds what it finds to the list.
#pragma once

#include "folvane/release/check.hpp"

namespace folvane::check {

using Path = std::filesystem::path;
using project::Project;

// Of the project
void check_manuscript_patterns(Project const& project, Findings& found);
// Like its neighbours, it returns nothing: what it has to say goes to the end of the list that the
// caller passes in.
void check_sample_chapter(Project const& project, Findings& found);
// Needs the finished book as well as the settings, because it looks for a section that has taken
// the place of a typed text.
void check_typed_pages(Project const& project, ir::Book const& book, Findings& found);
// Finds nothing in a book file without an [import] table.
void check_import_settings(Project const& project, Findings& found);
void check_unread_settings(Project const& project, Findings& found);
void check_other_titles(Project const& project, Findings& found);
// Reads the teasers under the project's root. If they can't be read, it adds nothing.
void check_teasers(Project const& project, Findings& found);
void check_borrowed_pages(Project const& project, Findings& found);
// Opens each book of the set anew from its path. One that can't be opened adds no texts to the
// comparison.
void check_shared_pages(Project const& project, Findings& found); // of a set
// Weighs files that lie in the output folder already and builds none, so a project without built
// files gets no finding here.
void check_delivery(Project const& project, ir::Metadata const& meta, Findings& found);
void check_print_cover(Project const& project, ir::Book const& book, Design const& design, std::uint64_t pages, Findings& found);
void check_drawings_as_pixels(Project const& project, ir::Book const& book, Findings& found);

// Of the book
void check_metadata(ir::Metadata const& meta, Path const& book_file, Findings& found);
void check_language(ir::Book const& book, Findings& found);
// The cover's path in the metadata is taken from this folder.
void check_cover_picture(ir::Metadata const& meta, Path const& folder, Findings& found);
void check_blurbs(ir::Book const& book, Findings& found);
void check_structure(ir::Book const& book, Findings& found);
void check_order(ir::Book const& book, Findings& found);
void check_typography(ir::Book const& book, Findings& found);
void check_letters(ir::Book const& book, Path const& folder, Findings& found);
void check_pictures(ir::Book const& book, Design const& design, Path const& folder, Findings& found);
void check_notes(ir::Book const& book, Findings& found);
void check_references(ir::Book const& book, Design const& design, Findings& found);
void check_resolution(ir::Book const& book, Design const& design, Path const& folder, Findings& found);
void check_trim(Design const& design, Path const& book_folder, Path const& book_file, Findings& found);
void check_type_size(Design const& design, Findings& found);
void check_inside_margin(std::uint64_t pages, Design const& design, Findings& found);
void check_ink(ir::Book const& book, Design const& design, Path const& folder, std::uint64_t pages, Findings& found);
// Reads the book file again from the disk, for its [theme] as it was written.
void check_design_files(Path const& folder, Path const& book_file, Findings& found);
// Tells the book file from the others by its file name alone, not by its whole path.
void check_book_files(Path const& folder, Path const& book_file, Findings& found);
void check_figure_style(Design const& design, Findings& found);
void check_contributors(ir::Metadata const& meta, Findings& found);

}
