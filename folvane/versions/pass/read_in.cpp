// An editor's copy becomes a version on the pass's line, and its comments conversations.
#include "base/files.hpp"
#include "base/scratch_folder.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "folvane/versions/pass/carried.hpp"
#include "folvane/versions/pass/copy/line_up.hpp"
#include "folvane/versions/pass/reader.hpp"

#include <algorithm>

namespace folvane::pass {

namespace {

using import::docx::ImportedDocument;

// The pass's own first.
Result<std::vector<Pass>> all_records(Path const& book_folder, std::string_view name)
{
    // Callers take the front record for the pass itself and change it there. It is loaded by name,
    // so a failure to load it is told, and then its double is removed from the list before it goes
    // in front.
    auto own = TRY(load_pass(book_folder, name));
    auto records = TRY(list_passes(book_folder));
    std::erase_if(records, [&](Pass const& record) { return slug_of(record.name) == slug_of(name); });
    records.insert(records.begin(), std::move(own));
    return records;
}

// In the order of the text, changes first. The author may have marked the copy too.
Texts signatures_in(copy::LineUp const& line_up, std::vector<Pass> records)
{
    // The records come by value because bringing the comments in changes them. Here only the names
    // that come back are wanted; write_records does the same again on the records that are saved.
    Texts signatures;
    for (auto const& change : line_up.document.suggestions)
        signatures.emplace_back(trim(change.author));
    std::ranges::move(copy::bring_in(records, line_up), std::back_inserter(signatures));
    auto const author = trim(line_up.book.book.meta.author);
    std::erase_if(signatures, [&](std::string const& name) { return name.empty() || equals_ignoring_ascii_case(name, author); });
    return signatures;
}

// Gives the text as it stood before the editor's changes: inserted runs are left out, and deleted
// ones stay in. “It” + inserted “ never” + “ rained.” gives “It rained.” A paragraph that was
// wholly inserted still gives an empty text, so positions match those of the document.
Texts paragraphs_without_changes(ImportedDocument const& document)
{
    Texts paragraphs;
    for (auto const& paragraph : document.paragraphs) {
        auto& text = paragraphs.emplace_back();
        for (auto const& run : paragraph.runs)
            if (run.change != "ins")
                text += run.text;
    }
    return paragraphs;
}

// The name that the author typed goes on naming the editor: "Mara" signs as "Mara Lind".
void name_editor(Pass& record, std::string const& signature)
{
    if (trim(record.editor).empty())
        record.editor = signature;
    auto const is_known = [&](std::string_view name) { return equals_ignoring_ascii_case(trim(name), signature); };
    // Names are gathered without regard to case, so a second copy signed “mara lind” adds nothing
    // to “Mara Lind”. An empty signature is not kept.
    if (!signature.empty() && std::ranges::none_of(record.signs_as, is_known))
        record.signs_as.push_back(signature);
}

// Leaves the pass's record and the counts in the outcome.
Result<void> write_records(Path const& book_folder, copy::LineUp const& line_up, Texts const& signatures, std::vector<Pass> records,
    ReadInOutcome& outcome, FileChanges& changes)
{
    // The state before the comments come in is kept, so that of the other passes only the records
    // that really changed are saved. The pass's own is saved in any case.
    auto const before = records;
    copy::bring_in(records, line_up);
    auto& own = records.front();
    name_editor(own, signatures.empty() ? "" : signatures.front());
    own.read_in = utc_time_text(now());
    // These add up over all copies read in for the pass, while the outcome counts this copy alone.
    own.taken += outcome.accepted;
    own.left += outcome.left;
    for (std::size_t at = 0; at < records.size(); ++at) {
        if (at == 0 || records[at] != before[at])
            TRY(save_pass(book_folder, records[at], changes));
    }
    // Moving the record out has to wait until the loop has saved it, since own is the front of the
    // same list.
    outcome.record = std::move(own);
    return {};
}

// The folder goes along with the book because record_copy later makes the version from the files
// in it.
struct TheirBook {
    ScratchFolder folder;
    written_book::Shared book;
};

// Those of new chapters that an earlier copy had, and this one hasn't got.
Result<void> bring_pictures(vcs::Repo const& repo, std::string const& earlier, Path const& place, copy::LineUp const& line_up, Path const& book_folder)
{
    Texts pictures;
    for (auto const& chapter : line_up.chapters)
        if (chapter.kept && !chapter.chapter)
            ir::collect_picture_sources(*chapter.kept, pictures);
    std::erase_if(pictures, [&](std::string const& picture) {
        // Pictures with an absolute path, those whose path leads out of the book, and those
        // already there are dropped. “art/../../x.png” becomes “../x.png” and is left out.
        return Path(picture).is_absolute() || Path(picture).lexically_normal().generic_string().starts_with("..") || files::exists(book_folder / picture);
    });
    if (pictures.empty())
        return {};
    auto const scratch = TRY(scratch_folder("pass", "pictures"));
    TRY(vcs::write_version_files(repo, earlier, scratch.path(), { .book = place }));
    // A picture that the earlier copy hasn't got either is passed over without a failure.
    for (auto const& picture : pictures)
        if (files::exists(scratch.path() / picture))
            TRY(files::write_inside(book_folder, picture, TRY(files::read(scratch.path() / picture))));
    return {};
}

// The version that went out, with the editor's chapters in it. Some of them may be those of an earlier copy.
Result<TheirBook> write_their_book(project::Project const& project, vcs::Repo const& repo, std::string const& version, copy::LineUp const& line_up,
    std::string const& name, std::string const& earlier = "")
{
    auto scratch = TRY(scratch_folder("pass", "copy"));
    TRY(vcs::write_version_files(repo, version, scratch.path()));
    auto const place_now = vcs::place_in_versions(repo, project.root);
    // The book may have had another place in the repository when that version was made, so it is
    // opened where it was then.
    auto const place = TRY(vcs::place_of_book_then(repo, version, place_now));
    auto const open = [&] { return project::open(scratch.path() / place, project.book_file); };
    auto const theirs = TRY(in_context("reading the book as the " + name + " pass has it", open()));
    if (!earlier.empty())
        TRY(bring_pictures(repo, earlier, place_now, line_up, theirs.root));
    TRY(copy::write_document_sections(theirs, line_up));
    // The book is opened a second time because the chapters have been written to its files since.
    // What is returned is read from those files, so it agrees with the version made from the
    // folder.
    auto const written = TRY(in_context("re-reading the book after the " + name + " pass", open()));
    auto book = TRY(written_book::read(written));
    return TheirBook { std::move(scratch), std::move(book) };
}

// One that is taken back is taken back whole: a rewrite is a deletion and an insertion.
Decisions with_both_halves(Decisions decisions, ImportedDocument const& document)
{
    for (auto const& change : document.suggestions) {
        if (auto const decision = decisions.find(change.id); decision != decisions.end()) {
            // A half that has a decision of its own keeps it, since emplace doesn't overwrite. If
            // a rewrite consists of 4 and 5 and only 4 was decided, as false, then 5 becomes false
            // too.
            for (auto const& id : change.change_ids)
                decisions.emplace(id, decision->second);
        }
    }
    return decisions;
}

Result<ImportedDocument> read_copy(Path const& book_folder, Path const& path, Decisions const& decisions)
{
    auto const file = TRY(files::inside(book_folder, path));
    auto const read = [&](Decisions const& these) {
        return in_context("reading " + path.string(), import::docx::read_file(file, these, import::docx::no_guesses));
    };
    // The first read is made without decisions, because it has to show which changes belong
    // together before the decisions can be spread over both halves.
    auto document = TRY(read({}));
    if (decisions.empty())
        return document;
    auto decided = TRY(read(with_both_halves(decisions, document)));
    // The text is the decided one, but the list of changes is that of the first read. read_in
    // counts and takes signatures from it, so it has to name the changes that were decided as
    // well.
    decided.suggestions = std::move(document.suggestions);
    return decided;
}

// Of all passes, the reader's first.
Result<std::vector<Pass>> records_for(
    project::Project const& project, vcs::Repo const& repo, Pass const& asked, Reader const& reader, ReturnedCopy const& copy)
{
    auto records = TRY(all_records(project.root, reader.pass));
    auto& own = records.front();
    if (reader.is_new)
        own = record_for_new_reader(asked, reader, copy.signatures);
    // The old mark is kept only if there was one and it differs from the new.
    if (auto const earlier = std::exchange(own.held, copy.held); !earlier.empty() && earlier != own.held)
        own.held_before.push_back(earlier);
    // A copy that comes back to an earlier state must not stand in both places. If A was held and
    // B comes, B is held and A is among those before; if A comes again, A is held and only B is
    // left before.
    std::erase(own.held_before, own.held);
    // A new reader has no line yet: record_copy opens it later, so there is no tip to ask for.
    if (reader.is_new)
        return records;
    if (auto const noted = read_note(repo, reader.pass); noted && !noted->sent_at.empty())
        own.sent_at = noted->sent_at;
    // Set once, and only if the line has moved on from the version that went out. The tip is read
    // before this copy is recorded, so it is the version that stood there until now.
    if (auto const tip = TRY(vcs::resolve_version(repo, line_name(repo, reader.pass))); own.answers_to.empty() && tip != copy.start)
        own.answers_to = tip;
    return records;
}

// Gives the version. A new reader's line begins with the one that went out.
Result<std::string> record_copy(vcs::Repo const& repo, Pass const& asked, Reader const& reader, ReturnedCopy const& copy, Path const& folder)
{
    if (reader.is_new)
        TRY(open_for_new_reader(repo, asked, reader, copy.start));
    auto const recorded = vcs::record_folder_onto(repo, line_name(repo, reader.pass), std::string(copy_name_start) + reader.pass + " pass", folder);
    // A line opened just now is closed again if the copy couldn't be recorded on it. The result of
    // closing is dropped so that the failure told is that of the recording. A line that was there
    // before stays.
    if (!recorded && reader.is_new)
        static_cast<void>(close_pass(repo, reader.pass));
    return TRY(recorded).id;
}

}

// First the copy is read and laid over the version that went out, and then it is settled whose it
// is. Only after that are records saved and a version made, so a failure or a doubt before that
// point leaves without either.
Result<ReadInOutcome> read_in(project::Project const& project, vcs::Repo const& repo, Path const& path, std::string_view asked_name,
    Decisions const& decisions, WhoseCopy whose)
{
    auto const line = line_name(repo, asked_name);
    if (!files::exists(path))
        return fail(path.string() + " is not there");
    if (!vcs::has_line_of_work(repo, line))
        return fail("there is no pass called " + std::string(asked_name));
    if (vcs::current_line(repo) == line)
        return fail("you are standing on " + line + ". Move to your own draft before reading their copy in.");

    auto const asked = TRY(load_pass(project.root, asked_name));
    // What it holds is told before it is read: a word processor may still be writing.
    ReturnedCopy copy { .saved_as = whose == WhoseCopy::SavedInPlace ? path.filename().string() : "", .held = held_by(path), .start = TRY(version_that_went_out(repo, asked)) };
    copy.sent = TRY(written_book::at_version(repo, project, copy.start));
    auto const document = TRY(read_copy(project.root, path, decisions));
    auto const line_up = copy::line_up(*copy.sent, document);
    if (line_up.chapters.empty())
        return fail(path.string() + " has no chapters in it");
    auto const as_it_came = TRY(write_their_book(project, repo, copy.start, line_up, asked.name));
    copy.theirs = as_it_came.book;
    copy.unmarked = paragraphs_without_changes(document);
    copy.signatures = signatures_in(line_up, TRY(all_records(project.root, asked.name)));
    auto const reader = TRY(reader_of(project, repo, asked, copy, whose));
    // The record asked for goes back as it was loaded, with the doubt and no version.
    if (reader.doubt)
        return ReadInOutcome { .record = asked, .doubt = reader.doubt };

    // The last state known of this reader: the tip of their line, or the version that went out if
    // they are new.
    auto const latest = reader.is_new ? copy.start : TRY(vcs::resolve_version(repo, line_name(repo, reader.pass)));
    auto const before = TRY(written_book::at_version(repo, project, latest));
    auto records = TRY(records_for(project, repo, asked, reader, copy));
    auto& record = records.front();
    // Without an earlier copy there is nothing to complete this one from. Otherwise chapters that
    // it lacks may be taken from the book as the line last had it.
    auto const completed = latest == copy.start ? std::nullopt : copy::with_chapters_of(*before, line_up, record.comes_in_parts);
    // Once a reader's copies are known to come in parts, this stays so for later ones.
    record.comes_in_parts = record.comes_in_parts || completed;
    // Completed chapters need a second book, written afresh from the version that went out; the
    // latest version is given too, so that pictures of the added chapters can be fetched from it.
    auto const with_others = completed ? std::optional(TRY(write_their_book(project, repo, copy.start, *completed, asked.name, latest))) : std::nullopt;
    auto const& theirs = with_others ? *with_others : as_it_came;

    record.document = path.filename().string();
    ReadInOutcome outcome;
    // The difference is to the reader's last state and not to what was sent, so a second copy
    // tells only what is new since the first.
    outcome.delta = diff::delta(before->book, theirs.book->book);
    // A change counts as left only if it was decided as false; one without a decision counts as
    // accepted. With five changes, one decided false and one true, 1 is left and 4 are accepted.
    for (auto const& change : document.suggestions)
        ++(decisions.contains(change.id) && !decisions.at(change.id) ? outcome.left : outcome.accepted);

    FileChanges changes(project.root);
    TRY(write_records(project.root, line_up, copy.signatures, std::move(records), outcome, changes));
    // The version is made between saving the records and keeping the changes. If it fails, the
    // function returns before keep is reached.
    outcome.version = TRY(record_copy(repo, asked, reader, copy, theirs.folder.path()));
    written_book::keep_version(project, outcome.version, theirs.book);
    changes.keep();
    // The answers are carried over to this copy now, or whenever they are next asked for.
    if (auto const caught_up = record_decisions(project, repo, reader.pass, {}, std::nullopt))
        outcome.record = *caught_up;
    return outcome;
}

}
