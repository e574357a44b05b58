#include "folvane/import/docx.hpp"

#include <algorithm>

namespace folvane::import::docx {

namespace {

constexpr auto not_yet = "Folvane cannot read Word documents yet. Save it as Markdown or plain text.";

}

std::optional<bool> Guesses::get(std::string_view key) const
{
    auto const* found = std::ranges::find(guess_keys, key, &GuessKey::key);
    if (found == std::end(guess_keys))
        return std::nullopt;
    return this->*found->guess;
}

Result<ImportedDocument> read_file(std::filesystem::path const&, DecidedChanges const&, Guesses const&) { return fail(not_yet); }

Result<ImportedDocument> read_docx(std::string_view, DecidedChanges const&, Guesses const&) { return fail(not_yet); }

}
