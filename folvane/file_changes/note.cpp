/*
 * Keeps notes on disk of a change to a book's files, so that one cut short can be taken back when
 * the book is opened again. A change begins with a locked folder of its own that holds the book's
 * path; each step then adds a numbered file telling how things were. A change that ends in an
 * orderly way deletes its folder. What is left over is found by undo_cut_ones, which passes over
 * the notes of other books and those still locked, and takes the steps back from the last to the
 * first.
 */
#include "folvane/file_changes/note.hpp"

#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/random.hpp"
#include "base/text.hpp"
#include "folvane/file_changes.hpp"

#include <algorithm>
#include <utility>

namespace folvane {

namespace {

using files::Path;
using namespace std::string_view_literals;

// Empty until note_cut_ones_in names a folder; as long as it is, begin gives none and
// undo_cut_ones does nothing.
Path& place_of_notes()
{
    static Path place;
    return place;
}

constexpr auto name_of_book = "book";
// The sv suffix makes this one byte long; read as a plain C string it would be empty.
constexpr auto separator = "\0"sv; // which no path holds
constexpr std::string_view at_once = "at once"; // in place of a hash that isn't known yet
constexpr int first_step = 1;

std::string hash_of(std::string_view bytes) { return hex_16(fnv1a_64(bytes)); }

// A step that was noted: what it does, the file, two more words about it, and the bytes that were there.
struct Step {
    std::string_view what, file, was, becomes, bytes;
};

// The bytes come last because they may hold the separator themselves; the four parts before them
// may not.
std::string text_of(Step const& step) { return join({ std::string(step.what), std::string(step.file), std::string(step.was), std::string(step.becomes), std::string(step.bytes) }, separator); }

// The parts are views into the text, which must outlive the step. Fewer than four separators give
// none.
std::optional<Step> read_step(std::string_view text)
{
    Step step;
    for (auto* part : { &step.what, &step.file, &step.was, &step.becomes }) {
        auto const end = text.find(separator);
        if (end == text.npos)
            return std::nullopt;
        *part = text.substr(0, end);
        text.remove_prefix(end + separator.size());
    }
    step.bytes = text;
    return step;
}

void remove_note(Path const& folder)
{
    std::error_code fault;
    std::filesystem::remove_all(folder, fault);
}

// False where somebody wrote since: then the steps before it stay too, or their words might be nowhere.
bool take_back(Path const& book_folder, Step const& step, Path const& noted)
{
    Path const file(step.file);
    if (files::inside(book_folder, file) != file)
        return false;
    if (step.what == "move") {
        Path const from(step.was);
        // Just one of the two names may exist. If it is the old one, the move had not happened yet
        // and there is nothing to do; with both or neither, nothing is touched.
        return files::exists(from) != files::exists(file) && (files::exists(from) || files::rename(file, from));
    }
    auto const now = files::read(file);
    auto const was_there = !step.was.empty();
    if (now ? was_there && *now == step.bytes : !was_there)
        return true; // it was not taken yet
    constexpr std::uint64_t a_moment = 10'000'000'000;
    // Bytes written by other means have no hash to compare, so the file's stamp must lie less than
    // a_moment after the note's. Otherwise the hash decides, and a missing file matches an empty
    // becomes, which is how a removal is noted.
    auto const is_as_made = step.becomes == at_once ? files::stamp(file) < files::stamp(noted) + a_moment : step.becomes == (now ? hash_of(*now) : "");
    if (!is_as_made)
        return false;
    // The file exists here, since one that was missing before and is missing now has returned
    // above.
    if (!was_there)
        return files::remove_file(file).has_value();
    return (now ? files::write(file, step.bytes) : files::create(file, step.bytes)).has_value();
}

void take_back(Path const& book_folder, Path const& note)
{
    // With notes 1, 2 and 3 this ends at 4, and the way back starts at 3. Without notes the second
    // loop doesn't run.
    auto last = first_step;
    while (files::exists(note / std::to_string(last)))
        ++last;
    for (auto number = last - 1; number >= first_step; --number) {
        auto const noted = note / std::to_string(number);
        auto const text = files::read(noted).value_or("");
        auto const step = read_step(text);
        if (!step || !take_back(book_folder, *step, noted))
            return;
    }
}

}

std::optional<ChangesNote> ChangesNote::begin(Path const& book_folder)
{
    if (place_of_notes().empty())
        return std::nullopt;
    auto const folder = place_of_notes() / random_text(8);
    if (!files::create_dir_all(folder))
        return std::nullopt;
    // Locked before it is named: undo_cut_ones would take a named note that nobody holds for a cut
    // change.
    auto lock = FolderLock::take(folder);
    if (!lock || !files::create(folder / name_of_book, book_folder.string()))
        return std::nullopt;
    return ChangesNote(folder, *std::move(lock));
}

ChangesNote::ChangesNote(Path folder, FolderLock lock)
    : folder_(std::move(folder))
    , lock_(std::move(lock))
{
}

ChangesNote::~ChangesNote()
{
    // Without the book's name a note says nothing, so what goes first is that.
    if (!folder_.empty() && files::remove_file(folder_ / name_of_book))
        remove_note(folder_);
}

Result<void> ChangesNote::will_write(Path const& file, Bytes before, Bytes after)
{
    return add(text_of({ "write", file.native(), before ? "there" : "", after ? hash_of(*after) : "", before.value_or("") }));
}

Result<void> ChangesNote::will_change(Path const& file, Bytes before)
{
    return add(text_of({ "write", file.native(), before ? "there" : "", at_once, before.value_or("") }));
}

Result<void> ChangesNote::will_move(Path const& from, Path const& to) { return add(text_of({ "move", to.native(), from.native(), "", "" })); }

Result<void> ChangesNote::add(std::string const& step)
{
    // Counted up before use, so the first note is 1, where take_back starts.
    return in_context("noting what changes in the book", files::create(folder_ / std::to_string(++last_step_), step));
}

void FileChanges::note_cut_ones_in(Path const& folder) { place_of_notes() = folder; }

void FileChanges::undo_cut_ones(Path const& book_folder)
{
    if (place_of_notes().empty())
        return;
    for (auto const& note : files::read_dir(place_of_notes()).value_or(std::vector<Path> {})) {
        // A note without a name belongs to no other book, so it is cleared away whichever book is
        // opened. Asked again under the lock, as the name may have been written in between.
        auto const is_of_another = [&] { return files::exists(note / name_of_book) && files::read(note / name_of_book) != book_folder.string(); };
        if (is_of_another())
            continue;
        auto const lock = FolderLock::take(note); // whoever holds it is still at it
        if (!lock || is_of_another())
            continue;
        if (files::exists(note / name_of_book)) // else the change was whole, and its note about to go
            take_back(book_folder, note);
        remove_note(note);
    }
}

}
