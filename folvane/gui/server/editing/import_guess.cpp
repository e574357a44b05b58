// Switches one guess of the Word reader. A book that was started from a document gets its chapters anew from it, as long as
// nobody has written in them.
#include "folvane/gui/server/editing.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/requests.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/new_book.hpp"
#include "folvane/project/word_documents.hpp"
#include "folvane/release/check.hpp"
#include "folvane/versions/vcs.hpp"

namespace folvane::gui::server {

namespace {

using project::ImportSettings;

// Settings come in by value, so the caller's own stay as they were and can be compared with the
// result. An unknown name leaves through the failure, which lists the keys of guess_keys, so a new
// guess appears in the message by itself.
Result<ImportSettings> with_guess(ImportSettings settings, std::string const& guess, bool on)
{
    if (project::set_import_setting(settings, guess, on))
        return settings;
    std::vector<std::string> names;
    for (auto const& known : import::docx::guess_keys)
        names.emplace_back(known.key);
    return fail("Folvane makes no guess called " + quoted(guess) + ". The ones that can be turned off are " + join(names, ", ") + ".");
}

// The reading that is compared with the disk and the reading that replaces it both come through
// here. If one skipped the step for stored pictures, chapters with pictures could differ from
// their files though nobody had touched them.
Result<project::ImportedSource> read_source(
    project::Project const& project, std::string const& name, std::string_view bytes, ImportSettings const& guesses, project::BookDetails const& book)
{
    auto source = TRY(project::import_source(name, bytes, { guesses, book }));
    project::point_at_stored_pictures(project.root, source.sections, source.pictures);
    return source;
}

// True when the folder and the map have the same names with the same bytes. Names in a folder are
// distinct, so equal counts and a match for each file leave no text without its file. With 12
// texts and 13 entries the answer is no, even if the 12 match. A folder that can't be read counts
// as empty.
bool holds_exactly(Path const& folder, std::map<std::string, std::string> const& texts)
{
    auto const files = files::read_dir(folder).value_or(std::vector<Path> {});
    auto const is_as_written = [&](Path const& file) {
        auto const text = texts.find(file.filename().string());
        return text != texts.end() && files::read(file) == text->second;
    };
    return files.size() == texts.size() && std::ranges::all_of(files, is_as_written);
}

// The book details stay with the reading, because the second reading must use the same ones.
// Otherwise a changed title could alter the chapters as well as the guess that was switched.
struct Reading {
    project::BookDetails book; // that it was made for
    project::ImportedSource source;
};

// Which lines are the document's title page depends on what the book is called. That may have changed since it started; the
// name of its file mostly hasn't. If no reading gives the chapters that are there, somebody has written in them.
Result<Reading> first_reading(project::Project const& project, std::string const& name, std::string_view bytes)
{
    auto const meta = TRY(project::read_metadata(project));
    auto const name_of_file = project.book_file.stem().string();
    // Where title and file name agree in letters and digits, the title is taken, since it has the
    // spacing and punctuation that a file name may lack. Where they differ, the file name stands
    // in for the earlier title.
    auto const first_title = letters_and_digits(name_of_file) == letters_and_digits(meta.title) ? meta.title : name_of_file;
    Reading reading;
    // Tried in order: the likely first title with the author, the same without an author, then the
    // present title. Each is read with the settings now stored, since those made the chapters on
    // disk. The first match ends the search. Without a match the last reading is returned, not an
    // error, and read_in_again finds the difference itself.
    for (auto const& [title, author] : { std::pair(first_title, meta.author), { first_title, std::string() }, { meta.title, meta.author } }) {
        reading.book = { .title = title, .author = author };
        reading.source = TRY(read_source(project, name, bytes, project::import_settings(project), reading.book));
        if (holds_exactly(project.root / "manuscript", project::imported_chapter_files(reading.source.sections)))
            break;
    }
    return reading;
}

// `how` is "with" or "without" and the guess, for the names of the versions. Nobody waits while these are recorded.
Result<Json> read_in_again(BookContext& context, project::Project const& project, ImportSettings const& settings, std::string const& how)
{
    // Dereferenced at once, so this may be called only for a book that has its starting document.
    // import_guess comes here after reads_word_document has said yes and has_word_chapter no.
    auto const document = *check::import_from(project);
    auto const name = document.filename().string();
    auto const bytes = TRY(in_context("reading " + document.string(), files::read(document)));
    auto const [book, as_read_in] = TRY(first_reading(project, name, bytes));
    auto const source = TRY(read_source(project, name, bytes, settings, book));
    // Opens the project anew at each call, so it judges the state of that moment. A build order
    // counts as a change just as an edited, added or removed chapter does.
    auto const check_is_untouched = [&]() -> Result<void> {
        if (!project::has_build_order(TRY(open_project(context))) && holds_exactly(project.root / "manuscript", project::imported_chapter_files(as_read_in.sections)))
            return {};
        return fail("The chapters have changed since " + name + " was read in, so reading it again would lose what was changed. Nothing was touched. "
            + "To have it read without this guess anyway, start a new book from " + name + ".");
    };
    // Asked here to refuse before any version is recorded, and again inside change_files, because
    // a chapter may have been saved in between.
    TRY(check_is_untouched());
    vcs::record_after_import(project.root, "Before reading " + name + " in again " + how, &context.editing);
    auto const done = TRY(change_files(context, [&](FileChanges& changes) -> Result<Json> {
        TRY(check_is_untouched());
        auto const chapters = TRY(project::write_imported_chapters(project.root, source.sections, changes));
        // Chapters and settings must change together. The next switch reads the document with the
        // stored settings and expects these very chapters; if the two disagreed, it would take the
        // book for edited and refuse.
        TRY(project::write_import_settings(project, settings));
        TRY(project::write_details(project.root, as_read_in.details, source.details));
        return Json { { "read_again", { { "chapters", chapters } } } };
    }));
    vcs::record_after_import(project.root, "Read " + name + " in again " + how, &context.editing);
    return done;
}

}

// The history lock is held from opening the project to the answer, so the settings that are
// compared are the ones that get replaced. An unknown guess is refused before the question whether
// the book reads Word at all.
Result<Json> import_guess(BookContext& context, Json const& body)
{
    auto const guess = text_field(body, "guess");
    auto const on = flag_field(body, "on", false);
    std::lock_guard const lock(context.history);
    auto const project = TRY(open_project(context));
    auto const old_settings = project::import_settings(project);
    auto const settings = TRY(with_guess(old_settings, guess, on));
    if (!check::reads_word_document(project))
        return fail("This book never makes that guess: it is made reading a Word document, "
                    "and this book neither is one nor kept the one it was started from.");

    // "next_build" stays the answer when only the settings are written: for a book with a Word
    // chapter, or when the switch already stood that way. Otherwise the chapters are made anew and
    // "done" becomes the object from read_in_again, so the page has to expect either a string or
    // an object.
    Json done = "next_build";
    if (check::has_word_chapter(project) || settings == old_settings)
        TRY(change_files(context, [&](FileChanges&) -> Result<Json> {
            TRY(project::write_import_settings(project, settings));
            return Json();
        }));
    else
        done = TRY(read_in_again(context, project, settings, (on ? "with " : "without ") + guess));
    auto const from = check::import_from(project);
    return Json { { "guess", guess }, { "on", on }, { "done", done }, { "from", from ? Json(from->filename().string()) : Json() } };
}

}
