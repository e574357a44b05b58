// Chapters that are Word documents: what is guessed when they are read, and where their pictures go.
#pragma once

#include "folvane/import/docx.hpp"
#include "folvane/project.hpp"

#include <filesystem>
#include <string>
#include <string_view>

namespace folvane::project {

using ImportSettings = import::docx::Guesses;
Result<ir::Blocks> import_manuscript_file(Project const& project, Path const& file);

bool is_word_document(Path const& file); // by its name
Result<import::docx::ImportedDocument> read_word_document(Project const& project, Path const& file); // a refusal names the file
// Writes what isn't there yet below .folvane/media, and points the blocks at it.
Result<void> store_chapter_pictures(Path const& book_folder, Path const& file, import::docx::ImportedDocument& document);
std::string picture_file_name(std::string_view name); // for a picture of a Word document

ImportSettings import_settings(Project const& project);
bool set_import_setting(ImportSettings& settings, std::string_view key, bool on); // false when there is no such setting
Result<void> write_import_settings(Project const& project, ImportSettings const& settings);

}
