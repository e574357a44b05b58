// The file reuse.toml.
#include "folvane/reuse.hpp"

#include "base/files.hpp"
#include "base/fill.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/tomledit.hpp"

#include <algorithm>

namespace folvane::reuse {

namespace {

constexpr std::string_view file_name = "reuse.toml";
constexpr std::string_view header = "# Pages this book borrows from another, and what they looked like\n"
                                    "# when they were taken. Written by `folvane borrow`.\n";

struct Field {
    std::string_view key;
    std::string Element::*member;
    bool is_needed;
};
// Reading and writing both walk this table, so a row added here serves both, and the order of the
// rows is the order in the file.
constexpr Field fields[] = {
    { "into", &Element::into, true },
    { "from", &Element::from, true },
    { "take", &Element::take, true },
    { "at", &Element::at, false },
    { "hash", &Element::hash, true },
    { "taken", &Element::taken, false },
};

Result<Element> read_element(TomlValue const& entry)
{
    auto const* table = std::get_if<TomlTable>(&entry.kind);
    if (!table)
        return fail("`element` is not a list of tables");
    Element element;
    // An absent key and one that holds something other than text get different messages. Without
    // `at` or `taken` the member just stays empty.
    for (auto const& [key, member, is_needed] : fields) {
        if (auto const* text = toml_member<std::string>(*table, key))
            element.*member = *text;
        else if (table->contains(key))
            return fail(filled("`{}` is not a text", key));
        else if (is_needed)
            return fail(filled("missing field `{}`", key));
    }
    return element;
}

Result<Record> read_record(std::string_view text)
{
    auto const table = TRY(parse_toml(text));
    Record record;
    // A file without any `element` is an empty record and no error, but a single faulty entry
    // fails the whole reading.
    if (!table.contains("element"))
        return record;
    auto const* entries = toml_member<TomlArray>(table, "element");
    if (!entries)
        return fail("`element` is not a list of tables");
    for (auto const& entry : *entries) {
        auto element = TRY(read_element(entry));
        record.push_back(std::move(element));
    }
    return record;
}

}

Result<Record> load_reuse(Path const& book_folder)
{
    auto const path = (book_folder / file_name).string();
    // No file means that nothing is borrowed. One that exists but cannot be read or parsed is an
    // error, so that it is not taken for an empty record.
    if (!files::exists(path))
        return Record {};
    auto const file = TRY(in_context("reading " + path, files::inside(book_folder, file_name)));
    auto const text = TRY(in_context("reading " + path, files::read_to_string(file)));
    return in_context(path + " is not something Folvane wrote", read_record(text));
}

Result<void> save_reuse(Path const& book_folder, FileChanges& changes, Record const& record)
{
    // An empty record takes the file away, and where there is none nothing is done.
    if (record.empty())
        return files::exists(book_folder / file_name) ? changes.remove(file_name) : Result<void> {};
    std::string text(header);
    for (auto const& element : record) {
        text += "\n[[element]]\n";
        // Optional fields are written even when they are empty, and read back as empty texts.
        for (auto const& field : fields)
            fill(text, "{} = {}\n", field.key, toml_text({ element.*field.member }));
    }
    return changes.write(file_name, text);
}

Result<Element> find_page(Record const& record, std::string_view into)
{
    // The text is compared exactly, and the caller gets a copy of the first match.
    auto const found = std::ranges::find(record, into, &Element::into);
    if (found == record.end())
        return fail(std::string(into) + " is not a page this book borrows");
    return *found;
}

}
