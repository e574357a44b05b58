// An editor's copy comes back: dropped on the window, or saved in the folder "review".
#include "base/base64.hpp"
#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/file_changes.hpp"
#include "folvane/gui/server/review/opened_book.hpp"
#include "folvane/import/docx.hpp"
#include "folvane/project/details.hpp"

#include <algorithm>
#include <set>

namespace folvane::gui::server {

namespace {

using pass::Texts;

// ---- Whose copy it is ----

// Another reader's copy is one of the document that went out last, unless the author says more.
Result<std::string> pass_sent_last(OpenedBook const& book)
{
    // The empty name lets the first pass in whatever its time, and of two sent at the same time
    // the earlier in the list stays. With no pass open the name remains empty, and bring_in_review
    // goes on to pass_for_document, which says what is wrong.
    pass::Pass last;
    for (auto const& name : TRY(pass::open_passes(book.repo))) {
        if (auto record = TRY(pass::load_pass(book.project.root, name)); last.name.empty() || record.sent_at > last.sent_at)
            last = std::move(record);
    }
    return last.name;
}

Result<std::string> pass_for_document(OpenedBook const& book, std::string const& document)
{
    // Tried in order: the document that a pass has on record, the file name that a pass would get
    // under the book's present title, and then the one open pass.
    auto const open = TRY(pass::open_passes(book.repo));
    auto const title = TRY(project::read_metadata(book.project)).title;
    for (auto const& name : open) { // first: a second round's document has a number, as if another pass had that name
        if (TRY(pass::load_pass(book.project.root, name)).document == document)
            return name;
    }
    for (auto const& name : open) {
        // Compares the file name alone, since a copy arrives without the folder it once lay in.
        if (pass::document_path(book.project.root, name, title).filename() == document)
            return name;
    }
    if (open.empty())
        return fail("there is no pass open to read " + document + " into.");
    // With one pass open any document is taken to be its own. With several that would be a guess
    // about whose work it is, so the author has to say.
    if (open.size() > 1)
        return fail(document + " does not belong to any of the passes that are open (" + join(open, ", ") + "). Say which with --pass.");
    return open.front();
}

// ---- A file from the page ----

Result<std::string> name_of_copy(std::string_view path)
{
    // Takes what follows the last separator of either kind: "C:\drafts\one.docx" gives "one.docx".
    // With no separator npos + 1 wraps to 0 and the whole text is the name.
    std::string const name(path.substr(path.find_last_of("/\\") + 1));
    // A path that ends in a separator leaves nothing, and a leading dot is refused, which covers
    // "." and "..". The name is later used for a file in the folder "review".
    if (name.empty() || name.starts_with('.'))
        return fail("that file has no name Folvane can use");
    // Has to come before the general refusal, which would catch these files too but not say how to
    // get a .docx out of them.
    if (lower_case(name).ends_with(".pages"))
        return fail(name + " is a Pages file, which only Pages can read. In Pages, File ▸ Export To ▸ Word, and hand Folvane the .docx"
            + " — comments and tracked changes come through.");
    if (!lower_case(name).ends_with(".docx"))
        return fail(name + " is not a Word document. A pass comes back as .docx, whatever a book may have been started from.");
    return name;
}

Result<std::string> bytes_of_copy(std::string const& name, std::string_view data)
{
    auto bytes = decode_base64(data);
    if (!bytes)
        return fail("that file did not arrive in one piece");
    // A .docx is a zip archive, and those begin with "PK". This is a first look; whether the
    // document can be read shows later.
    if (bytes->size() < 4 || !bytes->starts_with("PK"))
        return fail(name + " is not a Word document — it is not even a zip archive.");
    return *std::move(bytes);
}

// A copy that came earlier may hold marks, so it stays, under another name: the editor goes on saving in this place. Only the
// document that went out, and is as it was, makes room.
Result<Path> place_for_copy(
    OpenedBook const& book, std::string const& name, std::string const& document, std::string_view bytes, Texts& unread, FileChanges& changes)
{
    // Besides the place, this keeps two things in step: `unread` follows a file that is renamed,
    // and what is written goes through `changes`, so that the caller can still let go of it.
    auto const record = TRY(pass::load_pass(book.project.root, name));
    auto const wanted = book.project.root / "review" / document;
    auto const may_be_replaced = [&](Path const& file) {
        // As sent means that nothing was read in since it went out, that it is the document on
        // record, and that it holds what the record says it held. If one of these fails, it may
        // carry an editor's marks.
        auto const is_as_sent = record.read_in < record.sent_at && record.document == document && pass::held_by(file) == record.held;
        return !files::exists(file) || is_as_sent || files::read(file).value_or("") == bytes;
    };
    // Each try is built from the wanted name, not from the last one: "novel.docx", then
    // "novel-2.docx", then "novel-3.docx".
    auto free = wanted;
    for (int number = 2; !may_be_replaced(free); ++number)
        free.replace_filename(wanted.stem().string() + "-" + std::to_string(number) + wanted.extension().string());
    if (free == wanted)
        std::erase(unread, document); // nothing lies there, or the same copy
    // A document that isn't the pass's own has no claim to its place, so the new copy itself goes
    // under the free name.
    if (free == wanted || record.document != document)
        return free;
    // For the pass's own document the older copy moves instead. What lies in "novel.docx" is
    // written to "novel-2.docx", its entry in `unread` is renamed with it, and the caller then
    // writes the new copy over "novel.docx".
    TRY(changes.write(free, TRY(files::read(wanted))));
    std::ranges::replace(unread, document, free.filename().string());
    return wanted;
}

// What a copy says belongs to the draft's own record and chapters. The draft, when the book stands on another line of work.
Result<std::optional<std::string>> draft_elsewhere(OpenedBook const& book, std::string const& name)
{
    // Without a line of work of its own the pass has no other place to be read in, so the book is
    // taken as it stands.
    if (!vcs::has_line_of_work(book.repo, pass::line_name(book.repo, name)))
        return std::nullopt;
    auto const record = TRY(pass::load_pass(book.project.root, name));
    auto draft = TRY(pass::draft_of(book.repo, record));
    return vcs::current_line(book.repo) == draft ? std::nullopt : std::optional(std::move(draft));
}

// ---- Reading it in ----

pass::WhoseCopy whose_copy(Json const& body)
{
    auto const said = text_field(body, "whose");
    if (said == "same")
        return pass::WhoseCopy::SameReaders;
    // Any other word counts as not said. "nobody" is one of them: catch_up_with deals with it
    // before it asks here.
    return said == "another" ? pass::WhoseCopy::AnotherReaders : pass::WhoseCopy::NotSaid;
}

void add_corrections_by_hand(Json& answer, OpenedBook const& book, std::string_view pass)
{
    // The key is left out when there are none, so an answer without "by_hand" means that nothing
    // is left to do by hand.
    if (auto corrections = corrections_by_hand(book, pass); !corrections.empty())
        answer["by_hand"] = std::move(corrections);
}

Json doubt_to_json(pass::Doubt const& doubt)
{
    Json json { { "lacks", doubt.lacks }, { "older", doubt.is_older } };
    if (doubt.is_another_text)
        json["another_text"] = true;
    return json;
}

// In the pass of its reader; and where it lies in the place of another reader's document, in that one's too.
Result<void> note_as_read(OpenedBook const& book, std::string const& asked, pass::Pass const& reader, Path const& file, Texts const& unread)
{
    auto noted = pass::read_note(book.repo, asked).value_or(pass::NotedDocument {}); // none on another machine
    // `asked` is the pass that the copy was taken for and `reader` the one it turned out to belong
    // to. They are compared as slugs, since the same pass may be written in two ways.
    auto const is_theirs = pass::slug_of(asked) == pass::slug_of(reader.name);
    auto const others = pass::read_note(book.repo, reader.name).value_or(pass::NotedDocument {}).waiting;
    // The reader's note gets the file's time. If the reader is another than the one asked, that
    // pass keeps its own waiting list, because `unread` belongs to the asked one.
    TRY(pass::note_document(book.repo, reader.name, { noted.sent_at, pass::file_modified_ms(file), is_theirs ? unread : others }));
    auto const is_in_same_place = TRY(pass::load_pass(book.project.root, asked)).document == reader.document;
    // Nothing is left to write when both are the same pass, or when the file lies elsewhere and
    // the asked pass's list hasn't changed.
    if (is_theirs || (!is_in_same_place && noted.waiting == unread))
        return {};
    noted.waiting = unread;
    // The asked pass has the same file in its place, so it notes the file's time and content as
    // well, as catch_up_with does for a copy that it turns down.
    if (is_in_same_place) {
        noted.modified = pass::file_modified_ms(file);
        noted.refused = reader.held;
    }
    return pass::note_document(book.repo, asked, noted);
}

// Works on its own copy of the list, so a caller's list stays as it was unless it is moved in.
Texts without(Texts names, std::string const& name)
{
    std::erase(names, name);
    return names;
}

// One that was saved, or that had to wait.
Result<pass::ReadInOutcome> read_unread(OpenedBook const& book, std::string const& name, std::string const& document, pass::WhoseCopy whose)
{
    auto const place = TRY(place_of_copies(book, name));
    auto const waiting = pass::read_note(book.repo, name).value_or(pass::NotedDocument {}).waiting;
    // The waiting list is where bring_in_review puts a copy that it could not read in yet. Such a
    // copy was dropped on the window, even if it lies in the pass's own place.
    auto const was_dropped = std::ranges::find(waiting, document) != waiting.end();
    // Saved in place is assumed when three things hold: the author said nothing, the copy wasn't
    // dropped, and it has the name of the pass's own document.
    if (whose == pass::WhoseCopy::NotSaid && !was_dropped && place.filename() == document)
        whose = pass::WhoseCopy::SavedInPlace;
    auto const file = place.parent_path() / document;
    auto outcome = TRY(pass::read_in(book.project, book.repo, file, name, {}, whose));
    // With a doubt nothing is noted, so the copy stays unread until the author has said whose it
    // is.
    if (!outcome.doubt)
        TRY(note_as_read(book, name, outcome.record, file, without(waiting, document)));
    return outcome;
}

// Whoever drops a newer copy on the window need not have been in it since the last one was saved. What can't be read stays unread,
// and the author hears of it when the window next catches up.
Result<void> read_earlier_copies(OpenedBook const& book, std::string_view newest)
{
    for (auto const& name : TRY(pass::open_passes(book.repo))) {
        // If the draft can't be determined, the error counts as no other draft and the copies are
        // tried here.
        if (draft_elsewhere(book, name).value_or(std::nullopt))
            continue;
        for (auto const& document : TRY(unread_copies(book, name))) {
            // A copy with the same bytes as the one just dropped is passed over, because
            // bring_in_review reads that one itself.
            if (files::read(book.project.root / "review" / document).value_or("") != newest)
                static_cast<void>(read_unread(book, name, document, pass::WhoseCopy::NotSaid));
        }
    }
    return {};
}

// Whether the next may be read, too: the author says first whose this one is.
Result<bool> catch_up_with(OpenedBook const& book, std::string const& name, std::string const& document, Json const& said, Json& answer)
{
    // Made ready before the reading, with the copy already off the waiting list. It is written
    // when the author disowns the copy or when the reading fails; a successful reading writes its
    // own note.
    auto refused = pass::read_note(book.repo, name).value_or(pass::NotedDocument {});
    refused.waiting = without(refused.waiting, document);
    if (auto const place = TRY(place_of_copies(book, name)); place.filename() == document) { // told before it is read: a word processor may still be writing
        refused.modified = pass::file_modified_ms(place);
        refused.refused = pass::held_by(place);
    }
    // The author says that it is no reader's copy: it is noted as dealt with and not read.
    if (text_field(said, "whose") == "nobody") {
        TRY(pass::note_document(book.repo, name, refused));
        return true;
    }
    auto const outcome = read_unread(book, name, document, whose_copy(said));
    // A copy that can't be read does not end the request. It is listed under "trouble" and noted,
    // and the next one gets its turn.
    if (!outcome) {
        answer["trouble"].push_back({ { "pass", name }, { "why", full_text(outcome.error()) } });
        TRY(pass::note_document(book.repo, name, refused));
    } else if (outcome->doubt) {
        // catch_up_review doesn't set up "doubts", so the key comes into being with the first
        // doubt. No note is written here, and false stops the other copies of this pass.
        answer["doubts"].push_back({ { "document", document }, { "doubt", doubt_to_json(*outcome->doubt) }, { "pass", name } });
        return false;
    } else {
        // The pass comes from the outcome, since the copy may have been read into another reader's
        // pass than the one it was taken for.
        auto const reader = pass::slug_of(outcome->record.name);
        answer["read_in"].push_back({ { "accepted", outcome->accepted }, { "changed", !outcome->delta.empty() }, { "pass", reader } });
        add_corrections_by_hand(answer["read_in"].back(), book, reader);
    }
    return true;
}

// ---- What a copy has marked ----

Json change_to_json(import::docx::ChangeSuggestion const& change)
{
    // "text" is what the editor took out and "replacement" what was put in; "without" and "with"
    // are the words before and after the change.
    return {
        { "author", change.author },
        { "chapter", change.chapter },
        { "id", change.id },
        { "ids", change.change_ids },
        { "insert", change.adds_text },
        { "kind", change.kind },
        { "replacement", change.added },
        { "text", change.removed },
        { "with", change.after },
        { "without", change.before },
    };
}

// A run names the suggestion that it belongs to: both halves of a rewrite the same.
Json paragraph_to_json(import::docx::ReviewParagraph const& paragraph, std::map<std::string, std::string> const& suggestion_ids)
{
    auto runs = Json::array();
    for (auto const& run : paragraph.runs) {
        // If a rewrite with the id 4 covers the changes 4 and 5, the runs of both get 4. A run
        // that belongs to no suggestion keeps its own id.
        auto const id = suggestion_ids.find(run.id);
        runs.push_back({ { "change", run.change }, { "id", id == suggestion_ids.end() ? run.id : id->second }, { "text", run.text } });
    }
    return {
        { "chapter", paragraph.chapter },
        { "heading", paragraph.heading },
        { "ir", paragraph.blocks.empty() ? Json() : ir::blocks_to_value(paragraph.blocks) },
        { "kind", paragraph.kind },
        { "runs", runs },
    };
}

pass::Decisions decisions_of(Json const& body)
{
    pass::Decisions decisions;
    if (auto const given = value_field(body, "decisions"); given.is_object()) {
        // Nothing but a plain false turns a suggestion down; null or a text counts as taken. An id
        // that the body leaves out is not in the result at all.
        for (auto const& [id, taken] : given.items())
            decisions[id] = taken != false;
    }
    return decisions;
}

}

// Checks the name and bytes before it takes the lock, then settles which pass the copy is for,
// reads what came earlier, finds the copy a place and reads it in. If the book stands on another
// line of work, the copy is stored and waits there for catch_up_review.
Result<Json> bring_in_review(BookContext& context, Json const& body)
{
    auto const document = TRY(name_of_copy(text_field(body, "name")));
    auto const bytes = TRY(bytes_of_copy(document, text_field(body, "data")));
    auto const records = TRY(lock_records(context));
    auto const book = TRY(open_with_history(context));
    // A pass named in the body goes first, then the one sent last if the copy is another reader's,
    // then the one that the document's name points to.
    auto name = text_field(body, "pass");
    if (name.empty() && whose_copy(body) == pass::WhoseCopy::AnotherReaders)
        name = TRY(pass_sent_last(book));
    if (name.empty())
        name = TRY(pass_for_document(book, document));
    auto const draft = TRY(draft_elsewhere(book, name));

    // Has to come before the unread copies are listed, so that those read here are no longer on
    // the list.
    TRY(read_earlier_copies(book, bytes));
    FileChanges changes(book.project.root); // a copy that can't be read leaves the folder as it was
    auto unread = TRY(unread_copies(book, name));
    auto const file = TRY(place_for_copy(book, name, document, bytes, unread, changes));
    TRY(changes.write(file, bytes));
    if (draft) {
        // The result is dropped: this is to find out now, while the author is there, whether the
        // copy can be read at all later.
        TRY(import::docx::read_docx(bytes, pass::Decisions {}));
        auto noted = pass::read_note(book.repo, name).value_or(pass::NotedDocument {});
        // The new copy goes to the end, after those that were waiting already, under the name that
        // place_for_copy gave it.
        noted.waiting = std::move(unread);
        noted.waiting.push_back(file.filename().string());
        TRY(pass::note_document(book.repo, name, noted));
        changes.keep();
        return Json { { "accepted", 0 }, { "asked", 0 }, { "changed", false }, { "document", noted.waiting.back() }, { "pass", name }, { "waits_for", *draft } };
    }
    auto const outcome = TRY(pass::read_in(book.project, book.repo, file, name, {}, whose_copy(body)));
    // Leaves before `changes` is kept, so a doubtful copy doesn't stay in the folder.
    if (outcome.doubt)
        return Json { { "document", document }, { "doubt", doubt_to_json(*outcome.doubt) }, { "pass", name } };
    changes.keep();
    // The pass's own document is taken off the list, since its place has just been read or
    // written.
    TRY(note_as_read(book, name, outcome.record, file, without(std::move(unread), TRY(place_of_copies(book, name)).filename().string())));
    Json answer {
        { "accepted", outcome.accepted },
        { "asked", unanswered_queries(outcome.record) },
        { "changed", !outcome.delta.empty() },
        { "document", file.filename().string() },
        { "pass", pass::slug_of(name) == pass::slug_of(outcome.record.name) ? name : outcome.record.name },
    };
    add_corrections_by_hand(answer, book, outcome.record.name);
    return answer;
}

// The body may say whose copy one pass has: an earlier catch-up could not tell.
Result<Json> catch_up_review(BookContext& context, Json const& body)
{
    Json answer { { "read_in", Json::array() }, { "trouble", Json::array() } };
    // A first look without the lock: a folder without history, or without an open pass, gets its
    // empty answer at once.
    auto const repo = TRY(vcs::open_repository(context.folder));
    if (!repo || TRY(pass::open_passes(*repo)).empty())
        return answer;
    auto const records = TRY(lock_records(context));
    auto const book = TRY(open_with_history(context));
    // Asked again under the lock, because the passes may have changed since the first look.
    auto const open = TRY(pass::open_passes(book.repo));
    for (auto const& name : open) {
        if (draft_elsewhere(book, name).value_or(std::nullopt)) // nothing is lost by waiting
            continue;
        // What the author said is for one copy. The exchange hands it to the first unread copy of
        // that pass and leaves an empty object for the others.
        auto said = text_field(body, "pass") == name ? body : Json::object();
        for (auto const& document : TRY(unread_copies(book, name))) {
            // A doubt ends the loop for this pass; the next pass is still caught up with.
            if (!TRY(catch_up_with(book, name, document, std::exchange(said, Json::object()), answer)))
                break;
        }
    }
    return answer;
}

Result<Json> get_review_suggestions(BookContext& context, std::string_view name)
{
    auto const path = TRY(pass::review_document_path(context.folder, name));
    auto const file = TRY(files::inside(context.folder, path));
    if (!files::exists(file))
        return fail(path.string() + " is not there");
    // Read with no decisions, so the suggestions come out as the editor left them.
    auto const document = TRY(in_context("reading " + path.string(), import::docx::read_file(file, pass::Decisions {})));

    auto suggestions = Json::array(), marked = Json::array();
    std::set<std::string> chapters;
    std::map<std::string, std::string> suggestion_ids;
    // The suggestions have to be gone through first: the paragraphs below need the full set of
    // chapters with a mark, and the map from each change to its suggestion.
    for (auto const& change : document.suggestions) {
        suggestions.push_back(change_to_json(change));
        chapters.insert(change.chapter);
        for (auto const& id : change.change_ids)
            suggestion_ids[id] = change.id;
    }
    for (auto const& paragraph : document.paragraphs) {
        if (chapters.contains(paragraph.chapter))
            marked.push_back(paragraph_to_json(paragraph, suggestion_ids));
    }
    // "marked" and "marks" carry the same list: all paragraphs of each chapter that has a
    // suggestion, also those without a mark.
    return Json { { "document", name }, { "marked", marked }, { "marks", marked }, { "suggestions", suggestions } };
}

Result<Json> apply_review(BookContext& context, Json const& body)
{
    auto const document = text_field(body, "document");
    auto const file = TRY(pass::review_document_path(context.folder, document));
    auto const records = TRY(lock_records(context));
    auto const book = TRY(open_with_history(context));
    auto const name = TRY(pass_for_document(book, document));
    // Where bring_in_review lets a copy wait, this refuses, and nothing has been read in or
    // recorded by then.
    if (auto const draft = TRY(draft_elsewhere(book, name)))
        return fail(document + " is read in on the line of work that the pass went out from. Go to " + *draft + " first.");
    // The author has been through this document, so it is read as the same reader's and no doubt
    // is handled here.
    auto outcome = TRY(pass::read_in(book.project, book.repo, file, name, decisions_of(body), pass::WhoseCopy::SameReaders));

    auto const author = TRY(pass::author_name(book.project));
    // Replies come after the reading, which has to succeed first. Each one gives back a newer
    // record, so the "queries" in the answer include them.
    if (auto const answers = value_field(body, "answers"); answers.is_object()) {
        for (auto const& answer : answers.items()) {
            // An answer that is blank, or no text, is passed over and leaves its question as it
            // was.
            if (auto const text = trimmed_text_field(answers, answer.key()); !text.empty())
                outcome.record = TRY(pass::reply_to_query(book.project.root, name, answer.key(), text, author));
        }
    }
    return Json {
        { "accepted", outcome.accepted },
        { "delta", diff::delta_to_json(outcome.delta) },
        { "document", document },
        { "empty", outcome.delta.empty() },
        { "files", 1 }, // the one version that was recorded
        { "pass", name },
        { "queries", pass::query_list_to_json(outcome.record.queries) },
        { "rejected", outcome.left },
    };
}

}
