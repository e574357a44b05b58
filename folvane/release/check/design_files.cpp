// The book's own designs as the author wrote them: the files in "themes", and the [theme] table of the book file.
#include "base/files.hpp"
#include "base/match.hpp"
#include "folvane/design.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"

#include <algorithm>

namespace folvane::check {

namespace {

using Settings = std::vector<std::pair<std::string, TomlValue const*>>; // by their dotted keys

// A table directly under [fonts] is one setting: a face.
void flatten_table(TomlTable const& table, std::string const& prefix, Settings& settings)
{
    for (auto const& [name, value] : table) {
        auto const key = prefix.empty() ? name : prefix + "." + name;
        if (auto const* inner = std::get_if<TomlTable>(&value.kind); inner && prefix != "fonts")
            flatten_table(*inner, key, settings);
        else
            settings.emplace_back(key, &value);
    }
}

// As one would type it into a control. Dates, lists and tables can't be typed.
std::optional<std::string> typed_text(TomlValue const& value)
{
    using Typed = std::optional<std::string>;
    auto const type = Match {
        [](std::string const& text) -> Typed { return text; },
        [](std::int64_t whole) -> Typed { return std::to_string(whole); },
        [](double real) -> Typed { return shortest_decimal(real); },
        [](bool flag) -> Typed { return flag ? "true" : "false"; },
        [](auto const&) -> Typed { return std::nullopt; },
    };
    return std::visit(type, value.kind);
}

bool is_about_the_style(std::string_view key) { return key == "name" || key == "extends" || key == "category" || key == "description"; }

void check_setting(std::string const& table_name, std::string const& key, TomlValue const& value, Findings& found)
{
    auto const* row = design::design_key(key);
    if (!row)
        return found.push_back({
            .level = Level::Warn,
            .where = "theme",
            .message = filled("{} sets {}, which Folvane does not know.", table_name, key),
            .hint = "It has no effect. Check the spelling against the settings in the app, under Adjust this style.",
            .fix = "design:",
        });

    auto const text = typed_text(value);
    if (!text)
        return;
    if (auto const taken = design::check_value(*row, *text); !taken)
        found.push_back({
            .level = Level::Warn,
            .where = "theme",
            .message = filled("{} sets {}, and {}.", table_name, key, taken.error().message),
            .hint = "Folvane falls back to its own default, so the book is set a way nobody asked for.",
            .fix = "design:" + key,
        });
}

void check_design_table(std::string const& name, TomlTable const& table, Findings& found)
{
    Settings settings;
    flatten_table(table, "", settings);
    for (auto const& [key, value] : settings)
        if (!is_about_the_style(key) && !design::is_file_only_key(key))
            check_setting(name, key, *value, found);
}

void check_theme_file(Path const& folder, Path const& file, Findings& found)
{
    auto const text = files::read_to_string(files::inside(folder, file).value_or(Path {}));
    if (!text)
        return;
    auto const name = "themes/" + file.filename().string();
    auto const table = parse_toml(*text);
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
    for (auto const& file : files::read_dir(folder / "themes").value_or(std::vector<Path> {}))
        if (file.extension() == ".toml")
            check_theme_file(folder, file, found);

    auto const config = parse_toml(files::read_to_string(book_file).value_or("")).value_or(TomlTable {});
    if (auto const* overlay = toml_member<TomlTable>(config, "theme"))
        check_design_table(book_file.filename().string() + " [theme]", *overlay, found);
}

}
