/*
 * Takes details of the book as JSON texts and writes them into its book file. A table of known
 * keys says which are accepted and what form their texts get there. All are converted before the
 * first write, so a text that does not fit its form stops the request with nothing changed. A new
 * cover may also become the front of the printed one, within the same change of files.
 */
#include "folvane/gui/server/editing/book_details.hpp"

#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/one_cover.hpp"
#include "folvane/project/details.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

enum class Form {
    Text,
    List, // separated by commas
    WholeNumber,
};
constexpr std::pair<std::string_view, Form> details[] = {
    { "title", Form::Text },
    { "subtitle", Form::Text },
    { "author", Form::Text },
    { "authors", Form::List },
    { "series", Form::Text },
    { "series_index", Form::WholeNumber },
    { "publisher", Form::Text },
    { "imprint_logo", Form::Text },
    { "isbn", Form::Text },
    { "language", Form::Text },
    { "published", Form::Text },
    { "copyright_year", Form::Text },
    { "copyright_holder", Form::Text },
    { "description", Form::Text },
    { "keywords", Form::List },
    { "cover", Form::Text },
    { "uid", Form::Text },
};

// A picture that was the cover in print too is replaced there as well, if a press can take the new one.
std::optional<std::string> new_front(project::Project const& project, TomlEdits const& edits)
{
    auto const cover = edits.find("cover");
    // Either no cover was sent or it is being taken out; the front in print then stays as it is.
    if (cover == edits.end() || !cover->second)
        return std::nullopt;
    auto const meta = project::read_metadata(project); // what is wrong there may be what this request mends
    auto const printed = meta ? printed_cover(project, *meta) : std::nullopt;
    // A string is sure to be there because the table gives `cover` the form Text; with another
    // form std::get would throw.
    auto const front = picture_for_print(project, std::get<std::string>(cover->second->kind));
    return printed && printed->is_ebooks && front ? std::optional(*front) : std::nullopt;
}

auto const* find_detail(std::string_view key) { return std::ranges::find(details, key, &std::pair<std::string_view, Form>::first); }

// The text “sea, , ghosts” gives two pieces, sea and ghosts. Commas alone give an empty list,
// which is still a value and does not take the key out.
TomlArray pieces_of(std::string_view text)
{
    TomlArray pieces;
    for (auto piece : split(text, ",")) {
        if (!trim(piece).empty())
            pieces.push_back({ std::string(trim(piece)) });
    }
    return pieces;
}

}

bool is_book_detail(std::string_view key) { return find_detail(key) != std::end(details); }

Result<std::optional<TomlValue>> book_detail(std::string_view key, std::string const& text)
{
    if (text.empty())
        return std::nullopt;
    // Expects a key that is_book_detail accepts, since for another there is no entry to take the
    // form from.
    auto const form = find_detail(key)->second;
    if (form == Form::List)
        return TomlValue { pieces_of(text) };
    if (form == Form::Text)
        return TomlValue { text };
    auto const number = read_integer(trim(text));
    if (!number)
        return fail("The place in the series is a whole number such as 2, and “" + text + "” is none.");
    return TomlValue { *number };
}

Result<Json> set_meta(BookContext& context, Json const& body)
{
    if (!body.is_object())
        return fail("expected an object");
    TomlEdits edits;
    for (auto const& [key, value] : body.items()) {
        // Unknown keys are passed over. A value that is no string, such as null, counts as empty
        // text and so takes its key out.
        if (is_book_detail(key))
            edits[key] = TRY(book_detail(key, value.is_string() ? value.get<std::string>() : ""));
    }
    if (edits.empty())
        return fail("no recognised metadata keys");
    auto const project = TRY(open_project(context));
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        TRY(changes.remember(project.book_file));
        // The front goes in first: if that fails, the details are not written either. The answer
        // names only the keys of the details, not the front.
        if (auto const front = new_front(project, edits))
            TRY(edit_book_toml(context, "cover", { { "front", TomlValue { *front } } }));
        return Json { { "updated", TRY(edit_book_toml(context, "book", edits)) } };
    });
}

}
