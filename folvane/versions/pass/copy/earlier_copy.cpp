// An editor can send the chapters one by one. What a copy hasn't got of them stands as the copy before it had it.
//
// An example:    The earlier copy has One, Two, Later and Three. The next one has Two and Last.
//                So the editor's book is One, Two (as it came now), Last, Later, Three.
#include "folvane/versions/pass/copy/line_up.hpp"
#include "folvane/versions/pass/copy/words.hpp"
#include "folvane/versions/proposals.hpp"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>

namespace folvane::pass::copy {

namespace {

constexpr std::size_t a_sentence = 40; // letters; shorter lines may stand anywhere

class BothCopies {
public:
    BothCopies(written_book::WrittenBook const& earlier, LineUp const& line_up)
        : earlier_(earlier)
        , line_up_(line_up)
        , chapters_(earlier.chapters.size())
        , own_(line_up.chapters.size())
    {
        for (auto const& [before, after] : written_book::trace_copy(line_up.book, earlier).pairs)
            chapters_[after].sent = before;
        read_earlier();
        find_paragraphs();
        join_to_titles();
        find_chapters();
        find_moved();
    }

    // Whoever cuts a chapter sends most of the others, and has always done so.
    bool is_part(bool came_in_parts) const
    {
        auto const lacks_sent = std::ranges::any_of(chapters_, [](Chapter const& one) { return one.sent && one.left; });
        auto const missing = static_cast<std::size_t>(std::ranges::count_if(chapters_, [](Chapter const& one) { return one.left.has_value(); }));
        auto const comes_first = [&](CopyChapter const& one) { return one.chapter && !find_sent(*one.chapter); };
        return lacks_sent && (came_in_parts || missing * 3 > chapters_.size() || std::ranges::any_of(line_up_.chapters, comes_first));
    }

    std::vector<CopyChapter> all_chapters()
    {
        name_own_chapters();
        std::size_t next = 0;
        for (std::size_t number = 0; number < chapters_.size(); ++number) {
            auto& chapter = chapters_[number];
            if (chapter.is_in_copy) { // in the order of the copy
                while (!own_[next].earlier)
                    ++next;
                all_.push_back({ own_[next].now, own_[next].earlier, next });
                ++next;
            } else if (chapter.left && (chapter.sent || !is_between_two(number))) {
                all_.push_back({ { .chapter = chapter.sent, .title = {}, .kept = std::move(chapter.left) }, number });
            }
        }
        for (auto const is_new : { false, true })
            for (std::size_t number = 0; number < own_.size(); ++number)
                if (!own_[number].earlier && !own_[number].is_joined && own_[number].now.chapter.has_value() != is_new)
                    all_.insert(all_.begin() + std::ptrdiff_t(is_new ? place_of_new(number) : place_of_sent(*own_[number].now.chapter)), { own_[number].now, {}, number });
        std::vector<CopyChapter> chapters;
        for (auto& one : all_)
            chapters.push_back(std::move(one.chapter));
        return chapters;
    }

private:
    struct Chapter { // of the earlier copy
        std::optional<std::size_t> sent = {};
        std::string title = {};
        std::size_t letters = 0;
        bool is_in_copy = false;
        std::optional<ir::Blocks> left = {}; // that the new copy hasn't got
    };
    struct Text { // of the earlier copy
        std::string seen;
        std::size_t chapter, block;
        bool has_moved = false; // to another chapter, which the new copy has
    };
    struct OwnChapter { // of the new copy
        CopyChapter now = {};
        std::string title = {};
        std::map<std::size_t, std::size_t> letters = {}; // that it has of each earlier one
        std::optional<std::size_t> earlier = {};
        std::optional<std::size_t> part_of = {}; // an earlier one that it isn't
        bool is_joined = false;
    };
    struct Placed {
        CopyChapter chapter;
        std::optional<std::size_t> earlier = {}, own = {}; // which it is of each copy
    };

    void read_earlier()
    {
        for (std::size_t number = 0; number < chapters_.size(); ++number) {
            auto const& section = earlier_.book.sections[number];
            chapters_[number].title = seen_text(section.title.value_or(""), nullptr);
            for (std::size_t at = 0; at < section.blocks.size(); ++at) {
                for (auto const& paragraph : render::docx::paragraphs_of(section.blocks[at])) {
                    auto seen = seen_text(paragraph.lead, paragraph.words, line_up_.references);
                    chapters_[number].letters += seen.size();
                    if (!seen.empty())
                        texts_.push_back({ std::move(seen), number, earlier_.chapters[number].body + at });
                }
            }
        }
    }

    void find_paragraphs()
    {
        std::multimap<std::string_view, std::size_t> equal;
        std::vector<std::string_view> views;
        for (auto const& text : texts_) {
            equal.emplace(text.seen, views.size());
            views.emplace_back(text.seen);
        }
        proposals::Wordings const wordings(views);
        found_.resize(line_up_.copy.size());
        for (std::size_t number = 0; number < own_.size(); ++number) {
            auto& own = own_[number];
            own.now = line_up_.chapters[number];
            own.title = seen_text(title_of(line_up_, own.now), nullptr);
            for (auto const paragraph : own.now.paragraphs) {
                auto const& seen = line_up_.copy[paragraph].seen;
                auto const [first, end] = equal.equal_range(seen);
                for (auto text = first; text != end; ++text)
                    found_[paragraph].push_back(text->second);
                if (first == end)
                    found_[paragraph] = wordings.of(seen);
                std::set<std::size_t> chapters;
                for (auto const text : found_[paragraph])
                    chapters.insert(texts_[text].chapter);
                for (auto const chapter : chapters)
                    own.letters[chapter] += seen.size();
            }
        }
    }

    // Alone, what stands below a new title and was a chapter's looks like that chapter.
    void join_to_titles()
    {
        OwnChapter* last = nullptr;
        for (auto& own : own_) {
            auto const home = home_of(own);
            if (last && !own.now.title && home && !last->title.empty() && chapters_[*home].title == last->title)
                join(own, *last);
            else
                last = &own;
        }
    }

    static void join(OwnChapter& own, OwnChapter& before)
    {
        std::ranges::move(own.now.paragraphs, std::back_inserter(before.now.paragraphs));
        for (auto const& [earlier, letters] : own.letters)
            before.letters[earlier] += letters;
        own = { .is_joined = true };
    }

    // The earlier chapter that has most of it.
    static std::optional<std::size_t> home_of(OwnChapter const& own)
    {
        auto const most = std::ranges::max_element(own.letters, {}, [](auto const& one) { return one.second; });
        return most == own.letters.end() ? std::nullopt : std::optional(most->first);
    }

    // What stands below a title tells more than the title.
    void find_chapters()
    {
        auto const letters = [](OwnChapter const& own, std::size_t earlier) {
            auto const found = own.letters.find(earlier);
            return found == own.letters.end() ? 0 : found->second;
        };
        auto const has_title = [&](OwnChapter const& own, std::size_t earlier) { return !own.title.empty() && own.title == chapters_[earlier].title; };
        pair_by([&](auto const& own, std::size_t earlier) { return has_title(own, earlier) ? letters(own, earlier) : 0; });
        // What stands below another title without one of its own was moved there, even if it is most of its chapter.
        auto const was_moved = [&](OwnChapter const& own, std::size_t earlier) { return &own != &own_.front() && own.title.empty() && !chapters_[earlier].title.empty(); };
        pair_by([&](auto const& own, std::size_t earlier) { return letters(own, earlier) * 2 > chapters_[earlier].letters && !was_moved(own, earlier) ? letters(own, earlier) : 0; });
        pair_by([&](auto const& own, std::size_t earlier) { return std::size_t(has_title(own, earlier)); });
        pair_by([&](auto const& own, std::size_t earlier) { return letters(own, earlier) >= a_sentence && own.title == chapters_[earlier].title ? letters(own, earlier) : 0; });
    }

    void pair_by(auto const& fit)
    {
        for (auto& own : own_) {
            if (own.earlier || own.is_joined)
                continue;
            std::size_t best = 0;
            auto const comes_first = own.now.chapter && !find_sent(*own.now.chapter);
            for (std::size_t earlier = 0; earlier < chapters_.size(); ++earlier) {
                // However much alike two of the author's chapters are, or one of them and a new one.
                auto const is_another = comes_first || (own.now.chapter && chapters_[earlier].sent && own.now.chapter != chapters_[earlier].sent);
                auto const own_fit = chapters_[earlier].is_in_copy || is_another ? 0 : fit(own, earlier);
                if (own_fit <= best)
                    continue;
                best = own_fit;
                own.earlier = earlier;
            }
            if (own.earlier)
                chapters_[*own.earlier].is_in_copy = true;
        }
    }

    // A paragraph that was moved into another chapter doesn't stay in its own. One that stood in several chapters may stand in all of them.
    void find_moved()
    {
        std::map<std::string_view, std::set<std::size_t>> homes; // by the texts that went out
        for (auto const& paragraph : line_up_.sent)
            homes[paragraph.seen].insert(paragraph.chapter);
        for (auto const& own : own_) {
            for (auto const paragraph : own.now.paragraphs) {
                auto const& [seen, origin] = std::tie(line_up_.copy[paragraph].seen, line_up_.copy[paragraph].origin);
                auto const& found = found_[paragraph];
                auto const was_here = [&](std::size_t text) { return texts_[text].chapter == own.earlier; };
                auto const& before = homes[origin ? line_up_.sent[*origin].seen : seen];
                if (seen.size() < a_sentence || before.size() > 1 || std::ranges::any_of(found, was_here))
                    continue;
                for (auto const text : found) // another that only resembles it is no such one
                    if (texts_[text].seen == seen || (origin && texts_[text].seen == line_up_.sent[*origin].seen))
                        texts_[text].has_moved = true;
            }
        }
        std::set<std::size_t> with_words; // of the chapters that went out
        for (auto const& paragraph : line_up_.sent)
            with_words.insert(paragraph.chapter);
        for (std::size_t number = 0; number < chapters_.size(); ++number) {
            auto const& sent = chapters_[number].sent;
            if (chapters_[number].is_in_copy || (sent && !with_words.contains(*sent))) // a map before the first chapter has no place among the copy's
                continue;
            std::set<std::size_t> moved, stay;
            auto is_left = false;
            for (auto const& text : texts_) {
                if (text.chapter != number)
                    continue;
                (text.has_moved ? moved : stay).insert(text.block);
                is_left = is_left || (!text.has_moved && text.seen.size() >= a_sentence);
            }
            if (!is_left && !moved.empty()) // it was joined to another
                continue;
            auto const& own = earlier_.chapters[number];
            auto& left = chapters_[number].left.emplace();
            for (auto at = own.first; at < own.end; ++at)
                if (!moved.contains(at) || stay.contains(at))
                    left.push_back(earlier_.file_of(number).blocks[at]);
        }
    }

    std::optional<std::size_t> find_sent(std::size_t sent) const
    {
        auto const found = std::ranges::find(chapters_, std::optional(sent), &Chapter::sent);
        return found == chapters_.end() ? std::nullopt : std::optional(static_cast<std::size_t>(found - chapters_.begin()));
    }

    // Alone, the second half of a chapter looks like all of it, and what was moved from a chapter that is missing like its beginning.
    void name_own_chapters()
    {
        OwnChapter* last = nullptr;
        for (auto& own : own_) {
            if (own.is_joined)
                continue;
            auto const earlier = own.now.chapter ? find_sent(*own.now.chapter) : std::nullopt;
            if (own.earlier) {
                own.now.chapter = chapters_[*own.earlier].sent;
            } else if (earlier && !own.now.title && last) {
                join(own, *last);
                continue;
            } else if (earlier) {
                own.now.chapter = std::nullopt;
                own.part_of = earlier;
            }
            last = &own;
        }
    }

    bool is_between_two(std::size_t number) const
    {
        return number > 0 && number + 1 < chapters_.size() && chapters_[number - 1].is_in_copy && chapters_[number + 1].is_in_copy;
    }

    // Behind the one that went out before it, and the new ones that follow that.
    std::size_t place_of_sent(std::size_t sent) const
    {
        std::size_t place = 0;
        std::optional<std::size_t> before;
        for (std::size_t at = 0; at < all_.size(); ++at) {
            auto const& other = all_[at].chapter.chapter;
            if (other ? *other < sent && (!before || *other > *before) : place == at && before) {
                before = other ? other : before;
                place = at + 1;
            }
        }
        return place;
    }

    // Where the copy has it. One that came alone can be the end of another.
    std::size_t place_of_new(std::size_t number) const
    {
        auto const place_of = [&](auto Placed::*which, std::size_t chapter) { return static_cast<std::size_t>(std::ranges::find(all_, std::optional(chapter), which) - all_.begin()); };
        for (auto before = number; before-- > 0;)
            if (auto const place = place_of(&Placed::own, before); place < all_.size())
                return place + 1;
        for (auto behind = number + 1; behind < own_.size(); ++behind)
            if (auto const place = place_of(&Placed::own, behind); place < all_.size())
                return place;
        auto const home = own_[number].part_of ? own_[number].part_of : home_of(own_[number]);
        return home ? std::min(place_of(&Placed::earlier, *home) + 1, all_.size()) : all_.size();
    }

    written_book::WrittenBook const& earlier_;
    LineUp const& line_up_;
    std::vector<Chapter> chapters_;
    std::vector<Text> texts_;
    std::vector<OwnChapter> own_;
    std::vector<std::vector<std::size_t>> found_; // the earlier texts that each of the copy's paragraphs has
    std::vector<Placed> all_;
};

}

std::optional<LineUp> with_chapters_of(written_book::WrittenBook const& earlier_copy, LineUp line_up, bool came_in_parts)
{
    BothCopies copies(earlier_copy, line_up);
    if (!copies.is_part(came_in_parts))
        return std::nullopt;
    line_up.chapters = copies.all_chapters();
    return line_up;
}

}
