/*
 * Turns manuscript files into the sections of a book. Each file is imported as blocks, given a
 * title where it lacks one, split into sections, and has its pictures resolved and its typography
 * applied. read_manuscript_files does this for many files at once, then reads some again with
 * knowledge of the files around them. read_manuscript joins the results in reading order, decides
 * what becomes of a failed file, and makes the ids unique across files.
 */
#include "folvane/project/manuscript.hpp"

#include "base/files.hpp"
#include "base/folded_name.hpp"
#include "base/percent.hpp"
#include "base/picture_head.hpp"
#include "base/unicode.hpp"
#include "folvane/import/front_pages.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/import/sections.hpp"
#include "folvane/import/typography.hpp"
#include "folvane/picture_rows.hpp"
#include "folvane/project/book_file.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/missing_titles.hpp"
#include "folvane/project/word_documents.hpp"

#include <algorithm>
#include <tbb/parallel_for.h>

namespace folvane::project {

namespace {

using Sections = std::vector<ir::Section>;

// Lower case and without the dot: "One.MD" gives "md". The check for empty is needed because
// substr(1) throws on an empty string.
std::string extension_of(Path const& file)
{
    auto extension = lower_case(file.extension().string());
    return extension.empty() ? extension : extension.substr(1);
}

}

// The picture came from a system that writes its name otherwise.
static void find_by_other_spelling(Path const& root, Path const& chapter, std::string& source)
{
    if (!ir::names_a_file(source) || Path(source).is_absolute() || files::exists(root / source))
        return;
    // The chapter's folder comes before the root, and the name as written before its decoded form,
    // so "my%20map.png" may also find "my map.png". The first file wins; with none, the source
    // stays as it was.
    for (auto const& folder : { chapter.parent_path(), root })
        for (auto const& name : { source, percent_decoded(source) })
            if (auto const found = find_named(folder, name); found && files::is_file(*found)) {
                source = files::canonicalize(*found).value_or(*found).string();
                return;
            }
}

bool is_markdown_file(Path const& file)
{
    auto const extension = extension_of(file);
    return extension == "md" || extension == "markdown" || extension == "mdown" || extension == "txt";
}

std::uint8_t split_level(Project const& project)
{
    auto const* level = setting<std::int64_t>(project, "build", "split_level");
    // Clamped while still 64 bits wide, since a bare cast would wrap 256 round to 0. A missing
    // setting means 1.
    return static_cast<std::uint8_t>(std::clamp<std::int64_t>(level ? *level : 1, 0, 255));
}

Result<ir::Blocks> blocks_of_file(Project const& project, Path const& file)
{
    auto blocks = TRY(import_manuscript_file(project, file));
    if (is_word_document(file))
        import::docx::move_attachments_out_of_titles(blocks, split_level(project));
    return blocks;
}

static bool is_high(Path const& folder, std::string const& picture)
{
    constexpr double several_lines = 72; // points
    // A picture that can't be measured counts as low, and so does one of exactly 72 points. An
    // absolute path replaces the folder in folder / picture.
    auto const size = ir::names_a_file(picture) ? size_on_screen(folder / picture) : std::nullopt;
    return size && size->height > several_lines;
}

Sections sections_of_file(Project const& project, Path const& file, ir::Blocks blocks, import::sections::Neighbours const& neighbours)
{
    auto const source = valid_utf8(file.lexically_relative(project.root).generic_string());
    auto sections = import::sections::classify(std::move(blocks), split_level(project), source, {}, neighbours);
    // Sources are first resolved against the file's folder; the search for other spellings then
    // handles what still names no existing file. Rows come after both, because is_high has to open
    // the pictures. AsWritten skips all three.
    if (project.picture_sources != PictureSources::AsWritten) {
        import::sections::resolve_picture_sources(sections, file.parent_path());
        for (auto& section : sections) {
            ir::visit_pictures(section.blocks, [&](std::string& source) { find_by_other_spelling(project.root, file, source); });
            if (project.picture_sources == PictureSources::Found && !is_word_document(file)) // which says itself how large each picture is shown
                picture_rows::set_apart(section.blocks, [&](std::string const& source, bool among_words) { return !among_words && is_high(project.root, source); });
        }
    }
    // Comes after classify, which therefore sees the words as they were typed.
    auto const typography = import::typography::settings(project.config);
    for (auto& section : sections)
        import::typography::apply_to_section(section, typography);
    return sections;
}

// The line must hold a heading, or std::get throws. Its level is brought up to one that opens a
// section: with a split level of 1, a heading of level 3 becomes level 1. Its own classes give way
// to the part's.
static ir::Block page_of_part(ir::Block const& line, std::uint8_t title_level)
{
    auto heading = std::get<ir::Heading>(line.kind);
    heading.level = std::min(heading.level, title_level);
    heading.classes = { std::string(ir::SectionKind(ir::SectionKind::Part).name()) };
    return { std::move(heading) };
}

std::vector<Result<Sections>> read_manuscript_files(Project const& project, std::vector<Path> const& files, PartPages pages)
{
    // Built once and shared by all the threads, which only read it.
    Beginnings const beginnings(project);
    auto const read_file = [&](Path const& file, import::sections::Neighbours const& neighbours) -> Result<Sections> {
        auto blocks = TRY(blocks_of_file(project, file));
        auto const title = add_missing_title(project, file, blocks, beginnings);
        // Done after add_missing_title, so that the part's page stands before the chapter's title.
        if (pages == PartPages::Added && !title.above.empty() && beginnings.begins_part(file))
            blocks.insert(blocks.begin(), page_of_part(title.above.front(), split_level(project)));
        return sections_of_file(project, file, std::move(blocks), neighbours);
    };
    // Sized beforehand, so each thread writes to its own element and the results keep the order of
    // the files, whichever is finished first.
    std::vector<Result<Sections>> read(files.size());
    tbb::parallel_for(std::size_t { 0 }, files.size(), [&](std::size_t i) { read[i] = read_file(files[i], {}); });

    auto const has_page = [](Result<Sections> const& sections) {
        return sections && std::ranges::any_of(*sections, [](ir::Section const& section) { return ir::is_front_matter_kind(section.kind) || ir::is_back_matter(section.kind); });
    };
    if (std::ranges::none_of(read, has_page))
        return read;

    // What a title names depends on the place of its file, and few files have such a title.
    std::vector<std::vector<import::sections::Neighbour>> neighbours(files.size());
    // Clears first because it runs again after a second reading. A file that failed has no
    // neighbours to offer.
    auto const note = [&](std::size_t i) {
        neighbours[i].clear();
        if (read[i])
            std::ranges::transform(*read[i], std::back_inserter(neighbours[i]), import::sections::as_neighbour);
    };
    // The end is not included: for file 2 of 5, between(0, 2) and between(3, 5) leave out the file
    // itself.
    auto const between = [&](std::size_t first, std::size_t end) {
        std::vector<import::sections::Neighbour> found;
        for (; first < end; ++first)
            found.insert(found.end(), neighbours[first].begin(), neighbours[first].end());
        return found;
    };
    for (std::size_t i = 0; i < files.size(); ++i)
        note(i);
    // One after another, not in parallel: each new result is noted before the next file is read,
    // so later files see what earlier ones became. If the second reading fails, the first result
    // stays.
    for (std::size_t i = 0; i < files.size(); ++i)
        if (has_page(read[i]))
            if (auto again = read_file(files[i], { between(0, i), between(i + 1, files.size()) })) {
                read[i] = std::move(again);
                note(i);
            }
    return read;
}

Result<Sections> read_manuscript(Project const& project, Unreadable unreadable, PartPages pages)
{
    // These may include chapters that the order names but that aren't there; check_is_there then
    // fails for them, and they are treated below like other unreadable files.
    auto const files = TRY(expected_files(project));
    auto read = read_manuscript_files(project, files, pages);

    std::vector<std::span<ir::Section>> groups;
    for (std::size_t i = 0; i < files.size(); ++i) {
        // All files have been read by now, so the error returned is the first in reading order,
        // not the first to occur.
        if (!read[i] && unreadable == Unreadable::Refused)
            return fail(std::move(read[i]).error());
        if (!read[i])
            read[i] = Sections { unreadable_section(project, files[i], read[i].error()) };
        // The spans point into the vectors in read, so ids are changed in place. Those vectors
        // must not grow or move their contents until that is done.
        groups.emplace_back(*read[i]);
    }
    ir::make_section_ids_unique(groups);

    Sections all;
    for (auto& sections : read)
        std::ranges::move(*sections, std::back_inserter(all));
    return all;
}

Result<ir::Blocks> import_manuscript_file(Project const& project, Path const& file)
{
    TRY(check_is_there(file));
    if (is_markdown_file(file)) {
        auto text = TRY(read_chapter_text(file));
        return import::markdown::read(text, import::markdown::LineEnds::KeptBesidePictures);
    }
    if (is_word_document(file)) {
        auto document = TRY(read_word_document(project, file));
        // The pictures are stored while the document is still whole; its blocks are moved out only
        // afterwards.
        TRY(store_chapter_pictures(project.root, file, document));
        return std::move(document.blocks);
    }
    return fail("unsupported manuscript format " + extension_of(file) + " (" + file.string() + ")");
}

bool is_word_document(Path const& file) { return extension_of(file) == "docx"; }

// Many novelists keep a document for each chapter.
static import::docx::Holds held_by_each_document(Project const& project)
{
    // A list that can't be made counts as empty, which means WholeBook. Two Word documents are
    // enough for OneChapter, whatever other files lie beside them.
    auto const files = expected_files(project).value_or(std::vector<Path> {});
    return std::ranges::count_if(files, is_word_document) > 1 ? import::docx::Holds::OneChapter : import::docx::Holds::WholeBook;
}

Result<import::docx::ImportedDocument> read_word_document(Project const& project, Path const& file)
{
    auto const bytes = TRY(in_context("reading " + file.string(), files::read(file)));
    auto const settings = import_settings(project);
    auto const holds = held_by_each_document(project);
    auto document = TRY(in_context("reading " + file.string(), import::docx::read_docx(bytes, {}, settings, holds)));
    if (holds == import::docx::Holds::OneChapter && settings.lines_above_chapters) {
        // Details that can't be read leave title and author empty rather than failing the chapter.
        // Each line that clear_title_of_chapter returns is reported with a count of 1.
        auto const meta = read_metadata(project).value_or(ir::Metadata {});
        auto const file_title = import::sections::title_from_file_name(file).value_or("");
        for (auto const& line : import::front_pages::clear_title_of_chapter(document.blocks, { .title = meta.title, .author = meta.author }, file_title))
            document.report.lines_above_chapters.push_back({ line, 1 });
    }
    return document;
}

}
