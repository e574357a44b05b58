// A change of several files of a book, done as a whole or not at all. A book is somebody's work: whatever fails halfway,
// no word may be missing afterwards, and none stand in two chapters.
#pragma once

#include "base/result.hpp"
#include "folvane/file_changes/note.hpp"

#include <filesystem>
#include <functional>
#include <optional>
#include <string_view>
#include <vector>

namespace folvane {

// What a change does to files, step by step. Paths are whole, or relative to the book's folder; none may lead out of it.
// Folders on the way are made as needed. A refusal names the file at fault. What is not kept is undone at the end.
class FileChanges {
public:
    using Path = std::filesystem::path;

    enum class Cut {
        Stays,
        IsUndone, // when the book is opened again after the program was killed or the power went
    };
    explicit FileChanges(Path book_folder, Cut cut = Cut::Stays);
    FileChanges(FileChanges const&) = delete;
    ~FileChanges() { undo(); }

    Result<void> make_folder(Path const& folder);
    Result<void> create(Path const& file, std::string_view text, Path const& model = {}); // never replaces; with the model's permissions
    Result<void> make_link(Path const& link, Path const& target); // never replaces either
    Result<void> rewrite(Path const& file, std::string_view text, std::optional<std::string_view> made_from = {}); // refused if the file no longer has the text that this one was made from
    Result<void> write(Path const& file, std::string_view text); // the one or the other
    Result<void> move(Path const& from, Path const& to); // a link still leads where it led
    Result<void> remove(Path const& file); // of a link, the link
    Result<void> remove_empty_folders(Path const& folder); // it and those in it; refuses when one holds a file
    Result<Path> remember(Path const& file); // before it is written by other means; gives its real path

    std::vector<Path> files() const; // that it has made, moved or changed, as they stand now

    void keep();
    std::vector<Path> undo(); // gives the files that could not be put back; together they hold all words
    Error undo_after(Error failure); // the failure, which then also names those files

    static void note_cut_ones_in(Path const& folder); // outside of all books; named once, when the program starts
    static void undo_cut_ones(Path const& book_folder);

private:
    Result<Path> place_of(Path const& name) const;

    struct Step {
        Path file; // as it stands now; none for a folder
        std::function<bool()> undo;
    };
    Path book_folder_;
    std::vector<Step> steps_;
    std::optional<ChangesNote> note_;
};

}
