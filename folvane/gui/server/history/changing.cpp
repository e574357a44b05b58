// The requests that change a book's history. None keeps anybody from writing, but for the moment in which files are replaced.
#include "folvane/gui/server/history.hpp"

#include "base/files.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"

#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

// "Fin de l’été" becomes "Fin-de-l-été".
std::string name_for_line(std::string_view wish)
{
    std::string name;
    // Goes by characters, not bytes, so "é" stays one letter. Every other character gets its own
    // dash: "One, two" gives "One--two", and a wish of "!" gives "-", which is not empty.
    for (auto const character : characters_of(wish))
        append_character(name, is_letter_or_digit(character) || character == '_' ? character : '-');
    return name;
}

Json now_on(std::string_view line, std::vector<Path> const& left)
{
    Json answer { { "branch", line } };
    // `left` is in the answer only when there is a file to name: the first push_back makes the
    // array.
    for (auto const& name : left)
        answer["left"].push_back(valid_utf8(name.generic_string()));
    return answer;
}

Result<void> record_before_starting(BookContext& context, vcs::Repo const& repo, std::string const& line, bool may_record)
{
    // Without unrecorded writing no version is made, even when recording is allowed. With it,
    // `may_record` decides between a refusal and a version named after the new line.
    if (!TRY(vcs::has_unrecorded_writing(repo)))
        return {};
    if (!may_record)
        return fail("There is writing here that no version holds yet, and starting from an older version would leave it behind. "
                    "Record it first — the box at the top of this screen does that. (Save writes the file you have open; it is not the same thing.)");
    TRY(record_now(context, repo, "Before starting " + line));
    return {};
}

Result<vcs::Repo> turn_on_history(BookContext& context)
{
    if (TRY(vcs::open_repository(context.folder)))
        return fail("this book is already keeping history");
    // Written before the first snapshot is taken, so that build/ and review/ stay out of it. A
    // .gitignore that is already there is left as it is.
    if (!files::exists(context.folder / ".gitignore"))
        TRY(files::write_inside(context.folder, ".gitignore", "build/\nreview/\n"));
    return vcs::init_repository(context.folder);
}

}

Result<vcs::Repo> open_history(BookContext const& context)
{
    auto repo = TRY(vcs::open_repository(context.folder));
    if (!repo)
        return fail("This book is not keeping history yet. Turn on version history under Review, and Folvane will record a version whenever you ask.");
    return *std::move(repo);
}

Result<std::optional<vcs::VersionEntry>> record_now(BookContext& context, vcs::Repo const& repo, std::string_view name)
{
    // Gives none when no version was made, which save_version reports as "Nothing has changed."
    // `editing` is only handed on here, not locked.
    return vcs::record_version(repo, name, TRY(vcs::take_snapshot(repo, context.editing)));
}

Result<std::vector<Path>> move_to_line(BookContext& context, vcs::Repo const& repo, std::string_view line)
{
    auto moved = vcs::switch_line_of_work(repo, line, context.folder, context.editing);
    // The result is not looked at first: what was loaded and kept is dropped after a refused
    // switch as well.
    forget_loaded(context);
    // A fingerprint does not know a picture's bytes.
    context.pending->stop_all();
    context.kept->clear();
    return moved;
}

Result<std::vector<Path>> record_and_move(BookContext& context, vcs::Repo const& repo, std::string_view name, std::string_view line)
{
    // Recording and switching are separate steps, and the author can write between them. If the
    // switch is refused and unrecorded writing is found, that writing is recorded under the same
    // name and the switch is tried again. A refusal with nothing unrecorded has another cause and
    // goes back to the caller, so the loop does not repeat it.
    for (;;) {
        TRY(record_now(context, repo, name));
        auto moved = move_to_line(context, repo, line);
        if (moved || !TRY(vcs::has_unrecorded_writing(repo))) // else the author went on writing
            return moved;
    }
}

Result<Json> start_history(BookContext& context)
{
    std::lock_guard const lock(context.history);
    auto const repo = TRY(turn_on_history(context));
    TRY(record_now(context, repo, "What was here when Folvane started keeping history"));
    return Json { { "tracked", true } };
}

Result<Json> allow_history(BookContext const& context, std::string_view folder)
{
    TRY(vcs::allow_history_elsewhere(context.folder, folder));
    return Json { { "tracked", true } };
}

Result<Json> save_version(BookContext& context, std::string_view message)
{
    if (trim(message).empty())
        return fail("Give the version a name, so you can find it again.");
    std::lock_guard const lock(context.history);
    auto const repo = TRY(open_history(context));
    auto const files = TRY(vcs::take_snapshot(repo, context.editing));
    // Looks into the snapshot itself before recording: otherwise a version could be made that
    // holds nothing of the book.
    if (!vcs::holds(files, repo.book))
        return fail("The history in " + repo.folder.string() + " is told to leave this book out, so no version would hold a word of it. Take the line about "
            + repo.book.string() + " out of the .gitignore there.");
    auto const version = TRY(vcs::record_version(repo, trim(message), files));
    if (!version)
        return Json { { "saved", false }, { "reason", "Nothing has changed." } };
    return Json { { "saved", true }, { "id", version->id }, { "short", vcs::short_id(version->id) } };
}

Result<Json> switch_line(BookContext& context, std::string_view branch)
{
    std::lock_guard const lock(context.history);
    auto const repo = TRY(open_history(context));
    auto const left = TRY(move_to_line(context, repo, trim(branch)));
    return now_on(trim(branch), left);
}

Result<Json> start_line(BookContext& context, std::string_view name, std::optional<std::string> const& from, bool record)
{
    auto const line = name_for_line(trim(name));
    if (line.empty())
        return fail("Give the new line of work a name.");
    // The name is looked up and taken under one lock, so that another request holding `history`
    // cannot take it in between.
    std::lock_guard const lock(context.history);
    auto const repo = TRY(open_history(context));
    if (line == "review" || line == "HEAD") // beside a line "review", git has no room for those of the passes
        return fail("A line of work cannot be called " + line + ".");
    if (vcs::has_line_of_work(repo, line))
        return fail("There is already a line of work called " + line + ".");

    // A round records, makes the line and moves to it. When the move is refused, the line just
    // made is removed, both before another try, which would otherwise meet its own name, and
    // before the refusal is passed on. Another round comes only with `record` set and new writing
    // found; without `record` the first refused move ends it.
    for (;;) {
        TRY(record_before_starting(context, repo, line, record));
        TRY(from && !from->empty() ? vcs::create_line_of_work(repo, line, *from) : vcs::create_line_of_work(repo, line));
        auto const moved = move_to_line(context, repo, line);
        if (moved)
            return now_on(line, *moved);
        static_cast<void>(vcs::remove_line_of_work(repo, line)); // so that the name is free for the next try
        if (!record || !TRY(vcs::has_unrecorded_writing(repo))) // else the author went on writing
            return fail(moved.error());
    }
}

}
