#include "folvane/project/new_book.hpp"

#include "base/carried.hpp"
#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/tomledit.hpp"
#include "folvane/versions/vcs.hpp"

#include <algorithm>

namespace folvane::project {

namespace {

std::string book_file_text(std::string_view title, std::string_view author)
{
    auto name = trim(author).empty() ? "Your Name" : trim(author);
    auto text = replace_all(carried_file("new_book/book.toml").value(), "\"{author}\"", toml_text({ std::string(name) }));
    return replace_all(text, "\"{title}\"", toml_text({ std::string(title) }));
}

// A book without a history is still a book, so nothing here is reported.
void start_history(Path const& folder)
{
    if (auto repo = vcs::init_repository(folder))
        static_cast<void>(vcs::record_version(*repo, "Started the book"));
}

// Names that Windows keeps for devices, whatever follows them.
bool is_reserved(std::string_view name)
{
    auto upper = upper_case(name);
    if (upper.size() == 4 && upper[3] >= '1' && upper[3] <= '9')
        return upper.starts_with("COM") || upper.starts_with("LPT");
    return upper == "CON" || upper == "PRN" || upper == "AUX" || upper == "NUL";
}

}

Result<void> create_book(Path const& folder, std::string_view title, std::string_view author)
{
    if (auto entries = files::read_dir(folder); entries && !entries->empty())
        return fail(folder.string() + " already exists and is not empty");
    auto manuscript = folder / "manuscript";
    TRY(in_context("creating " + manuscript.string(), files::create_dir_all(manuscript)));

    std::pair<Path, std::string> const texts[] = {
        { folder / book_file_name(title), book_file_text(title, author) },
        { manuscript / "01-chapter-one.md", std::string(carried_file("new_book/01-chapter-one.md").value()) },
        { folder / ".gitignore", "build/\nreview/\n" },
    };
    for (auto const& [file, text] : texts)
        TRY(in_context("writing " + file.string(), files::write(file, text)));
    start_history(folder);
    return {};
}

std::string book_file_name(std::string_view title)
{
    constexpr std::size_t longest = 112; // bytes
    constexpr std::string_view unsafe = "\"*/:<>?\\|";

    std::string name(title);
    std::ranges::replace_if(
        name, [&](char c) { return unsafe.find(c) != std::string_view::npos || static_cast<unsigned char>(c) <= ' '; }, ' ');
    while (name.find("  ") != std::string::npos)
        name = replace_all(name, "  ", " ");
    auto kept = trim(name);
    kept.remove_prefix(std::min(kept.find_first_not_of('.'), kept.size()));
    kept = trim(kept);
    while (kept.size() > longest) {
        auto end = kept.size();
        previous_character(kept, end);
        kept = trim_end(kept.substr(0, end));
    }

    if (kept.empty())
        kept = "Book";
    return std::string(kept) + (is_reserved(kept) ? " (book).folvane" : ".folvane");
}

Result<std::size_t> start_book(Path const& folder, std::string_view title, std::string_view author, std::optional<StartingDocument> document, KeepDocument keep)
{
    TRY(create_book(folder, title, author));
    if (!document)
        return 0;

    auto& sections = document->content.sections;
    TRY(store_imported_pictures(folder, sections, document->content.pictures));
    if (!trim(author).empty())
        document->content.details.author.clear(); // the book has it
    TRY(write_details(folder, { .language = "en" }, document->content.details));
    FileChanges changes(folder);
    auto chapters = TRY(write_imported_chapters(folder, sections, changes));
    changes.keep();
    if (keep == KeepDocument::Yes)
        TRY(keep_imported_source(folder, document->name, document->bytes));
    vcs::record_after_import(folder, "First draft");
    return chapters;
}

Result<void> write_details(Path const& book_folder, BookDetails const& before, BookDetails const& details)
{
    struct Field {
        std::string_view table, key;
        std::optional<std::string> BookDetails::*value;
    };
    constexpr Field fields[] = {
        { "book", "language", &BookDetails::language },
        { "book", "subtitle", &BookDetails::subtitle },
        { "book", "isbn", &BookDetails::isbn },
        { "book", "copyright_year", &BookDetails::copyright_year },
        { "book", "copyright_holder", &BookDetails::copyright_holder },
        { "frontmatter", "dedication", &BookDetails::dedication },
        { "frontmatter", "rights_statement", &BookDetails::rights_statement },
        { "frontmatter", "disclaimer", &BookDetails::disclaimer },
        { "frontmatter", "colophon", &BookDetails::colophon },
    };
    auto const project = TRY(open(book_folder));
    for (std::string_view const table : { "book", "frontmatter" }) {
        auto const* written = toml_member<TomlTable>(project.config, table);
        TomlEdits edits;
        if (table == "book" && details.author != before.author)
            edits["author"] = TomlValue { details.author };
        for (auto const& [in_table, key, value] : fields) {
            auto const now = written ? optional_text(*written, key) : std::nullopt;
            if (in_table == table && details.*value != before.*value && now == before.*value)
                edits[std::string(key)] = details.*value ? std::optional(TomlValue { *(details.*value) }) : std::nullopt;
        }
        if (!edits.empty())
            TRY(edit_toml_file(project.book_file, table, edits));
    }
    return {};
}

}
