// Sending the book out to an editor, and giving that up.
#include "base/files.hpp"
#include "base/text.hpp"
#include "base/time.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/versions/pass/carried.hpp"

#include <algorithm>

namespace folvane::pass {

namespace {

using render::docx::DocxQuery;

// Spaces around a name and the case of ASCII letters make no difference, as names are typed by
// hand in several places.
bool is_among(Texts const& names, std::string_view name)
{
    return std::ranges::any_of(names, [&](std::string const& known) { return equals_ignoring_ascii_case(trim(known), trim(name)); });
}

// Whose conversations travel, by all names that this editor goes by. None: everybody's. With another pass out, a document for
// nobody takes nobody's.
std::optional<Texts> readers(vcs::Repo const& repo, Sending const& sending, std::vector<Pass> const& records)
{
    // No list and an empty list differ: is_for lets everything through without a list, but with an
    // empty one just the conversations that carry no editor’s name.
    if (!sending.editor)
        return open_passes(repo).value_or(Texts {}).empty() ? std::nullopt : std::optional<Texts>(Texts {});
    Texts names { *sending.editor };
    for (auto const& record : records) {
        // A record belongs to this editor if its editor is already among the names, or if the name
        // asked for is one that its editor signs with. The names grow as the loop runs, so what
        // one record adds can match a later one.
        if (trim(record.editor).empty() || !(is_among(names, record.editor) || is_among(record.signs_as, *sending.editor)))
            continue;
        names.push_back(record.editor);
        std::ranges::copy(record.signs_as, std::back_inserter(names));
    }
    return names;
}

// A note is the author’s own, so it goes by the editor of the record it is filed in; a question
// goes by whoever asked it. Without a name on it, it is for any reader.
bool is_for(std::optional<Texts> const& readers, Query const& query, Pass const& filed_in)
{
    auto const editor = trim(query.is_note() ? filed_in.editor : query.author);
    return !readers || editor.empty() || is_among(*readers, editor);
}

// What the editor is to read of a conversation. The author's turns count as sent from here on.
std::vector<DocxQuery::Turn> take_turns(Query& query, std::string const& author)
{
    // Builds the turns in three steps: the author’s unsent messages, the question in front of
    // them, or the question alone if it still waits. An empty result means that the conversation
    // does not travel this time.
    auto const asker = trim(query.author).empty() ? "Your editor" : std::string(trim(query.author));
    std::vector<DocxQuery::Turn> turns;
    for (auto& message : query.messages) {
        // The exchange marks the message and tells whether it was marked before, so a message goes
        // out once. It stands behind the test for mine, which keeps the editor’s messages
        // unmarked.
        if (message.mine && !std::exchange(message.sent, true))
            turns.push_back({ author, message.text });
    }
    // An answer needs its question above it to make sense. A note has no question.
    if (!turns.empty() && !query.is_note())
        turns.insert(turns.begin(), { asker, query.text });
    // Nothing new from the author, but the question is open: it goes again, with words in front
    // that say so. One that is answered and already sent stays at home.
    if (turns.empty() && query.is_unanswered())
        turns.push_back({ asker, std::string(still_open) + query.text });
    return turns;
}

// What one sending carries. The records hold marks that exist in memory alone until the caller
// saves them.
struct Conversations {
    std::vector<DocxQuery> carried = {};
    std::vector<Pass> changed_records = {};
    std::uint64_t answers = 0;
};

Result<Conversations> conversations_for(project::Project const& project, vcs::Repo const& repo, Sending const& sending, std::string const& author)
{
    auto const typography = import::typography::settings(project.config);
    auto records = TRY(list_passes(project.root));
    auto const reader = readers(repo, sending, records);
    Conversations conversations;
    for (auto& record : records) {
        // Kept to tell afterwards whether take_turns or stands_in changed anything, so that
        // untouched records are not written again.
        auto const before = record;
        for (auto& query : record.queries) {
            auto turns = is_for(reader, query, record) ? take_turns(query, author) : std::vector<DocxQuery::Turn> {};
            // stands_in says which pass’s document a conversation is in. The name may serve a
            // second time, and then the new document lacks this one, so the old mark must go.
            // Marks of other passes stay.
            if (turns.empty() && query.stands_in == slug_of(sending.name)) // in the document of an earlier round
                query.stands_in.clear();
            if (turns.empty())
                continue;
            query.stands_in = slug_of(sending.name);
            // Counts conversations, not messages: two new messages under one question make one
            // answer, and a question merely repeated makes none. It must be asked before the turns
            // are moved away below.
            if (std::ranges::find(turns, author, &DocxQuery::Turn::who) != turns.end())
                ++conversations.answers;
            conversations.carried.push_back(place_of(query, typography));
            conversations.carried.back().turns = std::move(turns);
        }
        if (record != before)
            conversations.changed_records.push_back(std::move(record));
    }
    return conversations;
}

// No two have the same time: it shows whose pass a line is, and whose a version began.
std::string time_of_sending(vcs::Repo const& repo, std::string const& earlier)
{
    auto const lines = vcs::lines_of_work(repo).value_or(Texts {});
    // The times noted for the lines here are compared as text, in the form in which they are
    // stored.
    auto const is_taken = [&](std::string const& time) {
        return std::ranges::any_of(lines, [&](std::string const& line) { return noted_start(repo, line).value_or(NotedStart {}).sent_at == time; });
    };
    // The clock may have been set back since the last round. With an earlier time of 10:00:05 and
    // a clock at 10:00:03 this begins at 10:00:06, and if another pass has that, the loop goes on
    // to 10:00:07.
    auto const last = read_utc_time(earlier);
    auto time = last ? std::max(now(), *last + std::chrono::seconds(1)) : now();
    while (is_taken(utc_time_text(time)))
        time += std::chrono::seconds(1);
    return utc_time_text(time);
}

// Gives the time when it went out.
Result<std::string> fill_record(
    project::Project const& project, vcs::Repo const& repo, Sending const& sending, std::string const& draft, Path const& document, FileChanges& changes)
{
    // The record may hold conversations of an earlier round, so it is loaded and altered, not made
    // anew.
    auto record = TRY(load_pass(project.root, sending.name));
    // A name may serve twice. What was answered in the first round says nothing about the second.
    record.decisions.clear();
    record.answered.clear();
    record.answers_to.clear();
    record.draft = draft;
    record.name = sending.name;
    record.document = document.filename().string();
    // The document must be written by now, which is why send_out calls this after write_pass_docx.
    record.held = held_by(document);
    record.held_before.clear();
    record.comes_in_parts = false;
    record.sent_at = time_of_sending(repo, record.sent_at);
    // The names that an editor signs with outlast a change between them. If the record’s editor
    // also signs as “A. Reader”, sending to “A. Reader” keeps the list, while a name not on it
    // clears it. Without an editor given, the one in the record stays.
    if (sending.editor && !equals_ignoring_ascii_case(trim(*sending.editor), trim(record.editor))) {
        if (!is_among(record.signs_as, *sending.editor))
            record.signs_as.clear(); // somebody else
        record.editor = *sending.editor;
    }
    // A blank text leaves what an earlier round said.
    if (!trim(sending.about).empty())
        record.about = trim(sending.about);
    // The chapters that belong to the book at this sending, by file name without folder.
    auto const files = TRY(project::manuscript_files(project));
    record.covered.clear();
    for (auto const& file : files)
        record.covered.push_back(file.filename().string());
    TRY(save_pass(project.root, record, changes));
    return record.sent_at;
}

// The files for the version and the sections for the document, taken under one lock.
struct BookOfToday {
    vcs::Snapshot files;
    std::vector<ir::Section> sections;
};

// The editor's copy will be compared with the version. So both hold the same words, whatever the author writes meanwhile.
Result<BookOfToday> book_of_today(project::Project const& project, vcs::Repo const& repo, std::mutex& editing)
{
    // The first snapshot is taken before the lock and handed to the second, so that the author’s
    // saving is held up for as short a time as possible.
    auto const read_before = TRY(vcs::take_snapshot(repo));
    // Held until the function returns. If a save could fall between the snapshot and the reading
    // of the chapters, the document would have words that the version lacks, and they would later
    // look like the editor’s.
    std::lock_guard const lock(editing);
    auto files = TRY(vcs::take_snapshot(repo, read_before));
    // A copy, so that the changed setting for pictures does not reach the caller’s project.
    auto with_pictures_in_lines = project;
    with_pictures_in_lines.picture_sources = project::PictureSources::FoundInLines;
    auto sections = TRY(project::read_manuscript(with_pictures_in_lines, project::Unreadable::Refused, project::PartPages::LeftOut));
    return BookOfToday { std::move(files), std::move(sections) };
}

// The editor's copy is laid beside the version, so it can never be read in where that lacks a chapter.
Result<void> check_is_held(project::Project const& project, vcs::Repo const& repo, vcs::Snapshot const& files)
{
    // Asks the snapshot itself, not the ignore rules, so whatever kept a chapter out is noticed.
    // send_out calls this before it writes anything.
    for (auto const& chapter : TRY(project::manuscript_files(project))) {
        if (!vcs::holds(files, vcs::place_in_versions(repo, chapter)))
            return fail("No version holds " + chapter.lexically_relative(project.root).generic_string()
                + ", so your editor’s copy could not be read in. Git is told to leave it out, or to keep it in another form: take the lines about it out of .gitignore "
                  "and .gitattributes, or the chapter out of the book.");
    }
    return {};
}

// An earlier one of that name may hold an editor's marks.
Path free_document_path(Path const& book_folder, std::string_view name, std::string_view title)
{
    auto const wanted = document_path(book_folder, name, title);
    auto path = wanted;
    // The number goes on the wanted name, not on the last one tried: spring.docx, then
    // spring-2.docx, then spring-3.docx.
    for (int number = 2; files::exists(path); ++number)
        path.replace_filename(wanted.stem().string() + "-" + std::to_string(number) + ".docx");
    return path;
}

// For git's own tools. The pass does just as well without.
void ignore_review_folder(Path const& book_folder, FileChanges& changes)
{
    auto const file = book_folder / ".gitignore";
    auto const text = files::exists(file) ? files::read_to_string(file) : "";
    // A missing file counts as empty and is made; one that cannot be read is left alone. If the
    // last line has no line break, one is added first, or “build” would become “buildreview/”. A
    // failed write does not stop the sending.
    if (text && std::ranges::none_of(lines_of(*text), [](std::string_view line) { return trim(line) == "review/"; }))
        static_cast<void>(changes.write(file, *text + (text->empty() || text->ends_with('\n') ? "" : "\n") + "review/\n"));
}

Result<std::string> record_start(vcs::Repo const& repo, std::string const& name, vcs::Snapshot const& files)
{
    // When no new version comes of it, the head stands in as the start. A book without any version
    // at all has nothing to compare a copy with, and is refused.
    auto version = TRY(vcs::record_version(repo, std::string(sent_name_start) + name + std::string(sent_name_end), files));
    if (!version)
        version = TRY(vcs::head_version(repo));
    if (!version)
        return fail("record a version of the book before sending it out");
    return version->id;
}

Result<void> open_line(vcs::Repo const& repo, std::string const& name, NotedStart const& start, Path const& document, std::string const& sent_at)
{
    // The note comes first and the line last, because an existing line is what makes the pass
    // open. draft_of and version_that_went_out look for the note before they fall back on guesses
    // meant for another machine.
    TRY(note_pass_start(repo, name, start));
    auto opened = note_document(repo, name, { sent_at, file_modified_ms(document) });
    if (opened)
        opened = vcs::create_line_of_work(repo, line_name(repo, name));
    // A note without its line would speak of a pass that does not exist, so it goes again if
    // either later step failed.
    if (!opened)
        remove_note(repo, name);
    return opened;
}

}

// First come the checks, then the files that are written through changes, and at the end the
// version and the line. A step moved past record_start could fail when the version already exists.
Result<SentOut> send_out(
    project::Project const& project, vcs::Repo const& repo, Sending const& sending, FileChanges& changes, std::mutex& editing)
{
    auto const line = line_name(repo, sending.name);
    if (vcs::has_line_of_work(repo, line))
        return fail("there is already a pass called " + quoted(sending.name)
            + ". Finish or abandon it before starting another:\n    git branch -D " + line);
    // Git keeps branches like paths: review cannot be a branch and also the folder of
    // review/spring.
    if (vcs::has_line_of_work(repo, "review"))
        return fail("There is a line of work called review, and beside it git has no room for those of passes. Give it another name:\n"
                    "    git branch -m review <another name>");
    auto const draft = vcs::current_line(repo);
    if (!draft)
        return fail("a book with a detached head cannot start a pass");
    auto const [files, sections] = TRY(book_of_today(project, repo, editing));
    TRY(check_is_held(project, repo, files));
    auto const meta = TRY(project::read_metadata(project));
    // This marks messages as sent in memory. A failure before the records are saved leaves the
    // marks on disk as they were.
    auto const conversations = TRY(conversations_for(project, repo, sending, meta.author));

    // What can be put back comes first: a version stays.
    auto const document = free_document_path(project.root, sending.name, meta.title);
    // The writer of the document is not given changes, so the path has to be remembered before the
    // file appears.
    TRY(changes.remember(document));
    TRY(render::docx::write_pass_docx(sections, document, project.root, conversations.carried, meta.language));
    // Must come before fill_record. The record of this very pass can be among them, and
    // fill_record loads it again from the folder: saved later, this copy would overwrite the new
    // draft, time and document.
    for (auto const& record : conversations.changed_records)
        TRY(save_pass(project.root, record, changes));
    auto const sent_at = TRY(fill_record(project, repo, sending, *draft, document, changes));
    ignore_review_folder(project.root, changes);

    // The snapshot is older than these files, so they are added to it by name. A fresh snapshot
    // would also take in chapters that the author has saved since, and the version would no longer
    // match the document.
    std::vector<Path> written { vcs::place_in_versions(repo, project.root / ".gitignore"), vcs::place_in_versions(repo, record_path(project.root, sending.name)) };
    for (auto const& record : conversations.changed_records)
        written.push_back(vcs::place_in_versions(repo, record_path(project.root, record.name)));
    auto const version = TRY(record_start(repo, sending.name, TRY(vcs::with_files_of_today(repo, files, written))));
    TRY(open_line(repo, sending.name, { *draft, version }, document, sent_at));
    return SentOut { document, version, conversations.answers };
}

// The line goes, but the record stays with the version that went out.
Result<void> give_up(Path const& book_folder, vcs::Repo const& repo, std::string_view name, FileChanges& changes)
{
    auto const line = line_name(repo, name);
    if (!vcs::has_line_of_work(repo, line))
        return fail("there is no pass called " + std::string(name) + " open on this book.");
    // Git does not delete the branch that is checked out.
    if (vcs::current_line(repo) == line)
        return fail("you are standing on " + line + ". Move to your own draft before giving up on the pass.");
    auto record = TRY(load_pass(book_folder, name));
    // Has to be asked while line and note still exist, so before close_pass. If it cannot be told,
    // the base stays empty, and giving up goes on.
    record.base = version_that_went_out(repo, record).value_or(""); // a copy of it may still come back, in another round
    // An empty head makes review_of find nothing to review, and given_up keeps the pass from
    // counting as open elsewhere.
    record.head.clear();
    record.given_up = utc_time_text(now());
    TRY(save_pass(book_folder, record, changes));
    return close_pass(repo, name);
}

}
