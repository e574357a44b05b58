#include "folvane/versions/written_book.hpp"

#include "base/files.hpp"
#include "base/hash.hpp"
#include "base/latest_few.hpp"
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/import/markdown.hpp"
#include "folvane/project/details.hpp"
#include "folvane/project/manuscript.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/versions/book_at_version.hpp"
#include "folvane/versions/missing_chapters.hpp"

#include <algorithm>
#include <map>
#include <ranges>
#include <tbb/parallel_for.h>
#include <unordered_map>
#include <unordered_set>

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
    auto text = TRY(project::read_chapter_text(path));
    auto blocks = import::markdown::read(text);
    return File { std::move(name), std::move(text), std::move(blocks) };
}

// From one title to the next there is one section as a rule, and its blocks are the last of them.
ReadFile with_sections(project::Project const& project, File file, std::size_t number, project::Beginnings const& beginnings)
{
    auto const path = project.root / file.name;
    auto titled = file.blocks;
    auto const title = project::add_missing_title(project, path, titled, beginnings);
    auto const place_in_file = [&](std::size_t at) { return title.above.size() + (title.is_added && at > 0 ? at - 1 : at); };
    auto const opens_section = [level = project::split_level(project)](ir::Block const& block) {
        auto const* heading = std::get_if<ir::Heading>(&block.kind);
        return heading && heading->level <= level;
    };
    ReadFile read { std::move(file) };
    for (std::size_t first = 0, end = 0; first < titled.size(); first = end) {
        for (end = first + 1; end < titled.size() && !opens_section(titled[end]);)
            ++end;
        auto sections = project::sections_of_file(project, path, blocks_between(titled, first, end));
        auto start = place_in_file(first), body = place_in_file(end);
        for (auto const& section : sections)
            body -= section.blocks.size();
        auto has_heading = opens_section(titled[first]) && !(title.is_added && first == 0);
        for (auto& section : sections) {
            read.chapters.push_back({
                .file = number,
                .first = start,
                .behind_heading = std::exchange(has_heading, false) ? start + 1 : start,
                .body = body,
                .end = body + section.blocks.size(),
            });
            start = body = read.chapters.back().end;
            read.sections.push_back(std::move(section));
        }
    }
    ir::make_section_ids_unique(read.sections);
    return read;
}

void put_together(std::vector<ReadFile> files, WrittenBook& book)
{
    std::vector<std::span<ir::Section>> groups;
    for (auto& file : files)
        groups.emplace_back(file.sections);
    ir::make_section_ids_unique(groups);
    for (auto& file : files) {
        std::ranges::move(file.sections, std::back_inserter(book.book.sections));
        std::ranges::move(file.chapters, std::back_inserter(book.chapters));
        book.files.push_back(std::move(file.file));
    }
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

// Runs of four words, each with the chapter of one book that has got it: what stood in its counterpart too has come from nowhere.
class WordRuns {
public:
    WordRuns(std::span<ir::Section const> sections, std::vector<ir::Section const*> const& counterparts)
    {
        for (std::size_t chapter = 0; chapter < sections.size(); ++chapter) {
            auto const old = counterparts[chapter] ? runs_of(*counterparts[chapter]) : std::vector<std::uint64_t> {};
            std::unordered_set<std::uint64_t> const known(old.begin(), old.end());
            for (auto const run : runs_of(sections[chapter]))
                if (!known.contains(run))
                    chapters_[run] = chapter;
        }
    }

    // Of the chapters that a third of these words stand in, the one that has most of them.
    std::optional<std::size_t> home_of(ir::Section const& section) const
    {
        auto const runs = runs_of(section);
        std::map<std::size_t, std::size_t> shared;
        for (auto const run : runs) {
            if (auto const found = chapters_.find(run); found != chapters_.end())
                ++shared[found->second];
        }
        std::size_t all = 0;
        for (auto const& [chapter, count] : shared)
            all += count;
        auto const most = std::ranges::max_element(shared, {}, [](auto const& entry) { return entry.second; });
        return most == shared.end() || all * 3 < runs.size() ? std::nullopt : std::optional(most->first);
    }

private:
    static std::vector<std::uint64_t> runs_of(ir::Section const& section)
    {
        constexpr std::size_t length = 4;
        std::vector<std::string> paragraphs;
        diff::paragraph_texts(section.blocks, paragraphs);
        std::vector<std::uint64_t> words, runs;
        for (auto const& paragraph : paragraphs) {
            for (auto const word : words_of(paragraph))
                words.push_back(fnv1a_64(word));
        }
        for (std::size_t at = 0; at + length <= words.size(); ++at) {
            std::uint64_t run = 0;
            for (auto word = at; word < at + length; ++word)
                run = run * 0x100000001b3 + words[word];
            runs.push_back(run);
        }
        return runs;
    }

    std::unordered_map<std::uint64_t, std::size_t> chapters_;
};

// For each chapter of one book, its counterpart in the other; else the chapter where its words stand.
std::vector<std::optional<std::size_t>> homes_of(std::span<ir::Section const> sections, std::span<ir::Section const> others,
    std::vector<diff::SectionPair> const& pairs, std::size_t diff::SectionPair::*own, std::size_t diff::SectionPair::*other)
{
    std::vector<std::optional<std::size_t>> homes(sections.size());
    std::vector<ir::Section const*> counterparts(others.size());
    for (auto const& pair : pairs) {
        homes[pair.*own] = pair.*other;
        counterparts[pair.*other] = &sections[pair.*own];
    }
    std::optional<WordRuns> runs;
    for (std::size_t chapter = 0; chapter < sections.size(); ++chapter) {
        if (homes[chapter])
            continue;
        if (!runs)
            runs.emplace(others, counterparts);
        homes[chapter] = runs->home_of(sections[chapter]);
    }
    return homes;
}

// All that a chapter says has come into another one of its title. Less than four words make no run.
bool has_come_into(ir::Section const& section, ir::Section const& other, ir::Section const& other_before)
{
    if (section.title != other.title)
        return false;
    auto const texts_of = [](ir::Section const& one) {
        std::vector<std::string> texts { one.subtitle.value_or("") };
        diff::paragraph_texts(one.blocks, texts);
        std::erase(texts, "");
        return texts;
    };
    auto const texts = texts_of(section), now = texts_of(other), before = texts_of(other_before);
    auto const has_come = [&](std::string const& text) { return std::ranges::count(now, text) > std::ranges::count(before, text); };
    return !texts.empty() && std::ranges::all_of(texts, has_come);
}

std::vector<missing_chapters::Paragraph> paragraphs_of(std::span<ir::Section const> sections)
{
    std::vector<missing_chapters::Paragraph> all;
    for (std::size_t chapter = 0; chapter < sections.size(); ++chapter) {
        std::vector<std::string> texts;
        diff::paragraph_texts(sections[chapter].blocks, texts);
        for (auto& text : texts)
            all.push_back({ chapter, std::move(text) });
    }
    return all;
}

// A Word document that an editor changed goes on as Markdown.
std::string_view without_extension(std::string_view name) { return name.substr(0, name.rfind('.')); }

// A version never changes, and the margin asks for the same ones after every answer.
LatestFew<std::string, Shared>& kept_versions()
{
    static LatestFew<std::string, Shared> versions(8);
    return versions;
}

std::string key_of(project::Project const& project, std::string const& version_id) { return version_id + project.book_file.string(); }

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
    project::Beginnings const beginnings(project);
    std::vector<Result<ReadFile>> read(paths.size());
    tbb::parallel_for(std::size_t { 0 }, paths.size(), [&](std::size_t i) {
        auto file = read_blocks(project, paths[i]);
        read[i] = file ? Result<ReadFile>(with_sections(project, *std::move(file), i, beginnings)) : fail(std::move(file).error());
    });
    std::vector<ReadFile> files;
    for (auto& file : read)
        files.push_back(TRY(std::move(file)));
    put_together(std::move(files), *written);
    return written;
}

Shared with_blocks(project::Project const& of, WrittenBook const& book, std::map<std::size_t, ir::Blocks> blocks)
{
    auto project = of;
    project.picture_sources = project::PictureSources::AsWritten;
    project::Beginnings const beginnings(project);
    std::vector<ReadFile> files;
    for (std::size_t number = 0; number < book.files.size(); ++number) {
        auto const& file = book.files[number];
        if (auto const changed = blocks.find(number); changed != blocks.end()) {
            files.push_back(with_sections(project, { file.name, file.text, std::move(changed->second) }, number, beginnings));
            continue;
        }
        auto& same = files.emplace_back(ReadFile { file });
        for (std::size_t chapter = 0; chapter < book.chapters.size(); ++chapter) {
            if (book.chapters[chapter].file != number)
                continue;
            same.sections.push_back(book.book.sections[chapter]);
            same.chapters.push_back(book.chapters[chapter]);
        }
    }
    auto written = std::make_shared<WrittenBook>();
    written->book.meta = book.book.meta;
    written->typography = book.typography;
    put_together(std::move(files), *written);
    return written;
}

Result<Shared> at_version(vcs::Repo const& repo, project::Project const& project, std::string const& version_id)
{
    if (auto const kept = kept_versions().find(key_of(project, version_id)))
        return *kept;

    Shared book;
    TRY(visit_version(repo, project.book_file, version_id, [&](project::Project const& then) -> Result<void> {
        book = TRY(read(then));
        return {};
    }));
    keep_version(project, version_id, book);
    return book;
}

void keep_version(project::Project const& project, std::string const& version_id, Shared book)
{
    kept_versions().add(key_of(project, version_id), std::move(book));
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
    // Rewritten, title and all: in a file with several chapters, it still follows the same one, but for new ones and those that are gone, and much
    // of it is there.
    auto const pair_in_front = [&](std::size_t diff::SectionPair::* side, std::size_t chapter) {
        std::optional<diff::SectionPair> nearest;
        for (auto const& pair : pairing.pairs)
            if (pair.*side < chapter && (!nearest || pair.*side > (*nearest).*side))
                nearest = pair;
        return nearest;
    };
    std::vector<bool> missing; // in the whole book: else each old chapter would be looked for in each new one
    auto const is_missing = [&](std::size_t one) {
        if (missing.empty())
            missing = missing_chapters::find(paragraphs_of(earlier), earlier.size(), paragraphs_of(later));
        return missing[one];
    };
    auto const follows_the_same = [&](std::size_t one, std::size_t other) {
        auto const front = pair_in_front(&diff::SectionPair::before, one);
        if (front != pair_in_front(&diff::SectionPair::after, other))
            return false;
        auto const are_next = one == (front ? front->before + 1 : 0) && other == (front ? front->after + 1 : 0);
        return are_next || !is_missing(one);
    };
    auto const is_there = [&](std::size_t one, std::size_t other) {
        auto const texts = paragraphs_of({ &earlier[one], 1 });
        auto const is_missing_in = [&](std::vector<missing_chapters::Paragraph> const& others) -> bool { return missing_chapters::find(texts, 1, others)[0]; };
        return is_missing_in({}) && !is_missing_in(paragraphs_of({ &later[other], 1 })); // what has no words between spaces is never missing
    };
    pairing.pair_by([&](std::size_t one, std::size_t other) {
        auto const are_alone = before.chapters_in(before.chapters[one].file) == 1 && after.chapters_in(after.chapters[other].file) == 1;
        return same_file(one, other) && (are_alone || (follows_the_same(one, other) && is_there(one, other)));
    });
    std::ranges::sort(pairing.pairs, {}, &diff::SectionPair::before);
    return std::move(pairing.pairs);
}

ChapterPaths trace_chapters(WrittenBook const& before, WrittenBook const& after)
{
    ChapterPaths paths { pair_chapters(before, after) };
    auto const &earlier = before.book.sections, &later = after.book.sections;
    paths.went_to = homes_of(earlier, later, paths.pairs, &diff::SectionPair::before, &diff::SectionPair::after);
    for (std::size_t chapter = 0; chapter < earlier.size(); ++chapter) {
        for (auto const& pair : paths.pairs)
            if (!paths.went_to[chapter] && has_come_into(earlier[chapter], later[pair.after], earlier[pair.before]))
                paths.went_to[chapter] = pair.after;
    }
    paths.came_from = homes_of(later, earlier, paths.pairs, &diff::SectionPair::after, &diff::SectionPair::before);
    return paths;
}

ChapterPaths trace_copy(WrittenBook const& sent, WrittenBook const& copy)
{
    auto paths = trace_chapters(sent, copy);
    auto const &earlier = sent.book.sections, &later = copy.book.sections;
    std::vector<bool> has_title(earlier.size());
    for (auto const& pair : paths.pairs)
        has_title[pair.before] = earlier[pair.before].title == later[pair.after].title;
    auto const is_unsure = [&](std::size_t chapter) { return !has_title[chapter] && (paths.went_to[chapter] || std::ranges::find(paths.came_from, std::optional(chapter)) != paths.came_from.end()); };
    if (std::ranges::none_of(std::views::iota(std::size_t { 0 }, earlier.size()), is_unsure))
        return paths;

    auto const missing = missing_chapters::find(paragraphs_of(earlier), earlier.size(), paragraphs_of(later));
    auto const is_missing = [&](std::size_t chapter) { return missing[chapter] && !has_title[chapter]; };
    std::erase_if(paths.pairs, [&](diff::SectionPair const& pair) { return is_missing(pair.before); });
    for (std::size_t chapter = 0; chapter < earlier.size(); ++chapter) {
        if (is_missing(chapter)) {
            paths.went_to[chapter] = std::nullopt;
            std::ranges::replace(paths.came_from, std::optional(chapter), std::nullopt);
        }
    }
    return paths;
}

ChapterPaths trace_versions(Shared const& before, Shared const& after)
{
    using Versions = std::pair<Shared, Shared>;
    static LatestFew<Versions, ChapterPaths> known(8);
    Versions versions { before, after };
    if (auto paths = known.find(versions))
        return *std::move(paths);
    auto paths = trace_copy(*before, *after);
    known.add(std::move(versions), paths);
    return paths;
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
