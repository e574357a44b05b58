#include "folvane/project/word_documents.hpp"

#include "base/files.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::project {

ImportSettings import_settings(Project const& project)
{
    ImportSettings settings;
    if (auto const* table = toml_member<TomlTable>(project.config, "import"))
        for (auto const& [key, value] : *table)
            if (auto const* on = std::get_if<bool>(&value.kind))
                set_import_setting(settings, key, *on);
    return settings;
}

bool set_import_setting(ImportSettings& settings, std::string_view key, bool on)
{
    using namespace import::docx;
    auto const* found = std::ranges::find(guess_keys, key, &GuessKey::key);
    if (found == std::end(guess_keys))
        return false;
    settings.*found->guess = on;
    return true;
}

Result<void> write_import_settings(Project const& project, ImportSettings const& settings)
{
    TomlEdits edits; // the book file records only what is off
    for (auto const& [key, guess] : import::docx::guess_keys)
        edits[std::string(key)] = settings.*guess ? std::nullopt : std::optional(TomlValue { false });
    auto const book_file = TRY(files::inside(project.root, project.book_file.filename()));
    return edit_toml_file(book_file, "import", edits);
}

}
