// The editor's chapters as files, in a folder that holds the book that went out.
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/chapter_files.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/new_book.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/versions/pass/copy/line_up.hpp"

#include <algorithm>
#include <map>
#include <tbb/parallel_for.h>

namespace folvane::pass::copy {

namespace {

// ---- Which chapters each file gets ----

struct NewChapter {
    ir::Blocks blocks; // its pictures are in the project already
    std::optional<std::size_t> file = {}; // that it stands in the midst of; none when it gets one of its own
};
using NewChapters = std::map<std::size_t, NewChapter>; // by their places in the copy

std::optional<std::size_t> file_of(LineUp const& line_up, std::size_t place)
{
    auto const& old = line_up.chapters[place].chapter;
    return old ? std::optional(line_up.book.chapters[*old].file) : std::nullopt;
}

Result<NewChapters> new_chapters(project::Project const& project, LineUp const& line_up)
{
    NewChapters chapters;
    std::optional<std::size_t> last_file;
    for (std::size_t place = 0; place < line_up.chapters.size(); ++place) {
        if (auto const file = file_of(line_up, place)) {
            last_file = file;
            continue;
        }
        std::vector<ir::Section> sections { { .id = {}, .blocks = blocks_of(line_up, place, project) } };
        Texts sources;
        ir::collect_picture_sources(sections.front().blocks, sources);
        std::map<std::string, std::string> used;
        for (auto const& source : sources) {
            if (auto const picture = line_up.document.media.find(source); picture != line_up.document.media.end())
                used.insert(*picture);
        }
        TRY(project::store_imported_pictures(project.root, sections, used));

        auto& chapter = chapters[place] = { std::move(sections.front().blocks) };
        for (auto next = place + 1; next < line_up.chapters.size() && last_file && !chapter.file; ++next) {
            if (file_of(line_up, next) == last_file)
                chapter.file = last_file;
        }
    }
    return chapters;
}

// The chapters in the order of the copy. None when nothing of the file is left.
std::optional<ir::Blocks> blocks_of_file(project::Project const& project, LineUp const& line_up, NewChapters const& new_chapters, std::size_t file)
{
    auto const& book = line_up.book;
    auto const& old_blocks = book.files[file].blocks;
    if (book.chapters_in(file) == 0)
        return old_blocks;
    auto const first = static_cast<std::size_t>(std::ranges::find(book.chapters, file, &written_book::Chapter::file) - book.chapters.begin());
    ir::Blocks blocks { old_blocks.begin(), old_blocks.begin() + std::ptrdiff_t(book.chapters[first].first) };
    auto is_left = false;
    auto const add = [&](ir::Blocks const& more) {
        blocks.insert(blocks.end(), more.begin(), more.end());
        is_left = true;
    };
    // A chapter that never went out, a map without a title, say, stays behind the one before it: no word of it can be missing.
    auto const add_unsent_from = [&](std::size_t chapter) {
        for (; chapter < book.chapters.size() && book.chapters[chapter].file == file; ++chapter) {
            if (std::ranges::find(line_up.sent, chapter, &SentParagraph::chapter) != line_up.sent.end())
                return;
            add({ old_blocks.begin() + std::ptrdiff_t(book.chapters[chapter].first), old_blocks.begin() + std::ptrdiff_t(book.chapters[chapter].end) });
        }
    };
    add_unsent_from(first);
    for (std::size_t place = 0; place < line_up.chapters.size(); ++place) {
        auto const added = new_chapters.find(place);
        if (added != new_chapters.end() && added->second.file == file)
            add(added->second.blocks);
        if (file_of(line_up, place) != file)
            continue;
        add(blocks_of(line_up, place, project));
        add_unsent_from(*line_up.chapters[place].chapter + 1);
    }
    return is_left ? std::optional(std::move(blocks)) : std::nullopt;
}

// ---- Writing them ----

struct NewText {
    bool is_gone = false;
    std::optional<std::string> text = {}; // none when it stays as it is
};

NewText new_text(project::Project const& project, LineUp const& line_up, NewChapters const& new_chapters, std::size_t number)
{
    auto const& file = line_up.book.files[number];
    auto const blocks = blocks_of_file(project, line_up, new_chapters, number);
    if (!blocks)
        return { .is_gone = true };
    if (*blocks == file.blocks || chapter::says_the_same(*blocks, file.blocks))
        return {};
    // What Markdown can't hold exactly must not keep the whole copy out: nothing of this file lands unseen.
    auto const text = file.text ? chapter::chapter_text(*file.text, *blocks) : render::markdown::blocks_to_markdown(*blocks);
    return { .text = text ? *text : chapter::rewrite(*file.text, *blocks) };
}

// Changed ones go on as Markdown. A single Word document would be read as a whole book, so the last of several does too.
void leave_no_single_word_document(written_book::WrittenBook const& book, std::vector<NewText>& texts)
{
    std::vector<std::size_t> documents;
    for (std::size_t file = 0; file < texts.size(); ++file)
        if (!book.files[file].text)
            documents.push_back(file);
    auto const known = documents.size();
    std::erase_if(documents, [&](std::size_t file) { return texts[file].is_gone || texts[file].text; });
    if (known > 1 && documents.size() == 1)
        texts[documents[0]].text = render::markdown::blocks_to_markdown(book.files[documents[0]].blocks);
}

// Gives the file's name from now on.
Result<std::string> write_file(project::Project const& project, written_book::File const& file, std::string const& text, FileChanges& changes)
{
    if (file.text) {
        TRY(changes.rewrite(file.name, text));
        return file.name;
    }
    auto name = Path(file.name).replace_extension(".md");
    if (std::filesystem::exists(project.root / name))
        name.replace_filename(project::chapter_file_name(project.root / name.parent_path(), "", name.stem().string(), "chapter"));
    TRY(changes.create(name, text));
    TRY(changes.remove(file.name));
    TRY(chapter_files::forget(project, changes, file.name));
    return name.generic_string();
}

Result<std::string> write_new_chapter(
    project::Project const& project, LineUp const& line_up, std::size_t place, ir::Blocks const& blocks, FileChanges& changes)
{
    auto folder = Path(line_up.book.files.front().name).parent_path();
    for (std::size_t before = 0; before < place; ++before) { // beside the chapter that it follows
        if (auto const& old = line_up.chapters[before].chapter)
            folder = Path(line_up.book.file_of(*old).name).parent_path();
    }
    auto const number = (place < 9 ? "0" : "") + std::to_string(place + 1) + "-";
    auto const title = title_of(line_up, line_up.chapters[place]);
    auto const name = folder / project::chapter_file_name(project.root / folder, number, title.empty() ? "untitled" : title, "section");
    TRY(changes.create(name, render::markdown::blocks_to_markdown(blocks)));
    return name.generic_string();
}

}

Result<void> write_document_sections(project::Project const& project, LineUp const& line_up)
{
    auto const& book = line_up.book;
    auto const added = TRY(new_chapters(project, line_up));
    std::vector<NewText> texts(book.files.size());
    tbb::parallel_for(std::size_t { 0 }, texts.size(), [&](std::size_t file) { texts[file] = new_text(project, line_up, added, file); });

    leave_no_single_word_document(book, texts);
    FileChanges changes(project.root);
    Texts names; // by file
    for (std::size_t file = 0; file < texts.size(); ++file) {
        auto name = texts[file].text ? TRY(write_file(project, book.files[file], *texts[file].text, changes)) : book.files[file].name;
        names.push_back(std::move(name));
    }
    Texts order;
    for (std::size_t place = 0; place < line_up.chapters.size(); ++place) {
        auto const file = added.contains(place) ? added.at(place).file : file_of(line_up, place);
        auto name = file ? names[*file] : TRY(write_new_chapter(project, line_up, place, added.at(place).blocks, changes));
        if (std::ranges::find(order, name) == order.end())
            order.push_back(std::move(name));
    }
    // Files go last, so that no new chapter takes the name of one and is taken for it. Those without a word keep their places.
    for (std::size_t file = 0; file < texts.size(); ++file) {
        if (texts[file].is_gone) {
            TRY(changes.remove(names[file]));
            TRY(chapter_files::forget(project, changes, names[file]));
        } else if (std::ranges::find(order, names[file]) == order.end())
            order.insert(order.begin() + std::ptrdiff_t(std::min(file, order.size())), names[file]);
    }
    TRY(chapter_files::list_in_order(project, changes, order));
    changes.keep();
    return {};
}

}
