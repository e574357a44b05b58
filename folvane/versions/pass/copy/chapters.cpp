// The editor's chapters as files, in a folder that holds the book that went out.
#include "base/text.hpp"
#include "folvane/chapter.hpp"
#include "folvane/chapter_files.hpp"
#include "folvane/project/file_names.hpp"
#include "folvane/project/new_book.hpp"
#include "folvane/render/markdown.hpp"
#include "folvane/versions/pass/copy/line_up.hpp"
#include "folvane/versions/pass/copy/words.hpp"
#include "folvane/versions/proposals.hpp"

#include <algorithm>
#include <map>
#include <ranges>
#include <set>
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
        std::vector<ir::Section> sections { { .id = {}, .blocks = blocks_of(line_up, place, project.root) } };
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
    ir::Blocks blocks;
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
    add_unsent_from(static_cast<std::size_t>(std::ranges::find(book.chapters, file, &written_book::Chapter::file) - book.chapters.begin()));
    for (std::size_t place = 0; place < line_up.chapters.size(); ++place) {
        auto const added = new_chapters.find(place);
        if (added != new_chapters.end() && added->second.file == file)
            add(added->second.blocks);
        if (file_of(line_up, place) != file)
            continue;
        add(blocks_of(line_up, place, project.root));
        add_unsent_from(*line_up.chapters[place].chapter + 1);
    }
    return is_left ? std::optional(std::move(blocks)) : std::nullopt;
}

// ---- What an earlier copy had ----

constexpr std::size_t a_sentence = 40; // letters; shorter lines may stand anywhere

// An editor can send the chapters one by one. Those that a copy hasn't got are put where the earlier copy has them.
class WithOthers {
public:
    WithOthers(written_book::WrittenBook const& earlier, LineUp& line_up)
        : earlier_(earlier)
        , line_up_(line_up)
        , chapters_(earlier.chapters.size())
    {
        for (auto const& [before, after] : written_book::pair_chapters(line_up.book, earlier))
            chapters_[after].sent = before;
        for (std::size_t number = 0; number < chapters_.size(); ++number) {
            for (auto const& block : earlier.book.sections[number].blocks)
                for (auto const& paragraph : render::docx::paragraphs_of(block))
                    chapters_[number].texts.insert(seen_text(paragraph.lead, paragraph.words, line_up.references));
        }
        join_strays();
        find_chapters();
    }

    bool add()
    {
        if (!is_part())
            return false;
        auto const count = places_.size();
        std::size_t at = 0;
        std::optional<std::size_t> last; // of the book that went out
        for (std::size_t number = 0; number < chapters_.size(); ++number) {
            auto const& own = chapters_[number];
            last = own.sent ? own.sent : last;
            if (own.place)
                at = static_cast<std::size_t>(std::ranges::find(places_, own.place) - places_.begin()) + 1;
            if (own.is_here || (!own.sent && is_between_two(number)))
                continue;
            // Behind those that come for the first time, if they went out before it.
            for (auto is_behind = false; at < places_.size() && !is_known(places_[at]); ++at) {
                auto const& chapter = line_up_.chapters[at].chapter;
                is_behind = chapter ? last && *chapter < *last : is_behind;
                if (!is_behind)
                    break;
            }
            line_up_.chapters.insert(line_up_.chapters.begin() + std::ptrdiff_t(at), CopyChapter { .chapter = own.sent, .title = {}, .kept = blocks_in(earlier_, number) });
            places_.insert(places_.begin() + std::ptrdiff_t(at++), std::nullopt);
        }
        return places_.size() > count;
    }

private:
    struct Chapter { // of the earlier copy
        std::optional<std::size_t> sent = {};
        std::set<std::string> texts = {};
        bool is_here = false; // in the new copy, perhaps joined to another
        std::optional<std::size_t> place = {}; // there
    };

    static ir::Blocks blocks_in(written_book::WrittenBook const& book, std::size_t chapter)
    {
        auto const& blocks = book.file_of(chapter).blocks;
        return { blocks.begin() + std::ptrdiff_t(book.chapters[chapter].first), blocks.begin() + std::ptrdiff_t(book.chapters[chapter].end) };
    }

    Chapter* earlier_of(std::size_t sent)
    {
        auto const found = std::ranges::find(chapters_, std::optional(sent), &Chapter::sent);
        return found == chapters_.end() ? nullptr : &*found;
    }

    // Else it had gone to another chapter by then.
    static bool had(Chapter const& chapter, CopyParagraph const& paragraph)
    {
        return chapter.texts.contains(paragraph.seen)
            || std::ranges::any_of(chapter.texts, [&](std::string const& text) { return proposals::is_reworded(text, paragraph.seen); });
    }

    // Where a chapter is missing, what the editor had moved out of it looks like its beginning.
    void join_strays()
    {
        auto& chapters = line_up_.chapters;
        for (std::size_t at = 1; at < chapters.size();) {
            auto const* earlier = chapters[at].chapter && !chapters[at].title ? earlier_of(*chapters[at].chapter) : nullptr;
            auto const was_there = [&](std::size_t paragraph) { return had(*earlier, line_up_.copy[paragraph]); };
            if (!earlier || std::ranges::any_of(chapters[at].paragraphs, was_there)) {
                ++at;
                continue;
            }
            std::ranges::move(chapters[at].paragraphs, std::back_inserter(chapters[at - 1].paragraphs));
            chapters.erase(chapters.begin() + std::ptrdiff_t(at));
        }
    }

    void find_chapters()
    {
        for (std::size_t at = 0; at < line_up_.chapters.size(); ++at) {
            auto const& chapter = line_up_.chapters[at];
            places_.emplace_back(at);
            auto const is_it = [&](Chapter const& one) {
                if (chapter.chapter || one.sent)
                    return one.sent == chapter.chapter;
                auto const& title = earlier_.book.sections[static_cast<std::size_t>(&one - chapters_.data())].title;
                auto const has = [&](std::size_t paragraph) { return is_sentence_of(one, line_up_.copy[paragraph]); };
                return !one.place && ((title && *title == title_of(line_up_, chapter)) || std::ranges::any_of(chapter.paragraphs, has));
            };
            if (auto const found = std::ranges::find_if(chapters_, is_it); found != chapters_.end()) {
                found->place = at;
                found->is_here = true;
            }
        }
        std::set<std::size_t> sent;
        for (auto const& paragraph : line_up_.sent)
            sent.insert(paragraph.chapter);
        for (auto& one : chapters_) {
            auto const has = [&](CopyParagraph const& paragraph) {
                if (!one.sent)
                    return is_sentence_of(one, paragraph);
                return paragraph.origin && line_up_.sent[*paragraph.origin].chapter == *one.sent && paragraph.seen.size() >= a_sentence && had(one, paragraph);
            };
            one.is_here = one.is_here || (one.sent && !sent.contains(*one.sent)) || std::ranges::any_of(line_up_.copy, has);
        }
    }

    static bool is_sentence_of(Chapter const& chapter, CopyParagraph const& paragraph)
    {
        return paragraph.seen.size() >= a_sentence && chapter.texts.contains(paragraph.seen);
    }

    bool is_known(std::optional<std::size_t> place) const { return !place || std::ranges::find(chapters_, place, &Chapter::place) != chapters_.end(); }

    bool is_between_two(std::size_t number) const
    {
        return number > 0 && number + 1 < chapters_.size() && chapters_[number - 1].is_here && chapters_[number + 1].is_here;
    }

    // It brings a chapter that was missing, or lacks some that the editor had worked on. Where neither is so, they were cut; and so
    // was a single one between two others.
    bool is_part() const
    {
        auto const is_new = [&](CopyChapter const& one) { return one.chapter && std::ranges::find(chapters_, one.chapter, &Chapter::sent) == chapters_.end(); };
        auto const is_missing = [](Chapter const& one) { return one.sent && !one.is_here; };
        if (std::ranges::none_of(chapters_, is_missing)) // a whole copy
            return false;
        if (std::ranges::any_of(line_up_.chapters, is_new))
            return true;
        std::vector<std::size_t> missing;
        auto is_worked_on = false;
        for (std::size_t number = 0; number < chapters_.size(); ++number) {
            auto const& own = chapters_[number];
            if (own.is_here)
                continue;
            if (own.sent)
                missing.push_back(number);
            is_worked_on = is_worked_on || (own.sent ? !chapter::says_the_same(blocks_in(earlier_, number), blocks_in(line_up_.book, *own.sent)) : !is_between_two(number));
        }
        return is_worked_on && !missing.empty() && (missing.size() > 1 || !is_between_two(missing[0]));
    }

    written_book::WrittenBook const& earlier_;
    LineUp& line_up_;
    std::vector<Chapter> chapters_;
    std::vector<std::optional<std::size_t>> places_; // those of the copy's chapters at first; none for what was added
};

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

std::optional<LineUp> with_chapters_of(written_book::WrittenBook const& earlier_copy, LineUp line_up)
{
    auto const count = line_up.chapters.size();
    WithOthers others(earlier_copy, line_up);
    auto const is_changed = line_up.chapters.size() != count;
    return others.add() || is_changed ? std::optional(std::move(line_up)) : std::nullopt;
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
