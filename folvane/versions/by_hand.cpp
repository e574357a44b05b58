#include "folvane/versions/by_hand.hpp"

#include "base/hash.hpp"
#include "base/links.hpp"
#include "base/text.hpp"
#include "folvane/render/markdown.hpp"

#include <algorithm>
#include <set>
#include <tuple>

namespace folvane::by_hand {

using proposals::Part;
using proposals::Parts;
using proposals::Step;

static std::string written(Part const& part)
{
    auto text = std::string(trim(render::markdown::blocks_to_markdown({ *part.block })));
    // In its chapter "4. Add the milk." takes up a list. Alone its words stand below the number.
    auto const* list = std::get_if<ir::List>(&part.block->kind);
    if (auto const line_end = text.find('\n'); list && list->items.size() == 1 && line_end < text.find(' '))
        text.replace(line_end, text.find_first_not_of("\n ", line_end) - line_end, " ");
    auto const is_one_line = std::holds_alternative<ir::Para>(part.block->kind) && !text.contains("\\\n");
    return is_one_line ? collapse_whitespace(text) : text; // its author's lines end anywhere
}

std::string written(Parts const& parts)
{
    std::vector<std::string> texts;
    std::ranges::transform(parts, std::back_inserter(texts), [](Part const& part) { return written(part); });
    return join(texts, "\n\n");
}

namespace {

bool is_wordless_picture(Parts const& parts)
{
    auto const* image = parts.empty() ? nullptr : std::get_if<ir::Image>(&parts[0].block->kind);
    auto const* plate = parts.empty() ? nullptr : std::get_if<ir::Plate>(&parts[0].block->kind);
    return (image && !image->caption) || (plate && !plate->caption);
}

// The last words that a reader sees in it.
std::string last_words(Part const& part)
{
    auto const& kind = part.block->kind;
    if (part.kind == Part::Kind::Title || std::holds_alternative<ir::SceneBreak>(kind) || std::holds_alternative<ir::PageBreak>(kind)
        || std::holds_alternative<ir::Image>(kind) || std::holds_alternative<ir::Plate>(kind))
        return "";
    std::vector<std::string> texts;
    diff::paragraph_texts({ *part.block }, texts);
    return texts.empty() ? "" : collapse_whitespace(texts.back());
}

std::uint64_t key_of_title(std::size_t chapter) { return fnv1a_64("chapter " + std::to_string(chapter)); }

// ---- The book that went out and the copy as one row ----

struct Item {
    std::size_t chapter; // that went out
    std::optional<std::uint64_t> key = {}; // of running text and titles, by which the author's book has them too
    bool is_expected = true; // there, as its proposal was answered
    std::string before = {}, after = {}; // what each side has there, if it is no proposal; empty for nothing
    std::string words = {}; // that the next one follows
    std::optional<proposals::Target> goes_to = {}; // with the section below it
    bool is_new_picture = false; // the author may give it any name
    bool is_in_word = false; // a proposal that can't be taken
    std::size_t first = 0; // of a proposal's words, so many items before this one

    bool is_changed() const { return before != after; }
};

class Row {
public:
    void add(Step const& step, bool is_in_word)
    {
        auto const is_block = [](Parts const& parts) { return !parts.empty() && parts[0].kind == Part::Kind::Other; };
        if (step.kind == Step::Kind::NewChapter)
            return;
        if (step.kind == Step::Kind::Added)
            return add_added(step);
        if (step.kind == Step::Kind::Change)
            return add_change(step, is_in_word);
        auto const is_joined = step.was[0].kind == Part::Kind::Title && step.now.empty(); // settled in the contents
        Item item { .chapter = step.chapter, .before = written(step.was), .words = last_words(step.now.empty() ? step.was[0] : step.now[0]) };
        auto const is_renamed = is_wordless_picture(step.was) && is_wordless_picture(step.now); // by a word processor
        item.after = is_joined || is_renamed ? item.before : written(step.now);
        item.goes_to = step.goes_to;
        if (!is_block(step.was) && !is_block(step.now)) // running text can become a subheading
            item.key = key_of(step.was[0]);
        items.push_back(std::move(item));
    }

    std::vector<Item> items;

private:
    static std::uint64_t key_of(Part const& part) { return part.kind == Part::Kind::Title && part.sent ? key_of_title(part.chapter) : part.key; }

    void add_change(Step const& step, bool is_in_word)
    {
        auto const first = items.size();
        for (auto const* parts : { &step.was, &step.now }) {
            for (auto const& part : *parts)
                if (part.kind != Part::Kind::Other)
                    items.push_back({ .chapter = step.chapter, .key = part.key, .is_expected = parts == &step.expected(), .words = part.text });
        }
        if (!step.now.empty())
            end_of_words_ = items.size();
        if (step.latest.size() == step.now.size() && std::ranges::all_of(step.now, [](Part const& part) { return part.kind == Part::Kind::Paragraph; }))
            add_latest(step);
        if (!is_in_word)
            return;
        items.back().is_in_word = true;
        items.back().first = items.size() - 1 - first;
        items.back().before = written(step.was);
        items.back().after = written(step.now);
    }

    // What was taken has other notes by now, or is a subheading.
    void add_latest(Step const& step)
    {
        for (std::size_t at = 0; at < step.now.size(); ++at) {
            auto& item = items[items.size() - step.now.size() + at];
            item.before = written(step.now[at]);
            item.after = written(step.latest[at]);
            if (step.latest[at].kind == Part::Kind::Other)
                item.key = std::nullopt;
        }
    }

    void add_added(Step const& step)
    {
        auto const* heading = std::get_if<ir::Heading>(&step.now[0].block->kind);
        if (heading && heading->c.empty()) // two chapters were joined: settled in the contents
            return;
        Item item { .chapter = step.chapter, .after = written(step.now), .words = last_words(step.now[0]) };
        item.is_new_picture = std::holds_alternative<ir::Image>(step.now[0].block->kind);
        if (step.before_last == 0)
            return items.push_back(std::move(item));
        items.insert(items.begin() + std::ptrdiff_t(end_of_words_++ - step.before_last), std::move(item));
    }

    std::size_t end_of_words_ = 0; // that the last change puts there; what was cut may follow
};

// ---- Where the author's book has them ----

class Finder {
public:
    Finder(written_book::WrittenBook const& sent, written_book::Shared const& mine, std::vector<Item> const& items)
        : sent_(sent)
        , parts_(proposals::parts_of(mine, sent.typography))
        , items_(items)
        , places_(items.size())
        , is_found_(parts_.size())
    {
        for (auto const& [before, after] : written_book::pair_chapters(sent, *mine))
            chapters_[before] = after;
        for (auto const& item : items)
            if (!item.key)
                blocks_.insert({ item.before, item.after });
        find_words();
    }

    std::vector<Correction> corrections()
    {
        find_corrections(); // for what stays
        corrections_.clear();
        last_ = std::nullopt;
        next_ = 0;
        find_corrections();
        return std::move(corrections_);
    }

private:
    void find_corrections()
    {
        for (std::size_t at = 0; at < items_.size(); ++at) {
            if (at > 0 && items_[at].chapter != items_[at - 1].chapter) {
                close_gap(std::nullopt);
                last_ = std::nullopt;
                next_ = at;
            }
            if (!items_[at].key)
                gap_.push_back(at);
            if (places_[at]) {
                close_gap(places_[at]);
                last_ = places_[at];
                next_ = at + 1;
            }
            if (items_[at].key && items_[at].is_changed() && !is_made(at))
                add(items_[at], words_before(at));
            if (auto const& target = items_[at].goes_to; target && !is_moved(at))
                corrections_.push_back({ sent_.name_of(target->chapter), target->follows, items_[at].before, items_[at].before });
        }
        close_gap(std::nullopt);
    }

    void find_words()
    {
        Keys mine;
        std::vector<std::size_t> parts;
        std::map<std::size_t, std::size_t> known;
        for (auto const& [before, after] : chapters_)
            known[after] = before;
        for (std::size_t part = 0; part < parts_.size(); ++part) {
            auto const chapter = known.find(parts_[part].chapter);
            if (parts_[part].kind == Part::Kind::Other)
                continue;
            mine.push_back(parts_[part].kind == Part::Kind::Title && chapter != known.end() ? key_of_title(chapter->second) : parts_[part].key);
            parts.push_back(part);
        }
        // First those that the answers let expect: a paragraph that was moved has two places in the row.
        Links found(items_.size());
        for (auto const is_second_look : { false, true }) {
            Keys keys;
            Links links;
            std::vector<std::size_t> items;
            for (std::size_t item = 0; item < items_.size(); ++item) {
                if (!items_[item].key || !(items_[item].is_expected || is_second_look))
                    continue;
                keys.push_back(*items_[item].key);
                links.push_back(found[item]);
                items.push_back(item);
            }
            link_items(mine, keys, 1, links);
            for (std::size_t at = 0; at < items.size(); ++at)
                found[items[at]] = links[at];
        }
        for (std::size_t item = 0; item < items_.size(); ++item) {
            if (!found[item])
                continue;
            places_[item] = parts[*found[item]];
            is_found_[parts[*found[item]]] = true;
        }
    }

    // Notes and italics of words that read the same.
    bool is_made(std::size_t item) const
    {
        if (items_[item].is_in_word)
            return places_[item].has_value() != items_[item].after.empty();
        return places_[item] && written(parts_[*places_[item]]) == items_[item].after;
    }

    bool is_moved(std::size_t heading) const
    {
        auto const& [chapter, follows] = *items_[heading].goes_to;
        auto const own = chapters_.find(chapter);
        auto const is_behind = [&](std::size_t part) {
            auto const is_target = follows.empty() ? parts_[part].kind == Part::Kind::Title && own != chapters_.end() && parts_[part].chapter == own->second
                                                   : parts_[part].kind == Part::Kind::Paragraph && parts_[part].text == follows;
            if (!is_target)
                return false;
            while (++part < parts_.size() && parts_[part].kind == Part::Kind::Other)
                if (written(parts_[part]) == items_[heading].before)
                    return true;
            return false;
        };
        for (std::size_t part = 0; part < parts_.size(); ++part) {
            if (is_behind(part))
                return true;
        }
        return false;
    }

    // What stands in the author's book between two places, of which one may be missing, or stand elsewhere by now. Where one is missing,
    // its chapter begins or ends there.
    std::optional<std::vector<std::size_t>> blocks_between(std::optional<std::size_t> first, std::optional<std::size_t> end, std::size_t chapter) const
    {
        auto const own = chapters_.find(chapter);
        if (!first && !end && own == chapters_.end())
            return std::nullopt;
        auto const [begins, ends] = std::ranges::equal_range(parts_, own == chapters_.end() ? parts_.size() : own->second, {}, &Part::chapter);
        auto const start = std::size_t(begins - parts_.begin()), stop = std::size_t(ends - parts_.begin());
        std::set<std::size_t> places;
        auto const add_from = [&](std::size_t part, std::size_t of) {
            for (; part < parts_.size() && !is_found_[part] && parts_[part].chapter == of; ++part)
                places.insert(part);
        };
        auto const add_until = [&](std::size_t part, std::size_t of) {
            while (part-- > 0 && !is_found_[part] && parts_[part].chapter == of)
                places.insert(part);
        };
        auto const is_own = [&](std::optional<std::size_t> part) { return part && own != chapters_.end() && parts_[*part].chapter == own->second; };
        if (first)
            add_from(*first + 1, parts_[*first].chapter);
        else if (is_own(end))
            add_from(start, own->second);
        if (end)
            add_until(*end, parts_[*end].chapter);
        else if (is_own(first))
            add_until(stop, own->second);
        for (auto part = start; !first && !end && part < stop; ++part)
            places.insert(part);
        std::vector<std::size_t> blocks;
        std::ranges::copy_if(places, std::back_inserter(blocks), [&](std::size_t part) {
            return parts_[part].kind == Part::Kind::Other || blocks_.contains(written(parts_[part])); // a subheading can become running text
        });
        return blocks;
    }

    // Those of the items that the author's blocks there lack, or still have; and where they have them.
    using Open = std::map<std::size_t, std::optional<std::size_t>>;
    struct InGap {
        Open open = {};
        std::map<std::size_t, std::size_t> settled = {}; // all others that stand there
    };
    InGap look_into(std::vector<std::size_t> const& gap, std::vector<std::size_t> mine)
    {
        std::vector<std::string> was, now, own;
        for (auto const item : gap) {
            if (!items_[item].before.empty())
                was.push_back(items_[item].before);
            if (!items_[item].after.empty())
                now.push_back(items_[item].after);
        }
        std::ranges::transform(mine, std::back_inserter(own), [&](std::size_t part) { return written(parts_[part]); });
        // Behind the same words, an author may have put a list before the break or behind it.
        if (!own.empty() && (own == now || (own != was && std::ranges::is_permutation(own, now)))) {
            stays_.insert(mine.begin(), mine.end());
            return {};
        }
        // Where the author has moved the words around it, one can stand in two gaps: cut from one, and right in the other.
        auto const take = [&](std::string const& text, bool is_cut = false) -> std::optional<std::size_t> {
            auto const is_it = [&](std::size_t part) { return written(parts_[part]) == text && !(is_cut && stays_.contains(part)); };
            auto const found = std::ranges::find_if(mine, is_it);
            if (text.empty() || found == mine.end())
                return std::nullopt;
            auto const part = *found;
            mine.erase(found);
            return part;
        };
        // What stays comes first, and what was added last.
        InGap found;
        auto const settle = [&](std::size_t item, std::size_t part) {
            stays_.insert(part);
            found.settled[item] = part;
        };
        for (auto const item : gap)
            if (auto const part = items_[item].is_changed() ? std::nullopt : take(items_[item].after))
                settle(item, *part);
        for (auto const is_cut : { false, true }) {
            for (auto const item : gap) {
                auto const& [before, after] = std::tie(items_[item].before, items_[item].after);
                if (before == after || before.empty() || after.empty() != is_cut)
                    continue;
                auto part = take(before, is_cut);
                if (!part && !is_cut && take(after))
                    continue;
                if (!part)
                    part = only_place_of(before);
                if (part || !(is_cut || only_place_of(after)))
                    found.open[item] = part;
            }
        }
        for (auto const item : gap) {
            if (!items_[item].before.empty() || items_[item].after.empty()) // a comment between paragraphs has neither
                continue;
            auto part = take(items_[item].after);
            auto const is_picture = [&](std::size_t own) { return std::holds_alternative<ir::Image>(parts_[own].block->kind); };
            if (auto const picture = std::ranges::find_if(mine, is_picture); !part && items_[item].is_new_picture && picture != mine.end())
                part = take(written(parts_[*picture]));
            if (part)
                settle(item, *part);
            else
                found.open[item] = std::nullopt;
        }
        return found;
    }

    // The author may have moved the words around it. Any break is like any other.
    std::optional<std::size_t> only_place_of(std::string const& block) const
    {
        auto const is_break = [](ir::Block const& one) { return std::holds_alternative<ir::SceneBreak>(one.kind) || std::holds_alternative<ir::PageBreak>(one.kind); };
        auto const is_it = [&](Part const& part) { return part.kind == Part::Kind::Other && !is_break(*part.block) && written(part) == block; };
        auto const found = std::ranges::find_if(parts_, is_it);
        if (found == parts_.end() || std::find_if(found + 1, parts_.end(), is_it) != parts_.end())
            return std::nullopt;
        auto const part = std::size_t(found - parts_.begin());
        return stays_.contains(part) ? std::nullopt : std::optional(part);
    }

    void close_gap(std::optional<std::size_t> end)
    {
        auto const gap = std::exchange(gap_, {});
        auto const mine = gap.empty() ? std::nullopt : blocks_between(last_, end, items_[gap[0]].chapter);
        if (!mine)
            return;
        auto const [open, settled] = look_into(gap, *mine);
        auto const is_between = end && (!last_ || (*last_ < *end && parts_[*last_].chapter == parts_[*end].chapter));
        auto follows = last_ ? parts_[*last_].kind == Part::Kind::Title ? "" : parts_[*last_].text : "";
        auto is_behind_new = false; // words that the author's book hasn't got yet
        for (auto const item : gap) {
            for (; next_ < item; ++next_) {
                // Behind words that the author has rewritten. They can be several paragraphs today, or none.
                auto const own = is_between && items_[next_].key && items_[next_].is_expected && !places_[next_] ? own_words_before(*end, open) : "";
                follows = own.empty() ? follows : own;
            }
            auto const& words = items_[item].words;
            if (auto const found = open.find(item); found != open.end()) {
                add(items_[item], found->second ? words_before(*found->second, open) : follows);
                if (items_[item].after.empty() || words.empty())
                    continue;
                follows = words;
                is_behind_new = true;
            } else if (auto const own = settled.find(item); own != settled.end() && !(words.empty() && is_behind_new)) {
                follows = words.empty() ? words_before(own->second, open) : words;
                is_behind_new = false;
            }
        }
    }

    // In the author's book, but for what is to be changed there.
    std::string words_before(std::size_t part, Open const& open) const
    {
        for (auto const chapter = parts_[part].chapter; part-- > 0 && parts_[part].chapter == chapter;) {
            auto const is_open = std::ranges::any_of(open, [&](auto const& one) { return one.second == part; });
            if (auto words = is_open ? "" : last_words(parts_[part]); !words.empty())
                return words;
        }
        return "";
    }

    // Since the last ones that both have there. The author may have moved others in between.
    std::string own_words_before(std::size_t end, Open const& open) const
    {
        auto const first = last_ ? *last_ + 1 : 0;
        for (auto part = end; part-- > first && parts_[part].chapter == parts_[end].chapter;) {
            auto const is_open = std::ranges::any_of(open, [&](auto const& one) { return one.second == part; });
            if (parts_[part].kind == Part::Kind::Paragraph && !is_found_[part] && !is_open)
                return parts_[part].text;
        }
        return "";
    }

    std::string words_before(std::size_t item) const
    {
        for (auto at = item - items_[item].first; at-- > 0 && items_[at].chapter == items_[item].chapter;) {
            if (!items_[at].words.empty() && (places_[at] || !items_[at].key))
                return items_[at].words;
        }
        return "";
    }

    void add(Item const& item, std::string follows) { corrections_.push_back({ sent_.name_of(item.chapter), std::move(follows), item.before, item.after }); }

    written_book::WrittenBook const& sent_;
    Parts parts_; // of the author's book
    std::vector<Item> const& items_;
    std::vector<std::optional<std::size_t>> places_; // of each item among those parts
    std::vector<bool> is_found_; // those parts
    std::map<std::size_t, std::size_t> chapters_; // the author's, by those that went out
    std::set<std::string> blocks_; // what stands between the words on either side
    std::vector<std::size_t> gap_; // the items since the last words that both have
    std::optional<std::size_t> last_; // and the place of those
    std::size_t next_ = 0; // the item behind them
    std::set<std::size_t> stays_; // the author's blocks that the copy has there, too
    std::vector<Correction> corrections_;
};

}

Result<std::vector<Correction>> corrections(
    written_book::Shared const& sent, written_book::Shared const& copy, proposals::Answers const& answers, written_book::Shared const& mine)
{
    auto const steps = TRY(proposals::compare(sent, copy, answers));
    std::set<std::string_view> in_word; // by their ids: what is moved has a step at either end
    for (auto const& step : steps)
        if (!sent->file_of(step.chapter).text)
            in_word.insert(step.id);
    Row row;
    for (auto const& step : steps)
        row.add(step, in_word.contains(step.id));
    return Finder(*sent, mine, row.items).corrections();
}

}
