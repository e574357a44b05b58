// The book's own designs as the author wrote them: the files in "themes", and the [theme] table of the book file.
#include "base/files.hpp"
#include "folvane/design.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::check {

namespace {

using Settings = std::vector<std::pair<std::string, TomlValue const*>>; // by their dotted keys

// A table directly under [fonts] is one setting: a face.
void flatten_table(TomlTable const& table, std::string const& prefix, Settings& settings)
{
    // Goes down through the tables and joins their names with dots, so trim in [page] becomes
    // "page.trim". [fonts.body] stays whole as "fonts.body", for check_face to take apart. The
    // list holds pointers into the table, which must therefore outlive it.
    for (auto const& [name, value] : table) {
        auto const key = prefix.empty() ? name : prefix + "." + name;
        if (auto const* inner = std::get_if<TomlTable>(&value.kind); inner && prefix != "fonts")
            flatten_table(*inner, key, settings);
        else
            settings.emplace_back(key, &value);
    }
}

// These keys have no control to be checked against. check_design_table asks no more of them than
// that they are text.
bool is_about_the_style(std::string_view key) { return key == "name" || key == "extends" || key == "category" || key == "description"; }

// Goes with a value that can't be read in its kind, while the text after it goes with one that is
// refused and read nevertheless. check_setting picks between the two.
constexpr std::string_view unheeded = "Folvane falls back to its own default, so the book is set a way nobody asked for.";
constexpr std::string_view heeded_all_the_same = "Folvane uses it all the same. Look at the pages to see whether it is what you want.";

void add_refusal(std::string const& table_name, std::string const& key, std::string const& reason, std::string_view hint, Findings& found)
{
    found.push_back({
        .level = Level::Warn,
        .where = "theme",
        .message = filled("{} sets {}, and {}.", table_name, key, reason),
        .hint = std::string(hint),
        .fix = "design:" + key,
    });
}

// Of a face, each entry is looked at alone.
void check_face(std::string const& table_name, std::string const& key, TomlValue const& face, Findings& found)
{
    // The face is read as a whole first. If that fails there are no entries worth looking at, and
    // one finding covers the setting.
    auto const read = theme::in_its_kind(key, face);
    if (!read)
        return add_refusal(table_name, key, filled("{} is no face: it takes the names of fonts under typst and stack", toml_text(face)), unheeded, found);
    // An entry that was written but is absent from the face as read was dropped on the way, and
    // that is how a bad font name shows. std::get throws on anything but a table, so this may run
    // only after the test above.
    for (auto const& [name, families] : std::get<TomlTable>(face.kind))
        if (!theme::value_at_path(*read, name))
            add_refusal(table_name, key + "." + name, filled("{} is not the name of a font", toml_text(families)), unheeded, found);
}

void check_setting(std::string const& table_name, std::string const& key, TomlValue const& value, Findings& found)
{
    auto const* control = design_keys::control_of(key);
    // The fix names no key, because there is no setting of that name to lead to.
    if (!control)
        return found.push_back({
            .level = Level::Warn,
            .where = "theme",
            .message = filled("{} sets {}, which Folvane does not know.", table_name, key),
            .hint = "It has no effect. Check the spelling against the settings in the app, under Adjust this style.",
            .fix = "design:",
        });
    if (std::holds_alternative<design_keys::Face>(*control))
        return check_face(table_name, key, value, found);

    auto const text = theme::typed_text(value);
    auto const is_read = theme::in_its_kind(key, value).has_value();
    auto const* row = design::design_key(key);
    // Without a row of rules, or a text to hold against them, the value counts as accepted, and
    // is_read alone decides.
    auto const accepted = row && text ? design::check_value(*row, *text) : Result<TomlValue>(value);
    // The two tests are independent. A refused value gets the reason of its rule, and is_read
    // settles whether the hint says that it is used or not. A value that no rule refuses but that
    // can't be read gets the general message. One that passes both gives nothing.
    if (!accepted)
        add_refusal(table_name, key, accepted.error().message, is_read ? heeded_all_the_same : unheeded, found);
    else if (!is_read)
        add_refusal(table_name, key, filled("{} is no value that it takes", toml_text(value)), unheeded, found);
}

void check_design_table(std::string const& name, TomlTable const& table, Findings& found)
{
    Settings settings;
    flatten_table(table, "", settings);
    for (auto const& [key, value] : settings)
        if (key == "page.trim")
            continue; // exports refuse one that can't be read, and the check of the page says so
        else if (!is_about_the_style(key))
            check_setting(name, key, *value, found);
        else if (!std::holds_alternative<std::string>(value->kind))
            add_refusal(name, key, filled("{} is no text", toml_text(*value)), unheeded, found);
}

void check_theme_file(Path const& folder, Path const& file, Findings& found)
{
    // A file that files::inside refuses becomes an empty path, which can't be read, and the check
    // ends without a finding.
    auto const text = files::read_to_string(files::inside(folder, file).value_or(Path {}));
    if (!text)
        return;
    auto const name = "themes/" + file.filename().string();
    auto const table = parse_toml(*text);
    // Only a file that parses has its settings looked at. One that doesn't is an error, where a
    // bad setting is a warning, since it stops the build.
    if (table)
        return check_design_table(name, *table, found);
    found.push_back({
        .level = Level::Error,
        .where = "theme",
        .message = filled("{} is not valid TOML: {}", name, full_text(table.error())),
        .hint = "The book cannot be built until it parses.",
        .fix = "design:",
    });
}

}

void check_design_files(Path const& folder, Path const& book_file, Findings& found)
{
    // A book without a "themes" folder gives an empty list here, and the check goes on to the book
    // file.
    for (auto const& file : files::read_dir(folder / "themes").value_or(std::vector<Path> {}))
        if (file.extension() == ".toml")
            check_theme_file(folder, file, found);

    // A book file that is missing or doesn't parse counts as an empty table, so it has no [theme]
    // and nothing is said about it here.
    auto const config = parse_toml(files::read_to_string(book_file).value_or("")).value_or(TomlTable {});
    auto const overlay = config.find("theme");
    if (overlay == config.end())
        return;
    // The table goes through the same check as a file in "themes". The name tells them apart in
    // the messages, as in "book.toml [theme]".
    if (auto const* table = std::get_if<TomlTable>(&overlay->second.kind))
        return check_design_table(book_file.filename().string() + " [theme]", *table, found);
    // Reached when theme is a plain value at the top of the book file, such as a style's name in
    // quotes.
    found.push_back({
        .level = Level::Warn,
        .where = "theme",
        .message = filled("{} sets theme to {}, which has no effect.", book_file.filename().string(), toml_text(overlay->second)),
        .hint = "Name a style as theme under [build]. Under [theme] stand single settings.",
        .fix = "design:",
    });
}

}
