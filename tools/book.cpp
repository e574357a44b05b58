// Reads designs and book folders, changes single settings and starts books by hand:
//   book design STYLE [KEY]      the merged design of a style, or one of its values
//   book set FILE KEY VALUE      sets "book.title" and the like in a TOML file; what doesn't read as TOML is a text
//   book outline FOLDER          the sections that a book consists of
//   book new FOLDER TITLE [AUTHOR [DOCUMENT]]
#include "base/apart.hpp"
#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/design.hpp"
#include "folvane/project.hpp"
#include "folvane/project/new_book.hpp"
#include "folvane/tomledit.hpp"

#include <iostream>

using namespace folvane;

namespace {

using Arguments = std::vector<std::string>;

// Tables are walked recursively and their names joined with dots, so a title in the table book is
// printed as book.title. The empty key stands for the root and keeps a dot from leading the line.
// Whatever is not a table, a list included, is printed as one value, and an empty table prints
// nothing.
void print_values(TomlValue const& value, std::string const& key)
{
    if (auto const* table = std::get_if<TomlTable>(&value.kind))
        for (auto const& [name, member] : *table)
            print_values(member, key.empty() ? name : key + "." + name);
    else
        std::cout << key << " = " << toml_text(value) << "\n";
}

Result<void> print_design(Arguments const& arguments)
{
    auto design = TRY(theme::load(arguments.at(0)));
    if (arguments.size() == 1) {
        print_values(design, "");
        return {};
    }
    // The whole dotted key goes to the lookup, so a key as print_values shows it names a value
    // here.
    auto const* value = theme::lookup(design, arguments[1]);
    if (!value)
        return fail("This design has no " + arguments[1] + ".");
    std::cout << design::value_text(value) << "\n";
    return {};
}

TomlValue typed_value(std::string const& text)
{
    // The text is tried as the right side of an assignment: 12 becomes a number and true a truth
    // value, while plain words don't parse and stay a text. A text with a line break in it could
    // bring in further keys; then the size is not 1, and the whole text is kept as it came.
    auto parsed = parse_toml("value = " + text);
    return parsed && parsed->size() == 1 ? parsed->at("value") : TomlValue { text };
}

Result<void> set_value(Arguments const& arguments)
{
    auto const& key = arguments.at(1);
    // The last dot parts table and key, so a.b.c sets c in the table a.b.
    auto dot = key.rfind('.');
    if (dot == std::string::npos)
        return fail("Name the table too, as in book.title.");
    return edit_toml_file(arguments[0], key.substr(0, dot), { { key.substr(dot + 1), typed_value(arguments.at(2)) } });
}

Result<void> print_outline(Arguments const& arguments)
{
    auto project = TRY(project::open(arguments.at(0)));
    auto book = TRY(project::load_book(project));
    for (auto const& section : book.sections) {
        std::cout << section.kind.name() << (section.number ? " " + std::to_string(*section.number) : "") << " #" << section.id;
        if (section.title)
            std::cout << " “" << *section.title << "”";
        std::cout << ", " << ir::count_words(section.blocks) << " words" << (section.source ? ", " + *section.source : "") << "\n";
    }
    return {};
}

Result<void> start_book(Arguments const& arguments)
{
    // Author and document may be left out on the command line. They read as empty here, so the
    // lines below need no test of the count.
    auto argument = [&](std::size_t i) { return i < arguments.size() ? arguments[i] : std::string(); };
    auto const folder = argument(0), title = argument(1), author = argument(2), file = argument(3);
    std::optional<project::StartingDocument> document;
    if (!file.empty()) {
        auto bytes = TRY(in_context("reading " + file, files::read(file)));
        // The importer gets the document's own folder, which is notes for notes/draft.md. It has
        // to run before the next line, which moves the bytes away.
        auto content = TRY(project::import_source(file, bytes, { .book = { .title = title, .author = author }, .folder = std::filesystem::path(file).parent_path() }));
        document = { .name = file, .bytes = std::move(bytes), .content = std::move(content) };
    }
    auto chapters = TRY(project::start_book(folder, title, author, std::move(document), project::KeepDocument::Yes));
    std::cout << "Started " << folder << " with " << chapters << " chapters from a document.\n";
    return {};
}

// The limits fewest and most count the arguments after the command's name. The functions index
// their arguments on the strength of these limits, so a function that reads one more needs its row
// in the table changed too.
struct Command {
    std::string_view name, usage;
    std::size_t fewest, most;
    Result<void> (*run)(Arguments const& arguments);
};
constexpr Command commands[] = {
    { "design", "STYLE [KEY]", 1, 2, print_design },
    { "set", "FILE KEY VALUE", 3, 3, set_value },
    { "outline", "FOLDER", 1, 1, print_outline },
    { "new", "FOLDER TITLE [AUTHOR [DOCUMENT]]", 2, 4, start_book },
};

}

int main(int count, char** values)
{
    folvane::apart::start();
    Arguments arguments(values + 1, values + count);
    for (auto const& [name, usage, fewest, most, run] : commands) {
        // The test for emptiness must come first: without arguments there is no first one to
        // compare, and the unsigned size less 1 would wrap round. A wrong count is treated like an
        // unknown name and ends at the usage with exit code 2, whereas a command that fails gives
        // 1.
        if (arguments.empty() || arguments[0] != name || arguments.size() - 1 < fewest || arguments.size() - 1 > most)
            continue;
        auto done = run({ arguments.begin() + 1, arguments.end() });
        if (!done)
            std::cerr << full_text(done.error()) << "\n";
        return done ? 0 : 1;
    }
    for (auto const& command : commands)
        std::cerr << "book " << command.name << " " << command.usage << "\n";
    return 2;
}
