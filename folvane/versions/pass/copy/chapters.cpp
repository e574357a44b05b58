// The editor's chapters as files, in a folder that holds the book that went out.
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/chapter_files.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/new_book.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/versions/pass/copy/line_up.hpp"

#include <algorithm>
#include <ranges>
#include <tbb/parallel_for.h>

namespace folvane::pass::copy {

namespace {

// None when nothing of the file is left.
std::optional<ir::Blocks> blocks_of_file(LineUp const& line_up, std::size_t file)
{
    auto const& book = line_up.book;
    auto blocks = book.files[file].blocks;
    auto is_left = book.chapters_in(file) == 0;
    for (auto chapter = book.chapters.size(); chapter-- > 0;) {
        auto const& place = book.chapters[chapter];
        if (place.file != file)
            continue;
        auto const in_copy = std::ranges::find(line_up.chapters, std::optional(chapter), &CopyChapter::chapter);
        auto const went_out = std::ranges::find(line_up.sent, chapter, &SentParagraph::chapter) != line_up.sent.end();
        is_left |= in_copy != line_up.chapters.end() || !went_out;
        if (!went_out) // a map without a title, say: no word of it can be missing
            continue;
        auto const now = in_copy == line_up.chapters.end() ? ir::Blocks {} : blocks_of(line_up, *in_copy);
        auto const behind = blocks.erase(blocks.begin() + std::ptrdiff_t(place.first), blocks.begin() + std::ptrdiff_t(place.end));
        blocks.insert(behind, now.begin(), now.end());
    }
    return is_left ? std::optional(std::move(blocks)) : std::nullopt;
}

struct NewText {
    bool is_gone = false;
    std::optional<std::string> text = {}; // none when it stays as it is
};

NewText new_text(LineUp const& line_up, std::size_t number)
{
    auto const& file = line_up.book.files[number];
    auto const blocks = blocks_of_file(line_up, number);
    if (!blocks)
        return { .is_gone = true };
    if (*blocks == file.blocks || chapter::says_the_same(*blocks, file.blocks))
        return {};
    // What Markdown can't hold exactly must not keep the whole copy out: nothing of this file lands unseen.
    auto const text = file.text ? chapter::chapter_text(*file.text, *blocks) : render::markdown::blocks_to_markdown(*blocks);
    return { .text = text ? *text : chapter::rewrite(*file.text, *blocks) };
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
    return name.generic_string();
}

Result<std::string> write_new_chapter(project::Project const& project, LineUp const& line_up, std::size_t place, FileChanges& changes)
{
    std::vector<ir::Section> sections { { .id = {}, .blocks = blocks_of(line_up, line_up.chapters[place]) } };
    Texts sources;
    ir::collect_picture_sources(sections.front().blocks, sources);
    auto const& pictures = line_up.document.media;
    std::map<std::string, std::string> used;
    for (auto const& source : sources) {
        if (auto const picture = pictures.find(source); picture != pictures.end())
            used.insert(*picture);
    }
    TRY(project::store_imported_pictures(project.root, sections, used));

    auto const folder = Path(line_up.book.files.front().name).parent_path();
    auto const number = (place < 9 ? "0" : "") + std::to_string(place + 1) + "-";
    auto const title = title_of(line_up, line_up.chapters[place]);
    auto const name = folder / project::chapter_file_name(project.root / folder, number, title.empty() ? "untitled" : title, "section");
    TRY(changes.create(name, render::markdown::blocks_to_markdown(sections.front().blocks)));
    return name.generic_string();
}

}

Result<void> write_document_sections(project::Project const& project, LineUp const& line_up)
{
    auto const& book = line_up.book;
    std::vector<NewText> texts(book.files.size());
    tbb::parallel_for(std::size_t { 0 }, texts.size(), [&](std::size_t file) { texts[file] = new_text(line_up, file); });

    FileChanges changes(project.root);
    Texts names; // by file
    for (std::size_t file = 0; file < texts.size(); ++file) {
        auto name = texts[file].text ? TRY(write_file(project, book.files[file], *texts[file].text, changes)) : book.files[file].name;
        names.push_back(std::move(name));
    }
    Texts order;
    for (std::size_t place = 0; place < line_up.chapters.size(); ++place) {
        auto const& old = line_up.chapters[place].chapter;
        auto name = old ? names[book.chapters[*old].file] : TRY(write_new_chapter(project, line_up, place, changes));
        if (std::ranges::find(order, name) == order.end())
            order.push_back(std::move(name));
    }
    // Files go last, so that no new chapter takes the name of one and is taken for it. Those without a word keep their places.
    for (std::size_t file = 0; file < texts.size(); ++file) {
        if (texts[file].is_gone)
            TRY(changes.remove(names[file]));
        else if (std::ranges::find(order, names[file]) == order.end())
            order.insert(order.begin() + std::ptrdiff_t(std::min(file, order.size())), names[file]);
    }
    TRY(chapter_files::list_in_order(project, changes, order));
    changes.keep();
    return {};
}

}
