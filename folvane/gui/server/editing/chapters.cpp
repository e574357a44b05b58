/*
 * Adds, splits, joins and removes the chapters of a book and changes their kind. An edit of an
 * existing chapter finds its file with find_chapter, reads it into blocks, changes those and has
 * chapter_text turn them back into text before anything is written. File changes run inside
 * change_files and go through its FileChanges, which is told to remember the book file before the
 * reading order is touched. Pages that the program writes take another way: turn_on_page sets a
 * key in the book file and makes no chapter.
 */
#include "base/files.hpp"
#include "base/number.hpp"
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/chapter_files.hpp"
#include "folvane/gui/server.hpp"
#include "folvane/gui/server/context.hpp"
#include "folvane/gui/server/editing.hpp"
#include "folvane/gui/server/file_changes.hpp"
#include "folvane/gui/server/order.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/generated_pages.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/project/missing_titles.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/reuse.hpp"

#include <algorithm>
#include <nlohmann/json.hpp>

namespace folvane::gui::server {

namespace {

// ---- Files ----

struct Chapter {
    std::vector<Path> files; // of the book, in reading order
    std::size_t place = 0; // of the chapter among them
    // The reference points into files, so it lives no longer than this Chapter. Callers that hold
    // only a temporary Chapter copy the path.
    Path const& file() const { return files[place]; } // as the book lists it: a link stays a link
};

Result<Chapter> find_chapter(BookContext const& context, std::string_view path)
{
    auto const file = TRY(manuscript_path(context, path));
    auto const project = TRY(open_project(context));
    auto files = TRY(project::manuscript_files(project));
    // Both sides are compared in canonical form, so a listed link matches the file it leads to. A
    // listed path that cannot be resolved is compared as it stands.
    auto const found = std::ranges::find(files, file, [](Path const& listed) { return files::canonicalize(listed).value_or(listed); });
    if (found == files.end())
        return fail("not a manuscript file of this project: " + std::string(path));
    // The index is worked out before files is moved into the result.
    auto const place = static_cast<std::size_t>(found - files.begin());
    return Chapter { std::move(files), place };
}

Result<std::string> read_chapter(Path const& file)
{
    if (!is_text_manuscript(file))
        return fail("only text manuscripts can be edited here");
    return project::read_chapter_text(file);
}

// "10-storm.md" gives "10", "storm.md" gives nothing, and a name of digits alone gives all of it,
// since substr accepts npos as a length.
std::string_view leading_digits(std::string_view name) { return name.substr(0, name.find_first_not_of("0123456789")); }

// "11-" behind "10-storm.md"; nothing in a manuscript that isn't numbered.
std::string next_number(std::vector<Path> const& files)
{
    auto const numbers = project::file_number_prefix(files);
    if (numbers.empty())
        return {};
    std::size_t width = 0;
    // leading_digits returns a view into a string that is gone after this statement, so just its
    // size is kept.
    for (auto const& file : files)
        width = std::max(width, leading_digits(file.filename().string()).size());
    // The widest number sets the width: after "08" and "09" comes "10-", after "008" comes "009-".
    // Widening to 64 bits before adding 1 keeps the largest number of a smaller type from wrapping
    // round.
    return zero_padded(std::uint64_t { std::ranges::max(numbers) } + 1, width) + "-";
}

// Empty lines at the start and white space at the end. What leads the first line belongs to it: it may be code.
std::string_view without_empty_ends(std::string_view text)
{
    text = trim_end(text);
    // In "\n\n    code" the first word is at 6 and the last line break before it at 1, so the text
    // is kept from 2 on, with its indent. Without a line break rfind gives npos, and adding 1
    // makes that 0: the whole text.
    auto const first_word = text.size() - trim_start(text).size();
    return text.substr(text.substr(0, first_word).rfind('\n') + 1);
}

// ---- Headings ----

std::string new_chapter_text(std::string const& title, ir::SectionKind const& kind)
{
    // set_kind adds a class where the title does not tell the kind, so the file is read back as
    // what was asked for.
    ir::Heading heading { .level = 1, .c = { { ir::Str { title } } } };
    chapter::set_kind(heading, kind);
    return std::string(trim_end(render::markdown::blocks_to_markdown({ { heading } }))) + "\n\n";
}

// The pointer leads into blocks and must not be used after something is inserted or erased there.
ir::Heading* title_of(ir::Blocks& blocks)
{
    auto* heading = blocks.empty() ? nullptr : std::get_if<ir::Heading>(&blocks.front().kind);
    return heading && heading->level == 1 ? heading : nullptr;
}

// A smaller heading names a chapter, or leaves that to the file's name, by what else stands there. Before that changes, the title is
// written down.
project::TitleLine write_title_down(project::Project const& project, Path const& file, ir::Blocks& blocks)
{
    if (blocks.empty() || !std::holds_alternative<ir::Heading>(blocks.front().kind))
        return {};
    // The title is tried out on a copy, because add_missing_title changes the blocks it is given.
    // The copy replaces the original just when the title came from a smaller heading or from the
    // file's name.
    auto titled = blocks;
    auto title = project::add_missing_title(project, file, titled, project::Beginnings(project));
    if (title.from != project::TitleFrom::SmallerHeading && title.from != project::TitleFrom::FileName) {
        // The copy with the added title is dropped here, and split_chapter must then not count a
        // block that is not there.
        title.is_added = false;
        return title;
    }
    titled.insert(titled.begin(), title.above.begin(), title.above.end());
    blocks = std::move(titled);
    return title;
}

// The first title in a file says what its chapter is. One in the metadata stays there, and a dedication needs none from the file's name.
std::string mark_kind(project::Project const& project, Path const& file, ir::SectionKind const& kind, ir::Blocks& blocks)
{
    using project::TitleFrom;
    // Headings down to the level at which the project splits its text count as titles, not just
    // those of level 1.
    auto const is_title = [level = project::split_level(project)](ir::Block const& block) {
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        return heading && heading->level <= level;
    };
    project::TitleLine found;
    auto line = std::ranges::find_if(blocks, is_title);
    // A title further down, below other blocks, is marked where it stands. With no title, or one
    // in first place, add_missing_title decides what names the chapter and where that came from.
    if (line == blocks.end() || line == blocks.begin()) {
        found = project::add_missing_title(project, file, blocks, project::Beginnings(project));
        // Nothing names this chapter, so an empty heading is put in to carry the class.
        if (found.from == TitleFrom::Nowhere)
            blocks.insert(blocks.begin(), { ir::Heading {} });
        // The insertions above invalidate the old iterator. The heading to mark is now the first
        // block.
        line = blocks.begin();
    }
    auto& heading = std::get<ir::Heading>(line->kind);
    // Taken before the words may be erased below, so that the answer can still name the chapter.
    auto title = ir::plain_text(heading.c);
    auto const needs_none = kind == ir::SectionKind::Dedication || kind == ir::SectionKind::Epigraph;
    // The heading then carries the kind without repeating the title: one from the metadata stays
    // there, and a dedication or epigraph does without the file's name.
    if (found.from == TitleFrom::Metadata || (found.from == TitleFrom::FileName && needs_none))
        heading.c.erase(heading.c.begin());
    chapter::set_kind(heading, kind);
    // set_kind may leave the class out where the title tells the kind by itself. A heading that
    // was not in the text gets it all the same, unless one is there already.
    if (found.from != TitleFrom::Text && !chapter::named_kind(heading))
        heading.classes.emplace_back(kind.name());
    // This comes last, because inserting at the front would leave the heading reference dangling.
    blocks.insert(blocks.begin(), found.above.begin(), found.above.end());
    return title;
}

Result<ir::SectionKind> section_kind(std::string_view asked)
{
    auto kind = ir::known_kind(trim(asked));
    if (!kind)
        return fail("there is no such kind of section as " + quoted(trim(asked)));
    return *kind;
}

// Of a page that only the program writes, when it can be switched on.
std::string switch_of(ir::SectionKind const& kind)
{
    // Empty both for a kind without a generated page and for a page the author may write. Callers
    // take an empty answer to mean that there is no switch.
    auto const* page = project::generated_page_kind(kind);
    return std::string(page && !page->may_be_written ? page->frontmatter_key : "");
}

// The author may write a list of other titles, or have the program's back that was switched off.
bool is_switched_off_list(project::Project const& project, ir::SectionKind const& kind)
{
    auto const* frontmatter = toml_member<TomlTable>(project.config, "frontmatter");
    // A missing key is not the same as false: the list counts as switched off just when the book
    // file says so, and there must be other titles to show.
    auto const* is_on = frontmatter ? toml_member<bool>(*frontmatter, "also_by") : nullptr;
    return kind == ir::SectionKind::AlsoBy && is_on && !*is_on && !project::also_by(project).empty();
}

Result<Json> turn_on_page(BookContext& context, ir::SectionKind const& kind)
{
    auto const project = TRY(open_project(context));
    // The page is used without a check for null, so this must be called with a kind that has a
    // generated page.
    std::string const key(project::generated_page_kind(kind)->frontmatter_key);
    if (auto const found = project.config.find("frontmatter"); found != project.config.end()) {
        auto const* table = std::get_if<TomlTable>(&found->second.kind);
        if (!table)
            return fail("[frontmatter] is not a table");
        // A value other than false means that the page is there already, also one that names a
        // single edition. A false is replaced with true.
        if (auto const value = table->find(key); value != table->end() && value->second != TomlValue { false })
            return fail("this book already has a " + std::string(kind.name()) + " page");
    }
    TRY(edit_book_toml(context, "frontmatter", { { key, TomlValue { true } } }));
    return Json { { "generated", true }, { "kind", kind.name() }, { "setting", key } };
}

}

Result<Json> new_chapter(BookContext& context, ir::SectionKind const& kind, std::string_view title)
{
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        auto const project = TRY(open_project(context));
        auto const files = TRY(project::manuscript_files(project));
        auto const is_front_matter = part_of(kind) == BookPart::FrontMatter;
        // Read before the file is created, so the parts describe the book as it was. Other kinds
        // stay at the end and need no such list.
        auto const parts = is_front_matter ? TRY(parts_of_files(context)) : BookParts {};

        auto const asked_title = collapse_whitespace(title);
        // A title of nothing but white space collapses to an empty one, and the kind's usual title
        // takes its place, in the file's name too.
        auto const used_title = asked_title.empty() ? project::default_title(kind) : asked_title;
        // The new file goes beside the last one in reading order. files must not be empty here,
        // which is one reason why remove_chapter keeps the last chapter.
        auto const folder = files.back().parent_path();
        auto const file = folder / project::chapter_file_name(folder, next_number(files), used_title, kind.name(), project::names_taken_out(project.root));
        TRY(changes.create(file, new_chapter_text(used_title, kind)));

        auto const created = below(context.folder, file);
        TRY(changes.remember(project.book_file));
        // With the highest number the new file starts out at the end of the book. Front matter is
        // brought forward from there; for other kinds both places are the end.
        TRY(bring_to(context, parts, created, BookPart::End, is_front_matter ? BookPart::FrontMatter : BookPart::End));
        return Json { { "created", created }, { "title", used_title } };
    });
}

Result<Json> new_element(BookContext& context, std::string_view asked_kind, std::string_view title)
{
    auto const kind = TRY(section_kind(asked_kind));
    // The title goes unused when a page is turned on, since the program writes that page itself.
    auto const is_turned_on = !switch_of(kind).empty() || is_switched_off_list(TRY(open_project(context)), kind);
    return is_turned_on ? turn_on_page(context, kind) : new_chapter(context, kind, title);
}

Result<Json> set_element_kind(BookContext& context, std::string_view path, std::string_view asked_kind)
{
    auto const kind = TRY(section_kind(asked_kind));
    if (!switch_of(kind).empty())
        return fail("Folvane writes the " + std::string(kind.name()) + " page itself, from the book's own file. Turn it on there rather than making a chapter into one.");

    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        auto const file = TRY(find_chapter(context, path)).file();
        auto const text = TRY(read_chapter(file));
        auto blocks = import::markdown::read(text);
        // The parts must be read before the rewrite, because the new kind may put the file in
        // another part, and bring_to needs to know where it stood.
        auto const parts = TRY(parts_of_files(context));

        auto const title = mark_kind(TRY(open_project(context)), file, kind, blocks);
        // The kind changes on purpose here. With Kind::Stays, a part made into a chapter would
        // have ".part" written back into its heading.
        auto const new_text = TRY(chapter::chapter_text(text, blocks, chapter::Kind::FromTitle));
        TRY(changes.rewrite(file, new_text, text));

        auto const old_part = parts.find(below(context.folder, file));
        TRY(changes.remember(TRY(open_project(context)).book_file));
        // A change within the same part of the book leaves the chapter in its place.
        if (old_part != parts.end() && old_part->second != part_of(kind))
            TRY(bring_to(context, parts, below(context.folder, file), old_part->second, part_of(kind)));
        return Json { { "kind", kind.name() }, { "path", path }, { "title", title } };
    });
}

Result<Json> split_chapter(BookContext& context, std::string_view path, std::uint64_t at, std::string_view asked_title)
{
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        auto const file = TRY(find_chapter(context, path)).file();
        auto const text = TRY(read_chapter(file));
        auto head = import::markdown::read(text);
        // Counted before a title may be added, because at counts the blocks of the file as it
        // stands.
        auto const end = head.size();
        auto const heading = write_title_down(TRY(open_project(context)), file, head);
        // Both halves need content. With no headings above the title, 0 is refused because the
        // first half would be empty, and end because the second would be.
        if (at <= heading.above.size() || at >= end)
            return fail("there is nothing after that point to make a chapter from.");
        // A title added in front moves the blocks along by one: at 3 the cut is then made at index
        // 4.
        auto const cut = head.begin() + static_cast<std::ptrdiff_t>(at + (heading.is_added ? 1 : 0));
        ir::Blocks tail(cut, head.end());
        head.erase(cut, head.end());

        // The text on disk does not have the added title, so here the point is used without the
        // shift.
        auto [old_head, old_tail] = chapter::cut_before(text, at);
        auto title = collapse_whitespace(asked_title);
        // A second half that begins with its own title keeps it, and the title asked for is not
        // used.
        if (auto const* heading = title_of(tail)) {
            title = ir::plain_text(heading->c);
        } else {
            title = title.empty() ? "Untitled chapter" : title;
            tail.insert(tail.begin(), { ir::Heading { .level = 1, .c = { { ir::Str { title } } }, .id = ir::slugify(title, "section") } });
            // chapter_text compares against the old text, so the new heading has to stand in that
            // as well as in the blocks.
            old_tail = render::markdown::blocks_to_markdown({ tail.front() }) + "\n" + old_tail; // above the comments, too
        }
        auto const head_text = TRY(chapter::chapter_text(old_head, head));
        // The second half is a chapter of its own and takes its kind from its title, not from the
        // chapter it was cut from.
        auto const tail_text = TRY(chapter::chapter_text(old_tail, tail, chapter::Kind::FromTitle));

        auto const name = file.filename().string();
        // The new file shares the number: from "10-storm.md" comes another name that begins with
        // "10-". Which of the two is read first is settled by the order written below.
        auto const number = std::string(leading_digits(name));
        auto const folder = file.parent_path();
        auto const new_file = folder / project::chapter_file_name(folder, number.empty() ? "" : number + "-", title, "chapter", project::names_taken_out(context.folder));
        // The second half gets its file before the old file is shortened, so its words are not
        // missing from both in between.
        TRY(changes.create(new_file, without_empty_ends(tail_text), file));
        TRY(changes.rewrite(file, without_empty_ends(head_text), text));

        auto const created = below(context.folder, new_file);
        auto order = TRY(manuscript_names_with(context, created));
        // The new name may be anywhere in the list, so it is taken out and put back right behind
        // the chapter it came from. Erasing comes before the search, as it would invalidate the
        // iterator.
        std::erase(order, created);
        if (auto const before = std::ranges::find(order, path); before != order.end()) {
            order.insert(before + 1, created);
            TRY(changes.remember(TRY(open_project(context)).book_file));
            TRY(write_order(context, order));
        }
        return Json { { "created", created }, { "split", path }, { "title", title } };
    });
}

Result<Json> join_chapter(BookContext& context, std::string_view path)
{
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        auto const chapter = TRY(find_chapter(context, path));
        if (chapter.place == 0)
            return fail("“" + std::string(path) + "” is the first chapter, so there is nothing before it to join.");
        auto const& before = chapter.files[chapter.place - 1];
        auto const text = TRY(read_chapter(chapter.file())), text_before = TRY(read_chapter(before));

        auto const project = TRY(open_project(context));
        auto blocks = import::markdown::read(text);
        project::Beginnings const others(project);
        // Even a title that only the metadata or the file's name holds can be put into the blocks
        // this way, or it would be lost with the file.
        auto const title = project::add_missing_title(project, chapter.file(), blocks, others);
        Json was_called;
        if (auto* heading = title_of(blocks)) {
            // The title lives on as a heading inside the chapter before. At level 1 it would still
            // stand there as a chapter title.
            heading->level = 2;
            was_called = ir::plain_text(heading->c);
        }
        for (auto line : title.above) {
            auto& part = std::get<ir::Heading>(line.kind);
            part.level = 2;
            if (!others.several_have_heading(trim(ir::plain_text(part.c)))) // else another chapter still names it
                blocks.insert(blocks.begin(), std::move(line));
        }
        auto joined = import::markdown::read(text_before);
        // The added blocks could change what names the chapter before, so its title is settled
        // first.
        write_title_down(project, before, joined);
        joined.insert(joined.end(), blocks.begin(), blocks.end());
        // The old text to compare against is that of both files, one after the other, so
        // chapter_text can work from the words as they were typed.
        auto const both = chapter::joined(text_before, without_empty_ends(text));
        // If Markdown cannot hold the joined chapter, this returns before the reuse record or a
        // file is touched.
        auto const joined_text = TRY(chapter::chapter_text(both, joined));

        if (auto const record = reuse::load_reuse(context.folder); record && reuse::find_page(*record, path))
            TRY(reuse::detach_page(context.folder, changes, std::string(path)));
        auto const kept_at = TRY(chapter_files::take_out(TRY(open_project(context)), changes, chapter.file()));
        TRY(changes.rewrite(kept_at, text, text)); // it went with all its words
        TRY(changes.rewrite(before, std::string(trim_end(joined_text)) + "\n", text_before)); // last: with the other's text, "storm 2.md" would be a copy of "storm.md"
        return Json { { "into", below(context.folder, before) }, { "join", path }, { "kept_at", kept_at }, { "was_called", was_called } };
    });
}

Result<Json> remove_chapter(BookContext& context, std::string_view path)
{
    return change_files(context, [&](FileChanges& changes) -> Result<Json> {
        // A chapter the book still waits for is struck from its list. No file is put aside, so
        // kept_at is null.
        if (auto const project = TRY(open_project(context)); chapter_files::is_awaited(project, path)) {
            TRY(chapter_files::forget(project, changes, std::string(path)));
            return Json { { "kept_at", nullptr }, { "removed", path } };
        }
        auto const chapter = TRY(find_chapter(context, path));
        // Refused before the page is detached from its reuse record, so a refusal changes nothing.
        if (chapter.files.size() == 1)
            return fail("This is the book's only chapter. Add another one before you take it out.");
        if (auto const record = reuse::load_reuse(context.folder); record && reuse::find_page(*record, path))
            TRY(reuse::detach_page(context.folder, changes, std::string(path)));
        auto const kept_at = TRY(chapter_files::take_out(TRY(open_project(context)), changes, chapter.file()));
        return Json { { "kept_at", kept_at }, { "removed", path } };
    });
}

}
