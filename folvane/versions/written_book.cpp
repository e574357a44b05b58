#include "folvane/versions/written_book.hpp"

#include "base/files.hpp"
#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/versions/book_at_version.hpp"

#include <algorithm>
#include <deque>
#include <mutex>
#include <tbb/parallel_for.h>

namespace folvane::written_book {

namespace {

using project::Path;

ir::Blocks blocks_between(ir::Blocks const& blocks, std::size_t first, std::size_t end)
{
    auto const part = std::span(blocks).subspan(first, end - first);
    return { part.begin(), part.end() };
}

// ---- Reading ----

struct ReadFile {
    File file;
    std::vector<ir::Section> sections = {};
    std::vector<Chapter> chapters = {};
};

Result<File> read_blocks(project::Project const& project, Path const& path)
{
    auto name = path.lexically_relative(project.root).generic_string();
    if (!project::is_markdown_file(path)) {
        auto blocks = TRY(project::blocks_of_file(project, path));
        name_pictures_from(project.root, blocks);
        return File { std::move(name), std::nullopt, std::move(blocks) };
    }
    auto text = TRY(in_context("reading " + path.string(), files::read_to_string(path)));
    auto blocks = import::markdown::read(text);
    return File { std::move(name), std::move(text), std::move(blocks) };
}

// From one heading to the next there is one section as a rule, and its blocks are the last of them.
Result<ReadFile> read_file(project::Project const& project, Path const& path, std::size_t number)
{
    auto file = TRY(read_blocks(project, path));
    ReadFile read { std::move(file) };
    auto const& blocks = read.file.blocks;
    auto const opens_section = [level = project::split_level(project)](ir::Block const& block) {
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        return heading && heading->level <= level;
    };
    for (std::size_t first = 0, end = 0; first < blocks.size(); first = end) {
        for (end = first + 1; end < blocks.size() && !opens_section(blocks[end]);)
            ++end;
        auto sections = project::sections_of_file(project, path, blocks_between(blocks, first, end));
        auto body = end;
        for (auto const& section : sections)
            body -= section.blocks.size();
        for (auto start = first; auto& section : sections) {
            auto const has_heading = start == first && opens_section(blocks[first]);
            read.chapters.push_back({ number, start, start + has_heading, body, body + section.blocks.size() });
            start = body = read.chapters.back().end;
            read.sections.push_back(std::move(section));
        }
    }
    ir::make_section_ids_unique(read.sections);
    return read;
}

// ---- Pairing ----

struct Pairing {
    WrittenBook const &before, &after;
    std::vector<diff::SectionPair> pairs = {};

    // Each earlier chapter without a partner takes the first free one that fits.
    void pair_by(auto const& fits)
    {
        std::vector<bool> is_paired(before.chapters.size()), is_taken(after.chapters.size());
        for (auto const& pair : pairs)
            is_paired[pair.before] = is_taken[pair.after] = true;
        for (std::size_t one = 0; one < is_paired.size(); ++one) {
            for (std::size_t other = 0; other < is_taken.size() && !is_paired[one]; ++other) {
                if (is_taken[other] || !fits(one, other))
                    continue;
                pairs.push_back({ one, other });
                is_paired[one] = is_taken[other] = true;
            }
        }
    }
};

bool has_own_title(WrittenBook const& book, std::size_t chapter)
{
    auto const& title = book.book.sections[chapter].title;
    return title && std::ranges::count(book.book.sections, title, &ir::Section::title) == 1;
}

bool share_paragraphs(ir::Section const& one, ir::Section const& other)
{
    std::vector<diff::SectionPair> pairs;
    diff::pair_by_content({ &one, 1 }, { &other, 1 }, pairs);
    return !pairs.empty();
}

// A Word document that an editor changed goes on as Markdown.
std::string_view without_extension(std::string_view name) { return name.substr(0, name.rfind('.')); }

}

std::size_t WrittenBook::chapters_in(std::size_t file) const
{
    return static_cast<std::size_t>(std::ranges::count(chapters, file, &Chapter::file));
}

std::string const& WrittenBook::name_of(std::size_t chapter) const
{
    auto const& section = book.sections[chapter];
    return section.title ? *section.title : section.id;
}

Result<Shared> read(project::Project project)
{
    project.picture_sources = project::PictureSources::AsWritten;
    auto written = std::make_shared<WrittenBook>();
    written->book.meta = TRY(project::read_metadata(project));
    written->book.meta.cover.reset(); // it names the folder
    written->typography = import::typography::settings(project.config);

    auto const paths = TRY(project::manuscript_files(project));
    std::vector<Result<ReadFile>> files(paths.size());
    tbb::parallel_for(std::size_t { 0 }, paths.size(), [&](std::size_t i) { files[i] = read_file(project, paths[i], i); });

    std::vector<std::span<ir::Section>> groups;
    for (auto& file : files) {
        if (!file)
            return fail(std::move(file).error());
        groups.emplace_back(file->sections);
    }
    ir::make_section_ids_unique(groups);
    for (auto& file : files) {
        std::ranges::move(file->sections, std::back_inserter(written->book.sections));
        std::ranges::move(file->chapters, std::back_inserter(written->chapters));
        written->files.push_back(std::move(file->file));
    }
    return written;
}

Result<Shared> at_version(vcs::Repo const& repo, project::Project const& project, std::string const& version_id)
{
    // A version never changes, and the margin asks for the same two after every answer.
    constexpr std::size_t most_kept = 8;
    static std::mutex mutex; // of kept
    static std::deque<std::pair<std::string, Shared>> kept;

    auto const key = version_id + project.book_file.string();
    std::unique_lock lock(mutex);
    if (auto const found = std::ranges::find(
            kept, key, [](auto const& entry) -> auto& { return entry.first; });
        found != kept.end())
        return found->second;
    lock.unlock();

    Shared book;
    TRY(visit_version(repo, project.book_file, version_id, [&](project::Project const& then) -> Result<void> {
        book = TRY(read(then));
        return {};
    }));
    lock.lock();
    kept.emplace_front(key, book);
    kept.resize(std::min(kept.size(), most_kept));
    return book;
}

std::vector<diff::SectionPair> pair_chapters(WrittenBook const& before, WrittenBook const& after)
{
    auto const &earlier = before.book.sections, &later = after.book.sections;
    auto const same_file = [&](std::size_t one, std::size_t other) {
        return without_extension(before.file_of(one).name) == without_extension(after.file_of(other).name);
    };
    Pairing pairing { before, after };
    // A chapter that still has its file to itself is known even where titles were counted anew, or two read alike.
    pairing.pair_by([&](std::size_t one, std::size_t other) {
        auto const are_alone = same_file(one, other) && before.chapters_in(before.chapters[one].file) == 1
            && after.chapters_in(after.chapters[other].file) == 1;
        return are_alone && (earlier[one].title == later[other].title || share_paragraphs(earlier[one], later[other]));
    });
    pairing.pair_by([&](std::size_t one, std::size_t other) {
        return earlier[one].title == later[other].title && has_own_title(before, one) && has_own_title(after, other);
    });
    diff::pair_by_content(earlier, later, pairing.pairs);
    pairing.pair_by([&](std::size_t one, std::size_t other) { return same_file(one, other) && earlier[one].title == later[other].title; });
    pairing.pair_by(same_file);
    std::ranges::sort(pairing.pairs, {}, &diff::SectionPair::before);
    return std::move(pairing.pairs);
}

Result<std::string> text_of_chapter(WrittenBook const& book, std::size_t number)
{
    auto const& chapter = book.chapters[number];
    auto const& file = book.files[chapter.file];
    auto const blocks = blocks_between(file.blocks, chapter.first, chapter.end);
    if (!file.text)
        return render::markdown::blocks_to_markdown(blocks);
    auto text = chapter.end < file.blocks.size() ? chapter::cut_before(*file.text, chapter.end).first : *file.text;
    if (chapter.first > 0)
        text = chapter::cut_before(text, chapter.first).second;
    return chapter::chapter_text(text, blocks);
}

}
