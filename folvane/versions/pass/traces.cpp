// What a pass leaves beside its record: its line, its document and its note.
#include "folvane/versions/pass.hpp"

#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/versions/pass/carried.hpp"

namespace folvane::pass {

namespace {

// None when there is no note; a failure for one that is there and can't be read, which must not be replaced.
Result<Texts> note_lines(vcs::Repo const& repo, Path const& note)
{
    auto const file = TRY(files::inside(vcs::repository_folder(repo), note));
    auto const text = files::exists(file) ? TRY(in_context("reading " + file.string(), files::read_to_string(file))) : "";
    auto const lines = lines_of(text);
    return Texts(lines.begin(), lines.end());
}

// Keeps as many of its lines, and puts these behind them.
Result<void> write_note(vcs::Repo const& repo, std::string_view name, std::size_t kept, Texts const& new_lines)
{
    auto const note = note_path(repo, name);
    // The old note is read even when none of its lines are kept, so one that can't be read ends
    // the writing here.
    auto lines = TRY(note_lines(repo, note));
    // This fills up as well as cuts. With no note there and two lines to keep, two empty lines go
    // in front, so the document's lines still get places 2 and 3, where read_note looks for them.
    lines.resize(kept);
    lines.insert(lines.end(), new_lines.begin(), new_lines.end());
    return files::write_inside(vcs::repository_folder(repo), note, join(lines, "\n") + "\n");
}

Path note_of_line(vcs::Repo const& repo, std::string const& line)
{
    // Only the last part of the line's name counts: a line "x/draft" has its note in
    // folvane/draft.pass.
    return vcs::repository_folder(repo) / "folvane" / (Path(line).filename().string() + ".pass");
}

void remove_note_file(vcs::Repo const& repo, Path const& note)
{
    if (auto const file = files::inside(vcs::repository_folder(repo), note))
        static_cast<void>(files::remove_file(*file));
}

}

Path document_path(Path const& book_folder, std::string_view name, std::string_view book_title)
{
    return book_folder / "review" / (project::slug_for_disk(book_title, "book") + "-" + slug_of(name) + ".docx");
}

Result<Path> review_document_path(Path const& book_folder, std::string_view document)
{
    // An empty name is refused along with those made of dots alone, since neither has another
    // character to find.
    if (document.find_first_of("/\\") != document.npos || document.find_first_not_of('.') == document.npos)
        return fail("Choose one of the documents in the review folder.");
    return book_folder / "review" / document;
}

std::uint64_t file_modified_ms(Path const& file) { return files::stamp(file) / 1'000'000; }

Path note_path(vcs::Repo const& repo, std::string_view name) { return note_of_line(repo, line_name(repo, name)); }

Result<void> note_pass_start(vcs::Repo const& repo, std::string_view name, NotedStart const& start)
{
    // Keeping no lines also drops what was noted of an earlier document, so read_note gives none
    // until note_document has run again.
    return in_context("noting the " + std::string(name) + " pass", write_note(repo, name, 0, { start.line, start.version }));
}

Result<void> note_document(vcs::Repo const& repo, std::string_view name, NotedDocument const& document)
{
    Texts lines { document.sent_at, std::to_string(document.modified) };
    // The waiting names have place 4 and the refused hash place 5, counted from 0. So a refused
    // hash needs the line before it, even an empty one.
    if (!document.waiting.empty() || !document.refused.empty())
        lines.push_back(join(document.waiting, "/"));
    if (!document.refused.empty())
        lines.push_back(document.refused);
    return in_context("noting the " + std::string(name) + " document", write_note(repo, name, 2, lines));
}

std::optional<NotedStart> note_first_line(vcs::Repo const& repo, std::string_view name) { return noted_start(repo, line_name(repo, name)); }

std::optional<NotedStart> noted_start(vcs::Repo const& repo, std::string const& line)
{
    // A note that can't be read counts as none here, while write_note fails on it.
    auto const lines = note_lines(repo, note_of_line(repo, line)).value_or(Texts {});
    if (lines.size() < 2 || lines[0].empty() || lines[1].empty()) // empty where a lost note was written anew
        return std::nullopt;
    return NotedStart { lines[0], lines[1], lines.size() > 2 ? lines[2] : "" };
}

std::optional<NotedDocument> read_note(vcs::Repo const& repo, std::string_view name)
{
    auto const lines = note_lines(repo, note_path(repo, name)).value_or(Texts {});
    if (lines.size() < 4)
        return std::nullopt;
    auto const has_sign = lines[3].starts_with('+');
    auto const modified = read_unsigned(std::string_view(lines[3]).substr(has_sign ? 1 : 0));
    if (!modified)
        return std::nullopt;
    NotedDocument document { .sent_at = lines[2], .modified = *modified, .refused = lines.size() > 5 ? lines[5] : "" };
    for (auto const name : split(lines.size() > 4 ? std::string_view(lines[4]) : "", "/")) {
        // An empty line at place 4, written only to hold the place, must not give a waiting name.
        if (!name.empty())
            document.waiting.emplace_back(name);
    }
    return document;
}

bool document_modified(Path const& book_folder, std::string_view document, std::uint64_t moment)
{
    // A blank name or a moment of 0 gives no without a look at the file. A file changed in the
    // very millisecond of the moment counts as unmodified.
    return !trim(document).empty() && moment != 0 && file_modified_ms(book_folder / "review" / document) > moment;
}

std::string held_by(Path const& file)
{
    auto const bytes = files::read(file);
    return bytes ? hex_16(fnv1a_64(*bytes)) : "";
}

bool holds_news(Path const& document, Pass const& record, NotedDocument const& noted)
{
    // An empty hash means that the document couldn't be read, which is no news. Neither is the
    // content that was refused, until the document has other bytes.
    auto const held = held_by(document);
    if (held.empty() || held == noted.refused)
        return false;
    // The hash decides where the record has one: a document saved again with the same bytes has a
    // later time but brings nothing new.
    if (!record.held.empty())
        return held != record.held;
    // Two steps up from the document must lead to the book's folder, so it has to lie directly in
    // "review".
    return document_modified(document.parent_path().parent_path(), document.filename().string(), noted.modified); // an older record
}

void remove_note(vcs::Repo const& repo, std::string_view name) { remove_note_file(repo, note_path(repo, name)); }

Result<void> close_pass(vcs::Repo const& repo, std::string_view name)
{
    auto const note = note_path(repo, name); // which follows from the line
    TRY(vcs::remove_line_of_work(repo, line_name(repo, name)));
    // A line that can't be removed ends the function above, so its note stays with it.
    remove_note_file(repo, note);
    return {};
}

}
