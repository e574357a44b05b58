/*
 * Turns the landed row of chapters into changes of the author's files: chapters that only the
 * pass's line has come in, and the author's chapters that the row lacks are taken out.
 * write_sections first applies what sides.leaving holds, then collects the arrivals, then goes
 * through the author's files in their order, and lists the resulting files last. All steps share
 * one FileChanges from the caller. The folder from files_that_come has to be filled before,
 * because pictures are copied out of it while the arrivals are collected.
 */
#include "folvane/versions/pass/write_sections.hpp"

#include "base/files.hpp"
#include "base/scratch_folder.hpp"
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/chapter_files.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/project/file_names.hpp"

#include <algorithm>
#include <ranges>

namespace folvane::pass {

namespace {

using written_book::WrittenBook;

// ---- Chapters that come ----

Path numbered(Path const& file, int number)
{
    // "images/map.png" with the number 2 gives "images/map-2.png".
    return file.parent_path() / (file.stem().string() + "-" + std::to_string(number) + file.extension().string());
}

// Copies a picture from the pass's line to the same place in the book, or beside what lies there. Gives its source then.
Result<std::string> bring_picture(
    Path const& book_folder, Path const& line_folder, Path const& chapter, std::string const& source, FileChanges& changes)
{
    // A source is looked for beside its chapter first, then from the top of the line's folder. The
    // same start is used in the book, so the source means the same place there.
    auto const from = files::is_file(line_folder / chapter.parent_path() / source) ? chapter.parent_path() : Path();
    auto const picture = files::inside(line_folder, from / source);
    // A source without a file in the line's folder stays as it is written; that is no failure.
    if (!picture || !files::is_file(*picture))
        return source;
    auto const bytes = TRY(in_context("reading " + source, files::read(*picture)));
    Path name = source;
    // Each try numbers the original source, not the last name: after "map.png" come "map-2.png"
    // and "map-3.png". The loop ends at the first name that is free, or at a picture with the same
    // bytes, which is used again instead of copied.
    for (int number = 2; files::exists(book_folder / from / name); name = numbered(source, number++)) {
        if (files::read(book_folder / from / name) == bytes)
            return name.generic_string();
    }
    // Normalizing turns "part/../images/map.png" into "images/map.png". The name that is given
    // back stays relative to where the source was found, as the chapter needs it.
    TRY(changes.create((from / name).lexically_normal(), bytes));
    return name.generic_string();
}

Result<std::string> with_pictures(
    project::Project const& project, Path const& line_folder, Path const& chapter, std::string const& text, FileChanges& changes)
{
    auto blocks = import::markdown::read(text);
    Texts sources;
    ir::collect_picture_sources(blocks, sources);
    std::map<std::string, std::string> new_sources;
    for (auto const& source : sources)
        new_sources[source] = TRY(bring_picture(project.root, line_folder, chapter, source, changes));
    // Without pictures the text goes on exactly as it was, and isn't written anew from its blocks.
    if (new_sources.empty())
        return text;
    ir::rewrite_picture_sources(blocks, new_sources);
    return chapter::chapter_text(text, blocks);
}

struct NewText {
    Path on_line; // the file of the pass's line that it comes from
    std::string text;
};

// Both ways in, as a new file and as text within one of the author's, go through here, so the
// pictures come along either way.
Result<NewText> text_that_comes(
    project::Project const& project, LandingSides const& sides, Path const& line_folder, std::size_t chapter, FileChanges& changes)
{
    Path const on_line = sides.theirs->file_of(chapter).name;
    auto const own_text = TRY(written_book::text_of_chapter(*sides.theirs, chapter));
    auto text = TRY(with_pictures(project, line_folder, on_line, own_text, changes));
    return NewText { on_line, std::move(text) };
}

// Gives the name of its new file, which lies in the same folder as on the pass's line.
Result<std::string> bring_chapter(
    project::Project const& project, LandingSides const& sides, Path const& line_folder, std::size_t chapter, FileChanges& changes)
{
    auto const& theirs = *sides.theirs;
    auto const [on_line, text] = TRY(text_that_comes(project, sides, line_folder, chapter, changes));
    // The name of a file with a single chapter can be kept. A file with several can't lend its
    // name to one of them, so the chapter's title names the new file, or an empty stem if it has
    // none.
    auto const is_alone = theirs.chapters_in(theirs.chapters[chapter].file) == 1;
    auto const stem = is_alone ? on_line.stem().string() : theirs.book.sections[chapter].title.value_or("");
    auto const name = on_line.parent_path() / project::chapter_file_name(project.root / on_line.parent_path(), "", stem, "00");
    TRY(changes.create(name, text));
    return name.generic_string();
}

// ---- Chapters of one file ----

// Changes a file from its end, so that the places of the chapters before hold.
class ChapterFile {
public:
    // The file must have a text, as it is read here without a check.
    explicit ChapterFile(written_book::File const& file)
        : blocks_(file.blocks)
        , text_(*file.text)
    {
    }

    Result<void> cut(written_book::Chapter const& chapter)
    {
        // With ten blocks and a chapter from 3 up to 6, the text before block 3 and the text from
        // block 6 on stay, and blocks 3, 4 and 5 go. At either edge of the file there is nothing
        // to split off, so that piece is empty.
        auto const before = chapter.first > 0 ? chapter::cut_before(text_, chapter.first).first : "";
        // The end is compared with the count of blocks, so this has to come before they are
        // erased.
        auto const behind = chapter.end < blocks_.size() ? chapter::cut_before(text_, chapter.end).second : "";
        blocks_.erase(blocks_.begin() + std::ptrdiff_t(chapter.first), blocks_.begin() + std::ptrdiff_t(chapter.end));
        return join({ before, behind });
    }

    Result<void> insert_behind(written_book::Chapter const& chapter, std::string const& text)
    {
        // Behind the last chapter there is no block to split at, so the whole text stands before
        // what is inserted.
        auto const [before, behind] = chapter.end < blocks_.size() ? chapter::cut_before(text_, chapter.end) : std::pair(text_, std::string());
        auto const blocks = import::markdown::read(text);
        blocks_.insert(blocks_.begin() + std::ptrdiff_t(chapter.end), blocks.begin(), blocks.end());
        return join({ before, text, behind });
    }

    std::string const& text() const { return text_; }

private:
    Result<void> join(Texts const& texts)
    {
        std::string joined;
        // Blank pieces are passed over, so a chapter cut at the edge of the file leaves no joint
        // there.
        for (auto const& text : texts)
            joined = joined.empty() ? text : trim(text).empty() ? joined
                                                                : chapter::joined(joined, text);
        text_ = TRY(chapter::chapter_text(std::string(trim(joined)) + "\n", blocks_, chapter::Kind::FromTitle));
        return {};
    }

    // The file is held twice, as blocks and as text. The places in a chapter count blocks, and the
    // text is split at the same places, so every change must be made to both.
    ir::Blocks blocks_;
    std::string text_;
};

// Its words go to the folder "removed", as a file of its own.
Result<void> keep_removed(project::Project const& project, WrittenBook const& mine, std::size_t chapter, FileChanges& changes)
{
    auto const& file = mine.file_of(chapter);
    auto const folder = (project.root / file.name).parent_path();
    auto const own_text = TRY(written_book::text_of_chapter(mine, chapter));
    auto const own_file = folder / project::chapter_file_name(folder, "", mine.name_of(chapter), "chapter");
    TRY(changes.create(own_file, own_text, project.root / file.name));
    // The chapter becomes a file first, so that it can be taken out the same way as a whole file
    // in write_sections.
    TRY(chapter_files::take_out(project, changes, own_file));
    return {};
}

// ---- The whole landing ----

struct Arrivals {
    std::map<std::size_t, Texts> behind_chapter = {}; // texts, by the author's chapter that they follow in its file
    std::map<std::size_t, Texts> behind_file = {}; // names of new files, by the author's file that they follow
    Texts first = {}; // those before all others
};

// Follows the landed row and remembers the last chapter of the author's. If that is chapter 0, and
// chapter 1 is in the same file, two new ones after it are kept as texts behind chapter 0. If
// chapter 1 begins another file, they become files that follow the first. The keys are always
// chapters that stay, since they come from the landed row.
Result<Arrivals> arrivals_of(project::Project const& project, LandingSides const& sides, std::vector<ChapterSides> const& landed,
    Path const& line_folder, FileChanges& changes)
{
    auto const& mine = *sides.mine;
    Arrivals arrivals;
    std::optional<std::size_t> last; // of the author's own
    for (auto const& chapter : landed) {
        if (chapter.mine) {
            last = chapter.mine;
            continue;
        }
        auto const stands_within = last && *last + 1 < mine.chapters.size() && mine.chapters[*last + 1].file == mine.chapters[*last].file;
        // A file without a text can't be split, so what comes there gets a file of its own behind
        // it.
        if (stands_within && mine.file_of(*last).text) {
            auto text = TRY(text_that_comes(project, sides, line_folder, *chapter.theirs, changes));
            arrivals.behind_chapter[*last].push_back(std::move(text.text));
            continue;
        }
        auto name = TRY(bring_chapter(project, sides, line_folder, *chapter.theirs, changes));
        (last ? arrivals.behind_file[mine.chapters[*last].file] : arrivals.first).push_back(std::move(name));
    }
    return arrivals;
}

// Chapters come into a file of the author's, and others leave it.
Result<void> change_file(project::Project const& project, WrittenBook const& mine, std::size_t number, std::vector<bool> const& stays,
    Arrivals const& arrivals, FileChanges& changes)
{
    // Stays empty until a chapter comes or leaves, so that an untouched file is not rewritten.
    std::optional<ChapterFile> file;
    for (auto chapter = mine.chapters.size(); chapter-- > 0;) {
        auto const found = arrivals.behind_chapter.find(chapter);
        auto const coming = found == arrivals.behind_chapter.end() ? Texts {} : found->second;
        if (mine.chapters[chapter].file != number || (stays[chapter] && coming.empty()))
            continue;
        if (!file)
            file.emplace(mine.files[number]);
        // Each text goes directly behind the chapter and pushes the earlier ones back, so putting
        // in the last one first leaves them in their order.
        for (auto const& text : coming | std::views::reverse)
            TRY(file->insert_behind(mine.chapters[chapter], text));
        // Such a chapter has no texts coming behind it, because arrivals hang on chapters that
        // stay. So only one of the two changes is made for any chapter.
        if (!stays[chapter]) {
            TRY(keep_removed(project, mine, chapter, changes));
            TRY(file->cut(mine.chapters[chapter]));
        }
    }
    return file ? changes.rewrite(mine.files[number].name, file->text(), *mine.files[number].text) : Result<void> {};
}

}

Result<ScratchFolder> files_that_come(vcs::Repo const& repo, LandingSides const& sides, std::vector<ChapterSides> const& landed)
{
    Texts pictures;
    for (auto const& chapter : landed)
        if (!chapter.mine)
            ir::collect_picture_sources(sides.theirs->file_of(*chapter.theirs).blocks, pictures);
    auto folder = TRY(scratch_folder("merge", "theirs"));
    // Without pictures the folder stays empty, as nothing else is read from it. The caller has to
    // keep it until write_sections has copied from it.
    if (!pictures.empty())
        TRY(vcs::write_version_files(repo, sides.theirs_id, folder.path(), { .book = sides.place }));
    return folder;
}

Result<std::uint64_t> write_sections(project::Project const& project, LandingSides const& sides, std::vector<ChapterSides> const& landed,
    Path const& line_folder, FileChanges& changes)
{
    TRY(suggest::apply(sides.leaving, changes));
    auto const& mine = *sides.mine;
    // False to begin with, so a chapter of the author's that the landed row doesn't name leaves
    // the book.
    std::vector<bool> stays(mine.chapters.size());
    // Each chapter that comes counts once, and so does each file that loses chapters, however
    // many. Two arrivals and one file that loses three chapters give 3.
    std::uint64_t changed = 0;
    for (auto const& chapter : landed) {
        if (chapter.mine)
            stays[*chapter.mine] = true;
        else
            ++changed;
    }
    auto const arrivals = TRY(arrivals_of(project, sides, landed, line_folder, changes));
    Texts order = arrivals.first;
    for (std::size_t number = 0; number < mine.files.size(); ++number) {
        std::size_t staying = 0;
        for (std::size_t chapter = 0; chapter < stays.size(); ++chapter)
            staying += mine.chapters[chapter].file == number && stays[chapter] ? 1 : 0;
        auto const chapters = mine.chapters_in(number);
        if (staying < chapters)
            ++changed;
        // A file that never had a chapter also has none staying, but it is kept and listed.
        if (staying == 0 && chapters > 0) {
            TRY(chapter_files::take_out(project, changes, project.root / mine.files[number].name));
        } else {
            TRY(change_file(project, mine, number, stays, arrivals, changes));
            order.push_back(mine.files[number].name);
        }
        if (auto const behind = arrivals.behind_file.find(number); behind != arrivals.behind_file.end())
            std::ranges::copy(behind->second, std::back_inserter(order));
    }
    TRY(chapter_files::list_in_order(project, changes, order));
    return changed;
}

}
