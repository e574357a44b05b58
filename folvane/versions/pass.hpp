// An editorial pass: the book goes to an editor as a Word document, the marked copy is read onto a line of work of its own,
// and in the end that line lands on the author's draft. Nothing changes in the author's files but what the author took.
// A pass is open while its line exists. Passes whose names give one slug are one pass.
// Whoever writes keeps other writers away meanwhile.
#pragma once

#include "base/json.hpp"
#include "base/result.hpp"
#include "base/scratch_folder.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/project.hpp"
#include "folvane/release/check.hpp"
#include "folvane/versions/by_hand.hpp"
#include "folvane/versions/diff.hpp"
#include "folvane/versions/proposals.hpp"
#include "folvane/versions/suggest.hpp"
#include "folvane/versions/vcs.hpp"
#include "folvane/versions/written_book.hpp"

#include <cstdint>
#include <filesystem>
#include <initializer_list>
#include <map>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

namespace folvane::pass {

using Path = std::filesystem::path;
using Texts = std::vector<std::string>;

std::string line_name(std::string_view pass_name); // the line of work of an editorial pass: "review/copy-edit"
// The one that this book's pass has, or would get. Two books of one repository can each have a pass of that name.
std::string line_name(vcs::Repo const& repo, std::string_view pass_name);

// Whether the document in the book's folder "review" was changed after a moment, given in milliseconds since 1970.
bool document_modified(std::filesystem::path const& book_folder, std::string_view document, std::uint64_t moment);

// ---- The record: "passes/<slug>.toml". Its times are texts, and never read. ----

struct Message { // one turn of a conversation
    std::string who;
    bool mine = false; // the author's
    std::string at = {}, text = {};
    bool sent = false;
    bool operator==(Message const&) const = default;
};

struct Query { // an editor's question, or a note of the author's
    std::string id, author = {}, raised = {}, chapter = {}, about = {}, passage = {}, text = {};
    std::vector<Message> messages = {};
    std::string answer = {}, answered = {}; // from before there were conversations
    bool sent = false, dismissed = false;
    std::string stands_in = {}; // the pass whose document has it as a comment; older records do without

    bool is_note() const { return !messages.empty() && messages.front().mine; }
    bool is_unanswered() const { return !dismissed && !messages.empty() && !messages.back().mine; }
    bool operator==(Query const&) const = default;
};

struct Landing {
    std::string at, on;
    Texts from_editor = {}, kept = {}, chose_mine = {}, chose_theirs = {}; // chapters
    bool operator==(Landing const&) const = default;
};

using Decisions = proposals::Decisions;

struct Pass {
    std::string name, editor = {}, about = {}, document = {}, sent_at = {}, read_in = {}, base = {}, head = {};
    std::uint64_t taken = 0, left = 0; // tracked changes, over all read-ins
    Decisions decisions = {}; // on suggestions
    std::optional<Landing> landed = {};
    std::string given_up = {};
    Texts covered = {};
    std::vector<Query> queries = {};
    // These came later, and older records do without them.
    std::string draft = {}; // the line of work that it went out from
    Texts signs_as = {}; // the names that the editor's copies carry; the author may call the editor otherwise
    std::string answers_to = {}; // the version with the copy that the decisions are about
    std::vector<proposals::Answered> answered = {}; // what was taken of the copies before that one
    std::string held = {}; // by the document when it was last written or read: see held_by
    Texts held_before = {}; // by it and the copies before that
    bool comes_in_parts = false; // the editor doesn't always send the whole book
    bool operator==(Pass const&) const = default;
};

std::string slug_of(std::string_view name);
std::string id_of(std::initializer_list<std::string_view> texts); // of a query or a suggestion

Path record_path(Path const& book_folder, std::string_view name);
// A fresh one when there is no file. Asked for as "line-edit", it keeps the name that its author gave it: "Line Edit".
Result<Pass> load_pass(Path const& book_folder, std::string_view name);
Result<std::vector<Pass>> list_passes(Path const& book_folder);
Result<void> save_pass(Path const& book_folder, Pass const& pass);
Result<void> save_pass(Path const& book_folder, Pass const& pass, FileChanges& changes); // as one of their steps

Json pass_to_json(Pass const& pass);
Json query_to_json(Query const& query);
Json query_list_to_json(std::vector<Query> const& queries);
Json landing_to_json(std::optional<Landing> const& landing);

// ---- Line, note and document. The note lies in the repository's own folder, outside every version. ----

Result<Texts> open_passes(vcs::Repo const& repo); // of this book: their slugs
bool is_pass_of_another_book(vcs::Repo const& repo, std::string const& line); // an author may call a line of her own "review/…"
Path document_path(Path const& book_folder, std::string_view name, std::string_view book_title);
Result<Path> review_document_path(Path const& book_folder, std::string_view document); // refuses all but the name of a file there
std::uint64_t file_modified_ms(Path const& file); // 0 when there is none
std::string held_by(Path const& file); // told by its bytes; "" when there is none

struct NotedStart {
    std::string line, version; // where the book stood when the pass went out
    std::string sent_at = {}; // as its record says; empty where nobody noted it
};
struct NotedDocument {
    std::string sent_at = {};
    std::uint64_t modified = 0; // as it was last written or read
    Texts waiting = {}; // the names of copies that are still to be read, perhaps when the book is back on its draft
    std::string refused = {}; // what a copy held that could not be read
};
Path note_path(vcs::Repo const& repo, std::string_view name);
Result<void> note_pass_start(vcs::Repo const& repo, std::string_view name, NotedStart const& start);
Result<void> note_document(vcs::Repo const& repo, std::string_view name, NotedDocument const& document);
std::optional<NotedStart> note_first_line(vcs::Repo const& repo, std::string_view name);
std::optional<NotedDocument> read_note(vcs::Repo const& repo, std::string_view name);
// Whether the document holds something that was neither written nor read yet. Its time says little: a program that brings it
// from another machine gives it a new one, or an old one.
bool holds_news(Path const& document, Pass const& record, NotedDocument const& noted);
void remove_note(vcs::Repo const& repo, std::string_view name);
Result<void> close_pass(vcs::Repo const& repo, std::string_view name); // takes its line and its note away

// ---- Conversations and decisions. Each gives the record as it was saved. ----

struct Note {
    std::string chapter, about, passage, text;
};
Result<std::string> author_name(project::Project const& project);
Result<Pass> add_note(project::Project const& project, vcs::Repo const& repo, std::string name, Note const& note); // no name: the open pass
Result<Pass> reply_to_query(Path const& book_folder, std::string_view name, std::string_view id, std::string_view text, std::string_view author);
Result<Pass> set_query_aside(Path const& book_folder, std::string_view name, std::string_view id, bool aside);
Result<Pass> describe_pass(
    Path const& book_folder, std::string_view name, std::optional<std::string> const& editor, std::optional<std::string> const& about);
Result<Pass> record_decisions(
    project::Project const& project, vcs::Repo const& repo, std::string_view name, Texts const& ids, std::optional<bool> taken); // none: open again

// ---- What the editor proposes ----

bool is_open_elsewhere(vcs::Repo const& repo, Pass const& record); // its line of work has not come to this machine
Result<std::string> version_that_went_out(vcs::Repo const& repo, Pass const& record); // every copy is one of it
Result<std::string> draft_of(vcs::Repo const& repo, Pass const& record); // the line that the pass lands on

struct AuthorsSide { // on the draft, wherever the book stands
    std::string draft, version; // the draft's latest
    written_book::Shared book;
    Pass record;
};
Result<AuthorsSide> side_of_author(project::Project const& project, vcs::Repo const& repo, std::string_view name);

struct Review {
    Pass record; // with the answers as they stand for the latest copy
    written_book::Shared sent = {}, copy = {};
    proposals::Steps steps = {};
};
// Also once the pass has landed. None before a copy was read.
Result<std::optional<Review>> review_of(project::Project const& project, vcs::Repo const& repo, Pass record);

struct Offer { // beside the author's book
    std::vector<suggest::Suggestion> suggestions = {};
    std::set<std::size_t> new_chapters = {}; // of the copy, which come when the pass lands
    suggest::Edits leaving = {}; // what stands in one of those leaves its place in the author's book then
    std::vector<by_hand::Correction> by_hand = {}; // what is no suggestion since taking it would lose or double something
};
Offer offer_of(project::Project const& project, vcs::Repo const& repo, Review const& review, written_book::Shared const& mine);

// Of all open passes; of one manuscript file, if it is named.
Result<std::vector<suggest::Suggestion>> editor_suggestions(
    project::Project const& project, vcs::Repo const& repo, std::optional<std::string> const& source = {});
// Of one pass, as they stand on the draft that it lands on, wherever the book stands.
Result<std::vector<suggest::Suggestion>> suggestions_on_draft(project::Project const& project, vcs::Repo const& repo, std::string_view name);
// Several passes can make the same one. Never none.
Result<std::vector<suggest::Suggestion>> find_suggestion(project::Project const& project, vcs::Repo const& repo, std::string_view id);

// What the editor corrected and the author does by hand; also once the pass has landed. None before a copy was read.
Result<std::vector<by_hand::Correction>> corrections_by_hand(project::Project const& project, vcs::Repo const& repo, std::string_view name);

// ---- Sending out, and giving up ----

struct Sending {
    std::string name;
    std::optional<std::string> editor = {};
    std::string about = {};
};
struct SentOut {
    Path document;
    std::string version;
    std::uint64_t answers_sent = 0;
};
// Whoever writes in a chapter waits only while the book is read.
Result<SentOut> send_out(
    project::Project const& project, vcs::Repo const& repo, Sending const& sending, FileChanges& changes, std::mutex& editing);
Result<void> give_up(Path const& book_folder, vcs::Repo const& repo, std::string_view name, FileChanges& changes);

// ---- Reading a copy in ----

// The same document can go to several readers. What one of them lacks, none of the others has taken back.
enum class WhoseCopy {
    NotSaid,
    SavedInPlace, // not said either, but it was saved where the last one had been
    SameReaders, // and their newest
    AnotherReaders,
};
struct Doubt { // whether it is a copy at all, and the newest of its reader
    bool is_another_text = false; // next to nothing of the book stands in it
    bool is_older = false; // it says what the book, or an earlier copy, said before
    std::uint64_t lacks = 0; // changes that were made since, or by somebody else
};
struct ReadInOutcome {
    Pass record; // of its reader, who may have a new pass now
    std::optional<Doubt> doubt = {}; // then nothing was read: the author has to say whose copy it is
    std::string version = {}; // the new one on the pass's line
    diff::Delta delta = {}; // from the one before it
    std::uint64_t accepted = 0, left = 0; // of the copy's tracked changes
};
// Of the book's own files only records change. A tracked change that the decisions do not name is taken.
Result<ReadInOutcome> read_in(project::Project const& project, vcs::Repo const& repo, Path const& document, std::string_view name,
    Decisions const& decisions, WhoseCopy whose = WhoseCopy::NotSaid);

// ---- Landing ----

struct ChapterSides { // one chapter, by its places in the three books
    std::string id = {}; // the base's, if that has it
    std::optional<std::size_t> base = {}, mine = {}, theirs = {};
    bool is_joined = false; // one side has its words in another chapter, so it was neither cut nor left out there
    bool is_wanted = true; // false for a new one that the author left, or that does not come as a whole
};
struct JoinedChapters { // by the author's titles
    std::string chapter, to;
};
struct LandingSides {
    written_book::Shared base, mine, theirs;
    std::string draft, base_id, mine_id, theirs_id;
    Path place; // of the book in those versions
    suggest::Edits leaving = {}; // what stands in a new chapter that comes: `mine` is without it already
    std::vector<ChapterSides> chapters; // the author's, each with the editor's new ones behind it; then what neither has
    bool is_part = false; // of the book: what the editor's copies haven't got was not cut
    // What the editor did to the order of chapters does not land: the author can do it in the contents.
    Texts moved = {};
    std::vector<JoinedChapters> joined = {};
};
// The new chapters that come are told by their places in the editor's book.
LandingSides sides_between(
    written_book::Shared const& base, written_book::Shared const& mine, written_book::Shared const& theirs, std::set<std::size_t> const& new_chapters);
Result<LandingSides> landing_sides(project::Project const& project, vcs::Repo const& repo, std::string_view name);

enum class Side {
    Mine,
    Theirs
};
using Choices = std::map<std::string, Side>; // by the chapter's id
Result<Choices> read_choices(Json const& value);

struct Conflict { // one side removed what the other has, or both removed it
    std::string id, title;
    std::vector<diff::Passage> passages;
    diff::ChapterCounts mine, theirs;
    bool must_be_settled; // else it stays until the author says that it leaves: only the editor's copies haven't got it
};
struct LandingPlan {
    Texts from_editor = {}, kept = {}, moved = {};
    std::vector<JoinedChapters> joined = {};
    std::vector<Conflict> conflicts = {};
};
LandingPlan compare_chapters(LandingSides const& sides);

Result<void> check_choices(LandingSides const& sides, Choices const& choices); // refuses when one is missing, or nothing would be left

// The chapters of the landed book: as the author has them, or else as the editor has.
std::vector<ChapterSides> plan_landing(LandingSides const& sides, Choices const& choices);

struct LandingFinding {
    check::Finding finding;
    bool is_new; // the author's own book does not have it
};
// What the check says of the book as it would land. The book's own folder stays as it is.
Result<std::vector<LandingFinding>> check_landing(
    project::Project const& project, vcs::Repo const& repo, std::string_view name, Choices const& choices);

struct Landed {
    std::string onto, version;
    std::uint64_t files = 0; // that it touched
};
// What a landing needs of the history. The book stands on the draft, with nothing unrecorded.
struct ReadyToLand {
    std::string name;
    Pass record;
    LandingSides sides;
    std::vector<ChapterSides> landed;
    ScratchFolder their_files;
};
Result<ReadyToLand> prepare_landing(project::Project const& project, vcs::Repo const& repo, std::string_view name, Choices const& choices);

// The folder is still as it was then. Its snapshot tells what need not be read again for the new version.
Result<Landed> land(project::Project const& project, vcs::Repo const& repo, ReadyToLand const& ready, vcs::Snapshot const& files, FileChanges& changes);

}
