#include "folvane/versions/pass/nothing_lost.hpp"

#include "folvane/versions/proposals/pairing.hpp"

#include <algorithm>
#include <limits>
#include <map>
#include <ranges>
#include <unordered_map>

namespace folvane::pass {

namespace {

using proposals::Part;
using proposals::Parts;
using proposals::Step;
using suggest::Suggestion;
using Counts = std::unordered_map<std::uint64_t, int>; // of what reads the same

bool has_words(Part const& part) { return part.kind != Part::Kind::Other; }

// A paragraph or a title, and how often each side has it.
struct Text {
    bool is_sure = false; // a "No." is anybody's
    bool is_title = false;
    int mine = 0, copy = 0;
    int answered = 0; // in the book that went out, as the answers have left it
    bool is_from_pass = false; // it went out, or was taken of an earlier copy: the author has not written it since
    int not_taken = 0; // how often the copy has it more than once all its changes are answered: they were left, or their place was rewritten
    bool is_told = false; // by a step, whatever that says of it
    int staying = 0; // in chapters that the copy hasn't got, and that stay until the author lets them leave
};

struct Effect { // of one suggestion
    Suggestion const* suggestion;
    Counts adds = {}; // less than nothing for what it takes out
    std::vector<std::uint64_t> merges = {}; // the author's words and the editor's, of which it makes one paragraph
    std::optional<std::size_t> goes_to = {}; // the editor's new chapter that has what it cuts
    bool is_kept_back = false;
};

class EndOfPass {
public:
    EndOfPass(project::Project const& project, Review const& review, bool has_ended, written_book::Shared const& mine, Offer& offer)
        : project_(project)
        , review_(review)
        , has_ended_(has_ended)
        , mine_(mine)
        , offer_(offer)
        , own_(proposals::parts_of(mine, review.sent->typography))
        , theirs_(proposals::parts_of(review.copy, review.sent->typography))
    {
        for (std::size_t at = 0; at < review.steps.size(); ++at)
            if (auto const& id = review.steps[at].id; !id.empty())
                steps_.emplace(id, at);
        count_texts();
        for (auto const& suggestion : offer.suggestions)
            if (suggestion.is_waiting() && suggestion.kind != Suggestion::Kind::NewChapter)
                effects_.push_back(effect_of(suggestion));
        for (auto const& step : review.steps)
            if (step.kind == Step::Kind::NewChapter)
                find_rest_in(step.now[0].chapter, step.chapter);
    }

    void settle()
    {
        // Where no chapter comes, the edits alone tell that all is well, as it nearly always is.
        for (auto const& part : own_ | std::views::filter(has_words))
            ++counts_[part.key];
        if (has_ended_)
            keep_back_what_left();
        for (auto const& effect : effects_)
            for (auto const& [key, number] : is_made(effect) ? effect.adds : Counts {})
                counts_[key] += number;
        if (!offer_.new_chapters.empty() || !kept_back_.empty() || !wrong_texts().empty()) {
            do
                work_out();
            while (keep_back_some());
        }
        for (auto const& effect : effects_)
            if (effect.is_kept_back)
                tell(*effect.suggestion);
        tell_what_comes_nowhere();
        for (auto const& effect : effects_ | std::views::filter([](Effect const& one) { return one.goes_to.has_value(); })) {
            kept_back_.insert(effect.suggestion->id);
            if (is_made(effect) && coming_.contains(*effect.goes_to))
                std::ranges::copy(*effect.suggestion->forward, std::back_inserter(offer_.leaving));
        }
        std::erase_if(offer_.suggestions, [&](Suggestion const& suggestion) { return kept_back_.contains(suggestion.id); });
    }

private:
    std::vector<std::size_t> steps_of(Suggestion const& suggestion) const
    {
        std::vector<std::size_t> steps;
        auto const [first, end] = steps_.equal_range(suggestion.id);
        std::transform(first, end, std::back_inserter(steps), [](auto const& step) { return step.second; });
        return steps;
    }

    void count_texts()
    {
        auto const text = [&](Part const& part) -> Text& {
            auto& found = texts_[part.key];
            found.is_title = part.kind == Part::Kind::Title;
            found.is_sure = found.is_title || proposals::tells_its_place(part);
            return found;
        };
        for (auto const& part : own_ | std::views::filter(has_words))
            ++text(part).mine;
        for (auto const& part : theirs_ | std::views::filter(has_words))
            ++text(part).copy;
        for (auto const& answered : review_.record.answered)
            for (auto const& part : proposals::parts_of_text(answered.text, 0, review_.sent->typography))
                texts_[part.key].is_from_pass = true;
        for (auto const& step : review_.steps) {
            if (step.kind == Step::Kind::Same || step.kind == Step::Kind::Change)
                for (auto const& part : step.expected() | std::views::filter(has_words))
                    ++text(part).answered;
            for (auto const* parts : { &step.was, &step.now, &step.latest })
                for (auto const& part : *parts) {
                    texts_[part.key].is_told = true;
                    texts_[part.key].is_from_pass |= part.sent.has_value();
                }
        }
        for (auto const& suggestion : offer_.suggestions) {
            if (suggestion.taken == true || suggestion.is_waiting() || suggestion.is_done())
                continue;
            for (auto const step : steps_of(suggestion)) {
                for (auto const& part : review_.steps[step].was)
                    --text(part).not_taken;
                for (auto const& part : review_.steps[step].now)
                    ++text(part).not_taken;
            }
        }
    }

    Effect effect_of(Suggestion const& suggestion) const
    {
        Effect effect { &suggestion };
        std::vector<Part const*> known;
        for (auto const step : steps_of(suggestion))
            for (auto const* parts : { &review_.steps[step].was, &review_.steps[step].now })
                for (auto const& part : *parts)
                    known.push_back(&part);
        std::vector<std::uint64_t> removed;
        for (auto const& edit : *suggestion.forward) {
            for (auto const place : edit.removes) {
                auto const& block = edit.file->blocks[place];
                auto const part = std::ranges::find_if(own_, [&](Part const& own) { return own.block.get() == &block; });
                known.push_back(&*part);
                removed.push_back(part->key);
                --effect.adds[part->key];
            }
        }
        for (auto const& edit : *suggestion.forward) {
            for (auto const& block : edit.puts) {
                auto const part = std::ranges::find_if(known, [&](Part const* one) { return one->block == block; });
                if (part != known.end())
                    ++effect.adds[(*part)->key];
                else if (std::holds_alternative<ir::Para>(block->kind))
                    effect.merges = removed;
            }
        }
        for (auto const* part : known)
            if (!effect.merges.empty())
                effect.merges.push_back(part->key);
        return effect;
    }

    // An editor put a new chapter into the midst of another. What stood behind that place is cut there and stands in the new one, so the answer to
    // that decides about both: the one leaves when the other comes.
    void find_rest_in(std::size_t new_chapter, std::size_t earlier)
    {
        std::vector<Effect*> cuts;
        Parts cut;
        for (auto& effect : effects_ | std::views::reverse) { // of several "No." the last is the one that stands there
            auto const steps = steps_of(*effect.suggestion);
            auto const& step = review_.steps[steps.front()];
            auto const is_cut = steps.size() == 1 && step.was.size() == 1 && step.was[0].kind == Part::Kind::Paragraph && step.now.empty();
            if (!is_cut || step.chapter != earlier || effect.goes_to)
                continue;
            cuts.push_back(&effect);
            cut.push_back(step.was[0]);
        }
        auto const [first, end] = std::ranges::equal_range(theirs_, new_chapter, {}, &Part::chapter);
        auto const is_sure = [&](Part const& part) { // a refrain may be cut here, and new there
            return texts_[part.key].is_sure && texts_[part.key].answered == 1 && std::find_if(first, end, [&](Part const& one) { return one.key == part.key; }) != end;
        };
        if (std::ranges::any_of(cut, is_sure))
            for (auto const& pair : proposals::pair_moved(cut, Parts(first, end)))
                cuts[pair.first]->goes_to = new_chapter;
    }

    bool is_made(Effect const& effect) const
    {
        return !effect.is_kept_back && (!effect.goes_to || (!has_ended_ && offer_.new_chapters.contains(*effect.goes_to)));
    }

    // The book at the end of the pass.
    void work_out()
    {
        suggest::Edits edits;
        for (auto const& effect : effects_ | std::views::filter([&](Effect const& one) { return is_made(one); }))
            std::ranges::copy(*effect.suggestion->forward, std::back_inserter(edits));
        auto const book = book_with(project_, mine_, edits);
        auto const sides = sides_between(review_.sent, book, review_.copy, offer_.new_chapters);
        auto const parts = book == mine_ ? own_ : proposals::parts_of(book, review_.sent->typography);
        for (auto& [key, text] : texts_)
            text.staying = 0;
        last_.clear();
        staying_.clear();
        coming_.clear();
        counts_.clear();
        for (auto const& chapter : plan_landing(sides, {})) {
            if (!chapter.mine)
                coming_.insert(*chapter.theirs);
            auto const& from = chapter.mine ? parts : theirs_;
            auto const [first, end] = std::ranges::equal_range(from, chapter.mine ? *chapter.mine : *chapter.theirs, {}, &Part::chapter);
            last_.insert(last_.end(), first, end);
            if (chapter.theirs || chapter.is_joined)
                continue;
            for (auto const& part : std::ranges::subrange(first, end)) {
                staying_.insert(part.block.get());
                if (auto const text = texts_.find(part.key); text != texts_.end())
                    ++text->second.staying;
            }
        }
        for (auto const& part : last_ | std::views::filter(has_words))
            ++counts_[part.key];
    }

    int count(std::uint64_t key) const
    {
        auto const found = counts_.find(key);
        return found == counts_.end() ? 0 : found->second;
    }

    // By how many it is too few there; less than nothing where it is too many.
    int missing(std::uint64_t key, Text const& text) const
    {
        auto const since = text.mine - text.answered; // what the author, or another editor, has added or cut
        auto const by_author = text.is_from_pass ? std::max(0, since) : text.mine;
        if (!text.is_sure && since != 0)
            return 0;
        auto const wanted = text.copy - text.not_taken;
        auto const least = std::max(std::min(text.mine, wanted + std::min(0, since)), by_author);
        auto const most = std::max(text.mine, wanted + (text.answered > 0 ? std::max(0, since) : 0));
        if (count(key) < least)
            return least - count(key);
        // An editor who divides a chapter counts the next ones anew. The author does that by hand, and until then two of them are "XI".
        return text.is_title ? 0 : std::min(0, most - count(key));
    }

    Counts wrong_texts() const
    {
        Counts wrong;
        for (auto const& [key, text] : texts_)
            if (auto const number = missing(key, text); number != 0)
                wrong[key] = number;
        for (auto const& effect : effects_)
            for (auto const key : effect.is_kept_back ? std::vector<std::uint64_t> {} : effect.merges)
                if (auto const& text = texts_.at(key); text.mine == 0 || text.copy == 0) // what both have is no half of one
                    wrong.erase(key);
        return wrong;
    }

    void keep_back(Effect& effect)
    {
        kept_back_.insert(effect.suggestion->id);
        effect.is_kept_back = true;
    }

    bool keep_back_some()
    {
        auto wrong = wrong_texts();
        auto is_changed = false;
        for (auto& effect : effects_ | std::views::reverse) {
            auto const is_at_fault = [&](auto const& added) {
                auto const found = wrong.find(added.first);
                return found != wrong.end() && found->second * added.second < 0;
            };
            if (!is_made(effect) || std::ranges::none_of(effect.adds, is_at_fault))
                continue;
            for (auto const& [key, number] : effect.adds)
                if (wrong.contains(key))
                    wrong[key] += number;
            keep_back(effect);
            is_changed = true;
        }
        return is_changed || (!wrong.empty() && keep_back_chapters(wrong));
    }

    // Those that the author's book has already, for the most part. A refrain doesn't tell.
    bool keep_back_chapters(Counts const& wrong)
    {
        auto const is_there = [&](std::size_t chapter) {
            std::size_t all = 0, twice = 0;
            for (auto const& part : theirs_) {
                if (part.chapter != chapter || part.kind != Part::Kind::Paragraph || texts_.at(part.key).copy > 1)
                    continue;
                auto const found = wrong.find(part.key);
                all += part.text.size();
                twice += found != wrong.end() && found->second < 0 ? part.text.size() : 0;
            }
            return twice * 2 > all;
        };
        std::set<std::size_t> there;
        std::ranges::copy_if(coming_, std::inserter(there, there.end()), is_there);
        for (auto const& step : review_.steps) {
            if (step.kind != Step::Kind::NewChapter || !there.contains(step.now[0].chapter))
                continue;
            offer_.new_chapters.erase(step.now[0].chapter);
            kept_back_.insert(step.id);
        }
        return !there.empty();
    }

    // An editor can cut a chapter, and keep a part of it in another one. As long as the chapter may stay, that part would stand twice. When
    // the author has let the chapter leave, it is gone.
    void keep_back_what_left()
    {
        auto const& landed = *review_.record.landed;
        auto const has_left = [&](std::size_t chapter) {
            auto const is_it = [&](std::string const& title) { return title == review_.sent->name_of(chapter); };
            return std::ranges::any_of(landed.from_editor, is_it) || std::ranges::any_of(landed.chose_theirs, is_it);
        };
        std::set<std::string> in_copy; // such a chapter has come back
        for (std::size_t chapter = 0; chapter < review_.copy->chapters.size(); ++chapter)
            in_copy.insert(review_.copy->name_of(chapter));
        std::set<std::uint64_t> left;
        for (auto const& part : proposals::parts_of(review_.sent, review_.sent->typography))
            if (part.kind == Part::Kind::Paragraph && has_left(part.chapter) && !in_copy.contains(review_.sent->name_of(part.chapter)))
                left.insert(part.key);
        if (left.empty())
            return;
        std::vector<std::string_view> own; // perhaps what it has become since
        for (auto const& part : own_)
            if (auto const text = texts_.find(part.key); text != texts_.end() && text->second.copy == 0 && !text->second.is_from_pass)
                own.push_back(part.text);
        proposals::Wordings const since(own);
        for (auto& effect : effects_) {
            for (auto const step : steps_of(*effect.suggestion))
                for (auto const& part : review_.steps[step].now)
                    if (left.contains(part.key) && is_missing(part) && (count(part.key) > 0 || !since.hold(part.text)) && !effect.is_kept_back)
                        keep_back(effect);
        }
    }

    // ---- What the author does by hand ----

    bool is_missing(Part const& part) const
    {
        auto const& text = texts_.at(part.key);
        auto const wanted = text.copy - text.not_taken;
        return count(part.key) == 0 || (wanted > 1 && count(part.key) - text.staying < wanted); // as in each recipe
    }

    static std::string words_before(Parts const& parts, std::size_t at)
    {
        for (auto const chapter = parts[at].chapter; at-- > 0 && parts[at].chapter == chapter;)
            if (parts[at].kind == Part::Kind::Paragraph)
                return parts[at].text;
        return "";
    }

    // What the copy has too is neither cut nor added: at most it goes elsewhere. And the editor never saw what the author wrote since.
    void tell(Suggestion const& suggestion)
    {
        Parts cut, added;
        for (auto const at : steps_of(suggestion)) {
            auto const& step = review_.steps[at];
            for (auto const& part : step.was | std::views::filter([&](Part const& one) { return texts_[one.key].is_from_pass; }))
                texts_[part.key].copy == 0 ? cut.push_back(part) : tell_place(part);
            for (auto const& part : step.now)
                is_missing(part) ? added.push_back(part) : tell_place(part);
        }
        if (!cut.empty() || !added.empty())
            offer_.by_hand.push_back({ suggestion.chapter, suggestion.follows, by_hand::written(cut), by_hand::written(added) });
    }

    bool is_left_out(std::size_t chapter) const // a new one that the author does not want
    {
        return std::ranges::any_of(review_.steps, [&](Step const& step) {
            return step.kind == Step::Kind::NewChapter && step.taken == false && step.now[0].chapter == chapter;
        });
    }

    void tell_place(Part const& part)
    {
        auto const is_it = [&](Part const& other) { return other.key == part.key; };
        auto const mine = std::ranges::find_if(last_, is_it), theirs = std::ranges::find_if(theirs_, is_it);
        if (mine == last_.end() || theirs == theirs_.end() || count(part.key) > 1 || part.kind == Part::Kind::Title || is_left_out(theirs->chapter))
            return;
        auto follows = words_before(theirs_, std::size_t(theirs - theirs_.begin()));
        if (!staying_.contains(mine->block.get()) && follows == words_before(last_, std::size_t(mine - last_.begin())))
            return;
        auto const words = by_hand::written({ part });
        if (std::ranges::find(offer_.by_hand, words, &by_hand::Correction::before) == offer_.by_hand.end())
            offer_.by_hand.push_back({ review_.copy->name_of(theirs->chapter), std::move(follows), words, words });
    }

    // A new chapter does not come where the author has written one of its title.
    void tell_what_comes_nowhere()
    {
        std::set<std::size_t> settled, lost;
        for (auto const& step : review_.steps) {
            if (step.kind != Step::Kind::NewChapter)
                continue;
            auto const chapter = step.now[0].chapter;
            auto const& landed = review_.record.landed;
            auto const has_landed = landed && std::ranges::find(landed->from_editor, review_.copy->name_of(chapter)) != landed->from_editor.end();
            (step.taken == false || has_landed || coming_.contains(chapter) ? settled : lost).insert(chapter);
        }
        for (std::size_t at = 0; at < theirs_.size(); ++at) {
            auto const& part = theirs_[at];
            auto const is_same = [&](Part const& other) { return *other.block == *part.block; };
            auto const is_there = has_words(part) ? count(part.key) > 0 || (texts_[part.key].is_told && !lost.contains(part.chapter))
                                                  : !lost.contains(part.chapter) || std::ranges::any_of(last_, is_same);
            if (!is_there && !settled.contains(part.chapter))
                offer_.by_hand.push_back({ review_.copy->name_of(part.chapter), words_before(theirs_, at), "", by_hand::written({ part }) });
        }
    }

    project::Project const& project_;
    Review const& review_;
    bool has_ended_;
    written_book::Shared const& mine_;
    Offer& offer_;
    Parts own_, theirs_;
    std::multimap<std::string_view, std::size_t> steps_; // by the id of their suggestion
    std::unordered_map<std::uint64_t, Text> texts_;
    std::vector<Effect> effects_;
    std::set<std::string> kept_back_; // suggestions, by their ids
    Parts last_; // of the book at the end
    std::set<ir::Block const*> staying_; // of them, in chapters that the copy hasn't got
    Counts counts_; // in it
    std::set<std::size_t> coming_; // the editor's chapters that are in it
};

}

written_book::Shared book_with(project::Project const& project, written_book::Shared const& mine, suggest::Edits const& edits)
{
    std::map<std::size_t, suggest::Edits> by_file;
    for (auto const& edit : edits)
        by_file[std::size_t(edit.file.get() - mine->files.data())].push_back(edit);
    std::map<std::size_t, ir::Blocks> blocks;
    for (auto const& [file, own] : by_file)
        blocks[file] = suggest::blocks_with(mine->files[file], own);
    return blocks.empty() ? mine : written_book::with_blocks(project, *mine, std::move(blocks));
}

void keep_back_what_loses_words(project::Project const& project, Review const& review, bool has_ended, written_book::Shared const& mine, Offer& offer)
{
    for (auto const& step : review.steps)
        if (step.kind == Step::Kind::NewChapter && step.taken != false)
            offer.new_chapters.insert(step.now[0].chapter);
    EndOfPass(project, review, has_ended, mine, offer).settle();
}

}
