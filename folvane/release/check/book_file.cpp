// What the book file says and nothing heeds: patterns that find no chapter, import settings without effect, a second book file.
#include "base/files.hpp"
#include "base/unicode.hpp"
#include "folvane/project/conflicted_copies.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/word_documents.hpp"
#include "folvane/release/check/areas.hpp"
#include "folvane/release/check/words.hpp"
#include "folvane/shown_path.hpp"

#include <algorithm>
#include <set>

namespace folvane::check {

namespace {

using import::docx::guess_keys;

// Not the usual ones of a book that names none: most of those find nothing.
std::vector<std::string> written_patterns(Project const& project)
{
    auto const* build = toml_member<TomlTable>(project.config, "build");
    // A single string is one pattern, an array is several. With neither, the list is empty and
    // check_manuscript_patterns reports no pattern at all.
    if (auto const* one = build ? toml_member<std::string>(*build, "manuscript") : nullptr)
        return { *one };
    auto const* several = build ? toml_member<TomlArray>(*build, "manuscript") : nullptr;
    return several ? string_list(*several) : std::vector<std::string> {};
}

bool matches_anything(Path const& folder, std::string const& pattern)
{
    // The pattern is tried as a plain name first, since as a pattern the brackets of "notes[1].md"
    // would stand for a choice of letters and miss that very file. Backslashes become slashes for
    // this test alone; the expansion below gets the pattern as it was written.
    if (files::is_file(folder / replace_all(pattern, "\\", "/"))) // "notes[1].md" may be the name of a file
        return true;
    // A pattern that can't be expanded counts as one that matches nothing, so it is reported and
    // not passed over.
    auto const matches = project::expand_manuscript_pattern(folder, pattern);
    return matches && !matches->empty();
}

// Looked up when [import] holds a key that it doesn't know. A key in this list gets a hint that
// names the right table; one that isn't gets the list of guesses.
constexpr std::string_view typography_keys[] = { "quotes", "spaces", "dashes", "ellipses", "typewriter_dashes", "guess_loose_hyphens" };

// Joins the keys of those guesses for which the caller's test holds, in the order of guess_keys.
// The test gets a pointer to a member of the settings, not a value, so it can be used with
// whichever settings the caller has. The text is empty if the test holds for none, and
// check_import_settings relies on that.
std::string guesses_where(auto const& holds)
{
    std::vector<std::string> keys;
    for (auto const& row : guess_keys)
        if (holds(row.guess))
            keys.emplace_back(row.key);
    return join(keys, ", ");
}

// A merge that two machines' texts were left in. A line of its own begins each place.
std::vector<std::string> lines_with_conflict_marks(Path const& file)
{
    std::vector<std::string> numbers;
    auto const text = files::read(file).value_or("");
    // The number goes up in the condition's first part, so lines without a mark are counted too
    // and the first line is 1. A mark on the third line gives "3".
    for (std::size_t number = 0; auto const line : lines_of(text))
        if (++number; line.starts_with("<<<<<<< "))
            numbers.push_back(std::to_string(number));
    // The opening marks count only if a closing mark begins some later line as well. A text that
    // merely shows an opening mark gives an empty list, and so does a file that can't be read.
    return text.contains("\n>>>>>>> ") ? numbers : std::vector<std::string> {};
}

// What somebody sorted into a folder of its own there, or wrote with another program. An author who names single chapters means no others.
std::vector<std::string> texts_left_out(Project const& project)
{
    auto const takes_all = [](std::string const& pattern) { return pattern.starts_with("manuscript/*."); };
    if (std::ranges::none_of(project::patterns_of(project), takes_all))
        return {};
    auto const chapters = project::manuscript_files(project).value_or(std::vector<Path> {});
    // Conflicted copies count as known although they are not in the book, because
    // check_manuscript_patterns reports them by themselves. Without them here, one file would be
    // told of twice.
    std::set<Path> known(chapters.begin(), chapters.end());
    for (auto const& copy : project::conflicted_copies(project))
        known.insert(copy.file);
    constexpr std::string_view formats[] = { ".md", ".markdown", ".mdown", ".txt", ".docx", ".doc", ".odt", ".rtf" };
    std::vector<std::string> names;
    // The endings are compared in lower case, so "Notes.DOCX" is found too. The test for a file
    // comes last and keeps out a folder that is called something like "old.txt".
    for (auto const& file : project::expand_manuscript_pattern(project.root, "manuscript/**/*.*").value_or(std::vector<Path> {}))
        if (std::ranges::find(formats, lower_case(file.extension().string())) != std::end(formats) && !known.contains(file) && files::is_file(file))
            names.push_back(shown_path(project.root, file));
    return names;
}

std::string hint_for_unknown(std::string const& key)
{
    if (std::ranges::find(typography_keys, key) != std::end(typography_keys))
        return key + " is a typography setting, and belongs under [typography].";
    // The test that holds for everything turns guesses_where into a list of all the guesses there
    // are.
    return filled("It turns nothing off. The guesses that can be turned off are {}.", guesses_where([](auto) { return true; }));
}

}

void check_manuscript_patterns(Project const& project, Findings& found)
{
    // Patterns that the project falls back on are not tested here, as written_patterns gives back
    // just what stands in the book file.
    for (auto const& pattern : written_patterns(project))
        if (!matches_anything(project.root, pattern))
            found.push_back({ Level::Error, "manuscript", filled("Nothing matches {}.", folvane::quoted(pattern)),
                "Whatever those files held is not in the book, and nothing else would have said so." });
    if (auto const names = texts_left_out(project); !names.empty())
        found.push_back({ Level::Note, "manuscript", // many an author keeps research there
            filled("{} in the folder “manuscript” {} not in the book: {}.", names.size() == 1 ? "One text" : std::to_string(names.size()) + " texts", names.size() == 1 ? "is" : "are", first_three(names)),
            filled("Its chapters are only the files that match {}. Put a chapter beside the others and save it in their format, or add a pattern for it to the book file, under [build].", project::manuscript_patterns(project)) });
    for (auto const& file : project::lost_manuscript_files(project))
        found.push_back({ Level::Error, "manuscript", filled("{} is a link to a file that isn't there, so it is not in the book.", shown_path(project.root, file)),
            "Put the file back, or take the link away." });
    for (auto const& [copy, original] : project::conflicted_copies(project))
        found.push_back({ Level::Warn, "manuscript",
            filled("{} is a copy of {}, so it is not in the book.", shown_path(project.root, copy), shown_path(project.root, original)),
            "Compare the two, take over what is missing, and throw the copy away. If it is a chapter of its own, give it a name of its own." });
    for (auto const& [file, other] : project::chapters_with_common_text(project))
        found.push_back({ Level::Warn, "manuscript", filled("{} has text of {}, and both are in the book.", shown_path(project.root, file), shown_path(project.root, other)),
            "If one is an older version of the other, take it out of the book." });
    // Only Markdown chapters are searched for marks. The file's shown name goes into the finding
    // twice: in the message, and as the source that the finding belongs to.
    for (auto const& file : project::manuscript_files(project).value_or(std::vector<Path> {}))
        if (auto const lines = project::is_markdown_file(file) ? lines_with_conflict_marks(file) : std::vector<std::string> {}; !lines.empty()) {
            auto const name = shown_path(project.root, file);
            found.push_back({ Level::Error, "manuscript",
                filled("{} has the marks of an unfinished merge in {} {}, and the words of both machines.", name, lines.size() == 1 ? "line" : "lines", join(lines, ", ")),
                "Keep what is right of each place, and take out the lines that begin with <<<<<<<, ======= and >>>>>>>.", name });
        }
}

// Pages that the program writes give way to the author's own, and with them what was typed for them.
void check_typed_pages(Project const& project, ir::Book const& book, Findings& found)
{
    using Kind = ir::SectionKind;
    constexpr std::pair<std::string_view, Kind::Known> texts[] = { { "dedication", Kind::Dedication }, { "rights_statement", Kind::Copyright }, { "disclaimer", Kind::Copyright }, { "colophon", Kind::Copyright } };
    auto const* frontmatter = toml_member<TomlTable>(project.config, "frontmatter");
    for (auto const& [key, kind] : texts) {
        auto const* text = frontmatter ? toml_member<std::string>(*frontmatter, key) : nullptr;
        // A section without a source doesn't count: there is no manuscript file that could have
        // taken the page over, and the message below needs its name.
        auto const page = std::ranges::find_if(book.sections, [&](ir::Section const& section) { return section.kind == kind && section.source; });
        // A key that is left out, or holds nothing but blanks, has no words to lose and gives no
        // finding.
        if (text && !trim(*text).empty() && page != book.sections.end())
            found.push_back({ Level::Warn, "manuscript", filled("What [frontmatter] says as {} is not in the book, because {} has that page.", folvane::quoted(key), *page->source),
                "Take it over into the chapter, and out of the book file.", *page->source });
    }
}

void check_import_settings(Project const& project, Findings& found)
{
    auto const* table = toml_member<TomlTable>(project.config, "import");
    if (!table)
        return;
    auto const settings = project::import_settings(project);
    // The key "from" is let through by name, before the settings are asked. For the others, a
    // setting that has no value under that key is one that doesn't exist.
    for (auto const& [key, value] : *table)
        if (key != "from" && !settings.get(key).has_value())
            found.push_back({ Level::Warn, "manuscript", filled("[import] has no setting called {}.", folvane::quoted(key)), hint_for_unknown(key) });

    // Asks the settings as they were read, not the table, so this names the guesses that are off
    // in effect. An unknown key reported above doesn't end the check, and both findings can come
    // from one table.
    auto const turned_off = guesses_where([&](auto guess) { return !(settings.*guess); });
    if (!turned_off.empty() && !reads_word_document(project))
        found.push_back({ Level::Note, "manuscript", filled("[import] turns off {}, which this book never guesses.", turned_off),
            "Those are guesses made reading a Word document, and this book's manuscript is not one and does not keep the one it was started from." });
}

void check_book_files(Path const& folder, Path const& book_file, Findings& found)
{
    std::vector<std::string> others;
    // Counts files by name: those ending in ".folvane", and "book.toml". If "a.folvane" is being
    // read and "b.folvane" and "book.toml" lie beside it, the last two are listed in one finding.
    for (auto const& entry : files::read_dir(folder).value_or(std::vector<Path> {}))
        if (auto const name = entry.filename(); name != book_file.filename() && (name.extension() == ".folvane" || name == "book.toml"))
            others.push_back(name.string());
    if (others.empty())
        return;
    found.push_back({ Level::Warn, "book",
        filled("This folder holds more than one file saying what the book is: Folvane is reading {}, and leaving {}.",
            book_file.filename().string(), join(others, ", ")),
        "Keep the one you are editing and move the rest out of the folder." });
}

}
