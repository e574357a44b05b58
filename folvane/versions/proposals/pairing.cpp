/*
 * Finds out by shared words which paragraphs of one text became which of another. Each text is
 * turned into a Words, which keeps hashes of its words and of its runs of three, so that later
 * steps compare numbers. Where order counts, pair_by_words first matches paragraph to paragraph,
 * then joins pairings between which a sentence went over, and at last fills the gaps with
 * one-sided pairings. Where order does not count, all_reworded and pair_moved compare each
 * paragraph with each, up to a limit on the number of pairs. Wordings is an index by run, to look
 * up one text among many.
 */
#include "folvane/versions/proposals/pairing.hpp"

#include "base/common_run.hpp"
#include "base/hash.hpp"
#include "base/text.hpp"
#include "base/unicode.hpp"

#include <algorithm>
#include <iterator>
#include <limits>
#include <map>
#include <set>
#include <unordered_map>

namespace folvane::proposals {

namespace {

using Keys = std::vector<std::uint64_t>;

constexpr std::size_t most_compared = 250'000; // pairs of paragraphs: nothing of a whole book has stayed

// Walks both lists at once, so both must be sorted. A key counts as often as both sides have it:
// 1, 1, 2 and 1, 1, 1 share two.
std::size_t count_shared(Keys const& one, Keys const& other)
{
    std::size_t shared = 0;
    for (auto left = one.begin(), right = other.begin(); left != one.end() && right != other.end();) {
        if (*left < *right) {
            ++left;
        } else if (*right < *left) {
            ++right;
        } else {
            ++shared, ++left, ++right;
        }
    }
    return shared;
}

// Both must be sorted, and so is the result, which can go straight into count_shared. Repeats are
// taken off one for one: 5, 5, 7 without 5 leaves 5, 7.
Keys without(Keys const& keys, Keys const& others)
{
    Keys rest;
    std::ranges::set_difference(keys, others, std::back_inserter(rest));
    return rest;
}

// Signs before the first letter or digit are passed over, so a name behind an opening quotation
// mark counts, too.
bool begins_with_capital(std::string_view word)
{
    char32_t character = 0;
    for (std::size_t at = 0; at < word.size() && !is_letter_or_digit(character);)
        character = next_character(word, at);
    return is_upper_case(character);
}

// A paragraph by its words, and by its runs of three: two paragraphs share many words by chance, but hardly a run.
struct Words {
    Keys in_order = {};
    Keys words = {}, runs = {}; // sorted
    // These stay in the order of the text, so the same names in another order are not equal.
    Keys names = {}; // the words that begin with a capital

    explicit Words(std::string_view text)
    {
        for (auto const word : words_of(text)) {
            auto const letters = letters_and_digits(word);
            // A word without letters or digits, such as a lone dash, is hashed as it stands;
            // otherwise all of these would be the same word.
            in_order.push_back(fnv1a_64(letters.empty() ? word : letters));
            if (begins_with_capital(word))
                names.push_back(in_order.back());
        }
        // Written as a sum because the size is unsigned: two words less three would wrap around.
        // Five words give three runs, two give none. The multiplication makes the order within a
        // run count.
        for (std::size_t at = 0; at + 3 <= in_order.size(); ++at)
            runs.push_back((in_order[at] * 0x100000001b3 + in_order[at + 1]) * 0x100000001b3 + in_order[at + 2]);
        words = in_order;
        std::ranges::sort(words);
        std::ranges::sort(runs);
    }

    // Two fifths of the words of the longer one.
    std::size_t shared_when_reworded(Words const& other) const
    {
        auto const shared = count_shared(words, other.words);
        // Of ten words against eight, four shared are enough (20 >= 20) and three are not (15 <
        // 20). Two empty texts pass the test but share 0, which callers read as not reworded.
        return shared * 5 >= std::max(words.size(), other.words.size()) * 2 ? shared : 0;
    }

    // “I think so,” said Anna, and “I think so,” said Ben: in a short line, another name makes another line.
    bool may_be_moved_as(Words const& other, std::size_t shared) const
    {
        constexpr std::size_t few = 12;
        auto const longer = std::max(words.size(), other.words.size());
        // Three fifths here: of ten words, six must be shared. Up to twelve words the names must
        // be equal as well; from thirteen on they no longer matter.
        return shared * 5 >= longer * 3 && (longer > few || names == other.names);
    }

    // Measured by the shorter one, so that a piece can be known within a long paragraph: with 20
    // runs it must share five. Texts of fewer than four words have less than two runs and fail.
    bool shares_runs_with(Words const& other) const
    {
        auto const shared = count_shared(runs, other.runs);
        return shared >= 2 && shared * 4 >= std::min(runs.size(), other.runs.size());
    }

    // A few words are known by where they stand.
    bool begins_or_ends_with(Words const& few) const
    {
        auto const count = few.in_order.size();
        // No words would match at either end of anything, and first and last must not be asked for
        // more than there is.
        if (count == 0 || count > in_order.size())
            return false;
        auto const all = std::span(in_order);
        return std::ranges::equal(all.first(count), few.in_order) || std::ranges::equal(all.last(count), few.in_order);
    }
};

bool is_paragraph(Part const& part) { return part.kind == Part::Kind::Paragraph; }

std::vector<Words> words_of_all(std::span<Part const> parts)
{
    std::vector<Words> words;
    // Other parts get no words but keep their place, so indexes here are those of the parts, and a
    // title or a list matches nothing by words.
    std::ranges::transform(parts, std::back_inserter(words), [](Part const& part) { return Words(is_paragraph(part) ? part.text : ""); });
    return words;
}

Pairing pair_of(std::size_t was, std::size_t now) { return { .was = was, .was_end = was + 1, .now = now, .now_end = now + 1 }; }

bool comes_before(Pairing const& one, Pairing const& other) { return one.was_end <= other.was && one.now_end <= other.now; }

// Those that touch or cross become one.
void add(std::vector<Pairing>& pairings, Pairing pairing)
{
    // The list stays free of overlaps, and in the same order on both sides. With 0 to 0 and 1 to 1
    // in it, adding 0 to 1 first takes in 0 to 0 and spans two new paragraphs; then it crosses 1
    // to 1 and takes that in, too.
    for (auto other = pairings.begin(); other != pairings.end();) {
        if (comes_before(*other, pairing) || comes_before(pairing, *other)) {
            ++other;
            continue;
        }
        pairing.was = std::min(pairing.was, other->was);
        pairing.was_end = std::max(pairing.was_end, other->was_end);
        pairing.now = std::min(pairing.now, other->now);
        pairing.now_end = std::max(pairing.now_end, other->now_end);
        pairings.erase(other);
        // Erasing ends the iterator, and the grown pairing may now cross one that was passed
        // before.
        other = pairings.begin();
    }
    pairings.push_back(pairing);
}

// Which paragraph became which, in the order of both.
std::vector<CommonItem> reworded(std::vector<Words> const& was, std::vector<Words> const& now)
{
    constexpr std::size_t most_cells = 4'000'000;
    if (was.size() * now.size() > most_cells) // nothing of a whole book has stayed
        return {};
    std::vector<std::uint32_t> weights;
    for (auto const& one : was) {
        for (auto const& other : now)
            weights.push_back(static_cast<std::uint32_t>(one.shared_when_reworded(other)));
    }
    auto const weight = [&](std::size_t one, std::size_t other) { return weights[one * now.size() + other]; };
    auto const never_sure = std::numeric_limits<std::uint32_t>::max();
    // Without a result there are no pairs, and pair_by_words then compares whole paragraphs as
    // rests.
    return common_run(was.size(), now.size(), weight, never_sure, 2 * most_cells).value_or(std::vector<CommonItem> {});
}

// What a paragraph lost or gained, beside its counterpart on the other side.
struct Rest {
    // The rests point into the lists of Words that they were made from, which must outlive them.
    Words const& own;
    Words const* counterpart;
    Keys runs;

    bool gave_words_to(Rest const& other) const
    {
        auto const& few = own.runs.size() < other.own.runs.size() ? *this : other;
        auto const& many = &few == this ? other : *this;
        // Three words or fewer have at most one run, so their place decides: they must have no
        // counterpart, and stand at an end of the longer paragraph where its counterpart did not
        // have them. Thus a short line that was joined to its neighbour is found.
        if (few.own.runs.size() < 2)
            return !few.counterpart && many.own.begins_or_ends_with(few.own) && !(many.counterpart && many.counterpart->begins_or_ends_with(few.own));
        auto const shared = count_shared(runs, other.runs);
        // The runs compared are those left over, but the quarter is of all the runs of the shorter
        // paragraph.
        return shared >= 2 && shared * 4 >= few.own.runs.size();
    }
};

std::vector<Rest> rests_of(std::vector<Words> const& own, std::vector<Words> const& others, std::vector<CommonItem> const& pairs, std::size_t CommonItem::*side)
{
    std::vector<Words const*> counterparts(own.size());
    // The chosen member is the index into own; the other one is the index into others.
    for (auto const& pair : pairs)
        counterparts[pair.*side] = &others[side == &CommonItem::before ? pair.now : pair.before];
    std::vector<Rest> rests;
    for (std::size_t at = 0; at < own.size(); ++at)
        rests.push_back({ own[at], counterparts[at], counterparts[at] ? without(own[at].runs, counterparts[at]->runs) : own[at].runs });
    return rests;
}

}

bool is_reworded(std::string_view one, std::string_view other) { return Words(one).shared_when_reworded(Words(other)) > 0; }

struct Wordings::Known {
    std::vector<Words> texts;
    // A run can lead to several texts, or more than once to the same one.
    std::unordered_multimap<std::uint64_t, std::size_t> by_run;
};

// A few words have no run, and are known as a whole.
static Keys runs_to_find(Words const& words) { return words.runs.empty() ? Keys { words.in_order.empty() ? 0 : words.in_order.front() } : words.runs; }

Wordings::Wordings(std::vector<std::string_view> const& texts)
{
    auto known = std::make_shared<Known>();
    for (auto const text : texts) {
        known->texts.emplace_back(text);
        for (auto const run : runs_to_find(known->texts.back()))
            known->by_run.emplace(run, known->texts.size() - 1);
    }
    known_ = std::move(known);
}

bool Wordings::hold(std::string_view text) const
{
    auto const runs = Words(text).runs; // a few words stand anywhere
    // More than half must be known, from whichever texts: six of ten. A text without runs gives 0
    // > 0 and is not held.
    return std::ranges::count_if(runs, [&](std::uint64_t run) { return known_->by_run.contains(run); }) * 2 > std::ssize(runs);
}

std::vector<std::size_t> Wordings::of(std::string_view text) const
{
    Words const sought(text);
    // Many runs lead to the same text; the set names it once, in ascending order.
    std::set<std::size_t> found;
    for (auto const run : runs_to_find(sought)) {
        auto const [first, end] = known_->by_run.equal_range(run);
        for (auto at = first; at != end; ++at)
            if (sought.shared_when_reworded(known_->texts[at->second]) > 0)
                found.insert(at->second);
    }
    return { found.begin(), found.end() };
}

std::optional<std::size_t> find_reworded(Part const& paragraph, Parts const& among)
{
    Words const sought(paragraph.text);
    std::optional<std::size_t> found;
    for (std::size_t at = 0; at < among.size(); ++at) {
        Words const words(among[at].text);
        if (!sought.shares_runs_with(words))
            continue;
        // A second candidate makes the answer unsure, and so does one that shares runs but too few
        // words: either ends the search with nothing.
        if (found || sought.shared_when_reworded(words) == 0)
            return std::nullopt;
        found = at;
    }
    return found;
}

std::vector<Pairing> pair_by_words(std::span<Part const> was, std::span<Part const> now)
{
    auto const earlier = words_of_all(was), later = words_of_all(now);
    auto const pairs = reworded(earlier, later);
    std::vector<Pairing> pairings;
    for (auto const& [one, other] : pairs)
        add(pairings, pair_of(one, other));
    // A sentence can have gone from one to another: into a paragraph of its own, or into the next.
    auto const lost = rests_of(earlier, later, pairs, &CommonItem::before), gained = rests_of(later, earlier, pairs, &CommonItem::now);
    // If paragraph 0 was split, its larger half is paired already. What it lost shares runs with
    // the new paragraph 1, so 0 to 1 is added and the pairing grows to one old and two new.
    for (std::size_t one = 0; one < was.size(); ++one) {
        for (std::size_t other = 0; other < now.size(); ++other) {
            if (lost[one].gave_words_to(gained[other]))
                add(pairings, pair_of(one, other));
        }
    }
    // Joined pairings were put at the end of the list. As none cross, the order by the old side is
    // that of the new side, too.
    std::ranges::sort(pairings, {}, &Pairing::was);

    // What is left stands alone.
    std::vector<Pairing> all;
    std::size_t next_was = 0, next_now = 0;
    // Each paragraph of either side ends up in exactly one pairing. In a gap the removed ones come
    // first, each with an empty range on the new side, and then the added ones.
    auto const add_others_until = [&](std::size_t end_of_was, std::size_t end_of_now) {
        for (; next_was < end_of_was; ++next_was)
            all.push_back({ .was = next_was, .was_end = next_was + 1, .now = next_now, .now_end = next_now });
        for (; next_now < end_of_now; ++next_now)
            all.push_back({ .was = next_was, .was_end = next_was, .now = next_now, .now_end = next_now + 1 });
    };
    for (auto const& pairing : pairings) {
        add_others_until(pairing.was, pairing.now);
        all.push_back(pairing);
        next_was = pairing.was_end;
        next_now = pairing.now_end;
    }
    add_others_until(was.size(), now.size());
    return all;
}

std::vector<std::pair<std::size_t, std::size_t>> all_reworded(Parts const& was, Parts const& now)
{
    std::vector<std::pair<std::size_t, std::size_t>> pairs;
    // 500 by 500 is still compared; beyond that the answer is empty, as if nothing was reworded.
    if (was.size() * now.size() > most_compared)
        return pairs;
    auto const earlier = words_of_all(was), later = words_of_all(now);
    for (std::size_t one = 0; one < was.size(); ++one) {
        for (std::size_t other = 0; other < now.size(); ++other) {
            if (earlier[one].shared_when_reworded(later[other]) > 0)
                pairs.emplace_back(one, other);
        }
    }
    return pairs;
}

std::vector<std::pair<std::size_t, std::size_t>> pair_moved(Parts const& cut, Parts const& added)
{
    std::vector<std::pair<std::size_t, std::size_t>> pairs;
    std::vector<bool> is_paired(cut.size()), is_taken(added.size());
    auto const pair = [&](std::size_t from, std::size_t to) {
        pairs.emplace_back(from, to);
        is_paired[from] = is_taken[to] = true;
    };
    std::multimap<std::uint64_t, std::size_t> equal;
    for (std::size_t to = 0; to < added.size(); ++to)
        equal.emplace(added[to].key, to);
    for (std::size_t from = 0; from < cut.size(); ++from) {
        // Extracting uses up the match, so two equal cut paragraphs need two equal added ones, and
        // are paired in their order.
        if (auto const same = equal.extract(cut[from].key))
            pair(from, same.mapped());
    }
    // The equal ones found so far are kept.
    if (cut.size() * added.size() > most_compared) // another book
        return pairs;
    // Of the others each takes the one that is most like it.
    auto const lost = words_of_all(cut), gained = words_of_all(added);
    for (std::size_t from = 0; from < cut.size(); ++from) {
        std::size_t most = 0, best = 0;
        for (std::size_t to = 0; to < added.size() && !is_paired[from]; ++to) {
            auto const shared = is_taken[to] ? 0 : count_shared(lost[from].words, gained[to].words);
            // One that is taken counts 0 and drops out here; of equally good ones the first stays.
            if (shared <= most || !lost[from].may_be_moved_as(gained[to], shared))
                continue;
            most = shared;
            best = to;
        }
        // Nothing was found, or it was paired before: best would then be a mere 0.
        if (most > 0)
            pair(from, best);
    }
    return pairs;
}

}
