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
    return file.parent_path() / (file.stem().string() + "-" + std::to_string(number) + file.extension().string());
}

// Copies a picture from the pass's line to the same place in the book, or beside what lies there. Gives its source then.
Result<std::string> bring_picture(
    Path const& book_folder, Path const& line_folder, Path const& chapter, std::string const& source, FileChanges& changes)
{
    auto const from = files::is_file(line_folder / chapter.parent_path() / source) ? chapter.parent_path() : Path();
    auto const picture = files::inside(line_folder, from / source);
    if (!picture || !files::is_file(*picture))
        return source;
    auto const bytes = TRY(in_context("reading " + source, files::read(*picture)));
    Path name = source;
    for (int number = 2; files::exists(book_folder / from / name); name = numbered(source, number++)) {
        if (files::read(book_folder / from / name) == bytes)
            return name.generic_string();
    }
    TRY(changes.create((from / name).lexically_normal(), bytes));
    return name.generic_string();
}

Result<std::string> with_pictures(project::Project const& project, vcs::Repo const& repo, LandingSides const& sides, Path const& chapter,
    std::string const& text, FileChanges& changes)
{
    auto blocks = import::markdown::read(text);
    Texts sources;
    ir::collect_picture_sources(blocks, sources);
    if (sources.empty())
        return text;
    auto const line = TRY(scratch_folder("merge", "theirs"));
    TRY(vcs::write_version_files(repo, sides.theirs_id, line.path(), { .place = sides.place }));
    std::map<std::string, std::string> new_sources;
    for (auto const& source : sources)
        new_sources[source] = TRY(bring_picture(project.root, line.path(), chapter, source, changes));
    ir::rewrite_picture_sources(blocks, new_sources);
    return chapter::chapter_text(text, blocks);
}

// Gives the name of its new file, which lies in the same folder as on the pass's line.
Result<std::string> bring_chapter(
    project::Project const& project, vcs::Repo const& repo, LandingSides const& sides, std::size_t chapter, FileChanges& changes)
{
    auto const& theirs = *sides.theirs;
    Path const on_line = theirs.file_of(chapter).name;
    auto const is_alone = theirs.chapters_in(theirs.chapters[chapter].file) == 1;
    auto const stem = is_alone ? on_line.stem().string() : theirs.book.sections[chapter].title.value_or("");
    auto const name = on_line.parent_path() / project::chapter_file_name(project.root / on_line.parent_path(), "", stem, "00");

    auto const own_text = TRY(written_book::text_of_chapter(theirs, chapter));
    auto const text = TRY(with_pictures(project, repo, sides, on_line, own_text, changes));
    TRY(changes.create(name, text));
    return name.generic_string();
}

// ---- Chapters that leave ----

// Their words go to the folder "removed", each as a file of its own.
Result<void> cut_out(project::Project const& project, WrittenBook const& mine, std::vector<std::size_t> const& chapters, FileChanges& changes)
{
    auto const& file = mine.file_of(chapters.front());
    auto const folder = (project.root / file.name).parent_path();
    auto blocks = file.blocks;
    auto text = *file.text;
    for (auto const chapter : chapters | std::views::reverse) {
        auto const own_text = TRY(written_book::text_of_chapter(mine, chapter));
        auto const own_file = folder / project::chapter_file_name(folder, "", mine.name_of(chapter), "chapter");
        TRY(changes.create(own_file, own_text, project.root / file.name));
        TRY(chapter_files::take_out(project, changes, own_file));

        auto const& place = mine.chapters[chapter];
        auto const before = place.first > 0 ? chapter::cut_before(text, place.first).first : "";
        auto const behind = place.end < blocks.size() ? chapter::cut_before(text, place.end).second : "";
        auto const joined = std::string(trim(std::string(trim_end(before)) + "\n\n" + std::string(trim_start(behind)))) + "\n";
        blocks.erase(blocks.begin() + std::ptrdiff_t(place.first), blocks.begin() + std::ptrdiff_t(place.end));
        text = TRY(chapter::chapter_text(joined, blocks, chapter::Kind::FromTitle));
    }
    return changes.rewrite(file.name, text);
}

}

Result<std::uint64_t> write_sections(project::Project const& project, vcs::Repo const& repo, LandingSides const& sides,
    std::vector<ChapterSides> const& landed, FileChanges& changes)
{
    auto const& mine = *sides.mine;
    Texts coming, staying;
    for (auto const& chapter : landed) {
        if (chapter.mine)
            continue;
        auto name = TRY(bring_chapter(project, repo, sides, *chapter.theirs, changes));
        coming.push_back(std::move(name));
    }
    std::map<std::size_t, std::vector<std::size_t>> leaving; // by file
    for (std::size_t chapter = 0; chapter < mine.chapters.size(); ++chapter) {
        if (std::ranges::find(landed, std::optional(chapter), &ChapterSides::mine) == landed.end())
            leaving[mine.chapters[chapter].file].push_back(chapter);
    }
    for (std::size_t file = 0; file < mine.files.size(); ++file) {
        auto const cut = leaving.find(file);
        if (cut != leaving.end() && cut->second.size() == mine.chapters_in(file)) {
            TRY(chapter_files::take_out(project, changes, project.root / mine.files[file].name));
            continue;
        }
        if (cut != leaving.end())
            TRY(cut_out(project, mine, cut->second, changes));
        staying.push_back(mine.files[file].name);
    }
    staying.insert(staying.end(), coming.begin(), coming.end());
    TRY(chapter_files::list_in_order(project, changes, staying));
    return coming.size() + leaving.size();
}

}
