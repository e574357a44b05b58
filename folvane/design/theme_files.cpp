/*
 * Makes and changes the theme files that belong to a book. editable_theme_file comes first: it
 * gives the path of the book's own file, copying the built-in style if there is none yet, and
 * write_theme_key then edits a single key in such a file. For a design under a new name,
 * style_slug makes the file name and save_theme_as the text; both build on slug_words, so the two
 * names come from the same words.
 */
#include "folvane/design.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::design {

namespace {

std::string copy_header(std::string_view name)
{
    return "# " + std::string(name) + ", copied from the theme bundled with Folvane so this book can change it.\n"
                                      "# Folvane prefers a theme file in the project over the bundled one of the same name.\n"
                                      "# It is an ordinary theme file: keep it in version control, diff it, send it to somebody else.\n"
                                      "\n";
}

// A book that came from somebody else may name a file anywhere; what is changed here must lie in the book.
bool stays_in_folder(std::filesystem::path const& name)
{
    // Once normalised, a relative path can have “..” only at its front, so looking at the first
    // part is enough: “a/../b” becomes “b” and stays, “a/../../b” becomes “../b” and doesn't.
    auto plain = name.lexically_normal();
    return plain.is_relative() && !plain.empty() && *plain.begin() != "..";
}

std::vector<std::string> slug_words(std::string_view name)
{
    auto slug = lower_case(trim(name));
    // Works byte by byte, so a letter outside a to z splits a word: “Café Noir 2” gives caf, noir
    // and 2.
    for (auto& c : slug)
        if (!((c >= 'a' && c <= 'z') || (c >= '0' && c <= '9')))
            c = ' ';
    std::vector<std::string> words;
    for (auto word : words_of(slug))
        words.emplace_back(word);
    return words;
}

bool is_name_line(std::string_view line)
{
    auto equals = line.find('=');
    return equals != std::string_view::npos && trim(line.substr(0, equals)) == "name";
}

}

Result<EditableTheme> editable_theme_file(std::filesystem::path const& book_folder, std::string_view name)
{
    auto file_name = std::string(name) + ".toml";
    auto file = book_folder / "themes" / file_name;
    auto in_book = stays_in_folder(file_name);
    if (in_book)
        TRY(files::inside(book_folder, std::filesystem::path("themes") / file_name));
    // An existing file is returned before the built-in styles are asked, so it may have a name
    // that no built-in style has, and it is not overwritten.
    if (in_book && files::exists(file))
        return EditableTheme { .file = file, .copied = false };

    auto text = theme::builtin_text(name);
    if (!in_book || !text)
        return fail("this book's theme is " + std::string(name) + ", which is not one of the themes Folvane ships. Point `build.theme` at a theme file in the project and its settings can be edited here.");
    TRY(in_context("making " + file.parent_path().string(), files::create_dir_all(file.parent_path())));
    TRY(in_context("writing " + file.string(), files::write(file, copy_header(name) + std::string(*text))));
    return EditableTheme { .file = file, .copied = true };
}

Result<void> write_theme_key(std::filesystem::path const& file, std::string_view key, std::optional<TomlValue> value)
{
    // Split at the first dot: “page.trim” is trim in the table [page].
    auto dot = key.find('.');
    if (dot == std::string_view::npos)
        return fail(std::string(key) + " is not a dotted theme key");
    return edit_toml_file(file, key.substr(0, dot), { { std::string(key.substr(dot + 1)), std::move(value) } });
}

std::optional<TomlValue> builtin_theme_value(std::string_view name, std::string_view key)
{
    // An unknown style reads as an empty table and so has no value, the same as a key that the
    // style doesn't state.
    TomlValue const style { parse_toml(theme::builtin_text(name).value_or("")).value_or(TomlTable {}) };
    auto const* value = theme::value_at_path(style, key);
    return value ? std::optional(*value) : std::nullopt;
}

Result<std::string> style_slug(std::string_view name)
{
    auto slug = join(slug_words(name), "-");
    if (slug.empty())
        return fail("a design needs a name");
    if (theme::builtin_text(slug))
        return fail(slug + " is the name of a style Folvane ships. Built-in styles stay as they are — give this one a name of its own.");
    return slug;
}

std::string save_theme_as(std::string_view text, std::string_view name)
{
    auto words = slug_words(name);
    // The words hold only small letters and digits, so the first byte is a whole character: “my
    // large print” becomes “My Large Print”.
    for (auto& word : words)
        word.replace(0, 1, upper_case(word.substr(0, 1)));
    auto name_line = "name = " + toml_text({ join(words, " ") });

    // Below the first header a "name" is something else's.
    auto lines = lines_of(text);
    auto first_header = std::ranges::find_if(lines, [](auto line) { return trim_start(line).starts_with('['); });
    auto old_line = std::find_if(lines.begin(), first_header, is_name_line);
    // Without a name line above the first header, the new one goes to the very top, where no table
    // has begun yet.
    if (old_line == first_header)
        lines.insert(lines.begin(), name_line);
    else
        *old_line = name_line;

    std::string saved;
    for (auto line : lines)
        saved += std::string(line) + "\n";
    return saved;
}

}
