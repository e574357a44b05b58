/*
 * Shows and changes the settings of the pages that the program writes itself, all of which are
 * kept in the book file. get_page gathers a page's fields and its place in print and e-book from
 * the [book] and [frontmatter] tables. set_page makes one kind of change per request: to the
 * editions when a switch is sent, otherwise to the one field named by "key". The edit is built and
 * checked first, so a refused value does not reach edit_book_toml.
 */
#include "folvane/project/generated_pages.hpp"
#include "base/text.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/gui/server/editing/book_details.hpp"
#include "folvane/gui/server/requests.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

using project::GeneratedPage;
using project::PageField;
using project::Placement;

// An unknown kind becomes an error here, so callers may use the pointer without a check for null.
Result<GeneratedPage const*> find_page(std::string_view kind)
{
    auto const* page = project::generated_page_kind(ir::SectionKind(kind));
    if (!page)
        return fail("Folvane does not write a " + std::string(kind) + " page");
    return page;
}

// What the book file says, as a line to edit.
std::string text_of(TomlTable const* table, std::string_view key)
{
    if (!table || !table->contains(key))
        return {};
    auto const& value = table->find(key)->second;
    if (auto const* text = std::get_if<std::string>(&value.kind))
        return *text;
    auto const* array = std::get_if<TomlArray>(&value.kind);
    if (!array)
        return toml_text(value);
    std::vector<std::string> items;
    // Items that are not strings are left out: ["Ann", 3, "Bo"] becomes "Ann, Bo".
    for (auto const& item : *array) {
        if (auto const* text = std::get_if<std::string>(&item.kind))
            items.push_back(*text);
    }
    return join(items, ", ");
}

Placement placement_of(GeneratedPage const& page, TomlTable const* frontmatter)
{
    auto const found = frontmatter ? frontmatter->find(page.frontmatter_key) : TomlTable::const_iterator {};
    // Without a table found is an empty iterator that may not be compared, so the table is tested
    // first. A missing key is passed on as null, and page_placement decides what that means.
    return project::page_placement(frontmatter && found != frontmatter->end() ? &found->second : nullptr);
}

Json field_view(PageField const& field, TomlTable const* book, TomlTable const* frontmatter)
{
    // The notice is shown by its kind, with the full wording beside it in "shows", in the book's
    // language or else in English. Other fields show the plain value from their table.
    auto const is_notice = field.key == "notice";
    auto const language = book ? toml_member<std::string>(*book, "language") : nullptr;
    auto options = Json::array();
    for (auto const& [value, label] : field.choices)
        options.push_back({ { "label", label }, { "value", value } });
    return {
        { "hint", field.help },
        { "key", field.key },
        { "kind", field.control },
        { "label", field.label },
        { "options", std::move(options) },
        { "scope", field.in_frontmatter ? "page" : "book" },
        { "shows", is_notice ? project::disclaimer_text(language ? *language : "en", frontmatter) : "" },
        { "value", is_notice ? std::string(project::disclaimer_kind(frontmatter)) : text_of(field.in_frontmatter ? frontmatter : book, field.key) },
    };
}

// Which editions have the page, in the words of the book file.
TomlValue placement_value(Placement placement)
{
    // Both or neither are written as true or false, a single edition as its name: in print but not
    // in the e-book gives "print".
    if (placement.in_print == placement.in_ebook)
        return { placement.in_print };
    return { std::string(placement.in_print ? "print" : "ebook") };
}

Result<TomlEdits> placement_edit(GeneratedPage const& page, TomlTable const* frontmatter, Json const& body)
{
    // A page without a key of its own has no switch to set, so an edit would have no place to go.
    if (page.frontmatter_key.empty())
        return fail("the " + std::string(page.label) + " page is included by having something to say");
    auto placement = placement_of(page, frontmatter);
    // "on" sets both editions and outranks the single switches. An edition that is not mentioned
    // keeps its value: with both on, in_print false leaves the e-book, and "ebook" is written.
    placement.in_print = flag_field(body, "on", flag_field(body, "in_print", placement.in_print));
    placement.in_ebook = flag_field(body, "on", flag_field(body, "in_ebook", placement.in_ebook));
    return TomlEdits { { std::string(page.frontmatter_key), placement_value(placement) } };
}

Result<TomlEdits> field_edit(PageField const& field, std::string const& value)
{
    auto const key = std::string(field.key);
    // A choice must be one of the values that field_view offers.
    if (field.control == "choice" && std::ranges::find(field.choices, value, &std::pair<std::string_view, std::string_view>::first) == field.choices.end())
        return fail(std::string(field.label) + " cannot be set to " + quoted(value));
    if (!field.in_frontmatter) {
        // Settings of the whole book go through book_detail, which may refuse the value or give it
        // another type than text.
        auto detail = TRY(book_detail(key, value));
        return TomlEdits { { key, std::move(detail) } };
    }
    // An empty value becomes an edit without a value, not an empty string.
    return TomlEdits { { key, value.empty() ? std::nullopt : std::optional(TomlValue { value }) } };
}

}

Result<Json> get_page(BookContext& context, std::string_view kind)
{
    auto const& page = *TRY(find_page(kind));
    auto const project = TRY(open_project(context));
    auto const* book = toml_member<TomlTable>(project.config, "book");
    auto const* frontmatter = toml_member<TomlTable>(project.config, "frontmatter");

    auto const has_switch = !page.frontmatter_key.empty();
    auto const placement = has_switch ? placement_of(page, frontmatter) : Placement {};
    // A page without a switch counts as on when the dedication has words in it, since having
    // something to say is what includes it.
    auto const* dedication = frontmatter ? toml_member<std::string>(*frontmatter, "dedication") : nullptr;
    auto fields = Json::array();
    for (auto const& field : page.fields)
        fields.push_back(field_view(field, book, frontmatter));
    return Json {
        { "blurb", page.description },
        { "fields", std::move(fields) },
        { "in_ebook", placement.in_ebook },
        { "in_print", placement.in_print },
        { "include", has_switch ? Json(page.frontmatter_key) : Json(nullptr) },
        { "kind", ir::SectionKind(page.kind).name() },
        { "label", page.label },
        { "on", has_switch ? placement.in_print || placement.in_ebook : dedication && !trim(*dedication).empty() },
    };
}

Result<Json> set_page(BookContext& context, Json const& body)
{
    auto const& page = *TRY(find_page(text_field(body, "kind")));
    // The switches count just when they are real booleans. Anything else in their place is passed
    // over, and the request is read as a change to a field.
    auto const is_flag = [&](std::string_view key) { return value_field(body, key).is_boolean(); };
    if (is_flag("on") || is_flag("in_print") || is_flag("in_ebook")) {
        // The lock must cover the reading too, because each edit writes both editions as one
        // value. With both on, turning off print writes "ebook". A second request that had read
        // the old state and turned off the e-book would write "print" and bring print back.
        std::lock_guard const lock(context.editing); // two switches, pressed one right after the other, both count
        auto const project = TRY(open_project(context));
        auto const edit = TRY(placement_edit(page, toml_member<TomlTable>(project.config, "frontmatter"), body));
        auto const keys = TRY(edit_book_toml(context, "frontmatter", edit));
        return Json { { "updated", keys } };
    }

    auto const key = text_field(body, "key");
    // Only keys that belong to this page are accepted, so a request cannot set some other key of
    // the book file.
    auto const field = std::ranges::find(page.fields, key, &PageField::key);
    if (field == page.fields.end())
        return fail(key + " is not a setting on the " + std::string(page.label) + " page");
    auto const edit = TRY(field_edit(*field, trimmed_text_field(body, "value")));
    // The table must follow the same flag that field_edit went by, or the value would land in the
    // wrong one.
    auto const keys = TRY(edit_book_toml(context, field->in_frontmatter ? "frontmatter" : "book", edit));
    return Json { { "updated", keys } };
}

}
