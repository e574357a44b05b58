#include "folvane/project/missing_titles.hpp"

#include "base/text.hpp"
#include "base/unicode.hpp"
#include "folvane/import/about.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/page_names.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/part_pages.hpp"
#include "folvane/project/unreadable.hpp"
#include "folvane/title_number.hpp"

#include <algorithm>
#include <tbb/task_arena.h>

namespace folvane::project {

namespace {

using Kind = ir::SectionKind;

std::string language_of(Project const& project)
{
    auto const* language = setting<std::string>(project, "book", "language");
    return language ? *language : "";
}

std::string words_of_heading(ir::Heading const& heading) { return std::string(trim(ir::plain_text(heading.c))); }

ir::Heading* first_line(ir::Blocks& blocks) { return blocks.empty() ? nullptr : std::get_if<ir::Heading>(&blocks.front().kind); }

std::optional<std::string> title_in_metadata(Path const& file)
{
    return is_markdown_file(file) ? import::about::said_in_metadata(read_chapter_text(file).value_or("")).title : std::nullopt;
}

bool is_heading_above(ir::Block const& block, std::uint8_t level)
{
    auto const* heading = std::get_if<ir::Heading>(&block.kind);
    return heading && heading->level <= level;
}

// Scenes and recipes have headings, too, and several in each chapter.
bool stands_alone(ir::Blocks const& blocks, std::uint8_t title_level)
{
    auto const level = std::get<ir::Heading>(blocks.front().kind).level;
    auto const next = std::find_if(blocks.begin() + 1, blocks.end(), [&](ir::Block const& block) { return is_heading_above(block, level); });
    return next == blocks.end() || is_heading_above(*next, title_level);
}

// "Chapter 1" or "1. Kapitel: Der Brief". Every chapter may have a "Scene 1".
bool is_chapter_number(ir::Block const& block)
{
    constexpr std::string_view scenes[] = { "scene", "szene", "scène" };
    auto const* heading = std::get_if<ir::Heading>(&block.kind);
    auto const words = heading ? lower_case(words_of_heading(*heading)) : "";
    auto const number = title_number::read(words);
    return number && number->counts == title_number::Counts::Chapters
        && std::ranges::none_of(scenes, [&](std::string_view scene) { return words.substr(0, words.size() - number->title.size()).contains(scene); });
}

bool names_part(ir::Heading const& heading)
{
    auto const words = words_of_heading(heading);
    auto const number = title_number::read(words);
    return heading.classes.empty() ? import::sections::canonical_kind(words) == Kind::Part || (number && number->counts == title_number::Counts::Parts)
                                   : heading.classes == std::vector { std::string(Kind(Kind::Part).name()) };
}

// "Part 1 Chapter 2", "The Long Way Chapter One"
bool ends_with_chapter_number(std::string_view name)
{
    return std::ranges::any_of(words_of(name), [&](std::string_view word) {
        auto const number = title_number::read(name.substr(static_cast<std::size_t>(word.data() - name.data())));
        return number && number->counts == title_number::Counts::Chapters && number->title.empty();
    });
}

// "What the Sea Left.md" is called as the author calls it, and may begin with a scene's heading. "Chapter 3 draft.md" and "boat poem.md"
// are names for the author alone.
bool is_typed_title(Path const& file, std::string_view title)
{
    auto const stem = characters_of(valid_utf8(file.stem().string()));
    auto const letter = std::ranges::find_if(stem, is_letter);
    return stem.contains(U' ') && letter != stem.end() && !is_lower_case(*letter) && title.find_first_of("0123456789") == title.npos;
}

// A smaller heading at the start of a file names the chapter, unless the file's name does and that heading is one of its scenes.
bool names_chapter(Path const& file, std::string_view name, ir::Blocks const& blocks, std::uint8_t title_level, Beginnings const& others)
{
    auto const heading = words_of_heading(std::get<ir::Heading>(blocks.front().kind));
    if (!is_markdown_file(file) || !import::sections::pictures_in(blocks.front()).empty())
        return false;
    auto const in_name = letters_and_digits(name), in_heading = letters_and_digits(heading);
    if (in_heading.contains(in_name) || ends_with_chapter_number(name))
        return true;
    auto const kind = lower_case(name) == "index" ? Kind::Chapter : import::sections::canonical_kind(name); // web sites call any page "index"
    if (kind != Kind::Chapter)
        return import::sections::canonical_kind(heading) == kind;
    if (std::string_view("0123456789").contains(name.back()) || others.are_counted_after(name)) // "ch05", "Recipe 2", "2024-05-12"
        return true;
    auto const is_numbered = is_chapter_number(blocks.front()) && std::ranges::count_if(blocks, is_chapter_number) == 1; // where there are more, the file is a whole book
    auto const may_be_title = !is_typed_title(file, name) || in_name.contains(in_heading);
    return is_numbered || (may_be_title && stands_alone(blocks, title_level) && !others.several_have_heading(heading));
}

}

// Files are read side by side: whoever reads the beginnings must not take up another file meanwhile, which would wait for them.
void Beginnings::read_once() const
{
    std::call_once(is_read_, [&] { tbb::this_task_arena::isolate([&] { read(); }); });
}

void Beginnings::read() const
{
    title_number::InTextOf const in_text(language_of(project_));
    auto const files = manuscript_files(project_).value_or(std::vector<Path> {});
    file_count_ = files.size();
    std::vector<PartLine> parts;
    for (auto const& file : files) {
        names_.push_back(import::sections::title_from_file_name(file).value_or(""));
        auto const text = is_markdown_file(file) ? read_chapter_text(file).value_or("") : "";
        if (auto title = import::about::said_in_metadata(text).title)
            titles_.push_back(*std::move(title));
        auto const words = trim_start(std::string_view(text).substr(import::markdown::length_of_metadata(text)));
        auto const line = words.substr(0, words.find('\n'));
        auto title = import::markdown::read(line);
        auto const* heading = first_line(title);
        if (heading)
            headings_.push_back(words_of_heading(*heading));
        // A remark may stand above the name of a part, and the words of its note below the text.
        auto const may_name_part = line.starts_with('<') || line.contains('[') || (heading && names_part(*heading));
        auto blocks = may_name_part ? import::markdown::read(words) : ir::Blocks {};
        if (auto const* part = first_line(blocks); part && names_part(*part) && !is_books_title(*part)) {
            auto const has_chapter = blocks.size() > 2 && std::holds_alternative<ir::Heading>(blocks[1].kind);
            parts.push_back({ file, letters_and_digits(words_of_heading(*part)), has_chapter });
            std::ranges::copy_if(part->c, std::back_inserter(parts.back().notes), [](ir::Inline const& run) { return std::holds_alternative<ir::Note>(run.kind); });
        }
    }
    behind_part_pages_ = files_behind_part_pages(parts);
}

// All that have one. Unless it is known as the book's they are most of the book: two letters in a novel may well be called the same.
bool Beginnings::all_have_title(std::string_view title) const
{
    read_once();
    auto const* book_title = setting<std::string>(project_, "book", "title");
    auto const is_books = (book_title && *book_title == title) || 2 * titles_.size() > file_count_;
    return titles_.size() > 1 && is_books && std::ranges::count(titles_, title) == std::ssize(titles_);
}

bool Beginnings::several_have_heading(std::string_view heading) const
{
    read_once();
    return std::ranges::count(headings_, heading) > 1;
}

bool Beginnings::are_counted_after(std::string_view name) const
{
    read_once();
    auto const counts = [&](std::string_view other) {
        return other.starts_with(name) && other.size() > name.size() + 1 && other[name.size()] == ' ' && other.find_first_not_of("0123456789", name.size() + 1) == other.npos;
    };
    return std::ranges::any_of(names_, counts);
}

bool Beginnings::repeat_their_part() const
{
    read_once();
    return !behind_part_pages_.empty();
}

bool Beginnings::begins_part(Path const& file) const
{
    read_once();
    return behind_part_pages_.contains(file);
}

bool Beginnings::is_books_title(ir::Heading const& heading) const
{
    auto const* title = setting<std::string>(project_, "book", "title");
    return title && heading.classes.empty() && letters_and_digits(words_of_heading(heading)) == letters_and_digits(*title);
}

bool Beginnings::stands_above_chapters(ir::Heading const& heading) const
{
    return is_books_title(heading) && several_have_heading(words_of_heading(heading));
}

// Nobody can mark a Word document, so its name says what the chapter in it is.
static void take_kind_from_name(std::optional<page_names::PageName> const& name, ir::Blocks& blocks, std::uint8_t title_level)
{
    auto& title = std::get<ir::Heading>(blocks.front().kind);
    auto const is_only_chapter = std::none_of(blocks.begin() + 1, blocks.end(), [&](ir::Block const& block) { return is_heading_above(block, title_level); });
    if (name && name->is_page == page_names::Sure::Always && is_only_chapter && import::sections::canonical_kind(words_of_heading(title)) == Kind::Chapter)
        title.classes.emplace_back(Kind(name->kind).name());
}

static TitleFrom add_title(Project const& project, Path const& file, ir::Blocks& blocks, Beginnings const& others)
{
    auto const title_level = split_level(project);
    auto const file_title = import::sections::title_from_file_name(file);
    auto const page = page_names::read(file_title.value_or(""));
    auto* heading = first_line(blocks);
    if (heading && heading->level <= title_level) {
        if (!is_markdown_file(file))
            take_kind_from_name(page, blocks, title_level);
        if (!words_of_heading(*heading).empty())
            return TitleFrom::Text;
        auto const said = title_in_metadata(file);
        auto const title = said || heading->c.empty() ? said : file_title; // the author has put a picture there
        if (title)
            heading->c.insert(heading->c.begin(), { ir::Str { *title } });
        return said ? TitleFrom::Metadata : title ? TitleFrom::FileName
                                                  : TitleFrom::Text;
    }

    auto title = title_in_metadata(file);
    if (title && others.all_have_title(*title))
        title = std::nullopt;
    auto const is_said_again = [&] { return letters_and_digits(words_of_heading(*heading)) == letters_and_digits(*title); };
    if (heading && title_level > 0 && (title ? is_said_again() : names_chapter(file, file_title.value_or(""), blocks, title_level, others))) {
        heading->level = title_level;
        return TitleFrom::SmallerHeading;
    }
    auto const from = title ? TitleFrom::Metadata : TitleFrom::FileName;
    if (!title && !blocks.empty()) // an empty file is no chapter yet
        title = file_title;
    if (!title)
        return TitleFrom::Nowhere;
    ir::Heading line { .level = std::min<std::uint8_t>(1, title_level), .c = { { ir::Str { *title } } } };
    if (page && page->is_page == page_names::Sure::Always && import::sections::canonical_kind(*title) == Kind::Chapter)
        line.classes.emplace_back(Kind(page->kind).name());
    blocks.insert(blocks.begin(), { std::move(line) });
    return from;
}

// A part above the title of one of its chapters. Where smaller headings count several, the file is the part.
static bool begins_with_part(Path const& file, ir::Blocks const& blocks, std::uint8_t title_level, Beginnings const& others)
{
    if (title_level == 0 || !is_markdown_file(file) || !names_part(std::get<ir::Heading>(blocks[0].kind)) || !others.repeat_their_part())
        return false;
    auto const name = import::sections::title_from_file_name(file).value_or("");
    return is_heading_above(blocks[1], title_level) || (std::ranges::count_if(blocks, is_chapter_number) < 2 && names_chapter(file, name, { blocks.begin() + 1, blocks.end() }, title_level, others));
}

TitleLine add_missing_title(Project const& project, Path const& file, ir::Blocks& blocks, Beginnings const& others)
{
    title_number::InTextOf const in_text(language_of(project));
    TitleLine title;
    if (auto const* heading = first_line(blocks); heading && blocks.size() > 1 && std::holds_alternative<ir::Heading>(blocks[1].kind)
        && (others.stands_above_chapters(*heading) || begins_with_part(file, blocks, split_level(project), others))) {
        title.above.push_back(std::move(blocks.front()));
        blocks.erase(blocks.begin());
    }
    auto const lines = blocks.size();
    title.from = add_title(project, file, blocks, others);
    title.is_added = blocks.size() > lines;
    return title;
}

}
