// Where the chapters of a copy begin, and which of the book's each one is. Titles repeat, change or are missing: so a title
// belongs to the chapter whose paragraphs follow it, and a chapter without one begins where its paragraphs do.
#include "folvane/versions/pass/copy/line_up.hpp"

#include <algorithm>
#include <map>

namespace folvane::pass::copy {

namespace {

struct Stretch { // from one title of the copy to the next
    std::optional<std::size_t> title;
    std::size_t first, end;
    std::map<std::size_t, std::size_t> letters = {}; // that it has of each chapter
    std::optional<std::size_t> chapter = {};
};

class ChapterFinder {
public:
    explicit ChapterFinder(LineUp const& line_up)
        : sent_(line_up.sent)
        , missing_(line_up.missing)
        , copy_(line_up.copy)
        , titles_(line_up.book.chapters.size())
        , letters_(titles_.size())
        , is_found_(titles_.size())
    {
        for (auto const& paragraph : sent_) {
            if (paragraph.is_title())
                titles_[paragraph.chapter] = paragraph.seen;
            else
                letters_[paragraph.chapter] += paragraph.seen.size();
        }
        cut_into_stretches();
    }

    std::vector<CopyChapter> chapters()
    {
        // The surest first: what stands below a title tells more than the title.
        auto const has_title = [&](std::size_t stretch, std::size_t chapter) { return titles_[chapter] == copy_[*stretches_[stretch].title].seen; };
        give_titles([&](std::size_t stretch, std::size_t chapter) { return has_title(stretch, chapter) ? letters_of(stretches_[stretch], chapter) : 0; });
        give_titles([&](std::size_t stretch, std::size_t chapter) { return is_retitled(stretches_[stretch], chapter) ? 1 : 0; });
        give_titles([&](std::size_t stretch, std::size_t chapter) { return !has_title(stretch, chapter) ? 0 : is_in_place(stretch, chapter) ? 2
                                                                                                                                            : 1; });
        give_titles([&](std::size_t stretch, std::size_t chapter) { return letters_[chapter] == 0 && is_in_place(stretch, chapter) ? 1 : 0; });

        std::vector<CopyChapter> chapters;
        for (auto const& stretch : stretches_)
            add_chapters(stretch, chapters);
        // What the editor wrote above everything goes into the first chapter.
        if (chapters.size() > 1 && !chapters[0].chapter && !chapters[0].title) {
            chapters[1].paragraphs.insert(chapters[1].paragraphs.begin(), chapters[0].paragraphs.begin(), chapters[0].paragraphs.end());
            chapters.erase(chapters.begin());
        }
        return chapters;
    }

private:
    bool is_title(CopyParagraph const& paragraph) const
    {
        auto const* origin = paragraph.origin ? &sent_[*paragraph.origin] : nullptr;
        if (paragraph.stands)
            return origin->is_title();
        return paragraph.is_heading_of_level_1 && !(origin && origin->is_heading_of_level_1);
    }

    std::optional<std::size_t> chapter_of(std::size_t paragraph) const
    {
        auto const& origin = copy_[paragraph].origin;
        return origin ? std::optional(sent_[*origin].chapter) : std::nullopt;
    }

    void cut_into_stretches()
    {
        stretches_.push_back({ std::nullopt, 0, 0 });
        for (std::size_t at = 0; at < copy_.size(); ++at) {
            if (is_title(copy_[at]))
                stretches_.push_back({ at, at + 1, at + 1 });
            else if (auto const chapter = chapter_of(at))
                stretches_.back().letters[*chapter] += std::min(copy_[at].seen.size(), sent_[*copy_[at].origin].seen.size());
            stretches_.back().end = at + 1;
        }
    }

    static std::size_t letters_of(Stretch const& stretch, std::size_t chapter)
    {
        auto const found = stretch.letters.find(chapter);
        return found == stretch.letters.end() ? 0 : found->second;
    }

    // Most of what is left of the chapter stands here, and that is more than a stray "No.".
    bool is_home(Stretch const& stretch, std::size_t chapter) const
    {
        constexpr std::size_t a_sentence = 40;
        auto const here = letters_of(stretch, chapter);
        return !missing_[chapter] && here > 0 && (here >= a_sentence || here * 4 >= letters_[chapter])
            && std::ranges::none_of(stretches_, [&](Stretch const& other) { return letters_of(other, chapter) > here; });
    }

    // It is the first chapter that is at home here. One that had no title takes only a title right above it.
    bool is_retitled(Stretch const& stretch, std::size_t chapter) const
    {
        if (!is_home(stretch, chapter))
            return false;
        for (auto at = stretch.first;; ++at) {
            auto const other = chapter_of(at);
            if (other == chapter)
                return !titles_[chapter].empty() || at == stretch.first;
            if (other && !is_found_[*other] && is_home(stretch, *other))
                return false;
        }
    }

    // The stretch before it ends with the chapter before. One with a title is never the first.
    bool is_in_place(std::size_t stretch, std::size_t chapter) const
    {
        auto const& before = stretches_[stretch - 1];
        if (chapter == 0)
            return !before.title;
        return before.chapter == chapter - 1 || letters_of(before, chapter - 1) > 0;
    }

    // Each title that has no chapter yet takes the free one that fits it best, if any does.
    void give_titles(auto const& fit)
    {
        for (std::size_t at = 0; at < stretches_.size(); ++at) {
            auto& stretch = stretches_[at];
            if (!stretch.title || stretch.chapter)
                continue;
            std::size_t best = 0;
            for (std::size_t chapter = 0; chapter < titles_.size(); ++chapter) {
                auto const own = is_found_[chapter] ? 0 : static_cast<std::size_t>(fit(at, chapter));
                if (own <= best)
                    continue;
                best = own;
                stretch.chapter = chapter;
            }
            if (stretch.chapter)
                is_found_[*stretch.chapter] = true;
        }
    }

    // A paragraph that was moved into the chapter before does not begin its own: more of that one is still to come.
    bool begins_here(std::size_t chapter, std::size_t current, std::size_t at, std::size_t end) const
    {
        std::size_t own = 0, own_so_far = 0, others = 0;
        for (; at < end; ++at) {
            if (chapter_of(at) == chapter)
                own_so_far += copy_[at].seen.size();
            if (chapter_of(at) == current) {
                others += copy_[at].seen.size();
                own = own_so_far;
            }
        }
        return own >= others;
    }

    void add_chapters(Stretch const& stretch, std::vector<CopyChapter>& chapters)
    {
        if (stretch.title)
            chapters.push_back({ stretch.chapter, stretch.title });
        for (auto at = stretch.first; at < stretch.end; ++at) {
            auto const chapter = chapter_of(at);
            auto const is_due = chapter && !is_found_[*chapter] && is_home(stretch, *chapter);
            if (is_due && (chapters.empty() || !chapters.back().chapter || begins_here(*chapter, *chapters.back().chapter, at, stretch.end))) {
                is_found_[*chapter] = true;
                chapters.push_back({ chapter, std::nullopt });
            }
            if (chapters.empty())
                chapters.push_back({ std::nullopt, std::nullopt });
            chapters.back().paragraphs.push_back(at);
        }
    }

    std::vector<SentParagraph> const& sent_;
    std::vector<bool> const& missing_;
    std::vector<CopyParagraph> const& copy_;
    Texts titles_; // these three by chapter
    std::vector<std::size_t> letters_;
    std::vector<bool> is_found_;
    std::vector<Stretch> stretches_;
};

}

std::vector<CopyChapter> chapters_of(LineUp const& line_up) { return ChapterFinder(line_up).chapters(); }

}
