// What a shop asks to know of a book.
#include "base/files.hpp"
#include "folvane/contributors.hpp"
#include "folvane/import/text_language.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/render/epub.hpp"

#include <algorithm>
#include <unicode/locid.h>

namespace folvane::check {

namespace {

// "en", "en-GB"
bool is_language_code(std::string_view language)
{
    // Exactly two letters, all within the range given. Small and capital letters are told apart,
    // so "en-gb" and "EN" are refused.
    auto const is_two_of = [](std::string_view piece, char first, char last) {
        return piece.size() == 2 && std::ranges::all_of(piece, [&](char letter) { return letter >= first && letter <= last; });
    };
    // Takes one piece or two, and the number of pieces is tested before any is read. "eng" fails
    // for its length, "en-GB-x" for its three pieces.
    auto const pieces = split(language, "-");
    return (pieces.size() == 1 || (pieces.size() == 2 && is_two_of(pieces[1], 'A', 'Z'))) && is_two_of(pieces[0], 'a', 'z');
}

std::string language_name(std::string const& tag)
{
    icu::UnicodeString name;
    std::string written;
    // Only the language is named, and in English: "en-GB" gives "English". toUTF8String appends to
    // written and hands it back.
    return icu::Locale(tag.c_str()).getDisplayLanguage(icu::Locale::getEnglish(), name).toUTF8String(written);
}

bool passes_checksum(std::string_view isbn)
{
    constexpr int x = 10;
    std::vector<int> digits;
    // Hyphens, spaces and other characters are passed over, so an ISBN may be written with or
    // without them.
    for (auto const character : isbn) {
        if (character >= '0' && character <= '9')
            digits.push_back(character - '0');
        else if (character == 'x' || character == 'X')
            digits.push_back(x);
    }
    auto const is_short = digits.size() == 10;
    if (!is_short && digits.size() != 13)
        return false;

    int sum = 0;
    // Ten digits are weighted 10 down to 1 and must sum to a multiple of 11; thirteen are weighted
    // 1 and 3 in turn, for a multiple of 10. For 0-306-40615-2 the sum is 132, which is 12 times
    // 11. For 978-0-306-40615-7 it is 100.
    for (int place = 0; place < std::ssize(digits); ++place)
        sum += digits[place] * (is_short ? 10 - place : 1 + place % 2 * 2);
    return sum % (is_short ? 11 : 10) == 0;
}

}

// A new book says "Your Name", and one that names nobody is by "Anonymous". An author may also go by that.
static bool has_author(ir::Metadata const& meta, Path const& book_file)
{
    if (!meta.authors.empty())
        return true;
    if (meta.author != "Anonymous")
        return !trim(meta.author).empty() && meta.author != "Your Name";
    // "Anonymous" in the metadata doesn't tell whether anyone wrote it, so the book's file is read
    // again to see if it has an author under [book]. A file that can't be read or parsed counts as
    // an empty table, and so as naming nobody.
    auto const config = parse_toml(files::read_to_string(book_file).value_or("")).value_or(TomlTable {});
    auto const* book = toml_member<TomlTable>(config, "book");
    return book && toml_member<std::string>(*book, "author");
}

void check_metadata(ir::Metadata const& meta, Path const& book_file, Findings& found)
{
    // Each fault adds its own error and the checks go on, so one run can report title, author,
    // language and ISBN together.
    auto const error = [&](std::string message, std::string hint) { found.push_back({ Level::Error, "metadata", message, hint }); };
    if (meta.title.empty() || meta.title == "Untitled")
        error("The book has no title.", "Set title under [book] in the book's file.");
    if (!has_author(meta, book_file))
        error("The book has no author.", "Set author under [book] in the book's file.");
    if (!is_language_code(meta.language))
        error(filled("Language {} is not a BCP-47 code.", quoted(meta.language)), "Use e.g. 'en', 'en-GB', 'fr'.");
    // A book without an ISBN is fine; only one that is given has to pass.
    if (meta.isbn && !passes_checksum(*meta.isbn))
        error(filled("ISBN {} fails checksum.", quoted(*meta.isbn)), "Check the digits, or remove it for an ebook-only release.");
    if (!meta.description)
        found.push_back({ Level::Note, "metadata", "No description set.", "Stores use it for the book's detail page." });
}

// A book that was begun blank says English.
void check_language(ir::Book const& book, Findings& found)
{
    // A malformed code is already an error in check_metadata, and a language can't be compared
    // with it. Empty text then stands for nothing to report.
    auto const read = is_language_code(book.meta.language) ? import::other_language(book) : "";
    if (read.empty())
        return;
    auto const said = language_name(book.meta.language);
    // The message names both languages in English, but the hint quotes the code that was read,
    // since that is what the author has to enter.
    found.push_back({ Level::Warn, "metadata", filled("The chapters read as {}, but the book's language is {}.", language_name(read), said),
        filled("Its words are divided as {} ones, and shops list it as {}. Write {} as “Language” in the book's details.", said, said, quoted(read)) });
}

void check_contributors(ir::Metadata const& meta, Findings& found)
{
    // One warning for each person whose role has no relator code, with the known roles in the hint
    // so that the author can pick one.
    for (auto const& [name, role] : meta.contributors) {
        if (contributors::relator_code(role))
            continue;
        found.push_back({ Level::Warn, "metadata", filled("{} is credited as {}, which Folvane does not know.", name, quoted(role)),
            filled("The name reaches the title page and not the book's metadata, so no catalogue will read it. Known roles: {}.",
                join(contributors::known_roles(), ", ")) });
    }
}

}
