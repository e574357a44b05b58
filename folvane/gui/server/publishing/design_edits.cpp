// Changing a setting of the design, and the style that the book is set in.
#include "folvane/gui/server/publishing/design_edits.hpp"

#include "base/files.hpp"
#include "folvane/design.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/publishing.hpp"
#include "folvane/gui/server/requests.hpp"

#include <algorithm>

namespace folvane::gui::server {

namespace {

std::unexpected<Error> unclear() { return fail("Say which setting to change, and to what."); }

// ---- What a request asks for ----

struct Change {
    std::string key;
    std::optional<TomlValue> value; // none removes the key
    bool keeps_other_members = false; // of a face: `embed`, for one
};
using Changes = std::vector<Change>;

// A key that is no setting is no face either, so callers need not check it first.
bool is_face(std::string_view key)
{
    auto const* setting = design::design_key(key);
    return setting && std::holds_alternative<design::Face>(setting->control);
}

// One option may set several keys, so a single choice can become several changes, written one
// after another.
Result<Changes> essential_changes(std::string_view style, std::string_view id, std::string_view option_id)
{
    auto const* essential = TRY(design::find_essential(id));
    auto const* option = TRY(design::find_option(*essential, option_id));
    auto const values = TRY(design::option_values(style, *option));
    Changes changes;
    for (auto const& [key, value] : values)
        changes.push_back({ key, value });
    return changes;
}

// Makes the whole role as a table: the stack "Georgia, serif" with the name Georgia gives stack =
// "Georgia, serif" and typst = ["Georgia"]. Members that are not in the request are filled in
// later by write_change.
Result<Changes> face_change(std::string const& key, std::string const& stack, std::vector<std::string> const& names)
{
    if (names.empty())
        return fail("a face needs at least one family");
    TomlArray families;
    for (auto const& name : names)
        families.push_back({ name });
    TomlTable role { { "stack", { stack } }, { "typst", { families } } };
    return Changes { { .key = key, .value = TomlValue { std::move(role) }, .keeps_other_members = true } };
}

// The first form that fits decides. An essential with a value comes before a key, and for a key
// `reset` comes before a face, and a face before a plain value. So a request with both `reset` and
// `value` is a reset, and its value is ignored.
Result<Changes> checked_changes(Json const& body, std::string_view style)
{
    auto const value = optional_text_field(body, "value");
    if (auto const essential = optional_text_field(body, "essential"); essential && value)
        return essential_changes(style, *essential, *value);

    auto const key = optional_text_field(body, "key");
    if (!key)
        return unclear();
    auto const* setting = design::design_key(*key);
    if (!setting)
        return fail(*key + " is not a setting");
    // Where the built-in style gives no value for the key, the change removes it.
    if (flag_field(body, "reset", false))
        return Changes { { *key, design::builtin_theme_value(style, *key) } };
    if (auto const stack = optional_text_field(body, "stack"); stack && is_face(*key) && value_field(body, "typst").is_array())
        return face_change(*key, *stack, string_list_field(body, "typst"));
    if (!value)
        return unclear();
    auto checked = TRY(design::check_value(*setting, *value));
    return Changes { { *key, std::move(checked) } };
}

// ---- Where it goes in a file ----

struct TomlFile {
    // The text is kept beside its values because edits are tried on it, and because it is what
    // gets written back after a failure.
    std::string text;
    TomlValue values;

    TomlTable table_at(std::string_view path) const // empty when there is none
    {
        auto const* value = theme::value_at_path(values, path);
        auto const* table = value ? std::get_if<TomlTable>(&value->kind) : nullptr;
        return table ? *table : TomlTable {};
    }
};

Result<TomlFile> read_toml_file(Path const& file)
{
    auto text = TRY(in_context("reading " + file.string(), files::read_to_string(file)));
    auto table = TRY(in_context(file.string() + " is not valid TOML", parse_toml(text)));
    return TomlFile { std::move(text), { std::move(table) } };
}

// A role of [fonts] may be written as a table of its own. Then its members are changed there, one by one.
std::optional<TomlEdits> member_edits(TomlFile const& file, std::string const& path, std::optional<TomlValue> const& value)
{
    auto const old_members = file.table_at(path);
    // The header is found by trial: an empty edit of that table must leave text that parses. TOML
    // forbids defining a table twice, so a role written inline fails once it is given a header.
    auto const has_own_header = theme::value_at_path(file.values, path) && parse_toml(apply_toml_edits(file.text, path, {}));
    if (!has_own_header)
        return std::nullopt;

    // Each old member starts as a removal, new values are laid over these, and whatever equals the
    // old value is dropped. From stack A with embed true to stack B with embed true, only the
    // stack is edited. No value at all removes every member.
    TomlEdits edits;
    for (auto const& [name, member] : old_members)
        edits[name] = std::nullopt;
    if (auto const* members = value ? std::get_if<TomlTable>(&value->kind) : nullptr)
        for (auto const& [name, member] : *members)
            edits[name] = member;
    std::erase_if(edits, [&](auto const& edit) { return old_members.contains(edit.first) && old_members.at(edit.first) == edit.second; });
    return edits;
}

// The file is read anew for each change, so a later one builds on what an earlier one wrote.
Result<void> write_change(Path const& theme_file, Change change)
{
    auto const file = TRY(read_toml_file(theme_file));
    // Merging adds only members that the new table lacks: a new stack and typst stay as they are,
    // and an old `embed` comes along. The value has to be a table here, which holds for
    // face_change, the one place that sets this flag.
    if (change.keeps_other_members)
        std::get<TomlTable>(change.value->kind).merge(file.table_at(change.key));
    if (auto const edits = member_edits(file, change.key, change.value))
        return edit_toml_file(theme_file, change.key, *edits);
    return design::write_theme_key(theme_file, change.key, change.value);
}

// Grouped by table, so that each table is edited once. The key "type.size" becomes the member
// `size` of the table "theme.type". Keys that the book file does not set are left out, so an empty
// result means there is nothing to do.
std::map<std::string, TomlEdits> removals_by_table(TomlFile const& book_file, std::vector<std::string> const& keys)
{
    std::map<std::string, TomlEdits> edits;
    for (auto const& key : keys) {
        if (!book_file_sets(book_file.values, key))
            continue;
        auto const path = "theme." + key;
        // A face loses only its stack and typst; other members, such as `embed`, are no part of
        // the choice and stay in the book file. If none are left, the whole role goes.
        auto members = is_face(key) ? book_file.table_at(path) : TomlTable {};
        members.erase("stack");
        members.erase("typst");
        auto const rest = members.empty() ? std::nullopt : std::optional(TomlValue { members });
        if (auto const inside = member_edits(book_file, path, rest))
            edits[path] = *inside;
        else
            edits[path.substr(0, path.rfind('.'))][path.substr(path.rfind('.') + 1)] = rest;
    }
    return edits;
}

// The book file comes last, so only the theme file ever has to be put back.
Result<bool> write_changes(BookContext& context, Path const& theme_file, Changes const& changes)
{
    std::vector<std::string> keys;
    for (auto const& change : changes) {
        TRY(write_change(theme_file, change));
        keys.push_back(change.key);
    }
    return free_from_book_file(context, keys);
}

// A file that was copied for this change did not exist before, so going back means removing it.
// Otherwise the old text is written, and only if the file has changed.
Result<void> put_back(design::EditableTheme const& theme, std::string const& old_text)
{
    if (theme.copied)
        return files::remove_file(theme.file);
    return files::read(theme.file) == old_text ? Result<void> {} : files::write(theme.file, old_text);
}

}

std::optional<Path> own_theme_file(project::Project const& project)
{
    // The path is normalised before its first part is looked at, so the style "../x" becomes
    // x.toml, which is not in themes and gives none. The result is relative to the project's root.
    auto const file = (Path("themes") / (project::theme_name(project) + ".toml")).lexically_normal();
    return *file.begin() == "themes" && files::exists(project.root / file) ? std::optional(file) : std::nullopt;
}

Result<std::optional<Design>> read_own_theme(project::Project const& project)
{
    auto const name = own_theme_file(project);
    if (!name)
        return std::nullopt;
    auto const file = TRY(files::inside(project.root, *name));
    return TRY(read_toml_file(file)).values;
}

// A face whose table has neither stack nor typst does not count as set, in line with
// removals_by_table, which leaves such members where they are. A face that is not a table counts
// as set.
bool book_file_sets(TomlValue const& book_file, std::string_view key)
{
    auto const* value = theme::value_at_path(book_file, "theme." + std::string(key));
    auto const* role = value && is_face(key) ? std::get_if<TomlTable>(&value->kind) : nullptr;
    return role ? role->contains("stack") || role->contains("typst") : value != nullptr;
}

// Gives true if there was something to remove. The tables are edited one by one, so a failure at a
// later one has to undo the earlier ones: the text read at the start is written back. If even that
// fails, the caller is told that the file stays changed.
Result<bool> free_from_book_file(BookContext& context, std::vector<std::string> const& keys)
{
    auto const path = TRY(book_toml_path(context));
    auto const file = TRY(read_toml_file(path));
    auto const removals = removals_by_table(file, keys);
    for (auto const& [table, edits] : removals) {
        auto const edited = edit_book_toml(context, table, edits);
        if (edited)
            continue;
        if (files::read(path) != file.text)
            TRY(in_context("Folvane had to stop halfway, and " + path.filename().string() + " stays changed", files::write(path, file.text)));
        return fail(edited.error());
    }
    return !removals.empty();
}

Result<Json> set_design(BookContext& context, Json const& body)
{
    std::lock_guard const lock(context.editing); // putting a file back must not undo another request
    auto const project = TRY(open_project(context));
    auto const style = project::theme_name(project);
    // Checked before the folder or the copy is made, so a request that makes no sense leaves the
    // disk as it was.
    auto const changes = TRY(checked_changes(body, style));

    FileChanges new_folder(project.root);
    TRY(new_folder.make_folder("themes"));
    auto const theme = TRY(design::editable_theme_file(project.root, style));
    // Has to be read before the first change is written: it is the text that put_back returns to.
    auto const old_text = TRY(in_context("reading " + theme.file.string(), files::read(theme.file)));
    auto const name = theme.file.lexically_relative(project.root).generic_string();

    auto const freed = write_changes(context, theme.file, changes);
    if (!freed) {
        auto const is_back = put_back(theme, old_text);
        return fail(is_back ? freed.error() : in_context("Folvane had to stop halfway, and " + name + " stays changed", freed).error());
    }
    // Reached only when both files are written; every earlier return leaves the new folder without
    // its keep().
    new_folder.keep();
    forget_loaded(context);
    return Json { { "file", name }, { "forked", theme.copied }, { "freed", *freed } };
}

// All edits go to [build] in one call at the end, so a style that is refused also holds back the
// output and split level sent with it.
Result<Json> set_settings(BookContext& context, Json const& body)
{
    TomlEdits edits;
    if (auto const style = optional_text_field(body, "theme")) {
        // The style that the book has now is not loaded: this is how it gets out of a broken one.
        auto const project = TRY(open_project(context));
        if (auto const names = design::theme_names(project.root); std::ranges::find(names, *style) == names.end())
            return fail("Folvane has no style called " + *style + ".");
        // Loaded only to see that it can be; a style that does not load is never written to the
        // book file.
        TRY(project::load_design(project, *style));
        edits["theme"] = TomlValue { *style };
    }
    if (auto const output = optional_text_field(body, "output"))
        edits["output"] = TomlValue { *output };
    // A level that is no whole number from 0 to 255 is passed over. Sent alone, 300 leaves no
    // edits and is answered as unclear; sent with an output, only the output is changed.
    if (auto const level = value_field(body, "split_level"); level.is_number_integer() && level >= 0 && level <= 255)
        edits["split_level"] = TomlValue { level.get<std::int64_t>() };
    if (edits.empty())
        return unclear();
    auto const keys = TRY(edit_book_toml(context, "build", edits));
    return Json { { "updated", keys } };
}

}
